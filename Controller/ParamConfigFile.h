#pragma once

#include "Controller/Param.h"
#include "qBBase/Util/ConfigFile.h"
#include "qBBase/Util/noncopyable.h"

namespace Controller {

/// A bool that is remembered in the preferences: read when it is created, written when it is destroyed.
///
/// The store must outlive the parameter. Without one, the parameter lives from memory alone.
class BoolParamConfigFile : public BoolParamMemory, public noncopyable3 {
 public:
  /// With `writeOnChange` every change is stored at once, too.
  BoolParamConfigFile(bool defaultValue, Util::ConfigFile* store, String key, bool writeOnChange);
  ~BoolParamConfigFile() override;

  /// Takes the stored value, or the default when there is none.
  void Reload();
  /// Stores `value` without taking it over.
  void Write(bool value);
  void Save();

 private:
  void onChanged();

  Util::ConfigFile* m_store;
  String m_key;
  bool m_writeOnChange;
};

/// A float that is remembered in the preferences, like `BoolParamConfigFile`. A stored value outside the
/// range is clamped; one that is not finite counts as missing.
class FloatParamConfigFile : public FloatParamMemory, public noncopyable3 {
 public:
  FloatParamConfigFile(Util::ConfigFile* store, String key, float defaultValue, value_range<float> range);
  ~FloatParamConfigFile() override;

  void Reload();
  void Save();

 private:
  Util::ConfigFile* m_store;
  String m_key;
};

}  // namespace Controller
