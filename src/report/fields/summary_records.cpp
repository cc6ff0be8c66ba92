// The stored forms of summaries. Records and charts store a percentage as the summary that it is made from,
// with the group of its base; readers make its two summaries anew.
//
//   126 { 113, operation, 0, N, field, second field, [percentage, [base group]], [hierarchical] }
//   127 { 126, location, its number, [whether only runs use it] }
//   archive       base, version, area pair, cross-tab, field, operation, a word
//   description   operation, no field, [field], has second, [[base group] second field], N, hierarchical
//   of a chart    operation, field, has second, [second field], N, [base operation, base group]
#include <algorithm>

#include "report/bands/areas.h"
#include "report/bands/placed_objects.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/field_record_sink.h"
#include "report/fields/summary_field.h"
#include "report/fields/summary_kinds.h"
#include "report/needs/grids.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

constexpr uint16_t kSummaryBaseTag = 126, kSummaryTag = 127;
constexpr int kDeepestNesting = 8;  // Summaries that nest deeper in each other form a circle.

// Takes a plain number, so that one just read can be tested before it is cast. A percentage is
// refused, because stored forms name the operation of its part in this place.
bool isBaseOperation(int32_t operation) {
  return isSummaryOperation(operation) && operation != vrSTDPercentage;
}

ErrorCode addObjectSummary(RDFieldManager& manager, RDReportObject* object, const SummaryOperands& operands,
                           int16_t baseGroup, RDSummaryFieldDefinition*& summary) {
  // The type is set before the manager takes over, so after a failure the new summary is simply
  // freed and the manager knows nothing of it. From then on the manager owns it, and the caller's
  // pointer is borrowed.
  auto made = std::make_unique<RDSummaryFieldDefinition>(&manager, SummaryLocation::AnalysisObject, object,
                                                         operands, baseGroup);
  if (auto e = made->UpdateValueType()) return e;
  summary = made.get();
  manager.AdoptUnlisted(std::move(made));
  return 0;
}

}  // namespace

// ---- What is summarized

SummaryOperands RDSummaryFieldDefinitionBase::storedOperands() const {
  SummaryOperands stored = GetOperands();
  if (!IsPercentage()) {
    // A second field that just waits for a fitting operation is not stored.
    if (!summaryKindOf(stored.operation).hasSecondField()) stored.second = nullptr;
    return stored;
  }
  stored.second = nullptr;
  // Serves a percentage that was read but whose two summaries are not made yet: its field is still
  // the plain one. Once they exist, the part gives both. A percentage of the sum of X is stored as
  // field X with the operation Sum.
  stored.operation = percentageBaseOperation_;
  if (auto* part = dynamic_cast<const RDSummaryFieldDefinition*>(stored.field)) {
    stored.field = part->GetSummarizedField();
    stored.operation = part->GetSummaryOperation();
  }
  return stored;
}

// One path for both directions: storing fills the locals from the summary, and reading fills the
// members from them at the end. The order of the steps is the stored format, so it must not
// change.
ErrorCode RDSummaryFieldDefinitionBase::transferRecord(FieldRecordSink& sink) {
  static constexpr Step<SummaryOperands> kOperation[] = {
      field<&SummaryOperands::operation>(As::Compact),
      constant<0>(As::Compact),
      field<&SummaryOperands::parameter>(As::Word),
  };
  if (sink.StoresOlderFormat() && IsPercentage()) return QMSetError(error::percentageNotInOldFormat);
  SummaryOperands stored = sink.IsStoring() ? storedOperands() : SummaryOperands{};
  bool percentage = sink.IsStoring() && IsPercentage();
  int16_t baseGroup = sink.IsStoring() ? GetPercentageBaseGroup() : int16_t(-1);
  const ErrorCode failure = sink.Record(kSummaryBaseTag, 4, [&]() -> ErrorCode {
    if (auto e = RDFieldDefinition::transferRecord(sink)) return e;
    if (auto e = TransferFields(sink, stored, kOperation)) return e;
    if (auto e = sink.Reference(stored.field)) return e;
    if (auto e = sink.Reference(stored.second)) return e;
    // Shorter records end here when read. They keep the values set above: no percentage, base
    // group -1, and the default hierarchical type.
    if (!sink.HasMore()) return 0;
    if (auto e = TransferValue(sink, percentage, As::Short)) return e;
    // The base group is present only for a percentage, so the flag has to be transferred before
    // it.
    if (percentage)
      if (auto e = TransferValue(sink, baseGroup, As::Short)) return e;
    return sink.HasMore() ? TransferValue(sink, stored.hierarchical, As::Compact) : 0;
  });
  if (failure || sink.IsStoring()) return failure;

  // This is the operation of the part even for a percentage, so a stored percentage number is
  // refused here, before any member below changes. A record with Sum and the percentage flag gives
  // a percentage whose base operation is Sum. The fields themselves come later, through
  // ResolveFieldReferences.
  if (!isBaseOperation(stored.operation)) return QMSetError(error::unsupportedVersion);
  operation_ = percentage ? vrSTDPercentage : stored.operation;
  percentageBaseOperation_ = stored.operation;
  percentageBaseGroup_ = baseGroup;
  parameter_ = stored.parameter;
  hierarchical_ = stored.hierarchical;
  return 0;
}

