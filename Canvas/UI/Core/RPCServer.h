#pragma once

namespace TestAutomation {

/// A request that an outside test driver sent. The positions of the operations in its table are those of the
/// driver's own library.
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

}  // namespace TestAutomation
