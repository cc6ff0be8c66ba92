// The records of the report's tables, as the report's database definition delivers them.
#pragma once
#include "database/access/table_info.h"
#include "engine/datasources/record_feed.h"
#include "report/saved/record_layout.h"

namespace vr {

class DBDatabaseDefinition;
class DSReportAnalysis;

// A read that was prepared; it ends with the feed.
class QueryFeed final : public RecordFeed {
 public:
  QueryFeed(DBDatabaseDefinition&, const DSReportAnalysis&);
  ~QueryFeed() override;

  ErrorCode Next(DSRecordStore&, bool& got) override;
  ErrorCode ReadMemos(DSRecordStore&) override;
  uint32_t GetPosition() const override;

 private:
  // A record holds a reference to the value.
  struct Memo {
    DBFieldHandle column;
    FieldPlace slot;
    uint16_t index;                             // in the record's list
    std::string reference = {}, contents = {};  // of the last record
  };

  DBDatabaseDefinition& database_;
  std::vector<Memo> memos_;
  uint32_t lastSequence_ = UINT32_MAX;
};

}  // namespace vr
