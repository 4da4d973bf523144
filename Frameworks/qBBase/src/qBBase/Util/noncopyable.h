#pragma once

/// Empty base that makes a class non-copyable.
class noncopyable {
 public:
  noncopyable(const noncopyable&) = delete;
  noncopyable& operator=(const noncopyable&) = delete;

 protected:
  noncopyable() = default;
  ~noncopyable() = default;
};

/// For classes whose first member or other base is already `noncopyable`: two empty bases of one type could
/// not share an address, so the object would grow.
class noncopyable2 : public noncopyable {};
class noncopyable3 : public noncopyable {};
