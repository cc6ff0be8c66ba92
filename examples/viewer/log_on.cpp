#include "viewer/log_on.h"

#include <array>
#include <set>

#include "client/Database.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "viewer/subreports.h"

using namespace vr::client;

// A table may also fail by itself, and who has cancelled is not asked again. Where one has logged on, the
// others are still tried: those of a dictionary log on by themselves, with the same password.
using FailedLogOns = std::set<std::array<std::string, 4>>;

static void logOn(const Report& report, FailedLogOns& failed) {
  for (const DatabaseTable& table : report.Database().Tables()) {
    const std::string user = table.LogOnUserID();
    const std::array server{table.DllName(), table.LogOnServerName(), table.LogOnDatabaseName(), user};
    if (!user.empty() && !failed.contains(server) && !table.TestConnectivity()) failed.insert(server);
  }
  for (const SubreportObject& subreport : subreportsOf(report)) logOn(subreport.OpenSubreport(), failed);
}

void logOn(const Report& report) {
  FailedLogOns failed;
  logOn(report, failed);
}

void logOnToRead(const Report& report) {
  if (!report.HasSavedData()) logOn(report);
}
