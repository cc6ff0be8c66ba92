// A cube as a table. Each dimension is a column that shows members; each of its generations is one that shows
// those above them, "Region, Gen 2"; and one more column has the values. A row is one combination of the
// members that the report has selected.
#pragma once
#include "database/drivers/sql_blocks_api.h"
#include "plugins/database/common/sql/select.h"
#include "plugins/olap/common/server/cube_session.h"

namespace vr::olap_server {

struct CubeColumn {
  std::string name;
  std::optional<uint32_t> dimension;  // Nothing for the values.
  uint16_t generation = 0;            // 0 for the dimension itself.
};
std::vector<CubeColumn> columnsOf(const Outline&);

// Adds the table, without rows.
void addCubeTable(const Outline&, const std::string& name, sql::MemoryDatabase&);
// Says which fields are dimensions and generations.
void describeCubeTable(const Outline&, TableDescription&);

// Adds a row for each combination that the fields' member records select. Throws Failure.
//
// A dimension that is read shows its selected members, and its top member when there are none. Where only
// generations of it select something, a member gives way to those selected below it, so that totals count no
// value twice; without any selection they show all members of the deepest one. Other dimensions do not
// matter.
void addCubeRows(const Outline&, const TableDescription&, const SQLOpenOptions&, sql::MemoryDatabase&);

}  // namespace vr::olap_server
