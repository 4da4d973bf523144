#pragma once

#include <memory>

#include "qBBase/Util/Trackable.h"
#include "qBBase/Util/noncopyable.h"

namespace DSP::Meter {

class MeterResultDelegateBase;

/// Subscribes to a result stream for as long as it lives. The stream may be destroyed before it.
/// User-interface thread only.
class MeterSubscriberSentry : public Trackable, public noncopyable {
 public:
  /// Null gives a sentry that holds nothing.
  static std::shared_ptr<MeterSubscriberSentry> Create(MeterResultDelegateBase* delegate);
  ~MeterSubscriberSentry();

  void DelegateDestroyed();

 private:
  explicit MeterSubscriberSentry(MeterResultDelegateBase* delegate);

  MeterResultDelegateBase* m_delegate;
};

}  // namespace DSP::Meter
