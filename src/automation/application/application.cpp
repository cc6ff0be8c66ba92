/*
 * Opens and creates reports for clients. OpenReport and NewReport both make an empty document,
 * give it the application through AddReport and only then fill it, so the report already holds the
 * application while it loads. GiveApplication does the same for a report that came about without a
 * client's call. The application is registered with the library for as long as it exists.
 */
#include "automation/application/application.h"

#include "automation/application/module_app.h"
#include "automation/report/file_failure.h"
#include "automation/report/report_body.h"
#include "database/definition/database_definition.h"
#include "framework/options/process_options.h"
#include "platform/system/file.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/document/told_by_answer.h"

namespace vr {
namespace {

// The application is kept with the main report, so a subreport leads to that of its main report.
ReportBody& bodyOf(RDReportDocument& report) {
  return static_cast<ReportBody&>(report.GetMainReport().GetFaces());
}

}  // namespace

CMApplication::CMApplication() {
  if (ReportModuleApp* library = GetReportModuleApp()) library->RegisterApplication();
}

CMApplication::~CMApplication() {
  if (ReportModuleApp* library = GetReportModuleApp()) library->UnregisterApplication();
}

void CMApplication::AddReport(RDReportDocument& report) {
  refuse(hand(this, bodyOf(report).application.out()));
}

void GiveApplication(RDReportDocument& report) {
  if (!bodyOf(report).application) makeKept<CMApplication>()->AddReport(report);
}

// ---- Reports

Result<Kept<RDReportDocument>> CMApplication::OpenReport(const std::string& path,
                                                         const Matching<int32_t>& method) {
  // A method that the client left out counts as the default. Unknown ones are refused before the
  // file is touched.
  const int32_t how = method.orDefault(vrOpenReportByDefault);
  if (how != vrOpenReportByDefault && how != vrOpenReportByTempCopy) return E_INVALIDARG;
  // Only tries whether the file can be read, so that the client hears why not.
  if (auto e = guarded([&] { CFile(path, CFile::modeRead | CFile::shareDenyNone); }))
    return failureToOpen(path, e).Raise(IApplication::iid);

  auto report = makeKept<RDReportDocument>();
  AddReport(*report);
  // A temporary copy is opened to read, the file itself to be edited.
  const bool copies = how == vrOpenReportByTempCopy;
  ErrorCode failure;
  {
    const ToldByAnswer told(*report);
    failure = report->OpenDocumentEx(
        path, copies ? RDReportDocument::OpenToRead : RDReportDocument::OpenToEdit, copies);
  }
  if (!failure) return report;
  // A question that the user cancels is no failure of the call. The client gets the report as it is then.
  if (QMIsUserCancelled(failure)) return report;
  return failureToOpen(path, failure).Raise(IApplication::iid);
}

Result<Kept<RDReportDocument>> CMApplication::NewReport() {
  auto report = makeKept<RDReportDocument>();
  AddReport(*report);
  if (auto failure = StartNewReport(*report)) return failure;
  return report;
}

// The reset comes first, because Initialize works on the definition that it leaves behind. A
// host's stream starts a new report through here too.
Status StartNewReport(RDReportDocument& report) {
  if (!report.ResetReportDefinition()) return E_FAIL;
  return report.GetReportDefinition()->Initialize(std::make_unique<DBDatabaseDefinition>());
}

// ---- Options

void CMApplication::SetMorePrintEngineErrorMessages(bool on) {
  ShowDatabaseErrors(on);
}

void CMApplication::SetMatchLogOnInfo(bool on) {
  DBSetMatchLogOnInfo(on);
}

}  // namespace vr
