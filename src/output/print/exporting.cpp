// Exports: what the user or the options choose, and the run.
#include "framework/base/variant.h"
#include "framework/objects/automation_error.h"
#include "output/export/export_dialog.h"
#include "output/export/job/export_session.h"
#include "output/export/library_manager.h"
#include "output/export/request.h"
#include "output/print/print_export_job.h"
#include "output/print/view_context.h"
#include "platform/system/private_folder.h"
#include "platform/window/application.h"
#include "report/document/report_document.h"
#include "report/document/report_use.h"
#include "text_ids.h"

namespace vr {

// ---- What is exported

ErrorCode PrintExportJob::withSession(const ExportRequest& request,
                                      const std::function<ErrorCode(ExportSession&)>& work) {
  // The session only asks for options or converts them, so nobody is asked for the values of parameters.
  struct NoPrompting {
    // Restores the setting in its destructor, so the early returns below, and an exception, leave
    // parameterPrompting as it was. It has to exist before the data source is prepared.
    explicit NoPrompting(PrintExportJob& job) : job(job), prompting(job.parameterPrompting) {
      job.parameterPrompting = false;
    }
    ~NoPrompting() { job.parameterPrompting = prompting; }
    PrintExportJob& job;
    const bool prompting;
  } noPrompting(*this);

  DSReportParameters* parameters = nullptr;
  DSDataSourceBase* source = nullptr;
  if (auto e = PrepareDataSource(parameters, source)) return e;
  std::unique_ptr<ExportSession> session;
  if (auto e = ExportSession::Create(request, {document_, *source, *parameters, GetDialogParent()}, session))
    return e;
  // The session lives only as long as this call, so work must not keep a reference to it.
  return work(*session);
}

// The libraries ask for their options when the session is made without any.
ErrorCode PrintExportJob::ChooseExportInteractively(ExportRequest& request, const ViewContext* view) {
  if (auto e = ExportDllManager::ScanExportDlls()) return e;
  // Either the document itself is a subreport, or the view shows one, which it tells by a report
  // name that is not empty.
  const bool isSubreport = document_.IsSubreport() || (view && !view->reportName.empty());
  const ExportedPart part = isSubreport ? ExportedPart::Subreport : ExportedPart::Report;
  // A dialog that ends without both libraries counts as cancelled. Where there is no display
  // nobody could have cancelled, so the error says instead that there was nobody to ask.
  if (!ShowExportDialog(GetDialogParent(), part, request) || !request.format.library ||
      !request.destination.library)
    return QMSetError(hasDisplay() ? error::userCancelled : ErrorCode(textId::nobodyToAsk));
  // The session is made from request, so the options are collected apart and moved into it only
  // when the session has ended. If encoding fails, request keeps the options it had.
  ExportOptionsBlock format, destination;
  if (auto e = withSession(request, [&](ExportSession& s) { return s.EncodeOptions(format, destination); }))
    return e;
  request.formatOptions = std::move(format);
  request.destinationOptions = std::move(destination);
  return 0;
}

ErrorCode PrintExportJob::DecodeChosenOptions(const ExportRequest& request) {
  return withSession(request, [&](ExportSession& session) {
    return session.DecodeOptions(request.formatOptions, request.destinationOptions);
  });
}

HRESULT PrintExportJob::PromptForExportOptions(const GUID& iid) {
  if (isBusy()) return E_ACCESSDENIED;
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    ExportRequest request;
    if (auto e = ChooseExportInteractively(request)) return e;
    if (auto e = DecodeChosenOptions(request)) return e;
    // Replaced only when choosing and decoding have both succeeded. After a cancel or a failure
    // the earlier options still stand.
    exportOptions = ReadExportRequest(request);
    return 0;
  });
  // A cancel is reported through the state, and the caller gets S_OK. Any other failure becomes an
  // HRESULT.
  if (!QMIsUserCancelled(failure)) return failure ? ErrorCodeToHResult(iid, failure) : S_OK;
  SetState(vrPrintingCancelled);
  return S_OK;
}

// ---- Runs

