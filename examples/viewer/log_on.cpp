#include "viewer/log_on.h"

#include <algorithm>
#include <array>
#include <map>
#include <optional>
#include <set>

#include "client/Database.h"
#include "client/DatabaseFieldDefinition.h"
#include "client/DatabaseFieldDefinitions.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/FieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/matching_log_ons.h"
#include "platform/window/message_watch.h"
#include "viewer/has_records.h"
#include "viewer/subreports.h"

using namespace vr::client;

LogOnCancelled::LogOnCancelled() : Failure(vr::E_ABORT, "") {}

static bool canOpen(const DatabaseTable& table) {
  const vr::MessageWatch watch;
  bool opens = false;
  try {
    opens = table.TestConnectivity();
  } catch (const Failure&) {  // A driver that cannot test a table may still read it.
  }
  if (watch.HasCancelled()) throw LogOnCancelled();
  return opens;
}

static bool isUsed(const DatabaseTable& table) {
  for (const DatabaseFieldDefinition& field : table.Fields())
    if (field.as<FieldDefinition>().UseCount() > 0) return true;
  return false;
}

// Whether the table has gone from a database that still opens. Where the report uses it, that throws.
static bool hasGone(const DatabaseTable& table) {
  constexpr int32_t kTableNotOpened = 2;
  int32_t state = 0;
  try {
    table.CheckDifferences(state);
  } catch (const Failure&) {
    if (state == kTableNotOpened && isUsed(table)) throw;
  }
  return state == kTableNotOpened;
}

// The users that a report and its subreports name, by driver, server and database.
using NamedUsers = std::map<std::array<std::string, 3>, std::set<std::string>>;

static void collectUsers(const Report& report, NamedUsers& users) {
  for (const DatabaseTable& table : report.Database().Tables())
    if (const std::string user = table.LogOnUserID(); !user.empty())
      users[{table.DllName(), table.LogOnServerName(), table.LogOnDatabaseName()}].insert(user);
  for (const SubreportObject& subreport : subreportsOf(report))
    collectUsers(subreport.OpenSubreport(), users);
}

static bool namesSeveralUsers(const Report& report) {
  NamedUsers users;
  collectUsers(report, users);
  return std::ranges::any_of(users, [](const auto& of) { return of.second.size() > 1; });
}

static bool hasParameters(const Report& report) {
  return report.ParameterFields().Count() > 0 ||
         std::ranges::any_of(subreportsOf(report), [](const SubreportObject& subreport) {
           return hasParameters(subreport.OpenSubreport());
         });
}

// Whether the last trial on each server has succeeded. After a failure, be it the server's or only that of a
// table that has gone, its other tables are not tried: the user is told once, and a password that he has
// given serves them all. After a success those with a user are still tried, because each table of a
// dictionary logs on by itself, with that password. A server may also be a file, which the user may find
// elsewhere.
using TriedLogOns = std::map<std::array<std::string, 4>, bool>;

static void logOn(const Report& report, LogOnTo servers, bool needsTables, TriedLogOns& tried) {
  for (const DatabaseTable& table : report.Database().Tables()) {
    const std::string name = table.LogOnServerName(), user = table.LogOnUserID();
    const std::array server{table.DllName(), name, table.LogOnDatabaseName(), user};
    if (user.empty() && (name.empty() || servers == LogOnTo::ThoseWithUsers)) continue;
    const auto known = tried.find(server);
    const bool isNew = known == tried.end(), isLoggedOn = user.empty() || (!isNew && known->second);
    const bool isTried = isNew || (known->second && !user.empty());
    // canOpen tells the user of a table that has gone, even if the report does not use it; hasGone does not,
    // but needs the password, for which only canOpen asks. So hasGone comes first where one is logged on.
    if (isLoggedOn && (needsTables || (isTried && !isUsed(table))) && hasGone(table)) continue;
    if (isTried) tried[server] = canOpen(table);
    if (!isLoggedOn && needsTables) static_cast<void>(hasGone(table));  // throws if the report uses it
  }
  for (const SubreportObject& subreport : subreportsOf(report))
    logOn(subreport.OpenSubreport(), servers, needsTables, tried);
}

void logOn(const Report& report, LogOnTo servers) {
  // A run asks for the values of parameters before it reads. Where a table has gone, the user would answer in
  // vain.
  const bool needsTables = servers == LogOnTo::All && hasParameters(report);
  std::optional<MatchingLogOns> each;  // Where several users of a database are named, each is asked for.
  if (namesSeveralUsers(report)) each.emplace();
  TriedLogOns tried;
  logOn(report, servers, needsTables, tried);
}

void logOnWithRecords(const Report& report) {
  try {
    logOn(report, LogOnTo::ThoseWithUsers);
  } catch (const LogOnCancelled&) {  // The records that the report has may be enough.
  }
}

void logOnToRead(const Report& report) {
  if (!hasRecords(report)) return logOn(report);
  if (!report.HasSavedData()) logOnWithRecords(report);
}
