// Reading records: not built until there are data sources. This reader stands at no record.
#include "engine/datasources/record_reader.h"

#include "report/neighbours.h"

namespace vr {

DSRecordReader::DSRecordReader(RDReportDefinition& report) : report_(report) {}
DSRecordReader::~DSRecordReader() = default;
void DSRecordReader::GetPositionInfo(RecordPosition&) const {}
ErrorCode DSRecordReader::EvaluateVariables(Ref<FLVariableValueSet>&, FLValueSetKind) {
  return QMSetError(error::notImplemented);
}
ErrorCode DSRecordReader::GetValue(RDFieldDefinition&, RecordSlot, Ref<DSDataValue>& value) {
  value = nullptr;
  return QMSetError(error::notImplemented);
}
ErrorCode DSRecordReader::GetValues(RDFieldDefinition& field, RecordSlot slot,
                                    std::vector<Ref<DSDataValue>>& values, std::vector<uint8_t>& rangeFlags) {
  values.clear();
  rangeFlags.clear();
  Ref<DSDataValue> value;
  if (auto e = GetValue(field, slot, value)) return e;
  if (value) values.push_back(std::move(value));
  return 0;
}
bool DSRecordReader::IsFirstRecord() const {
  return true;
}
bool DSRecordReader::IsLastRecord() const {
  return true;
}

FLVariableValueSet* DSRecordReader::GetVariableValues() {
  return nullptr;
}
FLVariableValueSet* DSRecordReader::GetMainReportVariableValues() {
  return nullptr;
}
void* DSRecordReader::GetUserFunctionState() {
  return nullptr;
}
void DSRecordReader::BindDatabaseToSource() {}

ErrorCode refreshDataSourceParameters(RDReportDocument&) {
  return 0;
}

}  // namespace vr
