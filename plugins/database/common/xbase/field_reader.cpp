#include "plugins/database/common/xbase/field_reader.h"

#include "framework/base/date.h"

namespace vr::xbase {

// Whether the column may hold texts that are too long for a field of that length: it may have been widened
// since the report was saved, or has become a memo. A field with a byte for each letter, as older releases
// made it, does not count: it goes on cutting the few texts with accents that are too long.
static bool hasOutgrown(const Column& column, uint16_t length) {
  if (column.type != FieldType::String) return column.type == FieldType::PersistentMemo;
  return length != column.width + 1 && length < kMostBytesPerCodePageByte * column.width + 1;
}

FieldReader::FieldReader(Table& table, const std::string& name, FieldType type, uint16_t length)
    : table_(&table),
      column_(table.findColumn(name)),
      writer_(cells::fieldWriter(type, length)),
      type_(type),
      length_(length) {
  if (!column_) throw Failure(DriverCode::Failed, textId::sqlNoSuchColumn, {table.path(), name});
  isOutgrown_ = type == FieldType::String && hasOutgrown(*column_, length);
  if (isOutgrown_) writer_ = cells::wholeFieldWriter(type, length);
  const bool holdsReference = (IsMemoType(type) || IsBinaryType(type)) && length >= sizeof(MemoReference);
  if (!writer_ && !holdsReference) throw Failure(DriverCode::Failed, textId::sqlBadField, {name});
}

double orderedValue(FieldType type, const char* slot) {
  switch (type) {
    case FieldType::Int8s: return valueAs<int8_t>(slot);
    case FieldType::Int8u: return valueAs<uint8_t>(slot);
    case FieldType::Int16s: return valueAs<int16_t>(slot);
    case FieldType::Int16u: return valueAs<uint16_t>(slot);
    case FieldType::Int32u: return valueAs<uint32_t>(slot);
    case FieldType::Boolean: return valueAs<uint16_t>(slot) != 0;
    case FieldType::Number:
    case FieldType::Currency: return valueAs<double>(slot);
    case FieldType::DateTime: {
      const auto [day, seconds] = valueAs<DateTime>(slot);
      return double(day) * kSecondsPerDay + std::max(seconds, 0);
    }
    default: return valueAs<int32_t>(slot);  // Also dates and times.
  }
}

}  // namespace vr::xbase
