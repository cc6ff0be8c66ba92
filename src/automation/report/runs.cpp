// Printing, exporting, reading and saving. All runs are the job's.
#include "automation/pages/page_engine.h"
#include "automation/report/export_options.h"
#include "automation/report/file_failure.h"
#include "automation/report/job.h"
#include "automation/report/printing_status.h"
#include "automation/report/report.h"
#include "database/access/opened_database.h"
#include "database/definition/database_definition.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"

namespace vr {

PrintExportJob& jobOf(const ServedBody& body) {
  PrintExportJob* job = nullptr;
  QMThrowError(body.document()->GetPrintExportJob(job));
  return *job;
}

HRESULT CMReport::PrintOut(Idle, const VARIANT& promptUser, const VARIANT& copies, const VARIANT& collated,
                           const VARIANT& startPage, const VARIANT& stopPage) {
  return jobOf(*this).PrintOut(promptUser, copies, collated, startPage, stopPage, IReport::iid);
}

HRESULT CMReport::Export(Idle, const VARIANT& promptUser) {
  return jobOf(*this).Export(promptUser, IReport::iid);
}

Kept<CCmdTarget> CMReport::ExportOptions() const {
  return makeKept<CMExportOptions>(*document());
}

Kept<CCmdTarget> CMReport::PageEngine() const {
  return makeKept<CMPageEngine>(*document());
}

void CMReport::CancelPrinting() {
  jobOf(*this).CancelPrinting();
}

Kept<CCmdTarget> CMReport::PrintingStatus() const {
  return makeKept<CMPrintingStatus>(*document());
}

HRESULT CMReport::SetDialogParentWindow(Idle, uint32_t window) {
  return jobOf(*this).SetDialogParentWindow(IReport::iid, window);
}

bool CMReport::EnableParameterPrompting() const {
  return jobOf(*this).parameterPrompting;
}
void CMReport::SetEnableParameterPrompting(Idle, bool on) {
  jobOf(*this).parameterPrompting = on;
}
bool CMReport::DisplayProgressDialog() const {
  return jobOf(*this).displayProgress;
}
void CMReport::SetDisplayProgressDialog(Idle, bool on) {
  jobOf(*this).displayProgress = on;
}

// ---- Records

bool CMReport::HasSavedData() const {
  return document()->HasSavedData(/*thisReportOnly=*/false);
}

void CMReport::DiscardSavedData(Ready) {
  jobOf(*this).DiscardSavedData();
}

HRESULT CMReport::ReadRecords(Idle) {
  return jobOf(*this).ReadRecords(IReport::iid);
}

// The columns that the report uses, in the order of its tables, but for those that no array can show.
static std::vector<RDFieldDefinition*> shownColumns(const RDReportDefinition& report) {
  std::vector<RDFieldDefinition*> shown;
  const DBDatabaseDefinition& database = report.GetDatabaseDefinition();
  for (uint16_t table = 0; table < database.GetTableCount(); ++table) {
    std::vector<DBColumnInfo> columns;
    QMThrowError(database.GetTableFields(table, columns));
    for (const DBColumnInfo& column : columns) {
      RDDatabaseFieldDefinition* field = nullptr;
      QMThrowError(report.GetFieldManager().GetDatabaseField(column.name, column.tableAlias, field));
      if (field->IsUsed() && !field->IsMemo() && !field->IsBinary()) shown.push_back(field);
    }
  }
  return shown;
}

Result<Variant> CMReport::GetNextRows(int32_t startRow, int32_t& rowCount) {
  Variant rows;
  const HRESULT status =
      jobOf(*this).GetNextRows(startRow, rowCount, &rows, shownColumns(definition()), IReport::iid);
  if (failed(status)) return status;
  return rows;
}

Result<std::string> CMReport::SQLQueryString() const {
  std::string text;
  const HRESULT status = jobOf(*this).GetSQLQueryString(IReport::iid, text);
  if (failed(status)) return status;
  return text;
}

HRESULT CMReport::SetSQLQueryString(Ready, std::string text) {
  RecordChange();
  const auto userParts = [this] {
    return definition().GetDatabaseDefinition().GetOpenedDatabase().serverRequest.userParts;
  };
  const SQLUserParts before = userParts();
  // Despite its name, it makes a text that is not empty the query.
  const HRESULT status = jobOf(*this).GetSQLQueryString(IReport::iid, text);
  // The main report's pages may show records of this one.
  if (!failed(status) && userParts() != before) definition().Changed(ChangeTableLocations);
  return status;
}

// ---- Files. Data are saved only where the report's own option asks for them.

Status CMReport::Save(Idle, const RequiredText& path) {
  return afterSave(path.text, document()->SaveToFile(path.text, /*withData=*/false));
}

Status CMReport::SaveAs(Idle, const RequiredText& path, VRReportFileFormat format) {
  if (format != vr70FileFormat && format != vr80FileFormat) return E_INVALIDARG;
  return afterSave(path.text, document()->SaveToFile(path.text, /*withData=*/false, FileFormat(format)));
}

}  // namespace vr
