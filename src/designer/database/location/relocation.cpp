/*
 * Works out new places for a report's tables and hands them over in two stages. MoveToChoice
 * changes a copy only: it reads the chosen file when the choice has no session, and goes to the
 * server otherwise. ChangePlace then compares the table, which must still have its old place, with
 * that copy, builds a moved record for each other table that shared the old place, and asks at
 * most once whether they follow. The records of the connection are assigned last, after the
 * searches that can fail and after the answer. PlaceOf and PlacesOf turn places into texts, so
 * that two states can be compared.
 */
#include "designer/database/location/relocation.h"

#include <algorithm>

#include "database/access/file_location.h"
#include "database/access/opened_tables.h"
#include "database/access/registry/driver_names.h"
#include "database/access/registry/session.h"
#include "database/access/table_driver.h"
#include "database/access/table_locations.h"
#include "designer/database/location/asked_aliases.h"
#include "framework/app/message.h"
#include "framework/base/path.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

// The place and what was opened for it go over together. The assignments here leave the name,
// description and fields of the target alone, so it stays the same table of the report.
void takePlace(const DBTableRecord& from, DBTableRecord& to) {
  DBCopyTableLocation(from, to);
  to.physicalName = from.physicalName;
  to.dictionaryFile = from.dictionaryFile;
  to.driverName = from.driverName;
  to.isServerTable = from.isServerTable;
  to.logOn = from.logOn;
  to.session = from.session;
  to.connectBuffer = from.connectBuffer;
  to.privateData = from.privateData;
  to.recordSet = from.recordSet;
  to.kind = from.kind;
}

// ---- What was chosen

ErrorCode moveToServer(DBTableRecord& copy, const DataExplorerChoice& choice) {
  if (!choice.tableName.empty()) {
    copy.physicalName.clear();  // The driver tells it when the table is next opened.
    copy.kind = choice.tableKind;
    return DBMoveTableToSession(copy, choice.tableName, choice.tableKind, choice.session);
  }
  // Only a server was chosen, so the table is looked for there under its present name. A server
  // table gives its full path, a file table only the name part of its file, because its folder
  // means nothing on a server.
  const std::string location = copy.isServerTable ? copy.GetFullPath() : QMSplitPath(copy.fileName).name;
  return DBMoveTableToSession(copy, location, copy.kind, choice.session);
}

// The file's tables come into a report of their own, as they would into this one.
ErrorCode moveToFile(DBTableRecord& copy, const DataExplorerChoice& choice) {
  DBLogOnInfo opened;
  if (auto e = DBOpenDatabasePath(choice.directory, {.driverName = choice.driverName}, opened)) return e;
  // This has a name so that it lasts until the function returns and thus covers DBAddChosenTables
  // below.
  const AskedAliases unasked(false);
  DBConnectionRecord report;
  if (auto e = DBAddChosenTables(report, opened, choice.tableName)) return e;

  const auto& tables = report.Tables();
  // A single table is taken whatever it is called. Among several, the first whose physical name or
  // name equals the choice wins: "orders" out of "people" and "orders" takes the second.
  const auto chosen = std::ranges::find_if(tables, [&](const auto& table) {
    return tables.size() == 1 || choice.tableName == table->physicalName || choice.tableName == table->name;
  });
  if (chosen == tables.end()) return QMSetError(error::databaseFileNotFound);
  takePlace(**chosen, copy);
  return 0;
}

// ---- The tables that share a place

struct Move {
  // Points to a record that the connection owns, so no table may be removed before ChangePlace has
  // written the moves.
  DBTableRecord* table;
  DBTableRecord moved;
};

// A stored procedure may have the name of a table.
bool isSameServerTable(const DBTableRecord& a, const DBTableRecord& b) {
  const auto isProcedure = [](const DBTableRecord& table) {
    return table.kind == TableKind::StoredProcedure;
  };
  return a.location == b.location && isProcedure(a) == isProcedure(b);
}

// The users may differ.
bool isInSameDatabase(const DBTableRecord& a, const DBTableRecord& b) {
  // The log-ons are checked before they are dereferenced. A table without one counts as being in
  // another database.
  return a.isServerTable && b.isServerTable && a.logOn && b.logOn &&
         DBDriverNamesMatch(a.driverName, b.driverName) &&
         DBSameConnection({*a.logOn, a.connectBuffer.get()}, {*b.logOn, b.connectBuffer.get()},
                          DBLogOnMatch::Database);
}

// Finds the other tables that move along with one. On another server they keep their names, and take only
// what stands before the name in a location. A file replaces only the same table.
ErrorCode findServerMoves(const DBConnectionRecord& connection, const DBTableRecord& table,
                          const DBTableRecord& now, std::vector<Move>& moves) {
  std::vector<size_t> places;
  // Another table of the same database concerns this table alone: nothing is collected, and so
  // nobody is asked.
  if (isInSameDatabase(table, now)) return 0;
  if (auto e = DBFindTablesOnSameServer(connection, table, places)) return e;
  // When the location has changed, the others are given the new one and KeepTableName retains
  // their own names. When it has not, each goes to the new server with its own location.
  const bool isRenamed = now.location != table.location;
  for (const size_t place : places) {
    DBTableRecord& other = *connection.Tables()[place];
    if (&other == &table) continue;
    DBTableRecord moved = other;
    // The same table under another alias goes exactly where the first one goes, be it a file or a
    // table of another name.
    if (isSameServerTable(other, table)) {
      takePlace(now, moved);
    } else if (!now.isServerTable) {
      continue;
    } else if (auto e = DBMoveTableToSession(moved, isRenamed ? now.location : other.location, other.kind,
                                             now.session, DBLocationChange::KeepTableName)) {
      return e;
    }
    moves.push_back({&other, std::move(moved)});
  }
  return 0;
}

