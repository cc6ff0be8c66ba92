// Rows for the tables of a TestDatabase.
#pragma once
#include <functional>
#include <span>

#include "database/access/table_info.h"
#include "framework/base/error.h"
#include "values/value_bytes.h"

namespace vr {

struct MemoryRows {
  // One value for each column, laid out as values/field_type.h says, or null. Good during the call.
  using Visit = std::function<ErrorCode(std::span<const void* const>)>;

  std::vector<DBColumnInfo> columns;  // a string's length counts its characters, and one for its end
  std::function<ErrorCode(const Visit&)> forEachRow;  // the first failure ends it
};

MemoryRows makeRows(std::vector<DBColumnInfo> columns, std::vector<std::vector<ValueBytes>> rows);
}  // namespace vr
