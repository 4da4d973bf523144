#include "host/Renderer.h"

#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>

namespace {

using Clock = std::chrono::steady_clock;
using Seconds = std::chrono::duration<double>;

/// Shows how far a long rendering has come: on a terminal as one changing line, else now and then a new one.
class Progress {
 public:
  explicit Progress(uint64_t frames) : m_frames(frames) {}
  ~Progress() {
    if (m_shown && m_terminal) std::fputs("\r                \r", stderr);
  }

  void update(uint64_t frame) {
    constexpr Seconds kPatience(1);
    const Clock::time_point now = Clock::now();
    if (now - m_start < kPatience || now - m_last < Seconds(m_terminal ? 0.2 : 10)) return;
    std::fprintf(stderr, m_terminal ? "\rRendered %3u %%" : "Rendered %u %%\n",
                 static_cast<unsigned>(100.0 * static_cast<double>(frame) / static_cast<double>(m_frames)));
    m_last = now;
    m_shown = true;
  }

 private:
  uint64_t m_frames;
  Clock::time_point m_start = Clock::now();
  Clock::time_point m_last{};
  bool m_terminal = isatty(STDERR_FILENO) != 0;
  bool m_shown = false;
};

/// One block in the two orders that it is needed in: interleaved for files, channel by channel for the
/// plug-in.
class Block {
 public:
  Block(unsigned channels, unsigned frames)
      : m_interleaved(size_t{channels} * frames), m_planar(m_interleaved.size()) {
    for (unsigned c = 0; c < channels; ++c) m_channels.push_back(m_planar.data() + size_t{c} * frames);
  }

  float** channels() { return m_channels.data(); }

  /// The next frames of the input, and silence after its end.
  void read(AudioReader& input, unsigned frames, uint64_t position) {
    const auto remaining = static_cast<unsigned>(
        std::min<uint64_t>(frames, input.frames() - std::min(position, input.frames())));
    if (remaining != 0) input.read(m_interleaved.data(), remaining);
    std::fill_n(m_interleaved.begin() + remaining * m_channels.size(),
                (frames - remaining) * m_channels.size(), 0.0f);
    for (unsigned frame = 0; frame < frames; ++frame) {
      for (size_t c = 0; c < m_channels.size(); ++c)
        m_channels[c][frame] = m_interleaved[frame * m_channels.size() + c];
    }
  }

  /// Everything from frame `skipped` on.
  void write(AudioWriter& output, unsigned skipped, unsigned frames) {
    for (unsigned frame = skipped; frame < frames; ++frame) {
      for (size_t c = 0; c < m_channels.size(); ++c)
        m_interleaved[frame * m_channels.size() + c] = m_channels[c][frame];
    }
    output.write(m_interleaved.data() + skipped * m_channels.size(), frames - skipped);
  }

 private:
  std::vector<float> m_interleaved;
  std::vector<float> m_planar;
  std::vector<float*> m_channels;
};

}  // namespace

void render(BundleClient& plugin, AudioReader& input, AudioWriter& output,
            const std::vector<TimedChange>& changes, unsigned blockSize) {
  constexpr Seconds kLoopInterval(0.02);
  plugin.start();
  const uint64_t latency = plugin.latency();
  const uint64_t end = input.frames() + latency;
  Block block(input.channels(), blockSize);
  Progress progress(end);
  Clock::time_point lastLoop{};
  auto change = changes.begin();
  for (uint64_t position = 0; position < end;) {
    for (; change != changes.end() && change->frame <= position; ++change) {
      plugin.setValue(change->parameter, change->value, kPluginThreadProcessing);
    }
    const uint64_t next = change != changes.end() ? std::min(end, change->frame) : end;
    const auto frames = static_cast<unsigned>(std::min<uint64_t>(blockSize, next - position));
    block.read(input, frames, position);
    plugin.process(block.channels(), frames, position);
    const auto late =
        static_cast<unsigned>(std::min<uint64_t>(frames, latency - std::min(latency, position)));
    if (late < frames) block.write(output, late, frames);
    position += frames;
    progress.update(position);
    if (Clock::now() - lastLoop > kLoopInterval) {
      plugin.runMainLoop(0);
      lastLoop = Clock::now();
    }
  }
  plugin.stop();
}
