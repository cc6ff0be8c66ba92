// The records of a data source that lack what the report needs now, be it columns or records that another
// selection wants. They stay until others have been read: the database may be out of reach, and the change
// may be undone.
#pragma once
#include "engine/datasources/data_source.h"

namespace vr {

struct DSDataSource::FormerRecords {
  Ref<SRSavedRecords> records;
  std::shared_ptr<RecordColumns> columns;
  std::optional<ReadingSelection> selection;
  std::shared_ptr<GroupMembers> members;
  std::shared_ptr<ServerOrder> serverOrder;
  RecordBytes constants;  // the columns that were known before reading
  std::vector<DSMemoValueBuffer> constantMemos;
  DateTime dataDateTime;
  bool isCutShort = false;  // as in ReadingState
};

}  // namespace vr
