// Reads of this program that keep each other waiting for ever. A half-read report holds a lock on its tables.
// If somebody who wants to change one of them waits for that, he lets no new read pass. So a subreport over
// the table waits for him, and its report for the subreport. The server sees no circle, for it cannot know
// that nobody goes on with the first read.
#pragma once
#include <libpq-fe.h>

#include <chrono>

#include "plugins/database/common/sql/data_source.h"

namespace vr::sql {

// How long a statement waits, and the other read rests, before that counts as for ever. Tests shorten it.
inline std::chrono::milliseconds longestRest = std::chrono::minutes(1);

// A connection of this program, from its log-on to its end.
class OwnConnection {
 public:
  OwnConnection(const PGconn*, DataSource);
  ~OwnConnection();
  OwnConnection(const OwnConnection&) = delete;

 private:
  const PGconn* const connection_;
};

// Tells that somebody takes rows which the server is still sending, so that this read does not rest.
void noteTakenRow(const PGconn*);

// For a statement that has no answer yet. Throws Failure if it waits for another connection of this program,
// be it through others, and that one rests in its transaction.
void refuseToWaitForOwnRead(const PGconn*);

}  // namespace vr::sql
