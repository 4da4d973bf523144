#include "DSP/Processors/DataTail.h"

#include <algorithm>
#include <cstring>

namespace DSP {
namespace {

/// What a saved state begins with; the samples of one channel after another follow.
struct StateHeader {
  std::uint32_t channelCount;
  std::uint32_t sampleRate;
  std::uint32_t capacity;
  std::int32_t fill;
};
static_assert(sizeof(StateHeader) == 16);

constexpr std::uint32_t kMaxStateChannels = 65536;
constexpr std::uint32_t kMaxStateCapacity = 1000000000;
constexpr std::uint64_t kMaxStateSamples = std::uint64_t{1} << 30;

bool isSound(const StateHeader& header) {
  return header.channelCount >= 1 && header.channelCount <= kMaxStateChannels && header.capacity >= 1 &&
         header.capacity <= kMaxStateCapacity &&
         std::uint64_t{header.channelCount} * header.capacity <= kMaxStateSamples && header.fill >= 0 &&
         static_cast<std::uint32_t>(header.fill) <= header.capacity;
}

/// How many frames of each channel a state of `size` bytes holds.
std::uint32_t framesInState(std::size_t size, std::uint32_t channelCount, std::uint32_t capacity) {
  const std::size_t perChannelRoom = (size - sizeof(StateHeader)) / sizeof(float) / channelCount;
  return static_cast<std::uint32_t>(std::min<std::size_t>(capacity, perChannelRoom));
}

}  // namespace

DataTail::DataTail(int channelCount, std::uint32_t length) {
  Setup(channelCount, 0, length, 0, true);
}

DataTail::DataTail(int channelCount, std::uint32_t maxBlockSize, std::uint32_t tailLength) {
  Setup(channelCount, 0, maxBlockSize, tailLength, true);
}

DataTail::DataTail(const DataTail& other) {
  copyFrom(other, other.m_fill);
}

DataTail& DataTail::operator=(const DataTail& other) {
  if (this != &other) copyFrom(other, other.m_fill);
  return *this;
}

void DataTail::copyFrom(const DataTail& other, std::uint32_t frames) {
  Setup(other.m_channelCount, other.m_sampleRate, other.m_maxBlockSize, other.m_tailLength, false);
  for (int c = 0; c < m_channelCount; ++c) {
    IPP::Copy_Float(frames, other.m_channelPointers[c], m_channelPointers[c]);
  }
  m_fill = other.m_fill;
}

void DataTail::Resize(std::uint32_t maxBlockSize) {
  const std::uint32_t newSize = m_tailLength + maxBlockSize > 0 ? maxBlockSize : 1;
  DataTail history(m_channelCount, m_tailLength);
  history.Append(m_channelPointers.data(), m_tailLength, 0);
  Setup(m_channelCount, m_sampleRate, newSize, m_tailLength, true);
  m_fill = 0;
  Append(history.m_channelPointers.data(), m_tailLength, 0);
}

void DataTail::Setup(int channelCount, std::uint32_t sampleRate, std::uint32_t maxBlockSize,
                     std::uint32_t tailLength, bool clear) {
  m_channelCount = channelCount;
  m_sampleRate = sampleRate;
  m_maxBlockSize = maxBlockSize;
  m_tailLength = tailLength;

  const auto channels = static_cast<std::size_t>(channelCount);
  if (m_buffers.size() < channels) m_buffers.resize(channels);
  for (std::size_t c = 0; c < channels; ++c) m_buffers[c].resize(GetCapacity());
  pointToBuffers(channels);
  m_offsetPointers.resize(channels);

  if (clear) {
    Reset(0);
  } else {
    m_fill = static_cast<std::int32_t>(std::min<std::int64_t>(m_fill, GetCapacity()));
  }
}

void DataTail::SetupFilled(int channelCount, std::uint32_t sampleRate, std::uint32_t maxBlockSize,
                           std::uint32_t tailLength, bool clear) {
  Setup(channelCount, sampleRate, maxBlockSize, tailLength, clear);
  m_fill = static_cast<std::int32_t>(GetCapacity());
}

void DataTail::Reserve(int channelCount, std::uint32_t frames) {
  // The channels in use must keep their buffers.
  const auto channels = static_cast<std::size_t>(std::max(channelCount, m_channelCount));
  m_buffers.resize(channels);
  m_offsetPointers.reserve(channels);
  for (IPP::FloatVector& buffer : m_buffers) {
    buffer.reserve(frames);
    if (buffer.empty()) buffer.resize(1);
  }
  pointToBuffers(channels);
}

void DataTail::SetTailLength(std::uint32_t newTail) {
  const DataTail old(*this);
  const auto valid = static_cast<std::uint32_t>(old.m_fill);
  Setup(m_channelCount, m_sampleRate, m_maxBlockSize, newTail, true);
  if (newTail <= old.m_tailLength) {
    const std::uint32_t dropped = std::min(old.m_tailLength - newTail, valid);
    m_fill = 0;
    Append(old.m_channelPointers.data(), valid - dropped, dropped);
  } else {
    m_fill = static_cast<std::int32_t>(newTail - old.m_tailLength);
    Append(old.m_channelPointers.data(), valid, 0);
  }
}

void DataTail::Append(const float* const* inputs, std::uint32_t frameCount, std::uint32_t offset) {
  if (frameCount == 0) return;
  for (int c = 0; c < m_channelCount; ++c) {
    IPP::Move_Float(frameCount, inputs[c] + offset, m_channelPointers[c] + m_fill);
  }
  m_fill += static_cast<std::int32_t>(frameCount);
}

void DataTail::Consume(std::uint32_t frameCount) {
  const auto valid = static_cast<std::uint32_t>(m_fill);
  const std::uint32_t dropped = std::min(valid, frameCount);
  if (dropped == 0) return;
  moveToStart(dropped, valid - dropped);
  m_fill = static_cast<std::int32_t>(valid - dropped);
}

void DataTail::Read(float* const* outputs, std::uint32_t frameCount, std::uint32_t outputOffset) {
  for (int c = 0; c < m_channelCount; ++c) {
    IPP::Copy_Float(frameCount, m_channelPointers[c], outputs[c] + outputOffset);
  }
  Consume(frameCount);
}

void DataTail::Shift(std::uint32_t frameCount) {
  if (frameCount == 0) return;
  const std::int64_t last = std::min<std::int64_t>(m_fill, GetCapacity());
  const std::int64_t kept = std::clamp<std::int64_t>(last - frameCount, 0, m_tailLength);
  moveToStart(frameCount, static_cast<std::uint32_t>(kept));
  m_fill = static_cast<std::int32_t>(kept);
}

void DataTail::Reset(float value) {
  m_fill = static_cast<std::int32_t>(m_tailLength);
  for (int c = 0; c < m_channelCount; ++c) IPP::Set_Float(GetCapacity(), m_channelPointers[c], value);
}

void DataTail::ResetTail() {
  m_fill = static_cast<std::int32_t>(m_tailLength);
  for (int c = 0; c < m_channelCount; ++c) IPP::Zero_Float(m_tailLength, m_channelPointers[c]);
}

void DataTail::Exchange(const float* const* inputs, std::uint32_t frameCount, std::uint32_t offset) {
  const std::uint32_t capacity = GetCapacity();
  if (frameCount > capacity) {
    offset += frameCount - capacity;
    frameCount = capacity;
  }
  const auto start = static_cast<std::uint32_t>(m_fill);
  const std::uint32_t first = std::min(frameCount, capacity - start);
  const std::uint32_t rest = frameCount - first;
  for (int c = 0; c < m_channelCount; ++c) {
    const float* input = inputs[c] + offset;
    IPP::Copy_Float(first, input, m_channelPointers[c] + start);
    IPP::Copy_Float(rest, input + first, m_channelPointers[c]);
  }
  m_fill = static_cast<std::int32_t>(rest > 0 ? rest : start + first);
}

void DataTail::ReadCircular(float* const* outputs, std::uint32_t frameCount, std::int32_t position,
                            std::uint32_t outputOffset, std::int32_t channel) const {
  if (frameCount == 0) return;
  const std::int64_t capacity = GetCapacity();
  const std::int64_t remainder = (std::int64_t{m_fill} + position) % capacity;
  const auto start = static_cast<std::uint32_t>(remainder < 0 ? remainder + capacity : remainder);
  const std::uint32_t first = std::min(frameCount, GetCapacity() - start);
  const int begin = channel < 0 ? 0 : channel;
  const int end = channel < 0 ? m_channelCount : channel + 1;
  for (int c = begin; c < end; ++c) {
    float* output = outputs[c] + outputOffset;
    IPP::Copy_Float(first, m_channelPointers[c] + start, output);
    IPP::Copy_Float(frameCount - first, m_channelPointers[c], output + first);
  }
}

float* const* DataTail::GetChannelPointers(std::uint32_t offset) {
  for (int c = 0; c < m_channelCount; ++c) m_offsetPointers[c] = m_channelPointers[c] + offset;
  return m_offsetPointers.data();
}

std::uint32_t DataTail::GetBufferLength() const {
  return m_buffers.empty() ? 0 : static_cast<std::uint32_t>(m_buffers[0].size());
}

std::uint64_t DataTail::GetStateSize() const {
  return std::uint64_t{GetCapacity()} * m_channelCount * sizeof(float) + sizeof(StateHeader);
}

std::size_t DataTail::SaveState(void* buffer, std::size_t size) const {
  if (size < sizeof(StateHeader)) return 0;
  const StateHeader header = {static_cast<std::uint32_t>(m_channelCount), m_sampleRate, GetCapacity(),
                              m_fill};
  std::memcpy(buffer, &header, sizeof(header));
  if (m_channelCount == 0) return sizeof(header);

  const std::size_t bytes = framesInState(size, header.channelCount, header.capacity) * sizeof(float);
  char* destination = static_cast<char*>(buffer) + sizeof(header);
  if (bytes > 0) {
    for (int c = 0; c < m_channelCount; ++c) {
      std::memcpy(destination + c * bytes, m_channelPointers[c], bytes);
    }
  }
  return sizeof(header) + m_channelCount * bytes;
}

std::size_t DataTail::LoadState(const void* buffer, std::size_t size) {
  StateHeader header;
  if (size < sizeof(header)) return 0;
  std::memcpy(&header, buffer, sizeof(header));
  if (!isSound(header)) return 0;

  Setup(static_cast<int>(header.channelCount), header.sampleRate, header.capacity, 0, true);
  m_fill = header.fill;
  const std::size_t bytes = framesInState(size, header.channelCount, header.capacity) * sizeof(float);
  const char* source = static_cast<const char*>(buffer) + sizeof(header);
  for (int c = 0; c < m_channelCount; ++c) std::memcpy(m_channelPointers[c], source + c * bytes, bytes);
  return sizeof(header) + m_channelCount * bytes;
}

void DataTail::pointToBuffers(std::size_t channelCount) {
  m_channelPointers.resize(channelCount);
  for (std::size_t c = 0; c < channelCount; ++c) {
    m_channelPointers[c] = m_buffers[c].empty() ? nullptr : m_buffers[c].data();
  }
}

void DataTail::moveToStart(std::uint32_t from, std::uint32_t count) {
  for (int c = 0; c < m_channelCount; ++c) {
    IPP::Move_Float(count, m_channelPointers[c] + from, m_channelPointers[c]);
  }
}

DataTailCirc::DataTailCirc(const DataTailCirc& other) : DataTail() {
  copyFrom(other, other.GetCapacity());
}

DataTailCirc& DataTailCirc::operator=(const DataTailCirc& other) {
  if (this != &other) copyFrom(other, other.GetCapacity());
  return *this;
}

}  // namespace DSP
