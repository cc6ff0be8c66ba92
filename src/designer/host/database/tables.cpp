// The tables of a report. None of their changes can be undone, nor what came before them, so the user is
// asked before he begins. What he has changed stays, also when its dialog then fails.
#include "automation/parameters/current_values.h"
#include "database/access/driver_change.h"
#include "database/access/read/field_services.h"
#include "database/definition/database_definition.h"
#include "database/definition/handle_services.h"
#include "database/definition/stored_document.h"
#include "database/definition/table_list.h"
#include "designer/common/list_choice.h"
#include "designer/database/environment/environment_tables.h"
#include "designer/database/explorer/window/run_explorer.h"
#include "designer/database/location/relocation.h"
#include "designer/database/options/convert_driver.h"
#include "designer/host/database/repair_formulas.h"
#include "designer/host/report_design.h"
#include "designer/linking/linking_expert.h"
#include "designer/olap/location_commands.h"
#include "framework/app/message.h"
#include "olap/grid/olap_grid_object.h"
#include "platform/window/message_box.h"
#include "report/definition/report_definition.h"
#include "report/definition/verification.h"
#include "report/document/report_tree.h"
#include "report/document/without_undo.h"
#include "report/fields/field_manager.h"
#include "report/fields/uncounted_columns.h"
#include "report/sources/data_source_manager.h"
#include "text_ids.h"

namespace vr {
namespace {

using Operation = DatabaseLocationRequest::Operation;

// What tells whether the user has added or removed anything: the dictionary, and the names of the tables.
std::vector<std::string> namesOfTables(const DBDatabaseDefinition& database) {
  std::vector<std::string> names{database.GetOpenedDatabase().location};
  for (uint16_t i = 0; i < database.GetTableCount(); ++i)
    static_cast<void>(database.GetTableAlias(i, names.emplace_back()));
  return names;
}

// Counts the indexes that the user has attached. The report keeps them, and makes others by itself.
size_t countIndexes(const DBDatabaseDefinition& database) {
  size_t count = 0;
  for (const auto& table : database.GetOpenedDatabase().Connection().Tables())
    count += table->OwnIndexes().size();
  return count;
}

// Nobody is asked where there is nothing to change, of which he is told.
bool mayChangeSources(const RDReportDocument& document) {
  const RDReportDefinition& report = *document.GetReportDefinition();
  const bool hasAny = report.GetDatabaseDefinition().GetTableCount() > 0 || !report.GetOlapGrids().empty();
  return !hasAny || MayEmptyHistory(document);
}

// A verification reports all that goes wrong. What the host gets as its answer, it shows itself.
class KeptErrors : public QMErrorSink {
 public:
  explicit KeptErrors(RDReportDocument& report) : report_(report) { report_.SetErrorSink(this); }
  KeptErrors(const KeptErrors&) = delete;
  ~KeptErrors() { report_.ClearErrorSink(this); }

  std::vector<QMErrorInfoPtr> takeOthers(const QMErrorInfoPtr& answer) {
    std::erase(errors_, answer);
    return std::move(errors_);
  }

 private:
  void OnErrorQuery(ErrorCode, bool& cancel) override { cancel = false; }
  void OnError(ErrorCode e) override { errors_.push_back(QMMakeCurrentError(e)); }