ErrorCode PrintExportJob::RunExportSession(const ViewContext* view, const ExportRequest& request) {
  beginOutput();
  Ref<DSReportParameters> parameters;
  DataSourceUse source;
  if (auto e = PrepareRun(view, parameters, source, {})) return e;
  // Read before the parameters are filled, because a cancel there can turn promptAgain_ off. The
  // session gets the same answer below.
  const bool prompt = promptAgain_ && parameterPrompting;
  if (auto e = stopPromptingIfCancelled(parameters->Fill(prompt))) return e;

  std::unique_ptr<ExportSession> created;
  if (auto e = ExportSession::Create(
          request, {*source->GetDocument(), *source, *parameters, GetDialogParent(), displayProgress},
          created))
    return e;
  // Taken before the pointer is moved into SetOutput, which leaves created empty. The session
  // itself stays where it is, so the reference remains good for Run.
  ExportSession& session = *created;
  session.promptForParameters = prompt;
  SetOutput(std::move(created));
  return session.Run();
}

// A user who cancels has made no error. But a program that has left out the value of a parameter hears of it,
// as it does when it prints.
HRESULT PrintExportJob::runExport(const ViewContext* view, const GUID& iid, ChosenBy chosenBy,
                                  const ExportChoice& choose) {
  if (isBusy()) return E_ACCESSDENIED;
  const ReportUse use(document_, ReportUse::Kind::Reading);
  // Remembered before the run, to tell a cancel during it from one that came earlier. If
  // promptAgain_ goes from true to false, a prompt for values was cancelled in this run. If it was
  // false already, lacksValues stays false.
  const bool mayPrompt = promptAgain_;
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    ExportRequest request;
    if (auto e = choose(request)) return e;
    // Set only after the choice, so an export cancelled in its dialog is never shown as in
    // progress.
    SetState(vrPrintingInProgress);
    return runWithShownRecords([&] { return RunExportSession(view, request); });
  });
  const bool lacksValues = mayPrompt && !promptAgain_;
  if (!QMIsUserCancelled(failure) || (lacksValues && chosenBy == ChosenBy::Program))
    return finishRun(failure, iid);
  // The output of the cancelled run is dropped before the state tells that it is over.
  SetOutput(nullptr);
  SetState(vrPrintingCancelled);
  return S_OK;
}

HRESULT PrintExportJob::Export(const VARIANT& promptUser, const GUID& iid) {
  if (!IsVariantBool(promptUser, /*allowMissing=*/true)) return DISP_E_TYPEMISMATCH;
  // A missing argument means yes: it passes the check above, is no Boolean here, and so asks. Only
  // an explicit false takes the stored options.
  const bool asks = !IsVariantBool(promptUser) || VariantToBool(promptUser);
  return runExport(nullptr, iid, asks ? ChosenBy::User : ChosenBy::Program, [&](ExportRequest& request) {
    return asks ? ChooseExportInteractively(request) : FillExportRequest(exportOptions, request);
  });
}

HRESULT PrintExportJob::ExportView(const ViewContext& view, const GUID& iid) {
  return runExport(&view, iid, ChosenBy::User,
                   [&](ExportRequest& request) { return ChooseExportInteractively(request, &view); });
}

HRESULT PrintExportJob::ExportPages(const ViewContext& view, VARIANT* bytes, const GUID& iid) {
  if (isBusy()) return E_ACCESSDENIED;
  // Declared out here because the file is read after runExport has returned, and the folder must
  // last until then.
  std::optional<PrivateFolder> folder;
  std::string path;
  const HRESULT status = runExport(&view, iid, ChosenBy::Program, [&](ExportRequest& request) {
    path = folder.emplace() / "exp";
    // Set on the lasting options before they are copied, so the disk file stays chosen for later
    // exports. The changes below reach only the copy.
    static_cast<void>(exportOptions.SetDestinationType(vrEDTDiskFile));
    // This file goes, so later exports must not find its name in the options.
    ExportOptions inOneFile = exportOptions;
    // The same path for each kind of file name, so the result is found there whichever of them the
    // format uses. Only this one file is read back, hence no separate pages or files.
    inOneFile.diskFileName = inOneFile.htmlFileName = inOneFile.xmlFileName = path;
    inOneFile.htmlEnableSeparatedPages = false;
    inOneFile.xmlAllowMultipleFiles = false;
    const ErrorCode failure = FillExportRequest(inOneFile, request);
    exportOptions.formatDllName = inOneFile.formatDllName;  // which FillExportRequest has set, for clients
    return failure;
  });
  // S_OK also stands for a cancel, so only the state tells that there is a file to load. Otherwise
  // bytes is left untouched.
  if (status != S_OK || state_ != vrPrintingCompleted) return status;
  return LoadFileIntoVariant(path, bytes, VT_ARRAY | VT_UI1);
}

}  // namespace vr
