// The text of a command, as one query. It is SQL, or tells how several queries make a tree:
//
//   SHAPE {customers} APPEND ({orders} AS c RELATE id TO customer)     each customer with his orders
//   SHAPE {customers} AS c COMPUTE c BY country                        customers in groups
//
// A query in braces can itself be such a text, in brackets. Names may stand in quotes or square brackets;
// before SHAPE there may be "(C)" or "(O)", which stored reports can have and which means nothing here. A
// child's name may also follow its brackets.
//
// The tree becomes a table with a row for each leaf, in the order of the tree. A parent without children
// keeps a row. The columns of a child c are called "c-total". With groups those by which it is grouped come
// first, and all others are called after c. The groups of a child only order its rows.
#pragma once
#include "plugins/database/common/sql/connection.h"

namespace vr::sql {

struct Command {
  std::string query;
  std::vector<Column> columns;
};

// Throws Failure for a text that is none of these, that names a missing column, or that the database refuses.
Command openCommand(Connection&, std::string_view text);

}  // namespace vr::sql
