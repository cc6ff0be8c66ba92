// The way of a report's selected members to the driver that reads its cube.
#pragma once
#include <span>

#include "framework/base/error.h"

namespace vr {

class DBDatabaseDefinition;
class RDFieldDefinition;

// Gives the database what the fields select; those that are no cube's are passed over. It is called before
// the read is described. A member that the outline does not know answers the driver's failure.
ErrorCode HandOverSelections(DBDatabaseDefinition&, std::span<RDFieldDefinition* const>);

// Learns again what the report knows of its cubes' members. A read that has been prepared may have found
// others than its session knew before.
ErrorCode LearnMembersOfRead(DBDatabaseDefinition&);

}  // namespace vr
