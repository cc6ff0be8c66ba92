/*
 * Lets the user choose the fields that group the records, and how each group is ordered and
 * formed. The base page handles the list of fields and calls the overrides that add, remove and
 * move entries, and these work directly on the groups of the settings. The controls below the list
 * belong to the selected group, and shown_ tells which group they were filled from. When the
 * selection differs from it, UpdateControls fills them again before it reads them. Named groups
 * are edited in named_ and written back to the group's options from there.
 */
#include "designer/experts/pages/group_page.h"

#include "charts/chart/chart_style.h"
#include "designer/controls/dialog_with_help.h"
#include "designer/experts/pages/group_changes.h"
#include "framework/app/message.h"
#include "report/definition/report_definition.h"

namespace vr {
namespace {

// What becomes of the values that no named group takes.
class VGroupOthersDialog : public DialogWithHelp {
 public:
  VGroupOthersDialog(CWnd* parent, OthersMode mode, std::string name)
      : DialogWithHelp(parent, kTemplate), mode(mode), name(std::move(name)) {}

  // Both members hold the initial values when the dialog opens and the user's choice after
  // DoModal.
  OthersMode mode;
  std::string name;  // of their common group

 private:
  using enum groupOthersDialog::Id;
  static constexpr int kMostLength = 255;

