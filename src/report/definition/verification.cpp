// Whether a report definition still fits its database, and whether it can be run and saved.
#include "database/definition/handle_services.h"
#include "framework/app/message.h"
#include "framework/picture/block_picture.h"
#include "framework/print/printer.h"
#include "platform/window/application.h"
#include "platform/window/message_box.h"
#include "report/bands/areas.h"
#include "report/commands/objects/followers.h"
#include "report/definition/data_kind.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/document/without_undo.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/parameter_field.h"
#include "report/fields/running_total.h"
#include "report/fields/sql_expression.h"
#include "report/fields/uncounted_columns.h"
#include "report/needs/charts.h"
#include "report/needs/grids.h"
#include "report/objects/report_object.h"
#include "report/objects/subreport_links.h"
#include "report/sources/data_source_manager.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint32_t kMostSampleRecords = 100;

QMErrorInfoPtr chainOf(ErrorCode code) {
  return code ? QMMakeCurrentError(code) : QMErrorInfoPtr();
}

bool isCancelled(const QMErrorInfoPtr& failure) {
  return failure && failure->HasCode(error::userCancelled);
}

ErrorCode refuse(ErrorCode why, const RDFieldDefinition* field) {
  return QMSetError(why, 0, field ? field->GetFormulaName() : std::string());
}

// A formula that has not compiled cannot say when it is evaluated, and fails with an error of its own.
bool isNoRecordField(const RDFieldDefinition& field) {
  auto* formula = dynamic_cast<const RDFormulaFieldDefinition*>(&field);
  return !field.IsEvaluatedWhileReadingRecords() && (!formula || formula->IsCompiled());
}

// No total is known before all records are, so a formula that uses one cannot be totalled itself.
bool usesTotals(RDFieldDefinition* field) {
  if (!field || !field->IsFormulaField()) return false;
  FieldCollector fields;
  field->EnumerateFields(fields, {});
  return std::ranges::any_of(fields, &RDFieldDefinition::IsSummaryField);
}

// ---- Before a run

ErrorCode checkPageAreas(const RDReportDefinition& report) {
  const RDAreaPair* page = report.GetPageAreaPair();
  if (!page || !report.GetPrinter()) return 0;
  PageMargins margins;
  report.GetPageMargins(margins);
  const int64_t room = int64_t(report.GetPrinter()->GetPaperSize().cy) - margins.top - margins.bottom;
  if (room <= 0) return QMSetError(error::noRoomForBody);
  const int64_t needed =
      int64_t(page->GetHeaderArea().GetFixedHeight()) + page->GetFooterArea().GetFixedHeight();
  return needed < room ? 0 : QMSetError(error::pageHeaderFooterTooLarge);
}

ErrorCode checkSummaries(const RDReportDefinition& report) {
  const RDFieldManager& fields = report.GetFieldManager();
  for (size_t i = 0; auto* summary = fields.GetFieldAt<RDSummaryFieldDefinition>(i); ++i) {
    const RDAreaPair* pair = summary->GetAreaPair();
    if (pair && !pair->IsGroupPair() && pair->GetKind() != AreaKind::Report)
      return refuse(error::summaryWithoutGroup, summary);
    if (!summary->IsUsed()) continue;
    for (RDFieldDefinition* operand :
         {summary->GetSummarizedField(), summary->GetSecondarySummarizedField()}) {
      if (pair && usesTotals(operand)) return refuse(error::fieldNotSummarizable, operand);
      if (summary->IsPercentage() && operand && !operand->IsSummaryField() && isNoRecordField(*operand))
        return refuse(error::percentageFieldEvaluatedTooLate, operand);
    }
  }
  return 0;
}

ErrorCode checkRunningTotals(const RDReportDefinition& report) {
  const RDFieldManager& fields = report.GetFieldManager();
  for (size_t i = 0; auto* total = fields.GetFieldAt<RDRunningTotalFieldDefinition>(i); ++i) {
    if (!total->IsUsed()) continue;
    FieldCollector exempt, needed;
    exempt.Add(total);
    for (const RDRunningTotalCondition* condition :
         {&total->GetEvaluateCondition(), &total->GetResetCondition()}) {
      exempt.Add(condition->GetConditionField());
      exempt.Add(condition->GetConditionFormula());
    }
    total->EnumerateFields(needed, kAllFields);
    for (const RDFieldDefinition* field : needed) {
      const bool early = field->IsEvaluatedBeforeReadingRecords() || field->IsEvaluatedWhileReadingRecords();
      if (!early && !field->IsSummaryField() && !exempt.Contains(field))
        return refuse(error::runningTotalFieldEvaluatedTooLate, field);
    }
  }
  return 0;
}

