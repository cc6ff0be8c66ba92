// Finding the drivers that a report's tables name. Also: ResolveDrivers.
#pragma once
#include <optional>

#include "database/access/connection_record.h"

namespace vr {

// A table of the older of the two drivers for one kind of file takes the newer, where that is installed.
void DBPreferNewerDrivers(DBConnectionRecord&);
// Does that, and loads each table's driver. Answers the name of the first that cannot be loaded. A table
// whose driver loads lies on a server exactly when that is a server driver; the others stay as they are.
std::optional<std::string> DBResolveDrivers(DBConnectionRecord&);

// Whether its driver is one for OLAP servers.
bool DBIsCubeTable(const DBTableRecord&);

}  // namespace vr
