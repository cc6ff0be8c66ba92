// Which fields have one value wherever others are evaluated.
#pragma once
#include <cstdint>
#include <span>

namespace vr {

class RDFieldDefinition;
class RDFormulaFieldDefinition;
class RDReportDefinition;

// The level of a summary or a group name: 0 for the report, 1 to n for its groups. Answers -1 for other
// fields.
int32_t groupLevelOf(const RDFieldDefinition&);

// Whether the field has one value in each group for which the total is made.
bool IsGroupedOn(const RDReportDefinition&, const RDFieldDefinition& total, const RDFieldDefinition& field);
// Whether the field has one value wherever the others are evaluated.
bool CanEvaluateWithFields(const RDReportDefinition&, const RDFieldDefinition&,
                           std::span<RDFieldDefinition* const>);
// Whether the formula may use the field. Only the formulas of an alert are limited: the field must have one
// value wherever the linked formula is evaluated.
bool CanEvaluateLinkedFormula(const RDReportDefinition&, const RDFieldDefinition&,
                              const RDFormulaFieldDefinition&);

}  // namespace vr
