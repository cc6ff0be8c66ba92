// Trees. Items are known by handles, which are never used again.
//
// A program that selects an item (TVM_SELECTITEM) is told like a user who does: TVN_SELCHANGING, which may
// refuse it, and TVN_SELCHANGED. Opening an item (TVM_EXPAND) tells TVN_ITEMEXPANDING, where children can be
// put in, and TVN_ITEMEXPANDED: always when the user does it, by the program only the first time.
//
// One item is the caret: the selected one, for most programs. Others may have TVIS_SELECTED besides.
//
// A click tells NM_CLICK before the caret moves, and a non-zero answer leaves it where it is. The right
// button tells NM_RCLICK; WM_CONTEXTMENU comes from the keyboard only, so that nobody opens two menus.
#pragma once
#include "platform/window/controls.h"
#include "platform/window/image_list.h"

namespace vr {

using HTREEITEM = uint32_t;
inline constexpr HTREEITEM TVI_ROOT = 0xFFFF0000, TVI_FIRST = 0xFFFF0001, TVI_LAST = 0xFFFF0002,
                           TVI_SORT = 0xFFFF0003;

inline constexpr uint32_t TVS_HASBUTTONS = 1, TVS_HASLINES = 2, TVS_LINESATROOT = 4, TVS_EDITLABELS = 8,
                          TVS_DISABLEDRAGDROP = 0x10, TVS_SHOWSELALWAYS = 0x20, TVS_CHECKBOXES = 0x100;
inline constexpr uint32_t TVM_INSERTITEM = 0x1100, TVM_DELETEITEM = 0x1101, TVM_EXPAND = 0x1102,
                          TVM_GETITEMRECT = 0x1104, TVM_GETCOUNT = 0x1105, TVM_GETINDENT = 0x1106,
                          TVM_SETINDENT = 0x1107, TVM_GETIMAGELIST = 0x1108, TVM_SETIMAGELIST = 0x1109,
                          TVM_GETNEXTITEM = 0x110A, TVM_SELECTITEM = 0x110B, TVM_GETITEM = 0x110C,
                          TVM_SETITEM = 0x110D, TVM_EDITLABEL = 0x110E, TVM_GETEDITCONTROL = 0x110F,
                          TVM_GETVISIBLECOUNT = 0x1110, TVM_HITTEST = 0x1111, TVM_SORTCHILDREN = 0x1113,
                          TVM_ENSUREVISIBLE = 0x1114, TVM_SETITEMHEIGHT = 0x111B, TVM_GETITEMHEIGHT = 0x111C,
                          TVM_GETCHANGECOUNT = 0x11F0;
inline constexpr int32_t TVN_SELCHANGING = -401, TVN_SELCHANGED = -402, TVN_ITEMEXPANDING = -405,
                         TVN_ITEMEXPANDED = -406, TVN_BEGINDRAG = -407, TVN_BEGINRDRAG = -408,
                         TVN_BEGINLABELEDIT = -410, TVN_ENDLABELEDIT = -411, TVN_KEYDOWN = -412;
inline constexpr uint32_t TVIF_TEXT = 1, TVIF_IMAGE = 2, TVIF_PARAM = 4, TVIF_STATE = 8, TVIF_HANDLE = 0x10,
                          TVIF_SELECTEDIMAGE = 0x20, TVIF_CHILDREN = 0x40;
inline constexpr uint32_t TVIS_SELECTED = 2, TVIS_CUT = 4, TVIS_DROPHILITED = 8, TVIS_BOLD = 0x10,
                          TVIS_EXPANDED = 0x20, TVIS_EXPANDEDONCE = 0x40, TVIS_STATEIMAGEMASK = 0xF000;
inline constexpr uint32_t TVE_COLLAPSE = 1, TVE_EXPAND = 2, TVE_TOGGLE = 3;
inline constexpr uint32_t TVC_UNKNOWN = 0, TVC_BYMOUSE = 1, TVC_BYKEYBOARD = 2;
// The next visible item stands below, in an open branch; it need not be scrolled into sight.
inline constexpr uint32_t TVGN_ROOT = 0, TVGN_NEXT = 1, TVGN_PREVIOUS = 2, TVGN_PARENT = 3, TVGN_CHILD = 4,
                          TVGN_FIRSTVISIBLE = 5, TVGN_NEXTVISIBLE = 6, TVGN_PREVIOUSVISIBLE = 7,
                          TVGN_DROPHILITE = 8, TVGN_CARET = 9;
inline constexpr uint32_t TVHT_NOWHERE = 1, TVHT_ONITEMICON = 2, TVHT_ONITEMLABEL = 4, TVHT_ONITEMINDENT = 8,
                          TVHT_ONITEMBUTTON = 0x10, TVHT_ONITEMRIGHT = 0x20, TVHT_ONITEMSTATEICON = 0x40,
                          TVHT_ONITEM = 0x46;
inline constexpr uint32_t TVSIL_NORMAL = 0, TVSIL_STATE = 2;

struct TVITEM {
  uint32_t mask = 0;  // what counts, or is asked for: TVIF_
  HTREEITEM item = 0;
  uint32_t state = 0, stateMask = 0;
  std::string text;
  int image = -1, selectedImage = -1;
  int children = 0;  // 1: can be opened, also while it has none; they may be put in at TVN_ITEMEXPANDING
  uintptr_t data = 0;
};
struct TVINSERTSTRUCT {
  HTREEITEM parent = TVI_ROOT, after = TVI_LAST;
  TVITEM item;
};
struct TVHITTESTINFO {
  Point at;
  uint32_t flags = 0;
  HTREEITEM item = 0;
};
struct NMTREEVIEW : NotifyHeader {  // Clicks send it too: then newItem is the one that was hit.
  uint32_t action = 0;              // TVE_ or TVC_
  TVITEM oldItem, newItem;
  Point at;  // Where the mouse is.
};
struct NMTVDISPINFO
    : NotifyHeader {  // TVN_BEGINLABELEDIT: non-zero refuses. TVN_ENDLABELEDIT: non-zero takes the text
  TVITEM item;
  bool cancelled = false;  // there is no new text
};
struct NMTVKEYDOWN : NotifyHeader {
  uint16_t key = 0;
};

class CTreeCtrl : public CWnd {
 public:
  std::string_view windowClass() const override { return "SysTreeView32"; }
  HTREEITEM InsertItem(const TVINSERTSTRUCT& i) {
    return HTREEITEM(SendMessage(TVM_INSERTITEM, 0, intptr_t(&i)));
  }
  HTREEITEM InsertItem(std::string_view text, HTREEITEM parent = TVI_ROOT, HTREEITEM after = TVI_LAST);
  HTREEITEM InsertItem(std::string_view text, int image, int selectedImage, HTREEITEM parent = TVI_ROOT,
                       HTREEITEM after = TVI_LAST);
  bool DeleteItem(HTREEITEM i) { return SendMessage(TVM_DELETEITEM, 0, i); }
  bool DeleteAllItems() { return DeleteItem(TVI_ROOT); }
  int GetCount() const { return int(ask(TVM_GETCOUNT)); }
  // The count is another one whenever items have come, gone or moved, or a branch was opened or closed.
  uint32_t GetChangeCount() const { return uint32_t(ask(TVM_GETCHANGECOUNT)); }
  bool GetItem(TVITEM& i) const { return ask(TVM_GETITEM, 0, intptr_t(&i)); }
  bool SetItem(const TVITEM& i) { return SendMessage(TVM_SETITEM, 0, intptr_t(&i)); }
  std::string GetItemText(HTREEITEM i) const { return item(i, TVIF_TEXT).text; }
  bool SetItemText(HTREEITEM i, std::string_view t) {
    return SetItem({.mask = TVIF_TEXT, .item = i, .text = std::string(t)});
  }
  uintptr_t GetItemData(HTREEITEM i) const { return item(i, TVIF_PARAM).data; }
  bool SetItemData(HTREEITEM i, uintptr_t d) { return SetItem({.mask = TVIF_PARAM, .item = i, .data = d}); }
  uint32_t GetItemState(HTREEITEM i, uint32_t mask) const { return item(i, TVIF_STATE).state & mask; }
  bool SetItemState(HTREEITEM i, uint32_t state, uint32_t mask) {
    return SetItem({.mask = TVIF_STATE, .item = i, .state = state, .stateMask = mask});
  }
  bool GetCheck(HTREEITEM i) const {
    return GetItemState(i, TVIS_STATEIMAGEMASK) >> 12 == 2;
  }  // TVS_CHECKBOXES
  bool SetCheck(HTREEITEM i, bool on = true) {
    return SetItemState(i, on ? 2 << 12 : 1 << 12, TVIS_STATEIMAGEMASK);
  }

