#include "qBBase/Util/Signal.h"

#include <boost/signals2/dummy_mutex.hpp>
#include <boost/signals2/last_value.hpp>
#include <boost/signals2/signal.hpp>
#include <boost/smart_ptr/intrusive_ref_counter.hpp>
#include <functional>

struct SignalBase::Impl
    : boost::signals2::signal<
          void(Arguments), boost::signals2::last_value<void>, int, std::less<int>, ErasedSlot,
          boost::function<void(const boost::signals2::connection&, Arguments)>, boost::signals2::dummy_mutex>,
      boost::intrusive_ref_counter<Impl> {};

void intrusive_ptr_add_ref(const SignalBase::Impl* impl) {
  intrusive_ptr_add_ref(static_cast<const boost::intrusive_ref_counter<SignalBase::Impl>*>(impl));
}

void intrusive_ptr_release(const SignalBase::Impl* impl) {
  intrusive_ptr_release(static_cast<const boost::intrusive_ref_counter<SignalBase::Impl>*>(impl));
}

SignalBase::~SignalBase() {
  if (m_impl) m_impl->disconnect_all_slots();
}

SignalBase::Impl& SignalBase::impl() {
  if (!m_impl) m_impl.reset(new Impl);
  return *m_impl;
}

Connection SignalBase::connectErased(const ErasedSlot& slot, const std::vector<const Trackable*>& tracked) {
  Impl::slot_type tracking(slot);
  for (const Trackable* object : tracked) {
    // Only a slot can say which object it stands for.
    const auto ignore = [](const Trackable*) {};
    tracking.track(boost::signals2::slot<void()>(boost::bind<void>(ignore, object)));
  }
  return Connection(impl().connect(tracking));
}

Connection SignalBase::forwardErased(SignalBase& other) {
  return Connection(impl().connect(other.impl()));
}

void SignalBase::emit(Arguments arguments) {
  // A slot may destroy the owner of the signal.
  const boost::intrusive_ptr<Impl> survivor = m_impl;
  (*survivor)(arguments);
}
