// Messages of windows and controls.
#pragma once
#include <cstdint>

#include "platform/base/types.h"

namespace vr {

// Some are less known. WM_KICKIDLE comes to a modal dialog when nothing else waits, so that its controls can
// follow what is possible now. WM_COMMANDHELP asks for help, and goes outwards until a window gives it.
inline constexpr uint32_t WM_CREATE = 0x0001, WM_DESTROY = 0x0002, WM_MOVE = 0x0003, WM_SIZE = 0x0005,
                          WM_ACTIVATE = 0x0006, WM_SETFOCUS = 0x0007, WM_KILLFOCUS = 0x0008,
                          WM_ENABLE = 0x000A, WM_SETREDRAW = 0x000B, WM_SETTEXT = 0x000C, WM_GETTEXT = 0x000D,
                          WM_GETTEXTLENGTH = 0x000E, WM_PAINT = 0x000F, WM_CLOSE = 0x0010,
                          WM_QUERYENDSESSION = 0x0011, WM_QUIT = 0x0012, WM_ERASEBKGND = 0x0014,
                          WM_SYSCOLORCHANGE = 0x0015, WM_SHOWWINDOW = 0x0018, WM_CTLCOLOR = 0x0019,
                          WM_CANCELMODE = 0x001F, WM_SETCURSOR = 0x0020, WM_GETMINMAXINFO = 0x0024,
                          WM_DRAWITEM = 0x002B, WM_MEASUREITEM = 0x002C, WM_DELETEITEM = 0x002D,
                          WM_VKEYTOITEM = 0x002E, WM_SETFONT = 0x0030, WM_GETFONT = 0x0031,
                          WM_NOTIFY = 0x004E, WM_HELP = 0x0053, WM_CONTEXTMENU = 0x007B, WM_SETICON = 0x0080,
                          WM_NCDESTROY = 0x0082, WM_GETDLGCODE = 0x0087, WM_KEYFIRST = 0x0100,
                          WM_KEYDOWN = 0x0100, WM_KEYUP = 0x0101, WM_CHAR = 0x0102, WM_SYSKEYDOWN = 0x0104,
                          WM_SYSKEYUP = 0x0105, WM_SYSCHAR = 0x0106, WM_KEYLAST = 0x0108,
                          WM_INITDIALOG = 0x0110, WM_COMMAND = 0x0111, WM_SYSCOMMAND = 0x0112,
                          WM_TIMER = 0x0113, WM_HSCROLL = 0x0114, WM_VSCROLL = 0x0115, WM_INITMENU = 0x0116,
                          WM_INITMENUPOPUP = 0x0117, WM_MENUSELECT = 0x011F, WM_MOUSEFIRST = 0x0200,
                          WM_MOUSEMOVE = 0x0200, WM_LBUTTONDOWN = 0x0201, WM_LBUTTONUP = 0x0202,
                          WM_LBUTTONDBLCLK = 0x0203, WM_RBUTTONDOWN = 0x0204, WM_RBUTTONUP = 0x0205,
                          WM_RBUTTONDBLCLK = 0x0206, WM_MBUTTONDOWN = 0x0207, WM_MBUTTONUP = 0x0208,
                          WM_MBUTTONDBLCLK = 0x0209, WM_MOUSEWHEEL = 0x020A, WM_MOUSELAST = 0x020A,
                          WM_CAPTURECHANGED = 0x0215, WM_MOUSELEAVE = 0x02A3, WM_CUT = 0x0300,
                          WM_COPY = 0x0301, WM_PASTE = 0x0302, WM_CLEAR = 0x0303, WM_UNDO = 0x0304,
                          WM_IDLEUPDATECMDUI = 0x0363, WM_INITIALUPDATE = 0x0364, WM_COMMANDHELP = 0x0365,
                          WM_KICKIDLE = 0x036A, WM_USER = 0x0400, DM_GETDEFID = 0x0400, DM_SETDEFID = 0x0401,
                          WM_APP = 0x8000;
// What controls tell their parents by WM_COMMAND.
inline constexpr uint16_t BN_CLICKED = 0, BN_DOUBLECLICKED = 5, BN_SETFOCUS = 6, BN_KILLFOCUS = 7,
                          STN_CLICKED = 0, STN_DBLCLK = 1, EN_SETFOCUS = 0x0100, EN_KILLFOCUS = 0x0200,
                          EN_CHANGE = 0x0300, EN_UPDATE = 0x0400, EN_MAXTEXT = 0x0501, LBN_SELCHANGE = 1,
                          LBN_DBLCLK = 2, LBN_SELCANCEL = 3, LBN_SETFOCUS = 4, LBN_KILLFOCUS = 5,
                          CBN_SELCHANGE = 1, CBN_DBLCLK = 2, CBN_SETFOCUS = 3, CBN_KILLFOCUS = 4,
                          CBN_EDITCHANGE = 5, CBN_EDITUPDATE = 6, CBN_DROPDOWN = 7, CBN_CLOSEUP = 8,
                          CBN_SELENDOK = 9, CBN_SELENDCANCEL = 10;
// by WM_NOTIFY, from every common control
inline constexpr int32_t NM_CLICK = -2, NM_DBLCLK = -3, NM_RETURN = -4, NM_RCLICK = -5, NM_RDBLCLK = -6,
                         NM_SETFOCUS = -7, NM_KILLFOCUS = -8, NM_CUSTOMDRAW = -12, NM_RELEASEDCAPTURE = -16;
inline constexpr uint16_t IDOK = 1, IDCANCEL = 2, IDABORT = 3, IDRETRY = 4, IDIGNORE = 5, IDYES = 6, IDNO = 7,
                          IDCLOSE = 8, IDHELP = 9;
inline constexpr uintptr_t MK_LBUTTON = 1, MK_RBUTTON = 2, MK_SHIFT = 4, MK_CONTROL = 8, MK_MBUTTON = 0x10;
inline constexpr uintptr_t SIZE_RESTORED = 0, SIZE_MINIMIZED = 1, SIZE_MAXIMIZED = 2, SC_CLOSE = 0xF060;
// answers to WM_GETDLGCODE: keys that the control keeps from its dialog
inline constexpr intptr_t DLGC_WANTARROWS = 1, DLGC_WANTTAB = 2, DLGC_WANTALLKEYS = 4, DLGC_HASSETSEL = 8,
                          DLGC_DEFPUSHBUTTON = 0x10, DLGC_UNDEFPUSHBUTTON = 0x20, DLGC_RADIOBUTTON = 0x40,
                          DLGC_WANTCHARS = 0x80, DLGC_STATIC = 0x100, DLGC_BUTTON = 0x2000;
inline constexpr uint16_t DC_HASDEFID = 0x534B;  // the high word of DM_GETDEFID's answer
// letters and digits are their own characters
inline constexpr uint16_t VK_LBUTTON = 1, VK_RBUTTON = 2, VK_BACK = 0x08, VK_TAB = 0x09, VK_RETURN = 0x0D,
                          VK_SHIFT = 0x10, VK_CONTROL = 0x11, VK_MENU = 0x12, VK_PAUSE = 0x13,
                          VK_CAPITAL = 0x14, VK_ESCAPE = 0x1B, VK_SPACE = 0x20, VK_PRIOR = 0x21,
                          VK_NEXT = 0x22, VK_END = 0x23, VK_HOME = 0x24, VK_LEFT = 0x25, VK_UP = 0x26,
                          VK_RIGHT = 0x27, VK_DOWN = 0x28, VK_INSERT = 0x2D, VK_DELETE = 0x2E,
                          VK_NUMPAD0 = 0x60, VK_MULTIPLY = 0x6A, VK_ADD = 0x6B, VK_SUBTRACT = 0x6D,
                          VK_DECIMAL = 0x6E, VK_DIVIDE = 0x6F, VK_F1 = 0x70, VK_F2 = 0x71, VK_F3 = 0x72,
                          VK_F4 = 0x73, VK_F5 = 0x74, VK_F6 = 0x75, VK_F7 = 0x76, VK_F8 = 0x77, VK_F9 = 0x78,
                          VK_F10 = 0x79, VK_F11 = 0x7A, VK_F12 = 0x7B;

struct NotifyHeader {  // WM_NOTIFY's lParam begins with it
  HWND from;
  uint16_t id;
  int32_t code;
};

struct MINMAXINFO {  // WM_GETMINMAXINFO's lParam: sizes of a window of its own, with its frame
  Size minTrackSize, maxTrackSize;
};

struct Event;  // the toolkit's event behind a message; the default processing lets the control act on it
struct Msg {
  uint32_t id = 0;
  uintptr_t wParam = 0;
  intptr_t lParam = 0;
  Event* event = nullptr;
  HWND window = 0;  // whom it was for, in PreTranslateMessage

  uint16_t control() const {
    return id == WM_NOTIFY ? reinterpret_cast<NotifyHeader*>(lParam)->id : uint16_t(wParam);
  }
  uint32_t code() const {
    return id == WM_NOTIFY ? uint32_t(reinterpret_cast<NotifyHeader*>(lParam)->code)
                           : uint32_t(wParam >> 16 & 0xFFFF);
  }
  // What a window's switch runs over: command(control, code), notify(control, code), or the message's id.
  uint64_t key() const {
    return id == WM_COMMAND || id == WM_NOTIFY ? id | uint64_t(control()) << 16 | uint64_t(code()) << 32 : id;
  }
  Point point() const { return {int16_t(lParam), int16_t(lParam >> 16)}; }
};
constexpr uint64_t command(uint16_t control, uint16_t code = 0) {  // 0: a click, a menu item
  return WM_COMMAND | uint64_t(control) << 16 | uint64_t(code) << 32;
}
constexpr uint64_t notify(uint16_t control, int32_t code) {
  return WM_NOTIFY | uint64_t(control) << 16 | uint64_t(uint32_t(code)) << 32;
}

}  // namespace vr
