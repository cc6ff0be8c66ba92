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
  std::vector<DBTableInfo> tables;
  QMThrowError(database.definition().GetTables(tables));
  std::vector<DBColumnInfo> columns;
  for (const DBTableInfo& table : tables) std::ranges::copy(table.columns, std::back_inserter(columns));

  std::vector<std::vector<ValueBytes>> rows;
  for (size_t i = 0; i < columns.size(); ++i) {
    const std::vector<ValueBytes>& values =
        database.column(columns[i].tableAlias + "." + columns[i].name).rows;
    rows.resize(std::max(rows.size(), values.size()), std::vector<ValueBytes>(columns.size()));
    for (size_t row = 0; row < values.size(); ++row) rows[row][i] = values[row];
  }
  return makeRows(std::move(columns), std::move(rows));
}

void setColumns(const TestDatabase& database, const MemoryRows& rows) {
  std::deque<TestServer::Table> tables;
  for (const DBColumnInfo& column : rows.columns) {
    auto table = std::ranges::find(tables, column.tableAlias, &TestServer::Table::name);
    if (table == tables.end()) table = tables.insert(table, {column.tableAlias});
    const uint16_t length = FixedSizeOf(column.type) ? FixedSizeOf(column.type) : column.length;
    table->columns.push_back({{column.name, column.type, length, column.description}});
  }
  database.setTables(std::move(tables));
}

void setRows(const TestDatabase& database, const MemoryRows& rows) {
  std::vector<TestServer::Column*> columns;
  for (const DBColumnInfo& column : rows.columns) {
    columns.push_back(&database.column(column.tableAlias + "." + column.name));
    columns.back()->rows.clear();
  }
  QMThrowError(rows.forEachRow([&](std::span<const void* const> row) {
    for (size_t i = 0; i < columns.size(); ++i)
      columns[i]->rows.push_back(ValueBytes::Copy(columns[i]->type, row[i]));
    return ErrorCode();
  }));
}

}  // namespace vr
