#pragma once
#include "platform/window/application.h"

namespace vr {

// The hourglass, as long as this lives.
class CWaitCursor {
 public:
  CWaitCursor() { Wait(true); }
  ~CWaitCursor() { Wait(false); }
  CWaitCursor(const CWaitCursor&) = delete;
};

}  // namespace vr
