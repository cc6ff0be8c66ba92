// Reads that let windows work while a server is busy with the next record.
//
//   while (!DBDefIsNextRecordThere(database, kTurn)) serveWindows();  // which may end the read
//   DBDefReadNextRecord(database, record, got);
#pragma once
#include <cstdint>

namespace vr {

class DBOpenedDatabase;

// Whether the next record can be read without waiting any longer than this. It is also true at the end, after
// a failure, and where a driver cannot tell.
bool DBDefIsNextRecordThere(const DBOpenedDatabase&, uint32_t milliseconds);

}  // namespace vr
