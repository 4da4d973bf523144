#include "DSP/Elements/BlockSplitter.h"

#include <algorithm>

namespace DSP {
namespace {

/// A stereo splitter that is given a mono block works on one channel.
std::uint32_t channelsInUse(std::size_t channels, float** list) {
  return channels == 2 && list[1] == nullptr ? 1 : static_cast<std::uint32_t>(channels);
}

void clearList(float** list, std::size_t count) {
  if (list) std::fill_n(list, count, nullptr);
}

}  // namespace

BlockSplitter::BlockSplitter(std::uint32_t inputChannels, std::uint32_t outputChannels)
    : m_inputAccumulators(inputChannels),
      m_pendingOutputs(outputChannels),
      m_outputAccumulators(outputChannels) {}

void BlockSplitter::Reserve(std::uint32_t frames, std::uint32_t pieceSize) {
  if (m_reservedFrames >= frames && m_reservedPieceSize >= pieceSize) return;
  m_reservedFrames = frames;
  m_reservedPieceSize = pieceSize;
  if (frames == 0 || pieceSize == 0) return;
  const std::size_t carried = pieceSize - 1;
  const std::size_t wholePieces = (std::size_t(frames) + pieceSize - 1) / pieceSize * pieceSize;
  for (auto& channel : m_inputAccumulators) channel.reserve(frames + carried);
  for (auto& channel : m_pendingOutputs) channel.reserve(carried);
  for (auto& channel : m_outputAccumulators) channel.reserve(wholePieces + carried);
}

void BlockSplitter::SetFixedPieceSize(std::uint32_t pieceSize) {
  if (pieceSize == m_fixedPieceSize) return;
  m_fixedPieceSize = pieceSize;
  Reserve(m_reservedFrames, pieceSize);
  m_clean = false;
  Reset();
}

void BlockSplitter::Reset() {
  if (m_clean) return;
  m_clean = true;
  if (m_blockActive) {
    for (auto& channel : m_pendingOutputs) std::fill(channel.begin(), channel.end(), 0.0f);
    return;
  }
  for (auto& channel : m_inputAccumulators) channel.clear();
  if (m_fixedPieceSize != 0) {
    for (auto& channel : m_pendingOutputs) channel.assign(m_fixedPieceSize - 1, 0.0f);
  }
  m_readPosition = 0;
  m_consumed = 0;
}

void BlockSplitter::BeginBlock(std::uint32_t frames, float** inputs, float** outputs,
                               checked_value<std::uint32_t> streamStart,
                               checked_value<std::uint32_t> streamEnd) {
  m_clean = false;
  m_blockActive = true;
  m_handedOut = false;
  m_blockFrames = frames;
  m_inputs = inputs;
  m_outputs = outputs;
  m_inputCount = channelsInUse(m_inputAccumulators.size(), inputs);
  m_outputCount = channelsInUse(m_pendingOutputs.size(), outputs ? outputs : inputs);
  if (m_fixedPieceSize == 0) {
    m_streamStart = streamStart;
    m_streamEnd = streamEnd;
    return;
  }
  if (m_inputCount == 0) return;
  // The bounds move behind the samples that earlier blocks left.
  const auto carried = static_cast<std::uint32_t>(m_inputAccumulators.front().size());
  for (std::uint32_t c = 0; c < m_inputCount; ++c) {
    IPP::FloatVector& channel = m_inputAccumulators[c];
    channel.resize(carried);  // Silence for a channel that the last block lacked.
    if (inputs[c]) {
      channel.insert(channel.end(), inputs[c], inputs[c] + frames);
    } else {
      channel.resize(std::size_t(carried) + frames);
    }
  }
  m_streamStart = streamStart ? checked_value<std::uint32_t>(*streamStart + carried) : streamStart;
  m_streamEnd = streamEnd;
}

bool BlockSplitter::nextDirectPiece(float** pieceInputs, float** pieceOutputs) {
  if (m_handedOut) return false;
  m_handedOut = true;
  m_consumed = m_blockFrames;
  std::copy_n(m_inputs, m_inputCount, pieceInputs);
  if (pieceOutputs && m_outputs) std::copy_n(m_outputs, m_outputCount, pieceOutputs);
  return true;
}

void BlockSplitter::nextBufferedPiece(float** pieceInputs, float** pieceOutputs) {
  for (std::uint32_t c = 0; c < m_inputCount; ++c)
    pieceInputs[c] = m_inputAccumulators[c].data() + m_consumed;
  if (m_outputs) {
    for (std::uint32_t c = 0; c < m_outputCount; ++c) {
      IPP::FloatVector& channel = m_outputAccumulators[c];
      channel.resize(channel.size() + m_fixedPieceSize);
      pieceOutputs[c] = channel.data() + channel.size() - m_fixedPieceSize;
    }
  }
}

/// The end counts from the start when there is one.
void BlockSplitter::rebaseStreamBounds(checked_value<std::uint32_t>& start,
                                       checked_value<std::uint32_t>& end) const {
  start = m_streamStart;
  if (m_streamStart) {
    const std::uint32_t offset = *m_streamStart - m_consumed;
    start = offset < m_fixedPieceSize ? checked_value<std::uint32_t>(offset) : checked_value<std::uint32_t>();
  }
  end = m_streamEnd;
  if (m_streamEnd) {
    const std::int64_t offset = std::int64_t(m_streamStart.value_or(0)) + *m_streamEnd - m_consumed;
    end = offset > m_fixedPieceSize
              ? checked_value<std::uint32_t>()
              : checked_value<std::uint32_t>(static_cast<std::uint32_t>(std::max<std::int64_t>(offset, 0)));
  }
}

bool BlockSplitter::NextPiece(std::uint32_t& frames, float** pieceInputs, float** pieceOutputs,
                              checked_value<std::uint32_t>& streamStart,
                              checked_value<std::uint32_t>& streamEnd) {
  if (m_fixedPieceSize == 0 && nextDirectPiece(pieceInputs, pieceOutputs)) {
    frames = m_blockFrames;
    streamStart = m_streamStart;
    streamEnd = m_streamEnd;
    return true;
  }
  if (m_fixedPieceSize != 0 && m_inputCount != 0 &&
      std::size_t(m_consumed) + m_fixedPieceSize <= m_inputAccumulators.front().size()) {
    nextBufferedPiece(pieceInputs, pieceOutputs);
    rebaseStreamBounds(streamStart, streamEnd);
    frames = m_fixedPieceSize;
    m_consumed += m_fixedPieceSize;
    return true;
  }
  frames = 0;
  clearList(pieceInputs, m_inputAccumulators.size());
  clearList(pieceOutputs, m_pendingOutputs.size());
  streamStart = streamEnd = 0u;
  return false;
}

/// Output of earlier blocks comes first. Returns how many frames it filled.
std::uint32_t BlockSplitter::deliverPending(bool deliver) {
  if (m_outputCount == 0) return 0;
  const auto waiting = static_cast<std::uint32_t>(m_pendingOutputs.front().size()) - m_readPosition;
  const std::uint32_t count = std::min(m_blockFrames, waiting);
  float** destination = m_outputs ? m_outputs : m_inputs;
  for (std::uint32_t c = 0; deliver && c < m_outputCount; ++c) {
    m_pendingOutputs[c].resize(m_pendingOutputs.front().size());
    IPP::Copy_Float(count, m_pendingOutputs[c].data() + m_readPosition, destination[c]);
  }
  m_readPosition += count;
  if (m_readPosition == m_pendingOutputs.front().size()) {
    for (auto& channel : m_pendingOutputs) channel.clear();
    m_readPosition = 0;
  }
  return count;
}

/// Then what this block's pieces gave; the rest of that waits for the next block.
void BlockSplitter::deliverProcessed(std::uint32_t delivered, bool deliver) {
  const std::uint32_t rest = std::min(m_blockFrames - delivered, m_consumed);
  float** destination = m_outputs ? m_outputs : m_inputs;
  const auto& processed = m_outputs ? m_outputAccumulators : m_inputAccumulators;
  for (std::uint32_t c = 0; c < m_outputCount; ++c) {
    const float* source = processed[c].data();
    if (deliver) IPP::Copy_Float(rest, source, destination[c] + delivered);
    if (m_consumed > rest) m_pendingOutputs[c].assign(source + rest, source + m_consumed);
  }
}

void BlockSplitter::flush(bool deliver) {
  const std::uint32_t delivered = deliverPending(deliver);
  if (m_consumed > 0) deliverProcessed(delivered, deliver);
  for (std::uint32_t c = 0; c < m_inputAccumulators.size(); ++c) {
    IPP::FloatVector& channel = m_inputAccumulators[c];
    channel.erase(channel.begin(), c < m_inputCount ? channel.begin() + m_consumed : channel.end());
  }
  for (auto& channel : m_outputAccumulators) channel.clear();
}

void BlockSplitter::EndBlock(bool deliver) {
  m_clean = false;
  if (m_fixedPieceSize != 0) flush(deliver);
  m_blockActive = false;
  m_blockFrames = 0;
  m_consumed = 0;
  m_inputCount = m_outputCount = 0;
  m_inputs = m_outputs = nullptr;
}

}  // namespace DSP
