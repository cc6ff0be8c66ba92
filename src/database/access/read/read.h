// Reading the joined records of an opened database: prepare, read record by record, end. The report's options
// are in force during each of these calls, and not between them, so reads may overlap in any way.
#pragma once
#include <span>

#include "database/access/opened_database.h"
#include "database/access/read/read_buffers.h"

namespace vr {

struct DBReadArguments {
  bool readRequired = true;  // Otherwise the read is planned and laid out, and no table is opened for it.
  bool textOnly = false;     // The statement of the driving query is made, and nothing is executed or read.
  bool pushDown = true;      // A server is handed the ranges.
  // The user sees the statement, and may write around its clauses. Unless the user changes and confirms them,
  // the answer is error::userCancelled.
  bool showQuery = false;
};

// Plans the read of the used fields, lays out its records and opens its tables, logging on where necessary.
// After a failure nothing is open. A second read answers error::databaseAlreadyRead, and one whose dictionary
// could not be opened error::databaseFileNotFound.
ErrorCode DBDefPrepareRead(DBOpenedDatabase&, const DBReadArguments& = {});
// Closes the tables, whatever their drivers answer. Without a read it does nothing.
void DBDefEndRead(DBOpenedDatabase&);
// Prepares a read with `textOnly`, and ends it. The statement is empty when no server drives the read.
ErrorCode DBDefRunRead(DBOpenedDatabase&, SQLGeneratedParts& statement, bool showQuery = false);

// ---- The two records; read_buffers.h describes them. Without a read their sizes are 0.

uint16_t DBDefGetFlatRecordSize(const DBOpenedDatabase&);
uint16_t DBDefGetRecordSize(const DBOpenedDatabase&);
// A field that is not read answers error::notSupported. Also: DBDefGetObjectUseWords.
ErrorCode DBDefGetFieldPosition(const DBOpenedDatabase&, DBFieldHandle, DBFieldPosition&);
// The same for a summary or an SQL expression, by its place among the wanted fields of the server request.
ErrorCode DBDefGetComputedPosition(const DBOpenedDatabase&, size_t wantedField, DBFieldPosition&);

// Copy the current record into a buffer. A buffer that is too small answers error::notSupported.
ErrorCode DBDefGetFlatRecord(const DBOpenedDatabase&, std::span<std::byte> buffer);
// `got` is false at the end of the data, and for a report that uses no table. A read whose tables were not
// opened, or none of whose tables has recurring records, answers error::notSupported. After a driver's
// failure every further call answers that failure.
ErrorCode DBDefReadNextRecord(DBOpenedDatabase&, std::span<std::byte> buffer, bool& got);
// The reading rests, and may go on much later. Other programs may write the files meanwhile.
ErrorCode DBDefKeepForLater(DBOpenedDatabase&);

// How many records have been read or skipped in sequence. A row of a query counts once.
uint32_t DBDefGetRecordCounter(const DBOpenedDatabase&);
// How many the driver of the driving table expects; 0 when it does not know.
ErrorCode DBDefGetRecordCount(DBOpenedDatabase&, uint32_t& count);
// The text of a memo or the bytes of a blob, by the field's slot in the current record. Also:
// DBDefFreeMemoField.
ErrorCode DBDefGetMemoField(DBOpenedDatabase&, DBFieldHandle, const std::byte* slot, std::string& contents);

}  // namespace vr
