#pragma once

#include "Canvas/UI/Core/Window.h"
#include "Canvas/UI/Drawing/FilmStrip.h"
#include "qBBase/Util/checked_value.h"

namespace UI {

/// A loose rivet on its way down, spinning.
class FallingRivet : public Window {
 public:
  FallingRivet(Frame* frame, Window* parent, const String& name);

  void reset();
  /// From this point, in its parent's coordinates.
  void start(const Point& point);
  /// A part of the fall, 12 ms long.
  void step();

  /// It has left the editor.
  Signal<> finished;

  void draw(DrawContext& context) override;

 private:
  FilmStrip m_strip;
  /// In pixels per second.
  unsigned m_speed;
  unsigned m_frame;
  bool m_falling;
};

/// One of the rivets that hold the faceplate. A click pulls it out.
class TarvoRivet : public Window {
 public:
  TarvoRivet(Frame* frame, Window* parent, const String& name, unsigned index);

  /// Puts the rivet back.
  void reset();
  bool isRemoved() const { return m_removed; }
  void stopFallTimer();
  /// The rivet or its hole, somewhere else.
  void drawAt(DrawContext& context, const Point& point);
  FallingRivet* getFallingRivet() const { return m_fallingRivet; }

  Signal<> removed;

  void draw(DrawContext& context) override;
  void timerFired(unsigned timerId) override;
  bool leftMouseDown(const Point& point, unsigned flags) override;

 private:
  FallingRivet* m_fallingRivet;
  bool m_removed = false;
  checked_value<unsigned> m_timer;
  const unsigned m_index;
  FilmStrip m_strip;
};

}  // namespace UI
