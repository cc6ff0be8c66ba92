// The block of a grouping page that asks for the field of the group (grouping_page.h).
#include "designer/grouping/group_choices.h"
#include "designer/grouping/grouping_sheet.h"
#include "designer/grouping/summary_blocks.h"
#include "report/fields/field_definition.h"

namespace vr {

GroupBlock::GroupBlock(GroupingPage& page, RVGroupingFieldSheet& sheet)
    : FormingBlock(page, sheet), field_(&page, kField) {
  field_.onMove = [this](VFieldListItem*, VFieldListItem*) {
    chooseField();
    page_.UpdateControls();
  };
}

void GroupBlock::Setup() {
  field_.Setup();
  field_.FillFields(FieldComboBox::Offer::AllFields, sheet_.fields(), &sheet_.groups());
  field_.SelectField(sheet_.options().GetConditionField());
  listOrders(std::size(kGroupOrders));
  chooseField();
  page_.setChecked(kRepeatHeader, sheet_.draft().repeatHeader);
  page_.setChecked(kKeepTogether, sheet_.draft().keepTogether);
}

void GroupBlock::UpdateControls() {
  const RDFieldDefinition* field = sheet_.options().GetConditionField();
  const bool hasConditions = !groupConditionTexts(sheet_.fieldType()).empty();
  page_.show({kPrinted, kCondition}, field && hasConditions);
  page_.show({kAnyChange, kOf, kFieldName}, field && !hasConditions);
  page_.show({kOrder, kKeepTogether, kRepeatHeader}, field);
  // Where the report has this group already, its order cannot be chosen here. Dates still offer their
  // periods, since another period makes another group. A specified order may have been chosen here, so it can
  // be left again.
  const bool isOpen = sheet_.use() == GroupingUse::ChangeGroup ||
                      sheet_.options().GetSortDirection() == vrSpecifiedOrder ||
                      !existingGroup(sheet_.report(), sheet_.options());
  page_.enable(kOrder, isOpen);
  page_.enable(kCondition, isOpen || IsMomentType(sheet_.fieldType()));
  if (VFieldListItem* item = field_.GetSelectedItem()) page_.setText(kFieldName, item->GetCaption());
}

bool GroupBlock::OnCommand(uint64_t key) {
  switch (key) {
    case command(kField, CBN_SELCHANGE): chooseField(); return true;
    case command(kRepeatHeader): sheet_.draft().repeatHeader = page_.isChecked(kRepeatHeader); return true;
    case command(kKeepTogether): sheet_.draft().keepTogether = page_.isChecked(kKeepTogether); return true;
  }
  return FormingBlock::OnCommand(key);
}

void GroupBlock::chooseField() {
  VFieldListItem* item = field_.GetSelectedItem();
  if (item && item->IsExistingGroup()) {
    sheet_.ChooseGroup(&static_cast<ExistingGroupItem*>(item)->GetGroup());
  } else {
    if (sheet_.groups().GetSize()) sheet_.ChooseGroup(nullptr);  // Only sheets for summaries list groups.
    sheet_.ChooseField(item ? item->GetField() : nullptr);
  }
  listConditions(groupConditionTexts(sheet_.fieldType()));
}

}  // namespace vr
