/*
 * Gives each row its own heap copy of a group item and stores the address in the row's data, so
 * inserting and removing must change the row and items_ together.
 */
#include "designer/sorting/group_list.h"

#include <algorithm>

namespace vr {

void GroupListBox::InsertItem(int index, const GroupListItem& item) {
  items_.push_back(std::make_unique<GroupListItem>(item));
  const int row = InsertString(std::clamp(index, 0, GetCount()), item.name);
  SetItemData(row, uintptr_t(items_.back().get()));
}

void GroupListBox::RemoveItem(int index) {
  // The address must be read while the row still exists; afterwards it identifies the copy to
  // free.
  const GroupListItem* item = GetItem(index);
  DeleteString(index);
  std::erase_if(items_, [&](const auto& owned) { return owned.get() == item; });
}

const GroupListItem* GroupListBox::GetItem(int index) const {
  if (index < 0 || index >= GetCount()) return nullptr;
  return reinterpret_cast<const GroupListItem*>(GetItemData(index));
}

void GroupListBox::DeleteAllItemData() {
  for (int row = 0; row < GetCount(); ++row) SetItemData(row, 0);
  items_.clear();
}

intptr_t GroupListBox::OnMessage(const Msg& m) {
  const intptr_t answer = QMExtentListBox::OnMessage(m);
  // The base class has handled the message by now, so the items outlive its work on the rows.
  if (m.id == WM_DESTROY) items_.clear();
  return answer;
}

}  // namespace vr
