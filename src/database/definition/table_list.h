// Where the tables of a report lie, before and after a change. A report passes such a list on to its
// subreports, and describes its tables by the entries in the stream "ReportInfo":
//
//   "DICT"   driver  location  dictionary
//   "FILE"   driver  location  database file
//   "SQL"    driver  server type  server  database  location  user  connect text
#pragma once
#include <optional>

#include "database/access/opened_database.h"
#include "framework/base/object.h"

namespace vr {

struct DBTableEntry : QMObject {
  enum class Kind { Dictionary, File, Server };
  Kind kind = Kind::File;
  std::string driverName, location;
  std::string container;  // The dictionary, or the database file in which a file table lies.

  // The log-on of a server table. Other tables have none.
  DBLogOnTexts logOn;
  std::shared_ptr<DBGlobalBuffer> connectBuffer;

  std::string_view GetKindText() const;
  // Writes the texts above. The connect text never has its password. It is left out for a driver whose name
  // has "OLAP" in it, such as that of cubes; no reason is known.
  ErrorCode SaveTSLV(QMTSLVStream&) override;
};

struct DBTableList {
  struct Node {
    uint16_t index = 0;  // The table's place in its report.
    std::optional<DBTableEntry> current, stored;
  };
  std::vector<Node> nodes;

  // Null when there is none.
  Node* Find(uint16_t index);
  // The node of this index; it is appended when there is none.
  Node& NodeOf(uint16_t index);
  // Makes each current entry the stored one, so that the list tells of the changes from now on.
  void KeepCurrentAsStored();
};

// Sets the current entries: one for each table, or one for the dictionary through which the report reads.
void DBDefFillTableList(const DBOpenedDatabase&, DBTableList&);
// Moves the tables: one that lies where a node's stored entry says gets the place of that node's current
// entry. A table is moved once at most. One that goes to another server, database or user loses its session
// and its password. That a dictionary has been replaced is shown to the user.
void DBDefApplyTableList(DBOpenedDatabase&, const DBTableList&);

}  // namespace vr
