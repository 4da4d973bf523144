#pragma once

#include <cstdint>

// What the library of a test driver offers. Its objects are reached through their tables of virtual
// operations, so each operation has its place there, and what nobody calls is reserved. Main thread only.

namespace TestAutomation {

/// A request that the driver sent. Texts are null when it has none of that name.
class RPCRequest {
 public:
  virtual void reserved0() = 0;
  virtual void reserved1() = 0;
  virtual void reserved2() = 0;
  virtual void reserved3() = 0;
  virtual void reserved4() = 0;
  virtual bool getBool(const char* key) = 0;
  virtual void reserved6() = 0;
  virtual void reserved7() = 0;
  virtual void reserved8() = 0;
  virtual void reserved9() = 0;
  virtual void reserved10() = 0;
  virtual void reserved11() = 0;
  virtual void reserved12() = 0;
  virtual void reserved13() = 0;
  virtual void reserved14() = 0;
  virtual void reserved15() = 0;
  virtual void reserved16() = 0;
  virtual void reserved17() = 0;
  virtual void reserved18() = 0;
  virtual void reserved19() = 0;
  virtual void reserved20() = 0;
  virtual void reserved21() = 0;
  virtual void reserved22() = 0;
  virtual const char* getString(const char* key) = 0;

 protected:
  ~RPCRequest() = default;
};

/// The answer to a request: named values.
class RPCResponse {
 public:
  virtual void setBool(bool value, const char* key) = 0;
  virtual void reserved1() = 0;
  virtual void reserved2() = 0;
  virtual void setInt(int value, const char* key) = 0;
  virtual void reserved4() = 0;
  virtual void reserved5() = 0;
  virtual void reserved6() = 0;
  virtual void setFloat(float value, const char* key) = 0;
  virtual void reserved8() = 0;
  virtual void setString(const char* value, const char* key) = 0;
  virtual void reserved10() = 0;
  virtual void setError(const char* message) = 0;
  /// True once an error was set.
  virtual bool hasError() = 0;

 protected:
  ~RPCResponse() = default;
};

/// Answers one kind of request. The word in the middle means nothing here.
using RPCRequestHandler = void (*)(RPCRequest* request, uint64_t word, RPCResponse* response);

/// The server that the driver talks to. It listens on the loopback address alone.
class RPCServer {
 public:
  virtual void reserved0() = 0;
  /// Deletes the server.
  virtual void destroy() = 0;
  /// 0 when it listens now.
  virtual int start(const char* name, int port) = 0;
  virtual void shutdown(uint64_t word0, uint64_t word1, uint64_t word2, uint64_t word3, uint64_t word4) = 0;
  /// Calls the handlers of all requests that wait. Comes again while a handler waits for the user.
  virtual void poll() = 0;
  virtual void reserved5() = 0;
  virtual void addHandler(const char* request, RPCRequestHandler handler) = 0;
  virtual void reserved7() = 0;
  virtual void reportDialog(const char* title, const char* text, const char* buttons) = 0;
  virtual void reportEvent(const char* category, const char* text, uint32_t value) = 0;
  virtual void reportText(const char* text, uint32_t value) = 0;
  virtual void reportWindowEvent(const char* text1, const char* text2, const char* event) = 0;

 protected:
  ~RPCServer() = default;
};

}  // namespace TestAutomation
