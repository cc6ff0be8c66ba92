/*
 * Sorts the tables of a report into three lists, linked, visible and invisible, and turns the
 * arrangement at the end into boxes to remove and tables to add. The lists hold the working state:
 * moving a row leaves the link set as it was, and TransferData compares rows with boxes when the
 * dialog is saved. Rows are matched with tables by name, so the names must stay unique. At most
 * one list should have a selection at a time, which keepSelection sees to whenever a list gets the
 * focus.
 */
#include "designer/linking/dialogs/choose_tables.h"

#include <algorithm>
#include <unordered_set>

#include "database/definition/database_definition.h"
#include "designer/controls/dialog_with_help.h"
#include "designer/dragging/list_selection.h"
#include "designer/dragging/transfer_lists.h"
#include "designer/fields/add_tables.h"
#include "designer/linking/dialogs/table_description.h"
#include "designer/linking/index_service.h"
#include "dialogs/link-tables.h"
#include "framework/options/options_store.h"
#include "report/definition/report_definition.h"

namespace vr {
namespace {

// Tables that are linked stay visible; the user moves all others between the visible and the invisible ones.
// The lists name tables by their aliases, no two of which are equal.
class VChooseLinkTablesDialog : public DialogWithHelp {
 public:
  VChooseLinkTablesDialog(CWnd& parent, RDReportDefinition& report, LinkSet& set)
      : DialogWithHelp(&parent, kTemplate), report_(report), set_(set) {}
  const LinkTableChoice& GetChoice() const { return choice_; }

 private:
  using enum chooseLinkTablesDialog::Id;

  void SetupDialog() override;
  bool TransferData(bool save) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  void listTables();
  void keepSelection(CListBox* list);  // The other lists lose theirs; null: all do.
  void moveAll(VMoveListBox& from, VMoveListBox& to);
  void addTables();
  void describeTable();
  DBTableItemBase* selectedTable() const;  // null unless exactly one row is selected