// Whether both lie in one database file and one dictionary, or neither does.
bool isContainedAlike(const DBTableRecord& a, const DBTableRecord& b) {
  const auto fileOf = [](const DBTableRecord& table) {
    return table.databaseFile ? table.databaseFile->path : std::string();
  };
  return sameStoredPath(fileOf(a), fileOf(b)) &&
         sameStoredPath(a.dictionaryFile.value_or(""), b.dictionaryFile.value_or(""));
}

// Moves another file table as one has moved. Answers false when it shares nothing that has changed, or is not
// there.
bool followFile(DBTableRecord& other, const DBTableRecord& table, const DBTableRecord& now) {
  // The order of the cases matters: first a new container, then the very same file, and last a
  // mere change of folder.
  if (!isContainedAlike(other, table)) return false;
  const bool hasOtherContainer = !isContainedAlike(now, table);
  // The other table is looked up by its physical name in the new dictionary. If that fails, it
  // stays where it is.
  if (hasOtherContainer && table.dictionaryFile && now.dictionaryFile)
    return !moveToFile(other, {.tableName = other.physicalName, .directory = *now.dictionaryFile});
  if (hasOtherContainer && table.databaseFile && now.databaseFile) {
    other.databaseFile->path = now.databaseFile->path;
    return true;
  }
  if (sameStoredPath(other.GetFullPath(), table.GetFullPath())) {
    takePlace(now, other);
    return true;
  }
  // If people.dbf goes from /data to /new, orders.dbf in /data gets the folder /new and keeps its
  // file name. With another driver it does not follow.
  const bool changesOnlyFolder = !hasOtherContainer && DBDriverNamesMatch(now.driverName, other.driverName) &&
                                 !sameStoredPath(now.location, table.location);
  if (!changesOnlyFolder || !sameStoredPath(other.location, table.location)) return false;
  other.location = now.location;
  return true;
}

void findFileMoves(const DBConnectionRecord& connection, const DBTableRecord& table, const DBTableRecord& now,
                   std::vector<Move>& moves) {
  for (const auto& other : connection.Tables()) {
    DBTableRecord moved = *other;
    if (other.get() != &table && !other->isServerTable && followFile(moved, table, now))
      moves.push_back({other.get(), std::move(moved)});
  }
}

}  // namespace

// The result has eight texts in a fixed order, empty where the table lacks something, so two
// places can be compared entry by entry.
std::vector<std::string> PlaceOf(const DBTableRecord& table) {
  const DBLogOnTexts logOn = table.logOn.value_or(DBServerLogOn());
  return {table.driverName,
          table.GetFullPath(),
          table.databaseFile ? table.databaseFile->path : "",
          table.dictionaryFile.value_or(""),
          logOn.serverName,
          logOn.database,
          logOn.userId,
          table.connectBuffer ? std::string(table.connectBuffer->Text()) : ""};
}

std::vector<std::vector<std::string>> PlacesOf(const DBConnectionRecord& connection) {
  std::vector<std::vector<std::string>> places;
  for (const auto& table : connection.Tables()) places.push_back(PlaceOf(*table));
  return places;
}

ErrorCode MoveToChoice(DBTableRecord& copy, const DataExplorerChoice& choice) {
  return choice.session == kNoSession ? moveToFile(copy, choice) : moveToServer(copy, choice);
}

ErrorCode ChangePlace(CWnd* owner, DBConnectionRecord& connection, DBTableRecord& table,
                      const DBTableRecord& copy, SharingQuestion question, bool& othersFollow) {
  std::vector<Move> moves;
  // The old place decides which search runs, not the new one: a file table that goes to a server
  // still looks for companions among the files.
  if (!table.isServerTable)
    findFileMoves(connection, table, copy, moves);
  else if (auto e = findServerMoves(connection, table, copy, moves))
    return e;
  if (!moves.empty()) {
    const bool aboutServers = question == SharingQuestion::AboutServers;
    const int answer = QMMessageBoxFmt(
        owner, textId::propagateSetLocation,
        aboutServers ? textId::askPropagateServerChanges : textId::askPropagateLocationChanges,
        (aboutServers ? MB_YESNO : MB_YESNOCANCEL) | MB_ICONQUESTION);
    // No moves this table alone; the others keep their place.
    if (answer == IDNO) moves.clear();
    if (answer == IDCANCEL) return QMSetError(error::userCancelled);
  }
  // The flag is only ever raised here, so a caller can gather it over several calls and must set
  // it to false before the first.
  othersFollow |= !moves.empty();
  table = copy;
  for (Move& move : moves) *move.table = std::move(move.moved);
  return 0;
}

}  // namespace vr
