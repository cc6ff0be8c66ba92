#include "database/access/tables/verify.h"

#include "database/access/read/read.h"
#include "database/access/registry/first_failure.h"
#include "database/access/remembered_parameters.h"
#include "database/access/tables/field_mapping.h"
#include "database/access/tables/table_places.h"
#include "database/access/tables/table_reopener.h"
#include "database/definition/stored_document.h"
#include "database/dictionary/document.h"
#include "database/documents/info_lib_query.h"
#include "database/drivers/whole_numbers_api.h"
#include "framework/app/message.h"
#include "platform/window/application.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

void showVerifyMessage(const DBVerifyOptions& options, uint32_t text, std::string_view table = {}) {
  if (options.showMessages && !options.quiet)
    QMMessageBoxIds(textId::verifyDatabase, text, MB_OK | MB_ICONEXCLAMATION, table);
}

// A driver may tell more of its columns than when the table was added. That changes no field.
void takeDriverWords(DBTableRecord& table, const DBTableRecord& current) {
  for (size_t i = 0; i < table.fields.size() && i < current.fields.size(); ++i) {
    table.fields[i].driverWord1 = current.fields[i].driverWord1;
    table.fields[i].driverWord2 = current.fields[i].driverWord2;
  }
}

// Columns of whole numbers may get decimals and keep their type. Records that were read before lack these.
bool hasNewDecimals(const DBTableRecord& table, const DBTableRecord& current) {
  for (size_t i = 0; i < table.fields.size() && i < current.fields.size(); ++i)
    if (table.fields[i].driverWord2 == kColumnOfWholeNumbers &&
        current.fields[i].driverWord2 != kColumnOfWholeNumbers)
      return true;
  return false;
}

bool losesColumns(const DBTableRecord& table, const DBTableRecord& current, const DBFieldMapping& mapping) {
  return std::ranges::any_of(table.fields, [&](const DBFieldRecord& field) {
    const std::optional<uint16_t> now = DBFindFieldAgain(table, field.name, current);
    const auto mapped = mapping.find(field.name);
    return !now || (mapped != mapping.end() && mapped->second != *now);
  });
}

ErrorCode updateTable(DBOpenedDatabase& database, DBTableReopener& reopener, DBTableRecord& table,
                      const DBVerifyOptions& options, bool& changed) {
  DBTableRecord current;
  if (auto e = reopener.Describe(table, current)) return e;
  if (!DBCompareTableRecords(table, current, database.Connection().reportFolder).differs()) {
    changed |= hasNewDecimals(table, current);
    takeDriverWords(table, current);
    return 0;
  }

  showVerifyMessage(options, textId::databaseFileChanged, table.name);
  DBFieldMapping mapping;
  if (auto e = DBMapTableFields(database, table, current, mapping)) return e;
  // The user is told of a link that goes. Where there is none, nobody would notice.
  if (!hasDisplay() && !DBKeepsLinks(database.Connection(), table, current, mapping))
    return QMSetError(error::fieldsNotLinked, 0, table.name);
  if (options.mayLoseColumns && losesColumns(table, current, mapping) && !options.mayLoseColumns())
    return QMSetError(error::userCancelled);
  DBDefEndRead(database);
  // The user was asked for the values of each procedure. Each answer counts for all that have the parameter.
  if (!options.quiet && current.parameters)
    if (auto e = ShareParamValues(database.Connection(), current, /*given=*/nullptr)) return e;
  DBDefReplaceTable(database, table, std::move(current), mapping);
  changed = true;
  return 0;
}

void forgetUnusedParameterSets(DBConnectionRecord& connection) {
  std::vector<std::string> procedures;
  for (const auto& table : connection.Tables()) procedures.push_back(table->physicalName);
  PruneStoredProcParamSets(connection, procedures);
}

DBReportOptions withoutMessages(DBReportOptions options) {
  options.morePrintEngineErrorMessages = false;
  return options;
}

