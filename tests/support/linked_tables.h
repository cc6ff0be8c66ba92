// Tables of our real drivers in an opened database, and their records as texts. What fails here throws the
// error's chain, unless the call answers a code.
//
//   LinkedTables shop;
//   shop.addServerTable("orders", sqliteLogOn(path));
//   shop.addFile("customers", folder / "customers.dbf");
//   shop.link({"orders.customer", "customers.id"});
//   shop.use("orders.id customers.name");
//   shop.rows();  // "10|Abel", "11|", ...
#pragma once
#include <string>
#include <vector>

#include "database/access/read/read.h"
#include "database/definition/database_definition.h"

namespace vr {

inline constexpr char kSqlDriver[] = "XQSODBC.DLL", kXBaseDriver[] = "XQBXBSE.DLL";

DBServerLogOn sqliteLogOn(const std::string& path);
DBServerLogOn postgresLogOn(const std::string& dataSource);  // of the tests' server

struct TestLink {
  std::string from, to;  // Both are "table.field", or "table.field,field".
  SQLJoinType join = SQLJoinType::Equal;
  DBLookupType lookup = DBLookupType::Parallel;
  bool partialMatch = false;
};

class LinkedTables {
  const std::unique_ptr<DBDatabaseDefinition> own_;

 public:
  LinkedTables();                                // The report's options allow no messages.
  explicit LinkedTables(DBDatabaseDefinition&);  // It works on a report's tables, and leaves its options.
  ~LinkedTables();                               // Logs off.

  // Without a location, the table has its alias for a name.
  DBTableRecord& addServerTable(const std::string& alias, DBServerLogOn, const std::string& location = {},
                                const char* driver = kSqlDriver);
  DBTableRecord& addFile(const std::string& alias, const std::string& path);
  DBTableRecord& table(std::string_view alias) const;
  void link(const TestLink&);

  DBFieldHandle field(std::string_view qualifiedName);
  // Counts a use of each field, and makes it a column of the rows. Blanks separate the names.
  void use(std::string_view qualifiedNames);
  void use(DBFieldHandle);

  // The next record of a prepared read: its columns with "|" between them, a null as the empty text. Dates
  // are ISO texts; a time alone cannot be a column.
  ErrorCode next(std::string& row, bool& got);
  // Prepares a read, takes all its records and ends it.
  std::vector<std::string> rows(const DBReadArguments& = {});

  DBDatabaseDefinition& definition;
  DBOpenedDatabase& database;
  std::vector<std::byte> record;  // what `next` read last
  int turns = 0;                  // that windows had while `rows` waited for a record

 private:
  std::string columnText(DBFieldHandle);

  std::vector<DBFieldHandle> columns_;
};

}  // namespace vr
