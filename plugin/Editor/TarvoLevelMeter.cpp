#include "plugin/Editor/TarvoLevelMeter.h"

#include <algorithm>
#include <cmath>

#include "Canvas/UI/Drawing/DrawContext.h"
#include "DSP/Meter/Level.h"
#include "DSP/Meter/LevelMeterCommand.h"
#include "plugin/EditorOwner.h"

namespace UI {

namespace {

constexpr int kBarWidth = 20;
constexpr int kBarHeight = 163;
constexpr unsigned kStepCount = 10;
constexpr float kLowestDecibels = -20.0f;

/// Which of the ten pictures of a bar shows an amplitude.
unsigned stepOf(float amplitude) {
  if (amplitude < 1e-20f) return 0;
  const float decibels = 20 * std::log10(amplitude);
  const float step =
      std::round((decibels - kLowestDecibels) / -kLowestDecibels * static_cast<float>(kStepCount));
  return static_cast<unsigned>(std::clamp(step, 0.0f, static_cast<float>(kStepCount - 1)));
}

}  // namespace

TarvoLevelMeter::TarvoLevelMeter(Frame* frame, Window* parent, const String& name,
                                 DSP::Meter::Level::Level& element, bool output)
    : Window(frame, parent, name),
      m_strip(output ? "UI/png/TarvoLevelMeter_Output.png" : "UI/png/TarvoLevelMeter_Input.png",
              [](unsigned index) {
                return Rect::fromSize(static_cast<int>(index % (2 * kStepCount)) * kBarWidth, 0, kBarWidth,
                                      kBarHeight);
              }),
      m_command(new DSP::Meter::Level::LevelMeterCommand(&element, 0, 0)) {
  setWindow(this);
  setSize(2 * kBarWidth, kBarHeight);
  m_command->Updated.connectMember(this, &TarvoLevelMeter::takeLevels);
  m_command->Destroyed.connect([this] { m_command = nullptr; }, this);
  element.PostCommand(m_command);
}

TarvoLevelMeter::~TarvoLevelMeter() {
  // A command left over would take the readings away from the meters of the next editor.
  if (m_command) m_command->Cancel();
}

void TarvoLevelMeter::takeLevels() {
  const auto& records = m_command->GetRecords();
  for (size_t channel = 0; channel < m_levels.size() && !records.empty(); ++channel)
    m_levels[channel] = records[channel < records.size() ? channel : 0].peak;
  m_updated = true;
}

void TarvoLevelMeter::update() {
  const unsigned channels = std::min<unsigned>(getChannelCount(), 2);
  if (!m_updated || channels == 0) return;
  const bool processing = getPluginCore() && getPluginCore()->isProcessingActive();
  std::array<unsigned, 2> steps{};
  for (unsigned channel = 0; channel < steps.size(); ++channel)
    steps[channel] = processing ? stepOf(m_levels[std::min(channel, channels - 1)]) : 0;
  if (steps == m_steps) return;
  m_steps = steps;
  invalidate();
}

void TarvoLevelMeter::draw(DrawContext& context) {
  for (unsigned bar = 0; bar < m_steps.size(); ++bar)
    m_strip.drawFrame(context, m_steps[bar] + kStepCount * bar, Point{static_cast<int>(bar) * kBarWidth, 0},
                      getEffectiveAlpha());
}

}  // namespace UI
