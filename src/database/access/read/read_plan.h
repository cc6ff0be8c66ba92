// Which tables take part in a read, and through which links each is reached.
#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "database/access/opened_database.h"
#include "database/access/read/data_file.h"
#include "database/access/read/level_stepper.h"

namespace vr {

// How a table is reached from its parent. For a query table it may stand for several links.
struct DBReadLink {
  size_t position = 0;               // where the first link stands in the report's list
  std::vector<uint16_t> fromFields;  // fields of the parent
  std::vector<uint16_t> toFields;    // There are none when the index's key is an expression.
  std::vector<uint16_t> indexes;     // those of the table that serve the link
  SQLJoinType joinType = SQLJoinType::Equal;
  DBLookupType lookupType = DBLookupType::Parallel;
  bool partialMatch = false;
};

struct DBReadTable {
  DBTableRecord* record = nullptr;
  // The driver's view of the table, in which the read marks its fields and chooses its indexes. Both are
  // empty until the records are laid out: many plans only tell which tables drive a read.
  TableDescription description;
  TableIndexes indexes;
  bool wanted = true;  // Otherwise it takes part only because links lead through it.

  // Level n is reached through n - 1 links from the one that drives the read. An unjoined table is read once.
  // In a cross product, the tables that it does not reach have levels of their own below the others.
  int16_t level = kUnjoinedLevel;
  DBReadTable* parent = nullptr;
  DBReadLink link;
  bool inDrivingQuery = false;  // The driver joins the table, so nobody looks it up.

  // Where the table's part begins in the record that it shares with others: the number of its first bit, and
  // the offset of its first value.
  uint16_t firstField = 0, dataStart = 0;

  std::unique_ptr<DBDataFile> file;  // while it is open
  bool limitsRanges = false;         // A file's driver leaves out all records that lie outside the ranges.

  bool IsRecurring() const { return record->kind != TableKind::Flat; }
  bool IsLookedUp() const { return parent && !inDrivingQuery; }
};

struct DBReadPlan {
  std::vector<std::unique_ptr<DBReadTable>> tables;
  // The driving table, then the tables that one query joins to it; a parent comes before its children. It is
  // empty when no table has a level.
  std::vector<DBReadTable*> driving;
};

// ---- The list of tables

// The description and the indexes of a table, as a driver gets them; no field is marked, no index chosen.
TableDescription DBMakeDataFileInfo(const DBTableRecord&);
TableIndexes DBMakeIndexInfo(const DBTableRecord&);

// Null when the table takes no part.
DBReadTable* DBFindReadTable(const DBReadPlan&, const DBTableRecord&);
// Appends the table unless the plan has it. A stored procedure without its list of parameters answers
// error::fileIntegrityError. Also: DBAddTableToRead, DBCopySourceParams.
ErrorCode DBAddReadTable(DBReadPlan&, DBTableRecord&);
// Whether the server computes the field's value, which then belongs to no table's part of the record.
inline bool DBIsComputedField(const SQLQueryField& field) {
  return field.isExpression || field.summary;
}
// The fields that the next read delivers by name or by handle. A wanted field that the tables lack answers
// error::notSupported. Also: DBIsFieldUsed.
ErrorCode DBCollectUsedFields(const DBOpenedDatabase&, std::vector<DBTableColumn>&);
// Makes the plan anew, of the tables of the used fields, in the order of the report's tables.
ErrorCode DBBuildReadTableList(const DBOpenedDatabase&, DBReadPlan&);
// Makes the plan anew, of all tables. Nothing here calls it.
ErrorCode DBListAllReadTables(const DBOpenedDatabase&, DBReadPlan&);

// Whether the table's driver builds queries; false when it cannot be asked.
bool DBIsQueryTable(const DBTableRecord&);

// ---- The links

// Chooses the driving table, and gives every table that links reach from it its level and its parent. Tables
// through which links lead to wanted ones are added. Among candidates that reach equally many, a file with
// fewer than two records is passed over; one that cannot be opened for that question answers its failure.
ErrorCode DBPlanLinkLevels(const DBOpenedDatabase&, DBReadPlan&);
// DBBuildReadTableList, then DBPlanLinkLevels.
ErrorCode DBDefPlanTables(const DBOpenedDatabase&, DBReadPlan&);
// Gives each recurring table on level 0 a level of its own, below all others. Those that are linked with each
// other are looked up, so that only records that belong together meet.
ErrorCode DBNestUnlinkedTables(const DBLinkList&, DBReadPlan&);

}  // namespace vr