  void DoDataExchange(CDataExchange& x) override {
    constexpr ChoiceOf<OthersMode> kModes[] = {{kDiscard, OthersMode::Discarded},
                                               {kTogether, OthersMode::Together},
                                               {kOwnGroups, OthersMode::OwnGroups}};
    DialogWithHelp::DoDataExchange(x);
    DDX_Radio(x, mode, kModes);
    DDX_Text(x, kName, name, kMostLength);
  }
  // A name is needed only when the remaining values form one common group.
  void UpdateControls() override { enable(kName, isChecked(kTogether)); }
};

// The periods that the step offers. Those of a time are offered only where a group is inserted or changed.
std::vector<uint16_t> conditionTexts(FieldType type) {
  return type == FieldType::Time ? std::vector<uint16_t>() : groupConditionTexts(type);
}

}  // namespace

ChooseGroupPageDialog::ChooseGroupPageDialog(CWnd* expert, ReportExpertInfo& settings)
    : FieldListPage(kTemplate, expert, settings, {kTree, kBrowse, kAdd, kRemove, kGroups}) {}

bool ChooseGroupPageDialog::OnInitDialog() {
  // The helpers for the named groups are set up before the base class initialises the page.
  named_.Setup();
  namedList_.Setup();
  const bool focusFree = FieldListPage::OnInitDialog();
  // A group that the report has without a summary is to stay so.
  if (!settings_.snapshot)
    for (auto& group : settings_.groups) proposeSummaries(*group);
  ListEntries(0);
  return focusFree;
}

// A value for a named group counts without "Add" when the user goes on.
void ChooseGroupPageDialog::DoDataExchange(CDataExchange& x) {
  FieldListPage::DoDataExchange(x);
  GroupWizardInfo* group = x.save ? selectedGroup() : nullptr;
  // named_ holds the named groups of shown_. If another group were selected by now, they would end
  // up in the wrong options.
  if (group && group == shown_ && chosenForming().direction == vrSpecifiedOrder && named_.AddRemainingValue())
    group->options.SetSpecifiedGroups(&named_.GetGroups());
}

// ---- The groups
//
// Percentages and the chart name groups by their places. Whoever adds, removes or moves a group makes a
// GroupPlaces first; when that goes, it brings these places up to date.

std::vector<RDFieldDefinition*> ChooseGroupPageDialog::GetListedFields() const {
  // Keeps the order of the groups, so that a row of the list is also an index into
  // settings_.groups.
  std::vector<RDFieldDefinition*> fields;
  for (auto& group : settings_.groups) fields.push_back(group->options.GetConditionField());
  return fields;
}

GroupWizardInfo* ChooseGroupPageDialog::selectedGroup() const {
  const int row = GetSelectedEntry();
  return row < 0 ? nullptr : settings_.groups[row];
}

FieldType ChooseGroupPageDialog::fieldType() const {
  // A group has to be selected, as the answer is not checked for null.
  return selectedGroup()->options.GetConditionField()->GetValueType();
}

// A field heads only one group.
int ChooseGroupPageDialog::AddEntry(RDFieldDefinition& field, int place) {
  // For a field that already heads a group the answer is the row of that group, and place is
  // ignored.
  const std::vector<RDFieldDefinition*> present = GetListedFields();
  const auto same = std::ranges::find(present, &field);
  if (same != present.end()) return int(same - present.begin());
  auto group = std::make_unique<GroupWizardInfo>(RDGroupOptions(&field));
  proposeSummaries(*group);
  // Constructed before the insertion and destroyed on return, when the new group already counts. A
  // percentage of group 1 thus becomes one of group 2 if the new group goes in front of it.
  const GroupPlaces places(settings_);
  settings_.groups.InsertAt(At{place}, std::move(group));
  return place;
}

void ChooseGroupPageDialog::proposeSummaries(GroupWizardInfo& group) {
  // Proposes a sum with a grand total for each numeric record field, but only for a group that has
  // no summaries yet. Choices already made are not touched.
  if (!group.summaries.IsEmpty()) return;
  for (const FieldReference& field : settings_.fields)
    if (field && field->IsNumericRecordField())
      group.summaries.Add(std::make_unique<GroupWizardSortItem>(SummaryOperands{field.get(), vrSTSum},
                                                                SummaryUses{.grandTotal = true}));
}

// A chart cannot stay when a group goes that it shows, or in which it stands.
void ChooseGroupPageDialog::RemoveEntry(int row) {
  const ChartChoice& chart = settings_.chart.choice;
  // Counts the groups from the outside that the chart depends on. If its innermost group is at
  // index 1, needed is 2: removing row 0 or 1 drops the chart, removing row 2 keeps it. A chart of
  // another layout needs only the groups around it.
  const size_t needed =
      chart.layout == ValueGridKind::Group ? chart.groups.GetInnermostGroup(chart.place) + 1 : chart.place;
  if (size_t(row) < needed) settings_.chart.style = nullptr;
  const GroupPlaces places(settings_);
  // The group may be the one shown. Forgetting it before the deletion keeps shown_ from pointing
  // to a deleted object and makes the next update fill the controls again.
  shown_ = nullptr;
  settings_.groups.DeleteAt(row);
}

void ChooseGroupPageDialog::MoveEntry(int from, int to) {
  const GroupPlaces places(settings_);
  // The group is taken out first, so to counts in the list without it. Moving row 0 of A, B, C to
  // 2 gives B, C, A.
  settings_.groups.InsertAt(At{to}, settings_.groups.RemoveAt(from));
}

// ---- What is shown

void ChooseGroupPageDialog::UpdateControls() {
  FieldListPage::UpdateControls();
  GroupWizardInfo* group = selectedGroup();
  // Has to come before chosenForming(), which reads the combo boxes that showGroup() fills.
  if (group != shown_) showGroup();
  const bool isSpecified = group && chosenForming().direction == vrSpecifiedOrder;
  // By now named_ belongs to the selected group, so its list can be stored with each update.
  if (isSpecified) group->options.SetSpecifiedGroups(&named_.GetGroups());

  const int row = GetSelectedEntry();
  enable(kUp, row > 0);
  enable(kDown, group && row + 1 < settings_.groups.GetSize());
  show({kOrderLabel, kOrder}, group);
  // The tests for a group come first because fieldType() needs one. A type without condition
  // texts, such as a time, gets no combo box.
  show({kConditionLabel, kCondition}, group && !isSpecified && !conditionTexts(fieldType()).empty());
  show({kValue, kAddValue, kDeleteNamed, kNamed, kNewNamed, kEditNamed, kOthers}, isSpecified);
  enable({kDeleteNamed, kEditNamed, kOthers}, isSpecified && named_.GetCount());
  const bool hasContent = !settings_.fields.empty() || !settings_.groups.IsEmpty();
  SendWizardCommand(GetParent(), settings_.IsPageComplete(ReportExpertInfo::Fields, hasContent));
}

// Fills the controls from the options of the selected group. Without a selection the combo boxes
// stay empty and shown_ becomes null.
void ChooseGroupPageDialog::showGroup() {
  shown_ = selectedGroup();
  auto &orders = control<CComboBox>(kOrder), &conditions = control<CComboBox>(kCondition);
  orders.ResetContent();
  conditions.ResetContent();
  if (!shown_) return;
  const RDGroupOptions& options = shown_->options;
  // The stored values pass through the same rule as a choice of the user, so that the rows
  // selected below suit the type of the field.
  const GroupForming forming =
      afterChoosingOrder(fieldType(), {options.GetSortDirection(), options.GetCondition()});
  for (const auto& order : kGroupOrders) orders.AddString(resourceText(order.id));
  orders.SetCurSel(rowOfGroupOrder(forming.direction));
  for (const uint16_t text : conditionTexts(fieldType())) conditions.AddString(resourceText(text));
  // The condition is itself the row in the list, which is why chosenForming() can return the
  // selected row as the condition.
  conditions.SetCurSel(forming.condition);
  named_.Show(options, 0);
}

// ---- What the user does

intptr_t ChooseGroupPageDialog::OnMessage(const Msg& m) {
  RDReportDefinition& report = settings_.GetReportDefinition();
  switch (m.key()) {
    case command(kUp): MoveSelectedEntry(-1); return 0;
    case command(kDown): MoveSelectedEntry(1); return 0;
    case command(kOrder, CBN_SELCHANGE):
      chooseForming(afterChoosingOrder(fieldType(), chosenForming()));
      return 0;
    case command(kCondition, CBN_SELCHANGE):
      chooseForming(afterChoosingCondition(fieldType(), chosenForming()));
      return 0;
    case command(kAddValue): named_.AddValue(); return 0;
    case command(kNewNamed): named_.DefineNew(report); return 0;
    case command(kEditNamed):
    case command(kNamed, LBN_DBLCLK): named_.EditSelected(report); return 0;
    case command(kDeleteNamed): named_.DeleteSelected(); return 0;
    case command(kOthers): changeOthers(); return 0;
  }
  // A drag and a drop arrive with the same data. The flag tells whether to answer only if dropping
  // is possible, or to move the group.
  if (m.id == VM_FIELD_DRAG) return dragNamedGroup(dragIn(m), false);
  if (m.id == VM_FIELD_DROP) return dragNamedGroup(dragIn(m), true);
  return FieldListPage::OnMessage(m);
}

GroupForming ChooseGroupPageDialog::chosenForming() const {
  const int order = selectedRow(kOrder);
  // An empty combo box has no selected row. The order then counts as ascending and the condition
  // as 0.
  return {order < 0 ? vrAscendingOrder : kGroupOrders[order].value, std::max(selectedRow(kCondition), 0)};
}

void ChooseGroupPageDialog::chooseForming(GroupForming chosen) {
  GroupWizardInfo* group = selectedGroup();
  if (!group) return;
  group->options.SetCondition(chosen.condition);
  group->options.SetSortDirection(chosen.direction);
  // The rule applied by the caller may have changed the other value as well, so both combo boxes
  // are filled again.
  showGroup();
}

void ChooseGroupPageDialog::changeOthers() {
  RDGroupOptions& options = selectedGroup()->options;
  // Works on a copy, so that cancelling the dialog leaves the named groups as they are.
  RDValueRangeList groups = named_.GetGroups();
  VGroupOthersDialog dialog(this, groups.othersMode, options.GetSpecifiedOthersName());
  if (dialog.DoModal() != IDOK) return;
  groups.othersMode = dialog.mode;
  options.SetSpecifiedGroups(&groups);
  if (dialog.mode == OthersMode::Together) options.SetSpecifiedOthersName(dialog.name);
  // Loads the new mode into named_ too. Otherwise the next UpdateControls would write the list
  // with the old mode back into the options. The selected row is kept.
  named_.Show(options, named_.GetSelected());
}

// The dragged group takes the place of the one on which it is dropped.
intptr_t ChooseGroupPageDialog::dragNamedGroup(const VFieldDrag& drag, bool dropped) {
  const int place = ListBoxItemFromPoint(namedList_, namedList_.ScreenToClient(drag.current));
  // During the drag the answer tells whether the pointer is over an item of the list.
  if (!dropped) return intptr_t(place < 0 ? DragAnswer::None : DragAnswer::Move);
  named_.MoveSelectedTo(place);
  return 0;
}

// The page deletes itself when its window goes.
VWizardPageDialog* makeExpertGroupPage(CWnd* expert, ReportExpertInfo& settings) {
  return new ChooseGroupPageDialog(expert, settings);
}

}  // namespace vr
