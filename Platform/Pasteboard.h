#pragma once

#include <cstdint>
#include <memory>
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
  /// Nothing when there is no such form.
  virtual std::optional<Bytes> read(const std::string& type) = 0;

  /// The one for copy and paste. Without a display it never leaves the process.
  static Pasteboard& general();
  /// Lets a display share the content with other programs. Null goes back to the one in the process.
  static void setGeneral(std::unique_ptr<Pasteboard> pasteboard);
};

/// Keeps its content in the process.
class LocalPasteboard : public Pasteboard {
 public:
  void replace(std::vector<Item> items) override { m_items = std::move(items); }
  std::optional<Bytes> read(const std::string& type) override;

 private:
  std::vector<Item> m_items;
};

}  // namespace Platform
