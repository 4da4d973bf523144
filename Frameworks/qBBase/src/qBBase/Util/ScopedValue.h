#pragma once

#include "qBBase/Util/noncopyable.h"

namespace Util {

/// Gives a variable another value for the length of a scope, however that ends, and then its old one again.
/// The variable may be atomic, so that others can read it; nobody else may change it meanwhile.
template <typename Variable, typename Value>
class ScopedValue : public noncopyable {
 public:
  ScopedValue(Variable& variable, Value value) : m_variable(variable), m_before(variable) {
    variable = value;
  }
  ~ScopedValue() { m_variable = m_before; }

 private:
  Variable& m_variable;
  const Value m_before;
};

}  // namespace Util
