/*
 * Lets the user pick fields from a tree and turns them into the conditions and values of the
 * sheet's DetailChoice. Buttons and drops lead to the same methods, which change the choice and
 * then fill the list concerned from it. A row in either list is therefore an index into the
 * matching vector, and each change of a vector must be followed by a new listing. UpdateControls
 * derives what is enabled from the choice and the selections, then tells the sheet.
 */
#include <algorithm>

#include "designer/common/browse_field.h"
#include "designer/common/field_values.h"
#include "designer/dragging/detail_field_list.h"
#include "designer/dragging/drag_drop_tree.h"
#include "designer/dragging/list_selection.h"
#include "designer/experts/chart/data_panel.h"
#include "designer/fields/field_tree_filler.h"
#include "designer/fields/tree_ids.h"
#include "designer/grouping/grouping_sheet.h"
#include "designer/sorting/group_sort_expert.h"
#include "dialogs/chart-expert.h"
#include "framework/app/message.h"
#include "framework/controls/combo_boxes.h"
#include "platform/window/pointer.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "text_ids.h"

namespace vr {
namespace {

using Mode = DetailChoice::Mode;
using DroppedItems = QMPtrArray<VFieldListItem>;

// The first number is a text id, not a button: the combo box shows these texts, and chosen() finds
// the mode again through the same table.
constexpr ChoiceOf<Mode> kModes[] = {{uint16_t(textId::onChangeOf), Mode::OnChange},
                                     {uint16_t(textId::forEachRecord), Mode::EachRecord},
                                     {uint16_t(textId::forAllRecords), Mode::AllRecords}};

// What is only known while printing can be shown, unless it changes variables: the chart would do so again.
bool canBeCharted(VFieldListItem& item) {
  const FieldReference field(nullptr, item.GetField(false));  // Using a formula compiles it.
  if (!field) return true;  // a heading, a table, or a column that the report does not use yet
  // A chart draws numbers, so a summary such as the maximum of a name is left out of the tree.
  if ((field->IsSummaryField() || field->IsRunningTotalField()) && !field->IsNumeric()) return false;
  // Such a formula has the same value for all records.
  if (field->IsFormulaField() && field->IsEvaluatedBeforeReadingRecords()) return false;
  // The search goes through summaries, so a sum over a formula that changes variables is refused
  // like the formula itself.
  FieldCollector used;
  field.EnumerateFields(used, {.throughSummaries = true});
  return std::ranges::none_of(used,
                              [](const RDFieldDefinition* other) { return other->HasPrintTimeState(); });
}

// The "On change of" fields. Those of the tree can be dropped on it.
class ConditionList : public VFieldDragListBox {
 public:
  // Both are called without a test, and an empty std::function throws, so the owner has to set
  // them before a drop can arrive.
  std::function<bool()> canTake;
  std::function<void(const DroppedItems&)> take;

 protected:
  intptr_t OnMessage(const Msg& m) override {
    // While conditions do not count, the answer is no and the drop is refused before any items are
    // looked at.
    if (m.id == QM_QUERY_DROP) return canTake();
    if (m.id != QM_DROP) return VFieldDragListBox::OnMessage(m);
    if (m.lParam) take(*reinterpret_cast<const DroppedItems*>(m.lParam));
    return 0;
  }
};

// The panel for a chart of records: its "On change of" fields and its values, both picked from a tree.
class VChartExpertDataDetailOptions : public ChartDataPanel {
 public:
  // The filler gets its report and filter here, before OnInitDialog creates the tree that draws on
  // it.
  explicit VChartExpertDataDetailOptions(VChartExpertSheet& sheet) : ChartDataPanel(kTemplate, sheet) {
    fields_.SetReport(&sheet.report().GetFieldManager());
    fields_.SetFilter(canBeCharted);
  }

