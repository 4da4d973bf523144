#pragma once

#include <boost/any.hpp>
#include <set>

#include "qBBase/Util/String.h"

namespace Controller {

/// Looks up values by name; objects that answer to it can be chained in a path such as "Element.Parameter".
///
/// Parameters come as `FloatParam*`, `BoolParam*` or `EnumParam*`, further objects of this kind as
/// `KeyValueCoding*`. Such a pointer stays the property of the object that answered. Nothing locks: who
/// changes an object while others look things up in it serialises the two.
class KeyValueCoding {
 public:
  /// Empty for an unknown key.
  virtual boost::any valueForKey(const String& key);

  /// The first part of the path, up to a dot, names an object here, which answers for the rest. Empty as soon
  /// as a part leads nowhere.
  virtual boost::any valueForKeyPath(const String& path);

  /// The keys that `valueForKey` answers, as far as they can be listed.
  virtual std::set<String> allKeys();

 protected:
  ~KeyValueCoding() = default;
};

}  // namespace Controller
