// Tab controls: a row of tabs over the place for pages. The pages are windows beside it, which the program
// shows and hides. TCN_SELCHANGE comes when the user has chosen another tab, before it TCN_SELCHANGING, where
// non-zero refuses.
#pragma once
#include "platform/window/image_list.h"
#include "platform/window/window.h"

namespace vr {

inline constexpr uint32_t TCM_SETIMAGELIST = 0x1303, TCM_GETITEMCOUNT = 0x1304, TCM_GETITEM = 0x1305,
                          TCM_SETITEM = 0x1306, TCM_INSERTITEM = 0x1307, TCM_DELETEITEM = 0x1308,
                          TCM_DELETEALLITEMS = 0x1309, TCM_GETITEMRECT = 0x130A, TCM_GETCURSEL = 0x130B,
                          TCM_SETCURSEL = 0x130C, TCM_HITTEST = 0x130D, TCM_ADJUSTRECT = 0x1328;
inline constexpr int32_t TCN_SELCHANGE = -551, TCN_SELCHANGING = -552;
inline constexpr uint32_t TCIF_TEXT = 1, TCIF_IMAGE = 2, TCIF_PARAM = 8;

struct TCITEM {
  uint32_t mask = 0;  // Which members count.
  std::string text;
  int image = -1;
  uintptr_t data = 0;
};

class CTabCtrl : public CWnd {
 public:
  std::string_view windowClass() const override { return "SysTabControl32"; }
  int InsertItem(int at, const TCITEM& i) {
    return int(SendMessage(TCM_INSERTITEM, uintptr_t(at), intptr_t(&i)));
  }
  int InsertItem(int at, std::string_view text) {
    return InsertItem(at, TCITEM{TCIF_TEXT, std::string(text)});
  }
  bool DeleteItem(int item) { return SendMessage(TCM_DELETEITEM, uintptr_t(item)); }
  bool DeleteAllItems() { return SendMessage(TCM_DELETEALLITEMS); }
  int GetItemCount() const { return int(ask(TCM_GETITEMCOUNT)); }
  bool GetItem(int item, TCITEM& i) const { return ask(TCM_GETITEM, uintptr_t(item), intptr_t(&i)); }
  bool SetItem(int item, const TCITEM& i) { return SendMessage(TCM_SETITEM, uintptr_t(item), intptr_t(&i)); }
  int GetCurSel() const { return int(ask(TCM_GETCURSEL)); }
  int SetCurSel(int item) {
    return int(SendMessage(TCM_SETCURSEL, uintptr_t(item)));
  }  // -1: none. The one before
  int HitTest(Point) const;
  bool GetItemRect(int item, Rect& r) const { return ask(TCM_GETITEMRECT, uintptr_t(item), intptr_t(&r)); }
  // From the control's own rectangle to that of its pages; the other way when `larger`.
  void AdjustRect(bool larger, Rect& r) const { ask(TCM_ADJUSTRECT, larger, intptr_t(&r)); }
  void SetImageList(const CImageList& l) { SendMessage(TCM_SETIMAGELIST, 0, intptr_t(&l)); }

 private:
  intptr_t ask(uint32_t id, uintptr_t w = 0, intptr_t l = 0) const {
    return const_cast<CTabCtrl*>(this)->SendMessage(id, w, l);
  }
};

}  // namespace vr