 private:
  using enum chartDetailPanel::Id;
  static constexpr uint16_t kFieldTree = kChartFieldTreeId;  // It lies over kFields.

  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  DetailChoice& choice() const { return sheet_.choice().details; }
  // Read from the tree at each call, so it follows the selection and need not be kept up to date.
  DroppedItems offered() const {
    return selectedFieldItems(tree_, [](VFieldListItem& item) { return item.GetField(); });
  }
  bool canAddConditions(const DroppedItems&) const;
  bool canAddValues() const;
  std::optional<size_t> onlyCondition() const { return onlyRow(conditions_); }
  std::optional<size_t> onlyValue() const { return onlyRow(values_); }
  // One selected row gives its index; none, or two and more, give nothing. Commands that work on a
  // single entry use this as their guard.
  static std::optional<size_t> onlyRow(const CListBox& list) {
    const std::vector<int> rows = selectedRows(list);
    return rows.size() == 1 ? std::optional(size_t(rows[0])) : std::nullopt;
  }
  RDFieldDefinition* browsedField() const;

  void listConditions();
  void listValues();
  void addConditions(const DroppedItems&);
  void removeConditions();
  void addValues(const DroppedItems&);
  void removeValues();
  void changeMode();
  void changeSummarizing();
  void chooseOperation();
  void chooseOrder();
  void chooseTopN();
  DragAnswer answerTo(const VFieldDrag&);
  void drop(const VFieldDrag&);

