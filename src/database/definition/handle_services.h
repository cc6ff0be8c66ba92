// The life of an opened database, and the commands that work on it as a whole.
#pragma once
#include <functional>

#include "database/access/database_dialogs.h"
#include "database/access/opened_database.h"

namespace vr {

// Says where the report's file is. Relative paths of data files and of SQLite files count from its folder.
void DBDefSetDefaultLocation(DBOpenedDatabase&, std::string_view reportPath);

// A database over the same tables, links and document, with a copy of the options and no fields in use. The
// user's parts of the query are left behind, because they may name tables that its read lacks. It is simply
// deleted, and either of the two may go first. Also: DBDefDestroyClone.
std::unique_ptr<DBOpenedDatabase> DBDefClone(const DBOpenedDatabase&);
// Deletes an open database, and logs off the sessions of the calling thread that no report uses any more.
// Null answers error::notSupported.
ErrorCode DBDefDestroy(std::unique_ptr<DBOpenedDatabase>&);

// Removes the table with its links, and tells the report's fields. While one of its columns is counted the
// answer is error::tableInUse, and during a read error::databaseAlreadyRead.
ErrorCode DBDefDeleteTable(DBOpenedDatabase&, DBTableRecord&);

// Tells the report of a table's new alias. What the user has written around the query's clauses follows it.
void DBDefTellOfNewAlias(DBOpenedDatabase&, std::string_view before, std::string_view now);
// For a report that was just loaded: a table whose stored name no formula can write, such as "a}b", gets one
// that can stand there, and formulas follow.
void DBDefNameTablesForFormulas(DBOpenedDatabase&);

// Runs the dialog that lists the tables. Answers error::databaseFileNotFound when there are none, and
// error::userCancelled when the user has changed nothing. Also: DBDefSetLocation, DBDefSetLocationMode2.
ErrorCode DBDefRunLocationDialog(DBOpenedDatabase&, DatabaseLocationRequest&);
// Lets the user give the tables new locations, or the report another dictionary or query, and verifies the
// database when something has moved. The request's operation is set here, and its list of changes gets the
// old and the new place of a dictionary or a query.
ErrorCode DBDefSetLocationAndVerify(DBOpenedDatabase&, DatabaseLocationRequest&);

struct DBVerifyManner {
  // No wait cursor, no messages about changes and the outcome, and no questions for the values of procedures.
  bool silently = false;
  // No messages about changed tables and their outcome, which `silently` leaves out too. The run of a report
  // sets both, and goes by this one in what else it does (report/definition/verification.cpp).
  bool withoutAsking = false;
  bool* changed = nullptr;  // Is set when a table was replaced, also when the verification fails later.
  std::function<bool()> mayLoseColumns;  // as in DBVerifyOptions
};
// Brings the tables, or the fields of the document, up to date. That nothing has changed is success. A
// dictionary that could not be opened answers error::databaseFileNotFound.
ErrorCode DBDefVerify(DBOpenedDatabase&, const DBVerifyManner& = {});

}  // namespace vr