  RDReportDocument& report_;
  std::vector<QMErrorInfoPtr> errors_;
};

// What the user has been told already is no failure: grids that lose dimensions have moved all the same, and
// others may still follow one that has not.
template <class Command, class What>
ErrorCode submitMove(RDReportDocument& report, const What& moved, CWnd* parent) {
  bool isTold = false;
  const ErrorCode e = report.SubmitCommand(std::make_unique<Command>(report, moved, parent, &isTold));
  return isTold && e != error::userCancelled ? 0 : e;
}

// Asks what is to move: one of the cubes, by a grid of it, or the tables, which are null. Nothing: the user
// cancelled. Tables take the grids of their own cube along, which are not offered.
std::optional<const RDOlapGridObject*> chooseWhatMoves(CWnd* parent, const RDReportDefinition& report) {
  const DBDatabaseDefinition& database = report.GetDatabaseDefinition();
  const bool hasTables = database.GetTableCount() > 0 || DBIsBasedOnDocument(database.GetOpenedDatabase());
  std::vector<const RDOlapGridObject*> offered;
  std::vector<ListChoiceRow> rows;
  if (hasTables) {
    offered.push_back(nullptr);
    rows.push_back({resourceText(textId::tablesGroup)});
  }
  for (const RDReportObject* object : report.GetOlapGrids()) {
    const auto* const grid = static_cast<const RDOlapGridObject*>(object);
    const RDOlapCubeInfo* const cube = grid->GetDefinition().GetCubeInfo();
    const auto hasSameCube = [&](const RDOlapGridObject* other) {
      return other && cube->Matches(*other->GetDefinition().GetCubeInfo());
    };
    if (!cube || std::ranges::any_of(offered, hasSameCube) || hasTableIn(report, *cube)) continue;
    offered.push_back(grid);
    rows.push_back({cube->GetTexts().cubeName + " (" + cube->GetTexts().databaseName + ")"});
  }
  int row = 0;
  const uint32_t prompt = hasTables ? 0 : textId::olapCube;
  if (rows.size() > 1 && !RunListChoiceDialog(parent, textId::chooseNewLocation, prompt, rows, row))
    return {};
  return offered.empty() ? nullptr : offered[size_t(row)];
}

}  // namespace

// ---- What all changes have in common

void ReportDesign::endRead() const {
  object().GetDataSourceManager()->ResetAllSources();
}

ErrorCode ReportDesign::changeTables(CWnd* parent, const std::function<ErrorCode()>& dialog) {
  endRead();
  // Held until the end, so that a verification follows these columns too.
  const std::vector<FieldReference> needed = useUncountedColumns(report());
  report().SuspendNotifications();
  const QMErrorInfoPtr failure = QMMakeCurrentError(guarded(dialog));
  if (auto e = report().FinishLoading(/*compileOnly=*/true); e && !QMIsUserCancelled(e)) {
    static_cast<void>(QMSetError(error::reportCheckFailed, e));
    RepairFormulas(parent, object(), QMGetCurrentError());
  }
  return QMSetCurrentError(failure);
}

Status ReportDesign::endTableChange(ChangeCode change) {
  object().SetOlapFlag(object().AnyReportHasOlapCubes());
  const QMErrorInfoPtr failure = QMMakeCurrentError(
      guarded([&] { return report().GetFieldManager().SyncDatabaseParameters(/*resolveLinks=*/true); }));
  if (auto status = endDatabaseChange(object(), change)) return status;
  return QMSetCurrentError(failure);
}

void ReportDesign::warnOfSeveralDrivers(CWnd* parent) const {
  if (report().GetDatabaseDefinition().UsesSeveralDrivers())
    QMMessageBoxFmt(parent, textId::databaseWarning, textId::severalDrivers, MB_OK | MB_ICONINFORMATION);
}

// ---- Which tables there are

Status ReportDesign::addDatabase(Ready, HostWindow parent, IDispatch* data) {
  if (!MayEmptyHistory(object())) return {};
  DBDatabaseDefinition& database = report().GetDatabaseDefinition();
  const std::vector<std::string> before = namesOfTables(database);
  const ValuesOfNewProcedures values(report());
  QMErrorInfoPtr failure;
  if (TakesTablesFromProject(database, data)) {
    if (const HRESULT h = AddChosenDataEnvironmentCommand(object(), data, parent); failed(h)) return h;
  } else {
    failure = QMMakeCurrentError(
        changeTables(parent, [&] { return RunDataExplorerForReport(parent, database.GetOpenedDatabase()); }));
  }
  if (namesOfTables(database) == before) return unlessCancelled(failure.code());
  // The new tables may still have to be linked. Whoever cancels that keeps them all the same.
  if (!failure && !failed(admits(Need::Ready)) && canDoDatabaseVisualLink() && database.GetTableCount() > 1)
    failure = QMMakeCurrentError(guarded([&] { return RunVisualLinkingExpert(parent, report()); }));
  const Status status = endTableChange();
  values.Take();
  warnOfSeveralDrivers(parent);
  return status ? status : unlessCancelled(QMSetCurrentError(failure));
}

Status ReportDesign::removeDatabase(Ready, HostWindow parent) {
  if (!mayChangeSources(object())) return {};
  DatabaseLocationRequest request{.operation = Operation::Remove, .owner = parent};
  const DBDatabaseDefinition& definition = report().GetDatabaseDefinition();
  DBOpenedDatabase& database = definition.GetOpenedDatabase();
  const std::vector<std::string> before = namesOfTables(definition);
  const std::vector<std::string> linking = DBDefLinkingTables(database);
  const QMErrorInfoPtr failure =
      QMMakeCurrentError(changeTables(parent, [&] { return DBDefRunLocationDialog(database, request); }));
  if (DBDefLacksTable(database, linking))
    object().GetDataSourceManager()->DiscardSavedData(/*withSubreports=*/false);
  // The dialog answers this code when there is no table.
  if (failure.code() == error::databaseFileNotFound) return QMSetError(error::noMoreDatabases);
  if (failure && namesOfTables(definition) == before) return unlessCancelled(failure.code());
  if (auto status = endTableChange()) return status;
  return unlessCancelled(QMSetCurrentError(failure));
}

Status ReportDesign::addDataEnvironment(Ready, IDispatch* data, const std::string& command) {
  if (const HRESULT h = ImportDataEnvironmentHierarchy(&object(), data, command); failed(h)) return h;
  return endTableChange();
}

// ---- Their names and places

// The history ends here, since its commands hold texts of formulas with the former name.
Status ReportDesign::setAliasName(Ready, HostWindow parent) {
  if (!mayChangeSources(object())) return {};
  DatabaseLocationRequest request{.operation = Operation::SetAlias, .owner = parent};
  const DBDatabaseDefinition& database = report().GetDatabaseDefinition();
  const std::vector<std::string> before = namesOfTables(database);
  endRead();
  const QMErrorInfoPtr failure = QMMakeCurrentError(
      guarded([&] { return DBDefRunLocationDialog(database.GetOpenedDatabase(), request); }));
  if (failure && namesOfTables(database) == before) return unlessCancelled(failure.code());
  if (auto status = endDatabaseChange(object(), ChangeTableName)) return status;
  return unlessCancelled(QMSetCurrentError(failure));
}

Status ReportDesign::setDatabaseLocation(Ready, HostWindow parent, IDispatch* data) {
  if (!mayChangeSources(object())) return {};
  DBDatabaseDefinition& database = report().GetDatabaseDefinition();
  const std::optional<const RDOlapGridObject*> moving = chooseWhatMoves(parent, report());
  if (!moving) return {};
  if (*moving) return moveGrid(parent, **moving);
  DBTableList changes;
  QMErrorInfoPtr failure;  // Tables that have moved stay there, also when they cannot be verified.
  if (TakesTablesFromProject(database, data)) {
    const HRESULT chosen = ChooseDataEnvironmentCommand(&report(), data, parent);
    if (chosen != S_OK) return failed(chosen) ? chosen : S_OK;
    object().ClearHistory();  // The user has agreed, and is not asked again.
    failure = QMMakeCurrentError(verify(parent, {}));
  } else {
    DatabaseLocationRequest request{
        .operation = Operation::SetLocation, .owner = parent, .locationChanges = &changes};
    failure = QMMakeCurrentError(changeTables(
        parent, [&] { return DBDefSetLocationAndVerify(database.GetOpenedDatabase(), request); }));
    if (failure && !request.changed) return unlessCancelled(failure.code());
  }
  const ErrorCode subreportFailure = moveSubreports(parent, changes);
  if (!failure) failure = QMMakeCurrentError(subreportFailure);
  object().GetDataSourceManager()->DiscardSavedData(/*withSubreports=*/true);
  if (auto status = endTableChange(ChangeTableLocations)) return status;
  if (auto status = moveGrids(parent, changes)) return status;
  return unlessCancelled(QMSetCurrentError(failure));
}

// Tables of subreports that lay at the same places move too, and are verified there like those of the report.
ErrorCode ReportDesign::moveSubreports(CWnd* parent, const DBTableList& changes) {
  QMErrorInfoPtr failure;
  for (int32_t i = 0; i < object().GetSubreportCount(); ++i) {
    RDReportDefinition* const subreport = object().GetSubreport(i)->GetReportDefinition();
    if (!subreport) continue;
    DBDatabaseDefinition& database = subreport->GetDatabaseDefinition();
    const auto places = PlacesOf(database.GetOpenedDatabase().Connection());
    database.ApplyTableLocations(changes);
    if (PlacesOf(database.GetOpenedDatabase().Connection()) == places) continue;
    object().ClearHistory();  // The user has agreed, and is not asked again.
    const ErrorCode e = verify(parent, *subreport, {.silently = true});
    if (e && !failure) failure = QMMakeCurrentError(e);
  }
  return QMSetCurrentError(failure);
}

// Moving one grid may take others along that lie in the same cube.
Status ReportDesign::moveGrid(CWnd* parent, const RDOlapGridObject& grid) {
  requireReady();
  return unlessCancelled(submitMove<RDOlapGridSetLocationCommand>(object(), grid, parent));
}

// Grids read their cubes by themselves, but may follow the tables that lie there too. Who says no is asked no
// more.
Status ReportDesign::moveGrids(CWnd* parent, const DBTableList& changes) {
  for (const auto& [index, current, stored] : changes.nodes) {
    const bool hasMoved = stored && current && stored->kind == DBTableEntry::Kind::Server &&
                          (stored->location != current->location || stored->logOn != current->logOn);
    if (!hasMoved) continue;
    requireReady();
    if (auto e = submitMove<RDOlapGridPropagateLocationCommand>(object(), *stored, parent))
      return unlessCancelled(e);
  }
  return {};
}

// ---- How they are linked

bool ReportDesign::canDoDatabaseVisualLink() const {
  const DBDatabaseDefinition& database = report().GetDatabaseDefinition();
  return !database.UsesDictionary() && database.GetTableCount() > 0;
}

Status ReportDesign::doDatabaseVisualLink(Ready, HostWindow parent) {
  if (!MayEmptyHistory(object())) return {};
  const DBDatabaseDefinition& database = report().GetDatabaseDefinition();
  const std::vector<std::string> before = namesOfTables(database);
  const uint16_t countBefore = database.GetTableCount();
  const size_t indexesBefore = countIndexes(database);
  bool linksChanged = false;
  endRead();
  const QMErrorInfoPtr failure =
      QMMakeCurrentError(guarded([&] { return RunVisualLinkingExpert(parent, report(), &linksChanged); }));
  // Tables and indexes that were added there stay, also after Cancel.
  if (countIndexes(database) != indexesBefore) object().SetModified(true);
  const bool tablesChanged = namesOfTables(database) != before;
  if (failure && !tablesChanged) return unlessCancelled(failure.code());
  if (!linksChanged && !tablesChanged) return {};
  const Status status = endTableChange();
  if (database.GetTableCount() > countBefore) warnOfSeveralDrivers(parent);
  return status ? status : unlessCancelled(QMSetCurrentError(failure));
}

// ---- Against the database as it is now

ErrorCode ReportDesign::verify(CWnd* parent, const DatabaseVerification& how) {
  return verify(parent, report(), how);
}

ErrorCode ReportDesign::verify(CWnd* parent, RDReportDefinition& verified, const DatabaseVerification& how) {
  // Something may have begun to print while the user was asked.
  if (failed(admits(Need::Ready))) return QMSetError(error::accessDenied);
  QMErrorInfoPtr failure;
  std::vector<QMErrorInfoPtr> others;
  {
    KeptErrors told(object());
    failure = QMMakeCurrentError(VerifyDatabase(verified, how));
    others = told.takeOthers(failure);
  }
  for (const QMErrorInfoPtr& error : others) RepairFormulas(parent, object(), error);
  return QMSetCurrentError(failure);
}

// A verification asks before a column goes, and then ends the history itself. All others leave it alone.
Status ReportDesign::verifyDatabase(Ready, HostWindow parent, IDispatch* data) {
  const bool chooses = TakesTablesFromProject(report().GetDatabaseDefinition(), data);
  if (chooses && !MayEmptyHistory(object())) return {};
  const HRESULT chosen = chooses ? ChooseDataEnvironmentCommand(&report(), data, parent) : S_FALSE;
  if (failed(chosen)) return chosen;
  if (chosen == S_OK) object().ClearHistory();
  const QMErrorInfoPtr failure = QMMakeCurrentError(verify(parent, {}));
  if (failure && chosen != S_OK) return unlessCancelled(failure.code());
  if (chosen != S_OK)
    object().UpdateAllViews(nullptr, ChangeDatabaseOptions);
  else if (auto status = endDatabaseChange(object()))
    return status;
  return unlessCancelled(QMSetCurrentError(failure));
}

// CheckShapeCommand asks whether to go on where a table reads a tree of commands: another driver could hardly
// give the same records.
Status ReportDesign::ConvertDatabaseDriver(Ready ready) {
  if (CheckShapeCommand(&report(), nullptr) != S_OK || !MayEmptyHistory(object())) return {};
  DBOpenedDatabase& database = report().GetDatabaseDefinition().GetOpenedDatabase();
  if (!RunConvertDatabaseDriverDialog(nullptr, database)) return {};
  object().ClearHistory();
  // The verification already looks for the tables by their new driver.
  if (DBOptionsApply(database)) report().MarkModified();
  return verifyDatabase(ready, HostWindow(0), nullptr);
}

One ReportDesign::isOLAPReport() const {
  return object().GetOlapFlag();
}

}  // namespace vr
