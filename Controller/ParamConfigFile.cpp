#include "Controller/ParamConfigFile.h"

#include <utility>

namespace Controller {

BoolParamConfigFile::BoolParamConfigFile(bool defaultValue, Util::ConfigFile* store, String key,
                                         bool writeOnChange)
    : BoolParamMemory(defaultValue), m_store(store), m_key(std::move(key)), m_writeOnChange(writeOnChange) {
  ValueChangedSignal.connect(boost::bind(&BoolParamConfigFile::onChanged, this));
  Reload();
}

BoolParamConfigFile::~BoolParamConfigFile() {
  Save();
}

void BoolParamConfigFile::Reload() {
  if (m_store) SetValueAsEdit(m_store->GetBool(m_key, GetDefault()));
}

void BoolParamConfigFile::Write(bool value) {
  if (m_store) m_store->SetBool(m_key, value);
}

void BoolParamConfigFile::Save() {
  Write(GetValue());
}

void BoolParamConfigFile::onChanged() {
  if (m_writeOnChange) Save();
}

FloatParamConfigFile::FloatParamConfigFile(Util::ConfigFile* store, String key, float defaultValue,
                                           value_range<float> range)
    : FloatParamMemory(String(), defaultValue, range), m_store(store), m_key(std::move(key)) {
  Reload();
}

FloatParamConfigFile::~FloatParamConfigFile() {
  Save();
}

void FloatParamConfigFile::Reload() {
  if (m_store) SetValueAsEdit(m_store->GetFloat(m_key, GetDefault()));
}

void FloatParamConfigFile::Save() {
  if (m_store) m_store->SetFloat(m_key, GetValue());
}

}  // namespace Controller
