#include "RecordingView.h"

#include <cmath>
#include <utility>

using namespace Platform;

namespace {

std::string number(double value) {
  std::string text = std::to_string(value);
  text.erase(text.find_last_not_of('0') + 1);
  if (text.back() == '.') text.pop_back();
  return text;
}

std::string place(Point point) {
  return std::string(" ").append(number(point.x)).append(",").append(number(point.y));
}

/// "+shift+command"
std::string held(unsigned modifiers) {
  std::string text;
  if (modifiers & kShift) text += "+shift";
  if (modifiers & kControl) text += "+control";
  if (modifiers & kOption) text += "+option";
  if (modifiers & kCommand) text += "+command";
  return text;
}

std::string keyName(char32_t character) {
  return character > ' ' && character < 127 ? std::string(1, char(character))
                                            : "#" + std::to_string(character);
}

}  // namespace

void RecordingView::draw(DesktopView& view, const std::vector<Rect>& dirty) {
  ++drawings;
  (void)dirty;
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
  if (event.clickCount)
    line += std::string(" ")
                .append(kButtons[unsigned(event.button)])
                .append(" x")
                .append(std::to_string(event.clickCount));
  if (event.isDragging && event.kind == DesktopEvent::Kind::MouseMove) line += " drag";
  if (event.kind == DesktopEvent::Kind::Wheel)
    line += std::string(" ").append(number(event.deltaX)).append("/").append(number(event.deltaY));
  log.push_back(line + place(event.location) + held(event.modifiers));
  if (onEvent) onEvent(event);
}

bool RecordingView::keyEvent(DesktopView&, const DesktopEvent& event) {
  const bool isDown = event.kind == DesktopEvent::Kind::KeyDown;
  std::string line =
      std::string(isDown ? "key " : "key up ") + keyName(event.character) + held(event.modifiers);
  if (!event.text.empty()) line.append(" \"").append(event.text).append("\"");
  log.push_back(line + (event.isRepeat ? " again" : ""));
  const bool isWanted = event.character < 128 && wantedKeys.find(char(event.character)) != std::string::npos;
  if (onEvent) onEvent(event);
  return isWanted;
}

void RecordingView::resized(DesktopView& view) {
  log.push_back(std::string("size ")
                    .append(number(view.bounds().width))
                    .append("x")
                    .append(number(view.bounds().height)));
}

unsigned RecordingView::dragEntered(DesktopView&, DragSession& drag) {
  log.push_back("drag in" + place(drag.location()));
  return kDragCopy;
}

unsigned RecordingView::dragMoved(DesktopView&, DragSession& drag) {
  log.push_back("drag over" + place(drag.location()));
  return kDragCopy;
}

bool RecordingView::dropped(DesktopView&, DragSession& drag) {
  std::string line = "drop" + place(drag.location());
  for (const std::string& file : drag.files()) line.append(" ").append(file);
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
