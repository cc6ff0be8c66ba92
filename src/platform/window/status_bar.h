// The bar at the bottom of a frame window, with texts side by side.
#pragma once
#include <string>
#include <vector>

#include "platform/window/window.h"

namespace vr {

inline constexpr uint32_t SB_SETTEXT = 0x0401, SB_GETTEXT = 0x0402, SB_SETPARTS = 0x0404;

class CStatusBar : public CWnd {
 public:
  std::string_view windowClass() const override { return "msctls_statusbar32"; }
  bool SetPanes(const std::vector<int>& widths) {  // 0: takes the room that is left
    return SendMessage(SB_SETPARTS, widths.size(), intptr_t(widths.data()));
  }
  // With `update` the text is visible at once.
  bool SetPaneText(int pane, std::string_view, bool update = true);
  std::string GetPaneText(int pane) const;
};

}  // namespace vr
