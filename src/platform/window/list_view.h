// List controls: rows with columns under a header, or texts with pictures side by side.
//
// LVN_ITEMCHANGED tells that an item is selected or not any more, has the focus, or its check box has
// changed. Only the user's doing is told.
#pragma once
#include "platform/window/controls.h"
#include "platform/window/header_control.h"
#include "platform/window/image_list.h"

namespace vr {

// The two low bits are one number and no flags: LVS_LIST is 3, and LVS_ICON is 0. Compare `style &
// LVS_TYPEMASK` with them instead of testing a bit.
inline constexpr uint32_t LVS_ICON = 0, LVS_REPORT = 1, LVS_SMALLICON = 2, LVS_LIST = 3, LVS_TYPEMASK = 3,
                          LVS_SINGLESEL = 4, LVS_SHOWSELALWAYS = 8, LVS_SORTASCENDING = 0x10,
                          LVS_EDITLABELS = 0x200, LVS_NOCOLUMNHEADER = 0x4000,
                          LVS_CHECKBOXES = 0x100;  // as LVS_EX_CHECKBOXES, for templates
inline constexpr uint32_t LVS_EX_CHECKBOXES = 4, LVS_EX_HEADERDRAGDROP = 0x10, LVS_EX_FULLROWSELECT = 0x20;
// TablePeer::answer() takes the ids from LVM_GETIMAGELIST to LVM_SETEXTENDEDLISTVIEWSTYLE for the
// list's own. A message outside this range also needs a wider check there.
inline constexpr uint32_t LVM_GETIMAGELIST = 0x1002, LVM_SETIMAGELIST = 0x1003, LVM_GETITEMCOUNT = 0x1004,
                          LVM_GETITEM = 0x1005, LVM_SETITEM = 0x1006, LVM_INSERTITEM = 0x1007,
                          LVM_DELETEITEM = 0x1008, LVM_DELETEALLITEMS = 0x1009, LVM_GETNEXTITEM = 0x100C,
                          LVM_GETITEMRECT = 0x100E, LVM_HITTEST = 0x1012, LVM_ENSUREVISIBLE = 0x1013,
                          LVM_EDITLABEL = 0x1017, LVM_GETEDITCONTROL = 0x1018, LVM_INSERTCOLUMN = 0x101B,
                          LVM_DELETECOLUMN = 0x101C, LVM_GETCOLUMNWIDTH = 0x101D, LVM_SETCOLUMNWIDTH = 0x101E,
                          LVM_GETHEADER = 0x101F, LVM_GETTOPINDEX = 0x1027, LVM_SETITEMSTATE = 0x102B,
                          LVM_GETSELECTEDCOUNT = 0x1032, LVM_SETEXTENDEDLISTVIEWSTYLE = 0x1036;
inline constexpr int32_t LVN_ITEMCHANGED = -101, LVN_BEGINLABELEDIT = -105, LVN_ENDLABELEDIT = -106,
                         LVN_COLUMNCLICK = -108;
inline constexpr uint32_t LVIF_TEXT = 1, LVIF_IMAGE = 2, LVIF_PARAM = 4, LVIF_STATE = 8;
// The state image is a number in bits 12 to 15. With check boxes 1 is the empty box and 2 the
// checked one, so 0x1000 and 0x2000.
inline constexpr uint32_t LVIS_FOCUSED = 1, LVIS_SELECTED = 2, LVIS_CUT = 4, LVIS_DROPHILITED = 8,
                          LVIS_STATEIMAGEMASK = 0xF000;
// LVNI_ALL sets no condition, so it cannot be tested as a bit.
inline constexpr uint32_t LVNI_ALL = 0, LVNI_FOCUSED = 1, LVNI_SELECTED = 2;
inline constexpr uint32_t LVSIL_NORMAL = 0, LVSIL_SMALL = 1, LVSIL_STATE = 2;
inline constexpr int LVSCW_AUTOSIZE = -1,
                     LVSCW_AUTOSIZE_USEHEADER = -2;  // as wide as the texts, as the title

// What an item is set from and read into. `mask` matters for LVM_INSERTITEM and LVM_SETITEM;
// LVM_GETITEM fills text, image, state and data without looking at it.
struct LVITEM {
  uint32_t mask = 0;  // Which members count.
  int item = 0, subItem = 0;
  // Bits of `state` outside stateMask are ignored, and the row keeps its own there.
  uint32_t state = 0, stateMask = 0;
  std::string text;
  int image = -1;
  uintptr_t data = 0;
};
struct NMLISTVIEW : NotifyHeader {
  int item = -1, subItem = 0;
  // The new state stands before the old one, which matters where the struct is filled by position.
  uint32_t newState = 0, oldState = 0;
  uintptr_t data = 0;
  Point at;  // Where the click was.
};
struct NMLVDISPINFO
    : NotifyHeader {  // LVN_BEGINLABELEDIT: non-zero refuses. LVN_ENDLABELEDIT: non-zero takes the text
  // Holds the present text when an edit begins and the new one when it ends. A handler that
  // accepts may change the text first, as it is stored from here.
  LVITEM item;
  bool cancelled = false;  // there is no new text
};

// Keeps no rows or settings of its own: its methods send LVM_ messages to the control and hand
// over structs by pointer.
class CListCtrl : public CWnd {
 public:
  std::string_view windowClass() const override { return "SysListView32"; }
  int InsertColumn(int at, std::string_view title, uint32_t format = HDF_LEFT, int width = 100);
  bool DeleteColumn(int column) { return SendMessage(LVM_DELETECOLUMN, uintptr_t(column)); }
  int GetColumnWidth(int column) const { return int(ask(LVM_GETCOLUMNWIDTH, uintptr_t(column))); }
  // `width` may also be one of the LVSCW_ values, which are worked out in the report layout.
  bool SetColumnWidth(int column, int width) {
    return SendMessage(LVM_SETCOLUMNWIDTH, uintptr_t(column), width);
  }
  CHeaderCtrl* GetHeaderCtrl() const {
    // Null if the window found is not a CHeaderCtrl.
    return dynamic_cast<CHeaderCtrl*>(windowFrom(HWND(ask(LVM_GETHEADER))));
  }

