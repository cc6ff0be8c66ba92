// What a DBDatabaseDefinition holds beside its opened database. Only its own files include this.
#pragma once
#include "database/access/opened_database.h"
#include "database/definition/column_index.h"
#include "database/definition/database_definition.h"
#include "database/definition/read_cancel.h"
#include "database/definition/subset_read.h"

namespace vr {

struct DBDatabaseDefinition::Work {
  std::string reportPath;
  DBColumnIndex columns;

  DBReadCancel cancel;
  uint32_t readNumber = 0;                           // of the latest read
  std::optional<SQLQueryProgress*> callersProgress;  // See SetCancelCallback. Without it, `cancel` waits.
  std::unique_ptr<DBSubsetRead> subset;
};

}  // namespace vr
