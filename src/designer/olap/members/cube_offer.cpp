/*
 * Gathers what a report can use of its first cube and shows it in a tree. Open splits the cube's
 * fields into dimensions and values and then opens the member source. Show empties the tree and
 * fills it either with members, through the tree filler, or with rows for parameters and formulas,
 * whose items are kept in listed_. Answers about the time dimension and the latest period are
 * asked for once and remembered.
 */
#include "designer/olap/members/cube_offer.h"

#include "database/definition/database_definition.h"
#include "designer/experts/crosstab/cross_tab_entries.h"
#include "report/fields/field_manager.h"
#include "report/fields/pick_lists.h"

namespace vr {

std::vector<OlapColumnReference> CollectOlapFields(RDFieldManager& fields) {
  std::vector<OlapColumnReference> found;
  const DBDatabaseDefinition& database = *fields.GetDatabaseDefinition();
  std::vector<DBColumnInfo> columns;
  for (uint16_t table = 0; table < database.GetTableCount(); ++table) {
    // A nonzero result is an error: a table whose columns cannot be read is passed over, and the
    // others are still collected.
    if (database.GetTableFields(table, columns)) continue;
    for (const DBColumnInfo& column : columns) {
      RDDatabaseFieldDefinition* field = nullptr;
      if (column.olap == DBColumnInfo::Plain ||
          fields.GetDatabaseField(column.name, column.tableAlias, field))
        continue;
      if (auto* ofCube = dynamic_cast<RDOLAPDatabaseFieldDefinition*>(field))
        found.emplace_back(nullptr, ofCube, CountedAs::Hold);
    }
  }
  return found;
}

// Only the table of the first field counts. With Region and Amount of Sales and City of Budget,
// where Amount is the measure, Region becomes a dimension, Amount the values, and City is left
// out.
ErrorCode CubeOffer::Open() {
  dimensions_.clear();
  std::vector<OlapColumnReference> columns = CollectOlapFields(fields_);
  const std::string table = columns.empty() ? "" : columns.front()->GetTableAlias();
  for (OlapColumnReference& column : columns) {
    if (column->GetTableAlias() != table || dynamic_cast<const RDOLAPCrossTabFieldDefinition*>(column.get()))
      continue;
    if (isCubeMeasure(*column))
      values_.Set(column.get());
    else
      dimensions_.push_back(std::move(column));
  }
  if (dimensions_.empty()) return QMSetError(error::notSupported);
  // One dimension is enough, because all that were kept share a table and the cube is looked up by
  // its alias.
  return cube_.Open(*dimensions_.front());
}

// A cube has one at most. A server that cannot tell has none.
RDOLAPDatabaseFieldDefinition* CubeOffer::GetTimeDimension() {
  // An empty optional means not asked yet, while a stored null means asked and not found. Storing
  // null before the loop keeps the server from being asked again after a fruitless search.
  if (timeDimension_) return *timeDimension_;
  timeDimension_ = nullptr;
  for (const OlapColumnReference& dimension : dimensions_) {
    bool isTime = false;
    if (!cube_.IsTimeDimension(*dimension, isTime) && isTime) return *(timeDimension_ = dimension.get());
  }
  return nullptr;
}

bool CubeOffer::HasLatest() {
  if (!hasLatest_) hasLatest_ = fields_.ImportOlapServerVariables(/*cube=*/nullptr);
  return *hasLatest_;
}

// ---- The tree

void CubeOffer::Clear(QMTreeCtrl& tree) {
  // Rows made by listFields point to items owned by listed_, so the tree is cleared before the
  // items are deleted.
  members_.Clear(tree);
  listed_.DeleteAll();
}

ErrorCode CubeOffer::Show(QMTreeCtrl& tree, View view, const std::string& aliasTable) {
  Clear(tree);
  if (!cube_) return 0;
  // Relies on the order of View: everything below Variables is a member view and also indexes
  // kMemberViews.
  if (view >= Variables) return listFields(tree, view);
  std::vector<RDOLAPDatabaseFieldDefinition*> dimensions;
  // May pass on a null dimension. VFieldMemberPage::chooseView refuses this view when there is
  // none.
  if (view == TimeSeries)
    dimensions.push_back(GetTimeDimension());
  else
    for (const OlapColumnReference& dimension : dimensions_) dimensions.push_back(dimension.get());
  return members_.ShowView(tree, kMemberViews[view].view, dimensions, dimensions_.front()->GetTableAlias(),
                           aliasTable);
}

// Of the parameters, only those that stand for variables of the server are listed: their names have a '&'.
ErrorCode CubeOffer::listFields(QMTreeCtrl& tree, View view) {
  FieldList list;
  FieldListBuilder builder(fields_, list, {.unused = true});
  if (view == Variables) {
    // Called for its effect: the import turns the server's variables into parameters, which must
    // exist before the list is built.
    static_cast<void>(HasLatest());
    builder.AppendParameterFieldItems();
  } else {
    builder.AppendFormulaFieldItems();
  }
  VFieldTreeFiller::LoadImages(tree);
  addFieldItems(listed_, fields_, list);
  for (const auto& item : listed_) {
    const RDFieldDefinition* field = item->GetField();
    if (!field || (view == Variables && field->GetName().find('&') == std::string::npos)) continue;
    // The row carries a bare pointer, so the item has to stay in listed_ as long as the row is
    // shown.
    tree.InsertRootItem(item->GetCaption(), int(pictureOf(*item)), false,
                        reinterpret_cast<uintptr_t>(item.get()));
  }
  return 0;
}

ErrorCode CubeOffer::ExpandSelected(QMTreeCtrl& tree) {
  // The nodes are collected before the first one is expanded, because expanding adds rows to the
  // tree that the selection is read from. Rows without a member item are left out.
  std::vector<HTREEITEM> nodes;
  for (HTREEITEM node = tree.GetFirstSelectedItem(); node; node = tree.GetNextSelectedItem(node))
    if (OLAPMemberTreeFiller::ItemOf(tree, node)) nodes.push_back(node);
  for (HTREEITEM node : nodes)
    if (auto e = members_.ExpandBranch(tree, node)) return e;
  return 0;
}

ErrorCode CubeOffer::Relabel(QMTreeCtrl& tree, const RDFieldDefinition& dimension,
                             const std::string& aliasTable) {
  // Looks only at the direct children of the root item. A dimension that the current view does not
  // show is no error.
  for (HTREEITEM node = tree.GetChildItem(tree.GetRootItem()); node; node = tree.GetNextSiblingItem(node)) {
    OLAPMemberItem* item = OLAPMemberTreeFiller::ItemOf(tree, node);
    if (item && item->GetDimension() == &dimension) return members_.RelabelItem(tree, node, aliasTable);
  }
  return 0;
}

}  // namespace vr
