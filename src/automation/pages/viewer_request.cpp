/*
 * Holds what viewer requests have in common: reading the view from its texts, and taking prompted
 * values from a client and giving them to the report. PromptingInfo checks the client's object
 * when it is built, but touches the report only in Apply.
 */
#include "automation/pages/viewer_request.h"

#include "automation/parameters/parameter_field.h"
#include "automation/parameters/parameter_values.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"

namespace vr {

CCmdTarget& ViewerBody::counted() {
  return report_;
}

ViewContext ViewFrom(const std::string& groupPath, const std::string& subreport) {
  ViewContext view;
  const Result<GroupPath> group = GroupPathFrom(groupPath);
  refuse(group.status);
  view.groupPath = group.value;
  // Comes after the group path and adds to the same view; an empty text leaves the view with its
  // group path alone.
  refuse(TakeSubreportView(subreport, view));
  return view;
}

PromptingInfo::PromptingInfo(ServedBody&, const VARIANT& given) {
  // A missing argument leaves `infos_` null, and Apply then does nothing. An object without the
  // wanted interface is refused like a value that is no object.
  if (isMissing(given)) return;
  IUnknown* object = IsVariantDispatch(given)  ? VariantToDispatch(given)
                     : IsVariantUnknown(given) ? VariantToUnknown(given)
                                               : nullptr;
  if (object) infos_ = ComPtr<IUnknown>(object).as<IParameterValueInfos>();
  if (!infos_) refuse(DISP_E_TYPEMISMATCH);
}

void PromptingInfo::Apply(RDReportDocument& report) const {
  if (!infos_) return;
  refuse(reportAdmits(&report, Need::Idle));
  const std::vector<GivenParameter> all = GivenParameters(*infos_);
  std::vector<RDPromptingVarFieldDefinitionProxy*> parameters;
  for (const GivenParameter& given : all) {
    // All parameters are looked up before the first value is set. If the second of two names is
    // unknown, the first parameter therefore keeps its values.
    auto* field = report.GetReportDefinition()->GetFieldManager().FindParameterFieldByName(given.name);
    if (!field) refuse(QMSetError(error::invalidParameterValues));
    parameters.push_back(static_cast<RDPromptingVarFieldDefinitionProxy*>(field->GetProxy()));
    if (!parameters.back()) refuse(E_OUTOFMEMORY);
  }
  for (size_t i = 0; i < all.size(); ++i) refuse(parameters[i]->TakeCurrentValues(all[i].values));
}

}  // namespace vr
