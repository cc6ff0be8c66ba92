// The reads of subreports follow each other with queries that differ only in the values that they compare
// with. These values become parameters, so that all of them share one compiled statement.
#pragma once
#include <string>
#include <vector>

#include "plugins/database/common/cells/cell.h"

namespace vr::sql {

struct SharedQuery {
  explicit SharedQuery(const std::string& query);

  std::string text;
  std::vector<cells::Cell> values;  // Their texts stay in the query.
};

}  // namespace vr::sql