ErrorCode checkGroups(const RDReportDefinition& report) {
  for (uint16_t n = 0; const RDGroupAreaPair* group = report.GetGroupAreaPair(n); ++n) {
    if (auto e = group->GetGroupOptions().CheckSpecifiedOrder()) return e;
    const RDFieldDefinition* field = group->GetGroupOptions().GetConditionField();
    if (!field) return QMSetError(error::groupWithoutField);  // It went with its table.
    if (isNoRecordField(*field)) return refuse(error::groupFieldEvaluatedTooLate, field);
  }
  return 0;
}

ErrorCode settleCrossTabs(const RDReportDefinition& report) {
  for (RDReportObject* crossTab : report.GetCrossTabs())
    if (auto e = dynamic_cast<GridContents&>(*crossTab).RemoveEmptyGroups()) return e;
  return 0;
}

ErrorCode checkValueGrids(const RDReportDefinition& report) {
  for (const RDSection* section : report.GetSections()) {
    for (auto& object : section->GetObjects()) {
      auto* analysis = dynamic_cast<const AnalysisContents*>(object.get());
      if (!analysis) continue;
      for (const RDFieldDefinition* field : analysis->GetNumericConditionFields())
        if (!field->IsNumeric()) return refuse(error::gridConditionNotNumeric, field);
      FieldCollector late;
      object->GetUsedFields(late, {.printTimeOnly = true, .formatFormulas = true});
      for (const RDFieldDefinition* field : late)
        if (field->HasPrintTimeState()) return refuse(error::gridFieldEvaluatedTooLate, field);
    }
  }
  return 0;
}

// ---- Against the database

// While the answer lives, a verification also maps these columns, and fails or asks where one of them is
// lost.
std::vector<FieldReference> useColumnsToVerify(RDReportDefinition& report, const DatabaseVerification& how) {
  // Where there is no user, nobody chooses from the values that a parameter offers. A printing must not fail
  // because their column is lost.
  const bool offersNoValues = how.withoutAsking && !hasDisplay();
  return offersNoValues ? useColumnsOfSQLExpressions(report) : useUncountedColumns(report);
}

}  // namespace

ErrorCode RDReportDefinition::CheckBeforeRun() {
  for (auto check :
       {checkPageAreas, checkSummaries, checkRunningTotals, checkGroups, settleCrossTabs, checkValueGrids})
    if (auto e = check(*this)) return e;
  return 0;
}

// ---- Against the database

ErrorCode RDReportDefinition::verifyWithSubreports(DatabaseVerification how, bool& anyChanged) {
  const auto tellUser = [this](const QMErrorInfoPtr& failure) {
    if (failure && !isCancelled(failure)) ReportError(QMSetCurrentError(failure));
  };
  QMErrorInfoPtr failure;
  if (database_->HasChanged()) {
    anyChanged = true;
    SuspendNotifications();
    bool tablesChanged = false, columnsLost = false;
    QMDoc& history = document_->GetRootDocument();
    const auto mayLoseColumns = [&] {
      return columnsLost = columnsLost || !hasDisplay() || MayEmptyHistory(history);
    };
    failure = chainOf(guarded([&] {
      const std::vector<FieldReference> uses = useColumnsToVerify(*this, how);
      return database_->Verify({how.silently, how.withoutAsking, &tablesChanged, mayLoseColumns});
    }));
    tellUser(failure);
    tellUser(chainOf(guarded([&] { return fields_->SyncDatabaseParameters(true); })));
    tellUser(chainOf(FinishLoading(true)));
    if (!failure || tablesChanged) {  // What one table fails in does not undo the changes of the others.
      if (DSDataSourceManager* sources = document_->GetDataSourceManager()) sources->DiscardSavedData(false);
      MarkModified();
    }
    // An earlier edit, taken back, would name columns as they were called before.
    if (columnsLost) history.ClearHistory();
    takeStylesFromData(*this);  // The titles of charts name columns too.
    if (isCancelled(failure)) return 0;
  }
  // Each subreport tells the user of its own errors. They do not stop a printing, for nobody may ever open
  // that subreport; where its records are needed, reading them fails.
  for (int32_t i = 0; i < document_->GetSubreportCount(); ++i)
    if (RDReportDefinition* subreport = document_->GetSubreport(i)->GetReportDefinition())
      if (auto e = subreport->verifyWithSubreports(how, anyChanged); e && !failure && !how.withoutAsking)
        failure = QMMakeCurrentError(e);
  return failure ? QMSetCurrentError(failure) : 0;
}

ErrorCode RDReportDefinition::VerifyDatabase(DatabaseVerification how) {
  bool anyChanged = false;
  const ErrorCode result = verifyWithSubreports(how, anyChanged);
  if (!anyChanged && !how.silently)
    QMMessageBoxIds(textId::verifyDatabase, textId::databaseUpToDate, MB_OK | MB_ICONEXCLAMATION);
  return result;
}

