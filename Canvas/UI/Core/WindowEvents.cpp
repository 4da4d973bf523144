#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/CommandManager.h"
#include "Canvas/UI/Core/DragInfo.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/LayoutFiles.h"
#include "Canvas/UI/Core/LayoutReader.h"
#include "Canvas/UI/Core/RPCServer.h"
#include "Canvas/UI/Core/Window.h"
#include "qBBase/Util/Path.h"

namespace UI {

// Mouse, keys and drags: nothing is handled here ---------------------------------------------------------

bool Window::leftMouseDown(const Point&, unsigned) {
  return false;
}
bool Window::leftMouseUp(const Point&, unsigned) {
  return false;
}
bool Window::leftMouseDoubleClick(const Point& point, unsigned flags) {
  return leftMouseDown(point, flags);
}
bool Window::rightMouseDown(const Point&, unsigned) {
  return false;
}
bool Window::rightMouseUp(const Point&, unsigned) {
  return false;
}
bool Window::rightMouseDoubleClick(const Point& point, unsigned flags) {
  return rightMouseDown(point, flags);
}
bool Window::mouseMove(const Point&, unsigned) {
  return false;
}
bool Window::mouseWheel(const Point&, int, unsigned) {
  return false;
}

bool Window::keyDown(unsigned, unsigned, bool) {
  return false;
}
bool Window::keyUp(unsigned, unsigned) {
  return false;
}
bool Window::character(char, unsigned, bool) {
  return false;
}

bool Window::dragEnter(Point, Native::DragInfo& info) {
  return (info.getSourceOperations() & Native::kDragCopy) != 0;
}
bool Window::dragOver(Point point, Native::DragInfo& info) {
  return Window::dragEnter(point, info);
}
bool Window::drop(Point, Native::DragInfo&) {
  return false;
}

// Commands and automation ---------------------------------------------------------------------------------

bool Window::performCommand(const Command::CommandInvocation& command) {
  return m_frame->performCommand(command);
}

bool Window::performCommand(const String& commandId, Window* sender) {
  return performCommand(Command::CommandInvocation(commandId, sender));
}

bool Window::handleAutomationRequest(const String& request, TestAutomation::RPCRequest*,
                                     TestAutomation::RPCResponse* reply) {
  const Point origin = m_frame->getScreenOrigin();
  const Point position{origin.x + m_framePosition.x, origin.y + m_framePosition.y};
  if (request == "Info") {
    reply->setInt(position.x, "screen-x");
    reply->setInt(position.y, "screen-y");
    reply->setInt(static_cast<int>(getWidth()), "width");
    reply->setInt(static_cast<int>(getHeight()), "height");
    reply->setBool(m_visible, "visible");
    reply->setBool(m_enabled, "enabled");
    reply->setBool(m_hasFocus, "focused");
    return true;
  }
  if (request == "GetScreenPos") {
    reply->setInt(position.x, "x");
    reply->setInt(position.y, "y");
    return true;
  }
  return false;
}

// Layout files --------------------------------------------------------------------------------------------

bool Window::saveLayout(bool withRootGeometry) {
  return LayoutFiles::save(m_layoutKey, m_frame, this, withRootGeometry);
}

bool Window::loadLayout() {
  return loadLayoutForKey(m_layoutKey);
}

bool Window::loadLayoutForKey(const String& key) {
  return LayoutFiles::load(key, m_frame, this);
}

bool Window::loadLayoutFile(const String& path) {
  if (path.IsEmpty() || !LayoutReader::LoadFileInto(path, m_frame, this)) return false;
  m_layoutKey = Util::Path::RemoveExtension(Util::Path::ExpandHome(path));
  return true;
}

}  // namespace UI
