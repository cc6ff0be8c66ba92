// The values that tell which group of a level a record belongs to.
#pragma once
#include "engine/totals/record_field.h"
#include "engine/totals/totaller_info.h"

namespace vr {

struct GroupKey {
  std::string_view first, second;  // as bytesOfValue gives them
};

// A copy that outlives its record.
class OwnedGroupKey {
 public:
  explicit OwnedGroupKey(const GroupKey& key) : first_(key.first), second_(key.second) {}
  GroupKey Get() const { return {bytesOf(first_), bytesOf(second_)}; }

 private:
  // The bytes of a key. Only null has none: a text has at least its 0.
  static std::string_view bytesOf(const std::string& value) {
    return value.empty() ? std::string_view() : value;
  }
  std::string first_, second_;
};

// Below 0 if a group with the first key comes before one with the second.
int compareGroups(const DSGroupSubtotalInfo& level, const GroupKey&, const GroupKey&);
// Where groups arrive in order, a record with the key belongs to the last group, or begins another. A boolean
// is compared with that of the record before it.
bool continuesGroup(const DSGroupSubtotalInfo& level, const GroupKey& last, const void* lastBoolean,
                    const GroupKey& key);

class GroupKeyFields {
 public:
  struct Values {  // The key's bytes are good as long as these, and the record as it is.
    RecordValue first, second;
    GroupKey key;
  };

  GroupKeyFields() = default;
  GroupKeyFields(const DSGroupSubtotalInfo& group, DSDataSourceBase* source)
      : first_(group.GetGroupField(), source), second_(group.GetSecondField(), source) {}
  bool IsBoolean() const { return first_.GetType() == FieldType::Boolean; }

  ErrorCode Read(DSRecordStore& record, Values& values) const {
    if (auto e = first_.Read(record, values.first)) return e;
    const FieldType type = first_.GetType();
    values.key = {bytesOfValue(type, values.first.bytes), {}};
    if (second_.GetType() == FieldType::Unknown ||
        DSDataValue::ToDouble(type, values.first.bytes) != DSGroupSubtotalInfo::kOwnGroupKey)
      return 0;
    if (auto e = second_.Read(record, values.second)) return e;
    values.key.second = bytesOfValue(second_.GetType(), values.second.bytes);
    return 0;
  }

 private:
  RecordField first_, second_;
};

}  // namespace vr
