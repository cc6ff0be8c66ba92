// The main window of the calling thread.
#pragma once

namespace vr {

class CWnd;

CWnd* GetMainWindow();      // null: it has none, or that is gone
void SetMainWindow(CWnd*);  // The object must have its window already. Null: none

}  // namespace vr
