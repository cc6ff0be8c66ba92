/*
 * Lets the user build the summaries of one group at a time, with a tab for each group and a row
 * for each summary. `group_` picks the list being edited, and `shown_` is the summary that the
 * lower controls describe. UpdateControls compares `shown_` with the selected row and refills
 * those controls when they differ. Choices go into the settings as they are made, except the typed
 * number, which UpdateData checks and stores before the user changes the row, the tab or the page.
 */
#include "designer/experts/pages/total_page.h"

#include "designer/experts/pages/group_changes.h"
#include "designer/fields/database_items.h"
#include "designer/grouping/summary_design.h"
#include "designer/sorting/summary_choices.h"
#include "framework/app/message.h"
#include "report/definition/report_definition.h"
#include "report/fields/summary_kinds.h"
#include "text_ids.h"

namespace vr {

ChooseTotalPageDialog::ChooseTotalPageDialog(CWnd* expert, ReportExpertInfo& settings)
    : FieldListPage(kTemplate, expert, settings, {kTree, kBrowse, kAdd, kRemove, kSummaries}) {
  fields_.SetReport(&settings.GetReportDefinition().GetFieldManager());
  second_.onMove = [this](VFieldListItem*, VFieldListItem*) {
    chooseSecond();
  };
}

bool ChooseTotalPageDialog::OnInitDialog() {
  tabs_.Setup();
  for (auto& group : settings_.groups)
    tabs_.InsertItem(tabs_.GetItemCount(), group->options.GetConditionField()->GetFormulaName());
  tabs_.SetCurSel(group_);
  ErrorCode failure = fields_.BuildItems();
  if (!failure) failure = ExpandAllTableItems(fields_.GetItems());
  if (failure) QMReportError(failure, this);
  second_.Setup();
  // FillFields works on the items of `fields_`, so they have to be built before this.
  second_.FillFields(FieldComboBox::Offer::NumericFields, fields_.GetItems());
  const bool focusFree = FieldListPage::OnInitDialog();
  ListEntries(0);
  return focusFree;
}

// ---- The summaries of the group

std::vector<RDFieldDefinition*> ChooseTotalPageDialog::GetListedFields() const {
  // Row n of the list is summary n of the group. selectedSummary relies on this when it uses the
  // row as an index.
  std::vector<RDFieldDefinition*> fields;
  for (auto& summary : summaries()) fields.push_back(summary->GetField());
  return fields;
}

GroupWizardSortItem* ChooseTotalPageDialog::selectedSummary() const {
  const int row = GetSelectedEntry();
  return row < 0 ? nullptr : summaries()[row];
}

bool ChooseTotalPageDialog::CanAdd(const RDFieldDefinition& field) const {
  return !GetSummaryOperations(field).empty();
}

// The new entry goes to the end, also when it is dropped elsewhere. It gets the operation of the present
// summary if its field can have that.
int ChooseTotalPageDialog::AddEntry(RDFieldDefinition& field, int) {
  const GroupPlaces places(settings_);
  const std::vector<VRSummaryType> offered = offeredSummaries(field);
  SummaryOperands summary{&field, offered.front()};
  // The whole present summary is copied, with its second field and parameter, and then only the
  // field is exchanged. If the new field does not offer that operation, the first one offered
  // stays.
  if (shown_ && std::ranges::count(offered, shown_->operation)) {
    summary = shown_->GetSummary();
    summary.field = &field;
  }
  summaries().Add(std::make_unique<GroupWizardSortItem>(summary, SummaryUses{.grandTotal = true}));
  // The row of the new entry: after 3 summaries the size is now 4 and the row 3.
  return summaries().GetSize() - 1;
}

void ChooseTotalPageDialog::RemoveEntry(int row) {
  const GroupPlaces places(settings_);
  // The array is about to delete a summary, and it may be this one. Without a shown summary
  // UpdateControls calls showSummary, whichever row is selected next.
  shown_ = nullptr;
  summaries().DeleteAt(row);
}

void ChooseTotalPageDialog::MoveEntry(int from, int to) {
  const GroupPlaces places(settings_);
  // `to` counts in the list without the moved entry: taking A from 0 to 2 in A, B, C leaves B, C
  // and then gives B, C, A.
  summaries().InsertAt(At{to}, summaries().RemoveAt(from));
}

// ---- What is shown

void ChooseTotalPageDialog::UpdateControls() {
  FieldListPage::UpdateControls();
  // Refilling only for another summary keeps a number that is being typed from being overwritten.
  if (!shown_ || selectedSummary() != shown_) showSummary();
  const SummaryArgument argument =
      shown_ ? summaryKindOf(shown_->operation).argument : SummaryArgument::OnlyField;
  show(kQuestion, argument != SummaryArgument::OnlyField);
  show(kSecond, argument == SummaryArgument::SecondField);
  show(kNumber, argument == SummaryArgument::Parameter);
  show({kPercentage, kPercentageOf}, argument == SummaryArgument::OnlyField);

  const bool isPercentage = shown_ && shown_->uses.isPercentage;
  const bool canBePercentage =
      shown_ && canShowPercentage(settings_.GetReportDefinition(), *shown_->GetField(), shown_->operation);
  enable(kOperation, control<CComboBox>(kOperation).GetCount() > 1);
  // An existing percentage stays enabled even where it could not be chosen now, so that it can be
  // switched off.
  enable(kPercentage, canBePercentage || isPercentage);
  enable(kPercentageOf, isPercentage);
  enable(kGrandTotal, shown_ && !isPercentage);
  setChecked(kPercentage, isPercentage);
  setChecked(kGrandTotal, shown_ && shown_->uses.grandTotal);
  SendWizardCommand(GetParent(), settings_.IsComplete());
}

void ChooseTotalPageDialog::showSummary() {
  // Set first, because listPercentages reads it.
  shown_ = selectedSummary();
  auto& operations = control<CComboBox>(kOperation);
  operations.ResetContent();
  listPercentages();
  if (!shown_) return;
  const std::vector<VRSummaryType> offered = offeredSummaries(*shown_->GetField());
  // Row n is offered[n]. chooseOperation asks for the same list again and relies on this order.
  for (VRSummaryType operation : offered)
    operations.AddString(resourceText(textId::summaryOperations + uint32_t(operation)));
  operations.SetCurSel(int(std::ranges::find(offered, shown_->operation) - offered.begin()));
  if (const uint32_t question = GetSummaryQuestion(shown_->operation).label)
    setText(kQuestion, resourceText(question));
  setText(kNumber, std::to_string(shown_->parameter));
  second_.SelectField(shown_->GetSummary().second);
}

// The groups around this one, the nearest first, and the report itself. Each row has its level. Groups that
// the report does not have yet are not offered, and a group that is new itself offers only the report.
void ChooseTotalPageDialog::listPercentages() {
  auto& wholes = control<CComboBox>(kPercentageOf);
  wholes.ResetContent();
  if (!shown_) return;
  const std::string description =
      DescribeSummary({.field = shown_->GetField(), .operation = shown_->operation});
  const auto add = [&](std::string_view whole, int32_t level) {
    const int row = wholes.AddString(std::string(whole) + " " + description);
    // Each row carries its level, because the row does not tell it: levels fall while rows rise,
    // and some groups may be left out.
    wholes.SetItemData(row, uintptr_t(level));
    if (level == shown_->uses.percentageBase) wholes.SetCurSel(row);
  };
  const bool isReports = settings_.snapshot && settings_.groups[group_]->existing;
  // Levels count from 1 and `group_` from 0, so the nearest outer group has the level `group_`.
  // For the third group, `group_` 2, the rows are level 2, level 1 and then 0, the report.
  for (int32_t level = isReports ? group_ : 0; level > 0; --level) {
    const std::string title = QMFormatMessage(textId::groupTitle, level).value_or("") + ":";
    if (settings_.groups[level - 1]->existing) add(title, level);
  }
  add(resourceText(textId::grandTotalHeading), 0);
}

// ---- What the user does

void ChooseTotalPageDialog::DoDataExchange(CDataExchange& x) {
  FieldListPage::DoDataExchange(x);
  // Only a summary with a parameter has a number to store. In the other direction showSummary
  // fills the box.
  if (!x.save || !shown_ || summaryKindOf(shown_->operation).argument != SummaryArgument::Parameter) return;
  DDX_Number(x, kNumber, shown_->parameter, GetSummaryQuestion(shown_->operation).least, kMostParameter);
}

intptr_t ChooseTotalPageDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case notify(kTabs, TCN_SELCHANGE): chooseGroup(); return 0;
    case command(kSummaries, LBN_SELCHANGE):
      // The row has already changed here, but `shown_` is still the summary before it, which
      // receives the typed number. If that number is refused, the list goes back to the old row.
      if (selectedSummary() != shown_ && !UpdateData(true)) ListEntries(summaries().Find(shown_));
      return 0;
    case command(kOperation, CBN_SELCHANGE): chooseOperation(); return 0;
    case command(kSecond, CBN_SELCHANGE): chooseSecond(); return 0;
    case command(kPercentage):
      control<CComboBox>(kPercentageOf).SetCurSel(0);  // of the nearest group
      choosePercentage();
      return 0;
    case command(kPercentageOf, CBN_SELCHANGE): choosePercentage(); return 0;
    case command(kGrandTotal): shown_->uses.grandTotal = isChecked(kGrandTotal); return 0;
  }
  return FieldListPage::OnMessage(m);
}

