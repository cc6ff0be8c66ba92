// The columns of records that were read, while the report needs others. Once it needs no more than these, the
// records serve again. Data sources whose records are laid out alike share it.
#pragma once
#include <algorithm>
#include <string>
#include <vector>

#include "engine/analysis/items/association_item.h"
#include "engine/analysis/layout_numbers.h"
#include "report/saved/record_layout.h"

namespace vr {

struct RecordColumns {
  std::vector<std::string> tables;  // in alphabetical order
  // Tables to which the records of a report's file were joined, though no column in use is theirs. They go on
  // counting as used: otherwise a selection that does without them would make the file's records useless.
  std::vector<std::string> tablesOfFile;
  // The columns of cubes that the report showed, in the order of their names. A dimension may go on being
  // used by its generations alone.
  std::vector<std::string> ofCubes;
  bool hasFailed = false;  // A read in this layout, perhaps for a column that the report uses no more.

  // ---- Empty while the analysis has them itself
  ItemList<DSDatabaseFieldAssociationItem> databaseFields;
  ItemList<DSSQLExpressionAssociationItem> sqlExpressions;
  std::vector<std::pair<const RDFieldDefinition*, FieldPlace>> places;  // A field may have got another type.
  LayoutNumbers layout;
};

template <class Item>
bool AreAllUsed(const ItemList<Item>& columns) {
  return std::ranges::all_of(
      columns, [](const auto& item) { return item->GetTarget() && item->GetTarget()->IsUsed(); });
}

}  // namespace vr
