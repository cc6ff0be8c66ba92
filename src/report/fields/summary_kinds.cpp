/*
 * Answers what a summary operation accepts and yields, from a table with one row for each value of
 * VRSummaryType. The questions about types and operands look up their row through summaryKindOf,
 * and treat percentages and plain counts apart where the row does not tell enough. The rows must
 * stand in the order of the enumeration: the assertion checks their number, not their order.
 */
#include "report/fields/summary_kinds.h"

#include "platform/base/enum_size.h"
#include "report/fields/summary_field.h"

namespace vr {
namespace {

// clang-format off
constexpr SummaryKind kSummaryKinds[] = {  // by VRSummaryType
    {SummaryResult::Total,  SummaryArgument::OnlyField,   "Sum", true},
    {SummaryResult::Amount, SummaryArgument::OnlyField,   "Average", true},
    {SummaryResult::Number, SummaryArgument::OnlyField,   "Variance"},
    {SummaryResult::Amount, SummaryArgument::OnlyField,   "StdDev"},
    {SummaryResult::Value,  SummaryArgument::OnlyField,   "Maximum", true},
    {SummaryResult::Value,  SummaryArgument::OnlyField,   "Minimum", true},
    {SummaryResult::Count,  SummaryArgument::OnlyField,   "Count", true},
    {SummaryResult::Number, SummaryArgument::OnlyField,   "PopulationVariance"},
    {SummaryResult::Amount, SummaryArgument::OnlyField,   "PopulationStdDev"},
    {SummaryResult::Count,  SummaryArgument::OnlyField,   "DistinctCount", true},
    {SummaryResult::Number, SummaryArgument::SecondField, "Correlation"},
    {SummaryResult::Number, SummaryArgument::SecondField, "Covariance"},
    {SummaryResult::Amount, SummaryArgument::SecondField, "WeightedAverage"},
    {SummaryResult::Amount, SummaryArgument::OnlyField,   "Median"},
    {SummaryResult::Amount, SummaryArgument::Parameter,   "PthPercentile"},
    {SummaryResult::Value,  SummaryArgument::Parameter,   "NthLargest"},
    {SummaryResult::Value,  SummaryArgument::Parameter,   "NthSmallest"},
    {SummaryResult::Value,  SummaryArgument::OnlyField,   "Mode"},
    {SummaryResult::Value,  SummaryArgument::Parameter,   "NthMostFrequent"},
    {SummaryResult::Number, SummaryArgument::OnlyField,   ""},  // a percentage
};
// clang-format on
static_assert(std::size(kSummaryKinds) == enumSize<VRSummaryType>());

}  // namespace

const SummaryKind& summaryKindOf(VRSummaryType operation) {
  // The test keeps the index inside the table. The row that stands in has no function name and no
  // percentage, so such a number gets no formula reference either.
  return kSummaryKinds[isSummaryOperation(operation) ? operation : vrSTDPercentage];
}

bool takesSecondField(VRSummaryType operation) {
  // The row of percentages says OnlyField, because it has no function that would take a second
  // one, so the operation is named here.
  return operation == vrSTDPercentage || summaryKindOf(operation).hasSecondField();
}

// Memos and pictures can only be counted: a total keeps no such values.
bool canSummarize(VRSummaryType operation, const RDFieldDefinition& field) {
  // This comes before any look at the field, so that memos and pictures pass.
  if (operation == vrSTCount) return true;
  if (operation == vrSTDPercentage) {
    auto* part = dynamic_cast<const RDSummaryFieldDefinition*>(&field);
    // A sum or a maximum of numbers can be the part, a median cannot, as its row knows no
    // percentage. The same test refuses a percentage of a percentage, and a maximum of texts fails
    // for not being numeric.
    return part && part->IsNumeric() && summaryKindOf(part->GetSummaryOperation()).hasPercentage;
  }
  return summaryKindOf(operation).needsNumbers() ? field.IsNumeric() : !field.IsMemo() && !field.IsBinary();
}

// Formulas are evaluated for records too, whatever they say, and are checked before each run.
bool isKnownToPagesOnly(const RDFieldDefinition& field) {
  return field.IsEvaluatedWhilePrintingRecords() && !field.IsFormulaField();
}

FieldType summaryTypeOf(VRSummaryType operation, const RDFieldDefinition& field) {
  const SummaryResult result = summaryKindOf(operation).result;
  const FieldType type = field.GetValueType();
  if (result == SummaryResult::Count) return FieldType::Int32s;
  // A sum of currency stays currency, but its variance becomes a number. The maximum of a date
  // stays a date, while that of a whole number becomes a number as well.
  const bool keepsType = (result != SummaryResult::Number && type == FieldType::Currency) ||
                         (result == SummaryResult::Value && !IsNumericType(type));
  return keepsType ? type : FieldType::Number;
}

VRSummaryType usualSummaryOf(const RDFieldDefinition& field) {
  // Whichever is chosen, canSummarize accepts it for this field.
  return field.IsNumeric() ? vrSTSum : vrSTCount;
}

}  // namespace vr
