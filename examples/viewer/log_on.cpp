#include "viewer/log_on.h"

#include <array>
#include <set>

#include "client/Database.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/ReportObject.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SubreportObject.h"

using namespace vr::client;

// Each is tried once: a table may also fail by itself, and who has cancelled is not asked again.
using TriedLogOns = std::set<std::array<std::string, 4>>;

static void logOn(const Report& report, TriedLogOns& tried) {
  for (const DatabaseTable& table : report.Database().Tables())
    if (const std::string user = table.LogOnUserID();
        !user.empty() &&
        tried.insert({table.DllName(), table.LogOnServerName(), table.LogOnDatabaseName(), user}).second)
      table.TestConnectivity();
  for (const Section& section : report.Sections())
    for (const Object& object : section.ReportObjects())
      if (const auto subreport = object.as<SubreportObject>()) logOn(subreport.OpenSubreport(), tried);
}

void logOn(const Report& report) {
  TriedLogOns tried;
  logOn(report, tried);
}

void logOnToRead(const Report& report) {
  if (!report.HasSavedData()) logOn(report);
}