  HTREEITEM GetNextItem(HTREEITEM i, uint32_t code) const { return HTREEITEM(ask(TVM_GETNEXTITEM, code, i)); }
  HTREEITEM GetRootItem() const { return GetNextItem(0, TVGN_ROOT); }  // the first
  HTREEITEM GetSelectedItem() const { return GetNextItem(0, TVGN_CARET); }
  HTREEITEM GetFirstVisibleItem() const { return GetNextItem(0, TVGN_FIRSTVISIBLE); }
  HTREEITEM GetChildItem(HTREEITEM i) const { return GetNextItem(i, TVGN_CHILD); }
  HTREEITEM GetParentItem(HTREEITEM i) const { return GetNextItem(i, TVGN_PARENT); }
  HTREEITEM GetNextSiblingItem(HTREEITEM i) const { return GetNextItem(i, TVGN_NEXT); }
  HTREEITEM GetPrevSiblingItem(HTREEITEM i) const { return GetNextItem(i, TVGN_PREVIOUS); }
  HTREEITEM GetNextVisibleItem(HTREEITEM i) const { return GetNextItem(i, TVGN_NEXTVISIBLE); }
  HTREEITEM GetPrevVisibleItem(HTREEITEM i) const { return GetNextItem(i, TVGN_PREVIOUSVISIBLE); }
  bool ItemHasChildren(HTREEITEM i) const { return item(i, TVIF_CHILDREN).children; }

