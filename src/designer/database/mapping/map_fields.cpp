// "Map Fields": above, the fields of a report that its changed table no longer has, and the columns that can
// take their place; below, the pairs, row for row.
#include <algorithm>

#include "database/access/database_dialogs.h"
#include "database/access/table_driver.h"
#include "database/access/table_info.h"
#include "database/access/tables/field_mapping.h"
#include "database/definition/table_item.h"
#include "designer/database/location/shown_location.h"
#include "designer/database/mapping/map_fields_tree.h"
#include "designer/fields/database_caption.h"
#include "dialogs/map-fields.h"
#include "framework/app/message.h"
#include "framework/controls/main_window.h"
#include "framework/dialogs/dialog.h"
#include "framework/dialogs/private_messages.h"
#include "framework/options/options_store.h"
#include "platform/window/application.h"
#include "text_ids.h"

namespace vr {
namespace {

// "/data/people.dbf (xBase)"
std::string databaseOf(const DBTableRecord& table) {
  DBDriverInfo info = {.file = table.driverName, .onServer = table.isServerTable};
  if (table.isServerTable) {
    // A table without a log-on is described with the texts of a default one.
    const DBServerLogOn logOn = table.logOn.value_or(DBServerLogOn());
    info.descriptiveName = logOn.serverType;
    return logOn.serverName + " (" + GetDatabaseKind(info) + ")";
  }
  std::shared_ptr<PhysDbDriver> driver;
  // A driver that cannot be had is no reason to fail. The descriptive name then stays empty, and
  // GetDatabaseKind has only the driver's file to go by.
  if (!DBGetTableFileDriver(table, driver))
    static_cast<void>(driver->FetchDatabaseName(info.descriptiveName));
  return ShownLocation(table) + " (" + GetDatabaseKind(info) + ")";
}

// The state is kept in fields_: a field without mappedTo is free, one with it is half of a pair.
// The trees only show this, and their items carry indexes into fields_ or into the table's
// columns. Each change is therefore made in fields_ first and then in the trees. The vector is the
// caller's and is changed at once, so whoever wants to cancel must pass a copy.
class VMapFieldsDialog : public QMDialog {
 public:
  VMapFieldsDialog(CWnd* parent, std::vector<DBFieldMapItem>& fields, const DBTableRecord& table)
      : QMDialog(kTemplate, parent), fields_(fields), table_(table) {}

 private:
  using enum mapFieldsDialog::Id;
  // The trees, which the dialog makes itself.
  enum : uint16_t {
    // These ids come back in wParam of the trees' messages, where treeOf and besideOf turn them
    // into trees again.
    kMappedColumns = 17306,
    kFreeFields = 17307,
    kFreeColumns = 17308,
    kMappedFields = 17309
  };

  bool OnInitDialog() override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  void showField(size_t field);
  void offerColumnsFor(FieldType);
  bool fits(const DBFieldRecord& column, FieldType) const;

  void map();
  void unmap();
  void onMatchType();
  void onSelected(uint16_t tree);
  void onBranch(uint16_t tree, HTREEITEM, bool isOpen);
  void selectBeside(const VMapFieldsTree&, VMapFieldsTree& beside);
  // The other one of the two lower trees; null for an upper one.
  VMapFieldsTree* besideOf(uint16_t tree);
  VMapFieldsTree& treeOf(uint16_t id);

