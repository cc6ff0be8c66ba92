// Asks the drivers what the stored tables of a report look like now. A dictionary or a database file that
// several tables share is sought and opened once, and stays open for as long as the reopener lives.
#pragma once
#include <map>

#include "database/access/opened_tables.h"

namespace vr {

// What the user may be asked.
enum class DBReopenAsking {
  Never,      // Then nothing of the report changes, but that its tables get sessions.
  ForPlaces,  // A log-on, and where a dictionary or a database file has gone; its tables keep the answer.
  ForAll,     // The values of a stored procedure too.
};

class DBTableReopener {
 public:
  DBTableReopener(DBConnectionRecord& connection, DBReopenAsking asking)
      : connection_(connection), asking_(asking) {}

  // Makes `current` a copy of the table with the fields, indexes and parameters that it has now. A table
  // that is gone answers error::databaseFileNotFound, and is shown when the options allow messages.
  ErrorCode Describe(DBTableRecord& stored, DBTableRecord& current);
  // The bit of table_status for the last failure.
  uint32_t GetStatus() const { return status_; }

 private:
  ErrorCode describeServerTable(DBTableRecord& stored, DBTableRecord& current);
  ErrorCode openServerTable(DBTableRecord& stored, DBLogOnInfo& opened);
  ErrorCode describeFileTable(const DBTableRecord& stored, DBTableRecord& current);
  ErrorCode describeDataFile(const std::string& path, DBTableRecord& current);
  ErrorCode describeDictionaryTable(DBTableRecord& stored, DBTableRecord& current);
  std::vector<DictionaryFile> describeReportsFiles(const DBLogOnInfo& dictionary) const;
  ErrorCode readDictionary(DBTableRecord&, const std::vector<DictionaryFile>*&);
  ErrorCode describeDirectoryTable(DBTableRecord& stored, DBTableRecord& current);
  ErrorCode findDirectoryEntry(DBTableRecord&, DirectoryFile&);
  // Where nobody can be asked, the answer says that this table or file is missing.
  ErrorCode askForPlace(std::string& path, const std::string& missing) const;

  DBConnectionRecord& connection_;
  const DBReopenAsking asking_;
  uint32_t status_ = 0;
  // What has been found already, by path.
  std::map<std::string, std::vector<DictionaryFile>> dictionaries_;
  std::map<std::string, DBLogOnInfo> directories_;
};

}  // namespace vr
