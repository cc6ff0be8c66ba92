/*
 * Serves the tables and connections of a report to clients, mostly by passing calls on to the
 * database definition. Calls that add tables or move the dictionary end the waiting read before
 * they touch the definition, and tell the report once it has changed, so that listeners find the
 * new state. Record sets that a client hands in are held here under a name that serves as a
 * table's location, until ReleaseRecordSets() finds no table with that name.
 */
#include "automation/database/database_proxy.h"

#include "automation/database/given_file.h"
#include "automation/database/table_data.h"
#include "automation/database/table_links.h"
#include "automation/database/tables.h"
#include "database/access/file_location.h"
#include "database/access/registry/connection_text.h"
#include "database/access/registry/first_failure.h"
#include "database/access/tables/choose_tables.h"
#include "database/definition/document_location.h"
#include "database/definition/log_on_services.h"
#include "database/definition/stored_document.h"
#include "platform/com/dispatch.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/definition/verification.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/uncounted_columns.h"
#include "report/sources/data_source_manager.h"

namespace vr {
namespace {

constexpr char kCommandDriver[] = "XQSADO.DLL";

// Takes a string as it is, and otherwise asks the object for the named property. An object without
// IDispatch, or a property that is no string, answers DISP_E_TYPEMISMATCH; a failure to read the
// property is passed on unchanged.
Result<std::string> textOrProperty(const VARIANT& given, std::string_view property) {
  if (IsVariantString(given)) return VariantToString(given);
  const ComPtr<IUnknown> object(IsVariantDispatch(given) ? VariantToDispatch(given)
                                                         : VariantToUnknown(given));
  const ComPtr<IDispatch> named = object.as<IDispatch>();
  if (!named) return DISP_E_TYPEMISMATCH;
  Variant value;
  if (const HRESULT failure = getProperty(named.get(), property, value); failed(failure)) return failure;
  if (!IsVariantString(value)) return DISP_E_TYPEMISMATCH;
  return VariantToString(value);
}

}  // namespace

Kept<CCmdTarget> DBDatabaseDefinitionProxy::Tables() const {
  return makeKept<CMDatabaseTables>(object());
}

Kept<CCmdTarget> DBDatabaseDefinitionProxy::Links() const {
  return makeKept<CMTableLinks>(object());
}

Status DBDatabaseDefinitionProxy::SetDataSource(Ready, const VARIANT& data, const Matching<int32_t>& tag,
                                                const Matching<int32_t>& table) {
  // Without a position the first table is meant. Position 3 becomes index 2 below, and a report
  // without tables refuses even the default, since 1 is more than 0.
  const int32_t position = table.orDefault(1);
  if (position < 1 || position > object().GetTableCount()) return DISP_E_BADINDEX;
  return SetTableData(*this, uint16_t(position - 1), uint32_t(tag.orDefault(kRecordSetTag)), data);
}

Status DBDatabaseDefinitionProxy::Verify(Ready) {
  RecordChange();  // With nothing to undo, no user is asked about what a program does.
  // When this fails, undo and redo have ended already, but the report is not told of changed
  // tables.
  if (auto e = VerifyDatabase(*document()->GetReportDefinition(), {.silently = true})) return e;
  TellTablesChanged();
  return {};
}

Status DBDatabaseDefinitionProxy::AddOLEDBSource(Ready, std::string connectText, std::string table) {
  // Has to live until AddTable() is done, as the question about names is off for just as long as
  // this object exists.
  const SwitchScope unasked = NameTablesUnasked();
  DBSessionHandle session = kNoSession;
  EndRead();
  // None of our drivers has this name. It works where the machine's owner has installed one that does.
  if (auto e = LogOnWithConnectString("xqsoledb", "OLE DB", connectText, session)) return e;
  // Logging on can succeed without giving a session. Then no table is added, yet the report is
  // told all the same.
  if (session != kNoSession)
    if (auto e = object().AddTable({.session = session,
                                    .location = std::move(table),
                                    .password = DBParseOleDbConnectString(connectText).password}))
      return e;
  TellTablesChanged();
  return {};
}

Status DBDatabaseDefinitionProxy::AddADOCommand(Ready, const VARIANT& connection, const VARIANT& command) {
  const auto [noConnection, connectText] = textOrProperty(connection, "ConnectionString");
  if (noConnection) return noConnection;
  const auto [noCommand, commandText] = textOrProperty(command, "CommandText");
  if (noCommand) return noCommand;
  // Both texts have been read by now, so an unsuitable argument leaves the waiting read alone.
  EndRead();
  const SwitchScope unasked = NameTablesUnasked();
  // A relative file name in the text is made whole for the driver. The name as the client gave it
  // comes back too, for KeepGivenPath().
  const GivenConnection named =
      GivenConnectText(kCommandDriver, DBParseOleDbConnectString(connectText).source, connectText);
  if (auto e = object().AddActiveDataSource(named.text, commandText)) return e;
  // Comes after the source is added, because it also goes through the connection's tables. If no
  // file name was replaced, path and given are both empty and nothing is kept.
  KeepGivenPath(object(), named.path, named.given);
  TellTablesChanged();
  return {};
}

Result<std::string> DBDatabaseDefinitionProxy::DictionaryLocation() const {
  const DBOpenedDatabase& database = object().GetOpenedDatabase();
  if (!DBIsBasedOnDocument(database)) return QMSetError(error::noDictionary);
  return database.location;
}

Status DBDatabaseDefinitionProxy::SetDictionaryLocation(Ready, const RequiredText& location) {
  DBOpenedDatabase& database = object().GetOpenedDatabase();
  if (!DBIsBasedOnDocument(database)) return QMSetError(error::noDictionary);
  EndRead();
  // While these uses live, columns that nothing else counts are mapped to the new dictionary too.
  const std::vector<FieldReference> mapped = useUncountedColumns(*document()->GetReportDefinition());
  // Kept to find out afterwards whether the dictionary was exchanged, even if the call that did it
  // reports a failure.
  const DictDocument* const before = database.document;
  std::string path = GivenFile(object(), location.text);
  // GivenFile() leaves a relative path as it is when the connection has a report folder, so it is
  // looked for from that folder here.
  if (!path.starts_with('/')) path = findStoredFile(path, database.Connection().reportFolder);
  FirstFailure failure;
  failure.Note(DBDefSetDocumentLocation(database, path));
  // The parameters are matched and the report is told after a success, and also after a failure
  // that came when the new document was already in place. Otherwise the report would go on with
  // records of the old one.
  if (!failure.Raise() || database.document != before) {
    // Another query may ask for other values.
    failure.Note(document()->GetReportDefinition()->GetFieldManager().SyncDatabaseParameters(
        /*resolveLinks=*/true));
    TellTablesMoved();
  }
  return failure.Raise();
}

Status DBDatabaseDefinitionProxy::ConvertDatabaseDriver(Ready, std::string driver, bool immediately) {
  // A refused conversion returns before undo ends or the report counts as modified.
  if (auto e = object().ConvertDriver(driver, immediately)) return e;
  RecordChange();
  document()->GetReportDefinition()->MarkModified();
  return {};
}

void DBDatabaseDefinitionProxy::EndRead() const {
  document()->GetDataSourceManager()->ResetAllSources();
}

// ---- For the tables

void DBDatabaseDefinitionProxy::TellTablesChanged() const {
  RecordChange();
  document()->GetReportDefinition()->Changed(ChangeDatabaseOptions);
}

void DBDatabaseDefinitionProxy::TellLinksChanged() const {
  // The saved records go before the report is told, so that whoever answers the change does not
  // find the old ones. Those of subreports stay.
  document()->GetDataSourceManager()->DiscardSavedData(/*withSubreports=*/false);
  TellTablesChanged();
}

void DBDatabaseDefinitionProxy::TellTablesMoved() const {
  RecordChange();
  document()->GetDataSourceManager()->DiscardSavedData(/*withSubreports=*/false);
  document()->GetReportDefinition()->Changed(ChangeTableLocations);
}

SwitchScope DBDatabaseDefinitionProxy::NameTablesUnasked() const {
  return {object().GetOpenedDatabase().Connection().asksForNames, false};
}

std::string DBDatabaseDefinitionProxy::HoldRecordSet(IUnknown& recordSet) {
  // The objects are held by pointer, so they stay where they are when the vector grows.
  return recordSets_.emplace_back(std::make_unique<LiveObject>(recordSet))->GetName();
}

// Call this after a table has taken the name from HoldRecordSet() as its location. A record set
// that was just held and is not named yet would be dropped.
void DBDatabaseDefinitionProxy::ReleaseRecordSets() {
  std::vector<std::string> locations;
  DBTableLocation place;
  // The call answers a failure as true, so a location is noted when it could be read.
  for (uint16_t table = 0; table < object().GetTableCount(); ++table)
    if (!object().GetTableLocation(table, place)) locations.push_back(place.location);
  std::erase_if(recordSets_, [&](auto& held) { return !std::ranges::count(locations, held->GetName()); });
}

}  // namespace vr
