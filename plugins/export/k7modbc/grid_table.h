// Cross-tabs as one table of a database, where rows have no order. So each has the names of all its groups,
// and a column is called by all that stands above it: "2025 May".
#pragma once
#include <map>

#include "plugins/export/k7modbc/new_table.h"

namespace vr {

class GridTable {
 public:
  void add(const ExportJobInfo&, const ExportReportObjectInfo& grid);  // its rows for the current record
  const std::vector<NewColumn>& columns() const { return columns_; }
  void writeTo(NewTable&);

 private:
  size_t columnCalled(const std::string& name, ExportValueType);

  std::vector<NewColumn> columns_;
  std::map<std::string, size_t> places_;           // of the columns, by their names in small letters
  std::vector<std::map<size_t, KeptValue>> rows_;  // by column
};

}  // namespace vr
