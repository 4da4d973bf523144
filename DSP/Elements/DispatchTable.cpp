#include "DSP/Elements/DispatchTable.h"

#include <atomic>
#include <cmath>
#include <deque>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

#include "qBBase/Util/AtomicInt.h"

namespace DSP {
namespace {

/// NaN and infinities never become a parameter's value: filters would keep them for good.
template <typename T>
bool isAcceptable(T value) {
  if constexpr (std::is_floating_point_v<T>) return std::isfinite(value);
  return true;
}

template <typename T>
T clamp(T value, const value_range<T>& range) {
  if (value < range.min) return range.min;
  return range.max < value ? range.max : value;
}

/// What a record has, whatever its kind.
class DispatchInfoBase {
 public:
  /// The changes of the user interface that are on their way.
  Util::AtomicInt& Pending() { return m_pending; }

 protected:
  Util::AtomicInt m_pending;
};

/// One parameter's two values and everybody who wants to know of them.
///
/// The processing value is the element's own field: its audio code reads it directly, and the user interface
/// looks at it without a lock. So all accesses here are atomic. Whoever sees a new value also sees its
/// source, and the pending count carries the order between a posted change and the poll that follows it.
template <typename T>
class DispatchInfo : public DispatchInfoBase {
 public:
  DispatchInfo(DSPCommandMailbox* mailbox, T* field, value_range<T> range,
               DispatchTable::Handler<T> processing, DispatchTable::Handler<T> ui)
      : m_field(*field),
        m_uiValue(*field),
        m_range(range),
        m_processingHandler(std::move(processing)),
        m_uiHandler(std::move(ui)),
        m_mailbox(mailbox) {}

  T GetProcessingValue() const { return std::atomic_ref<T>(m_field).load(std::memory_order_acquire); }
  T GetValue(ElementThreadID thread) const {
    return thread == kProcessingThread ? GetProcessingValue() : m_uiValue;
  }

  void SetValue(ElementThreadID thread, ParamValueSource source, T value) {
    if (!isAcceptable(value)) return;
    value = clamp(value, m_range);
    for (const auto& listener : m_listeners) listener(thread, value, source);
    if (thread == kProcessingThread) {
      setOnProcessing(value, source);
    } else {
      setOnUI(value, source);
    }
  }

  void SetUIValue(T value) {
    if (value == m_uiValue) return;
    m_uiValue = value;
    notify(true);
  }

  void StoreProcessingValue(T value) {
    if (isAcceptable(value)) store(clamp(value, m_range));
  }

  /// While a change of the user interface is on its way, its copy is the newer one.
  bool PollDSPValue() {
    if (m_pending.Get() != 0) return false;
    const T value = GetProcessingValue();
    if (value == m_uiValue) return false;
    m_uiValue = value;
    m_notificationPending = true;
    return true;
  }

  void FlushNotification() {
    if (!std::exchange(m_notificationPending, false)) return;
    notify(m_lastProcessingSource.load(std::memory_order_relaxed).origin != ParamOrigin::Host);
  }

  void PushInitialValue() {
    const T value = GetProcessingValue();
    if (m_processingHandler) m_processingHandler(value, {});
    for (const auto& listener : m_listeners) listener(kProcessingThread, value, {});
  }

  Signal<T>& ValueSignal() { return m_valueSignal; }
  void SetChangeCallback(boost::function<void(T)> callback) { m_changeCallback = std::move(callback); }
  void AddListener(DispatchTable::Listener<T> listener) { m_listeners.push_back(std::move(listener)); }

 private:
  /// Carries a change of the user interface to the processing side.
  class DispatcherCommand : public DSPCommand {
   public:
    DispatcherCommand(DispatchInfo& record, T value, ParamValueSource source)
        : m_record(record), m_value(value), m_source(source) {}

    bool Execute() override {
      m_record.SetValue(kProcessingThread, m_source, m_value);
      m_record.m_pending.Decrement();
      return false;
    }

   private:
    DispatchInfo& m_record;
    T m_value;
    ParamValueSource m_source;
  };

  void store(T value) { std::atomic_ref<T>(m_field).store(value, std::memory_order_release); }

  void setOnProcessing(T value, ParamValueSource source) {
    if (value == GetProcessingValue()) return;
    m_lastProcessingSource.store(source, std::memory_order_relaxed);
    store(value);
    if (m_processingHandler) m_processingHandler(value, source);
  }

  /// The processing side has moved on since the last poll. A user who sets the value that is still shown
  /// means it all the same.
  bool isCopyOutdated() const {
    return !m_uiHandler && m_pending.Get() == 0 && GetProcessingValue() != m_uiValue;
  }

  void setOnUI(T value, ParamValueSource source) {
    if (value == m_uiValue && !isCopyOutdated()) return;
    m_uiValue = value;
    if (m_uiHandler) {
      m_uiHandler(value, source);
    } else {
      m_pending.Increment();
      m_mailbox->PostCommand(new DispatcherCommand(*this, value, source));
    }
    notify(source.origin != ParamOrigin::Host);
  }

  void notify(bool tellHost) {
    m_valueSignal(m_uiValue);
    if (tellHost && m_changeCallback) m_changeCallback(m_uiValue);
  }

  T& m_field;
  std::atomic<ParamValueSource> m_lastProcessingSource{ParamValueSource()};
  T m_uiValue;
  value_range<T> m_range;
  DispatchTable::Handler<T> m_processingHandler;
  DispatchTable::Handler<T> m_uiHandler;
  std::vector<DispatchTable::Listener<T>> m_listeners;
  boost::function<void(T)> m_changeCallback;
  DSPCommandMailbox* m_mailbox;
  Signal<T> m_valueSignal;
  bool m_notificationPending = false;
};

using AnyDispatchInfo = std::variant<DispatchInfo<float>, DispatchInfo<bool>, DispatchInfo<unsigned int>>;

}  // namespace

struct DispatchTable::Impl {
  AnyDispatchInfo* find(std::uint32_t index) { return index < records.size() ? &records[index] : nullptr; }

