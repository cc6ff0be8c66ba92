/*
 * Lets the user fill the columns, rows and summaries of a cross-tab from a tree of fields. Changes
 * go straight into grid_, and fill then rebuilds a list box from it, so a row number in a box is
 * an index into the matching vector. Tree and lists share one selection, which the buttons work
 * on. As refilling a box loses its selection, the methods select again after fill where a row
 * should stay selected.
 */
#include "designer/experts/crosstab/fields_page.h"

#include "database/definition/database_definition.h"
#include "designer/common/browse_field.h"
#include "designer/experts/crosstab/cross_tab_entries.h"
#include "designer/formula/editor.h"
#include "designer/formula/new_formula.h"
#include "designer/grouping/grouping_sheet.h"
#include "designer/sorting/cross_tab_sort_expert.h"
#include "designer/sorting/summary_choices.h"
#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "platform/window/pointer.h"
#include "platform/window/style.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "text_ids.h"

namespace vr {

static constexpr uint32_t kGenerationsOutOfOrder = 50070;  // the id of its text

intptr_t VCrossTabListBox::OnMessage(const Msg& m) {
  if (m.id == QM_QUERY_DROP) return true;
  // The list passes the drop on with its own id, by which the page knows where to add.
  if (m.id == QM_DROP) return GetParent()->SendMessage(m.id, GetDlgCtrlID(), m.lParam);
  return VFieldDragListBox::OnMessage(m);
}

// A report with a cube needs a row or column besides a summary before the page is complete; see
// UpdateControls.
VCrossTabPage::VCrossTabPage(CWnd* expert, RDReportDefinition& report, VCrossTabDescription& grid)
    : VWizardPageDialog(kTemplate, expert),
      report_(report),
      grid_(grid),
      needsGroup_(report.GetDatabaseDefinition().CountCubes() > 0) {
  fields_.SetReport(&report.GetFieldManager());
}

// ---- The cross-tab

RDFieldDefinition* VCrossTabPage::fieldOf(const Entry& entry) const {
  return entry.list == Summaries ? grid_.summaries[entry.row].field.get()
                                 : groups(entry.list)[entry.row].options.GetConditionField();
}

// Answers where the field has come to stand, or nothing if it was refused. A place beyond the end,
// such as SIZE_MAX, means the end. Summaries take cube measures too, while rows and columns refuse
// them with a message. The caller has to refill the list box.
std::optional<VCrossTabPage::Entry> VCrossTabPage::add(List list, size_t place, RDFieldDefinition& field) {
  if (list == Summaries) {
    place = std::min(place, grid_.summaries.size());
    insertSummary(grid_, place, newCrossTabSummary(field));
    return Entry{list, place};
  }
  if (!isCubeMeasure(field)) return addGroup(list, place, newCrossTabGroup(grid_, field));
  applicationMessageBox(resourceText(textId::olapMeasureNotAllowed), MB_OK, this);
  return {};
}

std::optional<VCrossTabPage::Entry> VCrossTabPage::addGroup(List list, size_t place,
                                                            const VCrossTabGroupDescription& group) {
  // The user is asked if the right place differs from the wanted one. With generations 1 and 3 of
  // a dimension present, a 2 wanted at the end belongs at 1, but min(SIZE_MAX, 2) is 2, so the
  // warning comes. Anything but OK leaves the list as it was.
  const size_t right = placeOfGeneration(groups(list), group, place);
  if (right != std::min(place, groups(list).size()) &&
      QMMessageBox(this, resourceText(kGenerationsOutOfOrder), resourceText(textId::reportExpertWarning),
                   MB_OKCANCEL) != IDOK)
    return {};
  groups(list).insert(groups(list).begin() + ptrdiff_t(right), group);
  return Entry{list, right};
}

void VCrossTabPage::remove(const Entry& entry) {
  if (entry.list == Summaries)
    removeSummary(grid_, entry.row);
  else
    groups(entry.list).erase(groups(entry.list).begin() + ptrdiff_t(entry.row));
}

void VCrossTabPage::move(const Entry& entry, size_t to) {
  if (entry.list == Summaries) return moveSummary(grid_, entry.row, to);
  auto& moved = groups(entry.list);
  // The entry ends up at index `to`: in A B C, 0 to 2 gives B C A, and 2 to 0 gives C A B.
  const auto from = moved.begin() + ptrdiff_t(entry.row), target = moved.begin() + ptrdiff_t(to);
  if (from < target)
    std::rotate(from, from + 1, target + 1);
  else
    std::rotate(target, from, from + 1);
}

// A group stays what it is among the other groups. All else begins anew from the field. What the target
// refuses stays where it was.
void VCrossTabPage::moveTo(List list, size_t place, Entry entry) {
  const bool staysGroup = list != Summaries && entry.list != Summaries;
  RDFieldDefinition* field = fieldOf(entry);
  if (!field) return;
  // Added first and removed after, so a refusal loses nothing. entry.row still holds after the
  // insertion because both callers pass a list other than the entry's own.
  const auto added = staysGroup
                         ? addGroup(list, place, VCrossTabGroupDescription(groups(entry.list)[entry.row]))
                         : add(list, place, *field);
  if (!added) return;
  remove(entry);
  fill(entry.list);
  fill(list);
  select(added);
}

void VCrossTabPage::proposeMeasure() {
  for (const auto& item : fields_.GetItems()) {
    RDFieldDefinition* field = item->IsDatabaseField() ? item->GetField() : nullptr;
    if (!field || !isCubeMeasure(*field)) continue;
    add(Summaries, 0, *field);
    return;
  }
}

// ---- What is shown

bool VCrossTabPage::OnInitDialog() {
  constexpr uint32_t kStyle = WS_CHILD | WS_VISIBLE | WS_BORDER | WS_TABSTOP | TVS_HASBUTTONS | TVS_HASLINES |
                              TVS_LINESATROOT | TVS_SHOWSELALWAYS;
  // Indexed by List, so the ids must stand in the order of that enumeration.
  constexpr uint16_t kLists[ListCount] = {kColumns, kRows, kSummaries};
  for (size_t list = 0; list < ListCount; ++list) lists_[list].SubclassDlgItem(kLists[list], *this);
  if (tree_.Create(kStyle, {}, this, kTree)) PlaceOver(kTreePlace, tree_);
  // Comes before the lists are filled, so that the proposed summary shows.
  if (needsGroup_ && grid_.summaries.empty()) proposeMeasure();
  for (List list : {Columns, Rows, Summaries}) fill(list);
  return VWizardPageDialog::OnInitDialog();
}

// What has lost its field is no part of the cross-tab any more.
void VCrossTabPage::fill(List list) {
  lists_[list].ResetContent();
  if (list == Summaries) {
    // Runs backwards, since a removal shifts the places behind it. With no summaries the loop ends
    // at once.
    for (size_t place = grid_.summaries.size(); place--;)
      if (!grid_.summaries[place].field) removeSummary(grid_, place);
    for (const VCrossTabSummarizedField& summary : grid_.summaries)
      lists_[list].AddString(DescribeSummary({.field = summary.field.get(),
                                              .operation = summary.operation,
                                              .second = summary.secondField.get(),
                                              .parameter = summary.parameter}));
    return;
  }
  // Must come before the loop below, which dereferences the field.
  std::erase_if(groups(list),
                [](const VCrossTabGroupDescription& group) { return !group.options.GetConditionField(); });
  for (const VCrossTabGroupDescription& group : groups(list))
    lists_[list].AddString(FieldDisplayName(*group.options.GetConditionField(), true));
}

// Keeps at most one row selected in the three lists. Without an entry it clears them and leaves
// the tree alone; with one it also takes the selection off the tree, so that selectedItem and
// selected do not compete.
void VCrossTabPage::select(std::optional<Entry> entry) {
  for (List list : {Columns, Rows, Summaries})
    lists_[list].SetCurSel(entry && entry->list == list ? int(entry->row) : -1);
  if (entry) tree_.SelectItem(0);  // nothing
}

std::optional<VCrossTabPage::Entry> VCrossTabPage::selected() const {
  for (List list : {Columns, Rows, Summaries})
    if (const int row = lists_[list].GetCurSel(); row >= 0) return Entry{list, size_t(row)};
  return {};
}

void VCrossTabPage::UpdateControls() {
  VFieldListItem* item = selectedItem();
  const auto entry = selected();
  const auto canAddTo = [&](List list) {
    // A tree item must be a database or report field. Without a tree item, a list entry can go to
    // another list but not to its own.
    return item ? item->IsDatabaseField() || item->IsReportField() : entry && entry->list != list;
  };
  enable(kAddColumn, canAddTo(Columns));
  enable(kAddRow, canAddTo(Rows));
  enable(kAddSummary, canAddTo(Summaries));
  enable(kRemove, entry.has_value());
  enable(kGroupOptions, entry && entry->list != Summaries);
  enable(kChangeSummary, entry && entry->list == Summaries);
  enable(kEditFormula, selectedFormula());
  RDFieldDefinition* field = item ? item->GetField() : nullptr;
  enable(kBrowse, field && !isCubeMeasure(*field));
  const bool hasGroup = !groups(Rows).empty() || !groups(Columns).empty();
  // Ranking acts on rows and needs a summary to rank by, so columns alone do not enable it.
  enable(kTopN, !groups(Rows).empty() && !grid_.summaries.empty());
  // A summary is needed in any case. Without a cube in the report, one summary with no rows or
  // columns is complete; with a cube it is not.
  SendWizardCommand(GetParent(), !grid_.summaries.empty() && (hasGroup || !needsGroup_));
}

// ---- What the user does

intptr_t VCrossTabPage::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kAddColumn): addSelected(Columns); return 0;
    case command(kAddRow): addSelected(Rows); return 0;
    case command(kAddSummary): addSelected(Summaries); return 0;
    case command(kRemove): removeSelected(); return 0;
    case command(kGroupOptions): changeOptions(); return 0;
    case command(kChangeSummary): changeSummary(); return 0;
    case command(kTopN): rankGroups(); return 0;
    case command(kNewFormula): makeFormula(); return 0;
    case command(kEditFormula): editFormula(); return 0;
    case command(kBrowse): BrowseFieldDataFromList(this, selectedItem()); return 0;
  }
  for (List list : {Columns, Rows, Summaries}) {
    const uint16_t id = lists_[list].GetDlgCtrlID();
    if (m.key() == command(id, LBN_SELCHANGE)) {
      if (const int row = lists_[list].GetCurSel(); row >= 0) select(Entry{list, size_t(row)});
      return 0;
    }
    // Sent on by VCrossTabListBox. What was dropped is not read from the message: addSelected
    // takes the current selection.
    if (m.id == QM_DROP && m.wParam == id) {
      addSelected(list);
      return 0;
    }
  }
  switch (m.id) {
    case QM_TREE_SEL_CHANGED:
      // When select takes the selection off the tree, a message about that must not clear the list
      // row just chosen, hence the test.
      if (tree_.GetSelectedItem()) select({});
      return 0;
    case VM_FIELD_DRAG: return intptr_t(dragOver(dragIn(m)));
    case VM_FIELD_DROP: drop(dragIn(m)); return 0;
  }
  return VWizardPageDialog::OnMessage(m);
}

