#include "automation/served/field_argument.h"

#include "formula/compile/compile_service.h"
#include "framework/objects/automation_error.h"
#include "model/IFieldDefinition.h"
#include "report/definition/formula_interface.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/summary_field.h"

namespace vr {

FieldArgument::FieldArgument(RDReportDocument* report, const VARIANT& given) : field_(nullptr) {
  if (IsVariantString(given)) {
    RDReportFormulaInterface* formulas = report ? report->GetFormulaInterface() : nullptr;
    if (!formulas) throw COleException(E_INVALIDARG);
    const auto summaries = [&] {
      return report->GetReportDefinition()->GetFieldManager().GetFields(FieldKind::Summary).size();
    };
    const size_t before = summaries();
    if (const ErrorCode e = FLFormulaHolder(*formulas).ResolveFieldExpression(VariantToString(given), use_))
      static_cast<void>(ErrorCodeToHResult(IFieldDefinition::iid, e));  // It tells why.
    else
      field_ = static_cast<RDFieldDefinition*>(use_.get());
    auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(field_);
    isUnusedSummary_ = summary && summary->GetUsesOfReport() == 1 && summaries() == before;
  } else {
    field_ = dynamic_cast<RDFieldDefinition*>(engineObject(report, given));
  }
  if (!field_) throw COleException(E_INVALIDARG);
}

FieldArgument::~FieldArgument() {
  if (!isUnusedSummary_ || !use_) return;
  // A summary ends with its last use, but not one that a client has made and no object shows yet.
  field_->AddUse();
  use_ = {};
  field_->RDFieldDefinition::ReleaseUse();  // The base class only counts; the summary's own would end it.
}

}  // namespace vr
