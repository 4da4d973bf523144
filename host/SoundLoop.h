#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <thread>
#include <vector>

#include "host/AudioFile.h"

/// A sound that plays over and over: a file of any length, which a thread of its own reads some seconds
/// ahead, or samples in memory.
class SoundLoop {
 public:
  explicit SoundLoop(std::unique_ptr<AudioReader> file);
  /// `samples` are interleaved.
  SoundLoop(std::vector<float> samples, unsigned sampleRate, unsigned channels);
  ~SoundLoop();
  SoundLoop(const SoundLoop&) = delete;
  SoundLoop& operator=(const SoundLoop&) = delete;

  unsigned sampleRate() const { return m_sampleRate; }
  unsigned channels() const { return m_channels; }
  /// False once the file can't be read any more; the rest is silence.
  bool isReadable() const { return !m_failed; }

  /// The next `frames` frames, channel by channel. Never waits: where reading hasn't kept up, it is silent.
  /// Only on the playing thread.
  void read(float* const* channels, unsigned frames);
  /// Frames since the sound last began. Only on the playing thread.
  uint64_t position() const { return m_read % m_length; }

 private:
  void start();
  void readAhead();
  /// Reads a piece into the ring; false when the ring is full.
  bool readPiece();
  unsigned readSource(float* samples, unsigned frames);

  const std::unique_ptr<AudioReader> m_file;
  const std::vector<float> m_samples;
  size_t m_nextFrame = 0;  // in `m_samples`
  const unsigned m_sampleRate;
  const unsigned m_channels;
  const uint64_t m_capacity;  // of the ring, in frames
  std::vector<float> m_ring;
  std::atomic<uint64_t> m_written{0}, m_read{0};  // frames since the start
  std::atomic<uint64_t> m_length{UINT64_MAX};     // of the sound; known once it has been read through
  std::atomic<bool> m_failed{false};
  std::atomic<bool> m_stopping{false};
  std::thread m_thread;
};
