/*
 * Keeps a copy of a group's options with the compiled state of its two formulas, and answers
 * separate questions about what differs now. Each way of filling options_, by copying, LoadTSLV or
 * SerializeEx, ends in takeCompiledForms, since the comparisons need both. IsChanged and
 * CompareSpecifiedOrder share hasOtherMembers; top N and the name formula have checks of their
 * own, which a caller must ask for as well.
 */
#include "engine/analysis/items/group_snapshot.h"

#include "engine/analysis/changed_formulas.h"
#include "engine/analysis/items/item_records.h"
#include "engine/totals/group_name.h"
#include "report/bands/areas.h"

namespace vr {
namespace {

constexpr uint16_t kSnapshotEnd = 28;

struct StoredGroup {
  int32_t index = -1;  // among the report's pairs
};
constexpr Step<StoredGroup> kGroupSteps[] = {call<[](FieldSink& sink, StoredGroup& group) -> ErrorCode {
  // When storing, the flag follows from the index; when reading, it starts as false and the stored
  // one replaces it. Index 3 gives the flag and the word 3. Index -1 gives the flag alone, and the
  // reader's index then stays at -1.
  bool present = group.index >= 0;
  if (auto e = TransferValue(sink, present, As::Short); e || !present) return e;
  return TransferValue(sink, group.index, As::Word);
}>()};
constexpr RecordForm<StoredGroup> kGroupForm{27, kSourceRecordVersion, 1, kGroupSteps};

bool hasSameNames(const RDValueRangeList* a, const RDValueRangeList* b) {
  // Two missing lists are the same, but a missing one differs even from an empty one. Only the
  // names and their order count here; hasOtherMembers compares the formula of the specified order.
  return a && b ? std::ranges::equal(a->ranges, b->ranges, {}, &RDValueRange::name, &RDValueRange::name)
                : a == b;
}

// Only a grid's rows and columns have the choice.
bool isCalledByOtherDates(const RDGroupOptions& before, const RDGroupOptions& now) {
  return now.GetOwnerKind() != GroupOwner::Report &&
         before.groupFlags[kLastDateFlag] != now.groupFlags[kLastDateFlag];
}

}  // namespace

DSGroupOptionsSnapshot::DSGroupOptionsSnapshot(const RDGroupOptions& options)
    : options_(options, CountedAs::Hold) {
  takeCompiledForms();
}

void DSGroupOptionsSnapshot::takeCompiledForms() {
  orderFormula_ = CompiledCopy(options_.GetSpecifiedOrderFormula());
  nameFormula_ = CompiledCopy(options_.GetGroupNameFormula());
}

bool DSGroupOptionsSnapshot::IsChanged(const RDGroupOptions& now, const ChangedFormulas& changed) const {
  return hasOtherMembers(now, changed) || options_.GetSpecifiedOthersName() != now.GetSpecifiedOthersName() ||
         !hasSameNames(options_.GetSpecifiedGroups(), now.GetSpecifiedGroups());
}

bool DSGroupOptionsSnapshot::hasOtherMembers(const RDGroupOptions& now,
                                             const ChangedFormulas& changed) const {
  auto differs = [&](auto getter) {
    return std::invoke(getter, options_) != std::invoke(getter, now);
  };
  using Options = RDGroupOptions;
  // Equal fields are not enough, since a formula may be the same object and yet have changed,
  // which changed.Affect tells. For the two ID fields that matters only while the group is
  // hierarchical, but choosing another ID field counts in either case.
  return differs(&Options::GetConditionField) || differs(&Options::GetSortDirection) ||
         differs(&Options::GetCondition) || differs(&Options::hierarchical) ||
         differs(&Options::GetInstanceIdField) || differs(&Options::GetParentIdField) ||
         differs(&Options::rankingSummary) || !orderFormula_.Matches(now.GetSpecifiedOrderFormula()) ||
         changed.Affect(now.GetSpecifiedOrderFormula()) || changed.Affect(now.GetConditionField()) ||
         (now.hierarchical &&
          (changed.Affect(now.GetInstanceIdField()) || changed.Affect(now.GetParentIdField())));
}

bool DSGroupOptionsSnapshot::IsTopNChanged(const RDGroupOptions& now) const {
  return options_.GetTopOrBottomN() != now.GetTopOrBottomN() ||
         options_.DiscardsOtherGroups() != now.DiscardsOtherGroups() ||
         options_.GetTopNOthersName() != now.GetTopNOthersName();
}

bool DSGroupOptionsSnapshot::IsGroupNameFormulaChanged(const RDGroupOptions& now,
                                                       const ChangedFormulas& changed) const {
  return options_.groupNameSource != now.groupNameSource || isCalledByOtherDates(options_, now) ||
         !nameFormula_.Matches(now.GetGroupNameFormula()) || changed.Affect(now.GetGroupNameFormula());
}

DSGroupOptionsSnapshot::KeptOrder DSGroupOptionsSnapshot::CompareSpecifiedOrder(
    const RDGroupOptions& now, const ChangedFormulas& changed) const {
  // Renamed groups do not matter here, as hasOtherMembers leaves the names out. If such an order
  // applied before but not now, the answer is Lost; if it applied at neither time, Same.
  if (now.IsSpecifiedOrderWithOthersKept())
    return hasOtherMembers(now, changed) ? KeptOrder::Changed : KeptOrder::Same;
  return options_.IsSpecifiedOrderWithOthersKept() ? KeptOrder::Lost : KeptOrder::Same;
}

// ---- Stored forms

ErrorCode DSGroupOptionsSnapshot::SaveTSLV(QMTSLVStream& stream) {
  const RDReportDefinition* report = definitionOf(stream);
  if (!report) return QMSetError(error::notSupported);
  StoredGroup group{report->GetAreaPairIndex(options_.GetLinkedOwner())};
  if (auto e = writeRecord(stream, group, kGroupForm)) return e;
  if (auto e = options_.SaveToStream(stream)) return e;
  return writeMark(stream, kSnapshotEnd);
}

ErrorCode DSGroupOptionsSnapshot::LoadTSLV(QMTSLVStream& stream) {
  const RDReportDefinition* report = definitionOf(stream);
  if (!report) return QMSetError(error::notSupported);
  StoredGroup group;
  if (auto e = readRecord(stream, group, kGroupForm, QMTSLVStream::kEndOfContents)) return e;
  // An index of -1, one that is out of date and a pair that is no RDGroupAreaPair all pass null
  // here.
  if (auto e = options_.LoadFromStream(
          stream, dynamic_cast<RDGroupAreaPair*>(itemAt(report->GetAreaPairs(), group.index))))
    return e;
  takeCompiledForms();
  return readMark(stream, kSnapshotEnd, QMTSLVStream::kEndOfContents);
}

ErrorCode DSGroupOptionsSnapshot::SerializeEx(QMArchive& archive) {
  // The base result of 0 makes readArchivedPart begin the older form itself. A failure there or in
  // the options skips takeCompiledForms.
  return readArchivedPart(archive, error::groupItemNotLoaded, 0, [&]() -> ErrorCode {
    if (auto e = options_.SerializeArchive(archive)) return e;
    takeCompiledForms();
    return 0;
  });
}

}  // namespace vr
