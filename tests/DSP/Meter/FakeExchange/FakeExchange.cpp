/// An exchange for the tests: what is posted to a source reaches its subscribers at once, on the posting
/// thread. Its lock is held meanwhile, so nobody is called any more once it has unsubscribed.

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <map>
#include <mutex>
#include <string>

#define EXPORT extern "C" __attribute__((visibility("default")))

namespace {

using Handle = std::uintptr_t;
using Allocator = void* (*)(std::size_t);

struct Sink {
  std::uint32_t (*event)(std::uint32_t value, std::int32_t event, void* context);
  void* context;
};

struct Subscriber {
  void (*data)(std::uint32_t source, std::uint64_t time, std::int32_t timeValid, std::uint32_t channels,
               std::uint32_t frames, float** data, void* context);
  void (*event)(std::uint32_t value, std::int32_t event, void* context);
  void* context;
};

struct Source {
  std::uint32_t channels;
  float sampleRate;
  std::map<std::string, std::string> properties;
  std::map<std::uint32_t, Subscriber> subscribers;
};

struct Exchange {
  std::recursive_mutex mutex;
  std::string name;
  std::map<std::uint32_t, Source> sources;
  std::map<std::uint32_t, Sink> sinks;
  std::uint32_t lastID = 0;

  void tellSinks(std::uint32_t source, std::int32_t event) {
    for (auto& [id, sink] : sinks) sink.event(source, event, sink.context);
  }
} exchange;

struct Lock : std::lock_guard<std::recursive_mutex> {
  Lock() : lock_guard(exchange.mutex) {}
};

Source* findSource(std::uint32_t id) {
  const auto found = exchange.sources.find(id);
  return found == exchange.sources.end() ? nullptr : &found->second;
}

char* copyText(Allocator allocate, const std::string& text) {
  return static_cast<char*>(std::memcpy(allocate(text.size() + 1), text.c_str(), text.size() + 1));
}

}  // namespace

EXPORT Handle CreateRegistry(const char* name, std::uint32_t option) {
  exchange.name = std::string(name) + '/' + std::to_string(option);
  return reinterpret_cast<Handle>(&exchange);
}

EXPORT std::int32_t RegisterSource(Handle, std::uint32_t* id, std::uintptr_t channels,
                                   std::uintptr_t sampleRate, std::uintptr_t, std::uintptr_t) {
  const Lock lock;
  *id = ++exchange.lastID;
  exchange.sources[*id] = {static_cast<std::uint32_t>(channels),
                           static_cast<float>(sampleRate),
                           {{"Registry", exchange.name}},
                           {}};
  exchange.tellSinks(*id, 0);
  return 1;
}

EXPORT void UnregisterSource(Handle, std::uintptr_t id, std::uintptr_t, std::uintptr_t, std::uintptr_t,
                             std::uintptr_t, std::uintptr_t) {
  const Lock lock;
  exchange.sources.erase(static_cast<std::uint32_t>(id));
  exchange.tellSinks(static_cast<std::uint32_t>(id), 1);
}

EXPORT void SetProperty(Handle, std::uint32_t id, const char* key, const char* value) {
  const Lock lock;
  if (Source* source = findSource(id)) source->properties[key] = value;
  exchange.tellSinks(id, 2);
  exchange.tellSinks(id, 3);  // nothing that a sink knows
}

struct Property {
  char* key;
  char* value;
};

EXPORT Property* GetProperties(Handle, std::uint32_t id, Allocator allocate, std::uint32_t* count) {
  const Lock lock;
  const Source* source = findSource(id);
  if (!source) return nullptr;
  auto* result = static_cast<Property*>(allocate(source->properties.size() * sizeof(Property)));
  for (const auto& [key, value] : source->properties) {
    result[(*count)++] = {copyText(allocate, key), copyText(allocate, value)};
  }
  return result;
}

EXPORT std::uint32_t* GetSources(Handle, Allocator allocate, std::uint32_t* count) {
  const Lock lock;
  auto* result = static_cast<std::uint32_t*>(allocate(exchange.sources.size() * sizeof(std::uint32_t)));
  for (const auto& entry : exchange.sources) result[(*count)++] = entry.first;
  return result;
}

EXPORT std::int32_t GetChannelCount(Handle, std::uint32_t id) {
  const Lock lock;
  const Source* source = findSource(id);
  return source ? static_cast<std::int32_t>(source->channels) : 0;
}

EXPORT float GetSamplingRate(Handle, std::uint32_t id) {
  const Lock lock;
  const Source* source = findSource(id);
  return source ? source->sampleRate : 0;
}

EXPORT std::int32_t RegisterSink(Handle, decltype(Sink::event) event, void* context, std::uint32_t* id) {
  const Lock lock;
  *id = ++exchange.lastID;
  exchange.sinks[*id] = {event, context};
  return 1;
}

EXPORT void UnregisterSink(Handle, std::uint32_t id) {
  const Lock lock;
  exchange.sinks.erase(id);
}

EXPORT std::int32_t Subscribe(Handle, std::uint32_t id, std::uint32_t sink, decltype(Subscriber::data) data,
                              decltype(Subscriber::event) event, void* context) {
  const Lock lock;
  Source* source = findSource(id);
  if (!source || exchange.sinks.count(sink) == 0) return 0;
  source->subscribers[sink] = {data, event, context};
  for (std::int32_t i = 0; i < 3; ++i) event(id, i, context);
  return 1;
}

EXPORT std::int32_t Unsubscribe(Handle, std::uint32_t id, std::uint32_t sink) {
  const Lock lock;
  Source* source = findSource(id);
  return source && source->subscribers.erase(sink) != 0;
}

EXPORT Handle GetDataInput(Handle, std::uint32_t id, std::uintptr_t) {
  const Lock lock;
  return reinterpret_cast<Handle>(findSource(id));
}

EXPORT void PostAudioData(Handle, Handle input, std::uint32_t id, std::uint64_t time, std::uint8_t timeValid,
                          std::uint32_t channels, std::uint32_t frames, float** data) {
  const Lock lock;
  for (auto& [sink, subscriber] : reinterpret_cast<Source*>(input)->subscribers) {
    subscriber.data(id, time, timeValid, channels, frames, data, subscriber.context);
  }
}

EXPORT void PostSettle(Handle, Handle input, std::uint32_t id, std::uint32_t event) {
  const Lock lock;
  for (auto& [sink, subscriber] : reinterpret_cast<Source*>(input)->subscribers) {
    subscriber.event(id, static_cast<std::int32_t>(event), subscriber.context);
  }
}
