// A tool bar with edits and combo boxes between its buttons.
#pragma once
#include "platform/window/style.h"
#include "platform/window/tool_bar.h"

class BarWithBoxes : public vr::CToolBarCtrl {
 public:
  // Puts a box behind the last button. The box is a child of the bar.
  void AddBox(vr::CWnd& box, uint16_t id, int width, uint32_t style = 0);

 protected:
  intptr_t OnMessage(const vr::Msg&) override;

 private:
  void placeBoxes();
};
