#include "Platform/Desktop/DesktopEvent.h"

#include <utility>

#include "Platform/Desktop/DisplayBackend.h"
#include "Platform/Desktop/EventQueue.h"

namespace Platform {

unsigned currentModifiers() {
  return DisplayBackend::current().pointer().modifiers;
}

const DesktopEvent* currentEvent() {
  return EventQueue::main().current();
}

EventFilter::EventFilter(Function function) : m_function(std::move(function)) {
  EventQueue::main().addFilter(this);
}

EventFilter::~EventFilter() {
  EventQueue::main().removeFilter(this);
}

}  // namespace Platform
