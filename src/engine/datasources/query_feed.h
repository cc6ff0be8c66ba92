// The records of the report's tables, as the report's database definition delivers them.
#pragma once
#include <string>
#include <vector>

#include "database/access/table_info.h"
#include "engine/datasources/record_feed.h"
#include "report/saved/record_layout.h"

namespace vr {

class DBDatabaseDefinition;
class DSReportAnalysis;

// The columns whose slots in a record only refer to their values.
class MemoColumns {
 public:
  // Those that are known before reading, or those of each record.
  MemoColumns(DBDatabaseDefinition&, const DSReportAnalysis&, bool beforeReading);

  // Fills the record's list.
  ErrorCode Read(DSRecordStore&);

 private:
  struct Column {
    DBFieldHandle handle;
    FieldPlace slot;
    uint16_t index;                             // in the list
    std::string reference = {}, contents = {};  // of the last record
  };

  DBDatabaseDefinition& database_;
  std::vector<Column> columns_;
  size_t listSize_ = 0;
  uint32_t lastSequence_ = UINT32_MAX;
};

// A read that was prepared; it ends with the feed.
class QueryFeed final : public RecordFeed {
 public:
  QueryFeed(DBDatabaseDefinition& database, const DSReportAnalysis& analysis)
      : database_(database), memos_(database, analysis, false) {}
  ~QueryFeed() override;

  ErrorCode Next(DSRecordStore&, bool& got) override;
  ErrorCode ReadMemos(DSRecordStore& record) override { return memos_.Read(record); }
  uint32_t GetPosition() const override;

 private:
  DBDatabaseDefinition& database_;
  MemoColumns memos_;
};

}  // namespace vr
