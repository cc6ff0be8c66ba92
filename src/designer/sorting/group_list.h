// The list of a report's groups, in which a dialog moves rows about.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "framework/controls/list_boxes.h"

namespace vr {

struct GroupListItem {
  std::string name;
  int32_t value = 0;  // by which the dialog finds the group again
};

// A list of groups, which owns a copy of each item that it shows.
class GroupListBox : public QMExtentListBox {
 public:
  void AddItem(const GroupListItem& item) { InsertItem(GetCount(), item); }
  void AddItem(std::string name, int32_t value) { AddItem({std::move(name), value}); }
  void InsertItem(int index,
                  const GroupListItem&);  // first for a negative index, last for one that is too high
  void RemoveItem(int index);
  const GroupListItem* GetItem(int index) const;  // null: there is no such row, or it has none
  void DeleteAllItemData();                       // The rows stay. Nothing here calls it.

 protected:
  intptr_t OnMessage(const Msg&) override;

 private:
  std::vector<std::unique_ptr<GroupListItem>> items_;  // A row's data is the address of its item.
};

}  // namespace vr
