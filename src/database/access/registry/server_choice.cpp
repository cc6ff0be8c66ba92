#include "database/access/registry/server_choice.h"

#include <algorithm>

#include "database/access/registry/driver_registry.h"
#include "database/access/registry/log_on.h"
#include "database/access/registry/shown_server_type.h"
#include "database/access/table_record.h"
#include "framework/app/message.h"
#include "framework/options/options_store.h"
#include "platform/window/message_box.h"
#include "platform/window/wait_cursor.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint32_t kOlapLogOnCaption = 17107;  // the id of a text

struct OfferedServers {
  std::vector<DBServerChoice> servers;
  std::optional<bool> logOnAsksForServer;  // The first driver decides this.
};

// A driver that cannot be loaded or asked offers nothing.
void addServersOf(const std::string& driverName, OfferedServers& offered) {
  std::shared_ptr<PhysSQLDriver> driver;
  std::vector<std::string> names;
  if (DBRegistry().GetDriver(driverName, driver) || driver->SQLFetchDatabaseName({}, names)) return;
  if (!offered.logOnAsksForServer) {
    bool asks = false;
    offered.logOnAsksForServer = !driver->SQLLogOnPromptOptions(asks) && asks;
  }
  for (std::string& name : names) offered.servers.push_back({std::move(name), driverName});
}

OfferedServers listOfferedServers(const DBServerChoiceOptions& options) {
  const CWaitCursor waiting;
  OfferedServers offered;
  for (const std::string& name : DBRegistry().ListDrivers()) {
    auto isThis = [&](const std::string& excluded) {
      return DBDriverNamesMatch(excluded, name);
    };
    if (!options.includeOlap && isThis(std::string(kOlapServerDriver))) continue;
    const DBDriverFamily family = DBDriverFamilyOf(name);
    if (family == DBDriverFamily::Server && std::ranges::none_of(options.excludedDrivers, isThis))
      addServersOf(name, offered);
    if (family == DBDriverFamily::Olap && options.includeOlap)
      offered.servers.push_back({resourceText(textId::essbaseServer), name});
  }
  return offered;
}

bool sameServerType(std::string_view a, std::string_view b) {
  return DBCompareNames(a, b, DBNameMatch::IgnoringCase);
}

DBServerLogOn startingLogOn(const std::string& serverType) {
  const DatabaseOptionsGroup& options = GetDatabaseOptions();
  DBServerLogOn logOn;
  logOn.serverType = serverType;
  if (!sameServerType(serverType, options.ServerType)) return logOn;
  // A log-on may name a dictionary for its server, and a data file for its database (DBLogOnTexts).
  logOn.serverName = options.ServerName.empty() ? options.defaultDictionary : options.ServerName;
  logOn.database = options.DatabaseName.empty() ? options.DataFile : options.DatabaseName;
  logOn.userId = options.UserID;
  return logOn;
}

std::vector<DBSessionChoice> sessionChoices() {
  std::vector<DBSessionChoice> choices;
  for (const DBSessionEntry& session : DBRegistry().ListSessions())
    if (session.threadId == currentThreadId())
      choices.push_back({DBSessionChoiceText(session.logOn), session.handle});
  return choices;
}

ErrorCode runTableChooser(CWnd* owner, DBServerTableChooser& chooser, bool& switchWanted) {
  const bool hadSessions = !sessionChoices().empty();
  if (auto e = DBFillSessionChoices(chooser, switchWanted)) return e;
  if (switchWanted) return 0;
  if (!hadSessions) {
    size_t tableCount = 0;
    // When the list fails but the session is there, the user still gets the dialog.
    const ErrorCode listed = chooser.FillTableList(tableCount);
    if (listed && sessionChoices().empty()) return listed;
    if (!listed && tableCount == 1) {
      chooser.TakeOnlyTable();
      return 0;
    }
  }
  return chooser.Run(owner, switchWanted);
}

}  // namespace

ErrorCode DBLogOnServerChoice(CWnd* owner, const DBServerChoiceOptions& options, DBServerChoice& chosen,
                              bool& switchWanted) {
  const OfferedServers offered = listOfferedServers(options);
  for (const DBServerChoice& choice : offered.servers) {
    if (!options.wantedServer || !sameServerType(choice.server, *options.wantedServer)) continue;
    chosen = choice;
    switchWanted = false;
    return 0;
  }
  if (offered.logOnAsksForServer.value_or(false) && !offered.servers.empty()) {
    chosen = {.driverName = offered.servers.front().driverName};
    switchWanted = false;
    return 0;
  }
  size_t position = 0;
  if (auto e = GetDatabaseDialogs().ChooseServer(owner, offered.servers, position, switchWanted)) return e;
  if (switchWanted) return 0;
  if (position >= offered.servers.size()) return QMSetError(error::userCancelled);
  chosen = offered.servers[position];
  return 0;
}

ErrorCode DBLogOnInteractive(bool& switchWanted) {
  bool explored = false;
  const ErrorCode result = GetDatabaseDialogs().ExploreLogOns(explored);
  if (explored) {  // However the user has left it, the sessions say what has been done.
    switchWanted = false;
    return 0;
  }
  if (result) return result;

  DBServerChoiceOptions options = {.includeOlap = true};
  if (GetDatabaseOptions().SkipServerTypeDialog) options.wantedServer = GetDatabaseOptions().ServerType;
  DBServerChoice chosen;
  if (auto e = DBLogOnServerChoice(nullptr, options, chosen, switchWanted)) return e;
  if (switchWanted) return 0;

  DBClientLogOn client = {.driverName = chosen.driverName, .logOn = startingLogOn(chosen.server)};
  DBSessionHandle session = kNoSession;
  if (auto e = DBLogOnAnew(client, session)) return e;
  // Where the driver has asked for the server, only the session knows it.
  const std::string type =
      chosen.server.empty() ? DBRegistry().LookupSession(session)->logOn.serverType : chosen.server;
  const bool isOlap = sameServerType(type, resourceText(textId::essbaseServer));
  QMMessageBoxIds(isOlap ? kOlapLogOnCaption : textId::logOnSqlServer, textId::loggedOn,
                  MB_OK | MB_ICONINFORMATION, DBShownServerType(type));
  return 0;
}

std::string DBSessionChoiceText(const DBLogOnTexts& logOn) {
  const std::string& place = logOn.serverName.empty() ? logOn.database : logOn.serverName;
  return place.empty() ? logOn.userId : logOn.userId + "(" + place + ")";
}

ErrorCode DBFillSessionChoices(DBServerTableChooser& chooser, bool& switchWanted) {
  if (sessionChoices().empty()) {
    switchWanted = chooser.WantsSwitch();
    if (auto e = DBLogOnInteractive(switchWanted)) return e;
    if (switchWanted) return 0;
  }
  chooser.SetSessions(sessionChoices());
  return 0;
}

ErrorCode DBChooseServerTable(CWnd* owner, DBServerTableChooser& chooser, bool& switchWanted) {
  const ErrorCode result = runTableChooser(owner, chooser, switchWanted);
  if (result) switchWanted = false;
  return result;
}

}  // namespace vr