  VFieldTreeFiller fields_{FieldListing::All};
  // Members are built in the order of declaration and the tree takes the filler, so fields_ must
  // stay above it.
  VDragDropTree tree_{fields_};
  ConditionList conditions_;
  VDetailFieldDragListBox values_;
  QMComboBox mode_;
};

// ---- What is shown

bool VChartExpertDataDetailOptions::OnInitDialog() {
  constexpr uint32_t kStyle = WS_CHILD | WS_VISIBLE | WS_TABSTOP | TVS_HASBUTTONS | TVS_LINESATROOT;
  if (tree_.Create(kStyle, {}, this, kFieldTree, /*multiSelect=*/true)) PlaceOver(kFields, tree_);
  conditions_.SubclassDlgItem(kConditions, *this);
  conditions_.canTake = [this] {
    return choice().mode == Mode::OnChange;
  };
  // This drop reaches the list and not the panel's OnMessage, so the controls are updated here by
  // hand.
  conditions_.take = [this](const DroppedItems& items) {
    addConditions(items);
    UpdateControls();
  };
  values_.SubclassDlgItem(kValues, *this);
  values_.canDrag = false;
  mode_.SubclassDlgItem(kMode, *this);
  return ChartDataPanel::OnInitDialog();
}

void VChartExpertDataDetailOptions::DoDataExchange(CDataExchange& x) {
  if (x.save) return;  // The choice has what the user did.
  // The mode is shown before the lists, but they read it from the choice and not from the combo
  // box.
  DDX_Choice(x, kMode, choice().mode, kModes);
  listConditions();
  listValues();
}

void VChartExpertDataDetailOptions::listConditions() {
  conditions_.ResetContent();
  // A condition without a field still gets a row, or the rows below it would no longer match their
  // indices.
  for (const ChartCondition& condition : choice().conditions) {
    const RDFieldDefinition* field = condition.options.GetConditionField();
    // The direction is added to the id of the first letter, so the texts must lie in the order of
    // the directions: direction 1 takes the second text.
    const auto letter = textId::sortLetters + uint32_t(condition.options.GetSortDirection());
    conditions_.AddString((field ? FieldDisplayName(*field, true) : "") + " - " + resourceText(letter));
  }
}

void VChartExpertDataDetailOptions::listValues() {
  values_.ResetContent();
  // A value that is shown as it is appears under its field's name, the others under that of their
  // summary.
  for (const ChartValue& value : choice().values) values_.AddString(value.GetName(!choice().Shows(value)));
}

// ---- What can be done

bool VChartExpertDataDetailOptions::canAddConditions(const DroppedItems& items) const {
  // More fields than fit are refused as a whole, since AddCondition would let each surplus one
  // overwrite the last. One unsuitable field also refuses the rest.
  return !items.IsEmpty() && size_t(items.GetSize()) <= DetailChoice::kMostConditions &&
         std::ranges::all_of(
             items, [&](VFieldListItem* item) { return choice().TakesCondition(*item->GetField()); });
}

bool VChartExpertDataDetailOptions::canAddValues() const {
  const DroppedItems items = offered();
  // The button needs each selected field to be suitable, whereas addValues passes over those that
  // are not.
  return !items.IsEmpty() && std::ranges::all_of(items, [&](VFieldListItem* item) {
    return choice().TakesValue(*item->GetField());
  });
}

// The selected condition, else the selected field.
RDFieldDefinition* VChartExpertDataDetailOptions::browsedField() const {
  RDFieldDefinition* field = nullptr;
  // A single selected condition settles the matter: if its field is missing or cannot be browsed,
  // the tree is not asked.
  if (const auto condition = onlyCondition())
    field = choice().conditions[*condition].options.GetConditionField();
  else if (const DroppedItems items = offered(); items.GetSize() == 1)
    field = items[0]->GetField();
  return field && CanBrowseField(*field) ? field : nullptr;
}

void VChartExpertDataDetailOptions::UpdateControls() {
  const bool onChange = choice().mode == Mode::OnChange;
  const std::optional<size_t> condition = onlyCondition(), value = onlyValue();
  // Points into the vector, so it holds only until the values change.
  const ChartValue* shown = value ? &choice().values[*value] : nullptr;
  enable(kConditions, onChange);
  enable(kAddCondition, canAddConditions(offered()));
  enable(kRemoveCondition, onChange && !selectedRows(conditions_).empty());
  // Groups are ranked by values, so one is needed. The mode needs no test here or for the order:
  // outside OnChange the conditions are put aside and no row can be selected.
  enable(kTopN, condition && !choice().values.empty());
  enable(kOrder, condition.has_value());
  enable(kBrowse, browsedField());
  enable(kAddValue, canAddValues());
  enable(kRemoveValue, !selectedRows(values_).empty());
  enable(kRemoveAllValues, !choice().values.empty());
  // A value already shown as it is keeps the box enabled, even if its field is not numeric, so
  // that the user can switch back to a summary.
  enable(kAsItIs, onChange && shown && (shown->CanShowAsItIs() || !shown->summarized));
  setChecked(kAsItIs, shown && !shown->summarized);
  enable(kSetOperation, onChange && shown && shown->summarized);
  sheet_.OnDataChanged();
}

intptr_t VChartExpertDataDetailOptions::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kMode, CBN_SELCHANGE): changeMode(); return 0;
    case command(kAddCondition): addConditions(offered()); return 0;
    case command(kRemoveCondition): removeConditions(); return 0;
    // Selecting in one list clears the other, so that "Browse" and the buttons refer to one entry
    // at a time.
    case command(kConditions, LBN_SELCHANGE): clearSelection(values_); return 0;
    case command(kOrder): chooseOrder(); return 0;
    case command(kTopN): chooseTopN(); return 0;
    case command(kAddValue): addValues(offered()); return 0;
    case command(kRemoveValue): removeValues(); return 0;
    case command(kRemoveAllValues):
      choice().ClearValues();
      listValues();
      return 0;
    case command(kValues, LBN_SELCHANGE): clearSelection(conditions_); return 0;
    case command(kAsItIs): changeSummarizing(); return 0;
    case command(kSetOperation): chooseOperation(); return 0;
    case command(kBrowse):
      if (RDFieldDefinition* field = browsedField()) BrowseFieldData(this, *field);
      return 0;
    case VM_FIELD_DRAG: return intptr_t(answerTo(dragIn(m)));
    case VM_FIELD_DROP: drop(dragIn(m)); return 0;
    // The list of the values hands its drops on; nothing else here takes one.
    case QM_QUERY_DROP: return std::exchange(values_.changedByDrag, false);
    // Reading the flag also clears it, so one setting by the list serves one message, and a later
    // drop from elsewhere is not taken for the list's own.
    case QM_DROP:
      if (std::exchange(values_.changedByDrag, false) && m.lParam)
        addValues(*reinterpret_cast<const DroppedItems*>(m.lParam));
      return 0;
  }
  return ChartDataPanel::OnMessage(m);
}

