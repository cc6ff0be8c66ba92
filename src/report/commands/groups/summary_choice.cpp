/*
 * Turns a kept choice of summary into a summary field of the report. findSummary checks that the
 * operation suits the field, restores the second field if one was chosen, and asks the field
 * manager for the summary over an area pair. A percentage takes three such requests, since it is
 * built from two other summaries. findSummaryLike starts from a summary that is present and takes
 * the same way, unless that one belongs to a cross-tab.
 */
#include "report/commands/groups/summary_choice.h"

#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/summary_field.h"
#include "report/fields/summary_kinds.h"

namespace vr {
namespace {

ErrorCode findGroupSummary(RDAreaPair& pair, const SummaryOperands& operands, FieldReference& summary) {
  RDSummaryFieldDefinition* found = nullptr;
  if (auto e = pair.GetReportDefinition()->GetFieldManager().GetGroupSummaryField(&pair, operands, found))
    return e;
  summary.Set(found);
  return 0;
}

}  // namespace

KeptSummaryChoice::KeptSummaryChoice(const RDReportDefinition& report, const SummaryChoice& choice)
    : choice_(choice) {
  // second_ stays empty if no second field was chosen, and findSecond then restores nothing.
  if (choice.second) QMThrowError(SnapshotField(report, *choice.second, second_.emplace()));
}

// A percentage is no operation of its own here: SummaryChoice::percentageOf asks for it.
ErrorCode KeptSummaryChoice::check(const RDFieldDefinition& field) const {
  const bool isPlain = isSummaryOperation(choice_.operation) && choice_.operation != vrSTDPercentage;
  return isPlain && canSummarize(choice_.operation, field) ? 0 : QMSetError(error::notSupported);
}

// An empty answer is fine for an operation that needs no second field. For one that does, it is an
// error.
ErrorCode KeptSummaryChoice::findSecond(const RDReportDefinition& report, FieldReference& second) const {
  if (second_)
    if (auto e = RestoreField(report, *second_, second)) return e;
  return summaryKindOf(choice_.operation).hasSecondField() && !second ? QMSetError(error::notSupported) : 0;
}

ErrorCode KeptSummaryChoice::findSummaryLike(const RDSummaryFieldDefinition& present,
                                             RDFieldDefinition& field, FieldReference& summary) const {
  if (present.GetAreaPair()) return findSummary(*present.GetAreaPair(), field, summary);
  // A summary without an area pair must belong to a cross-tab; there the field manager works from
  // the present summary, not from a pair.
  if (!present.GetCrossTab() || choice_.percentageOf) return QMSetError(error::notSupported);
  FieldReference second;
  RDSummaryFieldDefinition* found = nullptr;
  if (auto e = check(field)) return e;
  if (auto e = findSecond(*present.GetReportDefinition(), second)) return e;
  if (auto e = present.GetFieldManager()->GetSummaryFieldLike(
          present, {.operation = choice_.operation, .second = second.get(), .parameter = choice_.parameter},
          found))
    return e;
  summary.Set(found);
  return 0;
}

ErrorCode KeptSummaryChoice::findSummary(RDAreaPair& pair, RDFieldDefinition& field,
                                         FieldReference& summary) const {
  const RDReportDefinition& report = *pair.GetReportDefinition();
  if (auto e = check(field)) return e;

  const auto hierarchical = choice_.acrossHierarchy ? vrSummaryAcrossHierarchy : vrHierarchicalSummaryNone;
  FieldReference part, second;  // For a percentage: the summary here, and the same over the wider group.
  if (choice_.percentageOf) {
    RDAreaPair* whole = pairOfLevel(report, *choice_.percentageOf);
    // For a pair of group 2, levels 0 and 1 are wider, while 2 and 3 are refused. Level 0 counts
    // as wider whatever the pair is.
    const bool isWider = *choice_.percentageOf == 0 || *choice_.percentageOf < pair.GetGroupNumber();
    if (!whole || !isWider) return QMSetError(error::notSupported);
    if (auto e = findGroupSummary(pair, {&field, choice_.operation}, part)) return e;
    if (auto e = findGroupSummary(*whole, {&field, choice_.operation}, second)) return e;
    // The percentage summarizes a summary: for group 2 as a share of group 1, its field is the
    // summary over group 2 and its second field the one over group 1. Both must therefore be found
    // first.
    return findGroupSummary(pair, {part.get(), vrSTDPercentage, second.get(), 0, hierarchical}, summary);
  }
  if (auto e = findSecond(report, second)) return e;
  return findGroupSummary(pair, {&field, choice_.operation, second.get(), choice_.parameter, hierarchical},
                          summary);
}

RDAreaPair* pairOfLevel(const RDReportDefinition& report, uint16_t level) {
  // With two groups, levels 0 to 2 are looked up and 3 answers null.
  return level > report.GetNumberOfGroups() ? nullptr : report.GetAreaPairForLevel(level);
}

}  // namespace vr