bool RDSummaryFieldDefinitionBase::nestsTooDeep(const RDFieldDefinition* field, int depth) const {
  auto* summary = dynamic_cast<const RDSummaryFieldDefinitionBase*>(field);
  if (!summary) return false;
  // The limit is needed for circles that do not pass through this summary, which would otherwise
  // be followed forever. Operands start at depth 0, so eight summaries nested below this one, at
  // depths 0 to 7, are accepted and a ninth is refused.
  if (summary == this || depth == kDeepestNesting) return true;
  return std::ranges::any_of(summary->operandFields(),
                             [&](auto* next) { return nestsTooDeep(next, depth + 1); });
}

ErrorCode RDSummaryFieldDefinitionBase::ResolveFieldReferences(
    std::span<const DeferredFieldReference> stored) {
  std::vector<RDFieldDefinition*> fields;
  if (auto e = findStoredFields(stored, fields)) return e;
  // Circles are refused before any operand is set, so that no walk over the fields can run into
  // one.
  if (auto e = refuseCircles(fields)) return e;
  // Fewer stored references are filled up with null, and surplus ones are cut off.
  fields.resize(2);
  SetSummarizedField(fields[0]);
  SetSecondarySummarizedField(fields[1]);
  // An earlier release also stored a second field that a former operation had taken. It goes.
  RDSummaryFieldDefinitionBase::SetSummaryOperation(operation_, /*update=*/false);
  return 0;
}

ErrorCode RDSummaryFieldDefinitionBase::refuseCircles(std::span<RDFieldDefinition* const> operands) const {
  const bool circle = std::ranges::any_of(operands, [&](auto* field) { return nestsTooDeep(field, 0); });
  return circle ? QMSetError(error::unsupportedVersion) : 0;
}

bool RDSummaryFieldDefinitionBase::CheckOlderFormat(std::string& message) const {
  if (!IsPercentage()) return true;
  appendOlderFormatReason(message, error::percentageNotInOldFormat);
  return false;
}

ErrorCode RDSummaryFieldDefinitionBase::WriteEmbeddedDescription(QMArchive& archive) const {
  if (auto e = RDFieldDefinition::WriteEmbeddedDescription(archive)) return e;
  // Unlike a record, the description takes the members as they are: a percentage is written as
  // such, followed by its two summaries.
  if (auto e = archive.WriteBool(operation_)) return e;  // WriteBool also serves enumerations.
  if (auto e = archive.WriteBool(!field_)) return e;
  if (field_)
    if (auto e = field_->WriteEmbeddedDescription(archive)) return e;
  if (auto e = archive.WriteBool(bool(second_))) return e;
  if (second_ && IsPercentage())
    if (auto e = archive.WriteShort(GetPercentageBaseGroup())) return e;
  if (second_)
    if (auto e = second_->WriteEmbeddedDescription(archive)) return e;
  if (auto e = archive.WriteWord(parameter_)) return e;
  return archive.WriteBool(hierarchical_);
}

// ---- Where

// A summary that is still held may outlive its cross-tab, and so may one from a damaged archive.
bool RDSummaryFieldDefinition::crossTabExists() const {
  const RDReportDefinition* report = GetReportDefinition();
  // Only addresses are compared. The object itself is not touched, as it may be gone.
  return report && std::ranges::count(report->GetCrossTabs(), object_) > 0;
}

// Groups are numbered afresh at each call: a pair that is now group 2 gives 2, and the report
// gives 0. If the pair has no number, the one that was read is kept.
uint16_t RDSummaryFieldDefinition::currentLocationNumber() const {
  if (location_ == SummaryLocation::AreaPair) {
    if (!pair_) return kNoIndex;
    return GetGroupNumber() >= 0 ? uint16_t(GetGroupNumber()) : locationNumber_;
  }
  if (location_ != SummaryLocation::CrossTab) return locationNumber_;
  // This has to come first, since the next line uses the object.
  if (!crossTabExists()) return kNoIndex;
  return dynamic_cast<const CrossTabContents&>(*object_).GetGridIdentifier();
}

