// The formula that an error is about.
#pragma once
#include "framework/base/error.h"

namespace vr {

class RDFormulaFieldDefinition;
class RDReportDefinition;

// Null: the error is about none of the report's formulas, or has outlived its own.
RDFormulaFieldDefinition* FindFailedFormula(const RDReportDefinition&, const QMErrorInfoPtr&);

}  // namespace vr
