// Rows that stand in for the result of a database query.
#pragma once
#include <functional>
#include <span>

#include "database/access/table_info.h"
#include "framework/base/error.h"

namespace vr {

class TestDatabase;

struct MemoryRows {
  // One value for each column, laid out as values/field_type.h says, or null. Good during the call.
  using Visit = std::function<ErrorCode(std::span<const void* const>)>;

  std::vector<DBColumnInfo> columns;  // a string's length counts its characters, and one for its end
  std::function<ErrorCode(const Visit&)> forEachRow;  // the first failure ends it
};

MemoryRows makeRows(std::vector<DBColumnInfo> columns, std::vector<std::vector<ValueBytes>> rows);
MemoryRows rowsOf(const TestDatabase&);

// So that a report can name the columns: their tables take the place of those of one that uses none yet.
void setColumns(const TestDatabase&, const MemoryRows&);
// Gives the database's tables, which have these columns, these rows.
void setRows(const TestDatabase&, const MemoryRows&);

}  // namespace vr
