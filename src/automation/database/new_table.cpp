/*
 * Turns a client's arguments into a NewTable and adds that table to the report's database.
 * TakeConnectInfo must run after logOn is set, since the driver named there decides whether the
 * argument is a text or a record set. AddTable then makes paths whole, logs on, adds the table by
 * the server's or the file's way, and on success syncs the parameter fields and tells the change.
 */
#include "automation/database/new_table.h"

#include "automation/database/given_file.h"
#include "automation/database/log_ons.h"
#include "automation/parameters/current_values.h"
#include "automation/parameters/parameter_values.h"
#include "database/access/registry/driver_names.h"
#include "database/access/server/param_value_items.h"
#include "database/access/tables/choose_tables.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"

namespace vr {
namespace {

constexpr char kRecordSetAlias[] = "ado";  // what such a table is called

}  // namespace

Status TakeConnectInfo(NewTable& table, const VARIANT& info) {
  const bool isRecordSet = table.logOn && DBIsRecordSetDriver(table.logOn->driverName);
  if (!isRecordSet) {
    if (!IsVariantString(info, /*allowMissing=*/true)) return DISP_E_TYPEMISMATCH;
    if (!isMissing(info)) table.connectText = VariantToString(info);
    return {};
  }
  if (IsVariantDispatch(info))
    table.recordSet = ComPtr<IUnknown>(VariantToDispatch(info));
  else if (IsVariantUnknown(info))
    table.recordSet = ComPtr<IUnknown>(VariantToUnknown(info));
  // An object argument that holds a null pointer ends here too, as a mismatch.
  return table.recordSet ? S_OK : DISP_E_TYPEMISMATCH;
}

Status TakeParameterValues(NewTable& table, const VARIANT& given) {
  if (isMissing(given)) return {};
  if (!IsVariantDispatch(given) && !IsVariantUnknown(given)) return E_INVALIDARG;
  const ComPtr<IUnknown> object(IsVariantDispatch(given) ? VariantToDispatch(given)
                                                         : VariantToUnknown(given));
  if (!object) return E_INVALIDARG;
  ComPtr<IParameterValueInfos> infos;
  if (const HRESULT h = object->QueryInterface(IParameterValueInfos::iid, infos.outVoid()); failed(h))
    return h;

  std::vector<DBParamValueItemSet> sets;
  for (const GivenParameter& given : GivenParameters(*infos)) {
    DBParamValueItemSet& set = sets.emplace_back(given.name);
    for (const ComPtr<IParameterValue>& value : given.values) set.items.emplace_back(*value);
  }
  table.parameters = DBParamListFrom(sets);
  // The list is empty when no common type was found for the values of one parameter.
  return table.parameters ? Status() : QMSetError(error::invalidParameterValues);
}

static ErrorCode addServerTable(DBDatabaseDefinitionProxy& proxy, NewTable& table) {
  DBSessionHandle session = kNoSession;
  table.logOn->connectText = table.connectText;
  table.logOn->isForTable = true;
  // A refused log-on leaves here, before the proxy holds a record set that would have to be
  // released.
  refuse(ClientLogOn(*table.logOn, session));
  DBServerTableRequest request = {.session = session,
                                  .location = table.location,
                                  .kind = table.kind,
                                  .password = table.logOn->logOn.password,
                                  .parameterValues = table.parameters ? &*table.parameters : nullptr};
  if (table.recordSet) {
    // The proxy holds the record set and gives the text that serves as its location, in place of
    // the client's.
    request.location = proxy.HoldRecordSet(*table.recordSet);
    request.alias = kRecordSetAlias;
  }
  return proxy.object().AddTable(request);
}

// A driver of files needs no log-on, but takes one. The file itself tells which driver reads it.
static Status logOnToFiles(const DBClientLogOn& client) {
  if (client.driverName.empty()) return E_INVALIDARG;
  DBSessionHandle none = kNoSession;
  // A driver's name alone asks for no log-on, but any other text does. The password is tested by
  // itself because DBLogOnTexts has none. A password without a server then gets E_INVALIDARG from
  // ClientLogOn.
  const bool isNamed = client.logOn != DBLogOnTexts() || !client.logOn.password.empty();
  return isNamed ? ClientLogOn(client, none) : Status();
}

Status AddTable(DBDatabaseDefinitionProxy& proxy, NewTable table) {
  proxy.EndRead();
  const SwitchScope unasked = proxy.NameTablesUnasked();
  DBDatabaseDefinition& database = proxy.object();
  RDReportDefinition& report = *proxy.document()->GetReportDefinition();
  // The order counts: this is set up before the table is added, and Take follows once the new
  // parameter fields have been synced.
  const ValuesOfNewProcedures values(report);
  const bool onServer = table.logOn && isServerDriver(table.logOn->driverName);
  if (table.logOn && !onServer)
    if (auto s = logOnToFiles(*table.logOn)) return s;
  // For a server the path in question is the server's name, for a file the table's location. The
  // given form is kept beside the whole one for KeepGivenPath.
  const std::string given = onServer ? table.logOn->logOn.serverName : table.location;
  const std::string path =
      onServer ? GivenServer(table.logOn->driverName, given) : GivenFile(database, given);
  GivenConnection named;
  if (onServer) {
    named = GivenConnectText(table.logOn->driverName, given, table.connectText);
    table.connectText = named.text;
  }
  const ErrorCode failure = onServer
                                ? addServerTable(proxy, table)
                                : database.AddTableAtLocation({path, table.subLocation, table.connectText});
  if (failure) {
    // The reason is kept first, because releasing the record sets can replace the current error.
    const QMErrorInfoPtr why = QMMakeCurrentError(failure);
    proxy.ReleaseRecordSets();  // It may read a dictionary's tables.
    return QMSetCurrentError(why);
  }
  // Only a table that was really added may change how the report spells the path.
  KeepGivenPath(database, path, given);
  KeepGivenPath(database, named.path, named.given);
  if (auto e = report.GetFieldManager().SyncDatabaseParameters(/*resolveLinks=*/true)) return e;
  values.Take(table.parameters.value_or(DBParamList()));
  proxy.TellTablesChanged();
  return {};
}

}  // namespace vr
