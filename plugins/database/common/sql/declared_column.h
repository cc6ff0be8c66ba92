// What a SQLite column holds, as far as its declaration tells.
#pragma once
#include "plugins/database/common/sql/connection.h"

namespace vr::sql {

Column declaredColumn(std::string name, std::string_view type);  // such as "VARCHAR(20)"; empty: it has none

}  // namespace vr::sql