void ChooseTotalPageDialog::chooseGroup() {
  if (!UpdateData(true)) {
    // The tab control has already switched, so a refused number has to bring the old tab back.
    tabs_.SetCurSel(group_);
    return;
  }
  group_ = tabs_.GetCurSel();
  ListEntries(0);
}

void ChooseTotalPageDialog::chooseOperation() {
  const VRSummaryType operation = offeredSummaries(*shown_->GetField())[size_t(selectedRow(kOperation))];
  SummaryOperands summary{shown_->GetField(), operation, nullptr, GetSummaryQuestion(operation).proposed};
  if (summaryKindOf(operation).hasSecondField()) {
    second_.SelectField(nullptr);
    summary.second = second_.GetSelectedItem()->GetField();
  }
  // The new operation may be one that cannot be shown as a percentage, so it starts as a plain
  // value.
  shown_->uses.isPercentage = false;
  shown_->uses.percentageBase = 0;
  replaceShown(summary);
}

void ChooseTotalPageDialog::chooseSecond() {
  SummaryOperands summary = shown_->GetSummary();
  VFieldListItem* item = second_.GetSelectedItem();
  // An item without a field changes nothing, and the summary keeps its second field.
  summary.second = item ? item->GetField() : nullptr;
  if (summary.second) replaceShown(summary);
}

void ChooseTotalPageDialog::replaceShown(const SummaryOperands& summary) {
  const GroupPlaces places(settings_);
  // The object stays the same and only its operands change, so `shown_` remains valid. The
  // controls must be refilled afterwards, since the question, the number and the texts of the
  // percentages depend on the operands.
  shown_->SetSummary(summary);
  showSummary();
}

// A part of a whole has no total of its own.
void ChooseTotalPageDialog::choosePercentage() {
  auto& wholes = control<CComboBox>(kPercentageOf);
  shown_->uses.isPercentage = isChecked(kPercentage);
  shown_->uses.grandTotal = !shown_->uses.isPercentage;
  // Without a selected row, -1, the first row counts. Without a percentage the base goes back to
  // 0.
  shown_->uses.percentageBase =
      shown_->uses.isPercentage ? uint16_t(wholes.GetItemData(std::max(wholes.GetCurSel(), 0))) : 0;
}

VWizardPageDialog* makeExpertTotalPage(CWnd* expert, ReportExpertInfo& settings) {
  return new ChooseTotalPageDialog(expert, settings);
}

}  // namespace vr
