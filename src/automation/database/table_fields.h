#pragma once
#include "automation/database/tables.h"
#include "report/fields/database_field.h"
#include "served/IDatabaseFieldDefinitions.h"

namespace vr {

// The columns of a table, as they were when they were first asked for; or only those that a link joins.
class CMDatabaseFieldDefinitions
    : public AboutDatabase<Collection<CMDatabaseFieldDefinitions, IDatabaseFieldDefinitions>> {
 public:
  CMDatabaseFieldDefinitions(DBDatabaseDefinition& database, uint16_t table,
                             std::optional<std::vector<uint16_t>> joined = {})
      : AboutDatabase(database), table_(table), joined_(std::move(joined)) {}

  Kept<CMDatabaseTable> Parent() const { return makeKept<CMDatabaseTable>(database(), table_); }
  int32_t Count();
  Result<RDDatabaseFieldDefinition*> Item(int32_t index);
  Result<RDDatabaseFieldDefinition*> GetItemByName(
      std::string name);  // The letter case counts. Null without a name.

 private:
  const std::vector<DBColumnInfo>& columns();

  uint16_t table_;
  std::optional<std::vector<uint16_t>> joined_;
  std::optional<std::vector<DBColumnInfo>> columns_;
};

}  // namespace vr
