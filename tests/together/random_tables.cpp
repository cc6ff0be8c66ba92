/*
 * Changes the tables beneath sample reports while keeping their values, so that reports made
 * before and after can be compared. One function rebuilds the sales in SQLite from a list of
 * columns, with other types, another order and some extra columns, as a table or as a view of one.
 * It asks the database which of the two is there, so calls may follow each other. The other has
 * SQLite turn each row of a table into one text, writes those texts as an xBase file beside the
 * database, and then patches the names in its header.
 */
#include "random_tables.h"

#include <algorithm>
#include <sstream>
#include <vector>

#include "random_parts.h"
#include "support/folder.h"
#include "support/xbase_tables.h"

namespace vr {
namespace random_tables {

// Each type has room for all values.
struct Column {
  const char* name;
  // The first is the usual one; the others are taken now and then.
  std::vector<const char*> types;
};
const std::vector<Column> kColumns = {{"id", {"int"}},
                                      {"cause", {"int"}},
                                      {"country", {"varchar(20)", "varchar(60)"}},
                                      {"name", {"varchar(20)", "varchar(90)", "char(30)"}},
                                      {"price", {"numeric(8, 2)", "numeric(12, 4)", "double precision"}},
                                      {"pieces", {"int"}},
                                      {"day", {"date", "timestamp"}},
                                      {"sent", {"timestamp"}},
                                      {"paid", {"boolean"}},
                                      {"note", {"varchar(200)", "varchar(254)"}},
                                      {"html", {"varchar(200)"}},
                                      {"rtf", {"varchar(200)"}},
                                      {"stock", {"int", "numeric(8, 2)", "bigint"}},
                                      {"due", {"date", "timestamp"}}};

}  // namespace random_tables

std::string rebuildTables(const SampleDatabase& shop, Chance& chance) {
  std::vector<random_tables::Column> columns = random_tables::kColumns;
  // The offset runs from 1 to the last index, so a rotation does change the order: with 14
  // columns, 1 to 13.
  if (chance.oneIn(2)) std::ranges::rotate(columns, columns.begin() + 1 + chance.below(columns.size() - 1));
  std::string definitions, names;
  for (const auto& [name, types] : columns) {
    // Such a column is missing from the names below, so the copied rows have null in it.
    if (chance.oneIn(5)) definitions += std::string("more_") + name + " varchar(9), ";
    definitions +=
        std::string(name) + " " + (chance.oneIn(3) ? types[chance.below(types.size())] : types[0]) + ", ";
    names += std::string(name) + ", ";
  }
  for (std::string* list : {&definitions, &names}) list->resize(list->size() - 2);
  const bool isView = chance.oneIn(3);
  const std::string table = isView ? "stored" : "sales";
  const bool wasView =
      shop.query("SELECT 1 FROM sqlite_master WHERE name = 'sales' AND type = 'view'").size();
  // The rows wait in a table of their own, because the name "sales" must be free before a table or
  // a view can take it. The insertion names its columns, so their new order does not matter.
  shop.execute("CREATE TABLE kept AS SELECT " + names + " FROM sales; DROP " +
               (wasView ? "VIEW sales; DROP TABLE stored" : "TABLE sales") + "; CREATE TABLE " + table + "(" +
               definitions + "); INSERT INTO " + table + "(" + names + ") SELECT " + names +
               " FROM kept; DROP TABLE kept" + (isView ? "; CREATE VIEW sales AS SELECT * FROM stored" : ""));
  return (isView ? "view of " : "table of ") + definitions;
}

void putInFile(const SampleDatabase& shop, const std::string& table, const std::string& columns,
               const std::string& codePage) {
  std::string values;
  std::istringstream list(columns);
  // The blank after a semicolon is skipped, or it would become an empty name.
  for (std::string column; std::getline(list >> std::ws, column, ';');) {
    const std::string name = column.substr(0, column.find(' '));
    // One blank separates name and type: in "BORN I" the letter is at 4 + 1.
    const char letter = column[name.size() + 1];
    values += values.empty() ? "" : " || '|' || ";
    // In SQL a null would make the whole joined row null, hence the word in its place.
    values += letter == 'G'   ? "hex(" + name + ")"
              : letter == 'L' ? "CASE " + name + " WHEN 1 THEN 'true' WHEN 0 THEN 'false' ELSE 'NULL' END"
                              : "ifnull(" + name + ", 'NULL')";
  }
  XBaseTable file{columns, {}, "vfp", codePage};
  for (const TextRow& row : shop.query("SELECT " + values + " FROM " + table)) file.rows.push_back(row[0]);
  if (!file.rows.empty()) {
    // The deleted row repeats the first one, so a reader that overlooks the mark shows a record
    // twice.
    file.rows.push_back(file.rows[0]);
    file.deletedRows = {int(file.rows.size()) - 1};
  }
  const std::string path = fileBeside(shop, table);
  writeXBaseTable(path, file);
  // The file's names get lower-case letters, as in the database.
  constexpr size_t kDescriptor = 32, kName = 11;
  std::string bytes = readFile(path);
  // Descriptors of 32 bytes follow a header of 32 and end at a carriage return. Each begins with
  // its name.
  for (size_t at = kDescriptor; bytes[at] != '\r'; at += kDescriptor)
    std::transform(&bytes[at], &bytes[at + kName], &bytes[at], [](char c) { return char(std::tolower(c)); });
  writeFile(path, bytes);
}

}  // namespace vr
