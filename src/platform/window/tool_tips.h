// Tool tips: a small window with a text for each tool, which is a window or a part of one. A program relays
// the mouse's messages to it from PreTranslateMessage, unless the tool says TTF_SUBCLASS.
#pragma once
#include <string>

#include "platform/window/window.h"

namespace vr {

inline constexpr uint32_t TTF_IDISHWND = 1,  // the whole window, whatever the box
    TTF_SUBCLASS = 0x10;                     // the control watches the window itself
inline constexpr uint32_t TTM_ACTIVATE = 0x0401, TTM_SETDELAYTIME = 0x0403, TTM_ADDTOOL = 0x0404,
                          TTM_DELTOOL = 0x0405, TTM_RELAYEVENT = 0x0407, TTM_TRACKACTIVATE = 0x0411,
                          TTM_TRACKPOSITION = 0x0412, TTM_POP = 0x041C;
// To the tool's window: its text is asked for before it is shown. Handlers may also move the tip. Texts are
// UTF-8, so only the first code is ever sent.
inline constexpr int32_t TTN_NEEDTEXTA = -520, TTN_NEEDTEXTW = -530;
inline constexpr uint32_t TTDT_AUTOPOP = 2,
                          TTDT_INITIAL = 3;  // how long it stays, and how long the mouse must rest

struct TOOLINFO {
  uint32_t flags = 0;
  HWND window = 0;
  uint16_t id = 0;
  Rect box;          // in client coordinates
  std::string text;  // empty: TTN_NEEDTEXT asks
};
struct NMTTDISPINFO : NotifyHeader {
  std::string text;  // If it stays empty, no tip is shown.
};

class CToolTipCtrl : public CWnd {
 public:
  std::string_view windowClass() const override { return "tooltips_class32"; }
  using CWnd::Create;
  bool Create(CWnd* owner);
  void Activate(bool on) { SendMessage(TTM_ACTIVATE, on); }
  void AddTool(const TOOLINFO& t) { SendMessage(TTM_ADDTOOL, 0, intptr_t(&t)); }
  void AddTool(CWnd& whole, std::string_view text);  // watches the window itself
  void DelTool(HWND window, uint16_t id = 0);
  void RelayEvent(const Msg& m) { SendMessage(TTM_RELAYEVENT, 0, intptr_t(&m)); }
  void TrackActivate(bool on, const TOOLINFO& t) {
    SendMessage(TTM_TRACKACTIVATE, on, intptr_t(&t));
  }  // at once
  void TrackPosition(Point screen) { SendMessage(TTM_TRACKPOSITION, 0, intptr_t(&screen)); }
  void SetDelayTime(uint32_t which, int milliseconds) { SendMessage(TTM_SETDELAYTIME, which, milliseconds); }
  void Pop() { SendMessage(TTM_POP); }
};

}  // namespace vr