  bool Select(HTREEITEM i, uint32_t code) { return SendMessage(TVM_SELECTITEM, code, i); }
  bool SelectItem(HTREEITEM i) { return Select(i, TVGN_CARET); }  // 0: none
  bool SelectDropTarget(HTREEITEM i) { return Select(i, TVGN_DROPHILITE); }
  bool Expand(HTREEITEM i, uint32_t action) { return SendMessage(TVM_EXPAND, action, i); }
  bool EnsureVisible(HTREEITEM i) { return SendMessage(TVM_ENSUREVISIBLE, 0, i); }
  bool SortChildren(HTREEITEM i) { return SendMessage(TVM_SORTCHILDREN, 0, i); }  // not what is below them
  HTREEITEM HitTest(Point, uint32_t* flags = nullptr) const;
  bool GetItemRect(HTREEITEM, Rect&, bool textOnly) const;  // Answers false if the item is not visible.
  CEdit* EditLabel(HTREEITEM i) { return edit(SendMessage(TVM_EDITLABEL, 0, i)); }
  CEdit* GetEditControl() const { return edit(ask(TVM_GETEDITCONTROL)); }  // null when nothing is edited

  void SetImageList(const CImageList& l, uint32_t kind) { SendMessage(TVM_SETIMAGELIST, kind, intptr_t(&l)); }
  CImageList GetImageList(uint32_t kind) const;
  int GetItemHeight() const { return int(ask(TVM_GETITEMHEIGHT)); }
  int SetItemHeight(int pixels) {
    return int(SendMessage(TVM_SETITEMHEIGHT, uintptr_t(pixels)));
  }  // -1: the font's
  int GetIndent() const { return int(ask(TVM_GETINDENT)); }
  void SetIndent(int pixels) { SendMessage(TVM_SETINDENT, uintptr_t(pixels)); }

 private:
  intptr_t ask(uint32_t id, uintptr_t w = 0, intptr_t l = 0) const {
    return const_cast<CTreeCtrl*>(this)->SendMessage(id, w, l);
  }
  TVITEM item(HTREEITEM i, uint32_t mask) const {
    TVITEM t{.mask = mask, .item = i};
    GetItem(t);
    return t;
  }
  static CEdit* edit(intptr_t window) { return dynamic_cast<CEdit*>(windowFrom(HWND(window))); }
};

}  // namespace vr