  template <typename T>
  DispatchInfo<T>* find(std::uint32_t index) {
    return index < records.size() ? std::get_if<DispatchInfo<T>>(&records[index]) : nullptr;
  }

  DispatchInfoBase* findBase(std::uint32_t index) {
    if (index >= records.size()) return nullptr;
    return std::visit([](auto& info) -> DispatchInfoBase* { return &info; }, records[index]);
  }

  template <typename Function>
  void forEach(Function function) {
    for (AnyDispatchInfo& record : records) std::visit(function, record);
  }

  DSPCommandMailbox* mailbox;
  std::deque<AnyDispatchInfo> records;  // Records never move: commands point at them.
};

DispatchTable::DispatchTable(DSPCommandMailbox* mailbox) : m_impl(new Impl{mailbox, {}}) {}
DispatchTable::~DispatchTable() = default;

template <typename T>
std::uint32_t DispatchTable::Add(T* field, value_range<T> range, Handler<T> processingHandler,
                                 Handler<T> uiHandler) {
  m_impl->records.emplace_back(std::in_place_type<DispatchInfo<T>>, m_impl->mailbox, field, range,
                               std::move(processingHandler), std::move(uiHandler));
  return static_cast<std::uint32_t>(m_impl->records.size() - 1);
}

template <typename T>
void DispatchTable::SetChangeCallback(std::uint32_t index, boost::function<void(T)> callback) {
  if (auto* record = m_impl->find<T>(index)) record->SetChangeCallback(std::move(callback));
}

template <typename T>
void DispatchTable::AddListener(std::uint32_t index, Listener<T> listener) {
  if (auto* record = m_impl->find<T>(index)) record->AddListener(std::move(listener));
}

template <typename T>
Signal<T>* DispatchTable::GetValueSignal(std::uint32_t index) {
  auto* record = m_impl->find<T>(index);
  return record ? &record->ValueSignal() : nullptr;
}

ParamValue DispatchTable::GetValue(std::uint32_t index, ElementThreadID thread) const {
  const AnyDispatchInfo* record = m_impl->find(index);
  if (!record) return 0.0f;
  return std::visit([thread](const auto& info) -> ParamValue { return info.GetValue(thread); }, *record);
}

template <typename T>
T DispatchTable::GetValueAs(std::uint32_t index, ElementThreadID thread) const {
  const auto* record = m_impl->find<T>(index);
  return record ? record->GetValue(thread) : T();
}

void DispatchTable::SetValue(ElementThreadID thread, std::uint32_t index, const ParamValue& value,
                             ParamValueSource source) {
  std::visit(
      [&]<typename T>(T typed) {
        if (auto* record = m_impl->find<T>(index)) record->SetValue(thread, source, typed);
      },
      value);
}

bool DispatchTable::PollAll() {
  bool anyChanged = false;
  m_impl->forEach([&](auto& info) { anyChanged |= info.PollDSPValue(); });
  return anyChanged;
}

void DispatchTable::FlushAll() {
  m_impl->forEach([](auto& info) { info.FlushNotification(); });
}

void DispatchTable::PushInitialValues() {
  m_impl->forEach([](auto& info) { info.PushInitialValue(); });
}

template <typename T>
void DispatchTable::SetUIValue(std::uint32_t index, T value) {
  if (auto* record = m_impl->find<T>(index)) record->SetUIValue(value);
}

template <typename T>
void DispatchTable::SetProcessingValue(std::uint32_t index, T value) {
  if (auto* record = m_impl->find<T>(index)) record->StoreProcessingValue(value);
}

void DispatchTable::StoreProcessingValue(std::uint32_t index, const ParamValue& value) {
  std::visit([&]<typename T>(T typed) { SetProcessingValue<T>(index, typed); }, value);
}

void DispatchTable::SetValueAsDSP(std::uint32_t index, const ParamValue& value, ParamValueSource source) {
  SetValue(kProcessingThread, index, value, source);
}

void DispatchTable::IncrementPending(std::uint32_t index) {
  if (DispatchInfoBase* record = m_impl->findBase(index)) record->Pending().Increment();
}

void DispatchTable::DecrementPending(std::uint32_t index) {
  if (DispatchInfoBase* record = m_impl->findBase(index)) record->Pending().Decrement();
}

bool DispatchTable::HasPendingChange(std::uint32_t index) const {
  DispatchInfoBase* record = m_impl->findBase(index);
  return record && record->Pending().Get() != 0;
}

#define TARVO_INSTANTIATE(T)                                                                  \
  template std::uint32_t DispatchTable::Add<T>(T*, value_range<T>, Handler<T>, Handler<T>);   \
  template void DispatchTable::SetChangeCallback<T>(std::uint32_t, boost::function<void(T)>); \
  template void DispatchTable::AddListener<T>(std::uint32_t, Listener<T>);                    \
  template Signal<T>* DispatchTable::GetValueSignal<T>(std::uint32_t);                        \
  template T DispatchTable::GetValueAs<T>(std::uint32_t, ElementThreadID) const;              \
  template void DispatchTable::SetUIValue<T>(std::uint32_t, T);                               \
  template void DispatchTable::SetProcessingValue<T>(std::uint32_t, T);

TARVO_INSTANTIATE(float)
TARVO_INSTANTIATE(bool)
TARVO_INSTANTIATE(unsigned int)
#undef TARVO_INSTANTIATE

}  // namespace DSP
