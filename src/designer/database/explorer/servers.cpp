#include "designer/database/explorer/servers.h"

#include <algorithm>

#include "database/access/registry/driver_registry.h"
#include "database/access/registry/log_on.h"
#include "database/access/registry/shown_server_type.h"
#include "designer/database/choosers/table_names.h"
#include "designer/database/explorer/installer_api.h"
#include "designer/database/explorer/kept_sources.h"
#include "framework/app/message.h"
#include "framework/base/path.h"
#include "framework/options/options_store.h"
#include "platform/system/library.h"
#include "platform/system/names.h"
#include "platform/window/message_box.h"
#include "platform/window/window.h"

namespace vr {
namespace {

constexpr char kDataSourceDriver[] = "XQSODBC.DLL", kCubeDriver[] = "XQOESBSE.DLL";
// The type of a data source's server without its name. The driver suggests none then, and the user gives it a
// file.
constexpr char kNamelessDataSource[] = "ODBC - ";

// ---- Logging on

// The node that stands for the server: the node itself, or the one above a table.
ExplorerNode& serverNodeOf(ExplorerNode& node) {
  for (ExplorerNode* server = &node; server; server = server->GetParent())
    if (server->GetKind() == ExplorerNodeKind::Server || server->GetKind() == ExplorerNodeKind::BridgeSource)
      return *server;
  return node;
}

struct NodeLogOn {
  std::shared_ptr<DBSession> session;
  bool isNew = false;
};

ErrorCode logOnAgain(const ExplorerNode& server, const std::string& driver, NodeLogOn& result) {
  DBServerLogOn logOn;
  logOn.Update(server.GetLogOn());
  DBSessionAnswer answer;
  const DBSessionRequest request = {.strict = !logOn.userId.empty(), .connectBuffer = server.GetData()};
  if (auto e = DBRegistryLogOnSession(driver, logOn, request, answer)) return e;
  result = {answer.session, !answer.reused};
  return 0;
}

ErrorCode logOnAnew(const ExplorerNode& server, const std::string& driver, NodeLogOn& result) {
  DBClientLogOn client = {.driverName = driver};
  client.logOn.serverType = server.GetPropertyText(ExplorerProperty::ServerType);
  const std::vector<DBSessionEntry> before = DBRegistry().ListSessions();
  DBSessionHandle handle = kNoSession;
  if (auto e = DBLogOnAnew(client, handle)) return e;
  result = {DBRegistry().LookupSession(handle),
            std::ranges::find(before, handle, &DBSessionEntry::handle) == before.end()};
  return 0;
}

void setUnlessEmpty(ExplorerNode& node, ExplorerProperty key, const std::string& value) {
  if (!value.empty()) node.SetProperty(key, value);
}

// In the log-on's dialog the user may have named another server. A node that is called like its own, or like
// its file, stands for that one from then on, and a data source gets a new node in its folder. A favorite
// keeps its name.
void followServer(ExplorerNode& server, const std::string& name) {
  const std::string before = server.GetPropertyText(ExplorerProperty::Server);
  if (before.empty() || name.empty() || equalNames(name, before) || server.IsFavorite()) return;
  if (server.GetName() != before) {
    if (server.GetName() == fileNameOf(before)) server.SetName(fileNameOf(name));
    return;
  }
  server.SetName(name);
  ExplorerNode* const folder = server.GetParent();
  if (!folder || folder->GetRole() != ExplorerRole::Odbc) return;
  SetDataSource(folder->AddSortedChild(std::make_unique<ExplorerNode>(ExplorerNodeKind::Server, before)),
                before);
}

void rememberSession(ExplorerNode& server, const DBSession& session) {
  followServer(server, session.logOn.serverName);
  for (const std::string& name :
       {session.logOn.serverName, session.logOn.database, DBShownServerType(session.logOn.serverType)})
    if (server.GetName().empty()) server.SetName(name);
  setUnlessEmpty(server, ExplorerProperty::ServerType, session.logOn.serverType);
  setUnlessEmpty(server, ExplorerProperty::Server, session.logOn.serverName);
  setUnlessEmpty(server, ExplorerProperty::Database, session.logOn.database);
  setUnlessEmpty(server, ExplorerProperty::UserName, session.logOn.userId);
  if (server.GetSourceType() == ExplorerSourceType::Unknown) server.SetSourceType(ExplorerSourceType::Server);
  if (session.connectBuffer && session.connectBuffer != server.GetData())
    server.SetData(session.connectBuffer);
  server.session = session.handle;
}

void setServer(ExplorerNode& node, const char* driver, const std::string& type, const std::string& name) {
  node.SetProperty(ExplorerProperty::DriverName, driver);
  node.SetProperty(ExplorerProperty::ServerType, type);
  node.SetProperty(ExplorerProperty::Server, name);
  node.SetSourceType(ExplorerSourceType::Server);
}

// ---- What the drivers offer

// What stands before a server's name in its type, as in "ODBC - Shop". Drivers tell the type of any server
// that is named to them, so this one is named like a type. Empty when the driver's types hold no names.
std::string typePrefixOf(PhysSQLDriver& driver, const std::string& serverType) {
  std::vector<std::string> types;
  if (driver.SQLFetchDatabaseName(serverType, types) || types.size() != 1) return {};
  std::string& prefix = types.front();
  if (!prefix.ends_with(serverType)) return {};
  prefix.resize(prefix.size() - serverType.size());
  return serverType.starts_with(prefix) ? prefix : std::string();
}

// Null when there is such an entry already. The entries of an only driver are servers. With a prefix they are
// shown by their names alone; without one, the log-on asks for the server.
ExplorerNode* addServerEntry(ExplorerNode& parent, const std::string& driver, const std::string& serverType,
                             bool isOnlyDriver, std::string_view prefix) {
  const bool namesServer = !prefix.empty() && serverType.starts_with(prefix);
  std::string name = namesServer ? serverType.substr(prefix.size()) : DBShownServerType(serverType);
  const ExplorerNodeKind kind =
      parent.GetKind() == ExplorerNodeKind::BridgeSource
          ? ExplorerNodeKind::BridgeSource
          : (isOnlyDriver ? ExplorerNodeKind::Server : ExplorerNodeKind::DriverEntry);
  if (parent.FindChild(kind, name)) return nullptr;
  auto entry = std::make_unique<ExplorerNode>(kind, name);
  entry->SetProperty(ExplorerProperty::DriverName, driver);
  entry->SetProperty(ExplorerProperty::ServerType, serverType);
  if (namesServer) entry->SetProperty(ExplorerProperty::Server, std::move(name));
  entry->SetSourceType(ExplorerSourceType::Server);
  return &parent.AddSortedChild(std::move(entry));
}

// Several names of one driver get a group, which is called by what they have before their first "(".
ExplorerNode& groupForNames(ExplorerNode& folder, const std::vector<std::string>& names) {
  const size_t end = names.front().find('(');
  if (names.size() < 2 || end == 0 || end == std::string::npos) return folder;
  const std::string name = DBShownServerType(names.front().substr(0, end));
  if (ExplorerNode* group = folder.FindChild(ExplorerNodeKind::DriverEntry, name)) return *group;
  return folder.AddSortedChild(std::make_unique<ExplorerNode>(ExplorerNodeKind::DriverEntry, name));
}

// Lists what the drivers offer without logging on: who wants to see what there is need not log on anywhere.
// `added` gets the new ones.
ErrorCode addDriverEntries(ExplorerNode& folder, const std::vector<std::string>& drivers,
                           std::vector<ExplorerNode*>& added) {
  ErrorCode result = 0;
  for (const std::string& name : drivers) {
    std::shared_ptr<PhysSQLDriver> driver;
    std::vector<std::string> serverTypes;
    if (DBRegistry().GetDriver(name, driver)) continue;
    if (auto e = driver->SQLFetchDatabaseName({}, serverTypes)) result = e;
    if (serverTypes.empty()) continue;
    const bool isOnlyDriver = drivers.size() == 1;
    ExplorerNode& parent = isOnlyDriver ? folder : groupForNames(folder, serverTypes);
    const std::string prefix = isOnlyDriver ? typePrefixOf(*driver, serverTypes.front()) : "";
    for (const std::string& serverType : serverTypes)
      if (ExplorerNode* entry = addServerEntry(parent, name, serverType, isOnlyDriver, prefix))
        added.push_back(entry);
  }
  return result;
}

// The data sources of the SQL driver have a folder of their own, and cubes are there only for choosing.
bool isOfferedFor(const DataExplorerTask& task, const std::string& driver) {
  const std::string name = lowerName(driver);
  if (DBDriverFamilyOf(name) != DBDriverFamily::Server || name.find("odbc") != name.npos) return false;
  return task.chooseOnly || (name.find("olap") == name.npos && name.find("esbse") == name.npos);
}

ErrorCode createDataSource(const DataExplorerTask& task) {
  const Library installer{kInstallerLibrary};
  auto* const create = installer.entry<SQLCreateDataSourceEntry>("SQLCreateDataSource");
  if (!create) return QMSetError(error::physicalDatabaseNotFound);
  return create(task.owner ? task.owner->handle() : 0, nullptr) ? ErrorCode{}
                                                                : QMSetError(error::userCancelled);
}

// The new server has no name before the log-on, and stays only after a good one.
ErrorCode connectToFile(ExplorerNode& folder, const DataExplorerTask& task) {
  ExplorerNode& server = folder.AddChild(std::make_unique<ExplorerNode>(ExplorerNodeKind::Server));
  server.SetProperty(ExplorerProperty::DriverName, kDataSourceDriver);
  server.SetProperty(ExplorerProperty::ServerType, kNamelessDataSource);
  const ErrorCode result = OpenServerNode(server, task, ExplorerAction::Open);
  if (result)
    folder.RemoveChild(server);
  else
    server.expanded = server.GetChildCount() > 0;
  return result;
}

// ---- Tables

using TableNodes = std::vector<std::unique_ptr<ExplorerNode>>;

void addNodes(ExplorerNode& parent, TableNodes nodes) {
  const DatabaseOptionsGroup& options = GetDatabaseOptions();
  if (options.SortTableNames)
    return parent.AddSortedChildren(std::move(nodes), /*byDescription=*/options.DisplayDBFieldBy == 1);
  for (auto& node : nodes) parent.AddChild(std::move(node));
}

}  // namespace

void SetDataSource(ExplorerNode& node, const std::string& name) {
  setServer(node, kDataSourceDriver, kNamelessDataSource + name, name);
}

void SetCubes(ExplorerNode& node, const std::string& path) {
  setServer(node, kCubeDriver, {}, path);  // The driver knows its type.
}

ErrorCode FillCurrentConnections(ExplorerNode& folder, const DataExplorerTask&, ExplorerAction) {
  for (const DBSessionEntry& entry : DBRegistry().ListSessions()) {
    const std::shared_ptr<DBSession> session = DBRegistry().LookupSession(entry.handle);
    if (!session) continue;
    ExplorerNode& server = folder.AddChild(std::make_unique<ExplorerNode>(ExplorerNodeKind::Server));
    server.SetProperty(ExplorerProperty::DriverName, entry.driverName);
    rememberSession(server, *session);
  }
  return 0;
}

ErrorCode FillOdbcDataSources(ExplorerNode& folder, const DataExplorerTask& task, ExplorerAction action) {
  if (action == ExplorerAction::ConnectOption) return connectToFile(folder, task);
  if (action == ExplorerAction::NewConnection)
    if (auto e = createDataSource(task)) return e;
  std::vector<ExplorerNode*> added;
  const ErrorCode result = addDriverEntries(folder, {kDataSourceDriver}, added);
  // Who has just made a data source wants its tables.
  if (action == ExplorerAction::NewConnection && added.size() == 1)
    added[0]->expanded = !OpenServerNode(*added[0], task, ExplorerAction::Open);
  folder.AddConnectOptionChild(textId::connectWithFileSource);
  folder.AddNewConnectionChild(textId::createDataSource);
  return result;
}

ErrorCode FillMoreDataSources(ExplorerNode& folder, const DataExplorerTask& task, ExplorerAction) {
  std::vector<std::string> drivers = DBRegistry().ListDrivers();
  std::erase_if(drivers, [&](const std::string& driver) { return !isOfferedFor(task, driver); });
  std::vector<ExplorerNode*> added;
  return addDriverEntries(folder, drivers, added);
}

ErrorCode OpenDriverEntry(ExplorerNode& entry, const DataExplorerTask& task, ExplorerAction action) {
  const std::string* const driver = entry.GetOwnProperty(ExplorerProperty::DriverName);
  if (!driver) return 0;  // It is a group, which has its entries from the start.
  // This driver has two ways to connect, so its entry first offers both as actions.
  if (entry.GetChildCount() == 0 && lowerName(*driver).find("oledb") != std::string::npos) {
    entry.AddConnectOptionChild();
    entry.AddNewConnectionChild();
    return 0;
  }
  ExplorerNode& server = entry.AddChild(std::make_unique<ExplorerNode>(ExplorerNodeKind::Server));
  DBSessionHandle handle = kNoSession;
  const ErrorCode result = task.mode == DataExplorerTask::Mode::LogOn ? LogOnNode(server, handle)
                                                                      : OpenServerNode(server, task, action);
  if (result) {
    entry.RemoveChild(server);
    return result;
  }
  entry.AddNewConnectionChild();
  server.expanded = server.GetChildCount() > 0;
  return 0;
}

ErrorCode OpenServerNode(ExplorerNode& node, const DataExplorerTask&, ExplorerAction) {
  std::vector<SQLTableName> tables;
  const auto list = [&](DBSessionHandle handle) {
    const std::shared_ptr<DBSession> session = DBRegistry().LookupSession(handle);
    return session ? ListServerTables(*session, tables) : QMSetError(error::serverNotOpened);
  };
  DBSessionHandle handle = kNoSession;
  if (auto e = LogOnNode(node, handle)) return e;
  if (list(handle)) {  // The session may be an older one that was lost, and is dropped now.
    QMClearError();
    if (auto e = LogOnNode(node, handle)) return e;
    if (auto e = list(handle)) return e;
  }
  AddTableNodes(node, ExplorerSourceType::Server, std::move(tables));
  return 0;
}

ErrorCode LogOnNode(ExplorerNode& node, DBSessionHandle& handle) {
  ExplorerNode& server = serverNodeOf(node);
  const std::string driver = server.GetPropertyText(ExplorerProperty::DriverName);
  if (driver.empty() || !server.GetProperty(ExplorerProperty::ServerType))
    return QMSetError(error::physicalDatabaseNotFound);  // The file of a favorite is damaged.
  NodeLogOn logOn;
  const bool isKnown = !server.GetPropertyText(ExplorerProperty::Server).empty();
  if (auto e = (isKnown ? logOnAgain : logOnAnew)(server, driver, logOn)) return e;

  // The user has logged on, and stays so until they log off.
  logOn.session->keep = true;
  handle = logOn.session->handle;
  rememberSession(server, *logOn.session);
  if (logOn.isNew) AddToHistory(server);
  // Only servers of this type confirm a log-on by a message.
  if (logOn.session->logOn.serverType == resourceText(textId::essbaseServer))
    QMMessageBoxIds(textId::logOnServer, textId::loggedOn, MB_OK | MB_ICONINFORMATION,
                    resourceText(textId::olapServer));
  return 0;
}

ErrorCode LogOffServerNode(const ExplorerNode& node) {
  return DBLogOffSession(node.FindSession());
}

void AddTableNodes(ExplorerNode& parent, ExplorerSourceType type, std::vector<SQLTableName> tables) {
  const std::string tableType = resourceText(textId::tablesGroup);
  const std::string procedureType = resourceText(textId::storedProceduresGroup);
  TableNodes nodes, procedures;
  nodes.reserve(tables.size());
  for (SQLTableName& table : tables) {
    const bool isProcedure = table.kind == TableKind::StoredProcedure;
    auto node = std::make_unique<ExplorerNode>(ExplorerNodeKind::Table, table.location);
    node->SetDescription(std::move(table.description));
    node->tableKind = table.kind;
    node->SetProperties({{ExplorerProperty::TableName, std::move(table.location)},
                         {ExplorerProperty::TableType, isProcedure ? procedureType : tableType}});
    (isProcedure ? procedures : nodes).push_back(std::move(node));
  }
  parent.optionsChangeCount = GetDatabaseOptions().changeCount;
  if (parent.GetSourceType() != type) parent.SetSourceType(type);
  if (procedures.empty()) return addNodes(parent, std::move(nodes));
  if (nodes.empty()) return addNodes(parent, std::move(procedures));

  const auto addGroup = [&](const std::string& name) -> ExplorerNode& {
    return parent.AddChild(std::make_unique<ExplorerNode>(ExplorerNodeKind::TableGroup, name));
  };
  addNodes(addGroup(tableType), std::move(nodes));
  addNodes(addGroup(procedureType), std::move(procedures));
}

}  // namespace vr
