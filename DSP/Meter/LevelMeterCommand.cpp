#include "DSP/Meter/LevelMeterCommand.h"

#include <algorithm>

#include "DSP/Meter/Level.h"

namespace DSP::Meter::Level {

LevelMeterCommand::LevelMeterCommand(Level* level, std::uint32_t streamIndex, std::uint32_t readerIndex)
    : Object("LevelMeterCommand"),
      m_level(level),
      m_streamIndex(streamIndex),
      m_readerIndex(readerIndex),
      m_records(level->GetChannelCount()) {}

LevelMeterCommand::~LevelMeterCommand() {
  Destroyed();
}

bool LevelMeterCommand::Execute() {
  m_filled = m_level->FillChannelRecords(m_streamIndex, m_records, m_readerIndex, false);
  return true;
}

bool LevelMeterCommand::CompleteOnUI() {
  if (m_filled) Updated();
  return true;
}

void LevelMeterCommand::ClearRecords(checked_value<std::uint32_t> channel) {
  if (!channel) {
    std::fill(m_records.begin(), m_records.end(), LevelResult::ChannelRecord());
  } else if (*channel < m_records.size()) {
    m_records[*channel] = LevelResult::ChannelRecord();
  }
}

}  // namespace DSP::Meter::Level
