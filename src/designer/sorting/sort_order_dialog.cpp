/*
 * Lets the user choose the fields by which records are sorted, and the direction of each. The rows
 * begin with the report's groups, shown for information, and go on with the editable keys;
 * firstKey_ marks the border. Each row in rows_ has its text at the same index in the list box, so
 * changes have to keep the two in step. The work is done on copies, and TransferData() replaces
 * the caller's keys only when the dialog saves.
 */
#include "designer/sorting/sort_order_dialog.h"

#include "designer/controls/dialog_with_help.h"
#include "designer/fields/field_tree_filler.h"
#include "dialogs/sort-order.h"
#include "framework/app/message.h"
#include "framework/dialogs/private_messages.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/fields/field_definition.h"
#include "text_ids.h"

namespace vr {
namespace {

// A row of the sort list: a key that the user edits, or one of a group, which orders the records before them.
class SortFieldItem : public VFieldListItem {
 public:
  explicit SortFieldItem(const RDSortField& key)
      : VFieldListItem(Kind::SortOrderField, {}), key_(std::make_unique<RDSortField>(key)) {}
  // The group's field and direction are put into a key of its own, so that OrdersFully() and
  // offeredField() can treat groups and user keys alike. The row's text is the group's title.
  explicit SortFieldItem(const RDGroupAreaPair& group)
      : VFieldListItem(Kind::SortOrderField, group.GetGroupTitle()),
        key_(std::make_unique<RDSortField>(group.GetGroupOptions().GetConditionField(),
                                           group.GetGroupOptions().GetSortDirection())),
        ofGroup_(true) {}

  RDFieldDefinition* GetField(bool /*create*/ = true) override { return key_->GetField(); }
  RDSortField& GetKey() { return *key_; }

  std::string GetRowText() const {
    if (ofGroup_) return GetText();
    const bool ascending = key_->GetDirection() == vrAscendingOrder;
    const RDFieldDefinition* field = key_->GetField();
    return QMFormatMessage(ascending ? textId::ascendingField : textId::descendingField,
                           field ? FieldDisplayName(*field, true) : "")
        .value_or("");
  }
  // Whether a further key by the same field would be useless. It is not where groups by month leave the days
  // of a month in no order, or named groups the values that they hold.
  bool OrdersFully() {
    // A key of the user's own counts as full ordering. A group by a number in ascending order does
    // too, so that field is no longer offered, while a group by a date leaves it on offer whatever
    // its interval. The field is dereferenced without a check, because the dialog adds only groups
    // that have one.
    return !ofGroup_ ||
           (key_->GetDirection() != vrSpecifiedOrder && !IsMomentType(key_->GetField()->GetValueType()));
  }

 private:
  std::unique_ptr<RDSortField> key_;
  bool ofGroup_ = false;
};

class SortOrderDialog : public DialogWithHelp {
 public:
  SortOrderDialog(CWnd* parent, RDReportDefinition& report, QMOwnerArray<RDSortField>& keys)
      : DialogWithHelp(parent, kTemplate), keys_(keys) {
    SetCaption(resourceText(textId::recordSortOrder));
    filler_.SetReport(&report.GetFieldManager());
    // Groups without a condition field are left out, so a row's number can differ from the
    // group's. With three groups, one of them without a field, firstKey_ becomes 2.
    for (uint16_t n = 0; const RDGroupAreaPair* group = report.GetGroupAreaPair(n); ++n)
      if (group->GetGroupOptions().GetConditionField()) rows_.Add(std::make_unique<SortFieldItem>(*group));
    firstKey_ = rows_.GetSize();
    // Each key is copied, which allows TransferData() to empty keys_ before it reads the rows.
    for (int32_t i = 0; i < keys.GetSize(); ++i) rows_.Add(std::make_unique<SortFieldItem>(*keys[i]));
  }

 private:
  using enum sortOrderDialog::Id;

  void SetupDialog() override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  bool TransferData(bool save) override;

  void add();
  void remove();
  void setDirection(VRSortDirection);
  void showRow(int32_t row);

  VFieldListItem* offeredField();  // Null: no field is selected in the tree, or the records are sorted by it.
  SortFieldItem* selectedKey();    // Null: none is selected, or one of a group.
  CListBox& list() { return control<CListBox>(kRows); }

