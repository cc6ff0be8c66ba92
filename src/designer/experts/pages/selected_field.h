#pragma once
#include "designer/dragging/drag_drop_tree.h"

namespace vr {

// The field that is selected in a tree of fields. Null: a heading or a table is, or nothing.
inline RDFieldDefinition* SelectedFieldOf(const QMTreeCtrl& tree) {
  VFieldListItem* item = fieldItemOf(tree, tree.GetSelectedItem());
  return item && item->IsFieldItem() ? item->GetField() : nullptr;
}

}  // namespace vr
