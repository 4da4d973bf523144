#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"

namespace UI {

/// Named colours, opacities, switches and sizes, from which widgets take their look. Each kind has names of
/// its own. A widget whose name is missing has its own idea of the value.
///
/// Windows reach it through their canvas, which owns it. Nobody is told of changes:
/// `Window::notifyPaletteChanged` does that.
class Palette {
 public:
  virtual ~Palette() = default;

  /// Fills the palette with what it holds at first: nothing here. Subclasses that have defaults call it from
  /// their constructors.
  virtual void setDefaults() {}
  /// A copy of the same class.
  virtual std::unique_ptr<Palette> clone() const;

  /// 0xAARRGGBB.
  void SetColor(const String& key, uint32_t color);
  void SetAlpha(const String& key, uint8_t alpha);
  /// An absent value removes the entry.
  void SetBool(const String& key, const checked_value<bool>& value);
  void SetInt(const String& key, const checked_value<int>& value);

  bool HasColor(const String& key) const;
  bool HasAlpha(const String& key) const;
  bool HasBool(const String& key) const;
  bool HasInt(const String& key) const;

  checked_value<uint32_t> GetColor(const String& key) const;
  checked_value<uint8_t> GetAlpha(const String& key) const;
  checked_value<bool> GetBool(const String& key) const;
  checked_value<int> GetInt(const String& key) const;

  /// These append to the list, in the order of the names.
  void GetColorKeys(std::vector<String>& keys) const;
  void GetAlphaKeys(std::vector<String>& keys) const;
  void GetBoolKeys(std::vector<String>& keys) const;
  void GetIntKeys(std::vector<String>& keys) const;

  /// A mark for the canvas's callers. The palette itself never reads it.
  bool GetFlag() const { return m_flag; }
  void SetFlag(bool flag) { m_flag = flag; }

 private:
  std::map<String, uint32_t> m_colors;
  std::map<String, uint8_t> m_alphas;
  std::map<String, bool> m_bools;
  std::map<String, int> m_ints;
  bool m_flag = false;
};

}  // namespace UI
