// What the driver's handles stand for.
#pragma once
#include "database/drivers/sql_api.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/query.h"

namespace vr::sql {

// Open tables share the session, so they can finish their reads after its handle has been logged off.
inline std::shared_ptr<Session>& sessionOf(SQLSession handle) {
  return *reinterpret_cast<std::shared_ptr<Session>*>(handle);
}

struct OpenTable {
  // Throws Failure when the table is in no query.
  Query& runningQuery() const {
    if (!query) throw Failure(DriverCode::Failed, textId::sqlBadRequest, {table.name});
    return *query;
  }

  std::shared_ptr<Session> session;
  Table table;
  std::vector<Column> columns;
  FieldType timestamps = FieldType::DateTime;  // What its timestamps are described as.
  LetterCase letterCase = LetterCase::Counts;  // How the report compares texts.

  // While it is read: the query that it shares with the other tables of its group, and its place there.
  std::shared_ptr<Query> query;
  size_t position = 0;
  // Whether the group's first table is read record by record. Otherwise it is looked up.
  bool drivesRead = false;
};

inline OpenTable& tableOf(SQLDataFile handle) {
  return *reinterpret_cast<OpenTable*>(handle);
}

}  // namespace vr::sql