void VCrossTabPage::addSelected(List list) {
  if (VFieldListItem* item = selectedItem()) {
    RDFieldDefinition* field = item->IsDatabaseField() || item->IsReportField() ? item->GetField() : nullptr;
    // The selection stays in the tree, so the same field can go to another list next.
    if (field && add(list, SIZE_MAX, *field)) fill(list);
  } else if (const auto entry = selected(); entry && entry->list != list) {
    moveTo(list, SIZE_MAX, *entry);
  }
}

void VCrossTabPage::removeSelected() {
  const auto entry = selected();
  if (!entry) return;
  remove(*entry);
  fill(entry->list);
  const int left = lists_[entry->list].GetCount();
  // Stays at the same row, or goes to the last one: removing row 2 of three leaves two, and min(2,
  // 1) selects row 1.
  select(left ? std::optional(Entry{entry->list, std::min(entry->row, size_t(left) - 1)}) : std::nullopt);
}

std::optional<VCrossTabPage::List> VCrossTabPage::listAt(Point onScreen) const {
  const CWnd* under = windowFromPoint(onScreen);
  for (List list : {Columns, Rows, Summaries})
    if (under == &lists_[list]) return list;
  return {};
}

// The row under the mouse is selected: what is dropped goes behind it. The focus stays, or Escape would close
// the dialog.
DragAnswer VCrossTabPage::dragOver(const VFieldDrag& drag) {
  const auto list = listAt(drag.current);
  // Over the tree a drop means removal from the cross-tab.
  if (!list) return windowFromPoint(drag.current) == &tree_ ? DragAnswer::Drop : DragAnswer::None;
  VCrossTabListBox& under = lists_[*list];
  if (const int row = ListBoxItemFromPoint(under, under.ScreenToClient(drag.current)); row >= 0)
    select(Entry{*list, size_t(row)});
  return &under == drag.source ? DragAnswer::Move : DragAnswer::Drop;
}

