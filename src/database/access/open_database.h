// Finding the driver that recognises a path or a name, and opening it as a data file, a dictionary, a
// directory or a table on a server.
//
//   DBLogOnInfo opened;
//   if (auto e = DBOpenDatabasePath("orders.dbf", {}, opened)) return e;
//   if (auto e = DBAddChosenTables(connection, opened)) return e;  // see opened_tables.h
#pragma once
#include <memory>
#include <string>

#include "database/access/registry/session.h"
#include "database/access/table_record.h"
#include "database/drivers/dictionary_driver.h"
#include "database/drivers/directory_driver.h"

namespace vr {

enum class DBOpenedKind {
  DataFile,
  Dictionary,
  DictionaryDocument,  // known by its extension, and not opened
  Directory,
  ServerTable,
  QueryFile,  // known by its extension, and not opened
  Nothing,
};

// What an opening has produced.
struct DBOpenedItem {
  DBOpenedKind kind = DBOpenedKind::Nothing;
  std::string path;  // for a server table, its location
  // Of the drivers only the one of this kind is set.
  std::shared_ptr<PhysDbDriver> fileDriver;
  std::shared_ptr<PhysDictDriver> dictionaryDriver;
  std::shared_ptr<PhysDirDriver> directoryDriver;
  std::shared_ptr<DBSession> session;
  DriverHandle handle = 0;

  // What a table takes over that is made of the opened item.
  std::string tableName;  // the name that the open has given, if any
  FileLogOn fileLogOn;
  DBLocationRecord location;
  bool keepsPathWhole = false;  // The path leads into a database file, and has no folder of its own.
  DBTablePrivateData privateData;
};

// Owns an opened item, which is closed when this ends or is opened anew.
struct DBLogOnInfo : DBOpenedItem {
  DBLogOnInfo() = default;
  ~DBLogOnInfo();
  DBLogOnInfo(const DBLogOnInfo&) = delete;
  DBLogOnInfo& operator=(const DBLogOnInfo&) = delete;
};

// Closes what is open and leaves the kind Nothing, also after a failure.
ErrorCode DBCloseOpened(DBLogOnInfo&);

// ---- With a known driver. What it does not recognise answers error::databaseFileNotFound.

ErrorCode DBOpenDataFile(const std::shared_ptr<PhysDbDriver>&, const std::string& path, const FileLogOn&,
                         DBLogOnInfo&);
ErrorCode DBOpenServerByName(const std::shared_ptr<DBSession>&, const SQLTableToOpen&, DBLogOnInfo&);

// ---- Offering a path to the drivers of one family, or only to the one that is named. When none recognises
// it, the kind stays Nothing and the answer is that of the last driver, which may be 0. A driver that answers
// error::tableNotOpened ends the search. Drivers that cannot be loaded are passed over with a message.

struct DBOpenOptions {
  FileLogOn logOn;  // With a user, no driver prompts.
  std::string driverName;
};
ErrorCode DBOpenDirectoryPath(const std::string& path, const DBOpenOptions&, DBLogOnInfo&);
ErrorCode DBOpenDictionaryPath(const std::string& path, const DBOpenOptions&, DBLogOnInfo&);
ErrorCode DBOpenDataFilePath(const std::string& path, const DBOpenOptions&, DBLogOnInfo&);
// Opens a path as a dictionary or as a data file, whichever the named driver reads. A driver that cannot be
// loaded answers error::dictionaryIntegrityError.
ErrorCode DBOpenWithDriverName(const std::string& path, const DBOpenOptions&, DBLogOnInfo&);

// ---- Whatever it is

// Tries the extension, then directories, dictionaries and data files; among these the named driver first.
// Answers error::unknownDatabaseType when nothing recognises the path, and error::fileNotOpened with its
// cause when a driver fails. Only error::tableNotOpened passes as it is.
ErrorCode DBOpenDatabasePath(const std::string& path, const DBOpenOptions&, DBLogOnInfo&);
// Asks the user for a database until one opens. Cancelling answers error::userCancelled, and a query file
// error::notSupported.
ErrorCode DBOpenChosenDatabase(CWnd* owner, const DBOpenOptions&, DBLogOnInfo&);

// ---- The entries of a directory. For another kind these succeed and find nothing.

ErrorCode DBDirFirstEntry(const DBLogOnInfo& directory, bool& found);
ErrorCode DBDirNextEntry(const DBLogOnInfo& directory, bool& found);
// Goes to the entry with this table name or file name, and describes it.
ErrorCode DBDirSeekEntry(const DBLogOnInfo& directory, const std::string& name, DirectoryFile&, bool& found);
// Opens the current entry as a data file or a dictionary. When its path is not the one that is wanted,
// `entry` only gets that path. When none of its drivers opens it, the user is told and the answer is
// error::databaseFileNotFound.
ErrorCode DBFetchDirEntryInfo(const DBLogOnInfo& directory, DBLogOnInfo& entry,
                              std::string_view wantedPath = {});

}  // namespace vr