  QMOwnerArray<RDSortField>& keys_;
  QMOwnerArray<SortFieldItem> rows_;
  int32_t firstKey_ = 0;  // The rows before it are the groups', which this dialog only shows.
  VFieldTreeFiller filler_{FieldListing::SortFields};
  VSimpleTree tree_{filler_};
};

void SortOrderDialog::SetupDialog() {
  DialogWithHelp::SetupDialog();
  tree_.SubclassDlgItem(kFields, *this);
  if (auto e = filler_.Fill(tree_)) QMReportError(e, this);
  tree_.SelectItem(tree_.GetRootItem());
  for (int32_t row = 0; row < rows_.GetSize(); ++row) list().AddString(rows_[row]->GetRowText());
  // Selects the first key that can be edited. If there are only group rows, row 0 is selected, for
  // which selectedKey() gives null.
  list().SetCurSel(firstKey_ < rows_.GetSize() ? firstKey_ : 0);
}

// Besides enabling the Add button, this guards add() itself, since a double click in the tree gets
// there without the button.
VFieldListItem* SortOrderDialog::offeredField() {
  auto* item = reinterpret_cast<VFieldListItem*>(tree_.GetItemData(tree_.GetSelectedItem()));
  if (!item || !item->IsFieldItem()) return nullptr;
  for (int32_t row = 0; row < rows_.GetSize(); ++row)
    if (rows_[row]->GetField() && rows_[row]->OrdersFully() && item->StandsFor(*rows_[row]->GetField()))
      return nullptr;
  return item;
}

SortFieldItem* SortOrderDialog::selectedKey() {
  const int row = list().GetCurSel();
  // With firstKey_ at 2, rows 0 and 1 give null and row 2 is the first key. No selection is -1,
  // which is below firstKey_ and gives null too.
  return row >= firstKey_ && row < rows_.GetSize() ? rows_[row] : nullptr;
}

void SortOrderDialog::UpdateControls() {
  SortFieldItem* key = selectedKey();
  enable(kAdd, offeredField());
  enable({kRemove, kAscending, kDescending}, key);
  // Without an editable key neither direction is checked, so a group's row does not show its
  // direction here.
  setChecked(kAscending, key && key->GetKey().GetDirection() == vrAscendingOrder);
  setChecked(kDescending, key && key->GetKey().GetDirection() == vrDescendingOrder);
}

intptr_t SortOrderDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kAdd):
    case QM_TREE_DOUBLE_CLICK: add(); return 0;
    case command(kRemove):
    case command(kRows, LBN_DBLCLK): remove(); return 0;
    case command(kAscending): setDirection(vrAscendingOrder); return 0;
    case command(kDescending): setDirection(vrDescendingOrder); return 0;
  }
  return DialogWithHelp::OnMessage(m);
}

void SortOrderDialog::add() {
  VFieldListItem* item = offeredField();
  RDFieldDefinition* field = item ? item->GetField() : nullptr;
  if (!field) return;
  // The new key goes last, so it orders only records that the rows above leave equal. Its field is
  // no longer offered afterwards.
  rows_.Add(std::make_unique<SortFieldItem>(RDSortField(field)));
  showRow(rows_.GetSize() - 1);
}

void SortOrderDialog::remove() {
  if (!selectedKey()) return;
  const int row = list().GetCurSel();
  list().DeleteString(row);
  rows_.DeleteAt(row);
  // Selects the row that moved up, or the new last one: after row 3 of four is removed, min(3, 2)
  // gives 2. If nothing is left, -1 clears the selection.
  list().SetCurSel(std::min(row, rows_.GetSize() - 1));
}

void SortOrderDialog::setDirection(VRSortDirection direction) {
  SortFieldItem* key = selectedKey();
  if (!key) return;
  const int row = list().GetCurSel();
  key->GetKey().SetDirection(direction);
  // A list box cannot change the text of a row, so the old text is deleted and showRow() inserts
  // the new one at the same place. The item in rows_ stays where it is.
  list().DeleteString(row);
  showRow(row);
}

void SortOrderDialog::showRow(int32_t row) {
  list().InsertString(row, rows_[row]->GetRowText());
  list().SetCurSel(row);
}

bool SortOrderDialog::TransferData(bool save) {
  if (!DialogWithHelp::TransferData(save)) return false;
  // Nothing has to be loaded, as the constructor has made the rows and SetupDialog() has shown
  // them.
  if (!save) return true;
  keys_.DeleteAll();
  // Starts at firstKey_, so that the groups' own orders do not end up among the keys.
  for (int32_t row = firstKey_; row < rows_.GetSize(); ++row)
    keys_.Add(std::make_unique<RDSortField>(rows_[row]->GetKey()));
  return true;
}

}  // namespace

// The keys serve as input and as result. True means that the user confirmed with OK.
bool RunSortOrderDialog(CWnd* parent, RDReportDefinition& report, QMOwnerArray<RDSortField>& keys) {
  return SortOrderDialog(parent, report, keys).DoModal() == IDOK;
}

}  // namespace vr