ErrorCode RDSummaryFieldDefinition::transferRecord(FieldRecordSink& sink) {
  if (sink.IsStoring()) {
    // The location may itself come from a record, with any number in it. The cast makes negative
    // ones large, -1 becoming 65535, so one comparison refuses both kinds.
    if (uint16_t(location_) > uint16_t(SummaryLocation::AnalysisObject))
      return QMSetError(error::notSupported);
    locationNumber_ = currentLocationNumber();
  }
  return sink.Record(kSummaryTag, 4, [&]() -> ErrorCode {
    if (auto e = RDSummaryFieldDefinitionBase::transferRecord(sink)) return e;
    if (auto e = TransferValue(sink, location_, As::Short)) return e;
    if (auto e = TransferValue(sink, locationNumber_, As::Word)) return e;
    // Saved totals have a place for each summary of this list. So it also has those that only a run needs.
    if (sink.IsStoring() ? IsInReport() : !sink.HasMore()) return 0;
    // When storing, this point is reached only by summaries outside the report, so true is the
    // value to write. When reading, the stored value replaces it.
    bool isOnlyForRuns = true;
    if (auto e = TransferValue(sink, isOnlyForRuns, As::Short)) return e;
    wasOnlyForRuns_ |= !sink.IsStoring() && isOnlyForRuns;
    return 0;
  });
}

ErrorCode RDSummaryFieldDefinition::ReadTSLV(QMTSLVStream& stream, DeferredFieldReferences* deferred) {
  if (auto e = RDSummaryFieldDefinitionBase::ReadTSLV(stream, deferred)) return e;
  // ResolveLocation refuses analysis objects, so their percentages are rebuilt here. Those in area
  // pairs must wait until the areas are loaded.
  return location_ == SummaryLocation::AnalysisObject ? rebuildPercentage() : 0;
}

ErrorCode RDSummaryFieldDefinition::ResolveLocation() {
  const RDReportDefinition* report = GetReportDefinition();
  if (!report || (location_ != SummaryLocation::AreaPair && location_ != SummaryLocation::CrossTab))
    return QMSetError(error::notSupported);
  if (location_ == SummaryLocation::CrossTab) {
    // The search takes one byte, in which 256 would wrap round to cross-tab 0, so larger numbers
    // are not looked up. An object that is not among the report's cross-tabs is then cleared.
    if (locationNumber_ <= UINT8_MAX) object_ = FindCrossTab(*report, uint8_t(locationNumber_));
    if (!crossTabExists()) object_ = nullptr;
    return 0;
  }
  if (locationNumber_ == kNoIndex) {
    // A pair that was already set, as by reading an archive, remains in force.
    if (pair_) return 0;
    // Totals that were pasted into the details or onto the page are of the whole report.
    percentageBaseGroup_ = locationNumber_ = 0;
  }
  setAreaPair(pairOfGroup(locationNumber_));
  // A group that the report does not have leaves no pair. The percentage must not be rebuilt then,
  // since rebuildPercentage would take it for one of an analysis object.
  if (pair_)
    if (auto e = rebuildPercentage()) return e;
  if (wasOnlyForRuns_) countOperands(CountedAs::Hold);  // The report may need it no more, nor its table.
  return 0;
}

RDAreaPair* RDSummaryFieldDefinition::pairOfGroup(int32_t number) const {
  const RDReportDefinition& report = *GetReportDefinition();
  // Groups count from 1 here but from 0 in the report, so number 2 asks for index 1. Zero and
  // below mean the whole report. The summary must belong to a report when this is called.
  return number <= 0 ? report.GetReportAreaPair() : report.GetGroupAreaPair(uint16_t(number - 1));
}

// Turns a percentage that was read as a plain field, with the operation of its part, into one over
// two summaries. If there is a second operand already, the work is done and nothing happens, so a
// repeated call makes no further summaries.
ErrorCode RDSummaryFieldDefinition::rebuildPercentage() {
  RDFieldManager* manager = GetFieldManager();
  const SummaryOperands operands{GetSummarizedField(), percentageBaseOperation_};
  if (!IsPercentage() || !manager || !operands.field || GetSecondarySummarizedField()) return 0;
  auto summaryAt = [&](RDAreaPair* pair, RDSummaryFieldDefinition*& summary) -> ErrorCode {
    // The test is on this summary's own pair, not on the argument: without one, both summaries
    // belong to the object and stand in no list. With one, a missing pair is an error.
    if (!pair_) return addObjectSummary(*manager, object_, operands, -1, summary);
    if (!pair) return QMSetError(error::unsupportedVersion);
    if (auto e = manager->GetGroupSummaryField(pair, operands, summary)) return e;
    return summary->UpdateValueType();
  };
  RDSummaryFieldDefinition *part = nullptr, *whole = nullptr;
  if (auto e = summaryAt(pair_, part)) return e;
  // Groups that have changed places since may have left the base no wider. The next wider one takes its
  // place.
  const int32_t base = std::min<int32_t>(percentageBaseGroup_, std::max(GetGroupNumber() - 1, 0));
  if (auto e = summaryAt(pair_ ? pairOfGroup(base) : nullptr, whole)) return e;
  // The operands change only when both summaries exist, so after a failure the percentage still
  // has its plain field.
  SetSummarizedField(part);
  SetSecondarySummarizedField(whole);
  return 0;
}

