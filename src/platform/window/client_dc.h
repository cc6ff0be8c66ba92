#pragma once
#include "platform/draw/dc.h"
#include "platform/window/window.h"

namespace vr {

// Draws on a window at any time, over what OnPaint has drawn. It shows when the context ends.
class CClientDC : public CDC {
 public:
  explicit CClientDC(CWnd&);
  ~CClientDC() override;

 private:
  HWND window_;
};

}  // namespace vr