void VCrossTabPage::drop(const VFieldDrag& drag) {
  const auto source = std::ranges::find_if(lists_, [&](const auto& list) { return &list == drag.source; });
  // dragOver may have changed the selection meanwhile, so the dragged row is found again from
  // where the drag began.
  const int row = ListBoxItemFromPoint(*drag.source, drag.source->ScreenToClient(drag.start));
  if (source == lists_.end() || row < 0) return;
  const Entry dragged{List(source - lists_.begin()), size_t(row)};
  const auto target = listAt(drag.current);
  if (target) lists_[*target].SetFocus();
  if (!target) {
    if (windowFromPoint(drag.current) != &tree_) return;
    // removeSelected works on the selection, which may be on another row by now.
    select(dragged);
    removeSelected();
  } else if (*target != dragged.list) {
    // The row that dragOver has selected: row 1 gives place 2, and no row gives the end.
    const int behind = lists_[*target].GetCurSel();
    moveTo(*target, behind < 0 ? SIZE_MAX : size_t(behind) + 1, dragged);
  } else if (const int to = ListBoxItemFromPoint(*source, source->ScreenToClient(drag.current)); to >= 0) {
    // The entry takes the very row it was dropped on. A drop on no row changes nothing.
    move(dragged, size_t(to));
    fill(dragged.list);
    select(Entry{dragged.list, size_t(to)});
  }
}

