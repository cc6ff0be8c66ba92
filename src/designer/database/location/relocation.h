// Giving a report's tables other places.
//
//   DBTableRecord there = table;
//   if (auto e = MoveToChoice(there, choice)) return e;
//   return ChangePlace(owner, connection, table, there, SharingQuestion::AboutServers, othersFollow);
#pragma once
#include "database/access/connection_record.h"
#include "designer/database/explorer/session.h"

namespace vr {

class CWnd;

// All that says where a table lies and who logs on, as texts to compare.
std::vector<std::string> PlaceOf(const DBTableRecord&);
std::vector<std::vector<std::string>> PlacesOf(const DBConnectionRecord&);  // of all its tables

// Gives a copy of a table the place of what the user has chosen in the explorer: a table, or a server on
// which the table has its present name. A file that does not open answers as DBOpenDatabasePath does, and one
// that lacks the chosen table error::databaseFileNotFound.
ErrorCode MoveToChoice(DBTableRecord& copy, const DataExplorerChoice&);

enum class SharingQuestion : uint8_t {
  AboutServers,    // Yes or No
  AboutLocations,  // Yes, No or Cancel
};
// Gives the table the place of its copy. When other tables share the present one, the user says whether they
// follow, under their own names: those on the same server, in the same database file or dictionary, or in
// the same folder. Cancelling answers error::userCancelled, and nothing has changed.
ErrorCode ChangePlace(CWnd* owner, DBConnectionRecord&, DBTableRecord&, const DBTableRecord& copy,
                      SharingQuestion, bool& othersFollow);

}  // namespace vr
