/*
 * Turns the entries of a field list into row objects and answers what dialogs ask of a row. The
 * kind, fixed when a row is made, decides most answers, while subclasses for report fields,
 * columns and tables override the virtual methods that need a field or children. Rows form one
 * flat array in which a table's columns stand directly behind it, and removeRowsBehind relies on
 * that order.
 */
#include "designer/fields/field_list_item.h"

#include "database/definition/table_item.h"
#include "designer/fields/database_items.h"
#include "designer/fields/report_field_item.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"

namespace vr {
namespace {

using Kind = VFieldListItem::Kind;

// Lists the kinds that cannot be selected. A new kind counts as selectable unless it is added
// here.
bool isSelectableKind(Kind kind) {
  return kind != Kind::Blank && kind != Kind::Heading && kind != Kind::ReportFieldsHeading &&
         kind != Kind::Table && kind != Kind::ListTable;
}

std::unique_ptr<VFieldListItem> makeFieldItem(RDFieldManager& fields, const FieldListItem& item,
                                              bool allTypes) {
  switch (item.kind) {
    case FieldListItem::Blank: return std::make_unique<VFieldListItem>(Kind::Blank, item.text);
    case FieldListItem::Heading: return std::make_unique<VFieldListItem>(Kind::Heading, item.text);
    case FieldListItem::ReportFieldsHeading:
      return std::make_unique<VFieldListItem>(Kind::ReportFieldsHeading, item.text);
    case FieldListItem::Field: return std::make_unique<VReportFieldListItem>(item.text, item.field);
    case FieldListItem::Column: return std::make_unique<VDBFieldItem>(fields, item.text, item.column);
    // Both kinds of table leave the switch and share the construction below; the other kinds have
    // returned by then.
    case FieldListItem::Table:
    case FieldListItem::OlapTable: break;
  }
  // The place matters later: IsOLAPDatabaseItem answers true only for rows of Place::Cube.
  const bool isCube = item.kind == FieldListItem::OlapTable;
  return std::make_unique<VDBTableItem>(fields, item.text, item.table,
                                        VDBTableItem::Columns{.allTypes = allTypes, .added = item.expanded},
                                        isCube ? VFieldListItem::Place::Cube : VFieldListItem::Place::Report);
}

}  // namespace

std::string FieldDisplayName(const RDFieldDefinition& field, bool fullName) {
  const std::string name = fullName ? field.GetFormulaName() : field.GetShortName();
  return field.IsDatabaseField() ? DBDisplayText(name, field.GetDatabaseDescription()) : name;
}

VFieldListItem::VFieldListItem(Kind kind, std::string text, Place place)
    : VDialogListItem(std::move(text), isSelectableKind(kind)), kind_(kind), place_(place) {}

std::unique_ptr<VFieldListItem> VFieldListItem::Clone() const {
  // This copies a plain VFieldListItem. A subclass must override it, or its copy loses all that
  // the subclass adds.
  return std::make_unique<VFieldListItem>(*this);
}

bool VFieldListItem::IsFieldItem() const {
  return IsDatabaseField() || IsReportField() || IsSortOrderField() || IsListField() || IsListFieldEntry() ||
         IsCrossTabGroup();
}

bool VFieldListItem::IsGroupable() {
  const FieldType type = GetValueType();
  // The comparison rests on the order of FieldType: whatever is declared behind String is refused,
  // except DateTime.
  if (type > FieldType::String && type != FieldType::DateTime) return false;  // memos, blobs and pictures
  // Asked with false, so that the question makes no field. A column without one yet gives null
  // here and is accepted at the end by its kind.
  const RDFieldDefinition* field = GetField(false);
  if (field && IsReportField()) {
    if (field->IsDatabaseField() || field->IsDictionaryField()) return true;
    // A formula that nothing uses is not compiled, so its type is not certain.
    if (field->IsFormulaField() || field->IsSQLExpressionField()) return field->IsUsed();
  }
  // Report fields of other sorts, such as summaries, also come this far. The last line then
  // refuses them, because it tests the kind of the row and not that of the field.
  if (field && field->IsOlapField()) {
    const auto& column = static_cast<const RDOLAPDatabaseFieldDefinition&>(*field);
    if (column.IsColumnPropertyClear() || !column.IsUsed()) return false;
  }
  return IsDatabaseField() || IsListField() || IsGroupNameFormula();
}

std::string VFieldListItem::GetDisplayText(bool fullName) {
  const RDFieldDefinition* field = GetField();
  return field ? FieldDisplayName(*field, fullName) : GetText();
}

std::string VFieldListItem::GetCaption() const {
  std::string caption = GetText();
  // The first tab is indentation and goes, while later ones become spaces: tab, A, tab, B gives "A
  // B".
  if (caption.starts_with('\t')) caption.erase(0, 1);
  std::ranges::replace(caption, '\t', ' ');  // A summary has a tab behind its group.
  return caption;
}

ErrorCode VFieldListItem::ToggleChildren(FieldItems&, int32_t, bool, int32_t& change) {
  // A plain row has no children. `change` is set all the same, so that the caller can count on it.
  change = 0;
  return 0;
}

void addFieldItems(FieldItems& rows, RDFieldManager& fields, const FieldList& list, bool allTypes) {
  for (const FieldListItem& item : list) rows.Add(makeFieldItem(fields, item, allTypes));
}

int32_t removeRowsBehind(FieldItems& rows, int32_t index, Kind kind) {
  int32_t removed = 0;
  // The rows behind move up after each deletion, so the place to delete stays index + 1. For a
  // table, two columns, a table and a column, with index 0 and DatabaseField, two rows go and the
  // last column stays.
  for (; index + 1 < rows.GetSize() && rows[index + 1]->GetKind() == kind; ++removed)
    rows.DeleteAt(index + 1);
  return removed;
}

}  // namespace vr
