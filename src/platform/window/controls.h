// The plain controls: static texts and pictures, edits, buttons, lists and combo boxes. The classes only send
// messages, so that a program's subclass sees whatever is done to its control.
//
// Texts in messages are UTF-8: `const char*` when they go to a control, `std::string*` when one comes back
// (the answer is its length in bytes). Positions within texts count characters. Edits of several lines have
// "\r\n" between them. Lists always hold texts, also when a program draws them; what else it knows of a row
// is its data.
//
// A program's changes are no notifications, but for an edit's text: EN_CHANGE comes whoever changed it.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "platform/window/style.h"
#include "platform/window/window.h"

namespace vr {

class Bitmap;
class CDC;

inline constexpr uint32_t EM_GETSEL = 0x00B0, EM_SETSEL = 0x00B1, EM_SCROLLCARET = 0x00B7,
                          EM_GETMODIFY = 0x00B8, EM_SETMODIFY = 0x00B9, EM_GETLINECOUNT = 0x00BA,
                          EM_LINEINDEX = 0x00BB, EM_REPLACESEL = 0x00C2, EM_LIMITTEXT = 0x00C5,
                          EM_UNDO = 0x00C7, EM_LINEFROMCHAR = 0x00C9, EM_SETPASSWORDCHAR = 0x00CC,
                          EM_SETREADONLY = 0x00CF, EM_GETPASSWORDCHAR = 0x00D2, EM_GETLIMITTEXT = 0x00D5,
                          BM_GETCHECK = 0x00F0, BM_SETCHECK = 0x00F1, BM_GETSTATE = 0x00F2,
                          BM_SETSTATE = 0x00F3, BM_CLICK = 0x00F5, BM_SETIMAGE = 0x00F7,
                          STM_SETIMAGE = 0x0172, CB_GETEDITSEL = 0x0140, CB_LIMITTEXT = 0x0141,
                          CB_SETEDITSEL = 0x0142, CB_ADDSTRING = 0x0143, CB_DELETESTRING = 0x0144,
                          CB_DIR = 0x0145, CB_GETCOUNT = 0x0146, CB_GETCURSEL = 0x0147, CB_GETLBTEXT = 0x0148,
                          CB_INSERTSTRING = 0x014A, CB_RESETCONTENT = 0x014B, CB_FINDSTRING = 0x014C,
                          CB_SELECTSTRING = 0x014D, CB_SETCURSEL = 0x014E, CB_SHOWDROPDOWN = 0x014F,
                          CB_GETITEMDATA = 0x0150, CB_SETITEMDATA = 0x0151, CB_SETITEMHEIGHT = 0x0153,
                          CB_GETITEMHEIGHT = 0x0154, CB_GETDROPPEDSTATE = 0x0157, CB_FINDSTRINGEXACT = 0x0158,
                          CB_GETTOPINDEX = 0x015B, CB_SETTOPINDEX = 0x015C, CB_GETHORIZONTALEXTENT = 0x015D,
                          CB_SETHORIZONTALEXTENT = 0x015E, CB_GETDROPPEDWIDTH = 0x015F,
                          CB_SETDROPPEDWIDTH = 0x0160, LB_ADDSTRING = 0x0180, LB_INSERTSTRING = 0x0181,
                          LB_DELETESTRING = 0x0182, LB_SELITEMRANGEEX = 0x0183, LB_RESETCONTENT = 0x0184,
                          LB_SETSEL = 0x0185, LB_SETCURSEL = 0x0186, LB_GETSEL = 0x0187,
                          LB_GETCURSEL = 0x0188, LB_GETTEXT = 0x0189, LB_GETTEXTLEN = 0x018A,
                          LB_GETCOUNT = 0x018B, LB_SELECTSTRING = 0x018C, LB_DIR = 0x018D,
                          LB_GETTOPINDEX = 0x018E, LB_FINDSTRING = 0x018F, LB_GETSELCOUNT = 0x0190,
                          LB_GETSELITEMS = 0x0191, LB_SETTABSTOPS = 0x0192, LB_GETHORIZONTALEXTENT = 0x0193,
                          LB_SETHORIZONTALEXTENT = 0x0194, LB_SETCOLUMNWIDTH = 0x0195,
                          LB_SETTOPINDEX = 0x0197, LB_GETITEMRECT = 0x0198, LB_GETITEMDATA = 0x0199,
                          LB_SETITEMDATA = 0x019A, LB_SETANCHORINDEX = 0x019C, LB_GETANCHORINDEX = 0x019D,
                          LB_SETCARETINDEX = 0x019E, LB_GETCARETINDEX = 0x019F, LB_SETITEMHEIGHT = 0x01A0,
                          LB_GETITEMHEIGHT = 0x01A1, LB_FINDSTRINGEXACT = 0x01A2, LB_ITEMFROMPOINT = 0x01A9;
inline constexpr int LB_ERR = -1, CB_ERR = -1;
inline constexpr int BST_UNCHECKED = 0, BST_CHECKED = 1, BST_INDETERMINATE = 2, BST_PUSHED = 4, BST_FOCUS = 8;

// ---- controls that a program draws: their own class (DrawItem), or else their parent
inline constexpr uint32_t ODT_MENU = 1, ODT_LISTBOX = 2, ODT_COMBOBOX = 3, ODT_BUTTON = 4, ODT_STATIC = 5;
inline constexpr uint32_t ODA_DRAWENTIRE = 1, ODA_SELECT = 2, ODA_FOCUS = 4;
inline constexpr uint32_t ODS_SELECTED = 1, ODS_GRAYED = 2, ODS_DISABLED = 4, ODS_CHECKED = 8,
                          ODS_FOCUS = 0x10, ODS_DEFAULT = 0x20, ODS_COMBOBOXEDIT = 0x1000;
struct DRAWITEMSTRUCT {            // WM_DRAWITEM's lParam
  uint32_t type = 0, control = 0;  // ODT_, and the control's id
  int32_t item = -1;
  uint32_t action = 0, state = 0;  // ODA_ and ODS_
  HWND window = 0;
  CDC* dc = nullptr;
  Rect box;
  uintptr_t data = 0;
};
struct MEASUREITEMSTRUCT {  // WM_MEASUREITEM: width and height are asked for
  uint32_t type = 0, control = 0;
  int32_t item = -1;
  int32_t width = 0, height = 0;
  uintptr_t data = 0;
};
struct DELETEITEMSTRUCT {  // WM_DELETEITEM, when an item with data goes
  uint32_t type = 0, control = 0;
  int32_t item = -1;
  HWND window = 0;
  uintptr_t data = 0;
};
// WM_CTLCOLOR's lParam: before it is drawn a control asks its parent for its colours.
inline constexpr uint32_t CTLCOLOR_EDIT = 1, CTLCOLOR_LISTBOX = 2, CTLCOLOR_BTN = 3, CTLCOLOR_DLG = 4,
                          CTLCOLOR_SCROLLBAR = 5, CTLCOLOR_STATIC = 6;
struct ControlColors {
  HWND window = 0;
  uint32_t kind = 0;
  Color text{}, background{};  // those it has; a handler changes them
};

class CStatic : public CWnd {
 public:
  std::string_view windowClass() const override { return "STATIC"; }
  void SetBitmap(const Bitmap* b) { SendMessage(STM_SETIMAGE, 0, intptr_t(b)); }  // it keeps a copy
};

class CButton : public CWnd {
 public:
  std::string_view windowClass() const override { return "BUTTON"; }
  int GetCheck() { return int(SendMessage(BM_GETCHECK)); }
  void SetCheck(int state) { SendMessage(BM_SETCHECK, uintptr_t(state)); }
  int GetState() { return int(SendMessage(BM_GETSTATE)); }
  void SetState(bool pushed) { SendMessage(BM_SETSTATE, pushed); }
  void SetBitmap(const Bitmap* b) { SendMessage(BM_SETIMAGE, 0, intptr_t(b)); }
  virtual bool DrawItem(DRAWITEMSTRUCT&) { return false; }  // BS_OWNERDRAW

