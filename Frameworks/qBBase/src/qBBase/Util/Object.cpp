#include "qBBase/Util/Object.h"

#include <algorithm>
#include <utility>

Object::Object(String name) : m_name(std::move(name)) {}

Object::~Object() {
  // The parent has cleared this mark when it is the one that destroys this object.
  if (m_owned) *std::find(m_parent->m_children.begin(), m_parent->m_children.end(), this) = nullptr;

  m_destroying = true;
  // By index: a child's destructor may still add or destroy siblings.
  for (size_t i = 0; i < m_children.size(); ++i) {
    if (Object* child = m_children[i]) {
      child->m_owned = false;
      delete child;
      m_children[i] = nullptr;
    }
  }
}

void Object::AddChild(Object* child) {
  if (!child || child == this || child->m_parent || child->m_owned) return;
  m_children.push_back(child);
  child->m_parent = this;
  child->m_owned = true;
}
