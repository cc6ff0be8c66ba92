// A row of a list or tree that offers fields. Dialogs ask its kind, its table and its field, and never look
// into its text:
//
//   FieldItems rows;
//   addFieldItems(rows, fields, list);           // what a FieldListBuilder (report/fields/pick_lists.h) made
//   if (rows[i]->IsFieldItem()) use(rows[i]->GetField());
#pragma once
#include "designer/fields/dialog_list_item.h"
#include "report/fields/pick_lists.h"
#include "values/value_bytes.h"

namespace vr {

class DBFieldItemBase;
class VFieldListItem;
using FieldItems = QMOwnerArray<VFieldListItem>;  // Element i is row i.

// The name of a field for lists and trees. A database field's follows the option "DisplayDBFieldBy".
std::string FieldDisplayName(const RDFieldDefinition&, bool fullName);

class VFieldListItem : public VDialogListItem {
 public:
  enum class Kind : uint8_t {
    Blank,
    Heading,
    ReportFieldsHeading,
    ReportField,
    SortOrderField,    // of the Sort Order dialog
    GroupNameFormula,  // of the group dialogs
    ExistingGroup,     // of the grouping pages
    CrossTabGroup,
    DatabaseField,
    Table,
    // All that follow stand in the lists of the database dialogs.
    ListField,
    ListTable,
    ListEntry,
    ListFieldEntry,
    ListOtherEntry,
  };
  // What offers the row: the report, a cube, or a cross-tab of a cube. No list has rows of the last kind yet.
  enum class Place : uint8_t { Report, Cube, Grid };

  VFieldListItem(Kind kind, std::string text, Place place = Place::Report);
  virtual std::unique_ptr<VFieldListItem> Clone() const;  // for another list

  // ---- What it stands for
  Kind GetKind() const { return kind_; }
  bool IsDatabaseField() const { return kind_ == Kind::DatabaseField; }
  bool IsTable() const { return kind_ == Kind::Table; }
  bool IsReportField() const { return kind_ == Kind::ReportField; }
  bool IsSortOrderField() const { return kind_ == Kind::SortOrderField; }
  bool IsGroupNameFormula() const { return kind_ == Kind::GroupNameFormula; }
  bool IsExistingGroup() const { return kind_ == Kind::ExistingGroup; }
  bool IsCrossTabGroup() const { return kind_ == Kind::CrossTabGroup; }
  bool IsListField() const { return kind_ == Kind::ListField; }
  bool IsListTable() const { return kind_ == Kind::ListTable; }
  bool IsListEntry() const { return kind_ == Kind::ListEntry; }
  bool IsListFieldEntry() const { return kind_ == Kind::ListFieldEntry; }
  bool IsListOtherEntry() const { return kind_ == Kind::ListOtherEntry; }
  bool IsOLAPReportItem() const { return place_ == Place::Cube && IsReportField(); }
  bool IsOLAPDatabaseItem() const { return place_ == Place::Cube && (IsDatabaseField() || IsTable()); }
  bool IsROLAPItem() const { return place_ == Place::Grid; }
  bool IsContainer() const { return IsTable() || IsListTable(); }
  virtual bool IsFieldItem() const;                   // A field of whatever origin.
  virtual bool IsChoosable() const { return false; }  // in the database dialogs: all but formulas
  bool IsSortable() const override { return !IsDatabaseField() && !IsTable(); }
  // Whether a group, or a row or column of a cross-tab, can be made of it. It makes no field.
  bool IsGroupable();

  bool isChecked = false;  // in a tree with check marks (member_tree.h)

  // ---- The field. A column of the database has one once the report knows it; `create` has it made. Null: it
  // has none, or the field has gone.
  virtual RDFieldDefinition* GetField(bool create = true) { return nullptr; }
  // Whether it is the row of this field, also while it has not looked its field up yet.
  virtual bool StandsFor(const RDFieldDefinition& field) { return GetField(false) == &field; }
  virtual FieldType GetValueType() { return FieldType::Unknown; }
  virtual DBFieldItemBase* GetSourceObject() { return nullptr; }

  // ---- The texts, besides that of the row
  virtual std::string GetDisplayText(bool fullName);  // its field's name, else the row's text
  virtual std::string GetCaption() const;             // the row's text without indentation and rules

  // ---- The rows below a table, which stand directly behind it
  virtual bool AreChildrenAdded() const { return false; }
  // Adds the item's children when they are missing, else removes them. `change` is the number of rows that
  // came, or left when it is negative. With `indent` their texts begin with a tab. After a failure nothing
  // has changed.
  virtual ErrorCode ToggleChildren(FieldItems&, int32_t index, bool indent, int32_t& change);

 private:
  Kind kind_;
  Place place_;
};

// Appends a row for each item of the list. The rows count the uses of the report's fields, and hold the
// database's, for as long as they live. Tables that are opened later show memos, blobs and pictures if
// `allTypes` says so.
void addFieldItems(FieldItems&, RDFieldManager&, const FieldList&, bool allTypes = false);

// Removes the rows of this kind that stand directly behind the one at `index`, and answers how many there
// were.
int32_t removeRowsBehind(FieldItems&, int32_t index, VFieldListItem::Kind);

}  // namespace vr
