#pragma once

#include <array>
#include <memory>

#include "Canvas/UI/Brackle/BrackleGammaHandler.h"
#include "Canvas/UI/Core/Window.h"

namespace UI {
class Image;
}

namespace UI::Brackle {

/// A background of any size made of nine pictures: four corners that keep their size, and four edges and a
/// middle that are stretched between them.
///
/// A window too small for its corners shows its edges over them. A missing piece leaves its place empty.
/// Mouse events pass it by.
class NinePartImage : public Window {
 public:
  /// The pieces' names are `imageBaseName` with "_TopLeft.png", "_TopFill.png" and so on. Their gamma follows
  /// the Frame's parameter when `gammaFlag` is 1.
  NinePartImage(Frame* frame, Window* parent, const String& name, const String& imageBaseName,
                unsigned gammaFlag);

  void setImageBaseName(const String& base);
  void setImages(const String& topLeft, const String& topFill, const String& topRight, const String& leftFill,
                 const String& centerFill, const String& rightFill, const String& bottomLeft,
                 const String& bottomFill, const String& bottomRight);
  void reloadImages();

  /// Columns run from the left, rows from the top; (1, 1) is the middle. Null for a piece that is missing,
  /// and outside of the nine.
  std::shared_ptr<Image> getPiece(int column, int row) const;

  void draw(DrawContext& context) override;
  void layout() override {}

 private:
  using Names = std::array<String, 9>;
  /// By rows.
  struct Pieces {
    Names names;
    std::array<std::shared_ptr<Image>, 9> images;
  };

  void showPieces(const Names& names);
  Size getPieceSize(int column, int row) const;
  void drawCorner(DrawContext& context, int column, int row);
  void drawStretched(DrawContext& context, int column, int row, const Rect& place);

  Pieces m_pieces;
  /// Those shown before: the mouse goes in and out, and back and forth between the same two sets.
  Pieces m_previousPieces;
  const std::shared_ptr<GammaHandler> m_gammaHandler;
};

}  // namespace UI::Brackle
