/*
 * Keeps rows in memory and offers them through a callback, which starts from the first row at each
 * call.
 */
#include "support/memory_rows.h"

namespace vr {

MemoryRows makeRows(std::vector<DBColumnInfo> columns, std::vector<std::vector<ValueBytes>> rows) {
  auto forEachRow = [width = columns.size(), rows = std::move(rows)](const MemoryRows::Visit& visit) {
    std::vector<const void*> values(width);
    for (const std::vector<ValueBytes>& row : rows) {
      // A row shorter than the columns throws at this point; values beyond the last column are
      // ignored.
      for (size_t i = 0; i < width; ++i) values[i] = row.at(i).data();
      if (auto e = visit(values)) return e;
    }
    return ErrorCode();
  };
  return {std::move(columns), std::move(forEachRow)};
}

}  // namespace vr
