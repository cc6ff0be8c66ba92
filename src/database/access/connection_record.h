// The tables of one report and the links between them. One thread at a time works on it. While it lives it
// stands in the OpenedDatabaseList, through which other threads see which sessions its tables use.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "database/access/link_record.h"
#include "database/access/table_record.h"

namespace vr {

class DBTableItem;
struct DBStoredProcParamSet;

// What last changed the tables. It decides which values the parameters of stored procedures get next, and
// whether the user is asked for them (remembered_parameters.h, report/sources/parameter_merging.cpp).
enum class DBChangeKind : uint32_t {
  None = 0,
  FilledFromDirectory = 1,  // Tables were opened, from whatever place.
  OldParametersRead = 2,    // A stored table had its parameters in their oldest form.
  Verified = 3,
  TableChosen = 4,
  ValuesKept = 5,           // A stored procedure asks for values only when it has a new parameter.
  TableChosenExtended = 7,  // A table was chosen together with values for its parameters.
};

class DBConnectionRecord {
 public:
  DBConnectionRecord();
  ~DBConnectionRecord();
  DBConnectionRecord(const DBConnectionRecord&) = delete;

  // In the order in which they were added. A record keeps its address until it is removed.
  const std::vector<std::unique_ptr<DBTableRecord>>& Tables() const { return tables_; }
  // Adds the record as it is. DBMakeTableRecord also checks it and finds it a name.
  DBTableRecord& Append(DBTableRecord);
  // Deletes the record with its links. One of another report answers error::dictionaryIntegrityError. Also:
  // DBDeleteTableRecord.
  ErrorCode Remove(const DBTableRecord&);
  // Also: DBDeleteTableRecords.
  void RemoveAll();

  // The table as an object, which is made when it is first asked for. Also: DBDefFindTableItem.
  DBTableItem& ItemOf(DBTableRecord&);
  // Whoever changes the fields of a table says so here, for the sake of its object.
  void OnFieldsChanged(const DBTableRecord&);

  DBLinkList links;
  bool verifyOnEveryPrint = false;  // Also: DBDefGetSessionFlag, DBDefToggleSessionFlag.
  // A server that is a file is known by the path under which it was found. This is what the report calls it,
  // where that differs.
  std::map<std::string, std::string> storedServerPaths;
  std::optional<std::vector<std::string>> ownFiles;  // See DBRememberOwnFiles.
  DBChangeKind changeKind = DBChangeKind::None;
  std::vector<std::unique_ptr<DBStoredProcParamSet>> parameterSets;  // See remembered_parameters.h.
  std::string reportFolder;  // with its last separator; empty while the report has no file
  std::string formerFolder;  // from which it was found to have moved together with its files
  bool prepareDone = true;   // False while a read is being prepared; a log-on then does not prompt.
  bool asksForNames = true;  // False while a program adds tables; DBChooseTableName then asks nobody.

 private:
  std::vector<std::unique_ptr<DBTableRecord>> tables_;
  std::map<const DBTableRecord*, std::unique_ptr<DBTableItem>> items_;
};

// The table with exactly this name, or else the first that has it loosely; null when there is none.
DBTableRecord* DBFindTableRecord(const DBConnectionRecord&, std::string_view name);

// What a new record's name is made of, and with the option "Aliases" off what the user is asked to confirm.
// A name that a table other than `except` has gets "_1", and the user is asked again. Cancelling answers
// error::userCancelled. Also: DBChooseNewTableName.
ErrorCode DBChooseTableName(const DBConnectionRecord&, std::string& name,
                            const DBTableRecord* except = nullptr);

enum class DBTableNaming {
  Keep,    // as for a stored or a copied record
  Choose,  // The record's name is a proposal for DBChooseTableName.
};
// Adds a complete record. The parameters of a stored procedure on a server are reconciled with the values
// that the report remembers. An index on a field that the table lacks answers
// error::dictionaryIntegrityError. After a failure nothing has been added.
ErrorCode DBMakeTableRecord(DBConnectionRecord&, DBTableRecord values, DBTableNaming, DBTableRecord*& made);

// Gives the table the name that DBChooseTableName makes of the proposal. `onRename` hears of it first.
using DBRenameCallback = std::function<void(std::string_view oldName, std::string_view newName)>;
ErrorCode DBRenameTableRecord(DBConnectionRecord&, DBTableRecord&, std::string proposal,
                              const DBRenameCallback& onRename = {});

// The positions of the server tables with this driver, server, database and user. A connect text may have led
// a table elsewhere.
std::vector<size_t> DBFindServerTables(const DBConnectionRecord&, std::string_view driverName,
                                       const DBLogOnTexts&, const DBGlobalBuffer* connectBuffer);
// The same with a server table's own values. A file table answers error::notSupported.
ErrorCode DBFindTablesOnSameServer(const DBConnectionRecord&, const DBTableRecord&,
                                   std::vector<size_t>& positions);

}  // namespace vr
