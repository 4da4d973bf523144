#pragma once

#include <cstdint>
#include <vector>

#include "qBBase/Util/String.h"
#include "qBBase/Util/noncopyable.h"

namespace Util {

/// The door to the user's preferences of one domain, such as the maker's or the product's.
///
/// Cheap to make, so a local object for one read or write is fine. What is written here is seen at once
/// through every other object of the domain, and lasts from the next `Synchronize` on, which the destructor
/// calls too. May be used on any thread.
///
/// Keys are paths with '/' between the names; several '/' in a row count as one. A value that is missing or
/// of another type reads as the default.
class ConfigFile : public noncopyable {
 public:
  explicit ConfigFile(String const& domain) : m_domain(domain) {}

  virtual String GetDomain() const { return m_domain; }

  /// The names of the folders, or of the keys, that lie directly in a folder; the empty path is the top.
  virtual void GetSubKeys(String const& path, std::vector<String>& names) const;
  virtual void GetKeys(String const& path, std::vector<String>& names) const;

  virtual String GetString(String const& key, String const& defaultValue) const;
  virtual void SetString(String const& key, String const& value);
  /// Only finite numbers are written and read.
  virtual float GetFloat(String const& key, float defaultValue) const;
  virtual void SetFloat(String const& key, float value);
  virtual bool GetBool(String const& key, bool defaultValue) const;
  virtual bool SetBool(String const& key, bool value);
  virtual int GetInt(String const& key, int defaultValue) const;
  virtual bool SetInt(String const& key, int value);

  /// For this machine only, where the user's folders are shared by several.
  virtual void SetIntForUserAndHost(String const& key, int value);
  virtual void SetStringForUserAndHost(String const& key, String const& value);
  virtual void RemoveForUserAndHost(String const& key);

  virtual int64_t GetInt64(String const& key, int64_t defaultValue) const;
  virtual void SetInt64(String const& key, int64_t value);
  virtual unsigned int GetUInt(String const& key, unsigned int defaultValue) const;
  virtual bool SetUInt(String const& key, unsigned int value);

  /// 1 to 1,000,000 bytes; otherwise false, and `bytes` is emptied.
  virtual bool GetData(String const& key, std::vector<uint8_t>& bytes) const;
  virtual bool SetData(String const& key, const void* data, unsigned int size);
  virtual bool SetData(String const& key, std::vector<uint8_t> const& bytes);

  virtual void Remove(String const& key);
  virtual void Reserved() {}
  /// Takes over the value of another domain, whatever its type, if there is one. The key is used as it is.
  virtual void CopyKeyFrom(String const& key, ConfigFile const& source);

  /// Writes changes to the disk and picks up those of other processes.
  virtual void Synchronize();
  virtual ~ConfigFile();

  /// Folds several '/' in a row into one.
  static String NormalizeKey(String const& key);

 private:
  const String m_domain;
};

}  // namespace Util
