#pragma once

#include <cstdio>
#include <string>
#include <utility>
#include <vector>

#include "Controller/Param.h"

/// A parameter that remembers what its widget does to it, as a host would see it: "begin", "=0.5", "end". One
/// gesture in another shows as two times "begin".
template <typename Memory>
class RecordedParam : public Memory {
 public:
  using Memory::Memory;

  void OnBeginEdit() override { events.push_back("begin"); }
  void OnEndEdit() override { events.push_back("end"); }

  /// Since the last call.
  std::vector<std::string> takeEvents() { return std::exchange(events, {}); }

 protected:
  void record(double value) {
    char text[32];
    std::snprintf(text, sizeof text, "=%g", value);
    events.push_back(text);
  }

 private:
  std::vector<std::string> events;
};

struct RecordedBool : RecordedParam<Controller::BoolParamMemory> {
  using RecordedParam::RecordedParam;
  void SetValue(const bool& value) override {
    record(value);
    BoolParamMemory::SetValue(value);
  }
};

struct RecordedEnum : RecordedParam<Controller::EnumParamMemory> {
  using RecordedParam::RecordedParam;
  void SetValue(const unsigned& value) override {
    record(value);
    EnumParamMemory::SetValue(value);
  }
};

struct RecordedFloat : RecordedParam<Controller::FloatParamMemory> {
  using RecordedParam::RecordedParam;
  void SetValue(const float& value) override {
    record(value);
    FloatParamMemory::SetValue(value);
  }
};
