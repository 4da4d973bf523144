#include "host/Player.h"

#include <fcntl.h>
#include <portaudio.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>

#include "Platform/Descriptor.h"

namespace {

/// The libraries behind the sound card tell of everything that they miss; nobody wants to read it.
class QuietErrors {
 public:
  QuietErrors() : m_saved(dup(STDERR_FILENO)) {
    const Platform::Descriptor nowhere(open("/dev/null", O_WRONLY | O_CLOEXEC));
    dup2(nowhere.get(), STDERR_FILENO);
  }
  ~QuietErrors() { dup2(m_saved.get(), STDERR_FILENO); }

 private:
  const Platform::Descriptor m_saved;
};

}  // namespace

/// The stream to the sound card.
class Player::SoundCard {
 public:
  /// Null when there is none that takes the sound.
  static std::unique_ptr<SoundCard> open(Player& player) {
    const QuietErrors quiet;
    auto card = std::make_unique<SoundCard>();
    const PaDeviceIndex device = Pa_GetDefaultOutputDevice();
    if (device == paNoDevice) return nullptr;
    const auto channels =
        std::min(static_cast<int>(player.m_sound.channels()), Pa_GetDeviceInfo(device)->maxOutputChannels);
    const PaStreamParameters output{device, channels, paFloat32 | paNonInterleaved,
                                    std::max(0.1, Pa_GetDeviceInfo(device)->defaultHighOutputLatency),
                                    nullptr};
    card->m_channels = static_cast<size_t>(channels);
    card->m_player = &player;
    const PaError opened = Pa_OpenStream(&card->m_stream, nullptr, &output, player.m_sound.sampleRate(),
                                         player.m_blockSize, paNoFlag, &SoundCard::play, card.get());
    if (opened != paNoError || Pa_StartStream(card->m_stream) != paNoError) return nullptr;
    return card;
  }

  SoundCard() { Pa_Initialize(); }
  ~SoundCard() {
    if (m_stream) Pa_CloseStream(m_stream);
    Pa_Terminate();
  }

 private:
  /// The stream was opened with the player's block size, so it always asks for that many frames.
  static int play(const void*, void* output, unsigned long frames, const PaStreamCallbackTimeInfo*,
                  PaStreamCallbackFlags, void* context) {
    const auto& card = *static_cast<SoundCard*>(context);
    Player& player = *card.m_player;
    player.renderBlock();
    for (size_t channel = 0; channel < card.m_channels; ++channel)
      std::copy_n(player.m_buffers[channel].begin(), frames, static_cast<float**>(output)[channel]);
    return player.m_failed ? paAbort : paContinue;
  }

  Player* m_player = nullptr;
  PaStream* m_stream = nullptr;
  size_t m_channels = 0;
};

Player::Player(BundleClient& plugin, SoundLoop& sound, std::vector<TimedChange> changes, unsigned blockSize)
    : m_plugin(plugin),
      m_sound(sound),
      m_changes(std::move(changes)),
      m_blockSize(blockSize),
      m_buffers(m_sound.channels(), std::vector<float>(blockSize)) {
  for (std::vector<float>& buffer : m_buffers) m_channels.push_back(buffer.data());
  m_plugin.start();
  m_card = SoundCard::open(*this);
  if (!m_card) m_silentThread = std::thread([this] { playSilently(); });
}

Player::~Player() {
  m_stopping = true;
  if (m_silentThread.joinable()) m_silentThread.join();
  m_card.reset();
  m_plugin.stop();
}

void Player::renderBlock() {
  for (; m_nextChange < m_changes.size() && m_changes[m_nextChange].frame <= m_position; ++m_nextChange) {
    const TimedChange& change = m_changes[m_nextChange];
    m_plugin.setValue(change.parameter, change.value, kPluginThreadProcessing);
  }
  m_sound.read(m_channels.data(), m_blockSize);
  try {
    m_plugin.process(m_channels.data(), m_blockSize, m_position);
  } catch (const std::exception&) {
    m_failed = true;
    for (std::vector<float>& buffer : m_buffers) std::ranges::fill(buffer, 0.0f);
  }
  m_position += m_blockSize;
}

void Player::playSilently() {
  const auto start = std::chrono::steady_clock::now();
  while (!m_stopping && !m_failed) {
    renderBlock();
    const std::chrono::duration<double> played(static_cast<double>(m_position) / m_sound.sampleRate());
    std::this_thread::sleep_until(start + std::chrono::duration_cast<std::chrono::nanoseconds>(played));
  }
}
