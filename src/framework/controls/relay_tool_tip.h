// A tool tip for a window with many tools, such as the rows of a list. It knows only the tool under the
// mouse.
#pragma once
#include "platform/window/tool_tips.h"

namespace vr {

class ToolTipOwner {
 public:
  // Describes the tool at a point of the client area, and answers a number that tells it from the others.
  // -1: there is none.
  virtual int OnToolHitTest(Point, TOOLINFO&) const = 0;

 protected:
  ~ToolTipOwner() = default;
};

class QMRelayToolTip : public CToolTipCtrl {
 public:
  // For the owner's PreTranslateMessage. The tip follows the mouse while no button is held; keys and presses
  // put it away.
  void RelayEvent(const ToolTipOwner&, const Msg&);
  void Deactivate();                           // until the mouse comes to another tool
  void ForgetTool();                           // The mouse has left, or the tools are others now.
  int GetLastHit() const { return lastHit_; }  // -1: the mouse is over no tool

 private:
  void followMouse(const ToolTipOwner&, const Msg&);

  TOOLINFO lastTool_;
  int lastHit_ = -1;
};

}  // namespace vr
