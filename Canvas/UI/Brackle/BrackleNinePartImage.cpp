#include "Canvas/UI/Brackle/BrackleNinePartImage.h"

#include <algorithm>

#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"

namespace UI::Brackle {

namespace {

/// By rows.
constexpr const char* kPieceEndings[] = {
    "_TopLeft.png",   "_TopFill.png",    "_TopRight.png",   "_LeftFill.png",    "_CenterFill.png",
    "_RightFill.png", "_BottomLeft.png", "_BottomFill.png", "_BottomRight.png",
};

}  // namespace

NinePartImage::NinePartImage(Frame* frame, Window* parent, const String& name, const String& imageBaseName,
                             unsigned gammaFlag)
    : Window(frame, parent, name),
      m_gammaHandler(std::make_shared<GammaHandler>(
          gammaFlag == 1 ? GammaHandler::GammaMode::kFollow : GammaHandler::GammaMode::kOff, frame)) {
  m_gammaHandler->getGammaChangedSignal().connect(
      [this] {
        m_previousPieces = {};
        reloadImages();
      },
      this);
  setImageBaseName(imageBaseName);
  setLayoutSaveMode(kNoSave);
}

// Pieces --------------------------------------------------------------------------------------------------

void NinePartImage::setImageBaseName(const String& base) {
  Names names;
  std::ranges::transform(kPieceEndings, names.begin(), [&](const char* ending) { return base + ending; });
  showPieces(names);
}

void NinePartImage::setImages(const String& topLeft, const String& topFill, const String& topRight,
                              const String& leftFill, const String& centerFill, const String& rightFill,
                              const String& bottomLeft, const String& bottomFill, const String& bottomRight) {
  showPieces(
      {topLeft, topFill, topRight, leftFill, centerFill, rightFill, bottomLeft, bottomFill, bottomRight});
}

void NinePartImage::showPieces(const Names& names) {
  if (names == m_pieces.names) return;
  std::swap(m_pieces, m_previousPieces);
  if (names == m_pieces.names) {
    invalidate();
    return;
  }
  m_pieces.names = names;
  reloadImages();
}

void NinePartImage::reloadImages() {
  const auto load = [this](const String& name) {
    std::shared_ptr<Image> image = Image::create(name, m_gammaHandler->getGamma());
    return image->hasPixels() ? image : nullptr;
  };
  std::ranges::transform(m_pieces.names, m_pieces.images.begin(), load);
  invalidate();
}

std::shared_ptr<Image> NinePartImage::getPiece(int column, int row) const {
  if (column < 0 || column > 2 || row < 0 || row > 2) return nullptr;
  return m_pieces.images[static_cast<size_t>(row * 3 + column)];
}

Size NinePartImage::getPieceSize(int column, int row) const {
  const std::shared_ptr<Image> piece = getPiece(column, row);
  return piece ? piece->getSize() : Size{};
}

// Drawing -------------------------------------------------------------------------------------------------

void NinePartImage::draw(DrawContext& context) {
  for (const int row : {0, 2})
    for (const int column : {0, 2}) drawCorner(context, column, row);

  const Size topLeft = getPieceSize(0, 0), topRight = getPieceSize(2, 0);
  const Size bottomLeft = getPieceSize(0, 2), bottomRight = getPieceSize(2, 2);
  const int right = getRect().width() - 1, bottom = getRect().height() - 1;
  drawStretched(context, 1, 0, {topLeft.width, right - topRight.width, 0, getPieceSize(1, 0).height - 1});
  drawStretched(
      context, 1, 2,
      {bottomLeft.width, right - bottomRight.width, bottom + 1 - getPieceSize(1, 2).height, bottom});
  drawStretched(context, 0, 1, {0, getPieceSize(0, 1).width - 1, topLeft.height, bottom - bottomLeft.height});
  drawStretched(context, 2, 1,
                {right + 1 - getPieceSize(2, 1).width, right, topRight.height, bottom - bottomRight.height});
  drawStretched(context, 1, 1,
                {topLeft.width, right - bottomRight.width, topLeft.height, bottom - bottomRight.height});
  Window::draw(context);
}

void NinePartImage::drawCorner(DrawContext& context, int column, int row) {
  const Size size = getPieceSize(column, row);
  const Point place{column == 0 ? 0 : getRect().width() - size.width,
                    row == 0 ? 0 : getRect().height() - size.height};
  context.drawImage(getPiece(column, row), place, getEffectiveAlpha());
}

void NinePartImage::drawStretched(DrawContext& context, int column, int row, const Rect& place) {
  const std::shared_ptr<Image> piece = getPiece(column, row);
  if (!piece) return;
  const auto [left, right] = std::minmax(place.left, place.right);
  const auto [top, bottom] = std::minmax(place.top, place.bottom);
  context.drawImageRect(piece, piece->getRect(), {left, right, top, bottom}, getEffectiveAlpha());
}

}  // namespace UI::Brackle
