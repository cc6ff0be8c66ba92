/*
 * Turns the ranges of a field into the records that a database driver takes. FromObjectList names
 * the column by its handle and leaves the values as they are; FromFieldList names it by table and
 * field and marks its values with DBMakePushdownValue. Both answer nothing when the ranges cannot
 * be handed over, and the caller must then do without them.
 */
#include "report/selection/push_down.h"

#include "report/fields/database_field.h"

namespace vr {
namespace {

// Drivers count them in 16 bits.
bool canBeHandedOver(const std::vector<RangeElement>& entries) {
  return !entries.empty() && entries.size() <= UINT16_MAX;
}

}  // namespace

ValueBytes DBMakePushdownValue(const ValueBytes& value, PatternKind pattern) {
  // A missing bound must stay missing, not become a bare keyword.
  if (value.IsNull()) return {};
  std::string bytes(patternKeyword(pattern));
  bytes.append(static_cast<const char*>(value.data()), value.size());
  return {bytes.data(), bytes.size()};
}

std::optional<ColumnRanges> SelectionRangeSet::FromObjectList() const {
  auto* column = dynamic_cast<RDDatabaseFieldDefinition*>(field);
  if (!column) return {};
  ColumnRanges record{column->GetFieldHandle(), GetElements(), IsPositive(), GetPatternKind(),
                      kind == RangeKind::IsNull || kind == RangeKind::IsNotNull};
  if (!canBeHandedOver(record.entries)) return {};
  return record;
}

std::optional<NamedFieldRanges> SelectionRangeSet::FromFieldList() const {
  auto* column = dynamic_cast<RDDatabaseFieldDefinition*>(field);
  // An SQL expression passes too, though it is no column; its own name, set below, then serves.
  if (!column && !(field && field->IsSQLExpressionField())) return {};
  NamedFieldRanges record{{},           field->GetName(), field->GetValueType(), uint16_t(field->GetLength()),
                          IsPositive(), GetElements(),    GetPatternKind()};
  if (!canBeHandedOver(record.entries)) return {};
  if (column) {
    DBColumnInfo info;
    if (column->GetColumn(info)) return {};
    const bool renamed = !info.serverName.empty();
    record.table = renamed ? info.serverTable : column->GetTableAlias();
    record.field = renamed ? info.serverName : column->GetShortName();
  }
  // The bounds are rewritten in the record's own copy, so the range set keeps its plain values.
  for (RangeElement& entry : record.entries)
    for (ValueBytes* value : {&entry.lower, &entry.upper})
      *value = DBMakePushdownValue(*value, GetPatternKind());
  return record;
}

}  // namespace vr
