#include "Canvas/UI/Core/AnimationManager.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "Canvas/UI/Core/Window.h"
#include "qBBase/Util/Clock.h"

namespace {

template <typename T>
struct Range {
  T from;
  T to;
};

float interpolate(const Range<float>& range, float fraction) {
  return range.from == range.to ? range.from : range.from + (range.to - range.from) * fraction;
}

/// Rounds half away from zero.
int interpolate(int from, int to, float fraction) {
  if (from == to) return from;
  const float value = interpolate(Range<float>{static_cast<float>(from), static_cast<float>(to)}, fraction);
  return static_cast<int>(value < 0 ? value - 0.5f : value + 0.5f);
}

uint8_t interpolate(const Range<uint8_t>& range, float fraction) {
  return static_cast<uint8_t>(interpolate(range.from, range.to, fraction));
}

UI::Rect interpolate(const Range<UI::Rect>& range, float fraction) {
  return {interpolate(range.from.left, range.to.left, fraction),
          interpolate(range.from.right, range.to.right, fraction),
          interpolate(range.from.top, range.to.top, fraction),
          interpolate(range.from.bottom, range.to.bottom, fraction)};
}

/// The beginning of the new text, as long as the fraction says.
String interpolate(const Range<String>& range, float fraction) {
  String text = range.to;
  text.Truncate(static_cast<unsigned>(
      interpolate(static_cast<int>(range.from.Length()), static_cast<int>(range.to.Length()), fraction)));
  return text;
}

}  // namespace

struct AnimationManager::Animation {
  Tag tag;
  UI::Window* window = nullptr;
  uint32_t duration = 0;
  std::optional<Range<uint8_t>> alpha = {};
  bool alsoStateAlpha = false;
  std::optional<Range<UI::Rect>> rect = {};
  std::optional<Range<String>> text = {};
  std::optional<Range<float>> value = {};

  Completion completion = {};
  /// The id of the animation that must end first, or 0.
  unsigned waitFor = 0;
  uint32_t startTime = 0;
  /// No longer in the manager, which may be gone itself: the window must not be touched any more.
  bool removed = false;

  /// `pick` chooses a value of each range. The window may remove the animation at every single change.
  template <typename Pick>
  void apply(const Pick& pick, bool withStateAlpha) const {
    if (alpha) window->setAlpha(pick(*alpha));
    if (alpha && withStateAlpha && !removed) window->setStateAlpha(pick(*alpha));
    if (rect && !removed) window->setRect(pick(*rect));
    if (text && !removed) window->setTextProperty(pick(*text));
    if (value && !removed) {
      window->setAnimationValue(pick(*value));
      window->animationValueChanged();
    }
  }

  void applyStart() const {
    apply([](const auto& range) { return range.from; }, false);
  }
  void applyEnd() const {
    apply([](const auto& range) { return range.to; }, false);
  }

  /// True when the end has been reached. A clock that was set back freezes the animation.
  bool step(uint32_t time) const {
    const int32_t elapsed = static_cast<int32_t>(time - startTime);
    if (waitFor != 0 || elapsed < 0) return false;
    const uint32_t span = std::max(duration, static_cast<uint32_t>(elapsed));
    const float fraction = span == 0 ? 0.0f : static_cast<float>(elapsed) / static_cast<float>(span);
    apply([fraction](const auto& range) { return interpolate(range, fraction); }, alsoStateAlpha);
    return static_cast<uint32_t>(elapsed) >= duration;
  }
};

AnimationManager::AnimationManager() = default;

AnimationManager::~AnimationManager() {
  removeIf([](const auto&) { return true; });
}

// Starting ----------------------------------------------------------------------------------------------

unsigned AnimationManager::animateAlpha(const Tag& tag, UI::Window* window, uint32_t durationMs, uint8_t from,
                                        uint8_t to, const checked_value<unsigned>& waitFor,
                                        const Completion& completion, bool force, bool alsoStateAlpha) {
  return start({.tag = tag,
                .window = window,
                .duration = durationMs,
                .alpha = Range<uint8_t>{from, to},
                .alsoStateAlpha = alsoStateAlpha},
               waitFor, completion, force);
}

unsigned AnimationManager::animateRect(const Tag& tag, UI::Window* window, uint32_t durationMs,
                                       const UI::Rect& from, const UI::Rect& to,
                                       const checked_value<unsigned>& waitFor, const Completion& completion,
                                       bool force) {
  return start({.tag = tag, .window = window, .duration = durationMs, .rect = Range<UI::Rect>{from, to}},
               waitFor, completion, force);
}

unsigned AnimationManager::animateMove(const Tag& tag, UI::Window* window, uint32_t durationMs,
                                       uint8_t fromAlpha, uint8_t toAlpha, const UI::Rect& from,
                                       const UI::Rect& to, const checked_value<unsigned>& waitFor,
                                       const Completion& completion, bool force) {
  return start({.tag = tag,
                .window = window,
                .duration = durationMs,
                .alpha = Range<uint8_t>{fromAlpha, toAlpha},
                .rect = Range<UI::Rect>{from, to}},
               waitFor, completion, force);
}

