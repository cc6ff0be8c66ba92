/*
 * Edits a private copy of a link and returns it on OK, so the caller's link and the set stay
 * unchanged. SetupDialog fills the controls from the copy, and TransferData writes them back to
 * it. The index chosen in the combo box decides which key fields are listed beside it. Whether
 * both tables are on the same server decides if the join types or the lookup options can be
 * changed.
 */
#include "designer/linking/dialogs/link_options.h"

#include <algorithm>

#include "database/access/tables/table_questions.h"
#include "designer/controls/dialog_with_help.h"
#include "designer/linking/join_types.h"
#include "dialogs/link-tables.h"
#include "framework/app/message.h"
#include "framework/dialogs/control_dialog.h"
#include "framework/dialogs/dialog_items.h"

namespace vr {
namespace {

// The one place that ties a lookup type to its button; the same table serves to check, enable and
// read the buttons.
constexpr struct {
  DBLookupType type;
  uint16_t radioButton;
} kLookupTypes[] = {
    {DBLookupType::Parallel, 1502},
    {DBLookupType::Series, 1503},
    {DBLookupType::Product, 1504},
};

class VLinkOptionsDialog : public DialogWithHelp {
 public:
  VLinkOptionsDialog(CWnd& parent, const LinkSet& set, const BoxLink& link)
      : DialogWithHelp(&parent, kTemplate), set_(set), link_(link) {}
  const BoxLink& GetLink() const { return link_; }

 private:
  using enum linkOptionsDialog::Id;
  // This is 65536, one more than the largest index number, so it cannot be mistaken for an index.
  // It does not fit uint16_t either: chosenIndex has to test for it before the cast, which would
  // turn it into 0, the first index.
  static constexpr uintptr_t kNoSpecificIndex = UINT16_MAX + 1;  // the data of that row

  void SetupDialog() override;
  bool TransferData(bool save) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  void listPairs();
  void listIndexes();
  void listIndexFields();
  bool isServedBy(uint16_t index) const;
  std::optional<uint16_t> chosenIndex() const;
  std::vector<DBTableItemIndex> indexes() const;  // of the to-table

