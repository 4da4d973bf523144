#include "Canvas/UI/Core/Screenshot.h"

#include <utility>
#include <vector>

#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/MemoryDrawContext.h"
#include "Canvas/UI/Drawing/PNGCodec.h"
#include "Platform/Desktop/Pasteboard.h"
#include "Platform/Desktop/Screen.h"
#include "qBBase/Util/ConfigFile.h"
#include "qBBase/Util/File.h"
#include "qBBase/Util/MakerDomain.h"
#include "qBBase/Util/Path.h"

namespace UI {
namespace {

constexpr char kFolderKey[] = "LastScreenShotFolder";
constexpr char kFileNameKey[] = "LastScreenShotFilename";
constexpr char kTitle[] = "Save Screenshot";

/// Empty when the user cancelled. Another extension stays in the name, before the right one.
String choosePath(const Util::ConfigFile& preferences, const ScreenshotDialogs& dialogs) {
  const String path =
      dialogs.choosePath({.title = kTitle,
                          .folder = Util::Path::WithTrailingSeparator(preferences.GetString(kFolderKey, "")),
                          .fileName = preferences.GetString(kFileNameKey, ""),
                          .description = "Screenshots (*.png)",
                          .pattern = "*.png"});
  if (path.IsEmpty() || Util::Path::GetExtension(path).ToLower() == "png") return path;
  return Util::Path::ExpandHome(Util::Path::ToNative(path) + ".png");
}

bool mayWrite(const String& path, const ScreenshotDialogs& dialogs) {
  return !Util::File(path).Exists() ||
         dialogs.ask("Confirm Overwrite",
                     String("The file %1 already exists, are you sure you want to overwrite it?")
                         .Arg(Util::Path::GetFileName(path)));
}

void repaint(Frame& frame) {
  frame.invalidateRect(frame.getViewRect(), true);
  frame.paint();
}

}  // namespace

std::shared_ptr<DIBits> grabFrameBits(const Frame& frame, const Rect& rect) {
  const auto* context = dynamic_cast<const MemoryDrawContext*>(frame.getDrawContext());
  const std::shared_ptr<DIBits> whole = context && !rect.isEmpty() ? context->copyToDIBits() : nullptr;
  if (!whole) return nullptr;
  const float scale = context->getBackingScale();
  auto part = std::make_shared<DIBits>(*whole, Rect::scale(rect, scale));
  part->setScale(scale);
  for (int32_t y = 0; y < part->getHeight(); ++y) {
    uint32_t* row = part->getPixels() + static_cast<size_t>(y) * part->getStride();
    for (int32_t x = 0; x < part->getWidth(); ++x) row[x] |= 0xFF000000;
  }
  return part;
}

void saveScreenshot(const Frame& frame, const Rect& rect, const ScreenshotDialogs& dialogs) {
  // The run loop goes on while the user is asked, and whatever closes the Frame then ends this connection.
  Signal<> unused;
  const Connection frameLives = unused.connect([] {}, &frame);

  Util::ConfigFile preferences(Util::kMakerDomain);
  const String path = choosePath(preferences, dialogs);
  if (path.IsEmpty() || !mayWrite(path, dialogs)) return;
  preferences.SetString(kFolderKey, Util::Path::Normalize(Util::Path::GetParentFolder(path)));
  preferences.SetString(kFileNameKey, Util::Path::GetFileName(path));

  const std::shared_ptr<DIBits> bits = frameLives.connected() ? grabFrameBits(frame, rect) : nullptr;
  if (bits && PNG::saveDIBits(bits, path, nullptr, nullptr, true) != PNG::Result::kDone) {
    dialogs.showError(kTitle, String("The file %1 could not be saved.").Arg(path));
  }
}

void renderFrameToBits(Frame& frame, const Rect& rect) {
  if (!dynamic_cast<MemoryDrawContext*>(frame.getDrawContext()) || rect.isEmpty()) return;
  const bool wasPrevented = frame.isRuntimeDesignPrevented();
  frame.setRuntimeDesignPrevented(true);
  repaint(frame);
  const std::shared_ptr<DIBits> bits = grabFrameBits(frame, rect);
  frame.setRuntimeDesignPrevented(wasPrevented);
  repaint(frame);

  PNG::Bitmap bitmap = PNG::copyColors(bits.get());
  std::vector<uint8_t> file = PNG::writeMemory(bitmap, {});
  if (file.empty()) return;
  Platform::Pasteboard::general().replace({{Platform::Pasteboard::kPicture, std::move(file)}});
}

uint32_t grabScreenPixels(const Point& point) {
  return grabScreenPixels(std::vector<Point>{point}).front();
}

std::vector<uint32_t> grabScreenPixels(const std::vector<Point>& points) {
  std::vector<Platform::Point> corners;
  for (const Point& point : points) {
    const Platform::Rect pixel =
        Platform::Screen::fromTop({static_cast<double>(point.x), static_cast<double>(point.y), 1, 1});
    corners.push_back({pixel.x, pixel.top()});
  }
  return Platform::Screen::pixelsAt(corners);
}

}  // namespace UI
