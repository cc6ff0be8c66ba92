// Scroll bars as messages and positions: those of windows, and the scroll bar control.
#pragma once
#include <cstdint>

class QAbstractSlider;

namespace vr {

struct Peer;

inline constexpr int SB_HORZ = 0, SB_VERT = 1, SB_CTL = 2;
inline constexpr uint16_t SB_LINEUP = 0, SB_LINEDOWN = 1, SB_PAGEUP = 2, SB_PAGEDOWN = 3,
                          SB_THUMBPOSITION = 4, SB_THUMBTRACK = 5, SB_TOP = 6, SB_BOTTOM = 7,
                          SB_ENDSCROLL = 8;
struct SCROLLINFO {
  int min = 0, max = 100;  // the last position is max - page + 1
  int page = 0;
  int pos = 0;
  int trackPos = 0;  // while the user drags
};

// For this folder: what a slider of the toolkit does as WM_HSCROLL or WM_VSCROLL, for the window itself or
// for its parent. The position changes only when the program says so.
void sendScrolling(QAbstractSlider*, Peer&, bool toParent);
void setScrollInfo(QAbstractSlider*, const SCROLLINFO&);
SCROLLINFO scrollInfo(const QAbstractSlider*);
void scrollBy(QAbstractSlider*, uintptr_t wParam);  // what WM_HSCROLL or WM_VSCROLL asks for

}  // namespace vr
