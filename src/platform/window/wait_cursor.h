#pragma once

namespace vr {

// The hourglass, as long as this lives. A dialog that opens meanwhile has its usual cursor. Nothing happens
// while there are no windows, and in other threads.
class CWaitCursor {
 public:
  CWaitCursor();
  ~CWaitCursor();
  CWaitCursor(const CWaitCursor&) = delete;
};

}  // namespace vr