 protected:
  bool OnChildNotify(const Msg&, intptr_t&) override;
};

class CEdit : public CWnd {
 public:
  std::string_view windowClass() const override { return "EDIT"; }
  void GetSel(int& start, int& end);
  void SetSel(int start, int end, bool noScroll = false);  // from 0 to -1: everything; from -1: nothing
  // The user can undo it, whatever `canUndo` says.
  void ReplaceSel(std::string_view text, bool canUndo = false);
  void LimitText(int characters = 0) { SendMessage(EM_LIMITTEXT, uintptr_t(characters)); }  // 0: no limit
  bool GetModify() { return SendMessage(EM_GETMODIFY) != 0; }
  void SetModify(bool on = true) { SendMessage(EM_SETMODIFY, on); }
  void SetReadOnly(bool on = true) { SendMessage(EM_SETREADONLY, on); }
  int GetLineCount() { return int(SendMessage(EM_GETLINECOUNT)); }
  // Where a line begins, and the line of a position; -1: those of the caret.
  int LineIndex(int line = -1) { return int(SendMessage(EM_LINEINDEX, uintptr_t(line))); }
  int LineFromChar(int position = -1) { return int(SendMessage(EM_LINEFROMCHAR, uintptr_t(position))); }
  void Cut() { SendMessage(WM_CUT); }
  void Copy() { SendMessage(WM_COPY); }
  void Paste() { SendMessage(WM_PASTE); }
  void Clear() { SendMessage(WM_CLEAR); }
  void Undo() { SendMessage(EM_UNDO); }
};

class CListBox : public CWnd {
 public:
  std::string_view windowClass() const override { return "LISTBOX"; }
  int AddString(std::string_view);
  int InsertString(int index, std::string_view);  // -1: at the end
  int DeleteString(int index) { return int(SendMessage(LB_DELETESTRING, uintptr_t(index))); }
  void ResetContent() { SendMessage(LB_RESETCONTENT); }
  int GetCount() const { return ask(LB_GETCOUNT); }
  int GetCurSel() const { return ask(LB_GETCURSEL); }
  int SetCurSel(int index) { return int(SendMessage(LB_SETCURSEL, uintptr_t(index))); }
  bool GetSel(int index) const { return ask(LB_GETSEL, uintptr_t(index)) > 0; }
  int SetSel(int index, bool on = true) { return int(SendMessage(LB_SETSEL, on, index)); }  // -1: all
  int GetSelCount() const { return ask(LB_GETSELCOUNT); }
  std::vector<int> GetSelItems() const;
  std::string GetText(int index) const;
  int GetTextLen(int index) const { return ask(LB_GETTEXTLEN, uintptr_t(index)); }
  uintptr_t GetItemData(int index) const;
  int SetItemData(int index, uintptr_t data) {
    return int(SendMessage(LB_SETITEMDATA, uintptr_t(index), intptr_t(data)));
  }
  int FindString(int after, std::string_view start) const;  // without case; from the top again after the last
  int FindStringExact(int after, std::string_view) const;
  int SelectString(int after, std::string_view start);
  int GetTopIndex() const { return ask(LB_GETTOPINDEX); }
  int SetTopIndex(int index) { return int(SendMessage(LB_SETTOPINDEX, uintptr_t(index))); }
  int GetCaretIndex() const { return ask(LB_GETCARETINDEX); }
  int SetCaretIndex(int index) { return int(SendMessage(LB_SETCARETINDEX, uintptr_t(index))); }
  int GetItemHeight(int index = 0) const { return ask(LB_GETITEMHEIGHT, uintptr_t(index)); }
  // The height is that of all rows, whatever the index.
  int SetItemHeight(int index, int height) {
    return int(SendMessage(LB_SETITEMHEIGHT, uintptr_t(index), height));
  }
  Rect GetItemRect(int index) const;
  int ItemFromPoint(Point, bool& outside) const;
  void SetTabStops(const std::vector<int>& dialogUnits);
  void SetHorizontalExtent(int pixels) { SendMessage(LB_SETHORIZONTALEXTENT, uintptr_t(pixels)); }
  void SetColumnWidth(int pixels) { SendMessage(LB_SETCOLUMNWIDTH, uintptr_t(pixels)); }
  virtual bool DrawItem(DRAWITEMSTRUCT&) { return false; }
  virtual bool MeasureItem(MEASUREITEMSTRUCT&) { return false; }
  virtual bool DeleteItem(DELETEITEMSTRUCT&) { return false; }

