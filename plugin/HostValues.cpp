#include "plugin/HostValues.h"

HostValues::Notice HostValues::add(uint32_t index, float value) {
  const std::lock_guard lock(m_lock);
  return {index, value, ++m_lastNumber};
}

bool HostValues::begin(Notice& notice) {
  const std::lock_guard lock(m_lock);
  Notice& newest = m_newest.try_emplace(notice.index, notice).first->second;
  if (newest.number > notice.number) {
    notice = newest;
    return false;
  }
  newest = notice;
  return true;
}

bool HostValues::wasOvertaken(Notice& notice) {
  const std::lock_guard lock(m_lock);
  const Notice& newest = m_newest.at(notice.index);
  if (newest.number == notice.number) return false;
  notice = newest;
  return true;
}
