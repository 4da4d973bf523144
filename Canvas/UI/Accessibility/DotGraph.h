#pragma once

#include "Platform/Desktop/AccessibleElement.h"
#include "qBBase/Util/String.h"

/// Lines of a graph of elements in Graphviz's language, for people who debug. A style is empty or a list of
/// Graphviz's attributes, such as "color=red".
namespace UI::Native {

String dotElement(const Platform::AccessibleElement* element, const String& label, const char* style = "");
String dotArrow(const Platform::AccessibleElement* from, const Platform::AccessibleElement* to,
                const char* style = "");

}  // namespace UI::Native
