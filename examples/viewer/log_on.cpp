#include "viewer/log_on.h"

#include <array>
#include <map>

#include "client/Database.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "platform/window/message_watch.h"
#include "viewer/subreports.h"

using namespace vr::client;

LogOnCancelled::LogOnCancelled() : Failure(vr::E_ABORT, "") {}

static bool canOpen(const DatabaseTable& table) {
  const vr::MessageWatch watch;
  bool opens = false;
  try {
    opens = table.TestConnectivity();
  } catch (const Failure&) {  // Its driver cannot try it, but may read it.
  }
  if (watch.HasCancelled()) throw LogOnCancelled();
  return opens;
}

// Whether each server has let somebody in. A table may also fail by itself. Where one has logged on with a
// password, the others are still tried: those of a dictionary log on by themselves, with the same one. A
// server may also be a file, which the user may find elsewhere.
using TriedLogOns = std::map<std::array<std::string, 4>, bool>;

static void logOn(const Report& report, LogOnTo servers, TriedLogOns& tried) {
  for (const DatabaseTable& table : report.Database().Tables()) {
    const std::string name = table.LogOnServerName(), user = table.LogOnUserID();
    const std::array server{table.DllName(), name, table.LogOnDatabaseName(), user};
    if (user.empty() && (name.empty() || servers == LogOnTo::ThoseWithUsers)) continue;
    const auto known = tried.find(server);
    if (known == tried.end() || (known->second && !user.empty())) tried[server] = canOpen(table);
  }
  for (const SubreportObject& subreport : subreportsOf(report))
    logOn(subreport.OpenSubreport(), servers, tried);
}

void logOn(const Report& report, LogOnTo servers) {
  TriedLogOns tried;
  logOn(report, servers, tried);
}

void logOnToRead(const Report& report) {
  if (!report.HasSavedData()) logOn(report);
}
