// The columns of records that were read, while the report needs others. Once it needs no more than these, the
// records serve again. Data sources whose records are laid out alike share it.
#pragma once
#include <string>
#include <vector>

#include "engine/analysis/items/association_item.h"
#include "engine/analysis/layout_numbers.h"
#include "report/saved/record_layout.h"

namespace vr {

struct RecordColumns {
  std::vector<std::string> tables;  // in alphabetical order
  // A file's records are all that its report has. Another selection chooses among them, also when it does
  // without a table to which they were joined.
  std::vector<std::string> tablesOfFile;

  // ---- Empty while the analysis has them itself
  ItemList<DSDatabaseFieldAssociationItem> databaseFields;
  ItemList<DSSQLExpressionAssociationItem> sqlExpressions;
  std::vector<std::pair<const RDFieldDefinition*, FieldPlace>> places;  // A field may have got another type.
  LayoutNumbers layout;
};

}  // namespace vr
