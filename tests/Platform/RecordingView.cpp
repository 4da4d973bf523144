#include "RecordingView.h"

#include <cmath>
#include <sstream>
#include <utility>

using namespace Platform;

namespace {

template <class... Parts>
std::string join(const Parts&... parts) {
  std::ostringstream text;
  (text << ... << parts);
  return text.str();
}

std::string place(Point point) {
  return join(" ", point.x, ",", point.y);
}

/// "+shift+command"
std::string held(unsigned modifiers) {
  return join(modifiers & kShift ? "+shift" : "", modifiers & kControl ? "+control" : "",
              modifiers & kOption ? "+option" : "", modifiers & kCommand ? "+command" : "");
}

std::string keyName(char32_t character) {
  return character > ' ' && character < 127 ? join(char(character)) : join("#", uint32_t(character));
}

}  // namespace

void RecordingView::draw(DesktopView& view, const std::vector<Rect>&) {
  ++drawings;
  const int width = int(std::lround(view.bounds().width * view.backingScale()));
  const int height = int(std::lround(view.bounds().height * view.backingScale()));
  std::vector<uint32_t> pixels;
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) pixels.push_back(pixelAt(x, y));
  }
  view.showPixels({pixels.data(), width, height, width});
}

void RecordingView::mouseEvent(DesktopView&, const DesktopEvent& event) {
  constexpr const char* kNames[] = {"down", "up", "move", "enter", "exit", "cursor", "wheel"};
  constexpr const char* kButtons[] = {"left", "right", "middle"};
  std::string line = kNames[unsigned(event.kind)];
  if (event.clickCount) line += join(" ", kButtons[unsigned(event.button)], " x", event.clickCount);
  if (event.isDragging && event.kind == DesktopEvent::Kind::MouseMove) line += " drag";
  if (event.kind == DesktopEvent::Kind::Wheel) line += join(" ", event.deltaX, "/", event.deltaY);
  log.push_back(join(line, place(event.location), held(event.modifiers)));
  if (onEvent) onEvent(event);
}

bool RecordingView::keyEvent(DesktopView&, const DesktopEvent& event) {
  const bool isDown = event.kind == DesktopEvent::Kind::KeyDown;
  std::string line = join(isDown ? "key " : "key up ", keyName(event.character), held(event.modifiers));
  if (!event.text.empty()) line += join(" \"", event.text, "\"");
  log.push_back(join(line, event.isRepeat ? " again" : ""));
  const bool isWanted = event.character < 128 && wantedKeys.find(char(event.character)) != std::string::npos;
  if (onEvent) onEvent(event);
  return isWanted;
}

void RecordingView::resized(DesktopView& view) {
  log.push_back(join("size ", view.bounds().width, "x", view.bounds().height));
}

unsigned RecordingView::dragEntered(DesktopView&, DragSession& drag) {
  log.push_back(join("drag in", place(drag.location())));
  return kDragCopy;
}

unsigned RecordingView::dragMoved(DesktopView&, DragSession& drag) {
  log.push_back(join("drag over", place(drag.location())));
  return kDragCopy;
}

bool RecordingView::dropped(DesktopView&, DragSession& drag) {
  std::string line = join("drop", place(drag.location()));
  for (const std::string& file : drag.files()) line += join(" ", file);
  log.push_back(line);
  return true;
}

std::vector<std::string> RecordingView::take(bool withMoves) {
  std::vector<std::string> lines = std::exchange(log, {});
  if (!withMoves) {
    std::erase_if(lines, [](const std::string& line) {
      return line.starts_with("move") || line.starts_with("enter") || line.starts_with("exit") ||
             line.starts_with("cursor") || line.starts_with("drag over");
    });
  }
  return lines;
}
