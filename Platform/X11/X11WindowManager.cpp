/// What windows on the desktop tell the window manager, and ask of it.

#include <algorithm>
#include <vector>

#include "Platform/Desktop/DesktopWindow.h"
#include "Platform/Desktop/EventQueue.h"
#include "Platform/X11/X11Window.h"

namespace Platform {
namespace {

/// Numbers of the protocol between programs and window managers.
constexpr uint32_t kStateRemove = 0, kStateAdd = 1;
constexpr uint32_t kIconic = 3;
constexpr uint32_t kFromApplication = 1;

}  // namespace

void X11Window::raise() {
  configure(XCB_CONFIG_WINDOW_STACK_MODE, {XCB_STACK_MODE_ABOVE});
}

void X11Window::lower() {
  configure(XCB_CONFIG_WINDOW_STACK_MODE, {XCB_STACK_MODE_BELOW});
}

bool X11Window::isManaged() const {
  return !isEmbedded() && server().hasProperty(server().root(), server().atom("_NET_SUPPORTING_WM_CHECK"));
}

void X11Window::activate() {
  if (!m_id) return;
  if (const xcb_window_t before = server().focus(); before != m_id) m_focusBefore = before;
  raise();
  if (isManaged()) {
    const auto* input = EventQueue::main().currentInput();
    tellManager(server().atom("_NET_ACTIVE_WINDOW"), {kFromApplication, input ? input->time : 0, 0});
  } else if (m_client) {
    takeFocus(0);
  }
}

void X11Window::setPopup(bool isPopup) {
  m_isPopup = isPopup;
  const uint32_t value = isPopup;
  if (m_id) xcb_change_window_attributes(server(), m_id, XCB_CW_OVERRIDE_REDIRECT, &value);
}

void X11Window::setLevel(int level) {
  if (m_id && level < kPopUpMenuLevel) setState({"_NET_WM_STATE_ABOVE"}, level >= kFloatingLevel);
}

void X11Window::setOwner(uint32_t surface) {
  if (!m_id) return;
  if (surface) {
    server().setNumbers(m_id, XCB_ATOM_WM_TRANSIENT_FOR, XCB_ATOM_WINDOW, {surface});
  } else {
    xcb_delete_property(server(), m_id, XCB_ATOM_WM_TRANSIENT_FOR);
  }
}

void X11Window::setTitle(const std::string& title) {
  if (!m_id) return;
  const xcb_atom_t text = server().atom("UTF8_STRING");
  server().setText(m_id, server().atom("_NET_WM_NAME"), text, title);
  server().setText(m_id, XCB_ATOM_WM_NAME, text, title);
}

void X11Window::setSizeLimits(int minWidth, int minHeight, int maxWidth, int maxHeight) {
  if (!m_id) return;
  const int limits[] = {minWidth, minHeight, maxWidth, maxHeight};
  std::copy(std::begin(limits), std::end(limits), m_limits);
  constexpr uint32_t kUserPosition = 1, kUserSize = 2, kMinimum = 16, kMaximum = 32, kGravity = 512;
  constexpr size_t kFields = 18, kFirstLimit = 5, kGravityField = 17;
  constexpr uint32_t kNoLimit = 32767;
  std::vector<uint32_t> hints(kFields);
  hints[0] = kUserPosition | kUserSize | kMinimum | kMaximum | kGravity;
  hints[kFirstLimit] = uint32_t(std::max(minWidth, 1));
  hints[kFirstLimit + 1] = uint32_t(std::max(minHeight, 1));
  hints[kFirstLimit + 2] = maxWidth ? uint32_t(maxWidth) : kNoLimit;
  hints[kFirstLimit + 3] = maxHeight ? uint32_t(maxHeight) : kNoLimit;
  // The place is the content's. With any other gravity windows creep down by a title bar each time they are
  // opened.
  hints[kGravityField] = XCB_GRAVITY_STATIC;
  server().setNumbers(m_id, XCB_ATOM_WM_NORMAL_HINTS, XCB_ATOM_WM_SIZE_HINTS, hints);
}

void X11Window::setStyle(unsigned style) {
  if (m_id && !isEmbedded()) tellStyle(server(), m_id, style);
}

void X11Window::tellStyle(X11Connection& server, xcb_window_t window, unsigned style) {
  constexpr uint32_t kHasFunctions = 1, kHasDecorations = 2;
  constexpr uint32_t kResize = 2, kMove = 4, kMinimize = 8, kMaximize = 16, kClose = 32;
  const uint32_t functions = kMove | (style & kResizable ? kResize : 0) |
                             (style & kMinimizable ? kMinimize : 0) | (style & kZoomable ? kMaximize : 0) |
                             (style & kClosable ? kClose : 0);
  const xcb_atom_t hints = server.atom("_MOTIF_WM_HINTS");
  const uint32_t decorations = style & kTitled ? 1 : 0;  // all, or none
  server.setNumbers(window, hints, hints, {kHasFunctions | kHasDecorations, functions, decorations, 0, 0});
}

void X11Window::setAlpha(float alpha) {
  if (!m_id) return;
  const auto opacity = uint32_t(double(alpha) * UINT32_MAX);
  server().setNumbers(m_id, server().atom("_NET_WM_WINDOW_OPACITY"), XCB_ATOM_CARDINAL, {opacity});
}

void X11Window::tellManager(xcb_atom_t type, const std::vector<uint32_t>& data) {
  server().sendMessage(server().root(), m_id, type, data,
                       XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT);
}

bool X11Window::hasState(const char* name) const {
  if (!m_id) return false;
  const auto states = server().numbers(m_id, server().atom("_NET_WM_STATE"));
  return std::find(states.begin(), states.end(), server().atom(name)) != states.end();
}

/// A shown window asks the window manager; before that it just says how it wants to begin.
void X11Window::setState(const std::vector<const char*>& names, bool on) {
  if (!m_id) return;
  const xcb_atom_t state = server().atom("_NET_WM_STATE");
  std::vector<uint32_t> atoms;
  for (const char* name : names) atoms.push_back(server().atom(name));
  if (m_isShown) {
    tellManager(state,
                {on ? kStateAdd : kStateRemove, atoms[0], atoms.size() > 1 ? atoms[1] : 0, kFromApplication});
    return;
  }
  auto states = server().numbers(m_id, state);
  std::erase_if(states,
                [&](uint32_t atom) { return std::find(atoms.begin(), atoms.end(), atom) != atoms.end(); });
  if (on) states.insert(states.end(), atoms.begin(), atoms.end());
  server().setNumbers(m_id, state, XCB_ATOM_ATOM, states);
}

bool X11Window::isZoomed() const {
  return hasState("_NET_WM_STATE_MAXIMIZED_VERT") && hasState("_NET_WM_STATE_MAXIMIZED_HORZ");
}

void X11Window::setZoomed(bool zoomed) {
  setState({"_NET_WM_STATE_MAXIMIZED_VERT", "_NET_WM_STATE_MAXIMIZED_HORZ"}, zoomed);
}

bool X11Window::isMinimized() const {
  if (!m_id) return false;
  const auto state = server().numbers(m_id, server().atom("WM_STATE"));
  return !state.empty() && state[0] == kIconic;
}

void X11Window::setMinimized(bool minimized) {
  if (!m_id) return;
  if (minimized) {
    tellManager(server().atom("WM_CHANGE_STATE"), {kIconic});
  } else {
    xcb_map_window(server(), m_id);
  }
}

bool X11Window::isFullScreen() const {
  return hasState("_NET_WM_STATE_FULLSCREEN");
}

void X11Window::setFullScreen(bool fullScreen) {
  setState({"_NET_WM_STATE_FULLSCREEN"}, fullScreen);
}

}  // namespace Platform