  std::vector<DBFieldMapItem>& fields_;
  const DBTableRecord& table_;  // as it is now; its fields are the columns
  // Concerns the two upper trees only. The lower ones must keep the order in which pairs were
  // added, or their rows would no longer match.
  const bool sorted_ = GetDatabaseOptions().SortFieldNames;
  // The type for which the free columns are listed at present. Unknown stands for no particular
  // field and lets every column through that is not taken.
  FieldType offeredFor_ = FieldType::Unknown;
  VMapFieldsTree freeFields_{kFreeFields}, freeColumns_{kFreeColumns}, mappedFields_{kMappedFields},
      mappedColumns_{kMappedColumns};
};

bool VMapFieldsDialog::OnInitDialog() {
  using enum mapFieldsDialog::Id;
  // The trees must exist before they get headings, and have headings before they get fields, which
  // are inserted below the table.
  freeFields_.Create(*this, kFreeFieldsPlace);
  freeColumns_.Create(*this, kFreeColumnsPlace);
  mappedFields_.Create(*this, kMappedFieldsPlace);
  mappedColumns_.Create(*this, kMappedColumnsPlace);

  const std::string table = DBDisplayText(table_.name, table_.description), database = databaseOf(table_);
  for (VMapFieldsTree* tree : {&freeFields_, &mappedFields_})
    tree->ShowHeadings(resourceText(textId::reportFieldsHeading), FieldPicture::Heading, table);
  for (VMapFieldsTree* tree : {&freeColumns_, &mappedColumns_})
    tree->ShowHeadings(database, FieldPicture::Database, table);

  // Must come before offerColumnsFor, since fits reads this box.
  setChecked(kMatchType, true);
  for (size_t field = 0; field < fields_.size(); ++field) showField(field);
  if (sorted_) freeFields_.SortFields();
  // The free columns are missing here because offerColumnsFor fills and opens them below.
  for (VMapFieldsTree* tree : {&freeFields_, &mappedFields_, &mappedColumns_}) tree->Open();
  // The quiet selection does not reach onSelected, so the columns are offered by hand. If no field
  // is free, nothing is selected and the type is Unknown.
  freeFields_.SelectQuietly(freeFields_.GetFirstField());
  const std::optional<size_t> first = freeFields_.GetSelectedField();
  offerColumnsFor(first ? fields_[*first].type : FieldType::Unknown);
  return QMDialog::OnInitDialog();
}

void VMapFieldsDialog::UpdateControls() {
  enable(kMap, freeFields_.GetSelectedField() && freeColumns_.GetSelectedField());
  enable(kUnmap, mappedFields_.GetSelectedField() && mappedColumns_.GetSelectedField());
}

intptr_t VMapFieldsDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kMap): map(); return 0;
    case command(kUnmap): unmap(); return 0;
    case command(kMatchType): onMatchType(); return 0;
    case QM_TREE_SEL_CHANGED: onSelected(uint16_t(m.wParam)); return 0;
    case QM_TREE_EXPANDED:
    case QM_TREE_COLLAPSED:
      onBranch(uint16_t(m.wParam), HTREEITEM(m.lParam), m.id == QM_TREE_EXPANDED);
      return 0;
    case VM_TREE_SCROLLED:
      // Only the lower trees have a partner; what an upper one reports ends here.
      if (VMapFieldsTree* beside = besideOf(uint16_t(m.wParam)))
        beside->SendMessage(m.id, m.wParam, m.lParam);
      return 0;
  }
  return QMDialog::OnMessage(m);
}

// ---- What the trees list

// Among the free fields, or as the last pair.
void VMapFieldsDialog::showField(size_t number) {
  const DBFieldMapItem& field = fields_[number];
  const std::string name = DBDisplayText(field.name, field.description);
  // Callers must have set or reset mappedTo before, as it alone decides where the field appears.
  if (!field.mappedTo) {
    freeFields_.ShowField(number, name);
    return;
  }
  // Throws if the number is beyond the table's columns.
  const DBFieldRecord& column = table_.fields.at(*field.mappedTo);
  // Both halves are appended at the same moment, which keeps the pairs row for row.
  mappedFields_.ShowField(number, name);
  mappedColumns_.ShowField(*field.mappedTo, DBDisplayText(column.name, column.description));
}

// With "match type" a column must have the field's type. Without it, memos and blobs still fit only each
// other.
bool VMapFieldsDialog::fits(const DBFieldRecord& column, FieldType type) const {
  if (type == FieldType::Unknown || column.type == type) return true;
  return !isChecked(kMatchType) && IsUnmappableFieldType(column.type) == IsUnmappableFieldType(type);
}

void VMapFieldsDialog::offerColumnsFor(FieldType type) {
  offeredFor_ = type;
  freeColumns_.RemoveFields();
  for (size_t number = 0; number < table_.fields.size(); ++number) {
    const DBFieldRecord& column = table_.fields[number];
    // A free field has an empty mappedTo, which equals no number and so takes no column. The
    // number shown stays the column's index: with 0 and 2 taken out of four, the tree holds 1 and
    // 3.
    const bool isTaken =
        std::ranges::count(fields_, std::optional(uint16_t(number)), &DBFieldMapItem::mappedTo) > 0;
    if (!isTaken && fits(column, type))
      freeColumns_.ShowField(number, DBDisplayText(column.name, column.description));
  }
  if (sorted_) freeColumns_.SortFields();
  freeColumns_.Open();
}

// ---- What the user does

void VMapFieldsDialog::map() {
  const std::optional<size_t> field = freeFields_.GetSelectedField(),
                              column = freeColumns_.GetSelectedField();
  if (!field || !column) return;
  // The numbers were read above because removing the items also removes the selection. The columns
  // need no new listing, since the one that is now taken is removed by hand.
  fields_[*field].mappedTo = uint16_t(*column);
  freeFields_.RemoveSelectedField();
  freeColumns_.RemoveSelectedField();
  showField(*field);
  mappedFields_.SelectQuietly(mappedFields_.FindField(*field));
  selectBeside(mappedFields_, mappedColumns_);
}

