#include "viewer/log_on.h"

#include "client/Database.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"

using namespace vr::client;

void logOn(const Report& report) {
  for (const DatabaseTable& table : report.Database().Tables())
    if (!table.LogOnUserID().empty() && !table.TestConnectivity()) return;
}

void logOnToRead(const Report& report) {
  if (!report.HasSavedData()) logOn(report);
}
