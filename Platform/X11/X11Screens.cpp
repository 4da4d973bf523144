#include "Platform/X11/X11Screens.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

namespace Platform {

X11Screens::X11Screens(std::shared_ptr<X11Connection> connection) : m_connection(std::move(connection)) {
  // Changes of the screens come as a new size of the root window, as events of the extension, or as both.
  const uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE | XCB_EVENT_MASK_STRUCTURE_NOTIFY;
  xcb_change_window_attributes(*m_connection, m_connection->root(), XCB_CW_EVENT_MASK, &events);
  const auto* extension = xcb_get_extension_data(*m_connection, &xcb_randr_id);
  if (!extension || !extension->present) return;
  const auto cookie = xcb_randr_query_version(*m_connection, 1, 5);
  X11Reply<xcb_randr_query_version_reply_t>(xcb_randr_query_version_reply(*m_connection, cookie, nullptr));
  m_firstEvent = extension->first_event;
  xcb_randr_select_input(*m_connection, m_connection->root(),
                         XCB_RANDR_NOTIFY_MASK_SCREEN_CHANGE | XCB_RANDR_NOTIFY_MASK_CRTC_CHANGE);
}

X11Screens::News X11Screens::handle(const X11Event& event) {
  const unsigned type = typeOf(event);
  const bool isExtension = m_firstEvent && (type == m_firstEvent + unsigned{XCB_RANDR_SCREEN_CHANGE_NOTIFY} ||
                                            type == m_firstEvent + unsigned{XCB_RANDR_NOTIFY});
  const bool isRoot =
      type == XCB_CONFIGURE_NOTIFY && as<xcb_configure_notify_event_t>(event).window == m_connection->root();
  if (isExtension || isRoot) {
    m_screens.clear();
    return News::Screens;
  }
  if (type != XCB_PROPERTY_NOTIFY || as<xcb_property_notify_event_t>(event).window != m_connection->root()) {
    return News::None;
  }
  const xcb_atom_t name = as<xcb_property_notify_event_t>(event).atom;
  if (name == m_connection->atom("_NET_WORKAREA")) m_screens.clear();
  if (name == XCB_ATOM_RESOURCE_MANAGER) {
    const double old = std::exchange(m_scale, 0);
    if (old && old != backingScale()) return News::Scale;
  }
  return News::Screens;
}

const std::vector<DisplayBackend::ScreenInfo>& X11Screens::all() {
  if (m_screens.empty()) readScreens();
  return m_screens;
}

void X11Screens::readScreens() {
  X11Reply<xcb_randr_get_monitors_reply_t> monitors;
  if (m_firstEvent) {
    const auto cookie = xcb_randr_get_monitors(*m_connection, m_connection->root(), true);
    monitors.reset(xcb_randr_get_monitors_reply(*m_connection, cookie, nullptr));
  }
  const auto work = m_connection->numbers(m_connection->root(), m_connection->atom("_NET_WORKAREA"));
  const auto add = [&](const PixelRect& frame, double rate, bool isPrimary) {
    PixelRect visible = frame;
    if (work.size() >= 4)
      visible = intersect(frame, {int(work[0]), int(work[1]), int(work[2]), int(work[3])});
    if (visible.isEmpty()) visible = frame;
    // Its place in the server's list is its number, wherever it stands here.
    DisplayBackend::ScreenInfo info{uint32_t(m_screens.size() + 1), frame, visible, rate};
    m_screens.insert(isPrimary ? m_screens.begin() : m_screens.end(), info);
  };
  if (monitors) {
    for (auto monitor = xcb_randr_get_monitors_monitors_iterator(monitors.get()); monitor.rem;
         xcb_randr_monitor_info_next(&monitor)) {
      const auto& info = *monitor.data;
      const double rate = info.nOutput ? refreshRate(*xcb_randr_monitor_info_outputs(monitor.data)) : 0;
      add({info.x, info.y, info.width, info.height}, rate, info.primary);
    }
  }
  if (m_screens.empty()) {
    const PixelRect whole = m_connection->frameOf(m_connection->root());
    add(whole.isEmpty() ? PixelRect{0, 0, 1, 1} : whole, 0, true);
  }
}

/// 0 where the mode has no clock, as on virtual displays.
double X11Screens::refreshRate(xcb_randr_output_t output) const {
  const auto resourcesCookie = xcb_randr_get_screen_resources_current(*m_connection, m_connection->root());
  const X11Reply<xcb_randr_get_screen_resources_current_reply_t> resources(
      xcb_randr_get_screen_resources_current_reply(*m_connection, resourcesCookie, nullptr));
  if (!resources) return 0;
  const auto time = resources->config_timestamp;
  const X11Reply<xcb_randr_get_output_info_reply_t> info(xcb_randr_get_output_info_reply(
      *m_connection, xcb_randr_get_output_info(*m_connection, output, time), nullptr));
  if (!info || !info->crtc) return 0;
  const X11Reply<xcb_randr_get_crtc_info_reply_t> crtc(xcb_randr_get_crtc_info_reply(
      *m_connection, xcb_randr_get_crtc_info(*m_connection, info->crtc, time), nullptr));
  if (!crtc) return 0;
  for (auto mode = xcb_randr_get_screen_resources_current_modes_iterator(resources.get()); mode.rem;
       xcb_randr_mode_info_next(&mode)) {
    if (mode.data->id != crtc->mode || !mode.data->htotal || !mode.data->vtotal) continue;
    return double(mode.data->dot_clock) / mode.data->htotal / mode.data->vtotal;
  }
  return 0;
}

double X11Screens::backingScale() {
  if (!m_scale) readScale();
  return m_scale;
}

void X11Screens::readScale() {
  constexpr double kNormalResolution = 96;
  const std::string resources = m_connection->text(m_connection->root(), XCB_ATOM_RESOURCE_MANAGER);
  double resolution = kNormalResolution;
  constexpr char kName[] = "Xft.dpi:";
  for (size_t at = resources.find(kName); at != resources.npos; at = resources.find(kName, at + 1)) {
    if (at == 0 || resources[at - 1] == '\n')
      resolution = std::atoi(resources.c_str() + at + sizeof kName - 1);
  }
  m_scale = std::clamp(std::round(resolution / kNormalResolution), 1.0, 2.0);
}

}  // namespace Platform