void VCrossTabPage::changeOptions() {
  const auto entry = selected();
  if (!entry || entry->list == Summaries) return;
  RDGroupOptions& options = groups(entry->list)[entry->row].options;
  // The user edits a copy, which replaces the options only if askForGroup succeeds.
  GroupDesign design{options};
  const GroupingUse use = entry->list == Rows ? GroupingUse::CrossTabRow : GroupingUse::CrossTabColumn;
  if (askForGroup(this, report_, use, design)) options = design.options;
}

// The first or last rows, by a summary. Columns are never cut.
void VCrossTabPage::rankGroups() {
  // Pointers to the options in grid_, beside copies in the same order for the dialog. Rows must be
  // neither added nor removed until the copies are written back, or the pointers would dangle.
  std::vector<RDGroupOptions*> edited;
  QMOwnerArray<RDGroupOptions> options;
  for (VCrossTabGroupDescription& group : groups(Rows)) {
    edited.push_back(&group.options);
    options.Add(std::make_unique<RDGroupOptions>(group.options));
  }
  // Keeps the order of grid_.summaries, as rankingSummary is an index into these.
  std::vector<SummaryOperands> summaries;
  for (const VCrossTabSummarizedField& summary : grid_.summaries)
    summaries.push_back({.field = summary.field.get(),
                         .operation = summary.operation,
                         .second = summary.secondField.get(),
                         .parameter = summary.parameter});
  if (!RunCrossTabTopNExpert(this, options, summaries)) return;
  for (size_t i = 0; i < edited.size(); ++i) *edited[i] = *options[int32_t(i)];
}

void VCrossTabPage::changeSummary() {
  const auto entry = selected();
  if (!entry || entry->list != Summaries) return;
  // A reference into the vector, so fill, which may remove summaries, has to wait until the last
  // write through it.
  VCrossTabSummarizedField& summary = grid_.summaries[entry->row];
  SummaryDesign design;
  design.field.Set(summary.field.get());
  design.choice = {
      .operation = summary.operation, .second = summary.secondField.get(), .parameter = summary.parameter};
  design.second.Set(summary.secondField.get());
  const auto chosen = askForSummary(this, report_, GroupingUse::ChangeSummary, std::move(design));
  if (!chosen) return;
  // The summarized field itself is not written back; just its operation, parameter and second
  // field change.
  summary.operation = chosen->choice.operation;
  summary.parameter = chosen->choice.parameter;
  summary.secondField.Set(chosen->second.get());
  fill(Summaries);
  select(entry);
}

// ---- Formulas

RDFormulaFieldDefinition* VCrossTabPage::selectedFormula() const {
  VFieldListItem* item = selectedItem();
  const auto entry = selected();
  // A tree item goes before a list entry, and one that is no report field gives null. So do
  // formulas not of the Named kind. UpdateControls enables the button by this answer, and
  // editFormula edits what it finds.
  RDFieldDefinition* field = item    ? (item->IsReportField() ? item->GetField() : nullptr)
                             : entry ? fieldOf(*entry)
                                     : nullptr;
  auto* formula = dynamic_cast<RDFormulaFieldDefinition*>(field);
  return formula && formula->GetFormulaKind() == FLFormulaKind::Named ? formula : nullptr;
}

void VCrossTabPage::makeFormula() {
  if (MakeNamedFormula(this, report_.GetFieldManager())) showFormulas();
}

void VCrossTabPage::editFormula() {
  if (RDFormulaFieldDefinition* formula = selectedFormula()) {
    // The formula is not used after this call, as the editor may have removed it.
    EditNamedFormula(this, *formula);
    showFormulas();
  }
}

// The editor may have renamed any formula, made others and removed some, and a number may be a text now.
void VCrossTabPage::showFormulas() {
  const auto entry = selected();
  if (auto e = fields_.FillTree(tree_, /*sorted=*/false)) QMReportError(e, this);
  // Runs before fill, which shows the operations. A sum over a formula that now gives a text is
  // replaced by the usual summary for such a field. A summary without a field is left for fill to
  // remove.
  for (VCrossTabSummarizedField& summary : grid_.summaries)
    if (summary.field && !IsPossible({summary.field.get(), summary.operation, summary.secondField.get()}))
      summary = newCrossTabSummary(*summary.field);
  for (List list : {Columns, Rows, Summaries}) fill(list);
  // Restores the row number, not the entry: after removals it may hold another entry, or lie past
  // the end and select nothing.
  if (entry && entry->row < size_t(lists_[entry->list].GetCount())) select(entry);
}

}  // namespace vr
