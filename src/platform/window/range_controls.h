// Controls that stand for a number within a range: scroll bars, sliders, spin controls and progress bars.
//
// Scroll bars and sliders tell their parent by WM_HSCROLL or WM_VSCROLL, with the control's handle in lParam
// and a code of window/scroll.h. A slider has moved by then; a scroll bar moves when the program sets its
// position.
#pragma once
#include "platform/window/scroll.h"
#include "platform/window/window.h"

namespace vr {

struct Range {
  int min = 0, max = 100;
  bool operator==(const Range&) const = default;
};

inline constexpr uint32_t SBS_HORZ = 0, SBS_VERT = 1;
inline constexpr uint32_t SBM_SETPOS = 0x00E0, SBM_GETPOS = 0x00E1, SBM_SETRANGE = 0x00E2,
                          SBM_GETRANGE = 0x00E3, SBM_ENABLE_ARROWS = 0x00E4, SBM_SETSCROLLINFO = 0x00E9,
                          SBM_GETSCROLLINFO = 0x00EA;
inline constexpr uint32_t ESB_ENABLE_BOTH = 0, ESB_DISABLE_LTUP = 1, ESB_DISABLE_RTDN = 2,
                          ESB_DISABLE_BOTH = 3;

class CScrollBar : public CWnd {
 public:
  std::string_view windowClass() const override { return "SCROLLBAR"; }
  int GetScrollPos() const { return int(ask(SBM_GETPOS)); }
  // Answers the position from before.
  int SetScrollPos(int to) { return int(SendMessage(SBM_SETPOS, uintptr_t(to))); }
  Range GetScrollRange() const;
  void SetScrollRange(int min, int max) { SendMessage(SBM_SETRANGE, uintptr_t(min), max); }
  SCROLLINFO GetScrollInfo() const;
  void SetScrollInfo(const SCROLLINFO& i) { SendMessage(SBM_SETSCROLLINFO, 0, intptr_t(&i)); }
  bool EnableScrollBar(uint32_t arrows = ESB_ENABLE_BOTH) { return SendMessage(SBM_ENABLE_ARROWS, arrows); }

 private:
  intptr_t ask(uint32_t id, uintptr_t w = 0, intptr_t l = 0) const {
    return const_cast<CScrollBar*>(this)->SendMessage(id, w, l);
  }
};

inline constexpr uint32_t TBS_AUTOTICKS = 1, TBS_VERT = 2, TBS_NOTICKS = 0x10;
inline constexpr uint32_t TBM_GETPOS = 0x0400, TBM_GETRANGEMIN = 0x0401, TBM_GETRANGEMAX = 0x0402,
                          TBM_SETPOS = 0x0405, TBM_SETRANGEMIN = 0x0407, TBM_SETRANGEMAX = 0x0408,
                          TBM_SETPAGESIZE = 0x0415;

// The 1 in its messages asks for drawing at once, which the toolkit does anyway.
class CSliderCtrl : public CWnd {
 public:
  std::string_view windowClass() const override { return "msctls_trackbar32"; }
  int GetPos() const { return int(const_cast<CSliderCtrl*>(this)->SendMessage(TBM_GETPOS)); }
  void SetPos(int to) { SendMessage(TBM_SETPOS, 1, to); }
  void SetRange(int min, int max) {
    SendMessage(TBM_SETRANGEMIN, 1, min);
    SendMessage(TBM_SETRANGEMAX, 1, max);
  }
  void SetPageSize(int n) { SendMessage(TBM_SETPAGESIZE, 0, n); }
};

inline constexpr uint32_t PBM_SETPOS = 0x0402, PBM_SETRANGE32 = 0x0406, PBM_GETPOS = 0x0408;

class CProgressCtrl : public CWnd {
 public:
  std::string_view windowClass() const override { return "msctls_progress32"; }
  void SetRange32(int min, int max) { SendMessage(PBM_SETRANGE32, uintptr_t(min), max); }
  int GetPos() const { return int(const_cast<CProgressCtrl*>(this)->SendMessage(PBM_GETPOS)); }
  int SetPos(int to) { return int(SendMessage(PBM_SETPOS, uintptr_t(to))); }  // Answers the one from before.
};

// A spin control steps the number in the edit beside it, its buddy. Before each step it sends its
// parent UDN_DELTAPOS; an answer other than 0 refuses the step.
inline constexpr uint32_t UDS_WRAP = 1, UDS_SETBUDDYINT = 2, UDS_AUTOBUDDY = 0x10, UDS_ARROWKEYS = 0x20;
inline constexpr uint32_t UDM_SETPOS = 0x0467, UDM_GETPOS = 0x0468, UDM_GETBUDDY = 0x046A,
                          UDM_SETRANGE32 = 0x046F, UDM_GETRANGE32 = 0x0470;
inline constexpr int32_t UDN_DELTAPOS = -722;
struct NMUPDOWN : NotifyHeader {
  int pos = 0, delta = 0;  // a handler may change delta
};

class CSpinButtonCtrl : public CWnd {
 public:
  std::string_view windowClass() const override { return "msctls_updown32"; }
  int GetPos() const { return int(ask(UDM_GETPOS)); }
  int SetPos(int to) { return int(SendMessage(UDM_SETPOS, 0, to)); }  // Answers the one from before.
  Range GetRange() const;
  void SetRange(int min, int max) { SendMessage(UDM_SETRANGE32, uintptr_t(min), max); }
  CWnd* GetBuddy() const { return windowFrom(HWND(ask(UDM_GETBUDDY))); }

 private:
  intptr_t ask(uint32_t id, uintptr_t w = 0, intptr_t l = 0) const {
    return const_cast<CSpinButtonCtrl*>(this)->SendMessage(id, w, l);
  }
};

}  // namespace vr