  RDReportDefinition& report_;
  LinkSet& set_;
  VLinkDiagramIndexService indexes_{set_};
  // The numbers place the dialogs that add tables (designer/fields/add_tables.h).
  VPlacedAddTableController tables_{&report_.GetDatabaseDefinition(), *this, -3.5F, 2};
  TDialogListBox linked_{this, kLinked};
  VMoveListBox visible_{this, kVisible}, invisible_{this, kInvisible};
  LinkTableChoice choice_;
};

// A set of names outlives the moving and deleting of rows, which would make row numbers stale.
std::unordered_set<std::string> rowsOf(const CListBox& list) {
  std::unordered_set<std::string> rows;
  for (int row = 0; row < list.GetCount(); ++row) rows.insert(list.GetText(row));
  return rows;
}

void VChooseLinkTablesDialog::SetupDialog() {
  DialogWithHelp::SetupDialog();
  visible_.SetPartner(&invisible_);
  invisible_.SetPartner(&visible_);
  setChecked(kSmartLink, GetDatabaseOptions().AutoSmartLinkWhenEnterGL);
  listTables();
}

void VChooseLinkTablesDialog::listTables() {
  // A table without a box is not in the diagram and goes to the invisible list. One with a box is
  // fixed in the linked list if it has links, and otherwise starts as visible.
  for (const DBTableItemBase* table : set_.GetContext().GetTables()) {
    const LinkBox* box = set_.FindBoxByTable(table);
    CListBox& list = !box                     ? static_cast<CListBox&>(invisible_)
                     : set_.IsBoxLinked(*box) ? static_cast<CListBox&>(linked_)
                                              : visible_;
    list.AddString(table->GetName());
  }
}

// ---- The selection

void VChooseLinkTablesDialog::keepSelection(CListBox* list) {
  // The linked list has a single selection, which SetCurSel(-1) clears. The other two allow
  // several rows and need clearSelection instead.
  if (list != &linked_) linked_.SetCurSel(-1);
  for (VMoveListBox* other : {&visible_, &invisible_})
    if (list != other) clearSelection(*other);
}

// Takes the first list with exactly one selected row. That is the user's choice only because
// keepSelection has cleared the other lists. Two rows selected in one list give no name, and so
// null.
DBTableItemBase* VChooseLinkTablesDialog::selectedTable() const {
  std::string name;
  for (const CListBox* list :
       {static_cast<const CListBox*>(&linked_), static_cast<const CListBox*>(&visible_),
        static_cast<const CListBox*>(&invisible_)}) {
    const std::vector<int> rows = selectedRows(*list);
    if (rows.size() != 1) continue;
    name = list->GetText(rows.front());
    break;
  }
  // The tables are asked for anew, as addTables may have changed them since the lists were filled.
  const LinkContext::Tables tables = set_.GetContext().GetTables();
  const auto found = std::ranges::find(tables, name, &DBTableItemBase::GetName);
  return name.empty() || found == tables.end() ? nullptr : *found;
}

void VChooseLinkTablesDialog::UpdateControls() {
  enable(kSmartLink, visible_.GetCount() > 0);
  enable(kHide, visible_.GetSelCount() > 0);
  enable(kShow, invisible_.GetSelCount() > 0);
  enable(kHideAll, visible_.GetCount() > 0);
  enable(kShowAll, invisible_.GetCount() > 0);
  const DBTableItemBase* table = selectedTable();
  enable(kAddIndex, table && indexes_.CanAttachIndexTo(table->GetName()));
  enable(kDescribe, table != nullptr);
  enable(kAddTable, tables_.CanAdd());
}

// ---- What the user does

void VChooseLinkTablesDialog::moveAll(VMoveListBox& from, VMoveListBox& to) {
  clearSelection(to);
  // Runs from the last row to the first, because a moved entry leaves its list and shifts those
  // below it. Of three rows, 2, 1 and 0 are moved, and each number is still right when its turn
  // comes.
  for (int row = from.GetCount(); row-- > 0;) from.MoveEntryTo(row, to);
}

// New tables arrive in the invisible list as the user adds them, and then move to the visible one.
void VChooseLinkTablesDialog::addTables() {
  // Must come first: the rows selected at the end are moved to the visible list, and a row the
  // user had selected before would go with them.
  keepSelection(nullptr);
  // Both snapshots are copied into the callback, so that every call compares with the state before
  // the first new table. With A hidden at the start, opening B lists A and B; opening C then
  // deletes B and adds B and C again, so no table is listed twice.
  tables_.onTableOpened = [this, before = set_.GetContext().GetTables(), hidden = rowsOf(invisible_)] {
    for (int row = invisible_.GetCount(); row-- > 0;)
      if (!hidden.contains(invisible_.GetText(row))) invisible_.DeleteString(row);
    for (const DBTableItemBase* table : set_.GetContext().GetTables())
      if (!std::ranges::count(before, table)) invisible_.SetSel(invisible_.AddString(table->GetName()));
  };
  tables_.AddFromFiles({.repeat = true});
  // The callback selected each row it added, so this moves the new tables and leaves those that
  // were hidden before.
  invisible_.MoveSelectionTo(visible_);
}

void VChooseLinkTablesDialog::describeTable() {
  DBTableItemBase* table = selectedTable();
  if (!table) return;
  // The service must know the table before the description dialog opens, since that dialog asks it
  // about indexes without naming one. The dialog is modal, so the table stays set until it closes.
  indexes_.SetCurrentTable(table);
  RunTableDescriptionDialog(this, report_, *table, &indexes_);
  indexes_.ClearCurrentTable();
}

intptr_t VChooseLinkTablesDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kLinked, LBN_SETFOCUS): keepSelection(&linked_); return 0;
    case command(kVisible, LBN_SETFOCUS): keepSelection(&visible_); return 0;
    case command(kInvisible, LBN_SETFOCUS): keepSelection(&invisible_); return 0;
    case command(kVisible, LBN_DBLCLK):
      visible_.MoveSelectionTo(invisible_);
      // The focus follows the moved rows. The list that gets it reports LBN_SETFOCUS, and
      // keepSelection then clears the selection in the others.
      invisible_.SetFocus();
      return 0;
    case command(kInvisible, LBN_DBLCLK):
      invisible_.MoveSelectionTo(visible_);
      visible_.SetFocus();
      return 0;
    case command(kHideAll): moveAll(visible_, invisible_); return 0;
    case command(kShowAll): moveAll(invisible_, visible_); return 0;
    case command(kHide): visible_.MoveSelectionTo(invisible_); return 0;
    case command(kShow): invisible_.MoveSelectionTo(visible_); return 0;
    case command(kAddTable): addTables(); return 0;
    case command(kAddIndex):
      if (const DBTableItemBase* table = selectedTable()) indexes_.AttachIndexTo(this, table->GetName());
      return 0;
    case command(kDescribe): describeTable(); return 0;
  }
  return DialogWithHelp::OnMessage(m);
}

bool VChooseLinkTablesDialog::TransferData(bool save) {
  if (!DialogWithHelp::TransferData(save)) return false;
  if (!save) return true;
  // Starts from an empty choice, so that a repeated save does not list a table or box twice.
  choice_ = {.smartLink = isChecked(kSmartLink)};
  const std::unordered_set<std::string> hidden = rowsOf(invisible_);
  for (DBTableItemBase* table : set_.GetContext().GetTables()) {
    LinkBox* box = set_.FindBoxByTable(table);
    // Linked tables count as shown, so their boxes are never removed. A table that was added here
    // and then hidden has neither box nor visible row, and appears in neither result.
    const bool isShown = !hidden.contains(table->GetName());
    if (box && !isShown) choice_.removed.push_back(box);
    if (!box && isShown) choice_.added.push_back(table);
  }
  return true;
}

}  // namespace

std::optional<LinkTableChoice> askForLinkTables(CWnd& parent, RDReportDefinition& report, LinkSet& set) {
  VChooseLinkTablesDialog dialog(parent, report, set);
  if (dialog.DoModal() != IDOK) return {};
  // The boxes in the answer still belong to the set, so the pointers are good only as long as it
  // keeps them.
  return dialog.GetChoice();
}

}  // namespace vr
