// The blocks of a grouping page that ask for the order of the groups, and when a new one begins.
#include "designer/grouping/group_choices.h"
#include "designer/grouping/grouping_sheet.h"
#include "engine/totals/group_name.h"
#include "framework/app/message.h"
#include "report/fields/field_definition.h"
#include "text_ids.h"

namespace vr {

// ---- What all groups have

void FormingBlock::listOrders(size_t count) {
  // Rows follow kGroupOrders from its start, so a row's number is also its index there;
  // chooseOrder and showForming count on this. A smaller count drops orders from the end.
  auto& orders = page_.control<CComboBox>(kOrder);
  for (size_t row = 0; row < count; ++row) orders.AddString(resourceText(kGroupOrders[row].id));
}

void FormingBlock::listConditions(const std::vector<uint16_t>& texts) {
  // A row's number is the number of its condition. Row 0 is passed only as a start, until
  // showForming selects the condition that the sheet has.
  fillChoices(page_.control(kCondition), texts, 0);
  showForming();
}

bool FormingBlock::OnCommand(uint64_t key) {
  switch (key) {
    case command(kOrder, CBN_SELCHANGE): chooseOrder(); return true;
    case command(kCondition, CBN_SELCHANGE): chooseCondition(); return true;
  }
  return false;
}

void FormingBlock::chooseOrder() {
  // A negative row becomes a huge size_t, so the one comparison below covers both ends of the
  // table.
  const auto order = size_t(page_.selectedRow(kOrder));
  if (order >= std::size(kGroupOrders)) return;
  // The present condition goes along with the new order and may come back changed: the specified
  // order turns condition 2 into 0. That is why both lists are shown anew afterwards.
  sheet_.ChooseForming(
      afterChoosingOrder(sheet_.fieldType(), {kGroupOrders[order].value, sheet_.options().GetCondition()}));
  showForming();
  if (kGroupOrders[order].value == vrSpecifiedOrder) sheet_.ShowSpecifiedOrder();
}

void FormingBlock::chooseCondition() {
  sheet_.ChooseForming(afterChoosingCondition(
      sheet_.fieldType(), {sheet_.options().GetSortDirection(), page_.selectedRow(kCondition)}));
  showForming();
}

void FormingBlock::showForming() {
  auto& orders = page_.control<CComboBox>(kOrder);
  const int row = rowOfGroupOrder(sheet_.options().GetSortDirection());
  // rowOfGroupOrder gives 4 for kCubeOutlineOrder, which is beyond the longest list, and 3 for the
  // original order, which is beyond the three rows of a cross-tab. Such orders leave the list
  // without a selection.
  orders.SetCurSel(row < orders.GetCount() ? row : -1);
  page_.control<CComboBox>(kCondition).SetCurSel(sheet_.options().GetCondition());
}

namespace {

// Types that are no moments get an empty list here, although groupConditionTexts has texts for
// booleans too.
std::vector<uint16_t> periodTexts(FieldType type) {
  return IsMomentType(type) ? groupConditionTexts(type) : std::vector<uint16_t>{};
}

}  // namespace

// ---- Charts

void ChartSortBlock::Setup() {
  page_.setText(kFieldName, sheet_.options().GetConditionField()->GetFormulaName());
  listOrders(std::size(kGroupOrders));
  listConditions(periodTexts(sheet_.fieldType()));
}

void ChartSortBlock::UpdateControls() {
  page_.show({kShown, kCondition}, IsMomentType(sheet_.fieldType()));
}

// ---- Cross-tabs

void CrossTabGroupBlock::Setup() {
  for (uint16_t name : {kFieldName, kChangingField})
    page_.setText(name, sheet_.options().GetConditionField()->GetFormulaName());
  listOrders(std::size(kGroupOrders) - 1);  // A cross-tab's groups never arrive in an order of their own.
  listConditions(periodTexts(sheet_.fieldType()));
  fillChoices(page_.control(kDate), {textId::groupDateValues, textId::groupDateValues + 1},
              sheet_.options().groupFlags[kLastDateFlag]);
  // UpdateControls reads this box to decide whether the list of orders is enabled, so it has to be
  // set before that.
  page_.setChecked(kOutlineOrder, sheet_.options().GetSortDirection() == kCubeOutlineOrder);
}

void CrossTabGroupBlock::UpdateControls() {
  const bool isRow = sheet_.use() == GroupingUse::CrossTabRow, hasPeriods = IsMomentType(sheet_.fieldType()),
             hasDates = hasPeriods && sheet_.fieldType() != FieldType::Time;
  page_.show(kRowPrinted, hasPeriods && isRow);
  page_.show(kColumnPrinted, hasPeriods && !isRow);
  page_.show(kCondition, hasPeriods);
  page_.show({kAnyChange, kOf, kChangingField}, !hasPeriods);
  page_.show(kRowDate, hasDates && isRow);
  page_.show(kColumnDate, hasDates && !isRow);
  page_.show(kDate, hasDates);
  page_.show(kOutlineOrder, sheet_.hasCubes());
  page_.enable(kOrder, !page_.isChecked(kOutlineOrder));
}

bool CrossTabGroupBlock::OnCommand(uint64_t key) {
  if (key == command(kDate, CBN_SELCHANGE)) {
    sheet_.draft().options.groupFlags[kLastDateFlag] = page_.selectedRow(kDate) == 1;
    return true;
  }
  if (key != command(kOutlineOrder)) return FormingBlock::OnCommand(key);
  const bool followsOutline = page_.isChecked(kOutlineOrder);
  // The condition stays as it is. Clearing the box starts from ascending order, since the order
  // before the outline's is not kept.
  sheet_.ChooseForming(
      {followsOutline ? kCubeOutlineOrder : vrAscendingOrder, sheet_.options().GetCondition()});
  showForming();
  return true;
}

}  // namespace vr
