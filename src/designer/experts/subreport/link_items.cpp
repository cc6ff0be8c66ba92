#include "designer/experts/subreport/link_items.h"

#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"

namespace vr {
namespace {

// False: the name stands for a field that is not there. An empty name stands for none.
bool findFieldForLink(RDFieldManager& fields, const std::string& name, RDFieldDefinition*& found) {
  found = nullptr;
  if (name.empty() || (!fields.FindFieldByName(name, found) && found)) return true;
  for (size_t kind = 0; kind < kFieldKindCount; ++kind)
    for (RDFieldDefinition* field : fields.GetFields(FieldKind(kind)))
      if (field->GetFormulaName() == name) {
        found = field;
        return true;
      }
  return false;
}

}  // namespace

VLinkListItem::VLinkListItem(RDReportDocument& subreport, RDFieldDefinition& mainField,
                             RDFieldDefinition* subreportField, RDPromptingVarFieldDefinition* parameter)
    : subreport_(subreport),
      text_(mainField.GetFormulaName()),
      mainField_(nullptr, &mainField, CountedAs::Hold),
      subreportField_(nullptr, subreportField, CountedAs::Hold),
      parameter_(nullptr, parameter, CountedAs::Hold) {}

SubreportLinkNames VLinkListItem::CreateLinkNames() const {
  return {text_, subreportField_ ? subreportField_->GetFormulaName() : "",
          FeedsUsersParameter() ? parameter_->GetFormulaName() : ""};
}

void BuildLinkItemsFromSubreport(const RDSubreportObject& object, LinkItems& items) {
  if (!object.GetPromptingVarLinks() || !object.GetSubreportDocument()) return;
  for (auto& link : object.GetPromptingVarLinks()->GetLinks())
    if (RDFieldDefinition* field = link->GetMainReportField())
      items.push_back(std::make_unique<VLinkListItem>(*object.GetSubreportDocument(), *field,
                                                      link->GetSubreportField(), link->GetParameterField()));
}

void BuildLinkItemsFromNames(RDReportDefinition& container, RDReportDocument& subreport,
                             std::span<const SubreportLinkNames> names, LinkItems& items) {
  RDFieldManager& fields = subreport.GetReportDefinition()->GetFieldManager();
  for (const SubreportLinkNames& link : names) {
    RDFieldDefinition *mainField, *subreportField, *parameter;
    if (findFieldForLink(container.GetFieldManager(), link.mainField, mainField) && mainField &&
        findFieldForLink(fields, link.subreportField, subreportField) &&
        findFieldForLink(fields, link.parameter, parameter))
      items.push_back(std::make_unique<VLinkListItem>(
          subreport, *mainField, subreportField, dynamic_cast<RDPromptingVarFieldDefinition*>(parameter)));
  }
}

}  // namespace vr
