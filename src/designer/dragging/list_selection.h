// The selection of lists, whether they take one row or several.
#pragma once
#include "framework/dialogs/dialog_items.h"

namespace vr {

inline bool takesSeveral(const CListBox& list) {
  return list.GetStyle() & (LBS_MULTIPLESEL | LBS_EXTENDEDSEL);
}
inline std::vector<int> selectedRows(const CListBox& list) {
  if (takesSeveral(list)) return list.GetSelItems();
  const int row = list.GetCurSel();
  return row >= 0 ? std::vector{row} : std::vector<int>();
}
inline void clearSelection(CListBox& list) {
  if (ListBoxSelectAllItems(list, false) == LB_ERR) list.SetCurSel(-1);
}
inline void addToSelection(CListBox& list, int row) {
  if (takesSeveral(list))
    list.SetSel(row);
  else
    list.SetCurSel(row);
}

}  // namespace vr
