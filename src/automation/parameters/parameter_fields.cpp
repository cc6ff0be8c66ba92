/*
 * Serves a report's parameter fields to clients as a collection whose positions count from 1.
 * Calls go straight to the field manager of the document's report definition, and the class
 * declares no state of its own. Adding and deleting change the manager first, then record the
 * change and notify through the definition. Lookup by name may go to the manager of a subreport
 * instead.
 */
#include "automation/parameters/parameter_fields.h"

#include "automation/fields/field_values.h"
#include "framework/base/text.h"
#include "report/commands/fields/kept_field.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/objects/subreport_links.h"

namespace vr {

RDFieldManager& CMParameterFieldDefinitions::fields() const {
  return document()->GetReportDefinition()->GetFieldManager();
}

int32_t CMParameterFieldDefinitions::Count() const {
  return int32_t(fields().GetParameterFieldCount());
}

Result<RDPromptingVarFieldDefinition*> CMParameterFieldDefinitions::Item(int32_t index) const {
  // With three parameters, 1 to 3 are valid, and 3 reads entry 2 of the manager. The check must
  // come before the conversion to size_t, where position 0 would wrap to a huge index.
  if (index < 1 || index > Count()) return DISP_E_BADINDEX;
  return fields().GetParameterField(size_t(index) - 1);
}

Result<RDPromptingVarFieldDefinition*> CMParameterFieldDefinitions::Add(Ready, std::string name,
                                                                        VRFieldValueType type) {
  if (name.empty()) return E_INVALIDARG;
  if (!canStandInBraces(name) || fields().FindParameterFieldByName(name))
    return QMSetError(error::invalidName);
  RDPromptingVarFieldDefinition* made = nullptr;
  if (auto e = fields().AddParameterField(std::move(name), FromAutomationValueType(type), {}, made)) return e;
  // Taken before the notifications, because a handler may delete the field and `made` would then
  // dangle. That is why `added` is tested afterwards, not the pointer.
  const FieldReference added(nullptr, made, CountedAs::Nothing);
  RecordChange();
  document()->GetReportDefinition()->Changed(ChangeParameterAdded);
  if (!added) return E_POINTER;  // A host that heard of it has deleted it.
  return made;
}

Status CMParameterFieldDefinitions::Delete(Ready, const VARIANT& which) {
  RDPromptingVarFieldDefinition* field = nullptr;
  // The status of Item is dropped. A bad position, an unknown name and a variant of neither kind
  // all end as a null field, and so as invalidName.
  if (IsVariantInteger(which))
    field = Item(VariantToLong(which)).value;
  else if (IsVariantString(which))
    field = fields().FindParameterFieldByName(VariantToString(which));
  if (!field) return QMSetError(error::invalidName);
  if (field->IsUsed()) return QMSetError(error::fieldInUse);
  fields().RemoveField(*field);
  const RDReportDefinition* main = document()->GetReportDefinition()->GetParentDefinition();
  // Without a parent definition there are no links to tidy. The pruning follows the removal, since
  // a link is incomplete only once its parameter is gone.
  RDSubreportPromptingVarLinkObject* links = main ? FindSubreportLinks(*main, *document()) : nullptr;
  if (links) links->PruneIncompleteLinks();  // The one that fed it goes too.
  RecordChange();
  document()->GetReportDefinition()->Changed(ChangeParameterDeleted);
  return {};
}

// The subreport of this name, or the report itself when it has none.
static const RDReportDocument& reportNamed(const RDReportDocument& report, const VARIANT& name) {
  // Anything but a string, such as an omitted argument, means this report. Names are compared
  // without regard to case, and the first match wins.
  if (!IsVariantString(name)) return report;
  const std::string wanted = VariantToString(name);
  for (int32_t i = 0; i < report.GetSubreportCount(); ++i)
    if (equalInAnyCase(report.GetSubreport(i)->GetReportName(), wanted)) return *report.GetSubreport(i);
  return report;
}

Result<RDPromptingVarFieldDefinition*> CMParameterFieldDefinitions::GetItemByName(
    std::string name, const VARIANT& subreport) const {
  const RDReportDefinition* report = reportNamed(*document(), subreport).GetReportDefinition();
  if (!report) return E_POINTER;
  RDPromptingVarFieldDefinition* found = report->GetFieldManager().FindParameterFieldByName(name);
  if (!found) return QMSetError(error::invalidName);
  return found;
}

}  // namespace vr