 protected:
  int ask(uint32_t id, uintptr_t w = 0, intptr_t l = 0) const {
    return int(const_cast<CListBox*>(this)->SendMessage(id, w, l));
  }
  bool OnChildNotify(const Msg&, intptr_t&) override;
};

class CComboBox : public CWnd {
 public:
  std::string_view windowClass() const override { return "COMBOBOX"; }
  int AddString(std::string_view);
  int InsertString(int index, std::string_view);
  int DeleteString(int index) { return int(SendMessage(CB_DELETESTRING, uintptr_t(index))); }
  void ResetContent() { SendMessage(CB_RESETCONTENT); }
  int GetCount() const { return ask(CB_GETCOUNT); }
  int GetCurSel() const { return ask(CB_GETCURSEL); }
  int SetCurSel(int index) { return int(SendMessage(CB_SETCURSEL, uintptr_t(index))); }
  std::string GetLBText(int index) const;
  uintptr_t GetItemData(int index) const;
  int SetItemData(int index, uintptr_t data) {
    return int(SendMessage(CB_SETITEMDATA, uintptr_t(index), intptr_t(data)));
  }
  int FindString(int after, std::string_view start) const;
  int FindStringExact(int after, std::string_view) const;
  int SelectString(int after, std::string_view start);
  void GetEditSel(int& start, int& end) const;
  bool SetEditSel(int start, int end);
  void LimitText(int characters = 0) { SendMessage(CB_LIMITTEXT, uintptr_t(characters)); }
  void ShowDropDown(bool open = true) { SendMessage(CB_SHOWDROPDOWN, open); }
  bool GetDroppedState() const { return ask(CB_GETDROPPEDSTATE) != 0; }
  void SetDroppedWidth(int pixels) { SendMessage(CB_SETDROPPEDWIDTH, uintptr_t(pixels)); }
  int GetItemHeight(int index = 0) const { return ask(CB_GETITEMHEIGHT, uintptr_t(index)); }
  // The height is that of all rows, whatever the index. -1 means the field, which keeps its own.
  int SetItemHeight(int index, int height) {
    return int(SendMessage(CB_SETITEMHEIGHT, uintptr_t(index), height));
  }
  void SetHorizontalExtent(int pixels) { SendMessage(CB_SETHORIZONTALEXTENT, uintptr_t(pixels)); }
  CEdit* edit() const;  // the field within; null in a drop-down list
  CListBox* dropDownList() const;
  virtual void OnDropDown() {
  }  // The list is about to be shown, for the user or the program; after CBN_DROPDOWN.
  virtual bool DrawItem(DRAWITEMSTRUCT&) { return false; }
  virtual bool MeasureItem(MEASUREITEMSTRUCT&) { return false; }
  virtual bool DeleteItem(DELETEITEMSTRUCT&) { return false; }

 protected:
  int ask(uint32_t id, uintptr_t w = 0, intptr_t l = 0) const {
    return int(const_cast<CComboBox*>(this)->SendMessage(id, w, l));
  }
  bool OnChildNotify(const Msg&, intptr_t&) override;
};

}  // namespace vr
