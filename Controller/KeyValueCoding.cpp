#include "Controller/KeyValueCoding.h"

namespace Controller {

boost::any KeyValueCoding::valueForKey(const String&) {
  return {};
}

boost::any KeyValueCoding::valueForKeyPath(const String& path) {
  const checked_value<unsigned> dot = path.Find('.');
  if (!dot) return valueForKey(path);

  const boost::any value = valueForKey(path.Left(*dot));
  KeyValueCoding* const* next = boost::any_cast<KeyValueCoding*>(&value);
  if (!next || !*next) return {};
  return (*next)->valueForKeyPath(path.Mid(*dot + 1));
}

std::set<String> KeyValueCoding::allKeys() {
  return {};
}

}  // namespace Controller
