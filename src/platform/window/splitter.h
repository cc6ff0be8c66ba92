// Panes side by side or below each other, whose border the user moves. They are children of the splitter, in
// the order in which they were made.
#pragma once
#include "platform/window/window.h"

namespace vr {

class CSplitterWnd : public CWnd {
 public:
  bool CreateStatic(CWnd* parent, bool sideBySide, Rect, uint16_t id = 0);
  void SetPaneSize(int pane, int extent);  // along the row; the others share the rest
  int GetPaneSize(int pane) const;
};

}  // namespace vr
