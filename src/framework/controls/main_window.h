// The main window of the calling thread.
#pragma once

namespace vr {

class CWnd;

CWnd* GetMainWindow();      // null: it has none, or that is gone
void SetMainWindow(CWnd*);  // which has its window already; null: none

}  // namespace vr
