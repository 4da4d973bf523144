#pragma once

#include <cstdint>
#include <functional>

#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"

/// The clipboard of value controls: the exact value in a format of the control's own kind, and beside it the
/// value as text, which everybody understands.
namespace UI {

/// `code` has four letters. The answer is the clipboard's number for the format.
uint32_t registerFloatFormat(const String& name, const char (&code)[5]);

/// Without a text the value is written with 5 decimals.
void copyFloat(uint32_t format, float value, const String& text = String());

/// The value in this format; when there is none, the one that `parse` reads from the text, which by default
/// must be a number. Nothing that isn't finite.
checked_value<float> pasteFloat(uint32_t format,
                                const std::function<checked_value<float>(const String&)>& parse = {});

}  // namespace UI