void VMapFieldsDialog::unmap() {
  const std::optional<size_t> field = mappedFields_.GetSelectedField();
  // Both halves must be selected, since each tree removes its own selected item. They are in the
  // same row because selectBeside keeps them so.
  if (!field || !mappedColumns_.GetSelectedField()) return;
  fields_[*field].mappedTo.reset();
  mappedFields_.RemoveSelectedField();
  mappedColumns_.RemoveSelectedField();
  showField(*field);
  // The field was added at the end and has to find its place again.
  if (sorted_) freeFields_.SortFields();
  freeFields_.SelectQuietly(freeFields_.FindField(*field));
  // Lists the columns anew, which brings back the one just released if it fits.
  offerColumnsFor(fields_[*field].type);
}

void VMapFieldsDialog::onMatchType() {
  const std::optional<size_t> field = freeFields_.GetSelectedField(),
                              column = freeColumns_.GetSelectedField();
  offerColumnsFor(field ? fields_[*field].type : FieldType::Unknown);
  // If the column no longer fits, FindField gives null and nothing is selected.
  if (column) freeColumns_.SelectQuietly(freeColumns_.FindField(*column));
}

// What is selected now: either a pair, or fields that may become one.
void VMapFieldsDialog::onSelected(uint16_t id) {
  const std::optional<size_t> selected = treeOf(id).GetSelectedField();
  if (!selected) return;
  if (VMapFieldsTree* beside = besideOf(id)) {
    // Only one half of the dialog has a selection at a time, so Map and Unmap are not both
    // enabled. This is done quietly, or each step would call onSelected again.
    freeFields_.SelectQuietly(0);
    freeColumns_.SelectQuietly(0);
    return selectBeside(treeOf(id), *beside);
  }
  mappedFields_.SelectQuietly(0);
  mappedColumns_.SelectQuietly(0);
  // The id is tested first, because for a free column the number is no index into fields_. Fields
  // of the same type keep the list, and with it the selected column.
  if (id == kFreeFields && fields_[*selected].type != offeredFor_) offerColumnsFor(fields_[*selected].type);
}

// Pairs stay side by side. What nobody sees is not selected.
void VMapFieldsDialog::onBranch(uint16_t id, HTREEITEM branch, bool isOpen) {
  VMapFieldsTree& tree = treeOf(id);
  VMapFieldsTree* beside = besideOf(id);
  if (!isOpen) tree.SelectQuietly(0);
  if (!beside) return;
  if (!isOpen) beside->SelectQuietly(0);
  // Equal indexes mean equal rows, since both lower trees have the same two headings and then the
  // pairs.
  const HTREEITEM sameBranch = beside->GetItemAtIndex(tree.GetItemIndex(branch));
  // The comparison ends the exchange: if the partner reports its own change, both trees already
  // agree and nothing more happens.
  if (beside->IsItemExpanded(sameBranch) != isOpen) beside->Expand(sameBranch, isOpen);
}

void VMapFieldsDialog::selectBeside(const VMapFieldsTree& tree, VMapFieldsTree& beside) {
  beside.SelectQuietly(beside.GetItemAtIndex(tree.GetItemIndex(tree.GetSelectedItem())));
}

VMapFieldsTree* VMapFieldsDialog::besideOf(uint16_t id) {
  return id == kMappedFields ? &mappedColumns_ : id == kMappedColumns ? &mappedFields_ : nullptr;
}

VMapFieldsTree& VMapFieldsDialog::treeOf(uint16_t id) {
  for (VMapFieldsTree* tree : {&freeFields_, &freeColumns_, &mappedFields_})
    if (tree->GetDlgCtrlID() == id) return *tree;
  // Any other id ends up here, so this may be called only with the id of one of the four trees.
  return mappedColumns_;
}

}  // namespace

ErrorCode DatabaseDialogs::MapFields(std::vector<DBFieldMapItem>& fields, const DBTableRecord& current) {
  // Nobody cancels without a display: a program is told which column is gone. One always is, since
  // nobody is asked to map fields that all have their columns.
  if (!hasDisplay()) {
    const auto lost = std::ranges::find(fields, std::optional<uint16_t>(), &DBFieldMapItem::mappedTo);
    if (lost != fields.end())
      return QMSetError(error::fieldNotInDatabase, 0, current.name + "." + lost->name);
  }
  // The dialog works on a copy, so cancelling leaves the caller's pairs as they were. After OK,
  // fields may still lack a column; nothing here demands one.
  std::vector<DBFieldMapItem> mapped = fields;
  if (VMapFieldsDialog(GetMainWindow(), mapped, current).DoModal() != IDOK)
    return QMSetError(error::userCancelled);
  fields = std::move(mapped);
  return 0;
}

}  // namespace vr
