#include "support/memory_source_base.h"

#include "engine/datasources/running_totals.h"
#include "report/definition/formatted_report.h"
#include "report/definition/formula_interface.h"
#include "report/document/report_document.h"
#include "report/fields/field_data_value.h"
#include "report/fields/formula_field.h"

namespace vr {
MemorySourceBase::MemorySourceBase(RDFormattedReport& report, const DSDataSourceParameters& parameters)
    : DSDataSourceBase(report, parameters),
      variables_(makeRef<FLVariableValueSet>(GetDocument()->GetFormulaInterface())),
      current_(makeRef<DSRecordStore>(this)),
      beforeReading_(makeRef<DSRecordStore>(this)),
      reader_(readerOver(*current_)) {}

MemorySourceBase::~MemorySourceBase() = default;

Ref<DSRecordReader> MemorySourceBase::readerOver(DSRecordStore& record) {
  return makeRef<DSRecordReader>(*this, &record, nullptr, nullptr, false);
}

// ---- Records

ErrorCode MemorySourceBase::ReadRecord(uint32_t number, DSRecordStore& record, const RecordRequest& request) {
  if (record.GetDataSource() != this) record.AttachDataSource(this, true);
  ErrorCode failure = IsComplete() || IsCancelled() ? ErrorCode() : ReadAllRecords(request.listener);
  if (!failure) failure = request.filter ? readSelected(number, record, request) : readSorted(number, record);
  return failure ? QMSetError(error::recordNotRead, failure) : 0;
}

// What is no record has no bytes, so all its values are null.
ErrorCode MemorySourceBase::readSorted(uint32_t number, DSRecordStore& record) {
  record.Reset();
  record.number = number;
  record.endOfData = true;
  uint32_t position = 0;
  if (totaller_ && IsComplete())
    if (auto e = totaller_->PositionRecord(number, position, record)) return e;
  if (record.endOfData) {
    record.record.clear();
    record.formulas.clear();
    return 0;
  }
  if (auto e = ReadStoredRecord(position, record)) return e;
  return totaller_->MarkOthers(number, record);
}

// The groups that refused records have begun, begin with the record that passes.
ErrorCode MemorySourceBase::readSelected(uint32_t number, DSRecordStore& record, const RecordRequest& request) {
  uint16_t startLevel = DSRecordStore::kNoLevel;
  for (bool passes = false; !passes; request.forward ? ++number : --number) {
    if (auto e = readSorted(number, record); e || record.endOfData) return e;
    if (auto e = EvaluateRecordFormula(record, passes)) return e;
    if (record.startsGroup) startLevel = std::min(startLevel, record.GetStartLevel());
    const bool atLimit = request.forward ? number >= request.limit.value_or(DSRecordStore::kNoRecord)
                                         : number <= request.limit.value_or(0);
    if (!passes && (atLimit || CheckCancel(false) || stopAfterChange_))
      return readSorted(totaller_->GetRecordCount(), record);
  }
  if (startLevel == DSRecordStore::kNoLevel) return 0;
  record.startsGroup = true;
  record.SetStartLevel(startLevel);
  return 0;
}

ErrorCode MemorySourceBase::EvaluateRecordFormula(DSRecordStore& record, bool& passes) {
  RDFormulaFieldDefinition* selection = GetFormattedReport().GetDefinition().GetGroupSelectionFormula();
  passes = !selection || !selection->HasText();
  const ErrorCode failure =
      passes ? ErrorCode() : selection->EvaluateCondition(readerOver(record).get(), passes);
  return failure ? QMSetError(error::groupSelectionFailed, failure) : 0;
}

ErrorCode MemorySourceBase::ComputeValue(RDFieldDefinition& field, DSRecordStore& record,
                                     Ref<DSDataValue>& value) {
  value = nullptr;
  if (field.IsSummaryField() || field.IsGroupNameField()) return computeForGroup(field, record, value);
  if (!field.IsFormulaField()) return 0;

  Ref<DSRecordReader> reader(GetDocument()->GetFormulaInterface()->GetRecordReader());
  if (!reader || reader->GetRecord() != &record) reader = readerOver(record);
  auto& formula = static_cast<RDFormulaFieldDefinition&>(field);
  if (auto e = formula.Evaluate({reader.get()})) return QMSetError(error::formulaEvaluationFailed, e);
  if (const void* result = formula.GetResultData()) value = makeRef<DSCachedDataValue>(&field, result);
  return 0;
}

// The report's totals hold behind its last record too.
ErrorCode MemorySourceBase::computeForGroup(RDFieldDefinition& field, const DSRecordStore& record,
                                        Ref<DSDataValue>& value) {
  const int32_t level = groupLevelOf(field);
  if (level < 0 || !totaller_ || !IsComplete() || (level && record.number >= totaller_->GetRecordCount()))
    return 0;
  SubtotalHandle group;
  if (auto e = totaller_->GetSubtotalForRecord(uint16_t(level), level ? record.number : 0, group);
      e || !group)
    return e;
  if (field.IsSummaryField()) return group->GetSummaryValue(field, value);

  std::string name;
  const void* bytes = nullptr;
  if (auto e = group->GetGroupValue(bytes)) return e;
  if (IsStringOrMemoType(field.GetValueType())) {
    if (auto e = totaller_->GetGroupName(name, *group)) return e;
    bytes = name.c_str();
  }
  if (bytes) value = makeRef<DSCachedDataValue>(&field, bytes);
  return 0;
}

ErrorCode MemorySourceBase::CreateRunningTotals(std::shared_ptr<SharedValueArray>& totals) {
  return createRunningTotals(GetFormattedReport(), totals);
}

// ---- Groups

ErrorCode MemorySourceBase::GetGroupOfRecord(uint16_t level, uint32_t record, SubtotalHandle& group) {
  group = nullptr;
  if (!totaller_) return QMSetError(error::notSupported);
  if (auto e = totaller_->GetSubtotalForRecord(level, record, group)) return e;
  if (group) group->path = MakePathAbsolute(group->path);
  return 0;
}

ErrorCode MemorySourceBase::GetGroupByPath(const GroupPath& path, SubtotalHandle& group) {
  group = nullptr;
  if (!totaller_) return QMSetError(error::notSupported);
  if (auto e = totaller_->FindSubtotal(MakePathRelative(path), group)) return e;
  if (group) group->path = path;
  return 0;
}

bool MemorySourceBase::GetGroupPathOfRecord(uint16_t level, uint32_t record, GroupPath& path,
                                        std::string* groupName) {
  path = {};
  if (!totaller_ || !totaller_->GetGroupTextForRecord(level, record, path, groupName)) return false;
  path = MakePathAbsolute(path);
  return true;
}

uint32_t MemorySourceBase::GetTotalGroupCount() const {
  return totaller_ ? totaller_->GetSubtotalCount() : 0;
}

uint32_t MemorySourceBase::GetGroupCountAtLevel(uint16_t level) const {
  return totaller_ ? totaller_->GetGroupCount(level) : 0;
}

}  // namespace vr