bool RDReportDefinition::NeedsDatabaseVerification(bool& needed) {
  return !database_->NeedsVerification(needed);
}

// Cubes named their levels differently when reports before version 8 were made.
ErrorCode RDReportDefinition::CheckOnOpen() {
  if (checkedOnOpen_) return 0;
  ErrorCode result;
  if (settings.dataKind == kOlapData && document_->fileVersion.major < kCurrentFileVersion.major &&
      HasFieldsWithoutLevelNames()) {
    if (QMMessageBoxIds(textId::verifyDatabase, textId::verifyDatabase, MB_OKCANCEL | MB_ICONQUESTION) !=
        IDOK)
      return QMSetError(error::userCancelled);
    if (auto e = RefreshOlapGrids()) QMReportError(e);
    result = VerifyDatabase();
  }
  checkedOnOpen_ = true;
  return result;
}

bool RDReportDefinition::HasFieldsWithoutLevelNames() const {
  return std::ranges::any_of(fields_->GetFields(FieldKind::Database), [](const RDFieldDefinition* field) {
    const std::string name = field->GetFormulaName();
    auto contains = [&](std::string_view part) {
      return name.find(part) != name.npos;
    };
    return !contains(", level ") || (name.ends_with(')') && !contains(" (long)"));
  });
}

// ---- What it holds

bool RDReportDefinition::CanSaveInFormat(FileFormat format, std::string& message) const {
  if (format != FileFormat::Older) return true;
  if (!fields_->CanSaveInOlderFormat(message)) return false;
  for (const FormulaReference* formula :
       {&recordSelection_, &groupSelection_, &recordSearch_, &groupSearch_, &supplementarySelection_})
    if (*formula && !(*formula)->CheckOlderFormat(message)) return false;
  return std::ranges::all_of(pairs_, [&](auto& pair) { return pair->CheckSaveInOldFormat(message); }) &&
         database_->CanSaveInOlderFormat(message);
}

ReportContentKinds RDReportDefinition::CollectObjectKinds() const {
  ReportContentKinds kinds;
  for (const RDSection* section : sections_) {
    for (auto& object : section->GetObjects()) {
      kinds.charts |= object->IsChartObject();
      kinds.maps |= object->IsMapObject();
      kinds.multiLineObjects |= object->IsMultiLineCapable();
    }
  }
  return kinds;
}

Block RDReportDefinition::GetSamplePicture(RDFieldDefinition& field) {
  auto* column = dynamic_cast<RDDatabaseFieldDefinition*>(&field);
  if (!column || !column->IsBlob()) return nullptr;
  const FieldReference held(nullptr, column, CountedAs::Hold);  // gives it a handle
  Block picture;
  static_cast<void>(
      database_->BrowseValues(column->GetFieldHandle(), kMostSampleRecords, [&](const ValueBytes& value) {
        const std::string_view bytes(static_cast<const char*>(value.data()), value.size());
        if (Block sample = makeBlock(bytes); IsSupportedPicture(sample)) picture = std::move(sample);
        return !picture;
      }));
  return picture;
}

bool RDReportDefinition::ParameterCountDiffers(bool onlyUnlinked) const {
  int32_t used = 0;
  for (size_t i = 0; auto* parameter = fields_->GetFieldAt<RDPromptingVarFieldDefinition>(i); ++i)
    used +=
        parameter->IsUsed() && !(onlyUnlinked && IsMadeForLink(*parameter) && !parameter->IsFromDatabase());
  const RDReportDefinition* parent = GetParentDefinition();
  const RDSubreportPromptingVarLinkObject* links = parent ? parent->FindSubreportLinks(*document_) : nullptr;
  return used != (links ? links->GetLinks().GetSize() : 0);
}

// ---- Tables

ErrorCode RDReportDefinition::SetTableSessionInfo(uint16_t table, const DBSessionInfo& info, bool allTables) {
  if (auto e = database_->SetTableSessionInfo(table, info, allTables)) return e;
  MarkModified();
  return 0;
}

ErrorCode RDReportDefinition::SetTableLogOnInfo(uint16_t table, const TableLogOn& info, bool allTables) {
  if (auto e = database_->SetTableLogOnInfo(table, info, allTables)) return e;
  MarkModified();
  return 0;
}

ErrorCode RDReportDefinition::SetTableLocation(uint16_t table, const DBTableLocation& location) {
  if (auto e = database_->SetTableLocation(table, location)) return e;
  MarkModified();
  return 0;
}

void RDReportDefinition::BindDatabaseParameter(std::string_view name,
                                               const RDPromptingVarFieldDefinition& parameter) {
  database_->BindParameter(name, parameter);
}

}  // namespace vr
