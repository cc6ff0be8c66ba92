#include "report/definition/verification.h"

#include "database/definition/database_definition.h"
#include "database/definition/handle_services.h"
#include "framework/app/message.h"
#include "platform/window/application.h"
#include "platform/window/message_box.h"
#include "report/bands/placed_objects.h"
#include "report/commands/objects/followers.h"
#include "report/definition/change.h"
#include "report/definition/data_kind.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/document/without_undo.h"
#include "report/fields/field_manager.h"
#include "report/fields/special_fields.h"
#include "report/fields/sql_expression.h"
#include "report/fields/uncounted_columns.h"
#include "report/objects/formatted_fields.h"
#include "report/sources/data_source_manager.h"
#include "text_ids.h"

namespace vr {
namespace {

QMErrorInfoPtr chainOf(ErrorCode code) {
  return code ? QMMakeCurrentError(code) : QMErrorInfoPtr();
}

bool isCancelled(const QMErrorInfoPtr& failure) {
  return failure && failure->HasCode(error::userCancelled);
}

// While the answer lives, a verification also maps these columns, and fails or asks where one of them is
// lost.
std::vector<FieldReference> useColumnsToVerify(RDReportDefinition& report, const DatabaseVerification& how) {
  // Where there is no user, nobody chooses from the values that a parameter offers. A printing must not fail
  // because their column is lost.
  const bool offersNoValues = how.withoutAsking && !hasDisplay();
  return offersNoValues ? useColumnsOfSQLExpressions(report) : useUncountedColumns(report);
}

// What records hold of the database's columns.
struct HeldColumn {
  const RDFieldDefinition* field;
  std::string name;
  FieldType type;
  uint32_t length;
  bool operator==(const HeldColumn&) const = default;
};
std::vector<HeldColumn> heldColumns(const RDReportDefinition& report) {
  std::vector<HeldColumn> columns;
  for (const FieldKind kind : {FieldKind::Database, FieldKind::SQLExpression})
    for (const RDFieldDefinition* field : report.GetFieldManager().GetFields(kind))
      columns.push_back({field, field->GetFormulaName(), field->GetValueType(), field->GetLength()});
  return columns;
}

ErrorCode verifyWithSubreports(RDReportDefinition& report, DatabaseVerification how, bool& anyChanged) {
  const auto tellUser = [&report](const QMErrorInfoPtr& failure) {
    if (failure && !isCancelled(failure)) report.ReportError(QMSetCurrentError(failure));
  };
  QMErrorInfoPtr failure;
  if (report.GetDatabaseDefinition().HasChanged()) {
    anyChanged = true;
    report.SuspendNotifications();
    bool tablesChanged = false, columnsLost = false;
    const std::vector<HeldColumn> columnsBefore = heldColumns(report);
    const ShownTypes shown(report);
    QMDoc& history = report.GetDocument()->GetRootDocument();
    const auto mayLoseColumns = [&] {
      return columnsLost = columnsLost || !hasDisplay() || MayEmptyHistory(history);
    };
    failure = chainOf(guarded([&] {
      const std::vector<FieldReference> uses = useColumnsToVerify(report, how);
      return report.GetDatabaseDefinition().Verify(
          {how.silently, how.withoutAsking, &tablesChanged, mayLoseColumns});
    }));
    tellUser(failure);
    tellUser(chainOf(
        guarded([&] { return report.GetFieldManager().SyncDatabaseParameters(/*resolveLinks=*/true); })));
    // What one table fails in does not undo the others.
    const bool isAnyVerified = !failure || tablesChanged;
    report.GetFieldManager().ForEach<RDSQLExpressionFieldDefinition>(
        [&](RDSQLExpressionFieldDefinition& expression) {
          // The columns of such an expression are known to the server alone, and may have got other types.
          if (isAnyVerified && expression.GetReferencedFields().empty()) expression.DropReferencedFields();
          return true;
        });
    tellUser(chainOf(report.FinishLoading(/*compileOnly=*/true)));
    shown.FitFormats();
    if (isAnyVerified) {
      // Where a table could not be reached, the report may get no other records. It keeps those that it has,
      // unless a column of theirs has become another.
      const std::vector<HeldColumn> columns = heldColumns(report);
      const bool keepsRecords = failure && std::ranges::all_of(columnsBefore, [&](const HeldColumn& column) {
                                  return std::ranges::count(columns, column) > 0;
                                });
      DSDataSourceManager* const sources = report.GetDocument()->GetDataSourceManager();
      if (sources && keepsRecords) sources->ResetAllSources();  // The query has ended.
      if (sources && !keepsRecords) sources->DiscardSavedData(/*withSubreports=*/false);
      report.MarkModified();
      if (keepsRecords) report.Changed(ChangeDatabaseOptions);
    }
    // An earlier edit, taken back, would name columns as they were called before.
    if (columnsLost) history.ClearHistory();
    takeStylesFromData(report);  // The titles of charts name columns too.
    if (isCancelled(failure)) return 0;
  }
  // Each subreport tells the user of its own errors. They do not stop a printing, for nobody may ever open
  // that subreport; where its records are needed, reading them fails.
  for (int32_t i = 0; i < report.GetDocument()->GetSubreportCount(); ++i)
    if (RDReportDefinition* subreport = report.GetDocument()->GetSubreport(i)->GetReportDefinition())
      if (auto e = verifyWithSubreports(*subreport, how, anyChanged); e && !failure && !how.withoutAsking)
        failure = QMMakeCurrentError(e);
  return failure ? QMSetCurrentError(failure) : 0;
}

}  // namespace

ErrorCode VerifyDatabase(RDReportDefinition& report, DatabaseVerification how) {
  bool anyChanged = false;
  const ErrorCode result = verifyWithSubreports(report, how, anyChanged);
  if (!anyChanged && !how.silently)
    QMMessageBoxIds(textId::verifyDatabase, textId::databaseUpToDate, MB_OK | MB_ICONEXCLAMATION);
  return result;
}

bool NeedsDatabaseVerification(RDReportDefinition& report, bool& needed) {
  return !report.GetDatabaseDefinition().NeedsVerification(needed);
}

ErrorCode CheckOnOpen(RDReportDefinition& report) {
  if (report.checkedOnOpen) return 0;
  ErrorCode result;
  if (report.settings.dataKind == kOlapData &&
      report.GetDocument()->fileVersion.major < kCurrentFileVersion.major &&
      HasFieldsWithoutLevelNames(report)) {
    // The system has no longer text for this question: it asks "Verify Database", as its caption says.
    if (QMMessageBoxIds(textId::verifyDatabase, textId::verifyDatabase, MB_OKCANCEL | MB_ICONQUESTION) !=
        IDOK)
      return QMSetError(error::userCancelled);
    if (auto e = RefreshOlapGrids(report)) QMReportError(e);
    result = VerifyDatabase(report);
  }
  report.checkedOnOpen = true;
  return result;
}

// Drivers of cubes name the columns. The newer names have ", level " in them, and end in no brackets unless
// " (long)" stands in them too.
bool HasFieldsWithoutLevelNames(const RDReportDefinition& report) {
  return std::ranges::any_of(report.GetFieldManager().GetFields(FieldKind::Database),
                             [](const RDFieldDefinition* field) {
                               const std::string name = field->GetFormulaName();
                               auto contains = [&](std::string_view part) {
                                 return name.find(part) != name.npos;
                               };
                               return !contains(", level ") || (name.ends_with(')') && !contains(" (long)"));
                             });
}

}  // namespace vr
