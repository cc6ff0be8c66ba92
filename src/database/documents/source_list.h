// The physical tables of a catalog, which the list owns.
#pragma once
#include <memory>
#include <vector>

#include "database/access/link_record.h"
#include "database/sources/table_source.h"

namespace vr {

// A link that a directory knows between two of its tables.
struct DBFileLinkRecord {
  DBTableSource *fromTable = nullptr, *toTable = nullptr;
  std::vector<uint16_t> fromFieldNumbers;
  uint16_t toIndex = 0;
  DBLookupType lookupType = DBLookupType::Parallel;
  bool partialMatch = false;
  SQLJoinType joinType = SQLJoinType::Equal;
  bool operator==(const DBFileLinkRecord&) const = default;
};

// What has come of a database file. The tables belong to the list.
struct DBAddedSources {
  std::vector<DBTableSource*> tables;
  std::vector<DBFileLinkRecord> links;
};

struct DBDataFileRequest {
  std::optional<std::string> path;       // Without it the user is asked.
  DBSessionHandle session = kNoSession;  // With it, the path is the location of a table on that server.
  bool showNotRecognized = true;         // Tells the user when no driver recognises the file.
};

class DBTableSourceList final : public QMObject, public DBTableSourceOwner {
 public:
  explicit DBTableSourceList(DictCatalog& owner) : owner_(owner) {}

  DictCatalog& GetCatalog() const override { return owner_; }  // Also: GetOwner.
  std::string GetBaseFolder() const;
  void MarkOwnerModified();

  size_t GetCount() const { return tables_.size(); }
  DBTableSource& GetAt(size_t position) const { return *tables_[position]; }
  size_t Add(std::unique_ptr<DBTableSource>);  // Answers its position.
  // Hands the table back; null when it is not in the list.
  std::unique_ptr<DBTableSource> Remove(const DBTableSource&);

  // ---- Each finds the first that fits, and answers null when there is none. Letter case counts.

  enum class By { Alias, FileName };
  DBTableSource* FindTable(std::string_view name, By) const;
  DBTableSource* FindTableByID(uint32_t) const;
  DBTableField* FindFieldByID(uint32_t) const;

  // How many tables are files in the same folder, or lie on the same server with the same driver and user.
  size_t CountTablesSharingSource(const DBTableSource&) const;

  // ---- Moving tables. An old folder limits the change to the tables that have it. Only tests call the first
  // three.

  void SetFolderOfTables(std::string_view folder, std::optional<std::string_view> oldFolder = {});
  void SetDictionaryFolder(std::string_view folder, std::optional<std::string_view> oldFolder = {});
  void SetDirectoryLocation(const DBFileLocation& now, const DBFileLocation& before);
  // Answers false, and changes nothing, for a session that is not open.
  bool SetSessionOfSQLTables(DBSessionHandle, const DBServerLogOn* filter,
                             const std::string& password = {}) override;
  // Computes anew how each table's file is reached from the catalog's folder.
  void RebaseTables();

  // Adds the tables of a directory, of a dictionary file, of a data file, or one of a server; the first kind
  // that a driver recognises decides. What is added is appended to `added`, also when a later table fails.
  //
  // Cancelling answers error::userCancelled; what no driver recognises, and a directory or a dictionary
  // without tables, error::unknownDatabaseType; a missing driver that a dictionary names,
  // error::dictionaryIntegrityError. An entry of a directory fails as in DBFetchDirEntryInfo. A file that
  // cannot be described is shown to the user, and is left out of a directory.
  ErrorCode DBPromptAndOpenDataFile(const DBDataFileRequest&, DBAddedSources& added);

 private:
  DictCatalog& owner_;
  std::vector<std::unique_ptr<DBTableSource>> tables_;
};

}  // namespace vr
