#pragma once

namespace UI {

class Canvas;

/// Gives a Canvas the fonts of the product's widgets, under the ids of `UI::DefaultFont`.
void registerProductFonts(Canvas& canvas);

}  // namespace UI
