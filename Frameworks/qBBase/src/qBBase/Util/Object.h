#pragma once

#include <vector>

#include "qBBase/Util/String.h"
#include "qBBase/Util/Trackable.h"
#include "qBBase/Util/noncopyable.h"

/// Node of the named object tree: an object owns its children and destroys them with itself, so children are
/// always made with `new`. A tree is used by one thread at a time.
class Object : public Trackable, public noncopyable {
 public:
  explicit Object(String name);
  virtual ~Object();

  /// Takes ownership of `child`. Ignored when `child` is null or has an owner already.
  void AddChild(Object* child);

  const String& GetName() const { return m_name; }
  Object* GetParent() const { return m_parent; }
  /// In the order they were added. Where a child was destroyed on its own, a null stays.
  const std::vector<Object*>& GetChildren() const { return m_children; }
  /// True from the moment on at which this object begins to destroy its children.
  bool IsDestroying() const { return m_destroying; }

 protected:
  String m_name;

 private:
  bool m_destroying = false;
  bool m_owned = false;
  Object* m_parent = nullptr;
  std::vector<Object*> m_children;
};