  const LinkSet& set_;
  BoxLink link_;
  TDialogComboBox index_{this, kIndex};
  TDialogListBox indexFields_{this, kIndexFields}, pairs_{this, kPairs};
};

void VLinkOptionsDialog::SetupDialog() {
  DialogWithHelp::SetupDialog();
  setText(kFromTable, link_.from->GetName());
  setText(kToTable, link_.to->GetName());
  listPairs();
  listIndexes();
  // Has to follow listIndexes, whose selection it reads.
  listIndexFields();

  setChecked(kPartialMatch, link_.partialMatch);
  for (const auto& lookup : kLookupTypes) setChecked(lookup.radioButton, lookup.type == link_.lookupType);
  for (const LinkJoinType& join : kLinkJoinTypes)
    if (join.radioButton) setChecked(join.radioButton, join.type == link_.joinType);
}

void VLinkOptionsDialog::listPairs() {
  for (const LinkedRows& rows : link_.pairs) {
    const DBFieldItemBase *fromField = link_.from->GetField(rows.fromRow),
                          *toField = link_.to->GetField(rows.toRow);
    // A pair is left out when either row no longer has a field.
    if (!fromField || !toField) continue;
    const std::string from = DBIndexDescription(*fromField), to = DBIndexDescription(*toField);
    pairs_.AddString(from.empty() || to.empty() ? "" : from + " --> " + to);
  }
}

// Whether the link would be valid with this index of the to-table.
bool VLinkOptionsDialog::isServedBy(uint16_t index) const {
  // The index is tried on a copy, from which a temporary table link is built and validated. If
  // none can be built, the index counts as unsuitable.
  BoxLink tried = link_;
  tried.index = index;
  const std::unique_ptr<DBTableLink> made = set_.ToTableLink(tried);
  return made && made->Validate();
}

// They are good only for a moment: a run of the report may verify the tables while the dialog is open, and
// fields that have gone from the database go then.
std::vector<DBTableItemIndex> VLinkOptionsDialog::indexes() const {
  DBTableItemBase& table = *link_.to->GetTable();
  // A server table offers no indexes, so its combo box has just the row for no specific index.
  return table.IsServerTable() ? std::vector<DBTableItemIndex>() : table.BuildIndexList();
}

void VLinkOptionsDialog::listIndexes() {
  const size_t count = indexes().size();
  for (uint16_t number = 0; number < count; ++number) {
    if (!isServedBy(number)) continue;
    const int row = index_.ComboBoxAddStringWidened(link_.to->GetTable()->GetIndexText(number));
    // Unsuitable indexes are skipped, so a row number is not an index number. If 1 of the indexes
    // 0, 1 and 2 is unsuitable, the two rows carry 0 and 2 as their data.
    index_.SetItemData(row, number);
    if (link_.index == number) index_.SetCurSel(row);
  }
  const int row = index_.ComboBoxAddStringWidened(resourceText(textId::noSpecificIndex));
  index_.SetItemData(row, kNoSpecificIndex);
  // When the link has an index that was skipped above, no row is selected at all. chosenIndex then
  // answers with the link's own index, and OK keeps it.
  if (!link_.index) index_.SetCurSel(row);
}

std::optional<uint16_t> VLinkOptionsDialog::chosenIndex() const {
  // An index that cannot serve the link is not offered, but the link may have it.
  if (index_.GetCurSel() < 0) return link_.index;
  const uintptr_t number = index_.GetItemData(index_.GetCurSel());
  if (number == kNoSpecificIndex) return {};
  return uint16_t(number);
}

void VLinkOptionsDialog::listIndexFields() {
  indexFields_.ResetContent();
  const std::vector<DBTableItemIndex> listed = indexes();
  // The list has just been built anew and may be shorter than when the index was chosen, hence the
  // check of the range.
  if (const auto index = chosenIndex(); index && *index < listed.size())
    for (const DBFieldItemBase* field : listed[*index].keyFields)
      indexFields_.AddString(DBIndexDescription(*field));
}

intptr_t VLinkOptionsDialog::OnMessage(const Msg& m) {
  if (m.key() == command(kIndex, CBN_SELCHANGE)) listIndexFields();
  return DialogWithHelp::OnMessage(m);
}

// Tables on one server are joined by a query; all others are looked up, and only then the way matters.
void VLinkOptionsDialog::UpdateControls() {
  const bool isServerJoin = link_.from->GetTable()->IsOnSameServer(*link_.to->GetTable());
  // The link itself is among those counted if it is in the set, so only a second link from the
  // same box makes the way of lookup matter.
  const bool hasOtherLinks = std::ranges::count(set_.GetLinks(), link_.from, &BoxLink::from) > 1;
  enable(kPartialMatch, !isServerJoin);
  enable(kLookup, !isServerJoin && hasOtherLinks);
  for (const auto& lookup : kLookupTypes) enable(lookup.radioButton, !isServerJoin && hasOtherLinks);
  enable(kJoin, isServerJoin);
  for (const LinkJoinType& join : kLinkJoinTypes)
    if (join.radioButton) enable(join.radioButton, isServerJoin);
}

bool VLinkOptionsDialog::TransferData(bool save) {
  if (!DialogWithHelp::TransferData(save)) return false;
  if (!save) return true;
  link_.index = chosenIndex();
  // Disabled controls are read as well. They still show what SetupDialog put there, so options
  // that do not apply pass through unchanged.
  link_.partialMatch = isChecked(kPartialMatch);
  for (const auto& lookup : kLookupTypes)
    if (isChecked(lookup.radioButton)) link_.lookupType = lookup.type;
  // A join type without a button leaves all of them unchecked, and the link keeps that type unless
  // the user picks another.
  for (const LinkJoinType& join : kLinkJoinTypes)
    if (join.radioButton && isChecked(join.radioButton)) link_.joinType = join.type;
  return true;
}

}  // namespace

std::optional<BoxLink> askForLinkOptions(CWnd& parent, const LinkSet& set, const BoxLink& link) {
  // The dialog dereferences both tables, so a box without one gives the same answer as a cancelled
  // dialog.
  if (!link.from->GetTable() || !link.to->GetTable()) return {};
  VLinkOptionsDialog dialog(parent, set, link);
  if (dialog.DoModal() != IDOK) return {};
  return dialog.GetLink();
}

}  // namespace vr
