#include "designer/fields/report_field_item.h"

#include "report/fields/field_definition.h"

namespace vr {
namespace {

// A list counts as a use of the fields that would leave the report without one. The other kinds stay until
// the user deletes them.
CountedAs countedInList(const RDFieldDefinition* field) {
  const bool staysWithoutUse = !field || field->IsFormulaField() || field->IsPromptingVarField() ||
                               field->IsSpecialVarField() || field->IsSQLExpressionField() ||
                               field->IsRunningTotalField();
  return staysWithoutUse ? CountedAs::Nothing : CountedAs::Use;
}

}  // namespace

VReportFieldListItem::VReportFieldListItem(std::string text, RDFieldDefinition* field, Place place)
    : VFieldListItem(Kind::ReportField, std::move(text), place),
      field_(nullptr, field, countedInList(field)) {}

VReportFieldListItem::VReportFieldListItem(const VReportFieldListItem& other)
    : VFieldListItem(other), field_(nullptr, other.field_.get(), countedInList(other.field_.get())) {}

std::unique_ptr<VFieldListItem> VReportFieldListItem::Clone() const {
  return std::make_unique<VReportFieldListItem>(*this);
}

FieldType VReportFieldListItem::GetValueType() {
  return field_ ? field_->GetValueType() : FieldType::Unknown;
}

}  // namespace vr
