// A database of two small tables whose rows are joined already.
//
//   Orders     Id  Amount  Discount  Quantity  Date        Time      Stamp (both)  Shipped  Notes   Photo
//              1   120.50  0.1       3         2001-01-15  09:30:00                true     "rush"  null
//              2   80.00   0         1         2001-02-20  14:05:30                false    null    null
//              3   -15.25  null      2         2001-02-28  23:59:59                true     ""      null
//   Customers  Id  Name     Country
//              7   "Ana"    "Chile"
//              7   "Ana"    "Chile"
//              9   "Björn"  "Sweden"
//
// They lie on a TestServer of their own, and a report has them as it would have any others. What fails here
// throws.
#pragma once
#include <functional>
#include <map>

#include "database/access/database_dialogs.h"
#include "database/definition/database_definition.h"
#include "database/definition/handle_services.h"
#include "framework/base/date.h"
#include "framework/objects/archive.h"
#include "framework/objects/record_stream.h"
#include "report/fields/field_kinds.h"
#include "support/memory_rows.h"
#include "support/test_server.h"

namespace vr {

// A look at a definition and its server together. The server lives while a report is logged on to it; one
// that has gone comes back with the two tables above.
class TestDatabase {
 public:
  static constexpr size_t kRows = 3;

  // For RDReportDefinition::Initialize.
  static std::unique_ptr<DBDatabaseDefinition> NewDefinition();
  // The definition has tables of a TestServer, or none.
  explicit TestDatabase(DBDatabaseDefinition&);

  DBDatabaseDefinition& definition() const { return definition_; }
  DBReportOptions& options() const { return definition_.options(); }
  DBFieldChain::Counts counts(std::string_view qualifiedName) const;

  // ---- The server's side, by the report's names. The report sees new rows at once, and other changes when
  // it is verified.
  TestServer& server() const { return *server_; }
  TestServer::Table& table(std::string_view alias) const;
  TestServer::Column& column(std::string_view qualifiedName) const;
  void removeColumn(std::string_view qualifiedName) const;

  // ---- Changes that the report's fields do not hear of
  void verifyUnnoticed() const;
  // A table that is new is added too. A length of 0 is that of the type.
  void add(std::string table, std::string name, FieldType, std::vector<ValueBytes> rows,
           uint16_t length = 0) const;
  // The table "Cube" with a dimension, and its generation "NAME, Gen 2".
  void addCube(const std::string& dimension, uint16_t length) const;
  // They take the place of all tables, of which the report uses none yet.
  void setTables(std::deque<TestServer::Table>) const;
  // So that a report can name the columns of some rows: their tables take the place of all.
  void setColumns(const MemoryRows&) const;
  void setRows(const MemoryRows&) const;  // for the tables, which have these columns
  // Links the first table to each other one, so that a read delivers the joined rows.
  void linkTables() const;

  // ---- Changes that they hear of. The first two verify the database.
  void changeColumn(std::string_view qualifiedName,
                    const std::function<void(FieldDescription&)>& change) const;
  void dropColumn(std::string_view qualifiedName) const;
  void renameTable(const std::string& oldAlias, const std::string& newAlias) const;

 private:
  void addTable(const std::string& name, const char* driver = kTestDriver) const;
  void verify() const;

  DBDatabaseDefinition& definition_;
  std::string serverName_;
  std::shared_ptr<TestServer> server_;
};

// While it lives, the dialog "Map Fields" gives the columns with these names the new ones, and leaves the
// others unmapped.
class MappedColumns : public DatabaseDialogs {
 public:
  MappedColumns(std::initializer_list<std::pair<const std::string, std::string>> newNames = {});
  ~MappedColumns() override;

  ErrorCode MapFields(std::vector<DBFieldMapItem>&, const DBTableRecord& current) override;

 private:
  const std::map<std::string, std::string> newNames_;
  DatabaseDialogs* const before_;
};

}  // namespace vr
