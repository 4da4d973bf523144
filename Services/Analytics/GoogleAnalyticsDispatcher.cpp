#include "Services/Analytics/GoogleAnalyticsDispatcher.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "Services/Analytics/Event.h"
#include "qBBase/Network/Http.h"
#include "qBBase/Network/Url.h"

namespace Analytics {
namespace {

constexpr char kBlank[] = "%20";
constexpr uint32_t kTimeOutMs = 5000;
constexpr int kFirstDimension = 2, kLastDimension = 20;  // 1 is the user
constexpr int kDeepestNesting = 2;

/// Never destroyed: hosts may end their instances when the process is on its way out.
String& server() {
  static auto& host = *new String(TARVO_ANALYTICS_HOST);
  return host;
}

String field(const String& name, const String& value) {
  return "&" + name + "=" + Network::UrlEncode(value, kBlank);
}

int32_t toWholeNumber(float value) {
  using Limits = std::numeric_limits<int32_t>;
  return static_cast<int32_t>(std::clamp<double>(std::round(value), Limits::min(), Limits::max()));
}

String eventFields(const Event& event, int nesting = 0) {
  String fields = field("ec", event.category) + field("ea", event.action);
  struct Value {
    int nesting;
    String operator()(int32_t number) const { return field("ev", String::Number(number)); }
    String operator()(uint32_t number) const { return field("ev", String::Number(number)); }
    String operator()(float number) const { return (*this)(toWholeNumber(number)); }
    String operator()(bool flag) const { return (*this)(flag ? 1 : 0); }
    String operator()(const String& text) const { return field("el", text); }
    String operator()(const std::shared_ptr<Event>& nested) const {
      return nesting < kDeepestNesting ? eventFields(*nested, nesting + 1) : String();
    }
  };
  return fields + std::visit(Value{nesting}, event.value);
}

/// Empty for an unknown type.
String hitFields(const Event& event) {
  switch (*event.hitType) {
    case HitType::kEvent:
      return "&t=event" + eventFields(event);
    case HitType::kScreenView: {
      const auto* screen = std::get_if<String>(&event.value);
      return "&t=screenview" + (screen ? "&cd=" + *screen : String());
    }
  }
  return {};
}

}  // namespace

GoogleAnalyticsDispatcher::GoogleAnalyticsDispatcher(Identity identity) : m_identity(std::move(identity)) {}

GoogleAnalyticsDispatcher::GoogleAnalyticsDispatcher(Identity identity, std::shared_ptr<Network::Http> client)
    : GoogleAnalyticsDispatcher(std::move(identity)) {
  m_pool.push_back(std::move(client));
}

GoogleAnalyticsDispatcher::~GoogleAnalyticsDispatcher() = default;

void GoogleAnalyticsDispatcher::SetHost(const String& host) {
  server() = host;
}

bool GoogleAnalyticsDispatcher::Dispatch(const Event& event) {
  const auto& [trackingId, clientId, userId, name, version] = m_identity;
  for (const String& text : {server(), trackingId, clientId, userId, name, version})
    if (text.IsEmpty()) return false;
  if (!event.IsValid()) return false;
  const String hit = hitFields(event);
  if (hit.IsEmpty()) return false;

  String body = "v=1" + field("tid", trackingId) + field("cid", clientId) + field("uid", userId) +
                field("an", name) + field("av", version) + field("cd1", userId);
  for (const auto& [number, text] : event.customDimensions)
    if (number >= kFirstDimension && number <= kLastDimension)
      body += field("cd" + String::Number(number), text);
  body = (body + hit).Replace(" ", kBlank);

  const std::shared_ptr<Network::Http> client = GetIdleHttp();
  bool posted = true;
  try {
    client->Post("https://" + server() + "/collect", body, kTimeOutMs);
  } catch (const Network::Exception::ConnectionError&) {
    posted = false;
  }
  Atomic::ScopedLock lock(m_poolLock);
  m_pool.push_back(client);
  return posted;
}

/// Takes a client out of the pool, so that no other thread gets it too, or makes one when all are busy.
std::shared_ptr<Network::Http> GoogleAnalyticsDispatcher::GetIdleHttp() {
  Atomic::ScopedLock lock(m_poolLock);
  const auto idle =
      std::find_if(m_pool.begin(), m_pool.end(), [](const auto& client) { return client->IsFinished(); });
  if (idle == m_pool.end()) return std::make_shared<Network::Http>();
  std::shared_ptr<Network::Http> client = std::move(*idle);
  m_pool.erase(idle);
  return client;
}

}  // namespace Analytics
