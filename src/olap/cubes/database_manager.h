// The component through which all cubes are opened. What it serves stands in component_api.h.
#pragma once
#include <string>

#include "framework/base/error.h"
#include "olap/component_api.h"
#include "platform/com/com_ptr.h"

namespace vr {

namespace OLAPDatabaseManager {

struct Interfaces {
  ComPtr<IOlapDatabaseManager> manager;
  ComPtr<IOlapManagerSetup> setup;
  ComPtr<IOlapDatabaseOpener> opener;
};
// The process shares one component, but in thread-safe mode each call makes its own. Answers
// error::olapManagerNotLoaded, or error::olapManagerInitFailed.
ErrorCode GetInterfaces(Interfaces&);
ErrorCode GetDatabaseTypes(ComPtr<IOlapDatabaseTypes>&);  // or error::olapTypesFailed

struct Request {
  std::string databaseName;
  std::string driverPath;  // the library, perhaps followed by two backslashes and a type of database
  std::string connectionString;
  std::string credentials;  // pairs USR="..." and PWD="..."
  int32_t flags = 0;        // OlapOpenFlags
};
struct Opened {
  ComPtr<IOlapConnection> connection;
  // What the component calls the database from now on. Both may be empty, and hold no password.
  std::string databaseName, connectionString;
};
// The component asks the user for what is missing. Answers error::userCancelled,
// error::olapDatabaseNotOpened with the database's name, or error::olapOpenFailed when it has none.
ErrorCode Connect(const Request&, Opened&);

// Gives a driver that older reports name otherwise its present name. All else in the path stays as it is.
std::string MapDriverName(std::string path);

void ReleaseInterfaces();  // Called when the engine stops. The next use makes them anew.

}  // namespace OLAPDatabaseManager

}  // namespace vr
