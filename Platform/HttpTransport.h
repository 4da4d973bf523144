#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

namespace Platform {

/// Carries out one request over http or https. What it needs for that, the system's transfer library, is
/// loaded by the first `run` of the process; making and destroying an object costs nothing.
class HttpTransport {
 public:
  struct Request {
    std::string url;
    /// Posted as a form; without one the page is fetched.
    std::optional<std::string> form = {};
  };
  struct Answer {
    enum class Outcome {
      kComplete,  ///< the server has answered, be it with a failure of its own
      kCancelled,
      kFailed,       ///< the connection failed, or broke before the end
      kUnavailable,  ///< the request could not even be begun
    };
    Outcome outcome = Outcome::kUnavailable;
    /// Of the last server when others led to it.
    int status = 0;
    /// The number and the text of a failed connection.
    int error = 0;
    std::string errorText = {};
  };
  using Receiver = std::function<void(std::string_view bytes)>;

  /// Whether `run` can do anything with an address.
  static bool isUsableAddress(const std::string& url);

  /// Waits for the whole answer and hands on its body as it arrives. Other servers that the first one names
  /// are followed, but never from https to http. Call it once, on a thread made for it: that no longer gets
  /// the signal of broken pipes, which would end the process.
  Answer run(const Request& request, const Receiver& receive);

  /// Ends a running or a later `run` within milliseconds, whatever the server does. On any thread.
  void cancel();

  /// Trusts the certificates in this file in place of the system's, so that tests have servers of their own;
  /// an empty path restores those.
  static void trustCertificates(const std::string& file);

 private:
  class Transfer;

  std::atomic<bool> m_cancelled = false;
  std::mutex m_lock;  // guards what follows
  Transfer* m_transfer = nullptr;
};

/// What a status code of a server means: "Not Found" for 404.
std::string httpStatusText(int status);

}  // namespace Platform
