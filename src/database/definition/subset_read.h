// A read of some columns of a report's tables, which leaves the report's own read as it is.
#pragma once
#include <functional>

#include "database/access/read/read.h"

namespace vr {

class DBSubsetRead {
 public:
  // The handles are those of `database`, whose tables and links must stay as they are while this lives. With
  // `progress` the caller can stop a server that takes long to begin. `options` take the place of the
  // report's.
  static ErrorCode Begin(const DBOpenedDatabase& database, std::span<const DBFieldHandle>,
                         std::unique_ptr<DBSubsetRead>&, SQLQueryProgress* progress = nullptr,
                         const DBReportOptions* options = nullptr);

  // Like DBDefIsNextRecordThere.
  bool IsNextThere(uint32_t milliseconds) const;

  // Columns that all lie in the flat record give one record.
  ErrorCode ReadNext(bool& got);
  // A place past the end answers error::notSupported.
  ErrorCode GetValue(size_t column, ValueBytes&);

 private:
  struct Column {
    DBFieldHandle handle = kNoFieldHandle;
    DBColumnInfo info;
    DBFieldPosition position;
  };
  ErrorCode addColumn(const DBOpenedDatabase& source, DBFieldHandle);

  std::unique_ptr<DBOpenedDatabase> copy_;
  std::vector<Column> columns_;
  std::vector<std::byte> flat_, recurring_;
  bool onlyFlat_ = false, flatDelivered_ = false;
};

// Visits the column's values in the first records, null ones too, until `visit` answers false. `sawAll` tells
// whether there are no more records.
ErrorCode DBBrowseValues(DBOpenedDatabase&, DBFieldHandle, uint32_t mostRecords,
                         const std::function<bool(const ValueBytes&)>& visit, bool& sawAll,
                         const DBReportOptions* options = nullptr);

}  // namespace vr
