#include "support/memory_rows.h"

#include "support/test_database.h"

namespace vr {

MemoryRows makeRows(std::vector<DBColumnInfo> columns, std::vector<std::vector<ValueBytes>> rows) {
  auto forEachRow = [width = columns.size(), rows = std::move(rows)](const MemoryRows::Visit& visit) {
    std::vector<const void*> values(width);
    for (const std::vector<ValueBytes>& row : rows) {
      for (size_t i = 0; i < width; ++i) values[i] = row.at(i).data();
      if (auto e = visit(values)) return e;
    }
    return ErrorCode();
  };
  return {std::move(columns), std::move(forEachRow)};
}

MemoryRows rowsOf(const TestDatabase& database) {
  std::vector<DBColumnInfo> columns;
  std::vector<std::vector<ValueBytes>> rows;
  for (const TestDatabase::Column& column : database.columns) {
    rows.resize(std::max(rows.size(), column.values.size()),
                std::vector<ValueBytes>(database.columns.size()));
    for (size_t row = 0; row < column.values.size(); ++row) rows[row][columns.size()] = column.values[row];
    columns.push_back(column.info);
  }
  return makeRows(std::move(columns), std::move(rows));
}

void setColumns(TestDatabase& database, const MemoryRows& rows) {
  database.columns.clear();
  for (DBColumnInfo column : rows.columns) {
    if (FixedSizeOf(column.type)) column.length = FixedSizeOf(column.type);
    database.columns.push_back({std::move(column)});
  }
}

void setColumnsOfNewReports(const MemoryRows& rows) {
  static MemoryRows described;
  described.columns = rows.columns;
  DBDatabaseDefinition::SetFactory([](RDReportDocument&) -> std::unique_ptr<DBDatabaseDefinition> {
    auto database = std::make_unique<TestDatabase>();
    setColumns(*database, described);
    return database;
  });
}

}  // namespace vr
