// What a design host asks of field objects.
#include "designer/format/objects/highlighting_expert.h"
#include "designer/grouping/grouping_sheet.h"
#include "designer/host/objects/field_object_design.h"
#include "report/commands/formats/look_commands.h"
#include "report/commands/groups/change_summary.h"
#include "report/definition/report_definition.h"
#include "report/fields/summary_field.h"
#include "values/format.h"

namespace vr {

// Throwing lets the questions below return plain answers: they call this first and need no null
// test of their own.
RDFieldDefinition& FieldObjectDesign::field() const {
  RDFieldDefinition* const shown = object().GetFieldDefinition();
  if (!shown) throw COleException(E_POINTER);
  return *shown;
}

// ---- What can be done with the field

One FieldObjectDesign::canBeSummarized() const {
  return field().CanBeGrouped();
}
One FieldObjectDesign::canBeSubtotalled() const {
  return field().IsNumericRecordField();
}
One FieldObjectDesign::canBeGrandTotalled() const {
  return field().CanBeGrouped();
}
One FieldObjectDesign::isSummaryField() const {
  return field().IsSummaryField();
}
One FieldObjectDesign::canHighlight() const {
  return field().IsNumeric();
}

One FieldObjectDesign::isFieldObjectInCrossTab() const {
  return object().IsFieldObjectInCrossTab();
}
RDReportObject* FieldObjectDesign::getFieldObjectInCrossTabParent() const {
  return object().IsFieldObjectInCrossTab() ? object().GetOwningGridObject() : nullptr;
}

Result<std::string> FieldObjectDesign::getFieldFormattedName() const {
  field();  // ends the call when the field is gone
  FLValueFormat shown;
  if (auto e = object().FormatShownText(shown, {})) return e;
  return shown.GetKeyText();
}

// ---- The dialogs

Status FieldObjectDesign::editSummaryField(Ready) {
  // Two failures stay apart: an object without a field has already ended the call with E_POINTER,
  // while a field that is no summary gives E_UNEXPECTED.
  const auto* const summary = dynamic_cast<const RDSummaryFieldDefinition*>(&field());
  if (!summary) return E_UNEXPECTED;
  // Kept from before the dialog, to tell a real change from OK on the same choice.
  const SummaryChoice before = designOf(*summary).choice;
  const std::optional<SummaryDesign> chosen =
      askForSummary(nullptr, report(), GroupingUse::ChangeSummary, designOf(*summary));
  // Only the choice is compared and submitted. Cancelling, or picking another operation and then
  // going back to the first, ends in an empty status and adds no step to the history.
  return chosen && chosen->choice != before ? submit<ChangeSummaryCommand>(object(), chosen->choice)
                                            : Status();
}

Status FieldObjectDesign::changeHighlight(Ready) {
  VHighlightingExpertDialog dialog(object(), nullptr);
  if (dialog.DoModal() != IDOK) return {};
  // Here OK is enough: the conditions are submitted without a comparison with those the object
  // had.
  return submit<HighlightingCommand>(object(), dialog.GetConditions());
}

}  // namespace vr
