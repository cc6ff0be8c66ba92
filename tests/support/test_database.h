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
#pragma once
#include <stdexcept>

#include "framework/base/date.h"
#include "framework/objects/archive.h"
#include "framework/objects/record_stream.h"
#include "report/fields/field_kinds.h"
#include "report/needs/database.h"

namespace vr {

class TestDatabase : public DBDatabaseDefinition {
 public:
  static constexpr size_t kRows = 3;
  struct Column {
    DBColumnInfo info;
    std::vector<ValueBytes> values;
    int uses = 0, holds = 0;
    bool gone = false;
  };

  TestDatabase();

  std::vector<Column> columns;  // a handle is an index plus one
  std::vector<DBParameterInfo> parameters;
  bool groupsOnServer = true;
  std::function<ErrorCode()> pendingChange;  // what the next Verify finds

  void add(std::string table, std::string name, FieldType type, std::vector<ValueBytes> values,
           uint16_t length = 0);
  Column* find(std::string_view qualifiedName);
  Column& column(std::string_view qualifiedName);

  // ---- Changes that the report hears of
  void changeColumn(std::string_view qualifiedName, const std::function<void(DBColumnInfo&)>& change);
  void dropColumn(std::string_view qualifiedName);
  void renameTable(const std::string& oldName, const std::string& newName);

  ErrorCode GetTables(std::vector<DBTableInfo>& tables) const override;
  ErrorCode FindQualifiedField(std::string_view name, DBFieldHandle& handle) override;
  ErrorCode GetColumnInfo(DBFieldHandle handle, DBColumnInfo& info) const override;
  void CountField(DBFieldHandle handle, CountedAs as) override { count(handle, as, 1); }
  void ReleaseField(DBFieldHandle handle, CountedAs as) override { count(handle, as, -1); }
  ErrorCode WriteColumnReference(DBFieldHandle handle, QMTSLVStream& stream) const override;
  ErrorCode ReadColumnReference(DBFieldHandle& handle, QMTSLVStream& stream) override;
  ErrorCode ReadArchivedColumnReference(DBFieldHandle& handle, QMArchive& archive) override;
  ErrorCode BrowseValues(DBFieldHandle handle, uint32_t,
                         const std::function<bool(std::string_view)>& visit) override;
  ErrorCode GetParameters(std::vector<DBParameterInfo>& all) const override;
  ErrorCode CanGroupOnServer(bool& possible) override;
  bool MustWithdrawGroupingOnServer() override { return true; }
  bool HasChanged() override { return pendingChange != nullptr; }
  ErrorCode Verify(bool, bool) override;

 private:
  bool has(DBFieldHandle handle) const;
  DBFieldHandle handleOf(const Column& c) const { return DBFieldHandle(&c - columns.data() + 1); }
  void count(DBFieldHandle handle, CountedAs as, int by);
};

}  // namespace vr
