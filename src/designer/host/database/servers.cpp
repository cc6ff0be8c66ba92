// Log-ons, and what a report asks of its servers.
#include "automation/report/job.h"
#include "database/access/read/read.h"
#include "database/access/registry/connection_text.h"
#include "database/access/registry/driver_registry.h"
#include "database/access/registry/log_on.h"
#include "database/access/registry/server_choice.h"
#include "database/access/server/server_services.h"
#include "database/definition/database_definition.h"
#include "designer/common/list_choice.h"
#include "designer/common/log_on.h"
#include "designer/database/choosers/show_query.h"
#include "designer/host/report_design.h"
#include "platform/system/thread.h"
#include "report/definition/report_definition.h"
#include "report/document/without_undo.h"
#include "report/sources/data_source_manager.h"
#include "text_ids.h"

namespace vr {
namespace {

// Parameters of the tables themselves: a dictionary or a query keeps its own.
bool hasProcedureParameters(const DBOpenedDatabase& database) {
  return !database.HasDocument() && !DBDefGetParameters(database).empty();
}

// Lets a report ask for its parameters again: with the values that it has, it would not.
class AskedAnew {
 public:
  explicit AskedAnew(DBDatabaseDefinition& database) : database_(database), before_(database.GetState()) {
    database_.SetState(DBChangeKind::None);
  }
  AskedAnew(const AskedAnew&) = delete;
  ~AskedAnew() { database_.SetState(before_); }

 private:
  DBDatabaseDefinition& database_;
  const DBChangeKind before_;
};

// A run asks for parameters, and the user may cancel that. One that is refused because the report is busy
// (E_ACCESSDENIED) sets no error: the current one is then from an earlier call.
Status unlessCancelledRun(HRESULT status) {
  const QMErrorInfoPtr failure = QMGetCurrentError();
  return status != E_ACCESSDENIED && failure && failure->HasCode(error::userCancelled) ? S_OK : status;
}

}  // namespace

// ---- Log-ons

// A data source may have several databases.
static std::string logOffRow(const DBSession& session) {
  const std::string text = DBSessionChoiceText(session.logOn);
  if (session.logOn.serverName.empty()) return text;
  std::string database =
      session.connectBuffer ? DBEffectiveConnectValue("database", session.connectBuffer->Text()) : "";
  if (database.empty()) database = session.logOn.database;
  return database.empty() ? text : text + " " + database;
}

One ReportDesign::canEnableLogOffServer() const {
  return DBHasOpenSessions();
}

Status ReportDesign::LogOnServer() {
  bool switchWanted = false;  // Only dialogs that choose tables need this answer.
  return unlessCancelled(DBLogOnInteractive(switchWanted));
}

Status ReportDesign::LogOffServer() {
  std::vector<DBSessionEntry> sessions = DBRegistry().ListSessions();
  // A session belongs to the thread that has logged on.
  std::erase_if(sessions, [](const DBSessionEntry& one) { return one.threadId != currentThreadId(); });
  std::vector<ListChoiceRow> rows;
  for (const DBSessionEntry& session : sessions)
    rows.push_back({logOffRow(*DBRegistry().LookupSession(session.handle))});
  int chosen = 0;
  if (!RunListChoiceDialog(nullptr, textId::logOffButton, textId::serverNameLabel, rows, chosen)) return {};
  return DBLogOffSession(sessions[chosen].handle);
}

// ---- The query

Result<One> ReportDesign::canShowSQLQuery() const {
  const DBDatabaseDefinition& database = report().GetDatabaseDefinition();
  return One(database.HasServerTables() ||
             SQLChoosesRecords(database.GetOpenedDatabase().serverRequest.userParts));
}

// The text goes the way of one that a client sets: the server checks it, and the report gives up what it
// replaces.
Status ReportDesign::showSQLQuery(Ready, HostWindow parent) {
  DBOpenedDatabase& database = report().GetDatabaseDefinition().GetOpenedDatabase();
  if (auto e = LogOnToRead(database)) return unlessCancelled(e);
  PrintExportJob& job = jobOf(*this);
  // GetSQLQueryString answers the query where the text is empty, and else sets it, as below.
  std::string text;
  if (const HRESULT h = job.GetSQLQueryString(IDReport::iid, text); failed(h)) return unlessCancelledRun(h);

  SQLGeneratedParts generated;
  if (auto e = DBDefGetGeneratedQuery(database, generated)) return unlessCancelled(e);
  if (!generated.fullText.empty())
    return unlessCancelled(GetDatabaseDialogs().ShowQueryText(generated.fullText));
  SQLUserParts edited = database.serverRequest.userParts;
  for (bool refused = false;;) {
    const std::optional<SQLQueryChange> change = EditSQLQuery(parent, generated, edited);
    if (!change || (!change->changed && !refused)) return {};
    if (!refused && !MayEmptyHistory(object())) return {};
    requireReady();
    // Where a file drives the read, the user can only take back what he has changed.
    if (generated.select.empty()) {
      if (SQLChoosesRecords(edited)) return QMSetError(error::notSupported);
      database.serverRequest.userParts = std::move(edited);
      object().GetDataSourceManager()->DiscardSavedData(/*withSubreports=*/true);
      break;
    }
    generated.groupBy = {};  // The text need not name the groups, and a LIMIT cannot stand before them.
    text = SQLQueryText(generated, edited).GetText();
    const HRESULT h = job.GetSQLQueryString(IDReport::iid, text);
    if (!failed(h)) break;
    // The user has read what the server does not understand, and mends it.
    const QMErrorInfoPtr failure = QMGetCurrentError();
    refused = failure && failure->HasCode(error::sqlServerError);
    if (!refused) return unlessCancelledRun(h);
  }
  return endDatabaseChange(object(), ChangeTableLocations);
}

// ---- Parameters of stored procedures

Result<One> ReportDesign::canStoreProcParam() const {
  return One(hasProcedureParameters(report().GetDatabaseDefinition().GetOpenedDatabase()));
}

Status ReportDesign::storeProcParam(Ready, HostWindow) {
  DBDatabaseDefinition& database = report().GetDatabaseDefinition();
  if (!hasProcedureParameters(database.GetOpenedDatabase()))
    return QMSetError(ErrorCode(textId::noStoredProcedure));
  if (!MayEmptyHistory(object())) return {};
  endRead();
  {
    const AskedAnew asked(database);
    if (auto e = DBDefPromptTableParams(database.GetOpenedDatabase())) return unlessCancelled(e);
  }
  database.SetState(DBChangeKind::Verified);  // The next run takes the values from there.
  object().GetDataSourceManager()->DiscardSavedData(/*withSubreports=*/true);
  return endTableChange(ChangeTableLocations);
}

}  // namespace vr
