#include "DSP/Meter/SharedDataMux.h"

#include <cstdlib>

#include "qBBase/Util/DynamicLibrary.h"

namespace SharedDataMux {
namespace {

constexpr const char* kBundlePath = "/Library/Application Support/Quibron/Gauge Spout/Gauge Spout.bundle";
constexpr std::uint32_t kSettleEvent = 3;

using Allocator = void* (*)(std::size_t);
struct Property {
  char* key;
  char* value;
};
using SinkEventCallback = std::uint32_t (*)(std::uint32_t value, std::int32_t event, void* context);
using DataCallback = void (*)(std::uint32_t source, std::uint64_t time, std::int32_t timeValid,
                              std::uint32_t channels, std::uint32_t frames, float** data, void* context);
using SubscriptionEventCallback = void (*)(std::uint32_t value, std::int32_t event, void* context);

/// What the exchange's library offers. Functions that it lacks are null.
struct EntryPoints {
  Handle (*GetDataInput)(Handle, std::uint32_t source, std::uintptr_t) = nullptr;
  float (*GetSamplingRate)(Handle, std::uint32_t source) = nullptr;
  std::int32_t (*GetChannelCount)(Handle, std::uint32_t source) = nullptr;
  Handle (*CreateRegistry)(const char* name, std::uint32_t option) = nullptr;
  Property* (*GetProperties)(Handle, std::uint32_t source, Allocator, std::uint32_t* count) = nullptr;
  std::uint32_t* (*GetSources)(Handle, Allocator, std::uint32_t* count) = nullptr;
  void (*PostAudioData)(Handle, Handle input, std::uint32_t source, std::uint64_t time,
                        std::uint8_t timeValid, std::uint32_t channels, std::uint32_t frames,
                        float** data) = nullptr;
  void (*PostSettle)(Handle, Handle input, std::uint32_t source, std::uint32_t event) = nullptr;
  std::int32_t (*RegisterSink)(Handle, SinkEventCallback, void* context, std::uint32_t* id) = nullptr;
  std::int32_t (*RegisterSource)(Handle, std::uint32_t* id, std::uintptr_t, std::uintptr_t, std::uintptr_t,
                                 std::uintptr_t) = nullptr;
  void (*SetProperty)(Handle, std::uint32_t source, const char* key, const char* value) = nullptr;
  std::int32_t (*Subscribe)(Handle, std::uint32_t source, std::uint32_t sink, DataCallback,
                            SubscriptionEventCallback, void* context) = nullptr;
  void (*UnregisterSink)(Handle, std::uint32_t sink) = nullptr;
  void (*UnregisterSource)(Handle, std::uintptr_t, std::uintptr_t, std::uintptr_t, std::uintptr_t,
                           std::uintptr_t, std::uintptr_t) = nullptr;
  std::int32_t (*Unsubscribe)(Handle, std::uint32_t source, std::uint32_t sink) = nullptr;
};

struct Exchange {
  String path = kBundlePath;
  std::unique_ptr<Util::DynamicLibrary> library;
  EntryPoints entries;
};

Exchange& exchange() {
  static Exchange instance;
  return instance;
}

void loadExchange(Exchange& exchange) {
  exchange.library = std::make_unique<Util::DynamicLibrary>(Util::FindTrustedBundle(exchange.path),
                                                            Util::DynamicLibrary::Form::kBundle);
  if (!exchange.library->Load()) return;
  const auto resolve = [&exchange]<typename Function>(Function*& entry, const char* name) {
    entry = reinterpret_cast<Function*>(exchange.library->GetFunction(name));
  };
  EntryPoints& entries = exchange.entries;
  resolve(entries.GetDataInput, "GetDataInput");
  resolve(entries.GetSamplingRate, "GetSamplingRate");
  resolve(entries.GetChannelCount, "GetChannelCount");
  resolve(entries.CreateRegistry, "CreateRegistry");
  resolve(entries.GetProperties, "GetProperties");
  resolve(entries.GetSources, "GetSources");
  resolve(entries.PostAudioData, "PostAudioData");
  resolve(entries.PostSettle, "PostSettle");
  resolve(entries.RegisterSink, "RegisterSink");
  resolve(entries.RegisterSource, "RegisterSource");
  resolve(entries.SetProperty, "SetProperty");
  resolve(entries.Subscribe, "Subscribe");
  resolve(entries.UnregisterSink, "UnregisterSink");
  resolve(entries.UnregisterSource, "UnregisterSource");
  resolve(entries.Unsubscribe, "Unsubscribe");
}

/// Calls one of the exchange's functions, or answers an empty value when there is none.
template <typename Result, typename... Params, typename... Args>
Result call(Result (*EntryPoints::*entry)(Handle, Params...), Handle registry, Args... args) {
  const auto function = exchange().entries.*entry;
  return registry != 0 && function ? function(registry, args...) : Result();
}

struct Release {
  void operator()(void* memory) const { std::free(memory); }
};
/// Memory that the exchange took from `malloc` for its answer.
template <typename T>
using Answer = std::unique_ptr<T[], Release>;

std::uint32_t sinkEvent(std::uint32_t value, std::int32_t event, void* context) {
  if (DataSink* sink = static_cast<DataSink*>(context)) {
    if (event == 0) sink->OnSinkEvent0(value);
    if (event == 1) sink->OnSinkEvent1(value);
    if (event == 2) sink->OnSinkEvent2(value);
  }
  return value;
}

void dataArrival(std::uint32_t source, std::uint64_t time, std::int32_t timeValid, std::uint32_t channels,
                 std::uint32_t frames, float** data, void* context) {
  static_cast<DataSinkSubscriber*>(context)->OnAudioData(
      source, timeValid != 0 ? checked_value<std::uint64_t>(time) : checked_value<std::uint64_t>(), channels,
      frames, data);
}

void subscriptionEvent(std::uint32_t value, std::int32_t event, void* context) {
  auto* subscriber = static_cast<DataSinkSubscriber*>(context);
  switch (event) {
    case 0:
      return subscriber->OnSubscriptionEvent0(value);
    case 1:
      return subscriber->OnSubscriptionEvent1(value);
    case 2:
      return subscriber->OnSubscriptionEvent2(value);
    default:
      return subscriber->Reset(value);
  }
}

}  // namespace

Registry::Registry(const String& name, std::uint32_t option) {
  if (!exchange().library) loadExchange(exchange());
  if (const auto create = exchange().entries.CreateRegistry) m_handle = create(name.CStr(), option);
}

std::vector<std::uint32_t> GetSources(const Registry& registry) {
  std::uint32_t count = 0;
  const Answer<std::uint32_t> sources(
      call(&EntryPoints::GetSources, registry.GetHandle(), std::malloc, &count));
  if (!sources) return {};
  return {sources.get(), sources.get() + count};
}

std::map<String, String> GetProperties(const Registry& registry, std::uint32_t source) {
  std::uint32_t count = 0;
  const Answer<Property> properties(
      call(&EntryPoints::GetProperties, registry.GetHandle(), source, std::malloc, &count));
  std::map<String, String> result;
  for (std::uint32_t i = 0; properties && i < count; ++i) {
    const Answer<char> key(properties[i].key), value(properties[i].value);
    result[key.get()] = value.get();
  }
  return result;
}

std::int32_t GetChannelCount(const Registry& registry, std::uint32_t source) {
  return call(&EntryPoints::GetChannelCount, registry.GetHandle(), source);
}

float GetSamplingRate(const Registry& registry, std::uint32_t source) {
  return call(&EntryPoints::GetSamplingRate, registry.GetHandle(), source);
}

checked_value<std::uint32_t> RegisterSink(const Registry& registry, DataSink* sink) {
  std::uint32_t id = 0;
  if (!call(&EntryPoints::RegisterSink, registry.GetHandle(), sinkEvent, sink, &id)) return {};
  return id;
}

void UnregisterSink(const Registry& registry, std::uint32_t sinkID) {
  call(&EntryPoints::UnregisterSink, registry.GetHandle(), sinkID);
}

bool Subscribe(const Registry& registry, std::uint32_t source, std::uint32_t sinkID,
               DataSinkSubscriber* subscriber) {
  return call(&EntryPoints::Subscribe, registry.GetHandle(), source, sinkID, dataArrival, subscriptionEvent,
              subscriber) != 0;
}

bool Unsubscribe(const Registry& registry, std::uint32_t source, std::uint32_t sinkID) {
  return call(&EntryPoints::Unsubscribe, registry.GetHandle(), source, sinkID) != 0;
}

checked_value<std::uint32_t> RegisterSource(const Registry& registry, std::uintptr_t a, std::uintptr_t b,
                                            std::uintptr_t c, std::uintptr_t d) {
  std::uint32_t id = 0;
  if (!call(&EntryPoints::RegisterSource, registry.GetHandle(), &id, a, b, c, d)) return {};
  return id;
}

void UnregisterSource(const Registry& registry, std::uintptr_t a, std::uintptr_t b, std::uintptr_t c,
                      std::uintptr_t d, std::uintptr_t e) {
  call(&EntryPoints::UnregisterSource, registry.GetHandle(), a, b, c, d, e, 0);
}

void SetProperty(const Registry& registry, std::uint32_t source, const String& key, const String& value) {
  call(&EntryPoints::SetProperty, registry.GetHandle(), source, key.CStr(), value.CStr());
}

std::unique_ptr<DataInput> GetDataInput(const Registry& registry, std::uint32_t source,
                                        std::uintptr_t argument) {
  const Handle input = call(&EntryPoints::GetDataInput, registry.GetHandle(), source, argument);
  return input ? std::make_unique<DataInput>(input, registry.GetHandle(), source) : nullptr;
}

void PostAudioData(const DataInput& input, checked_value<std::uint64_t> time, std::uint32_t channels,
                   std::uint32_t frames, float** data) {
  if (frames > kMaxPostedFrames || input.input == 0) return;
  call(&EntryPoints::PostAudioData, input.registry, input.input, input.source, time.value(), time.has_value(),
       channels, frames, data);
}

void PostSettle(const DataInput& input) {
  if (input.input == 0) return;
  call(&EntryPoints::PostSettle, input.registry, input.input, input.source, kSettleEvent);
}

void replaceBundle(const String& path) {
  exchange() = Exchange();
  if (!path.IsEmpty()) exchange().path = path;
}

}  // namespace SharedDataMux
