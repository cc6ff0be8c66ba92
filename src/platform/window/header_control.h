// The titles of columns, by themselves or as the head of a list control.
#pragma once
#include <string>

#include "platform/window/window.h"

namespace vr {

inline constexpr uint32_t HDM_GETITEMCOUNT = 0x1200, HDM_INSERTITEM = 0x1201, HDM_DELETEITEM = 0x1202,
                          HDM_GETITEM = 0x1203, HDM_SETITEM = 0x1204, HDM_GETITEMRECT = 0x1207;
inline constexpr int32_t HDN_ITEMCHANGED = -301,
                         HDN_ITEMCLICK = -302;  // HDN_ITEMCHANGED: the user gave the column another width
// Bits for the mask: HDI_WIDTH | HDI_TEXT is 3, which sets width and title and leaves the format
// alone.
inline constexpr uint32_t HDI_WIDTH = 1, HDI_TEXT = 2, HDI_FORMAT = 4;
inline constexpr uint32_t HDF_LEFT = 0, HDF_RIGHT = 1, HDF_CENTER = 2;

// Inserting and setting use the members that the mask names; HDM_GETITEM fills in width, text and
// format whatever the mask says.
struct HDITEM {
  uint32_t mask = 0;  // Which members count.
  // The 100 counts only with HDI_WIDTH in the mask; without it a new column keeps the width that
  // the toolkit gives it.
  int width = 100;
  std::string text;
  uint32_t format = HDF_LEFT;
};
struct NMHEADER : NotifyHeader {
  int item = -1;
};

class CHeaderCtrl : public CWnd {
 public:
  std::string_view windowClass() const override { return "SysHeader32"; }
  int GetItemCount() const { return int(ask(HDM_GETITEMCOUNT)); }
  // Answers where the column went, which is not the place asked for when that lies beyond the
  // ends.
  int InsertItem(int at, const HDITEM& i) {
    return int(SendMessage(HDM_INSERTITEM, uintptr_t(at), intptr_t(&i)));
  }
  bool DeleteItem(int item) { return SendMessage(HDM_DELETEITEM, uintptr_t(item)); }
  bool GetItem(int item, HDITEM& i) const { return ask(HDM_GETITEM, uintptr_t(item), intptr_t(&i)); }
  bool SetItem(int item, const HDITEM& i) { return SendMessage(HDM_SETITEM, uintptr_t(item), intptr_t(&i)); }
  bool GetItemRect(int item, Rect& r) const { return ask(HDM_GETITEMRECT, uintptr_t(item), intptr_t(&r)); }

 private:
  // SendMessage is not const, but the requests that pass here just read the header.
  intptr_t ask(uint32_t id, uintptr_t w = 0, intptr_t l = 0) const {
    return const_cast<CHeaderCtrl*>(this)->SendMessage(id, w, l);
  }
};

}  // namespace vr
