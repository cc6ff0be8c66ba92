// Trees in which the user ticks fields, and the members of cubes. No dialog shows one yet.
//
// A formula that stands for a member is named "Region.North", after its dimension. The tree shows it below a
// node for the dimension.
#pragma once
#include <span>

#include "database/definition/database_definition.h"
#include "designer/fields/field_tree_filler.h"
#include "report/fields/field_reference.h"
#include "report/fields/formula_field.h"

namespace vr {

// A member, or without a field the dimension above it.
class OLAPDBFieldItem : public VFieldListItem {
 public:
  explicit OLAPDBFieldItem(std::string dimension)
      : VFieldListItem(Kind::Table, std::move(dimension), Place::Cube) {}
  OLAPDBFieldItem(std::string text, RDFormulaFieldDefinition&);

  RDFieldDefinition* GetField(bool create = true) override { return member_.get(); }
  FieldType GetValueType() override;

  bool isOfOthers = false, isOfAllOthers = false;  // The dimension has the name of such a group.

 private:
  FormulaReference member_{nullptr, CountedAs::Nothing};
};

// Shows the report's fields, without the tables of its database.
class VMemberFieldTreeFiller : public VFieldTreeFiller {
 public:
  explicit VMemberFieldTreeFiller(const FieldListingOptions& options = {})
      : VFieldTreeFiller(FieldListing::All, options) {}

  ErrorCode Populate(QMTreeCtrl&, bool sorted) override;

 private:
  FieldItems members_;
};

// ---- Check marks. They take in all that stands below an item.

void CheckTreeItem(QMTreeCtrl&, HTREEITEM);
void UncheckTreeItems(QMTreeCtrl&, HTREEITEM = 0);  // 0: all items

// The two functions below go through the tables or dimensions at the top level, behind the first item there.
// What they tick is opened too.

// Ticks each table or dimension that lacks one of these columns or members.
void CheckIncompleteItems(QMTreeCtrl&, std::span<const std::string> names);
// For each of these tables, ticks what others have and it has not. What stands behind "Others" does not
// count.
void CheckMembersNotListed(QMTreeCtrl&, std::span<const std::string> tables);

// Whether the columns in the list are of several tables. It looks no further than a formula that stands for
// no member and follows directly behind a column: then the answer is false, however many tables came before.
bool HasMultipleSources(const FieldItems&, const DBDatabaseDefinition&);

}  // namespace vr
