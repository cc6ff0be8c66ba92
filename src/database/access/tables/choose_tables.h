// Adding to an opened database what a caller names or the user chooses: the tables of a file, a table of a
// server, or the document of a dictionary or a query. The report's options are in force meanwhile, and new
// tables are the last of the report's. During a read these answer error::databaseAlreadyRead.
#pragma once
#include "database/access/open_database.h"
#include "database/access/opened_database.h"

namespace vr {

// Where a request has an alias, the table gets it and nobody is asked; one that another table has answers
// error::aliasExists. Without one, the table is named as DBChooseTableName does.

struct DBFileTableRequest {
  std::string path;       // A relative one counts from the report's folder. Without one the user chooses.
  std::string tableName;  // Of a directory or a dictionary only this table is taken.
  std::string alias;      // Used where there is just one table.
  DBOpenOptions options;
};
// Adds the table of a data file, or those of a dictionary or a directory with the directory's links. A
// dictionary document or a query file is attached instead. It fails as DBOpenDatabasePath and
// DBAddChosenTables do; an entry that is not there answers error::databaseFileNotFound. Also: DBChooseTable,
// DBChooseTableCore.
ErrorCode DBChooseTableForAlias(DBOpenedDatabase&, const DBFileTableRequest&);

struct DBServerTableRequest {
  DBSessionHandle session = kNoSession;
  std::string location;
  TableKind kind = TableKind::Recurring;
  std::string alias;
  // With it the table logs on again by itself when the session is lost. It is never stored.
  std::string password;
  DBTablePrivateData privateData;
  // The values for a stored procedure. Without them the user is asked. Names count with their letter case.
  const DBParamList* parameterValues = nullptr;
};
// Adds a table or a stored procedure. A session that is not one of the calling thread's answers
// error::serverNotOpened, and a table that the server lacks error::databaseFileNotFound.
ErrorCode DBChooseTableEx(DBOpenedDatabase&, const DBServerTableRequest&);

// Adds what has been opened, as the explorer does with its selection. Nothing here calls it.
ErrorCode DBFillFromDirectory(DBOpenedDatabase&, const DBLogOnInfo&);

// Who says which view is meant: the user, or nobody, and then it is that of the present name, or the first.
struct DBViewChoice {
  bool asks = false;
  CWnd* owner = nullptr;
  bool keepsPresent = false;  // Nothing changes when the user chooses a view of the present name.
};
// Lets the database read through the document of this dictionary or query file, or of one entry in it, and
// stores the path as its location. A query is opened once to learn its columns. A file that does not open
// answers error::fileNotOpened, one without a document error::notSupported, and a query that does not open
// error::unknownDatabaseType. After a failure nothing has changed. A report reads either through a document
// or tables of its own: to add one to the other answers error::notSupported.
ErrorCode DBAttachDocumentFile(DBOpenedDatabase&, const std::string& path, const std::string& entry = {},
                               DBViewChoice = {});

// These numbers are neither stored nor passed to anybody.
enum class DBChoiceKind { Explorer, Dictionary = 2, DictionaryName = 3, Query = 4 };
struct DBDatabaseChoice {
  DBChoiceKind kind = DBChoiceKind::Explorer;
  CWnd* owner = nullptr;
  // A dictionary or query. Without one the user chooses, and it ends as the choice.
  std::string path;
  std::string defaultName;  // What the user is offered, in the options' folder for dictionaries.
  std::string entry;
};
// Lets the user add tables in the explorer, or attaches a dictionary or a query; with DictionaryName it only
// asks for the path. Choosing nothing answers error::userCancelled; the dialogs fail as DatabaseDialogs do.
ErrorCode DBRunDatabaseChoice(DBOpenedDatabase&, DBDatabaseChoice&);

// Nothing when there is no table.
std::optional<std::string> DBFirstTableName(const DBOpenedDatabase&);

}  // namespace vr
