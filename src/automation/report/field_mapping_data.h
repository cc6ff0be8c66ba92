// One field of a report, and the field of a new database that it becomes.
#pragma once
#include "served/IFieldMappingData.h"

namespace vr {

class CMFieldMappingData : public Faces<CMFieldMappingData, ServedWrapper, IFieldMappingData> {
 public:
  CMFieldMappingData(RDReportDocument& report, VRFieldValueType type, std::string table, std::string field,
                     int16_t mapped)
      : Faces(report), type_(type), table_(std::move(table)), field_(std::move(field)), mapped_(mapped) {}

  VRFieldValueType ValueType() const { return type_; }
  const std::string& TableName() const { return table_; }
  const std::string& FieldName() const { return field_; }
  // The place of the new field in its table, from 0; -1: there is none.
  int16_t MappingToFieldIndex() const { return mapped_; }
  void SetMappingToFieldIndex(int16_t field) { mapped_ = field; }
  // Clients can change the mapping only; the setters below do nothing.
  HRESULT SetValueType(Anytime, VRFieldValueType) { return E_NOTIMPL; }
  HRESULT SetTableName(Anytime, const std::string&) { return E_NOTIMPL; }
  HRESULT SetFieldName(Anytime, const std::string&) { return E_NOTIMPL; }

 private:
  VRFieldValueType type_;
  std::string table_, field_;
  int16_t mapped_;
};

}  // namespace vr
