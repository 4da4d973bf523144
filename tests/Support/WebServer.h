#pragma once

#include <signal.h>
#include <stdio.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <string>
#include <thread>

#include "tests/Support/TemporaryFolder.h"

/// A web server on the loopback address, in a process of its own; web_server.py says what its pages do.
class WebServer {
 public:
  enum class Scheme { kHttp, kHttps };

  explicit WebServer(Scheme scheme = Scheme::kHttp) : m_scheme(scheme) {
    int ends[2];
    if (pipe(ends) != 0) return;
    m_process = fork();
    if (m_process == 0) {
      prctl(PR_SET_PDEATHSIG, SIGKILL);
      dup2(ends[1], STDOUT_FILENO);
      execlp("python3", "python3", TARVO_SOURCE_DIR "/tests/Support/web_server.py", m_folder.path().c_str(),
             scheme == Scheme::kHttps ? "tls" : nullptr, nullptr);
      _exit(1);
    }
    close(ends[1]);
    FILE* const output = fdopen(ends[0], "r");
    if (fscanf(output, "%d", &m_port) != 1) m_port = 0;
    fclose(output);
  }
  ~WebServer() {
    kill(m_process, SIGKILL);
    waitpid(m_process, nullptr, 0);
  }
  WebServer(const WebServer&) = delete;
  WebServer& operator=(const WebServer&) = delete;

  /// "localhost:1234"
  std::string host() const { return "localhost:" + std::to_string(m_port); }
  std::string url(const std::string& page) const {
    return (m_scheme == Scheme::kHttps ? "https://" : "http://") + host() + "/" + page;
  }
  std::string certificate() const { return m_folder / "certificate.pem"; }

  /// All requests so far, each as "POST /page TYPE BODY\n"; waits until there are `count`.
  std::string requests(size_t count) const {
    for (int i = 0; i < 2000; ++i) {
      const std::string text = m_folder.read("requests");
      if (static_cast<size_t>(std::count(text.begin(), text.end(), '\n')) >= count) return text;
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return m_folder.read("requests");
  }

 private:
  const TemporaryFolder m_folder;
  const Scheme m_scheme;
  pid_t m_process = 0;
  int m_port = 0;
};
