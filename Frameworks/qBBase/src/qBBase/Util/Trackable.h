#pragma once

#include <boost/signals2/trackable.hpp>

/// Base of objects whose signal connections die with them. A slot is tracked when `boost::bind` bound it to a
/// pointer to the object; a lambda that merely captures the pointer is not: pass the object to
/// `Signal::connect` beside the lambda.
class Trackable : public boost::signals2::trackable {
 public:
  /// Calls `function` with the arguments. Binding this operation to an object gives a slot that the object
  /// tracks.
  template <typename Function, typename... Args>
  void InvokeSlot(const Function& function, Args... args) const {
    function(static_cast<Args>(args)...);
  }

 protected:
  Trackable() = default;
  Trackable(const Trackable&) = default;
  Trackable& operator=(const Trackable&) = default;
  ~Trackable() = default;
};
