// How the driver for the host's commands reads a command of a data environment.
//
// A command without groups and children is read by its own text. For others the text tells the whole tree:
//
//   SHAPE {SELECT * FROM customers} AS "Customers"
//   APPEND ({SELECT * FROM orders} AS "Orders" RELATE "id" TO "customer") AS "Orders"
//
//   SHAPE {SELECT * FROM customers} AS "Customers" COMPUTE "Customers" BY "country"
//
// A grouped command with children has the first form in brackets in place of {...}.
#pragma once
#include "designer/database/environment/environment_file.h"

namespace vr {

// The text that tells a command's whole tree. Empty for a command that is read by its own text. Nothing when
// commands are each other's parents, or too many.
std::optional<std::string> DeGetShapeText(const DataEnvironmentRecord&, const DeCommand&);
// The own text of a command as SQL. That of a table is its name.
std::string DeGetSql(DeCommandType, const std::string& text);

}  // namespace vr
