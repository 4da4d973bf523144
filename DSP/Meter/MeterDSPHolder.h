#pragma once

#include <boost/any.hpp>
#include <boost/function.hpp>
#include <cstdint>

#include "DSP/Elements/ElementImpl.h"

namespace DSP::Meter {

/// What results and their observers may know of the element that measured, whatever its type.
class MeterDSPHolder : public noncopyable {
 public:
  explicit MeterDSPHolder(String name) : m_name(std::move(name)) {}
  virtual ~MeterDSPHolder() = default;

  virtual ElementHost* GetHost() const = 0;
  /// Whether that thread wants the element's results now.
  virtual bool AcceptResults(ElementThreadID thread) const = 0;
  virtual void PostCommand(DSPCommand* command) = 0;
  /// Takes the commands in place of the element's mailbox, and owns them.
  virtual void SetCallback(boost::function<void(DSPCommand*)> callback) = 0;
  virtual std::uint32_t GetSampleRate() const = 0;
  virtual std::uint32_t GetChannelCount() const = 0;
  virtual ChannelConfig GetChannelConfig() const = 0;
  /// Added to the time of every result, in samples.
  virtual std::uint32_t GetTimeOffset() const = 0;
  /// The element as a pointer to its own type.
  virtual boost::any GetDSP() const = 0;

  String GetName() const { return m_name; }

 private:
  String m_name;
};

template <typename E>
class MeterDSPHolderImpl : public MeterDSPHolder {
 public:
  MeterDSPHolderImpl(String name, E* element) : MeterDSPHolder(std::move(name)), m_element(element) {}

  ElementHost* GetHost() const override { return m_element->GetElementHost(); }
  bool AcceptResults(ElementThreadID thread) const override { return m_element->IsActive(thread); }
  void PostCommand(DSPCommand* command) override {
    if (m_callback) {
      m_callback(command);
    } else {
      m_element->PostCommand(command);
    }
  }
  void SetCallback(boost::function<void(DSPCommand*)> callback) override { m_callback = std::move(callback); }
  std::uint32_t GetSampleRate() const override {
    return static_cast<std::uint32_t>(m_element->GetSampleRate());
  }
  std::uint32_t GetChannelCount() const override {
    return DSP::GetChannelCount(m_element->GetChannelConfig());
  }
  ChannelConfig GetChannelConfig() const override { return m_element->GetChannelConfig(); }
  std::uint32_t GetTimeOffset() const override { return m_element->GetUserValue(); }
  boost::any GetDSP() const override { return m_element; }

 private:
  E* m_element;
  boost::function<void(DSPCommand*)> m_callback;
};

}  // namespace DSP::Meter