// ---- "On change of"

void VChartExpertDataDetailOptions::addConditions(const DroppedItems& items) {
  // Tested again, because a drop gets here without passing the button's enabled state.
  if (!canAddConditions(items)) return;
  for (VFieldListItem* item : items) choice().AddCondition(*item->GetField());
  listConditions();
}

void VChartExpertDataDetailOptions::removeConditions() {
  const std::vector<int> rows = selectedRows(conditions_);
  // Rows ascend, so erasing from the end keeps the earlier ones right: with rows 0 and 2, erasing
  // 0 first would turn 2 into the wrong condition. The sorts go with their condition.
  for (size_t i = rows.size(); i--;) choice().conditions.erase(choice().conditions.begin() + rows[i]);
  listConditions();
}

void VChartExpertDataDetailOptions::chooseOrder() {
  const std::optional<size_t> row = onlyCondition();
  if (!row) return;
  // The dialog works on a copy, so cancelling leaves the condition as it was. Afterwards only the
  // options are taken back; the sorts by value belong to chooseTopN.
  GroupDesign design{choice().conditions[*row].options};
  if (!askForGroup(this, sheet_.report(), GroupingUse::ChartSort, design)) return;
  choice().conditions[*row].options = design.options;
  listConditions();
  // Filling the list has dropped the selection, so the row is selected again for the next command.
  addToSelection(conditions_, int(*row));
}

// The groups are sorted by the shown values.
void VChartExpertDataDetailOptions::chooseTopN() {
  // Each condition becomes a group for the dialog, and its answer is turned back into options and
  // sorts. Nothing is written to the choice before the dialog is confirmed.
  const std::vector<ChartValue>& values = choice().values;
  QMOwnerArray<GroupWizardInfo> groups;
  for (const ChartCondition& condition : choice().conditions) {
    auto& summaries = groups.Add(std::make_unique<GroupWizardInfo>(condition.options)).summaries;
    // Sorts in force come first, in their order, then the remaining values as not sorted. With
    // three values and a sort on value 2, the rows are 2, 0, 1.
    std::vector<ChartCondition::Sort> rows = condition.sorts;
    for (size_t i = 0; i < values.size(); ++i)
      if (!std::ranges::count(rows, i, &ChartCondition::Sort::value))
        rows.push_back({i, GroupWizardSortItem::kNotSorted});
    for (const ChartCondition::Sort& row : rows)
      summaries.Add(std::make_unique<GroupWizardSortItem>(SummaryOperands{values[row.value].summary.get()}))
          .sortDirection = row.direction;
  }
  if (!RunTopNSortDialog(this, groups)) return;
  for (size_t i = 0; i < choice().conditions.size(); ++i) {
    // Group i is taken as condition i, so the dialog must leave the groups in their order.
    ChartCondition& condition = choice().conditions[i];
    condition.options = groups[int32_t(i)]->options;
    condition.sorts.clear();
    // The order of the dialog's items becomes the order of the sorts. A value is recognized by the
    // address of its summary, which works because makeObjectSummary creates a separate field for
    // each value, even for equal operands.
    for (const auto& item : groups[int32_t(i)]->summaries)
      for (size_t value = 0; value < values.size(); ++value)
        if (item->IsSorted() && item->GetField() == values[value].summary.get())
          condition.sorts.push_back({value, item->sortDirection});
  }
}