  int InsertItem(const LVITEM& i) {
    return int(SendMessage(LVM_INSERTITEM, 0, intptr_t(&i)));
  }  // answers its place
  int InsertItem(int at, std::string_view text, int image = -1);
  bool DeleteItem(int item) { return SendMessage(LVM_DELETEITEM, uintptr_t(item)); }
  bool DeleteAllItems() { return SendMessage(LVM_DELETEALLITEMS); }
  int GetItemCount() const { return int(ask(LVM_GETITEMCOUNT)); }
  // `i.item` and `i.subItem` say what to read; the text is that of subItem.
  bool GetItem(LVITEM& i) const { return ask(LVM_GETITEM, 0, intptr_t(&i)); }
  bool SetItem(const LVITEM& i) { return SendMessage(LVM_SETITEM, 0, intptr_t(&i)); }
  // A missing item gives an empty text, the same as an item without one.
  std::string GetItemText(int item, int column = 0) const { return get(item, column).text; }
  bool SetItemText(int item, int column, std::string_view t) {
    return SetItem({.mask = LVIF_TEXT, .item = item, .subItem = column, .text = std::string(t)});
  }
  // 0 may mean that there is no such item or that no data was set.
  uintptr_t GetItemData(int item) const { return get(item).data; }
  bool SetItemData(int item, uintptr_t data) {
    return SetItem({.mask = LVIF_PARAM, .item = item, .data = data});
  }
  uint32_t GetItemState(int item, uint32_t mask) const { return get(item).state & mask; }
  bool SetItemState(int item, uint32_t state, uint32_t mask);  // Item -1 stands for all.
  bool GetCheck(int item) const {
    // A missing item has state 0 and so counts as not checked.
    return GetItemState(item, LVIS_STATEIMAGEMASK) >> 12 == 2;
  }  // LVS_EX_CHECKBOXES
  bool SetCheck(int item, bool on = true) {
    // The mask confines the change to the check box, so selection and focus stay as they are. Item
    // -1 sets all boxes.
    return SetItemState(item, on ? 2 << 12 : 1 << 12, LVIS_STATEIMAGEMASK);
  }
  // The next item with all these LVNI_ flags; `after` is -1 for the first. Answers -1 when there is none.
  int GetNextItem(int after, uint32_t flags) const {
    // -1 travels as the largest unsigned number and is cast back by the receiver.
    return int(ask(LVM_GETNEXTITEM, uintptr_t(after), flags));
  }
  int GetSelectedCount() const { return int(ask(LVM_GETSELECTEDCOUNT)); }
  bool EnsureVisible(int item) { return SendMessage(LVM_ENSUREVISIBLE, uintptr_t(item)); }
  int HitTest(Point) const;  // -1: none
  bool GetItemRect(int item, Rect& r) const { return ask(LVM_GETITEMRECT, uintptr_t(item), intptr_t(&r)); }
  int GetTopIndex() const { return int(ask(LVM_GETTOPINDEX)); }
  CEdit* EditLabel(int item) { return edit(SendMessage(LVM_EDITLABEL, uintptr_t(item))); }
  CEdit* GetEditControl() const { return edit(ask(LVM_GETEDITCONTROL)); }  // null when nothing is edited

  void SetImageList(const CImageList& l, uint32_t kind) { SendMessage(LVM_SETIMAGELIST, kind, intptr_t(&l)); }
  CImageList GetImageList(uint32_t kind) const;
  // wParam 0 replaces the whole set, so styles that are left out of `s` are switched off.
  void SetExtendedStyle(uint32_t s) { SendMessage(LVM_SETEXTENDEDLISTVIEWSTYLE, 0, s); }

 private:
  // SendMessage() is not const. Use this only for messages that leave the list as it is, or const
  // methods would change it.
  intptr_t ask(uint32_t id, uintptr_t w = 0, intptr_t l = 0) const {
    return const_cast<CListCtrl*>(this)->SendMessage(id, w, l);
  }
  // The answer of GetItem() is not looked at: for a missing item the defaults remain, with empty
  // text, image -1, state 0 and data 0.
  LVITEM get(int item, int column = 0) const {
    LVITEM i{.item = item, .subItem = column};
    GetItem(i);
    return i;
  }
  static CEdit* edit(intptr_t window) { return dynamic_cast<CEdit*>(windowFrom(HWND(window))); }
};

}  // namespace vr
