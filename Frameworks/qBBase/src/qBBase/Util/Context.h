#pragma once

#include <memory>

namespace Context {

/// Hands an instance an object that others share. The instance tells it about two moments of its life; the
/// base does nothing then.
class ContextBase {
 public:
  explicit ContextBase(const std::shared_ptr<void>& object) : m_object(object) {}
  virtual ~ContextBase() = default;

  /// Called with the instance's DSP set whenever the instance is activated.
  virtual void Hook1(void* /*dspSet*/) {}
  /// Called with the editor's canvas when the instance opens its editor for the first time.
  virtual void Hook2(void* /*canvas*/) {}

  std::shared_ptr<void> Get() const { return m_object; }

 private:
  std::shared_ptr<void> m_object;
};

}  // namespace Context
