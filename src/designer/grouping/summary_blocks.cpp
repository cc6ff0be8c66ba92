/*
 * Fills and reads the controls by which the user designs a summary: the field, the operation with
 * its argument, the percentage, and the levels that show it. The choices live in the sheet's
 * SummaryDesign, through which the blocks also reach one another. Setup fills the controls from
 * it, OnCommand and the onMove callbacks take over what is chosen, and UpdateControls brings
 * dependent controls and values in line. So OperationBlock notices a new field by comparing the
 * design's with the one whose operations it listed, and LevelsBlock gives up its further levels
 * once a percentage is set.
 */
#include "designer/grouping/summary_blocks.h"

#include <charconv>

#include "designer/grouping/grouping_sheet.h"
#include "designer/sorting/summary_choices.h"
#include "framework/app/message.h"
#include "report/definition/report_definition.h"
#include "report/fields/summary_kinds.h"
#include "text_ids.h"

namespace vr {

// ---- The field

SummarizedFieldBlock::SummarizedFieldBlock(GroupingPage& page, RVGroupingFieldSheet& sheet)
    : GroupingBlock(page, sheet), field_(&page, kField) {
  field_.onMove = [this](VFieldListItem*, VFieldListItem*) {
    chooseField();
    page_.UpdateControls();
  };
}

void SummarizedFieldBlock::Setup() {
  const RDFieldDefinition* given = sheet_.summary().field.get();
  const bool numbersOnly = sheet_.use() == GroupingUse::InsertSubtotal;
  field_.Setup();
  field_.FillFields(numbersOnly ? FieldComboBox::Offer::NumericFields : FieldComboBox::Offer::AllFields,
                    sheet_.fields());
  page_.enable(kField, !given);
  // With no field given, the row that the box then shows is taken into the design, so that both
  // agree from the start. A given field skips chooseField, which would clear acrossHierarchy of
  // the summary that is being changed.
  if (!given) {
    field_.SelectField(nullptr);
    chooseField();
  } else if (const int row = field_.FindField(*given); row >= 0) {
    field_.SetCurSel(row);
  } else {  // such as a running total, which no new summary can have
    field_.SetCurSel(field_.AddString(given->GetFormulaName()));
  }
}

void SummarizedFieldBlock::UpdateControls() {
  const RDAreaPair* group = sheet_.GetSummarizedGroup();
  const bool isHierarchical = group && group->UsesHierarchicalGrouping();
  // This refers to the design itself: where the group is not hierarchical, or there is none, the
  // next line clears the choice and not just the mark.
  bool& isAcross = sheet_.summary().choice.acrossHierarchy;
  isAcross = isAcross && isHierarchical;
  page_.enable(kAcrossHierarchy, isHierarchical);
  page_.setChecked(kAcrossHierarchy, isAcross);
}

bool SummarizedFieldBlock::OnCommand(uint64_t key) {
  switch (key) {
    case command(kField, CBN_SELCHANGE): chooseField(); return true;
    case command(kAcrossHierarchy):
      sheet_.summary().choice.acrossHierarchy = page_.isChecked(kAcrossHierarchy);
      return true;
  }
  return false;
}

bool SummarizedFieldBlock::IsComplete() const {
  return bool(sheet_.summary().field);
}

void SummarizedFieldBlock::chooseField() {
  VFieldListItem* item = field_.GetSelectedItem();
  sheet_.summary().field.Set(item ? item->GetField() : nullptr);
  sheet_.summary().choice.acrossHierarchy = false;
}

// ---- The operation

OperationBlock::OperationBlock(GroupingPage& page, RVGroupingFieldSheet& sheet)
    : GroupingBlock(page, sheet), second_(&page, kSecond), percentageOf_(&page, kPercentageOf) {
  percentageOf_.lastRowIsChoice = true;
  second_.onMove = [this](VFieldListItem*, VFieldListItem*) {
    chooseSecond();
    page_.UpdateControls();
  };
  percentageOf_.onMove = [this](VFieldListItem*, VFieldListItem*) {
    choosePercentage();
    page_.UpdateControls();
  };
}

void OperationBlock::Setup() {
  const SummaryDesign& summary = sheet_.summary();
  second_.Setup();
  second_.FillFields(FieldComboBox::Offer::NumericFields, sheet_.fields());
  // Selected before listOperations, which may call chooseOperation and through it chooseSecond,
  // and that reads this box. The number and the percentage come after it, since they show what is
  // then left of the choice.
  second_.SelectField(summary.second.get());
  percentageOf_.Setup();
  listOperations();
  page_.setText(kNumber, std::to_string(summary.choice.parameter));
  page_.setChecked(kPercentage, summary.choice.percentageOf.has_value());
}

void OperationBlock::listOperations() {
  SummaryDesign& summary = sheet_.summary();
  auto& list = page_.control<CComboBox>(kOperation);
  list.ResetContent();
  listed_ = summary.field.get();
  if (!listed_) return;
  const std::vector<VRSummaryType> offered = offeredSummaries(*listed_);
  // The texts are found by adding the operation's value to the first id, so the ids must follow
  // the order of VRSummaryType.
  for (VRSummaryType operation : offered)
    list.AddString(resourceText(textId::summaryOperations + uint32_t(operation)));
  const auto present = std::ranges::find(offered, summary.choice.operation);
  // An operation that the field does not offer gives way to the first row. That row must be
  // selected before chooseOperation, which reads it from the list.
  list.SetCurSel(present == offered.end() ? 0 : int(present - offered.begin()));
  if (present == offered.end()) chooseOperation();
}

void OperationBlock::UpdateControls() {
  SummaryDesign& summary = sheet_.summary();
  if (summary.field.get() != listed_) {  // Another field begins with the first of its operations.
    listOperations();
    page_.control<CComboBox>(kOperation).SetCurSel(0);
    chooseOperation();
  }
  const VRSummaryType operation = summary.choice.operation;
  const SummaryArgument argument = summaryKindOf(operation).argument;
  const uint32_t question = GetSummaryQuestion(operation).label;
  if (question) page_.setText(kQuestion, resourceText(question));
  page_.show(kQuestion, question);
  page_.show(kSecond, argument == SummaryArgument::SecondField);
  page_.show(kNumber, argument == SummaryArgument::Parameter);
  // Text that is no acceptable number counts as 0 here; IsComplete asks typedNumber again and so
  // still returns false.
  summary.choice.parameter = argument == SummaryArgument::Parameter ? typedNumber().value_or(0) : 0;

  // The summary of a cross-tab that exists has neither levels nor a chart, and cannot become a percentage.
  const bool hasTotal =
      sheet_.use() != GroupingUse::ChangeSummary || !summary.levels.empty() || summary.ofChart;
  const bool possible = listed_ && hasTotal && sheet_.use() != GroupingUse::InsertGrandTotal &&
                        canShowPercentage(sheet_.report(), *listed_, operation);
  if (!possible) page_.setChecked(kPercentage, false);
  page_.enable(kPercentage, possible);
  page_.enable(kPercentageOf, page_.isChecked(kPercentage));
  listPercentages(possible);
}

bool OperationBlock::OnCommand(uint64_t key) {
  switch (key) {
    case command(kOperation, CBN_SELCHANGE): chooseOperation(); return true;
    case command(kSecond, CBN_SELCHANGE): chooseSecond(); return true;
    case command(kPercentage):
    case command(kPercentageOf, CBN_SELCHANGE): choosePercentage(); return true;
  }
  return false;
}

void OperationBlock::chooseOperation() {
  SummaryChoice& choice = sheet_.summary().choice;
  // No selection is -1, which as size_t is larger than any list, so the check below returns with
  // the choice untouched.
  const auto row = size_t(page_.selectedRow(kOperation));
  const std::vector<VRSummaryType> offered =
      listed_ ? offeredSummaries(*listed_) : std::vector<VRSummaryType>{};
  if (row >= offered.size()) return;
  // Replaces the whole choice: number, second field, acrossHierarchy and percentage are dropped.
  // chooseSecond then puts the selected second field back if the new operation asks for one.
  choice = {.operation = offered[row]};
  page_.setText(kNumber, std::to_string(GetSummaryQuestion(choice.operation).proposed));
  page_.setChecked(kPercentage, false);
  chooseSecond();
}

void OperationBlock::chooseSecond() {
  SummaryDesign& summary = sheet_.summary();
  VFieldListItem* item = second_.GetSelectedItem();
  const bool isAsked = summaryKindOf(summary.choice.operation).hasSecondField();
  summary.second.Set(item && isAsked ? item->GetField() : nullptr);
  summary.choice.second = summary.second.get();
}

bool OperationBlock::IsComplete() const {
  const SummaryChoice& choice = sheet_.summary().choice;
  switch (summaryKindOf(choice.operation).argument) {
    case SummaryArgument::OnlyField: return listed_;
    case SummaryArgument::SecondField: return choice.second;
    case SummaryArgument::Parameter: return typedNumber().has_value();
  }
  return false;
}

std::optional<uint16_t> OperationBlock::typedNumber() const {
  const std::string typed = page_.control(kNumber).GetWindowText();
  uint16_t number = 0;
  // The whole text must be a number: "5x" stops early, "-1" and an empty text do not parse, and
  // "70000" overflows uint16_t. Each of these gives nothing.
  const auto [end, failure] = std::from_chars(typed.data(), typed.data() + typed.size(), number);
  const bool isNumber = failure == std::errc{} && end == typed.data() + typed.size();
  const uint16_t least = GetSummaryQuestion(sheet_.summary().choice.operation).least;
  return isNumber && number >= least && number <= kMostParameter ? std::optional(number) : std::nullopt;
}

// ---- The percentage

void OperationBlock::choosePercentage() {
  std::optional<uint16_t>& whole = sheet_.summary().choice.percentageOf;
  whole.reset();
  if (!page_.isChecked(kPercentage) || wholes_.empty()) return;
  const int row = std::max(percentageOf_.GetCurSel(), 0);
  // Rows run from the inside out, group numbers the other way. With the rows group 2, group 1 and
  // report, row 0 gives 3 - 1 - 0 = 2, and row 2 gives 0, the report.
  whole = uint16_t(int(wholes_.size()) - 1 - row);
}

void OperationBlock::listPercentages(bool possible) {
  const SummaryDesign& summary = sheet_.summary();
  std::vector<std::string> wholes;
  if (possible) {
    const std::string description =
        DescribeSummary({.field = summary.field.get(), .operation = summary.choice.operation});
    const RDAreaPair* part = sheet_.GetSummarizedGroup();
    // A summary can be a part only of what encloses its group: for group 3, groups 2 and 1 are
    // listed. Without a pair all groups are, and for a chart only the grand total.
    const int inner = summary.ofChart ? 0
                      : part          ? part->GetGroupNumber() - 1
                                      : sheet_.report().GetNumberOfGroups();
    for (int group = inner; group > 0; --group) {
      const std::string title = sheet_.report().GetGroupAreaPair(uint16_t(group - 1))->GetGroupTitle();
      // "Group #1:" of the title, and the summary in place of the field.
      wholes.push_back(title.substr(0, title.find(':') + 1) + description);
    }
    wholes.push_back(resourceText(textId::grandTotalHeading) + " " + description);
  }
  // The box is refilled only when the texts differ, so a row that the user picked survives other
  // updates. After refilling, the former whole is selected if it is still listed, otherwise the
  // report: with three rows, 2 selects row 0, and 3 falls back to row 2.
  if (wholes != wholes_) {
    wholes_ = std::move(wholes);
    percentageOf_.ResetContent();
    for (size_t row = 0; row < wholes_.size(); ++row) {
      const int added = percentageOf_.AddString(wholes_[row]);
      const size_t group = wholes_.size() - 1 - row;
      if (group) percentageOf_.SetItemData(added, uintptr_t(sheet_.groups()[int32_t(group - 1)]));
    }
    const size_t chosen = summary.choice.percentageOf.value_or(0);
    percentageOf_.SetCurSel(int(wholes_.size()) - 1 - int(chosen < wholes_.size() ? chosen : 0));
  }
  choosePercentage();
}

// ---- Where it is shown

void LevelsBlock::UpdateControls() {
  SummaryDesign& summary = sheet_.summary();
  const bool groupExists = !summary.levels.empty(), isPercentage = summary.choice.percentageOf.has_value();
  page_.show({kAllGroups, kGrandTotal}, groupExists);
  page_.enable({kAllGroups, kGrandTotal}, !isPercentage);
  // Unmarked before the boxes are read below, so that a percentage is left with its one level.
  if (isPercentage) {
    page_.setChecked(kAllGroups, false);
    page_.setChecked(kGrandTotal, false);
  }
  if (!groupExists) return;
  // The front level is the one that was chosen, and the list is rebuilt from it at each update.
  // For group 2 of three, with both boxes marked, it becomes 2, 1, 3, 0.
  const uint16_t chosen = summary.levels.front();
  summary.levels = {chosen};
  if (page_.isChecked(kAllGroups))
    for (uint16_t group = 1; group <= sheet_.report().GetNumberOfGroups(); ++group)
      if (group != chosen) summary.levels.push_back(group);
  if (page_.isChecked(kGrandTotal)) summary.levels.push_back(0);
}

void ChangedSummaryBlock::Setup() {
  page_.show(kFirstLine, false);
  page_.setText(kSecondLine, resourceText(textId::changeSummaryHeading));
}

}  // namespace vr
