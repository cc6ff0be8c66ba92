/*
 * Decides whether a field keeps one value across the places where a set of other fields is
 * evaluated. CanEvaluateWithFields starts a ConstancyCheck, which sorts the field by the time of
 * its evaluation and follows formulas into the fields they name. Record fields and totals are
 * compared with the others through IsGroupedOn, which takes the level of a total from
 * groupLevelOf.
 */
#include "report/fields/constant_fields.h"

#include "platform/system/stack.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/fields/summary_field.h"

namespace vr {
namespace {

bool belongsToGroup(const RDFieldDefinition& field) {
  return field.IsSummaryField() || field.IsGroupNameField();
}

// Whether a field has one value wherever the others are evaluated.
struct ConstancyCheck {
  const RDReportDefinition& report;
  std::span<RDFieldDefinition* const> others;
  std::unordered_set<const RDFieldDefinition*> formulasMet;

  bool holdsFor(const RDFieldDefinition& field) {
    if (field.IsSpecialVarField()) return false;
    if (field.IsEvaluatedBeforeReadingRecords()) return true;
    // This comes before the test for record fields: a formula is judged by what it names and
    // assigns, even if it is evaluated while reading records.
    if (auto* formula = dynamic_cast<const RDFormulaFieldDefinition*>(&field))
      return holdsForFormula(*formula);
    if (field.IsEvaluatedWhileReadingRecords())
      return std::ranges::all_of(others, [&](RDFieldDefinition* other) {
        return other->IsEvaluatedWhileReadingRecords() || IsGroupedOn(report, *other, field);
      });
    // Here the roles are swapped: the field is the total, and another field passes if a group at
    // the total's level or further out is grouped on it.
    return belongsToGroup(field) && std::ranges::all_of(others, [&](RDFieldDefinition* other) {
             return belongsToGroup(*other) || IsGroupedOn(report, field, *other);
           });
  }

  bool holdsForFormula(const RDFormulaFieldDefinition& formula) {
    // Without this, formulas that name each other would recurse without end. One that failed is
    // not met again, since a single false ends the whole check.
    if (!formulasMet.insert(&formula).second) return true;  // It is being looked at, or was fine.
    if (isStackNearlyFull()) return false;
    const FLProperties& properties = formula.GetProperties();
    // Before a formula from a description compiles, only AssignsShared is known of it.
    if (formula.IsEvaluatedWhilePrintingRecords() || properties.AssignsGlobalOrShared ||
        properties.AssignsShared)
      return false;
    return std::ranges::all_of(formula.GetReferencedFields(), [&](auto* named) { return holdsFor(*named); });
  }
};

}  // namespace

int32_t groupLevelOf(const RDFieldDefinition& field) {
  if (auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(&field))
    return std::max<int32_t>(summary->GetGroupNumber(), 0);
  auto* name = dynamic_cast<const RDGroupNameFieldDefinition*>(&field);
  if (!name) return -1;
  // Group numbers start at 0 here and levels at 1, so the name of group 1 has level 2.
  return name->GetGroupKind() == GroupOwner::Report ? name->GetGroupNumber() + 1 : 0;
}

bool IsGroupedOn(const RDReportDefinition& report, const RDFieldDefinition& total,
                 const RDFieldDefinition& field) {
  if (total.IsEvaluatedBeforeReadingRecords() || field.IsEvaluatedBeforeReadingRecords()) return true;
  if (!field.IsEvaluatedWhileReadingRecords()) return false;
  // Goes outwards from the total's own group: level 2 looks at area pairs 1 and 0. Levels 0 and -1
  // skip the loop, and the cap at the number of groups keeps the index in range.
  for (int32_t level = std::min<int32_t>(groupLevelOf(total), report.GetNumberOfGroups()); level > 0; --level)
    if (report.GetGroupAreaPair(uint16_t(level - 1))->GetGroupOptions().GetConditionField() == &field)
      return true;
  return false;
}

bool CanEvaluateWithFields(const RDReportDefinition& report, const RDFieldDefinition& field,
                           std::span<RDFieldDefinition* const> others) {
  return ConstancyCheck{report, others}.holdsFor(field);
}

bool CanEvaluateLinkedFormula(const RDReportDefinition& report, const RDFieldDefinition& field,
                              const RDFormulaFieldDefinition& formula) {
  const RDFormulaFieldDefinition* linked = formula.GetLinkedFormula();
  return !linked || CanEvaluateWithFields(report, field, linked->GetReferencedFields());
}

}  // namespace vr
