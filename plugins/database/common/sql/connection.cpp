/*
 * Reads the database's catalog into structs and builds the pieces of SQL that name a source of
 * rows. The read functions hand `catalogRows` a query and the number of cells they expect. It runs
 * the query through `ask` and returns plain texts, which they assign to members by position. So
 * the order of a query's columns must match the order of the members.
 */
#include "plugins/database/common/sql/connection.h"

#include "database/drivers/sql_text_api.h"
#include "platform/base/text.h"
#include "plugins/database/common/cells/failure.h"

namespace vr::sql {

Connection::CatalogRows Connection::catalogRows(const std::string& query, size_t columns,
                                                const std::vector<std::string>& parameters) {
  std::vector<Cell> values;
  for (const std::string& parameter : parameters) values.push_back(Cell::text(parameter));
  const auto answer = ask(query, values);

  CatalogRows rows;
  CellTextRoom room;
  while (const Cell* cells = answer->next()) {
    auto& row = rows.emplace_back();
    row.reserve(columns);
    // A row's cells hold only until the next call of `next`, so their texts are copied. Each row
    // must have at least `columns` cells.
    for (const Cell& cell : std::span(cells, columns)) row.emplace_back(textOf(cell, room));
  }
  return rows;
}

std::vector<Table> Connection::readTables(const std::string& query,
                                          const std::vector<std::string>& parameters) {
  std::vector<Table> tables;
  // The members of Table from `schema` to `tellsPlaces`.
  CatalogRows rows = catalogRows(query, 7, parameters);
  tables.reserve(rows.size());
  // The members from `function` on keep their defaults, so `isProcedure` and `isQuery` are false
  // for these tables.
  for (auto& row : rows)
    tables.push_back({std::move(row[0]), std::move(row[1]), std::move(row[2]), row[3] == "1", row[4] == "1",
                      row[5] == "1", row[6] == "1"});
  return tables;
}

std::vector<IndexColumn> Connection::readIndexColumns(const std::string& query,
                                                      const std::vector<std::string>& parameters) {
  std::vector<IndexColumn> columns;
  // The rows stay in the query's order, which must keep an index's columns together and in key
  // order: the catalog groups neighbours by name.
  for (const auto& row : catalogRows(query, 4, parameters))
    columns.push_back({row[0], row[1], row[2] == "1", row[3] == "1"});
  return columns;
}

std::vector<ForeignKeyColumn> Connection::readForeignKeyColumns(const std::string& query,
                                                                const std::vector<std::string>& parameters) {
  std::vector<ForeignKeyColumn> columns;
  for (const auto& row : catalogRows(query, 5, parameters))
    columns.push_back({row[0], row[1], row[2], row[3], row[4]});
  return columns;
}

std::string quoteName(std::string_view name) {
  if (!isValidText(name) || name.find('\0') != name.npos)
    throw Failure(DriverCode::Failed, textId::sqlBadText);
  std::string quoted = "\"";
  // A quote within the name is doubled, so that it does not end the name: a"b becomes "a""b".
  for (const char c : name) {
    if (c == '"') quoted += c;
    quoted += c;
  }
  quoted += '"';
  return quoted;
}

std::string quoteTable(const Table& table) {
  return quoteName(table.schema) + '.' + quoteName(table.name);
}

// The inner SELECT keeps the name of a single column, which an alias of the call would replace.
std::string sourceOf(const Table& table, std::span<const std::string> arguments) {
  if (table.isQuery()) return '(' + table.query + "\n)";  // It may end in a comment.
  if (!table.isProcedure()) return quoteTable(table);
  // `name` may carry the parameter types, so the call uses `function`.
  std::string call = quoteName(table.schema) + '.' + quoteName(table.function) + '(';
  // The casts give each argument its declared type, which tells namesakes apart. With parameters
  // int4 and text and the one argument 7, this gives CAST(7 AS int4), CAST(NULL AS text).
  for (size_t i = 0; i < table.parameters.size(); ++i)
    call += (i ? ", CAST(" : "CAST(") + (i < arguments.size() ? arguments[i] : "NULL") + " AS " +
            table.parameters[i].type + ')';
  return "(SELECT * FROM " + call + "))";
}

std::string withoutEndMark(std::string_view query) {
  constexpr std::string_view kBlanksAndMark = " \t\r\n;";
  const std::vector<SQLTextRole> roles = SQLRolesOf(query);
  size_t end = query.size();
  // Goes backwards over blanks, marks and comments to the last real character. The foremost
  // semicolon passed becomes the end, so "SELECT 1; ; -- x" gives "SELECT 1". Without a semicolon,
  // a closing comment stays.
  for (size_t i = end; i-- > 0;) {
    if (roles[i] == SQLTextRole::Comment) continue;
    if (kBlanksAndMark.find(query[i]) == kBlanksAndMark.npos) break;
    if (query[i] == ';') end = i;
  }
  query = query.substr(0, end);
  // If nothing but blanks is left, `npos` + 1 wraps to 0 and the result is empty.
  return std::string(query.substr(0, query.find_last_not_of(kBlanksAndMark) + 1));
}

}  // namespace vr::sql
