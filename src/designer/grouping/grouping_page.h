// The first page of a grouping sheet. It is made of blocks, which the sheet's use decides: a group, the name
// of the group. Each block works on the sheet's draft.
//
// The templates of all these pages give the controls of a block the same ids, so a block uses the names that
// one of them has.
#pragma once
#include "designer/fields/field_combo_box.h"
#include "dialogs/grouping.h"
#include "framework/dialogs/property_sheet.h"

namespace vr {

class GroupingPage;
class RVGroupingFieldSheet;

class GroupingBlock {
 public:
  GroupingBlock(GroupingPage& page, RVGroupingFieldSheet& sheet) : page_(page), sheet_(sheet) {}
  virtual ~GroupingBlock() = default;
  virtual void Setup() = 0;                  // The page has got its window.
  virtual void UpdateControls() = 0;         // says what is enabled and shown
  virtual bool OnCommand(uint64_t key) = 0;  // True: it was for this block.
  virtual bool IsComplete() const { return true; }

 protected:
  GroupingPage& page_;
  RVGroupingFieldSheet& sheet_;
};

class GroupingPage : public QMPropertyPage {
 public:
  GroupingPage(uint16_t templateId, RVGroupingFieldSheet& sheet)
      : QMPropertyPage(templateId), sheet_(sheet) {}

  template <class Block>
  void Add() {
    blocks_.push_back(std::make_unique<Block>(*this, sheet_));
  }
  bool IsComplete() const;
  void UpdateControls() override;

  // ---- For its blocks
  using QMPropertyPage::control;
  using QMPropertyPage::enable;
  using QMPropertyPage::isChecked;
  using QMPropertyPage::selectedRow;
  using QMPropertyPage::setChecked;
  using QMPropertyPage::setText;
  using QMPropertyPage::show;

 private:
  bool OnInitDialog() override;
  intptr_t OnMessage(const Msg&) override;

  RVGroupingFieldSheet& sheet_;
  std::vector<std::unique_ptr<GroupingBlock>> blocks_;
};

// The order of the groups, and when a new one begins.
class FormingBlock : public GroupingBlock {
 protected:
  using GroupingBlock::GroupingBlock;
  using enum groupPage::Id;

  bool OnCommand(uint64_t key) override;
  void listOrders(size_t count);                            // the first ones of kGroupOrders
  void listConditions(const std::vector<uint16_t>& texts);  // and shows what is chosen
  void showForming();

 private:
  void chooseOrder();
  void chooseCondition();
};

// The field whose values are grouped, their order, and what keeps a group together.
class GroupBlock : public FormingBlock {
 public:
  GroupBlock(GroupingPage&, RVGroupingFieldSheet&);

 private:
  using enum groupPage::Id;

  void Setup() override;
  void UpdateControls() override;
  bool OnCommand(uint64_t key) override;
  void chooseField();

  FieldComboBox field_;
};

// Order and periods for the values of a chart, whose field is given.
class ChartSortBlock : public FormingBlock {
 public:
  using FormingBlock::FormingBlock;

 private:
  using enum chartOrderPage::Id;

  void Setup() override;
  void UpdateControls() override;
};

// The same for the rows or the columns of a cross-tab. Those of a cube can follow its outline.
class CrossTabGroupBlock : public FormingBlock {
 public:
  using FormingBlock::FormingBlock;

 private:
  using enum crossTabGroupPage::Id;

  void Setup() override;
  void UpdateControls() override;
  bool OnCommand(uint64_t key) override;
};

// What a group is called: by its own field, by another one, or by a formula.
class GroupNameBlock : public GroupingBlock {
 public:
  GroupNameBlock(GroupingPage&, RVGroupingFieldSheet&);

 private:
  using enum groupPage::Id;

  void Setup() override;
  void UpdateControls() override;
  bool OnCommand(uint64_t key) override;
  bool IsComplete() const override;
  void takeChoice();
  void editFormula();

  FieldComboBox field_;
};

}  // namespace vr