ErrorCode RDSummaryFieldDefinition::WriteEmbeddedDescription(QMArchive& archive) const {
  if (auto e = RDSummaryFieldDefinitionBase::WriteEmbeddedDescription(archive)) return e;
  // Totals of the report and summaries without a pair get the same mark.
  return archive.WriteBool(!pair_ || !pair_->IsGroupPair());
}

ErrorCode RDSummaryFieldDefinition::SerializeEx(QMArchive& archive) {
  if (auto e = RDFieldDefinition::SerializeEx(archive)) return e;
  if (auto e = archive.ReadVersion({kFieldArchiveVersion})) return e;
  RDAreaPair* pair = nullptr;
  if (auto e = archive.ReadBorrowedObject(pair)) return e;
  setAreaPair(pair);
  if (auto e = archive.ReadBorrowedObject(object_)) return e;
  // The archive holds no location of its own. It follows from whether a cross-tab was stored.
  location_ = object_ ? SummaryLocation::CrossTab : SummaryLocation::AreaPair;
  RDFieldDefinition* field = nullptr;
  if (auto e = ReadArchived(archive, field)) return e;
  if (auto e = refuseCircles({&field, 1})) return e;
  SetSummarizedField(field);
  int32_t operation, unused;
  if (auto e = archive.ReadWordAsInt(operation)) return e;
  // This form has no room for the group of a base, so a percentage cannot come from it.
  if (!isBaseOperation(operation)) return QMSetError(error::unsupportedVersion);
  SetSummaryOperation(VRSummaryType(operation), false);
  // The last word has no use here, but must be read so that the archive stands behind this
  // summary.
  return archive.ReadWordAsInt(unused);
}

// ---- Of charts and maps

ErrorCode RDSummaryFieldDefinition::WriteObjectSummary(QMArchive& archive) const {
  const SummaryOperands stored = storedOperands();
  // The description of the field is written without a flag, so there has to be one.
  if (!stored.field) return QMSetError(error::notSupported);
  // This is the summary's own operation. For a percentage of a sum, the percentage stands here,
  // and the sum follows at the end with the base group.
  if (auto e = archive.WriteBool(GetSummaryOperation())) return e;
  if (auto e = stored.field->WriteEmbeddedDescription(archive)) return e;
  if (auto e = writeOptionalDescription(archive, stored.second)) return e;
  if (auto e = archive.WriteWord(stored.parameter)) return e;
  if (!IsPercentage()) return 0;
  if (auto e = archive.WriteBool(stored.operation)) return e;
  return archive.WriteShort(GetPercentageBaseGroup());
}

ErrorCode RDSummaryFieldDefinition::ReadObjectSummary(QMArchive& archive, RDReportObject* object,
                                                      RDFieldManager& manager,
                                                      RDSummaryFieldDefinition*& summary) {
  // The caller gets null if reading fails before the summary is made. After that the manager owns
  // it, even if rebuilding the percentage fails.
  summary = nullptr;
  FieldSink sink(archive);
  SummaryOperands operands;
  bool hasSecond = false;
  if (auto e = TransferValue(sink, operands.operation, As::Short)) return e;
  if (auto e = manager.ReadEmbeddedField(archive, operands.field)) return e;
  if (auto e = TransferValue(sink, hasSecond, As::Short)) return e;
  if (hasSecond)
    if (auto e = manager.ReadEmbeddedField(archive, operands.second)) return e;
  if (auto e = archive.ReadWord(operands.parameter)) return e;

  VRSummaryType baseOperation = operands.operation;
  int16_t baseGroup = -1;
  if (operands.operation == vrSTDPercentage) {
    // A second operand would make rebuildPercentage believe that its work is done.
    operands.second = nullptr;
    if (auto e = TransferValue(sink, baseOperation, As::Short)) return e;
    if (auto e = archive.ReadShort(baseGroup)) return e;
  }
  // One test serves both cases: without a percentage, the base operation is the operation itself.
  if (!isBaseOperation(baseOperation)) return QMSetError(error::unsupportedVersion);
  if (auto e = addObjectSummary(manager, object, operands, baseGroup, summary)) return e;
  // Must be set before the rebuild, which makes both summaries with it. Otherwise they would be
  // sums, the default.
  summary->percentageBaseOperation_ = baseOperation;
  return summary->rebuildPercentage();
}

}  // namespace vr
