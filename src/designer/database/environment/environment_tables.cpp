#include "designer/database/environment/environment_tables.h"

#include "database/access/registry/connection_text.h"
#include "database/access/table_driver.h"
#include "database/access/table_names.h"
#include "database/access/tables/choose_tables.h"
#include "database/access/tables/table_places.h"
#include "database/definition/database_definition.h"
#include "database/definition/log_on_services.h"
#include "database/drivers/sql_blocks_api.h"
#include "designer/database/environment/command_text.h"
#include "designer/database/environment/environment_dialog.h"
#include "framework/app/message.h"
#include "platform/com/live_objects.h"
#include "platform/system/names.h"
#include "platform/window/message_box.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "text_ids.h"

namespace vr {
namespace {

// A tree of commands has a text of its own. That of a single one may be the name of a table.
HRESULT getHostCommandText(IDispatch* command, std::string& text) {
  if (DispatchGetProperty(command, "ShapeText", text) == S_OK && !text.empty()) return S_OK;
  if (const HRESULT h = DispatchGetProperty(command, "CommandText", text); h != S_OK) return E_FAIL;
  auto type = int32_t(DeCommandType::Unknown);
  static_cast<void>(
      DispatchGetLong(command, "CommandType", type));  // Without it, the text is taken as it is.
  text = DeGetSql(DeCommandType(type), text);
  return S_OK;
}

// Whoever has designed the connection may have a log-on of his own, with the text's password or another.
std::optional<DBSessionInfo> designUserOf(const DataEnvironmentConnection& connection) {
  IDispatch* const object = connection.object.get();
  DBSessionInfo user;
  if (DispatchGetProperty(object, "DesignUserName", user.user) != S_OK || user.user.empty()) return {};
  if (DispatchGetProperty(object, "DesignPassword", user.password) != S_OK)
    user.password = DBParseOleDbConnectString(connection.text).password;
  return user;
}

DBTablePrivateData commandData(const std::string& text) {
  return {kSQLCommandTextData, text + '\0'};
}

std::string freeAlias(const DBDatabaseDefinition& database, std::string alias) {
  while (DBFindTableRecord(database.GetOpenedDatabase().Connection(), alias)) alias += "_1";
  return alias;
}

HRESULT addCommandTable(RDReportDocument& document, const DataEnvironmentItem& command,
                        const DataEnvironments& project) {
  std::string name;
  if (const HRESULT h = DispatchGetProperty(command.object.get(), "Name", name); failed(h)) return h;
  DataEnvironmentConnection connection;
  if (const HRESULT h = GetDataEnvironmentConnection(command, project.connections, connection); failed(h))
    return h;
  return MakeAdoSourceFromConnection(document, connection, command.object.get(),
                                     command.environment + '_' + name);
}

HRESULT commandsOf(RDReportDocument* document, IDispatch* components, DataEnvironments& project) {
  if (!document || !components) return E_INVALIDARG;
  if (const HRESULT h = EnumDataEnvironmentCommands(components, project); failed(h)) return h;
  return project.commands.empty() ? E_INVALIDARG : S_OK;
}

// The command of the environment of which one of these properties has the value; null when there is none.
const DataEnvironmentItem* findHostCommand(const DataEnvironments& project, std::string_view environment,
                                           std::string_view value,
                                           std::initializer_list<std::string_view> properties) {
  for (const DataEnvironmentItem& command : project.commands) {
    if (command.environment != environment) continue;
    for (const std::string_view property : properties) {
      std::string text;
      if (DispatchGetProperty(command.object.get(), property, text) == S_OK && text == value) return &command;
    }
  }
  return nullptr;
}

// ---- Trees of commands

// The driver for commands also takes a mark before the word (plugins/database/x2sado/command.h).
bool isShapeText(std::string_view text) {
  constexpr size_t kLeast = 7;  // The word alone is no command: a blank and something more must follow.
  if (text.size() < kLeast) return false;
  for (const std::string_view mark : {"(C)", "(O)"}) {
    if (!equalNames(text.substr(0, mark.size()), mark)) continue;
    text.remove_prefix(mark.size());
    break;
  }
  if (text.starts_with(' ')) text.remove_prefix(1);
  return equalNames(text.substr(0, 5), "SHAPE");
}

std::optional<uint16_t> findShapeTable(const DBDatabaseDefinition& database) {
  const std::string environments = resourceText(textId::dataEnvironmentLocation);
  for (uint16_t table = 0; table < database.GetTableCount(); ++table) {
    DBTableLocation place;
    DBTablePrivateData data;
    if (database.GetTableLocation(table, place) || place.location != environments) continue;
    if (database.GetTablePrivateData(table, data) || data.kind != kSQLCommandTextData) continue;
    if (isShapeText(data.bytes)) return table;
  }
  return {};
}

}  // namespace

HRESULT MakeAdoSourceFromConnection(RDReportDocument& document, const DataEnvironmentConnection& connection,
                                    IDispatch* command, const std::string& alias) {
  if (!connection.object || !command) return E_FAIL;
  std::string text;
  if (const HRESULT h = getHostCommandText(command, text); failed(h)) return h;
  DBCommandLogOn logOn;
  if (LogOnForCommands(connection.text, designUserOf(connection), logOn)) return E_FAIL;

  DBDatabaseDefinition& database = document.GetReportDefinition()->GetDatabaseDefinition();
  // The numbers tell the tables of several commands apart. Nobody finds an object by them later.
  const LiveObject commandNumber(*command), connectionNumber(*connection.object);
  const DBServerTableRequest request = {
      .session = logOn.session,
      .location = commandNumber.GetName() + ',' + connectionNumber.GetName(),
      .alias = freeAlias(database, DBNameForTable(alias)),
      .password = logOn.password,
      .privateData = commandData(text)};
  if (database.AddTable(request)) return E_FAIL;
  const auto last = uint16_t(database.GetTableCount() - 1);
  if (!database.SetTableLocation(last, {resourceText(textId::dataEnvironmentLocation)})) return S_OK;
  static_cast<void>(database.RemoveTable(last));
  return E_FAIL;
}

HRESULT ImportDataEnvironmentCommand(RDReportDocument* document, IDispatch* components,
                                     std::string_view environment, std::string_view command) {
  DataEnvironments project;
  if (const HRESULT h = commandsOf(document, components, project); failed(h)) return h;
  const DataEnvironmentItem* found = findHostCommand(project, environment, command, {"Name"});
  return found ? addCommandTable(*document, *found, project) : E_INVALIDARG;
}

HRESULT ImportDataEnvironmentHierarchy(RDReportDocument* document, IDispatch* components,
                                       std::string_view memberPath) {
  DataEnvironments project;
  if (const HRESULT h = commandsOf(document, components, project); failed(h)) return h;
  const size_t dot = memberPath.find('.');
  const std::string_view environment = dot == memberPath.npos ? "" : memberPath.substr(0, dot);
  std::string_view member = dot == memberPath.npos ? memberPath : memberPath.substr(dot + 1);
  member = member.substr(0, member.find('.'));
  if (member.empty()) return E_INVALIDARG;

  const DataEnvironmentItem* command =
      findHostCommand(project, environment, member, {"Name", "GrandTotalName", "SummaryCommandName"});
  for (size_t steps = 0; command; ++steps) {
    if (steps > project.commands.size()) return E_INVALIDARG;  // They are each other's parents.
    std::string parent;
    if (const HRESULT h = DispatchGetProperty(command->object.get(), "ParentCommandName", parent); failed(h))
      return h;
    if (parent.empty()) return addCommandTable(*document, *command, project);
    command = findHostCommand(project, environment, parent, {"Name"});
  }
  return E_INVALIDARG;
}

bool IsShapeCommand(const DBDatabaseDefinition& database) {
  return findShapeTable(database).has_value();
}

// A report whose project is elsewhere is edited as any other.
bool TakesTablesFromProject(const DBDatabaseDefinition& database, IDispatch* components) {
  DataEnvironments project;
  return components && IsShapeCommand(database) &&
         !failed(EnumDataEnvironmentCommands(components, project)) && !project.commands.empty();
}

HRESULT CheckShapeCommand(const RDReportDefinition* report, CWnd* parent) {
  if (!report) return E_FAIL;
  if (!IsShapeCommand(report->GetDatabaseDefinition())) return S_OK;
  const int answer = messageBox(parent, textId::databaseWarning, textId::askConvertDataEnvironment,
                                MB_YESNO | MB_DEFBUTTON2 | MB_ICONEXCLAMATION, {});
  return answer == IDYES ? S_OK : S_FALSE;
}

HRESULT ChooseDataEnvironmentCommand(RDReportDefinition* report, IDispatch* components, CWnd* parent) {
  if (!report || !components) return S_FALSE;
  DBDatabaseDefinition& database = report->GetDatabaseDefinition();
  const std::optional<uint16_t> table = findShapeTable(database);
  if (!table) return S_FALSE;
  DataEnvironments project;
  if (const HRESULT h = EnumDataEnvironmentCommands(components, project); failed(h)) return h;
  if (project.commands.empty()) return S_FALSE;
  const std::optional<size_t> chosen = askForDataEnvironmentCommand(parent, project.commands);
  if (!chosen) return S_FALSE;

  const DataEnvironmentItem& command = project.commands[*chosen];
  DataEnvironmentConnection connection;
  if (const HRESULT h = GetDataEnvironmentConnection(command, project.connections, connection); failed(h))
    return h;
  std::string text;
  if (const HRESULT h = getHostCommandText(command.object.get(), text); failed(h)) return h;
  DBCommandLogOn logOn;
  if (LogOnForCommands(connection.text, designUserOf(connection), logOn)) return E_FAIL;

  DBTableRecord* record = nullptr;
  if (DBDefTableAt(database.GetOpenedDatabase(), *table, record)) return E_UNEXPECTED;
  if (DBMoveTableToSession(*record, record->GetFullPath(), record->kind, logOn.session)) return E_FAIL;
  record->logOn->password = logOn.password;
  return database.SetTablePrivateData(*table, commandData(text)) ? E_UNEXPECTED : S_OK;
}

HRESULT AddChosenDataEnvironmentCommand(RDReportDocument& document, IDispatch* components, CWnd* parent) {
  DataEnvironments project;
  if (const HRESULT h = commandsOf(&document, components, project); failed(h)) return h;
  const std::optional<size_t> chosen = askForDataEnvironmentCommand(parent, project.commands);
  return chosen ? addCommandTable(document, project.commands[*chosen], project) : S_FALSE;
}

}  // namespace vr
