/*
 * Runs the expert page on which the user picks fields from a tree of table columns or cube offers
 * and arranges them in a list. OnInitDialog opens the cube and loads the settings, OnMessage sends
 * each command to its handler, and DoDataExchange writes the list back. Additions of fields pass
 * through add and insert, which keep the values of the cube in the last row and let rows of one
 * field share a DimensionChoice. UpdateControls derives the state of the buttons from both sides.
 */
#include "designer/olap/members/fields_page.h"

#include "database/definition/database_definition.h"
#include "database/definition/observers.h"
#include "designer/common/browse_field.h"
#include "designer/experts/crosstab/cross_tab_entries.h"
#include "designer/olap/members/find_in_tree.h"
#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "platform/window/pointer.h"
#include "platform/window/style.h"
#include "platform/window/wait_cursor.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "text_ids.h"

namespace vr {
namespace {

// The field of the cube's values always is the last one, and belongs to all members.
bool isOfValues(VFieldListItem& item) {
  return item.GetField() && isCubeMeasure(*item.GetField());
}

}  // namespace

// The cube is offered at first only when it is the sole source. With tables as well, the page
// starts on the tables and the user can switch.
VFieldMemberPage::VFieldMemberPage(CWnd* expert, ReportExpertInfo& settings)
    : VWizardPageDialog(kTemplate, expert),
      settings_(settings),
      fields_(settings.GetReportDefinition().GetFieldManager()),
      offersCube_(settings.olapSource && !settings.relationalSource) {
  columns_.SetReport(&fields_);
}

bool VFieldMemberPage::OnInitDialog() {
  constexpr uint32_t kStyle = WS_CHILD | WS_VISIBLE | WS_BORDER | WS_TABSTOP | TVS_HASBUTTONS | TVS_HASLINES |
                              TVS_LINESATROOT | TVS_SHOWSELALWAYS;
  list_.Setup();
  // Keeps the list control itself from deleting the row of the values, as removeSelected and
  // removeAll do for the buttons.
  list_.SetDeleteFilter([](VFieldListItem& item) { return !isOfValues(item); });
  members_.SubclassDlgItem(kMembers, *this);
  if (tree_.Create(kStyle, {}, this, kTree, /*multiSelect=*/true))
    PlaceOver(settings_.olapSource ? kAvailable : kAllAvailable, tree_);
  VFieldTreeFiller::LoadImages(tree_);
  if (!settings_.olapSource) PlaceOver(kAllChosen, list_);
  setChecked(offersCube_ ? kOfCube : kOfDatabase, true);
  // Assumed until openCube says otherwise. If the cube cannot be opened, the page stays empty and
  // nothing is saved from it.
  isReady_ = true;
  if (settings_.olapSource) openCube();
  if (isReady_) {
    showOffer();
    // The saved fields come before the entry for the values, which is then added at the end only
    // if it was not among them.
    LoadFields();
    if (settings_.olapSource) AddMeasuresEntry();
    select(countChosen() ? 0 : -1);
  }
  return VWizardPageDialog::OnInitDialog();
}

void VFieldMemberPage::UpdateControls() {
  updateOffer();
  updateChosen();
}

intptr_t VFieldMemberPage::OnMessage(const Msg& m) {
  constexpr uint32_t kRestTimer = 1, kRestMilliseconds = 1000;
  // Keys combine a control with its notification. What matches none of them is tried below by
  // message id, and the rest goes to the base class.
  switch (m.key()) {
    case command(kOfDatabase):
    case command(kOfCube):
      offersCube_ = isChecked(kOfCube);
      showOffer();
      return 0;
    case command(kView, CBN_SELCHANGE): chooseView(); return 0;
    case command(kExpand): expandSelected(); return 0;
    case command(kBrowse): BrowseFieldDataFromList(this, offered()); return 0;
    case command(kFind):
      FindInTree(this, tree_,
                 offersCube_ && view_ == CubeOffer::Members ? AtEndOfTree::AskFirst : AtEndOfTree::StartOver);
      return 0;

    case QM_TREE_DOUBLE_CLICK:
    case command(kAdd):
    case command(kAddColumn): addSelected(); return 0;
    case command(kAddAll): addAll(); return 0;
    case command(kRemove): removeSelected(); return 0;
    case command(kRemoveAll): removeAll(); return 0;
    case command(kUp): move(-1); return 0;
    case command(kDown): move(1); return 0;
    case command(kChosen, LBN_SELCHANGE): select(list_.GetCurrentIndex()); return 0;
    case command(kHeading, EN_CHANGE):
      // Each keystroke goes straight to the field, so SaveFields has no headings to collect.
      if (OLAPReportFieldItem* item = selectedField(); item && item->GetField())
        item->GetField()->SetColumnHeading(text(kHeading));
      return 0;
    case command(kUseAlias):
    case command(kAliasTable, CBN_SELCHANGE): chooseAliasTable(); return 0;

    case command(kFormula): selectedFormula() ? editFormula() : makeFormula(); return 0;
    case command(kNewFormula): makeFormula(); return 0;
    case command(kEditFormula): editFormula(); return 0;
    case command(kDeleteFormula): deleteFormula(); return 0;
    case command(kAutogenerate): generateFormulas(); return 0;
  }
  switch (m.id) {
    case DM_ITEM_MOVED:
    case DM_ITEM_DROPPED: add(droppedItem(m), list_.GetCurrentIndex() + 1); return 0;
    case DM_ITEMS_DROPPED: addDropped(droppedItems(m)); return 0;
    case DM_ITEM_REMOVED: select(list_.GetCurrentIndex()); return 0;
    case DM_RIGHT_CLICK:
      // Right clicks on other controls are ignored; only the list of members has something to
      // change.
      if (m.wParam == members_.handle()) changeMember(*reinterpret_cast<const Point*>(m.lParam));
      return 0;
    case WM_COMMAND:
      if (const auto relation = RelationOfCommand(m.control())) relate(*relation);
      break;

    case DM_ACTIVITY:
      // Each activity takes the balloon away and starts the wait again, so the tree's description
      // appears after a full second of rest.
      BalloonHelpWnd::Dismiss(balloon_);
      SetTimer(kRestTimer, kRestMilliseconds);
      return 0;
    case WM_TIMER:
      // Windows timers repeat until they are stopped, and this one should fire once for each rest.
      KillTimer(kRestTimer);
      showDescription(tree_);
      return 0;
    case DM_IDLE: showDescription(list_); return 0;
  }
  return VWizardPageDialog::OnMessage(m);
}

// ---- The settings

void VFieldMemberPage::DoDataExchange(CDataExchange& x) {
  // Without a cube the list was never filled, and saving it would wipe the fields already in the
  // settings.
  if (x.save && isReady_) SaveFields();
}

void VFieldMemberPage::LoadFields() {
  for (size_t i = 0; i < settings_.fields.size(); ++i) {
    RDFieldDefinition* field = settings_.fields[i].get();
    // Skips the field but not its index, so the alias tables, which are matched by position, stay
    // aligned. There may be fewer of them than fields.
    if (!field) continue;
    // The item must be inserted before its choice is filled in, because insert may replace the
    // choice by that of an earlier row for the same field.
    OLAPReportFieldItem& item = insert(std::make_unique<OLAPReportFieldItem>(*field), -1);
    if (auto* column = dynamic_cast<RDOLAPDatabaseFieldDefinition*>(field))
      item.choice->members = column->GetMembers();
    if (i < settings_.aliasTables.size()) item.choice->aliasTable = settings_.aliasTables[i];
  }
}

void VFieldMemberPage::SaveFields() {
  settings_.fields.clear();
  settings_.aliasTables.clear();
  for (int row = 0; row < countChosen(); ++row) {
    RDFieldDefinition* field = chosen(row).GetField();
    // A row without a field adds to neither list. One alias table is stored for each field handed
    // over, since LoadFields pairs them by index.
    if (!field) continue;
    if (auto* column = dynamic_cast<RDOLAPDatabaseFieldDefinition*>(field))
      column->SetMemberLists(chosen(row).choice->members);
    settings_.AddField(*field);
    settings_.aliasTables.push_back(chosen(row).choice->aliasTable);
  }
}

// The field of the values is always shown, so it is chosen from the beginning.
void VFieldMemberPage::AddMeasuresEntry() {
  RDFieldDefinition* values = cube_.GetValues();
  // The values are null when no cube was opened. A row that was loaded keeps the heading it has.
  if (!values || findRow(*values) >= 0) return;
  insert(std::make_unique<OLAPReportFieldItem>(*values), -1);
  values->SetColumnHeading(resourceText(textId::measuresHeading));
}

// ---- What is offered

void VFieldMemberPage::openCube() {
  const ErrorCode e = cube_.Open();
  isReady_ = !e;
  QMReportUnlessCancelled(e, this);
  CubeMembers::Names aliasTables;
  // After a failed Open this answers notSupported and leaves the list of names empty, so no early
  // return is needed.
  static_cast<void>(cube_.GetCube().GetAliasTables(aliasTables));  // A server without them offers none.
  for (const std::string& name : aliasTables) control<CComboBox>(kAliasTable).AddString(name);
  // A cross-tab page gets the views 0 to 3, other pages all six. The views are added in the order
  // of the enum because chooseView turns the selected index back into a View.
  for (int view = 0; view < (IsCrossTabPage() ? CubeOffer::Variables : CubeOffer::ViewCount); ++view)
    control<CComboBox>(kView).AddString(resourceText(textId::olapViews + uint32_t(view)));
  control<CComboBox>(kView).SetCurSel(view_);
}

ErrorCode VFieldMemberPage::FillChildren(VSimpleTree& tree, HTREEITEM node) {
  return offersCube_ ? cube_.ExpandItem(tree, node) : columns_.ExpandItem(tree, node);
}

void VFieldMemberPage::showOffer() {
  // Also needed before columns are shown: both sources share the tree, and rows of the cube point
  // to items that it owns.
  cube_.Clear(tree_);
  const ErrorCode e =
      offersCube_ ? cube_.Show(tree_, view_, settings_.defaultAliasTable) : columns_.FillTree(tree_, false);
  if (e) QMReportError(e, this);
}

void VFieldMemberPage::chooseView() {
  auto& views = control<CComboBox>(kView);
  const auto chosen = CubeOffer::View(views.GetCurSel());
  if (chosen == CubeOffer::TimeSeries && !cube_.GetTimeDimension()) {
    applicationMessageBox(resourceText(textId::noTimeDimension), MB_OK, this);
    // The box has already changed by the time this runs, so it is set back to the view that the
    // tree still shows.
    views.SetCurSel(view_);
    return;
  }
  view_ = chosen;
  showOffer();
  listMembers(0);
}

void VFieldMemberPage::expandSelected() {
  if (auto e = cube_.ExpandSelected(tree_)) QMReportError(e, this);
}

void VFieldMemberPage::updateOffer() {
  // Time series, variables and formulas count as lists. For view 2 (Levels) the page shows Find
  // and kAddColumn; for view 3 (TimeSeries) it shows kAddAll instead of both.
  const bool hasCube = settings_.olapSource, isList = offersCube_ && view_ >= CubeOffer::TimeSeries;
  show(kAvailable, false);
  show({kOfDatabase, kOfCube}, hasCube && settings_.relationalSource);
  show({kView, kMembers, kMembersLabel, kUseAlias, kAliasTable}, hasCube);
  show({kBrowse, kFormula}, !offersCube_);
  show(kExpand, offersCube_ && view_ == CubeOffer::Members);
  show({kNewFormula, kEditFormula, kDeleteFormula, kAutogenerate},
       offersCube_ && view_ == CubeOffer::Formulas);
  show(kFind, !isList);
  show(kAddAll, !offersCube_ || isList);
  show(kAddColumn, offersCube_ && !isList);

  VFieldListItem* item = offered();
  const bool hasField = item && item->IsFieldItem();
  enable(kView, offersCube_);
  // Uses the same selection as addSelected, so rows that are not field items, such as tables, do
  // not enable the buttons.
  enable({kAdd, kAddColumn}, !selectedOffers().IsEmpty());
  enable({kExpand, kBrowse}, hasField);
  enable({kEditFormula, kDeleteFormula}, selectedFormula());
}

QMPtrArray<VFieldListItem> VFieldMemberPage::selectedOffers() const {
  return selectedFieldItems(tree_, [](const VFieldListItem& item) { return item.IsFieldItem(); });
}

// ---- The chosen fields

OLAPReportFieldItem* VFieldMemberPage::selectedField() const {
  const int row = list_.GetCurrentIndex();
  return row < 0 ? nullptr : &chosen(row);
}

// Compares addresses, not names, and gives the first row if a field is listed more than once.
int VFieldMemberPage::findRow(const RDFieldDefinition& field) const {
  for (int row = 0; row < countChosen(); ++row)
    if (chosen(row).GetField() == &field) return row;
  return -1;
}

// The fields before the values.
int VFieldMemberPage::countMovable() const {
  // This is also the last place where a field can be inserted. With three fields and the values
  // there are four rows and the result is 3: inserting there pushes the values to the end again.
  const int count = countChosen();
  return count && isOfValues(chosen(count - 1)) ? count - 1 : count;
}

OLAPReportFieldItem& VFieldMemberPage::insert(std::unique_ptr<OLAPReportFieldItem> item, int place) {
  // Taken before the pointer is moved into the list. The object itself stays where it is, so the
  // reference remains valid for the caller.
  OLAPReportFieldItem& inserted = *item;
  // Rows of the same field share one choice, so a change of members or alias table in one row
  // holds for all of them. The search runs before the insertion, or it could find the new row
  // itself.
  if (const int row = item->GetField() ? findRow(*item->GetField()) : -1; row >= 0)
    item->choice = chosen(row).choice;
  list_.InsertItem(std::move(item), place);
  return inserted;
}

void VFieldMemberPage::select(int row) {
  // The row is selected before the heading is set, because setting the text can send EN_CHANGE,
  // and that handler writes to the field of the selected row.
  list_.SelectEntry(row);
  OLAPReportFieldItem* item = selectedField();
  RDFieldDefinition* field = item ? item->GetField() : nullptr;
  setText(kHeading, field ? field->GetColumnHeading() : "");
  control<CEdit>(kHeading).SetSel(0, -1);
  const std::string aliasTable = item ? item->choice->aliasTable : "";
  setChecked(kUseAlias, !aliasTable.empty());
  if (!aliasTable.empty()) control<CComboBox>(kAliasTable).SelectString(-1, aliasTable);
  listMembers(0);
}

void VFieldMemberPage::updateChosen() {
  OLAPReportFieldItem* item = selectedField();
  // With three fields and the values, movable is 3: row 2 cannot go down because 2 < 2 is false,
  // and the row of the values can be neither moved nor removed with the buttons.
  const int row = list_.GetCurrentIndex(), count = countChosen(), movable = countMovable();
  const bool isMovable = item && !isOfValues(*item);
  const bool isDimension = isMovable && item->IsOLAPReportItem();
  enable(kRemove, isMovable);
  enable(kRemoveAll, movable > 0);
  enable(kUp, isMovable && row > 0);
  enable(kDown, isMovable && row < movable - 1);
  enable({kHeading, kHeadingLabel}, item && item->GetField());
  enable({kMembers, kMembersLabel}, isDimension && listsMembers());
  enable(kUseAlias, isDimension && control<CComboBox>(kAliasTable).GetCount() > 0);
  enable(kAliasTable, isDimension && isChecked(kUseAlias));
  SendToParent(EXPERT_MSG_ENABLE_FINISH, settings_.IsPageComplete(ReportExpertInfo::Fields, count > 0));
  // A cross-tab page lets the user go on with an empty list; other pages need at least one row.
  SendToParent(EXPERT_MSG_ENABLE_NEXT, count > 0 || IsCrossTabPage());
}

// What was in the list already keeps what belongs to it.
void VFieldMemberPage::add(VFieldListItem& item, int place) {
  // Keeps other fields in front of the values. With three fields and the values, a requested place
  // of 4 becomes 3.
  place = isOfValues(item) ? countChosen() : std::min(place, countMovable());
  if (auto* member = dynamic_cast<OLAPMemberItem*>(&item)) return addMember(*member, place);
  RDFieldDefinition* field = item.GetField();
  if (!field) return;
  const auto* moved = dynamic_cast<OLAPReportFieldItem*>(&item);
  insert(
      moved ? std::make_unique<OLAPReportFieldItem>(*moved) : std::make_unique<OLAPReportFieldItem>(*field),
      place);
  select(place);
}

// The first of them is selected.
void VFieldMemberPage::addDropped(const QMPtrArray<VFieldListItem>& items) {
  // Worked out before the loop, since each added column moves the selection. With row 1 selected
  // and five movable rows, three columns land at 2, 3 and 4, and row 2 is selected at the end. If
  // nothing came into an empty list, the result is -1, no selection.
  const int first = std::min(list_.GetCurrentIndex() + 1, countMovable());
  for (VFieldListItem* item : items) add(*item, list_.GetCurrentIndex() + 1);
  select(std::min(first, countChosen() - 1));
}

// Columns go behind the selected field, and members behind all.
void VFieldMemberPage::addSelected() {
  const QMPtrArray<VFieldListItem> items = selectedOffers();
  HTREEITEM last = 0;
  for (HTREEITEM node = tree_.GetFirstSelectedItem(); node; node = tree_.GetNextSelectedItem(node))
    last = node;
  // After adding, the tree moves on to the row behind the last selected one, so that repeated
  // clicks add one after the other. Several selected columns of tables stay selected instead.
  const bool goesOn = offersCube_ || tree_.GetSelectedCount() == 1;
  for (VFieldListItem* item : items) add(*item, offersCube_ ? countMovable() : list_.GetCurrentIndex() + 1);
  if (goesOn && !items.IsEmpty()) tree_.SelectNextItem(last);
}

// All columns take the place of what was chosen, also those of tables that nobody has opened. What a cube
// offers in a list is added.
void VFieldMemberPage::addAll() {
  const CWaitCursor waiting;
  QMPtrArray<VFieldListItem> items;
  for (HTREEITEM node = tree_.GetRootItem(); node; node = nextItemInDepth(tree_, node)) {
    // Children are loaded before the walk takes its next step, so they are visited in the same
    // pass.
    if (tree_.NeedsChildren(node))
      if (auto e = FillChildren(tree_, node)) {
        QMReportError(e, this);
        return;
      }
    VFieldListItem* item = fieldItemOf(tree_, node);
    // Of a cube only nodes without children are taken, and of the tables only database fields, not
    // the tables themselves.
    if (item && (offersCube_ ? !tree_.ItemHasChildren(node) : item->IsDatabaseField())) items.Add(item);
  }
  // Comes after the whole walk: if a table cannot be read, the method has already returned and the
  // chosen fields are untouched.
  if (!offersCube_) removeAll();
  for (VFieldListItem* item : items) add(*item, list_.GetCurrentIndex() + 1);
}

// The selected member, and with its last one all rows of the dimension. What has no members goes as a whole.
void VFieldMemberPage::removeSelected() {
  const int row = list_.GetCurrentIndex(), member = members_.GetCurSel();
  if (row < 0 || isOfValues(chosen(row))) return;
  if (member < 0) {
    list_.RemoveItem(chosen(row));
    // Goes to the row above, or stays on the first. Once the list is empty, countChosen() - 1 is
    // -1 and nothing is selected.
    return select(std::min(std::max(row - 1, 0), countChosen() - 1));
  }
  // A copy of the shared pointer keeps the choice alive while the rows that hold it are removed,
  // and identifies those rows.
  const std::shared_ptr<DimensionChoice> choice = chosen(row).choice;
  choice->members.erase(choice->members.begin() + member);
  if (!choice->members.empty()) return listMembers(member);
  // Runs from the end so that a removal does not shift rows still to be checked. If Region stands
  // in rows 0 and 2 and its last member is removed, both rows go.
  for (int other = countChosen(); other-- > 0;)
    if (chosen(other).choice == choice) list_.RemoveItem(chosen(other));
  select(std::min(row, countChosen() - 1));
}

void VFieldMemberPage::removeAll() {
  for (int row = countChosen(); row-- > 0;)
    if (!isOfValues(chosen(row))) list_.RemoveItem(chosen(row));
  // Selects the values if they are there, as the only row left, and otherwise nothing.
  select(countChosen() - 1);
}

void VFieldMemberPage::move(int by) {
  const int row = list_.GetCurrentIndex(), to = row + by;
  if (row < 0 || to < 0 || to >= countMovable()) return;
  // The place counts in the list without the moved row, which works both ways. Moving A in A, B, C
  // from 0 to 1 leaves B, C and then gives B, A, C.
  list_.InsertItem(list_.RemoveItem(chosen(row)), to);
  select(to);
}

// ---- Balloon help

std::string VFieldMemberPage::descriptionOf(VFieldListItem& item) const {
  // A column has no description of its own here and shows that of its table. Formulas and
  // parameters belong to no table.
  const auto* column = item.IsTable() ? nullptr : dynamic_cast<RDDatabaseFieldDefinition*>(item.GetField());
  const std::string table = item.IsTable() ? item.GetCaption() : column ? column->GetTableAlias() : "";
  for (const auto& one : settings_.GetReportDefinition().GetDatabaseDefinition().CollectTables())
    if (one->GetTableText() == table) return one->GetDescription();
  return {};
}

// Shows the description of the selected row while the mouse rests on it.
void VFieldMemberPage::showDescription(const CWnd& under) {
  // Only one balloon at a time. The next activity dismisses it.
  if (balloon_ || !IsWindowVisible()) return;
  // Both row rectangles are in the coordinates of the control under the mouse, so the position is
  // converted to that control and not to the page.
  const Point mouse = under.ScreenToClient(GetCursorPos());
  Rect place;
  VFieldListItem* item = nullptr;
  if (&under == &tree_) {
    if (tree_.GetItemRect(tree_.GetSelectedItem(), place, true)) item = offered();
  } else if (const int row = list_.GetCurrentIndex(); row >= 0) {
    place = list_.GetItemRect(row);
    item = chosen_[row];
  }
  if (!item || !place.contains(mouse)) return;
  if (const std::string text = descriptionOf(*item); !text.empty())
    balloon_ = BalloonHelpWnd::Show(*this, text);
}

}  // namespace vr
