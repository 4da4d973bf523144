#include "DSP/Elements/RememberedParams.h"

#include "DSP/Elements/Element.h"
#include "qBBase/Util/ConfigFile.h"

namespace DSP {
namespace {

constexpr ParamValueSource kUserInterface = {ParamOrigin::Ordinary, kUIThread};

struct Writer {
  const String& element;
  Util::ConfigFile& preferences;

  void operator()(const ElementParam<float>& param) {
    preferences.SetFloat(MakePersistentParamKey(element, param.GetID(), "Float"), param.GetValue(kUIThread));
  }
  void operator()(const ElementParam<bool>& param) {
    preferences.SetBool(MakePersistentParamKey(element, param.GetID(), "Bool"), param.GetValue(kUIThread));
  }
  void operator()(const ElementParamEnum& param) {
    preferences.SetInt(MakePersistentParamKey(element, param.GetID(), "Enum"),
                       static_cast<int>(param.GetValue(kUIThread)));
  }
};

struct Reader {
  const String& element;
  const Util::ConfigFile& preferences;

  void operator()(ElementParam<float>& param) {
    const String key = MakePersistentParamKey(element, param.GetID(), "Float");
    param.SetValue(kUIThread, preferences.GetFloat(key, param.GetDefault()), kUserInterface);
  }
  void operator()(ElementParam<bool>& param) {
    const String key = MakePersistentParamKey(element, param.GetID(), "Bool");
    param.SetValue(kUIThread, preferences.GetBool(key, param.GetDefault()), kUserInterface);
  }
  void operator()(ElementParamEnum& param) {
    const String key = MakePersistentParamKey(element, param.GetID(), "Enum");
    const int value = preferences.GetInt(key, static_cast<int>(param.GetDefault()));
    param.SetValue(kUIThread, static_cast<unsigned int>(value), kUserInterface);
  }
};

template <typename Action>
void forEachRemembered(Element& element, Action action) {
  for (auto& [id, param] : element.GetParams()) {
    if (GetParamInfo(param).GetSerialization() == ParamSerialization::Remembered) std::visit(action, param);
  }
}

}  // namespace

String MakePersistentParamKey(const String& elementName, const String& paramID, const String& kind) {
  // Joined rather than filled in: a name may hold a placeholder of its own. The preferences store would take
  // a slash for the end of a folder's name.
  const String key = String("Params.") + elementName + "." + kind + "." + paramID;
  return key.Replace('/', '-').Replace('\\', '-');
}

void WritePersistentParams(const String& elementName, Element& element, Util::ConfigFile& preferences) {
  forEachRemembered(element, Writer{elementName, preferences});
}

void ReadPersistentParams(const String& elementName, Element& element, Util::ConfigFile& preferences) {
  forEachRemembered(element, Reader{elementName, preferences});
}

}  // namespace DSP
