/*
 * Answers for records, field values and groups by their number in the report, and reads no further
 * than an answer needs. ReadRecord leads to readSorted, which has readUntil fetch what is missing,
 * lets the totaller turn the number into a stored position and loads that; readSelected repeats
 * this until the group selection passes. ComputeValue takes a value from a constant, a server's
 * summary, a formula or the totaller's group. The totaller may be absent, so it is tested, or
 * asked for with EnsureTotaller, before use. A record, group or value that does not exist usually
 * shows as endOfData or null, not as an error.
 */
#include "engine/analysis/report_analysis.h"
#include "engine/datasources/former_records.h"
#include "engine/datasources/running_totals.h"
#include "engine/older/record_reader.h"
#include "report/definition/formatted_report.h"
#include "report/definition/formula_interface.h"
#include "report/definition/report_alert.h"
#include "report/document/report_document.h"
#include "report/fields/constant_fields.h"
#include "report/fields/field_data_value.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/used_fields.h"
#include "report/formats/value_formatting.h"
#include "report/sources/group_at_end.h"

namespace vr {

// Members are built in the order in which the header declares them, whatever the order here.
// reader_ is made from *current_, so current_ has to stay declared before it.
DSDataSource::DSDataSource(RDFormattedReport& report, const DSDataSourceParameters& parameters)
    : DSDataSourceBase(report, parameters),
      variables_(makeRef<FLVariableValueSet>(GetDocument()->GetFormulaInterface())),
      current_(makeRef<DSRecordStore>(this)),
      beforeReading_(makeRef<DSRecordStore>(this)),
      reader_(readerOver(*current_)) {
  SetStorage(GetDocument()->rootStorage.get());
}

// The feed goes first, while the job of the user functions is still open and the other members
// still exist. Left to the members' own order, it would go after EndJob and after those declared
// behind it.
DSDataSource::~DSDataSource() {
  feed_ = nullptr;
  if (jobStarted_)
    GetDocument()->GetFormulaInterface()->GetUserFunctionLibraries().EndJob(
        static_cast<DSDataSourceBase*>(this));
}

ErrorCode DSDataSource::Create(RDFormattedReport& report, const DSDataSourceParameters& parameters,
                               std::unique_ptr<DSDataSourceBase>& source) {
  // If the constructor throws, the assignment is not reached and `source` keeps what it had.
  return guarded([&] { source = std::make_unique<DSDataSource>(report, parameters); });
}

// Needs an analysis: the pointer is followed without a test. Methods that may be called earlier
// test GetAnalysis() first, as layout and DescribeValue do.
DSReportAnalysis& DSDataSource::reportAnalysis() const {
  return static_cast<DSReportAnalysis&>(*GetAnalysis());
}

Ref<DSRecordReader> DSDataSource::readerOver(DSRecordStore& record) {
  return makeRef<DSRecordReader>(*this, &record, nullptr, nullptr, /*holdsUse=*/false);
}

// ---- Records

ErrorCode DSDataSource::ReadRecord(uint32_t number, DSRecordStore& record, const RecordRequest& request) {
  // computeForGroup maps numbers by the source that the record names, so a record from elsewhere
  // is bound to this one before it is filled.
  if (record.GetDataSource() != this) record.AttachDataSource(this, /*takeUse=*/true);
  // Without a filter, the direction and limit of the request play no part.
  const ErrorCode failure =
      request.filter ? readSelected(number, record, request) : readSorted(number, record, request.listener);
  return failure ? QMSetError(error::recordNotRead, noteDamage(failure)) : 0;
}

// What is no record has no bytes, so all its values are null.
ErrorCode DSDataSource::readSorted(uint32_t number, DSRecordStore& record, DSReadProgressListener* listener) {
  record.Reset();
  // The next record tells which groups end with this one. Saved records keep their totals when they get
  // another order or other formulas, but have to be put into it first, and evaluated.
  auto isThere = [&] {
    if (state_.holdsRecords && !(state_.indexComplete && state_.formulasComplete)) return false;
    // While reading goes on, record 4 is there once the totaller has six records, 0 to 5, as 4 + 1
    // < 6. With five it would still be unknown which groups end with it. If all must be read
    // first, complete totals are the one way to be ready.
    return state_.totalsComplete ||
           (!state_.allFirst && totaller_ && number + 1 < totaller_->GetRecordCount());
  };
  if (auto e = readUntil(isThere, listener)) return e;
  record.number = number;
  // Assumed until PositionRecord clears it. So a record that is still not there after reading, a
  // missing totaller and a reached limit all end as "behind the last record", without an error.
  record.endOfData = true;
  uint32_t position = 0;
  if (isThere() && EnsureTotaller() && !IsReadLimitReached(number, {}))
    if (auto e = totaller_->PositionRecord(number, position, record)) return e;
  if (record.endOfData) {
    record.record.clear();
    record.formulas.clear();
    return 0;
  }
  // The number is the place in the report, the position that in the view. If PositionRecord puts
  // number 0 at position 7, view_ loads 7 while record.number stays 0.
  if (auto e = ReadStoredRecord(position, record)) return e;
  return totaller_->MarkOthers(number, record);
}

ErrorCode DSDataSource::ReadStoredRecord(uint32_t position, DSRecordStore& record) {
  return view_.GetRecord(position, record);
}

// The groups that refused records have begun, begin with the record that passes.
ErrorCode DSDataSource::readSelected(uint32_t number, DSRecordStore& record, const RecordRequest& request) {
  // Lowest level at which a group began on the way. If record 4 begins one at level 1 and is
  // refused, 5 begins one at level 2 and is refused, and 6 passes without beginning any, then 6 is
  // given start level 1. Going backward nothing is collected, since the refused records come after
  // the one that passes.
  uint16_t startLevel = DSRecordStore::kNoLevel;
  for (bool passes = false; !passes; request.forward ? ++number : --number) {
    if (auto e = readSorted(number, record, request.listener); e || record.endOfData) return e;
    if (auto e = EvaluateRecordFormula(record, passes)) return e;
    if (record.startsGroup && request.forward) startLevel = std::min(startLevel, record.GetStartLevel());
    // The limit is included, because it is tested after the record: from 3 with limit 5, the
    // records 3, 4 and 5 are tried. Going backward, record 0 is at the limit whatever that is, so
    // a refusal there ends the loop before the unsigned number could wrap.
    const bool atLimit = request.forward ? number >= request.limit.value_or(DSRecordStore::kNoRecord)
                                         : number <= request.limit.value_or(0);
    // No record has the number kNoRecord, so `record` then stands behind the last one.
    if (!passes && (atLimit || CheckCancel(false) || stopAfterChange_))
      return readSorted(DSRecordStore::kNoRecord, record, request.listener);
  }
  if (startLevel == DSRecordStore::kNoLevel) return 0;
  record.startsGroup = true;
  record.SetStartLevel(startLevel);
  return 0;
}

// The group selection and the conditions of all group-level alerts must hold together. After the
// first refusal the others are not evaluated, and a formula that is missing or has no text refuses
// nothing. The record must already be filled.
ErrorCode DSDataSource::EvaluateRecordFormula(DSRecordStore& record, bool& passes) {
  passes = true;
  const auto select = [&](RDFormulaFieldDefinition* selection) -> ErrorCode {
    if (!passes || !selection || !selection->HasText()) return 0;
    const ErrorCode failure = selection->EvaluateCondition(readerOver(record).get(), passes);
    return withCause(error::groupSelectionFailed, failure);
  };
  if (auto e = select(GetFormattedReport().GetDefinition().GetGroupSelectionFormula())) return e;
  for (const Ref<RDReportAlert>& alert : GetParameters().GetAlerts())
    if (alert->IsGroupLevel())
      if (auto e = select(alert->GetConditionFormula())) return e;
  return 0;
}

// ---- Values

// What is known before reading lies in a record of its own, whichever record is asked.
ErrorCode DSDataSource::DescribeValue(const RDFieldDefinition& field, ValueDescription& description) {
  if (!GetAnalysis()) return QMSetError(error::notSupported);
  if (auto e = reportAnalysis().DescribeValue(field, description)) return e;
  // This sends the caller to ComputeValue, which asks the analysis itself for the true origin and
  // so is not misled by this answer.
  if (field.GetEvaluationLevel() == EvaluationLevel::BeforeReading)
    description.origin = ValueDescription::Origin::Computed;
  return 0;
}

std::optional<FieldPlace> DSDataSource::GetGroupNumberPlace(uint16_t level) const {
  return reportAnalysis().GetGroupNumberPlace(level);
}

ErrorCode DSDataSource::ComputeValue(RDFieldDefinition& field, DSRecordStore& record,
                                     Ref<DSDataValue>& value) {
  // Null means "no value" and goes with success, so it is set before any early return. Fields of a
  // kind that no branch below handles stay null too.
  value = nullptr;
  if (field.GetEvaluationLevel() == EvaluationLevel::BeforeReading) {
    ValueDescription constant;
    if (auto e = reportAnalysis().DescribeValue(field, constant)) return e;
    // A value known before reading that the analysis calls Computed is no stored constant, and
    // goes on to the branches below.
    if (constant.origin != ValueDescription::Origin::Computed) return findConstant(field, constant, value);
  }
  if (field.IsSummaryField() && takeServerSummary(field, record, value)) return 0;
  if (field.IsSummaryField() || field.IsGroupNameField())
    return noteDamage(computeForGroup(field, record, value));
  return field.IsFormulaField()
             ? evaluateFormula(static_cast<RDFormulaFieldDefinition&>(field), record, value)
             : ErrorCode();
}

// While records are read that are totals of the server, their summaries are those that it gives.
bool DSDataSource::takeServerSummary(RDFieldDefinition& field, const DSRecordStore& record,
                                     Ref<DSDataValue>& value) const {
  if (&record != current_.get()) return false;
  const auto* item = FindRefersTo(reportAnalysis().GetSummaries(), &field);
  if (!item || !item->fromServer) return false;
  const FieldPlace place = reportAnalysis().PlaceOf(*item);
  if (place.fits(record.record.size()) && place.isPresent(record.record.data()))
    value = makeRef<DSCachedDataValue>(&field, &record.record[place.offset]);
  // True even if the place is outside the record or empty: the null is then the answer. False
  // would send ComputeValue on to computeForGroup, which wants the whole group read while this
  // record is still being taken.
  return true;
}

ErrorCode DSDataSource::evaluateFormula(RDFormulaFieldDefinition& formula, DSRecordStore& record,
                                        Ref<DSDataValue>& value) {
  // The reader that the formula interface has now is preferred. If it stands on another record, it
  // is asked for a neighbour on this one; a new reader is made where there is none or it gives
  // none.
  Ref<DSRecordReader> reader(GetDocument()->GetFormulaInterface()->GetRecordReader());
  if (reader && reader->GetRecord() != &record) reader = reader->AtNeighbour(record);
  if (!reader) reader = readerOver(record);
  if (auto e = formula.Evaluate({reader.get()})) return QMSetError(error::formulaEvaluationFailed, e);
  const void* result = formula.GetResultData();
  // A null result becomes the type's default just for formulas evaluated while reading, and if the
  // report converts nulls. Others stay null.
  if (!result && formula.IsEvaluatedWhileReadingRecords() && ConvertsNullToDefault())
    result = defaultValueOf(formula.GetValueType());
  if (result) value = makeRef<DSCachedDataValue>(&formula, result);
  return 0;
}

// The report's totals hold behind its last record too. A drill-down counts its records from its group's
// first.
ErrorCode DSDataSource::computeForGroup(RDFieldDefinition& field, const DSRecordStore& record,
                                        Ref<DSDataValue>& value) {
  // Level 0 is the whole report, and a negative level means that the field belongs to no group,
  // which leaves the value null.
  const int32_t level = groupLevelOf(field);
  if (level < 0) return 0;
  const std::optional<uint32_t> inGroup = level ? RecordInGroup(record, uint16_t(level)) : record.number;
  if (!inGroup) return 0;
  const DSDataSourceBase* shownBy = record.GetDataSource();
  // If a drill-down's group begins at record 40 here, its own record 3 is 43.
  const uint32_t number = shownBy ? shownBy->MapRecordNumber(*inGroup) : *inGroup;
  const bool isPercentage =
      field.IsSummaryField() &&
      static_cast<RDSummaryFieldDefinition&>(field).GetOperands().operation == vrSTDPercentage;
  // A percentage may be one of the whole report, which is complete only with the last record.
  const uint16_t wholeLevel = isPercentage ? 0 : uint16_t(level);
  // A summary waits until its group is whole. A group's name does not depend on the later records,
  // so nothing is read for it.
  if (field.IsSummaryField())
    if (auto e = readUntil([&] { return isGroupComplete(wholeLevel, number); })) return e;
  if (!EnsureTotaller() || (level && number >= totaller_->GetRecordCount())) return 0;
  if (level > totaller_->GetInfo().GetGroupCount()) return 0;  // A name that was pasted after its group went.
  SubtotalHandle group;
  if (auto e = totaller_->GetSubtotalForRecord(uint16_t(level), level ? number : 0, group); e || !group)
    return e;
  return field.IsSummaryField() ? group->GetSummaryValue(field, value)
                                : nameGroup(field, uint16_t(level), *group, value);
}

ErrorCode DSDataSource::nameGroup(RDFieldDefinition& field, uint16_t level, const DSSubtotalHandle& group,
                                  Ref<DSDataValue>& value) const {
  if (IsStringOrMemoType(field.GetValueType())) {
    std::string name;
    if (auto e = totaller_->GetGroupName(name, group)) return e;
    value = makeRef<DSCachedDataValue>(&field, name.c_str());
    return 0;
  }
  // The month of a date is called by its first day, also if no record has that.
  const void* bytes;
  if (auto e = group.GetGroupValue(bytes)) return e;
  const int32_t condition = totaller_->GetInfo().GetGroupInfo(level).GetOptions().GetCondition();
  if (bytes)
    value = makeRef<DSCachedDataValue>(
        &field, FLValue::GroupValueForCondition(bytes, field.GetValueType(), condition, /*useEnd=*/false));
  return 0;
}

// Plain formulas may read the page number, a running total, or a formula that has a new value.
void DSDataSource::forgetPlainFormulas(DSRecordStore& record) const {
  // Formulas that keep state are not in this list: to evaluate one again would change its
  // variables a second time.
  for (uint16_t index : plainFormulas_) record.ForgetValue(index);
}

ErrorCode DSDataSource::EvaluateSectionFormulas(const RDSection& section, DSRecordReader& reader) {
  DSRecordStore* record = reader.GetRecord();
  if (!record || !GetAnalysis()) return 0;
  // Values left from an earlier section may be out of date by now.
  forgetPlainFormulas(*record);
  const DSSectionAssociationItem* shown = reportAnalysis().GetSectionFormulas(section);
  if (!shown) return 0;
  for (const DSFormulaAssociationItem* item : shown->GetItems()) {
    RDFormulaFieldDefinition* formula = item->GetField();
    if (!formula || !formula->IsUsed()) continue;
    if (auto e = formula->Evaluate({&reader})) return QMSetError(error::formulaEvaluationFailed, e);
    if (auto e = reader.StoreFieldValue(*formula, formula->GetResultData(), record)) return e;
    // A plain formula that reads this one may have been evaluated with its former value, so it has
    // to be evaluated anew when next asked for.
    forgetPlainFormulas(*record);
  }
  return 0;
}

// Records that end above the details lack the columns of totals that only the details show.
ErrorCode DSDataSource::CreateRunningTotals(std::shared_ptr<SharedValueArray>& totals) {
  const RDFormattedReport& report = GetFormattedReport();
  return createRunningTotals(reportAnalysis().CoversDetails()
                                 ? report.GetDefinition().GetFieldManager().GetFields(FieldKind::RunningTotal)
                                 : report.GetUsedFields()->GetFields(FieldKind::RunningTotal),
                             totals);
}

// ---- The saved records

SRSavedRecords* DSDataSource::GetSavedRecords(bool load) {
  // Null also if loading fails; the error itself is not passed on. Without `load`, the records may
  // not have been loaded yet.
  return !saved_ || (load && LoadSavedRecords(nullptr)) ? nullptr : saved_.get();
}

const RecordLayout& DSDataSource::layout(RecordKind kind) const {
  return GetAnalysis() ? reportAnalysis().GetRecordLayout(kind) : DSDataSourceBase::layout(kind);
}

void DSDataSource::ClearCachedRecordValues() {
  for (DSRecordStore* record : {current_.get(), beforeReading_.get()}) record->ClearValues();
}

// Gives back memory but discards nothing: the totaller and the saved records stay in place.
void DSDataSource::ReleaseCaches() {
  ClearCachedRecordValues();
  if (totaller_) {
    totaller_->ClearRecordBuffer();
    totaller_->Flush();
  }
  if (saved_) saved_->ReleaseCaches();
}

// ---- Groups

ErrorCode DSDataSource::GetGroupOfRecord(uint16_t level, uint32_t record, SubtotalHandle& group) {
  group = nullptr;
  // The totals of a group that is still growing would be too small, so reading goes on to its end
  // first. A null group with success means that there is none.
  if (auto e = readUntil([&] { return isGroupComplete(level, record); })) return e;
  if (!EnsureTotaller()) return QMSetError(error::notSupported);
  if (auto e = totaller_->GetSubtotalForRecord(level, record, group)) return e;
  if (group) group->path = MakePathAbsolute(group->path);
  return 0;
}

ErrorCode DSDataSource::GetGroupByPath(const GroupPath& path, SubtotalHandle& group) {
  group = nullptr;
  if (!EnsureTotaller()) return QMSetError(error::notSupported);
  // The totaller knows paths from its own root, callers those of the whole report. Unlike
  // GetGroupOfRecord, this does not read on, so it finds a group among those totalled so far.
  if (auto e = totaller_->FindSubtotal(MakePathRelative(path), group)) return e;
  if (group) group->path = path;
  return 0;
}

bool DSDataSource::GetGroupPathOfRecord(uint16_t level, uint32_t record, GroupPath& path,
                                        std::string* groupName) {
  path = {};
  if (!EnsureTotaller()) return false;
  if (!totaller_->GetGroupTextForRecord(level, record, path, groupName)) {
    // There is a group, but its name cannot be read. The path and the current error tell it.
    if (path.count) static_cast<void>(noteDamage(QMGetCurrentError().code()));
    // A path with a count is still the totaller's own here; it is made absolute only on success.
    return false;
  }
  path = MakePathAbsolute(path);
  return true;
}

// Being const, this cannot call EnsureTotaller, so totals that are not loaded yet count as 0. The
// same holds for GetGroupCountAtLevel.
uint32_t DSDataSource::GetTotalGroupCount() const {
  return totaller_ ? totaller_->GetSubtotalCount() : 0;
}

uint32_t DSDataSource::GetGroupCountAtLevel(uint16_t level) const {
  return totaller_ ? totaller_->GetGroupCount(level) : 0;
}

}  // namespace vr
