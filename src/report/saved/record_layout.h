// Where the values lie in a record.
//
//   presence bits   bit b is in byte b / 8, the lowest first; clear: the value is null
//   values          each at its offset, as values/field_type.h says; a text up to its 0
//   sequence        4 bytes at the end: the record's number in the order of reading
#pragma once
#include "report/saved/kinds.h"
#include "values/field_type.h"

namespace vr {

struct FieldPlace {
  uint16_t offset = 0, presenceBit = 0, length = 0;  // a text's length counts bytes, with the 0
  FieldType type = FieldType::Unknown;
  bool inFormulaRecord = false;

  bool fits(size_t recordLength) const {
    const size_t needed = FixedSizeOf(type) > length ? FixedSizeOf(type) : length;
    return offset < recordLength && offset + needed <= recordLength && presenceBit / 8u < recordLength;
  }
  bool isPresent(const std::byte* record) const {
    return uint8_t(record[presenceBit / 8]) >> presenceBit % 8 & 1;
  }
  void setPresent(std::byte* record, bool present) const {
    const std::byte bit{uint8_t(1 << presenceBit % 8)};
    record[presenceBit / 8] = present ? record[presenceBit / 8] | bit : record[presenceBit / 8] & ~bit;
  }
  bool operator==(const FieldPlace&) const = default;
};

// The layout of database records, or of formula records. Pages cut its strings to their longest value.
struct RecordLayout {
  std::vector<FieldPlace> fields;
};

// The value that stands for null in a report that converts null values. Answers null for memos and blobs.
const void* defaultValueOf(FieldType);

inline uint32_t sequenceNumberOf(std::span<const std::byte> record) {
  return record.size() < sizeof(uint32_t) ? 0 : valueAs<uint32_t>(record.last(sizeof(uint32_t)).data());
}

// Where a record object finds the value of a field.
struct ValueDescription {
  enum class Origin : uint8_t {
    Record,    // at `place`
    Memo,      // in the record's list of memos, at `memoIndex`
    Computed,  // by the data source, or stored by a reader: summaries, group names, what printing evaluates
  };
  static constexpr uint16_t kNoLevel = 0xFFFF;

  Origin origin = Origin::Record;
  uint16_t index = 0;  // no two fields of one record object have the same; keep them small
  FieldPlace place;
  uint16_t memoIndex = 0;
  uint16_t level = kNoLevel;  // a computed value that holds for all records of a group of this level
};

}  // namespace vr
