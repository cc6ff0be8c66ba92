// Tool bars: buttons with pictures, in a row that goes on below when it is full. A click is the button's
// command for the parent (WM_COMMAND).
//
// A separator may be as wide as one likes: a combo box or an edit can lie over it (GetItemRect).
// A button's tip is its own text, or what the parent answers to TTN_NEEDTEXT (window/tool_tips.h) with its
// command.
#pragma once
#include "platform/window/image_list.h"
#include "platform/window/window.h"

namespace vr {

inline constexpr uint8_t TBSTATE_CHECKED = 1, TBSTATE_PRESSED = 2, TBSTATE_ENABLED = 4,
                         TBSTATE_WRAP = 0x20;  // the next one begins a row
inline constexpr uint8_t TBSTYLE_BUTTON = 0, TBSTYLE_SEP = 1, TBSTYLE_CHECK = 2, TBSTYLE_GROUP = 4,
                         TBSTYLE_CHECKGROUP = 6;  // one of those side by side is down
// A style of the bar: texts stand beside the pictures, not below.
inline constexpr uint32_t TBSTYLE_LIST = 0x1000;
inline constexpr uint32_t TB_ENABLEBUTTON = 0x0401, TB_CHECKBUTTON = 0x0402, TB_SETSTATE = 0x0411,
                          TB_GETSTATE = 0x0412, TB_INSERTBUTTON = 0x0415, TB_GETBUTTON = 0x0417,
                          TB_BUTTONCOUNT = 0x0418, TB_GETITEMRECT = 0x041D, TB_SETBUTTONSIZE = 0x041F,
                          TB_GETMAXSIZE = 0x0453, TB_SETIMAGELIST = 0x0430, TB_GETIMAGELIST = 0x0431,
                          TB_HITTEST = 0x0445;

struct TBBUTTON {
  int image = -1;
  uint16_t command = 0;
  uint8_t state = TBSTATE_ENABLED;
  uint8_t style = TBSTYLE_BUTTON;
  std::string text, tip;
  int width = 0;  // The width of a separator; 0 takes the usual one.
  uintptr_t data = 0;
};

// NM_CUSTOMDRAW: the program draws the bar's ground before anything else, and is asked about each button when
// it answers CDRF_NOTIFYITEMDRAW.
inline constexpr uint32_t CDDS_PREPAINT = 1, CDDS_ITEMPREPAINT = 0x10001;
inline constexpr intptr_t CDRF_DODEFAULT = 0, CDRF_NEWFONT = 2, CDRF_SKIPDEFAULT = 4,
                          CDRF_NOTIFYITEMDRAW = 0x20;
struct NMCUSTOMDRAW : NotifyHeader {
  uint32_t drawStage = 0;
  CDC* dc = nullptr;
  Rect box;
  uintptr_t item = 0;  // the button's command
  Color text{};        // A handler may change it for the buttons that lie flat on the ground.
};

class CToolBarCtrl : public CWnd {
 public:
  std::string_view windowClass() const override { return "ToolbarWindow32"; }
  bool AddButton(const TBBUTTON& b) { return InsertButton(-1, b); }
  bool InsertButton(int at, const TBBUTTON& b) {
    return SendMessage(TB_INSERTBUTTON, uintptr_t(at), intptr_t(&b));
  }
  bool GetButton(int index, TBBUTTON& b) const { return ask(TB_GETBUTTON, uintptr_t(index), intptr_t(&b)); }
  int GetButtonCount() const { return int(ask(TB_BUTTONCOUNT)); }
  bool EnableButton(uint16_t command, bool on = true) { return SendMessage(TB_ENABLEBUTTON, command, on); }
  bool CheckButton(uint16_t command, bool on = true) { return SendMessage(TB_CHECKBUTTON, command, on); }
  // TBSTATE_ bits; -1 if there is no such button.
  int GetState(uint16_t command) const { return int(ask(TB_GETSTATE, command)); }
  bool SetState(uint16_t command, uint8_t state) { return SendMessage(TB_SETSTATE, command, state); }
  bool GetItemRect(int index, Rect& r) const { return ask(TB_GETITEMRECT, uintptr_t(index), intptr_t(&r)); }
  int HitTest(Point) const;  // an index; -1: none
  Size GetMaxSize() const;   // The size that all buttons take together.
  void SetButtonSize(Size s) { SendMessage(TB_SETBUTTONSIZE, 0, intptr_t(&s)); }  // {}: what they need
  void SetImageList(const CImageList& l) { SendMessage(TB_SETIMAGELIST, 0, intptr_t(&l)); }
  CImageList GetImageList() const;  // What is added to it, the bar can show.

 private:
  intptr_t ask(uint32_t id, uintptr_t w = 0, intptr_t l = 0) const {
    return const_cast<CToolBarCtrl*>(this)->SendMessage(id, w, l);
  }
};

}  // namespace vr
