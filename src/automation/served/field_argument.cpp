#include "automation/served/field_argument.h"

#include "formula/compile/compile_service.h"
#include "report/definition/formula_interface.h"
#include "report/document/report_document.h"
#include "report/fields/field_definition.h"

namespace vr {

FieldArgument::FieldArgument(RDReportDocument* report, const VARIANT& given) : field_(nullptr) {
  if (IsVariantString(given)) {
    RDReportFormulaInterface* formulas = report ? report->GetFormulaInterface() : nullptr;
    if (formulas && !FLFormulaHolder(*formulas).ResolveFieldExpression(VariantToString(given), use_))
      field_ = static_cast<RDFieldDefinition*>(use_.get());
  } else {
    field_ = dynamic_cast<RDFieldDefinition*>(engineObject(report, given));
  }
  if (!field_) throw COleException(E_INVALIDARG);
}

}  // namespace vr
