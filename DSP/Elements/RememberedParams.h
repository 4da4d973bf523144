#pragma once

#include "qBBase/Util/String.h"

namespace Util {
class ConfigFile;
}

namespace DSP {

class Element;

// Parameters that are settings of the user rather than of the project: every new instance starts with the
// values last used. User-interface side only.

/// `kind` is "Float", "Bool" or "Enum".
String MakePersistentParamKey(const String& elementName, const String& paramID, const String& kind);
void WritePersistentParams(const String& elementName, Element& element, Util::ConfigFile& preferences);
/// A parameter without an entry returns to its default.
void ReadPersistentParams(const String& elementName, Element& element, Util::ConfigFile& preferences);

}  // namespace DSP
