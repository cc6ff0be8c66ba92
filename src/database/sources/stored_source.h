// A table source as it is stored, whatever its kind and whichever of the three forms it comes in.
#pragma once
#include <string>

#include "database/access/registry/server_log_on.h"
#include "database/drivers/driver_api.h"

namespace vr {

struct StoredSource {
  uint32_t id = 0;
  TableKind tableType = TableKind::Recurring;
  uint16_t subType = 0, fieldCount = 0, indexCount = 0, parameterCount = 0;
  std::string driverName, tableName, fileName, folder, relativeFolder, relativeLocation;

  // The dictionary file or the directory in which the table lies.
  std::string containerPath, containerRelativeFolder;
  std::string internalAlias;      // It names the table in a dictionary file.
  std::string user, connectText;  // They open a directory.
  DBLogOnTexts logOn;             // It opens a server.
};

}  // namespace vr
