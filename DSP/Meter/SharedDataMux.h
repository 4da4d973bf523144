#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"
#include "qBBase/Util/noncopyable.h"

/// Audio that the programs of this machine publish for each other.
///
/// A library of its own carries it from the program that publishes a source to the sinks of those that
/// subscribe to it. The library may be missing, or know only some of the operations: whatever can't be done
/// answers an empty value. It is loaded with the first registry, which is made before any other thread uses
/// the exchange, and stays for as long as this system is loaded.
namespace SharedDataMux {

using Handle = std::uintptr_t;

inline constexpr const char* kRegistryName = "QuibronDataMux";
/// Longer blocks are not published.
inline constexpr std::uint32_t kMaxPostedFrames = 8192;

/// The way into the exchange. The exchange keeps what was made here when the object is gone.
class Registry : public noncopyable {
 public:
  Registry(const String& name, std::uint32_t option);
  virtual ~Registry() = default;

  /// 0 without the exchange.
  Handle GetHandle() const { return m_handle; }

 private:
  Handle m_handle = 0;
};

/// Where the audio of a published source is put in.
class DataInput {
 public:
  DataInput(Handle input, Handle registry, std::uint32_t source)
      : input(input), registry(registry), source(source) {}
  virtual ~DataInput() = default;

  const Handle input;
  const Handle registry;
  const std::uint32_t source;
};

/// Hears of what happens in the exchange, on a thread of the exchange.
class DataSink {
 public:
  virtual void OnSinkEvent0(std::uint32_t value) = 0;
  virtual void OnSinkEvent1(std::uint32_t value) = 0;
  virtual void OnSinkEvent2(std::uint32_t value) = 0;

 protected:
  ~DataSink() = default;
};

/// Receives the audio of a source, on a thread of the exchange.
class DataSinkSubscriber {
 public:
  /// `time` is the block's position in samples. The samples may be changed.
  virtual void OnAudioData(std::uint32_t source, checked_value<std::uint64_t> time, std::uint32_t channels,
                           std::uint32_t frames, float** data) = 0;
  /// The source starts anew. Every event without an operation of its own ends here.
  virtual void Reset(std::uint32_t source) = 0;
  virtual void OnSubscriptionEvent0(std::uint32_t value) = 0;
  virtual void OnSubscriptionEvent1(std::uint32_t value) = 0;
  virtual void OnSubscriptionEvent2(std::uint32_t value) = 0;

 protected:
  ~DataSinkSubscriber() = default;
};

// Receiving

std::vector<std::uint32_t> GetSources(const Registry& registry);
std::map<String, String> GetProperties(const Registry& registry, std::uint32_t source);
std::int32_t GetChannelCount(const Registry& registry, std::uint32_t source);
float GetSamplingRate(const Registry& registry, std::uint32_t source);

/// The sink's id. Events may arrive before this returns.
checked_value<std::uint32_t> RegisterSink(const Registry& registry, DataSink* sink);
void UnregisterSink(const Registry& registry, std::uint32_t sinkID);
/// True when the audio of the source will arrive at `subscriber`.
bool Subscribe(const Registry& registry, std::uint32_t source, std::uint32_t sinkID,
               DataSinkSubscriber* subscriber);
bool Unsubscribe(const Registry& registry, std::uint32_t source, std::uint32_t sinkID);

// Publishing. What the untyped arguments mean is up to the exchange.

checked_value<std::uint32_t> RegisterSource(const Registry& registry, std::uintptr_t a, std::uintptr_t b,
                                            std::uintptr_t c, std::uintptr_t d);
void UnregisterSource(const Registry& registry, std::uintptr_t a, std::uintptr_t b, std::uintptr_t c,
                      std::uintptr_t d, std::uintptr_t e);
void SetProperty(const Registry& registry, std::uint32_t source, const String& key, const String& value);
std::unique_ptr<DataInput> GetDataInput(const Registry& registry, std::uint32_t source,
                                        std::uintptr_t argument);
void PostAudioData(const DataInput& input, checked_value<std::uint64_t> time, std::uint32_t channels,
                   std::uint32_t frames, float** data);
void PostSettle(const DataInput& input);

/// Puts another bundle in the place of the exchange's, for tests; an empty path restores it. The next
/// registry loads it; those made before, and all that came from them, are no longer usable.
void replaceBundle(const String& path);

}  // namespace SharedDataMux
