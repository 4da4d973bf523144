#include "Canvas/UI/Widgets/Containers/WindowStack.h"

#include <algorithm>

#include "Canvas/UI/Core/WindowGuard.h"
#include "qBBase/Util/ScopedValue.h"

namespace UI {

WindowStack::WindowStack(Frame* frame, Window* parent, const String& name) : Window(frame, parent, name) {}

WindowStack::Pages::const_iterator WindowStack::findPage(const Window* window) const {
  return std::find_if(m_pages.begin(), m_pages.end(),
                      [&](const auto& page) { return page.second == window; });
}

WindowStack::Pages::const_iterator WindowStack::findCurrentPage() const {
  return std::find_if(m_pages.begin(), m_pages.end(),
                      [](const auto& page) { return page.second->isVisible(); });
}

checked_value<unsigned> WindowStack::getWindowId(const Window* window) const {
  const auto page = findPage(window);
  return page == m_pages.end() ? checked_value<unsigned>() : page->first;
}

Window* WindowStack::getWindow(unsigned id) const {
  const auto page = m_pages.find(id);
  return page == m_pages.end() ? nullptr : page->second;
}

checked_value<unsigned> WindowStack::getCurrentId() const {
  const auto page = findCurrentPage();
  return page == m_pages.end() ? checked_value<unsigned>() : page->first;
}

Window* WindowStack::getCurrentWindow() const {
  const auto page = findCurrentPage();
  return page == m_pages.end() ? nullptr : page->second;
}

void WindowStack::addWindow(Window* window, const checked_value<unsigned>& id) {
  if (!window) return;
  // A page whose new id is taken keeps its old one.
  if (id && m_pages.count(*id)) return;
  const Util::ScopedValue adding(m_adding, true);
  if (!hasChild(window)) window->setParent(this, nullptr);
  if (const auto page = findPage(window); page != m_pages.end()) m_pages.erase(page);
  const unsigned next = m_pages.empty() ? 0 : m_pages.rbegin()->first + 1;
  if (m_pages.empty())
    window->show();
  else
    window->hide();
  m_pages.emplace(id.value_or(next), window);
}

void WindowStack::showWindow(Window* window) {
  const checked_value<unsigned> id = getWindowId(window);
  if (window && !id) return;
  const WindowGuard self(this);
  // Whoever hears of a page that goes may change the pages.
  const Pages pages = m_pages;
  for (const auto& [pageId, page] : pages) {
    if (page != window && getWindow(pageId) == page) page->hide();
    if (!self.isAlive()) return;
  }
  if (window) {
    if (getWindow(*id) != window) return;
    window->show();
    if (self.isAlive()) currentIdChanged(*id);
    if (!self.isAlive() || getWindow(*id) != window) return;
  }
  currentWindowChanged(window);
}

void WindowStack::showWindowById(unsigned id) {
  showWindow(getWindow(id));
}

void WindowStack::childAdded(Window* child) {
  if (m_adding) return;
  child->setRect(0, 0, getWidth(), getHeight());
  addWindow(child);
}

void WindowStack::childRemoved(Window* child) {
  if (m_adding) return;
  if (const auto page = findPage(child); page != m_pages.end()) m_pages.erase(page);
}

void WindowStack::layout() {
  for (const auto& [id, page] : m_pages) page->setRect(0, 0, getWidth(), getHeight());
}

}  // namespace UI
