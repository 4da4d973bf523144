#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace Platform {

/// What the user has copied: one thing in several forms at once, for instance as a text and as a picture.
/// Each form has a type name that other programs understand too. Main thread only.
class Pasteboard {
 public:
  using Bytes = std::vector<uint8_t>;
  struct Item {
    std::string type;
    Bytes bytes;
  };

  /// Text in UTF-8, a picture as a PNG file, and files as a list of addresses.
  static constexpr char kText[] = "UTF8_STRING";
  static constexpr char kPicture[] = "image/png";
  static constexpr char kFiles[] = "text/uri-list";

  virtual ~Pasteboard() = default;

  /// Everything that was there before is gone.
  virtual void replace(std::vector<Item> items) = 0;
  /// Nothing when there is no such form, or the program that has it doesn't answer in time.
  virtual std::optional<Bytes> read(const std::string& type) = 0;
  /// The names of all forms.
  virtual std::vector<std::string> types() = 0;

  void setText(const std::string& text);
  /// Empty without any.
  std::string text();

  /// The one for copy and paste, shared with other programs. Without a display it never leaves the process.
  static Pasteboard& general();
};

/// Keeps its content in the process.
class LocalPasteboard : public Pasteboard {
 public:
  void replace(std::vector<Item> items) override;
  std::optional<Bytes> read(const std::string& type) override;
  std::vector<std::string> types() override;

  bool isEmpty() const { return m_items.empty(); }
  /// Null when there is no such form.
  const Bytes* find(const std::string& type) const;

 private:
  std::vector<Item> m_items;
};

}  // namespace Platform
