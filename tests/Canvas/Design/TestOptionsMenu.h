#pragma once

#include <string>
#include <utility>

#include "Canvas/UI/Native/PopupMenu.h"

/// A menu in which an item is chosen by its text, as soon as it opens. Items are known by their number from
/// 1, without separators. Its opener destroys it, so what it showed is kept apart.
class TestOptionsMenu : public UI::Native::PopupMenu {
 public:
  explicit TestOptionsMenu(std::string choice) : m_choice(std::move(choice)) {}

  /// Of the menu that was open last.
  static const std::string& lastEnabled() { return s_enabled; }
  static const std::string& lastChecked() { return s_checked; }
  /// One on each line.
  static const std::string& lastTexts() { return s_texts; }

  void setItemText(unsigned, const String&) override {}
  void setItemEnabled(unsigned index, bool enabled) override { m_items.at(index).enabled = enabled; }
  void setItemChecked(unsigned, bool) override {}
  void setItemShortcut(unsigned, bool, bool, bool, bool, uint16_t, std::shared_ptr<void>) override {}
  void clearItemShortcut(unsigned) override {}
  void clear() override { m_items.clear(); }
  Signal<>* addItem(bool separator, const String& text, bool checked, unsigned, unsigned,
                    const std::shared_ptr<PopupMenu>&, const checked_value<unsigned>&,
                    const checked_value<unsigned>&) override {
    ItemInfo item;
    item.separator = separator;
    item.text = text;
    item.checked = checked;
    item.signal = std::make_shared<Signal<>>();
    m_items.push_back(item);
    return item.signal.get();
  }
  checked_value<unsigned> popUp(void*, const UI::Point&) override {
    s_enabled = s_checked = s_texts = "";
    unsigned number = 0;
    std::shared_ptr<Signal<>> chosen;
    for (const ItemInfo& item : m_items) {
      if (item.separator) continue;
      const std::string name = std::to_string(++number);
      if (item.enabled) s_enabled += (s_enabled.empty() ? "" : " ") + name;
      if (item.checked) s_checked += (s_checked.empty() ? "" : " ") + name;
      s_texts += std::string(item.text.CStr()) + "\n";
      if (item.enabled && m_choice == item.text.CStr()) chosen = item.signal;
    }
    if (chosen) (*chosen)();
    return {};
  }

 private:
  static inline std::string s_enabled, s_checked, s_texts;
  const std::string m_choice;
};
