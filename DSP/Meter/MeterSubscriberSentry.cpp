#include "DSP/Meter/MeterSubscriberSentry.h"

#include "DSP/Meter/MeterResultDelegate.h"

namespace DSP::Meter {

std::shared_ptr<MeterSubscriberSentry> MeterSubscriberSentry::Create(MeterResultDelegateBase* delegate) {
  return std::shared_ptr<MeterSubscriberSentry>(new MeterSubscriberSentry(delegate));
}

MeterSubscriberSentry::MeterSubscriberSentry(MeterResultDelegateBase* delegate) : m_delegate(delegate) {
  if (!m_delegate) return;
  m_delegate->Subscribe();
  m_delegate->Destroyed.connectMember(this, &MeterSubscriberSentry::DelegateDestroyed);
}

MeterSubscriberSentry::~MeterSubscriberSentry() {
  if (m_delegate) m_delegate->Unsubscribe();
}

void MeterSubscriberSentry::DelegateDestroyed() {
  m_delegate = nullptr;
}

}  // namespace DSP::Meter