unsigned AnimationManager::animateText(const Tag& tag, UI::Window* window, uint32_t durationMs,
                                       const String& from, const String& to,
                                       const checked_value<unsigned>& waitFor, const Completion& completion,
                                       bool force) {
  return start({.tag = tag, .window = window, .duration = durationMs, .text = Range<String>{from, to}},
               waitFor, completion, force);
}

unsigned AnimationManager::animateAlphaText(const Tag& tag, UI::Window* window, uint32_t durationMs,
                                            uint8_t fromAlpha, uint8_t toAlpha, const String& from,
                                            const String& to, const checked_value<unsigned>& waitFor,
                                            const Completion& completion, bool force) {
  return start({.tag = tag,
                .window = window,
                .duration = durationMs,
                .alpha = Range<uint8_t>{fromAlpha, toAlpha},
                .text = Range<String>{from, to}},
               waitFor, completion, force);
}

unsigned AnimationManager::animateValue(const Tag& tag, UI::Window* window, uint32_t durationMs,
                                        const checked_value<unsigned>& waitFor, const Completion& completion,
                                        bool force, float from, float to) {
  return start({.tag = tag, .window = window, .duration = durationMs, .value = Range<float>{from, to}},
               waitFor, completion, force);
}

unsigned AnimationManager::start(Animation animation, const checked_value<unsigned>& waitFor,
                                 const Completion& completion, bool force) {
  const bool jump = animation.duration == 0 || !(enabled || force);
  animation.waitFor = waitFor.value_or(0);
  animation.completion = completion;
  animation.startTime = Util::GetMonotonicMs32();

  const unsigned id = findFreeId();
  const auto stored = std::make_shared<Animation>(std::move(animation));
  m_animations.emplace(id, stored);
  if (!jump) {
    stored->applyStart();
    return stored->removed ? 0 : id;
  }
  stored->applyEnd();
  if (stored->removed) return 0;
  stored->removed = true;
  m_animations.erase(id);
  if (completion) (*completion)();
  return 0;
}

/// The lowest one.
unsigned AnimationManager::findFreeId() const {
  unsigned id = 1;
  for (const auto& [usedId, animation] : m_animations) {
    if (usedId != id) break;
    ++id;
  }
  return id;
}

// Stepping ----------------------------------------------------------------------------------------------

void AnimationManager::tick() {
  if (m_animations.empty()) return;
  const uint32_t time = Util::GetMonotonicMs32();
  std::vector<AnimationMap::value_type> finished;
  for (const auto& entry : std::vector<AnimationMap::value_type>(m_animations.begin(), m_animations.end())) {
    if (!entry.second->removed && entry.second->step(time)) finished.push_back(entry);
  }
  for (const auto& [id, animation] : finished) {
    if (!animation->removed) stop(id, false);
  }
}

void AnimationManager::stop(unsigned id, bool removeFollowersToo) {
  const auto found = m_animations.find(id);
  if (found == m_animations.end()) return;
  const std::shared_ptr<Animation> animation = found->second;
  if (removeFollowersToo) {
    removeFollowers(id);
  } else {
    startFollowers(id);
  }
  // The completion may stop this animation, start another one under its id, or end the manager.
  if (const Completion completion = std::exchange(animation->completion, {})) (*completion)();
  if (animation->removed) return;
  animation->removed = true;
  m_animations.erase(id);
}

// Groups ------------------------------------------------------------------------------------------------

template <typename Condition>
void AnimationManager::removeIf(const Condition& condition) {
  std::erase_if(m_animations, [&](const auto& entry) {
    if (!condition(entry)) return false;
    entry.second->removed = true;
    return true;
  });
}

void AnimationManager::cancelTag(const Tag& tag) {
  removeIf([&](const auto& entry) { return entry.second->tag == tag; });
}

bool AnimationManager::isAnimatingTag(const Tag& tag) const {
  return countTag(tag) != 0;
}

unsigned AnimationManager::countTag(const Tag& tag) const {
  return static_cast<unsigned>(std::count_if(m_animations.begin(), m_animations.end(),
                                             [&](const auto& entry) { return entry.second->tag == tag; }));
}

uint32_t AnimationManager::startFollowers(unsigned id) {
  const uint32_t time = Util::GetMonotonicMs32();
  for (const auto& [followerId, follower] : m_animations) {
    if (id == 0 || follower->waitFor != id) continue;
    follower->waitFor = 0;
    follower->startTime = time;
  }
  return time;
}

void AnimationManager::removeFollowers(unsigned id) {
  if (id == 0) return;
  std::vector<unsigned> removed;
  removeIf([&](const auto& entry) {
    const bool follows = entry.second->waitFor == id;
    if (follows) removed.push_back(entry.first);
    return follows;
  });
  for (unsigned follower : removed) removeFollowers(follower);
}

void AnimationManager::removeWindow(UI::Window* window) {
  std::vector<unsigned> removed;
  removeIf([&](const auto& entry) {
    const bool moves = entry.second->window == window;
    if (moves) removed.push_back(entry.first);
    return moves;
  });
  for (unsigned id : removed) startFollowers(id);
}