ErrorCode compareTable(const DBConnectionRecord& connection, DBTableReopener& reopener, DBTableRecord& table,
                       uint32_t& differences) {
  DBTableRecord current;
  const ErrorCode result = reopener.Describe(table, current);
  differences =
      result ? reopener.GetStatus() : DBCompareTableRecords(table, current, connection.reportFolder).mask;
  return result;
}

// Only a run tells whether a query's columns need other types by now. One that somebody reads, that keeps its
// rows or that lacks a value answers what its last run has found, and so does one that fails.
bool needsOtherTypes(DictQueryDocument& document) {
  InfoLibQuery* query = document.GetQuery();
  if (!query || query->HasOtherTypes()) return query != nullptr;
  const DictFieldManager& manager = document.GetFieldManager();
  for (size_t i = 0; i < manager.GetParameterFieldCount(); ++i)
    if (!manager.GetPromptBytes(*manager.GetParameterField(i), document.subreportName)) return false;
  if (!query->IsOpen() || query->HasOpenQuery() || document.UsesSavedData() || query->Execute()) return false;
  (void)query->Close();
  (void)document.Run(/*readRows=*/false);  // makes the table of its columns
  return query->HasOtherTypes();
}

// Of a dictionary or a query that could not be opened, the database has only the names of the fields. That
// counts as a change.
bool documentHasChanged(DBOpenedDatabase& database) {
  if (!database.HasDocument()) return !database.infoFieldRefs.empty();
  const DBOptionsScope scope(withoutMessages(database.options));
  DictQueryDocument* query = database.document->AsQuery();
  return (query && needsOtherTypes(*query)) || DBRecheckQueryFile(database) != 0;
}

}  // namespace

ErrorCode DBVerifyDatabase(DBOpenedDatabase& database, const DBVerifyOptions& options, bool& changed) {
  changed = false;
  DBConnectionRecord& connection = database.Connection();
  const DBOptionsScope scope(database.options);
  DBTableReopener reopener(connection, options.quiet ? DBReopenAsking::ForPlaces : DBReopenAsking::ForAll);
  FirstFailure failure;
  for (const auto& table : connection.Tables()) {
    const ErrorCode result = updateTable(database, reopener, *table, options, changed);
    if (!result) continue;
    failure.Note(result);
    // Describing a procedure has changed what the report remembers of it, though its table stays as it was.
    RestoreStoredProcParams(connection, table->physicalName);
    if (result == error::userCancelled) return QMSetError(error::userCancelled);
  }
  // The connection's kind of change is set only now, because each procedure of the run goes by the one that
  // the caller has set. A quiet run has asked nobody for values, and so the report's own are the newest.
  if (DBDefHasServerTable(database))
    connection.changeKind = options.quiet ? DBChangeKind::None : DBChangeKind::Verified;
  forgetUnusedParameterSets(connection);
  if (auto e = failure.Raise()) return e;

  database.driverChanged = false;
  showVerifyMessage(options, changed ? textId::databaseNowUpToDate : textId::databaseUpToDate);
  return 0;
}

ErrorCode DBVerifyTable(DBOpenedDatabase& database, size_t place, uint32_t& differences) {
  differences = table_status::kNotChecked;
  DBTableRecord* table = nullptr;
  if (auto e = DBDefTableAt(database, place, table)) return e;
  const DBOptionsScope scope(withoutMessages(database.options));
  DBTableReopener reopener(database.Connection(), DBReopenAsking::Never);
  return compareTable(database.Connection(), reopener, *table, differences);
}

bool DBDefHasChanged(DBOpenedDatabase& database) {
  if (documentHasChanged(database)) return true;
  const DBOptionsScope scope(withoutMessages(database.options));
  DBTableReopener reopener(database.Connection(), DBReopenAsking::Never);
  for (const auto& table : database.Connection().Tables()) {
    DBTableRecord current;
    if (reopener.Describe(*table, current) ||
        DBCompareTableRecords(*table, current, database.Connection().reportFolder).mask ||
        hasNewDecimals(*table, current))
      return true;
  }
  return false;
}

}  // namespace vr
