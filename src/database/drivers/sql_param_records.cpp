// Parameters on their way from and to a driver's records, in the three layouts of sql_blocks_api.h.
#include <algorithm>

#include "database/drivers/description_api.h"
#include "database/drivers/sql_params.h"

namespace vr {
namespace {

// A null address gives an empty string, whatever length stands beside it.
std::string bytesAt(const void* from, size_t length) {
  return from ? std::string(static_cast<const char*>(from), length) : std::string();
}

// The address points into the string itself, so the string must outlive the record and stay
// unchanged.
const void* addressOrNull(const std::string& bytes) {
  return bytes.empty() ? nullptr : bytes.data();
}

// What all three layouts tell.
template <class Record>
DBParamDesc describedBy(const Record& record) {
  DBParamDesc param;
  param.sqlType = record.type;
  param.name = valueText(record.name);
  param.columnSize = record.columnSize;
  param.decimalDigits = record.decimalDigits;
  // The kind is looked up by sqlType, so sqlType must be set first. SQLParamRecordA brings its own
  // kind, which replaces this one.
  param.SetValueKind();
  return param;
}

template <class Record>
Record recordOf(const DBParamDesc& param) {
  Record record;
  record.type = param.sqlType;
  record.name = param.name.c_str();
  record.columnSize = param.columnSize;
  record.decimalDigits = param.decimalDigits;
  return record;
}

// The record of a parameter, in one of the two layouts that have room for one value.
template <class Record>
Record recordWithValueOf(const DBParamDesc& param) {
  auto record = recordOf<Record>(param);
  // One place cannot hold a list: with two or more values, or with null, the record keeps the
  // value members it was created with.
  if (param.values.size() == 1 && !param.IsNull()) {
    record.value = addressOrNull(param.values.front().value);
    record.valueLength = uint32_t(param.values.front().value.size());
  }
  return record;
}

template <class List>
DBParamList copyOfRecords(const List& list) {
  DBParamList params;
  for (size_t i = 0; list.records && i < list.count; ++i) {
    auto param = DBParamDesc::From(list.records[i]);
    // The first record that From refuses ends the list. Of four records with an error in the
    // third, two parameters are returned.
    if (!param) break;
    params.push_back(std::move(*param));
  }
  return params;
}

template <class List, class Record>
void pointAt(List& list, const std::vector<Record>& records) {
  list.records = records.data();
  list.count = driverCount(records.size());
}

}  // namespace

std::optional<DBParamDesc> DBParamDesc::From(const SQLParamRecord& record) {
  if (record.error) return {};
  DBParamDesc param = describedBy(record);
  const std::string value = bytesAt(record.value, record.valueLength);
  // Here only the bytes of the value tell a null. Without Force, SetNull does nothing while
  // nullAllowed is false.
  if (IsNullValueText(value))
    param.SetNull(Null::Force);
  else if (!value.empty())
    param.SetValues(value);
  return param;
}

std::optional<DBParamDesc> DBParamDesc::From(const SQLParamRecordA& record) {
  // The size is tested first, because a record smaller than this layout may lack the later
  // members.
  if (record.size < sizeof record || record.error) return {};
  DBParamDesc param = describedBy(record);
  param.valueKind = FieldType(record.valueKind);
  param.nullAllowed = record.nullAllowed;
  param.isNull = record.isNull;
  // nullAllowed has to be set before this, because SetValues takes the null text for null only
  // where null is allowed.
  if (record.value && !param.IsNull()) param.SetValues(bytesAt(record.value, record.valueLength));
  return param;
}

std::optional<DBParamDesc> DBParamDesc::From(const SQLParamRecordB& record) {
  if (record.size < sizeof record || record.error) return {};
  DBParamDesc param = describedBy(record);
  param.nullAllowed = record.nullAllowed;
  std::ranges::copy(record.flags, param.flags.begin());
  for (size_t i = 0; record.values && i < record.valueCount; ++i) {
    const SQLParamValue& value = record.values[i];
    param.values.push_back({.value = bytesAt(value.value, value.length),
                            .end = bytesAt(value.end, value.endLength),
                            .isRange = value.end != nullptr});
  }
  // Without Force, an empty list means null only for a parameter that allows it, so nullAllowed is
  // copied beforehand.
  if (param.values.empty()) param.SetNull();
  return param;
}

DBParamList DBParamList::CopyFrom(const SQLParamList& list) {
  return copyOfRecords(list);
}

DBParamList DBParamList::CopyFrom(const SQLParamListA& list) {
  return copyOfRecords(list);
}

DBParamList DBParamList::CopyFrom(const SQLParamListB& list) {
  return copyOfRecords(list);
}

DriverParamList::DriverParamList(const DBParamList& params) {
  for (const DBParamDesc& param : params) {
    auto& plain = records_.emplace_back(recordWithValueOf<SQLParamRecord>(param));
    if (param.IsNull()) {
      // The length is the whole array's, the same bytes that IsNullValueText compares, so a null
      // survives the way out and back.
      plain.value = kSQLNullValueText;
      plain.valueLength = sizeof kSQLNullValueText;
    }

    auto& formA = recordsA_.emplace_back(recordWithValueOf<SQLParamRecordA>(param));
    formA.valueKind = uint16_t(param.valueKind);
    formA.nullAllowed = param.nullAllowed;
    formA.isNull = param.isNull;

    // When the outer list grows, the values of the inner ones stay where they are, so records can point to
    // them.
    auto& values = valuesB_.emplace_back();
    for (const PhysDbParamValue& value : param.values) {
      if (param.IsNull()) break;
      values.push_back({driverCount(value.value.size()), addressOrNull(value.value),
                        driverCount(value.end.size()), addressOrNull(value.end)});
    }
    auto& formB = recordsB_.emplace_back(recordOf<SQLParamRecordB>(param));
    std::ranges::copy(param.flags, formB.flags);
    formB.nullAllowed = param.nullAllowed;
    formB.values = values.data();
    formB.valueCount = driverCount(values.size());
  }
  // The lists are pointed at their records only now, because a growing vector may move them. The
  // records still refer to strings inside `params`, so the caller must keep that list alive and
  // unchanged while this object is in use.
  pointAt(*as<SQLParamList>(), records_);
  pointAt(*as<SQLParamListA>(), recordsA_);
  pointAt(*as<SQLParamListB>(), recordsB_);
}

}  // namespace vr
