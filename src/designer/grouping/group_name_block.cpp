// The block of a grouping page that asks for the name of the group (grouping_page.h).
#include "designer/format/formula_buttons.h"
#include "designer/formula/editor.h"
#include "designer/grouping/grouping_sheet.h"
#include "framework/app/message.h"
#include "framework/controls/image_button.h"
#include "report/fields/formula_field.h"

namespace vr {

GroupNameBlock::GroupNameBlock(GroupingPage& page, RVGroupingFieldSheet& sheet)
    : GroupingBlock(page, sheet), field_(&page, kNameField) {
  // A move in the list is taken over by takeChoice, just as CBN_SELCHANGE is in OnCommand.
  field_.onMove = [this](VFieldListItem*, VFieldListItem*) {
    takeChoice();
    page_.UpdateControls();
  };
}

void GroupNameBlock::Setup() {
  const GroupNameChoice& name = sheet_.name();
  field_.Setup();
  field_.FillFields(FieldComboBox::Offer::NoFormulas, sheet_.fields());
  field_.SelectField(name.field.get());
  page_.setChecked(kCustomize, name.source != GroupNameSource::GroupField);
  // This is checked even while the group's own field gives the name, so that ticking kCustomize
  // starts with the choice of another field.
  page_.setChecked(kFromField, name.source != GroupNameSource::Formula);
  page_.setChecked(kFromFormula, name.source == GroupNameSource::Formula);
  takeChoice();  // The field that named the group may have gone.
}

void GroupNameBlock::UpdateControls() {
  // Named groups have names of their own.
  const bool isPossible = sheet_.options().GetSortDirection() != vrSpecifiedOrder;
  // Clearing the box alone would leave the old source in the sheet; takeChoice reads the box and
  // stores GroupField. This comes before the states below are read, so that they already follow
  // the cleared box.
  if (!isPossible && page_.isChecked(kCustomize)) {
    page_.setChecked(kCustomize, false);
    takeChoice();
  }
  const bool customizes = page_.isChecked(kCustomize), fromFormula = page_.isChecked(kFromFormula);
  page_.enable(kCustomize, isPossible);
  page_.enable({kFromField, kFromFormula}, customizes);
  page_.enable(kNameField, customizes && !fromFormula);
  page_.enable(kFormula, customizes && fromFormula);
  // The button shows a formula that does not compile as one that is yet to be written.
  const RDFormulaFieldDefinition* formula = sheet_.name().formula.get();
  showFormulaPicture(page_.control<QMImageButton>(kFormula),
                     formula && formula->IsCompiled() ? formula : nullptr);
}

bool GroupNameBlock::OnCommand(uint64_t key) {
  switch (key) {
    case command(kCustomize):
    case command(kFromField):
    case command(kFromFormula):
    case command(kNameField, CBN_SELCHANGE): takeChoice(); return true;
    case command(kFormula): editFormula(); return true;
  }
  return false;
}

bool GroupNameBlock::IsComplete() const {
  // Only a name from another field can be incomplete, namely while no field is selected for it.
  return sheet_.name().source != GroupNameSource::OtherField || sheet_.name().field;
}

void GroupNameBlock::takeChoice() {
  GroupNameChoice& name = sheet_.name();
  // kCustomize is tested first: without it the source is the group's field, whichever of the other
  // two is checked.
  name.source = !page_.isChecked(kCustomize)    ? GroupNameSource::GroupField
                : page_.isChecked(kFromFormula) ? GroupNameSource::Formula
                                                : GroupNameSource::OtherField;
  VFieldListItem* item = field_.GetSelectedItem();
  // Other sources clear the field in the sheet, but the list keeps its selection, so a return to
  // OtherField finds the same field again.
  name.field.Set(item && name.source == GroupNameSource::OtherField ? item->GetField() : nullptr);
}

void GroupNameBlock::editFormula() {
  // An error ends this before the editor opens, since the next line dereferences the formula.
  if (auto e = sheet_.MakeNameFormula()) return QMReportError(e, &page_);
  EditFormulaOfObject(&page_, *sheet_.name().formula);
}

}  // namespace vr
