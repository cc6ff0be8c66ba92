// What the mouse does on a surface between a press and its release, or between a command and the click that
// ends it: moving, resizing, placing a new object. The surface has one at a time, and drops it when the user
// presses Escape or the report changes meanwhile. So it must not touch the report before it is finished.
#pragma once
#include "platform/base/types.h"

namespace vr {
class CDC;
}
class Surface;

class Gesture {
 public:
  virtual ~Gesture() = default;
  // Points are twips of the surface. Those who want the grid call Surface::snapped.
  // `keys` are the buttons and keys that are held: a sum of MK_ values.
  virtual void press(vr::Point, uintptr_t keys) {}  // only where a command has begun the gesture
  virtual void moveTo(vr::Point, uintptr_t keys) = 0;
  virtual void place(vr::Point at) { moveTo(at, 0); }  // by the keyboard, which then finishes it
  virtual void finish() = 0;                           // The button is released: one undo step.
  virtual void cancel() {}                             // The gesture ends without an edit.
  virtual const char* hint() const { return ""; }      // what a person is to do where a command has begun it

  virtual void draw(vr::CDC&) const = 0;  // over the objects, in pixels of the window
  virtual vr::Rect bounds() const = 0;    // all that it draws, in pixels of the window
};
