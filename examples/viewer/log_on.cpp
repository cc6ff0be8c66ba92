#include "viewer/log_on.h"

#include <algorithm>
#include <array>
#include <map>

#include "client/Database.h"
#include "client/DatabaseFieldDefinition.h"
#include "client/DatabaseFieldDefinitions.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/FieldDefinition.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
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

static bool isUsed(const DatabaseTable& table) {
  for (const DatabaseFieldDefinition& field : table.Fields())
    if (field.as<FieldDefinition>().UseCount() > 0) return true;
  return false;
}

// A table may have gone from a database that still opens.
static void requireTable(const DatabaseTable& table) {
  constexpr int32_t kTableNotOpened = 2;
  int32_t state = 0;
  try {
    table.CheckDifferences(state);
  } catch (const Failure&) {
    if (state == kTableNotOpened && isUsed(table)) throw;
  }
}

static bool hasParameters(const Report& report, vr::VRParameterFieldType type) {
  for (const ParameterFieldDefinition& parameter : report.ParameterFields())
    if (parameter.ParameterType() == type) return true;
  return std::ranges::any_of(subreportsOf(report), [type](const SubreportObject& subreport) {
    return hasParameters(subreport.OpenSubreport(), type);
  });
}

// Whether each server has let somebody in. A table may also fail by itself. Where one has logged on with a
// password, the others are still tried: those of a dictionary log on by themselves, with the same one. A
// server may also be a file, which the user may find elsewhere.
using TriedLogOns = std::map<std::array<std::string, 4>, bool>;

static void logOn(const Report& report, LogOnTo servers, bool needsTables, TriedLogOns& tried) {
  for (const DatabaseTable& table : report.Database().Tables()) {
    const std::string name = table.LogOnServerName(), user = table.LogOnUserID();
    const std::array server{table.DllName(), name, table.LogOnDatabaseName(), user};
    if (user.empty() && (name.empty() || servers == LogOnTo::ThoseWithUsers)) continue;
    // It says more clearly what is wrong than the trial, but may need the password that the trial asks for.
    if (needsTables && user.empty()) requireTable(table);
    const auto known = tried.find(server);
    if (known == tried.end() || (known->second && !user.empty())) tried[server] = canOpen(table);
    if (needsTables && !user.empty()) requireTable(table);
  }
  for (const SubreportObject& subreport : subreportsOf(report))
    logOn(subreport.OpenSubreport(), servers, needsTables, tried);
}

void logOn(const Report& report, LogOnTo servers) {
  // Nobody shall answer a report's questions for nothing. A procedure can't be tried without its values.
  const bool needsTables = servers == LogOnTo::All && hasParameters(report, vr::vrReportParameter) &&
                           !hasParameters(report, vr::vrStoreProcedureParameter);
  TriedLogOns tried;
  logOn(report, servers, needsTables, tried);
}

void logOnToRead(const Report& report) {
  if (!report.HasSavedData()) logOn(report);
}
