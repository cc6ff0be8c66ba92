// Rows that stand in for the result of a database query.
#pragma once
#include <functional>
#include <span>

#include "report/needs/database.h"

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

// So that a report can name the columns: in place of those of one that uses none yet (TestReport::database),
// or for all reports that are made or opened from now on.
void setColumns(TestDatabase&, const MemoryRows&);
void setColumnsOfNewReports(const MemoryRows&);

}  // namespace vr