// A drag within the list changes the order; one to the tree removes the field.
DragAnswer VChartExpertDataDetailOptions::answerTo(const VFieldDrag& drag) {
  // The point must lie on a row: the empty space below the last one gives no index, and so no
  // move.
  const bool isInList = ListBoxItemFromPoint(conditions_, conditions_.ScreenToClient(drag.current)) >= 0;
  const CWnd* under = windowFromPoint(drag.current);
  return isInList ? DragAnswer::Move : under == &tree_ ? DragAnswer::Drop : DragAnswer::None;
}

// Asks answerTo again, so the drop does what the pointer promised. A move needs exactly one
// selected condition, while a drop on the tree removes all that are selected.
void VChartExpertDataDetailOptions::drop(const VFieldDrag& drag) {
  const std::optional<size_t> row = onlyCondition();
  switch (answerTo(drag)) {
    case DragAnswer::Drop: removeConditions(); break;
    case DragAnswer::Move:
      if (row)
        choice().MoveCondition(
            *row, size_t(ListBoxItemFromPoint(conditions_, conditions_.ScreenToClient(drag.current))));
      listConditions();
      break;
    case DragAnswer::None: break;
  }
}

// ---- "Show value(s)"

void VChartExpertDataDetailOptions::addValues(const DroppedItems& items) {
  // The first failure ends the loop, but the values added before it stay, and the list is filled
  // in either case.
  for (VFieldListItem* item : items) {
    RDFieldDefinition* field = item->GetField();
    if (!field || !choice().TakesValue(*field)) continue;
    if (auto e = choice().AddValue(sheet_.report(), *field)) {
      QMReportError(e, this);
      break;
    }
  }
  listValues();
}

void VChartExpertDataDetailOptions::removeValues() {
  const std::vector<int> rows = selectedRows(values_);
  // Backwards as for the conditions; RemoveValue also renumbers the sorts at each step.
  for (size_t i = rows.size(); i--;) choice().RemoveValue(size_t(rows[i]));
  listValues();
}

void VChartExpertDataDetailOptions::changeSummarizing() {
  const std::optional<size_t> row = onlyValue();
  if (!row) return;
  // Just the flag changes. The summary is kept, so clearing the box brings back the same
  // operation.
  choice().values[*row].summarized = !isChecked(kAsItIs);
  listValues();
  addToSelection(values_, int(*row));
}

void VChartExpertDataDetailOptions::chooseOperation() {
  const std::optional<size_t> row = onlyValue();
  if (!row) return;
  // The design is made from the summary without a test for null; values get here through AddValue,
  // which adds one only once its summary has been made.
  ChartValue& value = choice().values[*row];
  const auto design =
      askForSummary(this, sheet_.report(), GroupingUse::ChangeSummary, designOf(*value.summary));
  if (!design) return;
  const SummaryOperands operands{design->field.get(), design->choice.operation, design->second.get(),
                                 design->choice.parameter};
  // The summary is replaced only if the new one could be made, so after an error the old one is
  // still shown. Of percentageOf only its presence counts here, because makeChartSummary builds
  // the whole from the same operands.
  if (auto e =
          makeChartSummary(sheet_.report(), operands, design->choice.percentageOf.has_value(), value.summary))
    QMReportError(e, this);
  listValues();
  addToSelection(values_, int(*row));
}

// ---- The mode

void VChartExpertDataDetailOptions::changeMode() {
  const auto mode = chosen(kMode, kModes);
  // Choosing the current mode again must not go through the values, as that could replace their
  // summaries.
  if (!mode || *mode == choice().mode) return;
  // Both lists are filled even after an error, for ChangeMode may already have put conditions
  // aside or removed values.
  if (auto e = choice().ChangeMode(sheet_.report(), *mode)) QMReportError(e, this);
  listConditions();
  listValues();
}

}  // namespace

std::unique_ptr<ChartDataPanel> makeChartDetailPanel(VChartExpertSheet& sheet) {
  return std::make_unique<VChartExpertDataDetailOptions>(sheet);
}

}  // namespace vr
