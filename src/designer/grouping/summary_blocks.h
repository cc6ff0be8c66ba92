// What the first page of a grouping sheet asks for when it makes or changes a summary.
#pragma once
#include "designer/grouping/grouping_page.h"
#include "dialogs/grouping.h"
#include "report/bands/areas.h"

namespace vr {

// A group of the report, among the fields by which a new one could be made.
class ExistingGroupItem : public VFieldListItem {
 public:
  explicit ExistingGroupItem(RDGroupAreaPair& group)
      : VFieldListItem(Kind::ExistingGroup, group.GetGroupTitle()), group_(group) {}

  RDGroupAreaPair& GetGroup() const { return group_; }
  RDFieldDefinition* GetField(bool = true) override { return group_.GetGroupOptions().GetConditionField(); }

 private:
  RDGroupAreaPair& group_;
};

// The field that is summarized. One that the caller has given stays.
class SummarizedFieldBlock : public GroupingBlock {
 public:
  SummarizedFieldBlock(GroupingPage&, RVGroupingFieldSheet&);

 private:
  using enum summaryPageOfGroup::Id;

  void Setup() override;
  void UpdateControls() override;
  bool OnCommand(uint64_t key) override;
  bool IsComplete() const override;
  void chooseField();

  FieldComboBox field_;
};

// The operation with its second field or its number, and what the result is a percentage of.
class OperationBlock : public GroupingBlock {
 public:
  OperationBlock(GroupingPage&, RVGroupingFieldSheet&);

 private:
  using enum summaryPageOfGroup::Id;

  void Setup() override;
  void UpdateControls() override;
  bool OnCommand(uint64_t key) override;
  bool IsComplete() const override;
  void listOperations();
  void chooseOperation();
  void chooseSecond();
  void choosePercentage();
  void listPercentages(bool possible);
  std::optional<uint16_t> typedNumber() const;  // Nothing: it is none that the operation takes.

  FieldComboBox second_, percentageOf_;
  const RDFieldDefinition* listed_ = nullptr;  // whose operations are shown
  // What the result can be a percentage of: the innermost group comes first, the report last.
  std::vector<std::string> wholes_;
};

// Whether other groups and the report get the same summary. It is asked when the group exists.
class LevelsBlock : public GroupingBlock {
 public:
  using GroupingBlock::GroupingBlock;

 private:
  using enum summaryPageOfGroup::Id;

  void Setup() override {}
  void UpdateControls() override;
  bool OnCommand(uint64_t key) override { return key == command(kAllGroups) || key == command(kGrandTotal); }
};

// The head of a page that changes a summary.
class ChangedSummaryBlock : public GroupingBlock {
 public:
  using GroupingBlock::GroupingBlock;

 private:
  using enum grandTotalPage::Id;

  void Setup() override;
  void UpdateControls() override {}
  bool OnCommand(uint64_t) override { return false; }
};

}  // namespace vr
