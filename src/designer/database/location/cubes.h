// What the location dialog does with a table that is a cube.
#pragma once
#include "database/access/opened_database.h"
#include "designer/database/explorer/session.h"

namespace vr {

// The cube's driver logs on anew and asks the user where. The answer is the cube of the same name there, or
// the only one; error::databaseFileNotFound when there is neither.
ErrorCode ChooseOtherCube(const DBTableRecord&, DataExplorerChoice&);

// The tables of names that the cube's server has for its members. It logs on if it must.
ErrorCode ListAliasTables(DBConnectionRecord&, DBTableRecord&, std::vector<std::string>&);

}  // namespace vr
