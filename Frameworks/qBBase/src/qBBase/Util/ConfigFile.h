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
  explicit ConfigFile(const String& domain) : m_domain(domain) {}

  virtual String GetDomain() const { return m_domain; }

  /// The names of the folders, or of the keys, that lie directly in a folder; the empty path is the top.
  virtual void GetSubKeys(const String& path, std::vector<String>& names) const;
  virtual void GetKeys(const String& path, std::vector<String>& names) const;

  virtual String GetString(const String& key, const String& defaultValue) const;
  virtual void SetString(const String& key, const String& value);
  /// Only finite numbers are written and read.
  virtual float GetFloat(const String& key, float defaultValue) const;
  virtual void SetFloat(const String& key, float value);
  virtual bool GetBool(const String& key, bool defaultValue) const;
  virtual bool SetBool(const String& key, bool value);
  virtual int GetInt(const String& key, int defaultValue) const;
  virtual bool SetInt(const String& key, int value);

  /// For this machine only, where the user's folders are shared by several.
  virtual void SetIntForUserAndHost(const String& key, int value);
  virtual void SetStringForUserAndHost(const String& key, const String& value);
  virtual void RemoveForUserAndHost(const String& key);

  virtual int64_t GetInt64(const String& key, int64_t defaultValue) const;
  virtual void SetInt64(const String& key, int64_t value);
  virtual unsigned int GetUInt(const String& key, unsigned int defaultValue) const;
  virtual bool SetUInt(const String& key, unsigned int value);

  /// 1 to 1,000,000 bytes; otherwise false, and `bytes` is emptied.
  virtual bool GetData(const String& key, std::vector<uint8_t>& bytes) const;
  virtual bool SetData(const String& key, const void* data, unsigned int size);
  virtual bool SetData(const String& key, const std::vector<uint8_t>& bytes);

  virtual void Remove(const String& key);
  virtual void Reserved() {}
  /// Takes over the value of another domain, whatever its type, if there is one. The key is used as it is.
  virtual void CopyKeyFrom(const String& key, const ConfigFile& source);

  /// Writes changes to the disk and picks up those of other processes.
  virtual void Synchronize();
  virtual ~ConfigFile();

  /// Folds several '/' in a row into one.
  static String NormalizeKey(const String& key);

 private:
  const String m_domain;
};

}  // namespace Util
