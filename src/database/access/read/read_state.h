// What an opened database holds from DBDefPrepareRead to DBDefEndRead. Destroying it closes the tables.
// Also: DBCloseReadFiles, DBFreeReadBuffers, DBFreeReadTableList.
#pragma once
#include <functional>
#include <map>
#include <optional>

#include "database/access/cube_reads.h"
#include "database/access/read/read.h"
#include "database/access/read/table_reader.h"
#include "database/documents/document_read.h"

namespace vr {

struct DBRead {
  std::vector<SQLQueryField> wantedFields;  // as they were when the read was prepared
  DBReadPlan plan;
  DBReadBuffers buffers;
  SQLGeneratedParts query;  // the statement of the driving query

  bool opened = false;  // Otherwise the read was only planned, and the members below are empty.
  std::map<const DBReadTable*, DBTableReader> readers;
  DBLevelStepper stepper;
  uint32_t recordCounter = 0;
  std::function<bool(uint32_t milliseconds)> isNextThere;  // See DBDefIsNextRecordThere. It may be missing.
  std::optional<DBCubeRead> cube;                          // It is there when one of the tables is a cube.

  // For a report that reads through a dictionary or a query, this takes the place of the plan and the
  // readers.
  std::unique_ptr<DBDocumentRead> document;
};

// ---- Opening the planned tables. After a failure some may be open.

// Reads the one record of each table on level 0. A table with more is left empty, with a warning.
ErrorCode DBOpenUnlinkedTablesForReading(DBOpenedDatabase&, DBRead&);
// Opens the tables of level 1 and deeper. With `textOnly` that is only the driving query, which is not
// executed.
ErrorCode DBOpenLinkedTablesForReading(DBOpenedDatabase&, DBRead&, const DBReadArguments&);

// ---- The query that drives a read

// Asks the driver for DBRead::isNextThere. Nothing if it cannot tell.
std::function<bool(uint32_t milliseconds)> DBAwaiterOfRecords(const PhysSQLDriver&, SQLDataFile driving);

// What it is asked, apart from its tables and links. `indexRanges` serve when the server request has none.
ErrorCode DBMakeDrivingRequest(DBOpenedDatabase&, const DBReadArguments&,
                               std::vector<SQLQueryRange> indexRanges, SQLQueryArguments&);
// Shows the statement of the driving query, and keeps what the user writes around it. Unless the user changes
// and confirms that, the answer is error::userCancelled.
ErrorCode DBShowDrivingQuery(DBOpenedDatabase&, const SQLGeneratedParts&);
// Where a file drives the read, what the user has written into the query cannot choose records. Then this
// fails.
ErrorCode DBRequireNoQueryEdits(const DBOpenedDatabase&, const std::string& drivingFile);

}  // namespace vr
