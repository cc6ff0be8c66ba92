// The records of the report's tables, as the report's database definition delivers them.
#pragma once
#include <string>
#include <vector>

#include "database/access/read/read_buffers.h"
#include "database/access/table_info.h"
#include "engine/datasources/record_feed.h"
#include "report/saved/record_layout.h"

namespace vr {

class DBDatabaseDefinition;
class DSReportAnalysis;

// The columns whose slots in a record only refer to their values.
class MemoColumns {
 public:
  // The columns that are known before reading, or those of each record.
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
  QueryFeed(DBDatabaseDefinition&, const DSReportAnalysis&);
  ~QueryFeed() override;

  // The records of an older report were laid out without the database. Otherwise, a table may have been
  // verified since, and former totals have kept their columns in use until now. Then each column, and each
  // summary that the server computes, is moved to its place. A query that does not deliver the groups that
  // were laid out answers error::fieldNotInRecord.
  ErrorCode MoveColumns(const DSReportAnalysis&);
  bool MovesColumns() const { return !moves_.empty(); }
  // The columns that are known before reading go to their places in the data source's record of these.
  void MoveConstants(std::span<const std::byte> delivered, RecordBytes& record) const {
    move(delivered, /*flat=*/true, record);
  }

  ErrorCode Next(DSRecordStore&, bool& got) override;
  // Whether Next can answer soon. Otherwise the windows get their turn, and the same is asked again.
  bool IsNextThere() const;
  ErrorCode ReadMemos(DSRecordStore& record) override { return memos_.Read(record); }
  ErrorCode KeepForLater() override;
  uint32_t GetPosition() const override;

 private:
  struct Move {
    DBFieldPosition from;
    FieldPlace to;
  };
  // `flat`: the columns that are known before reading, and not those of each record.
  void move(std::span<const std::byte> delivered, bool flat, RecordBytes& record) const;

  DBDatabaseDefinition& database_;
  MemoColumns memos_;
  const bool servesWindows_;  // while its server is busy
  std::vector<Move> moves_;
  RecordBytes delivered_;
};

}  // namespace vr
