/*
 * Carries one export through two libraries, one that writes a format and one that delivers the
 * result. Create describes the report in a layout and begins both libraries, the format first
 * because the destination is given its handle. Run then opens the output, lets a job feed the
 * format library, and hands the names of the finished files to the destination library. The two
 * handles mark what has begun, and the destructor ends just that. The cancel flag is shared with
 * the data source, so a cancel from either side stops the export.
 */
#include "output/export/job/export_session.h"

#include "framework/base/path.h"
#include "framework/document/final_folder.h"
#include "framework/files/file.h"
#include "output/export/job/export_job.h"
#include "output/export/job/format_output.h"
#include "output/export/job/output_files.h"
#include "output/export/job/progress_dialog.h"
#include "output/export/layout/export_layout.h"
#include "platform/system/names.h"
#include "platform/window/application.h"
#include "report/document/report_document.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/start_variables.h"

namespace vr {
namespace {

// The first two are compared with a name in lower case, so they must be written that way.
constexpr std::string_view kReportLibrary = "k7mvr", kDesignLibrary = "k7mrdef", kXmlLibrary = "k7mxml";

// Older libraries do not say what they want.
ExportFeed feedOf(const ExportFormat& format) {
  static_cast<void>(format.library->Load());  // It tells the version. If it fails, so does the first entry.
  const uint32_t id = format.info.formatId;   // of kReportLibrary: 0 the current file format, 1 the older one
  // Here the name and the format id decide. For kReportLibrary, id 1 gives the older report file
  // and id 2 gives records. For kDesignLibrary, only id 0 gives the design.
  if (format.library->version < kExportVersion800) {
    const std::string name = lowerName(format.library->GetBaseName());
    if (name == kReportLibrary && id <= 1) return id ? ExportFeed::OlderReportFile : ExportFeed::ReportFile;
    return name == kDesignLibrary && id == 0 ? ExportFeed::Design : ExportFeed::Records;
  }
  // The value comes from the library, so one that is not listed must be expected, and is treated
  // as records. ReportFileToo is folded into ReportFile here.
  switch (format.info.feed) {
    case ExportFeed::Design:
    case ExportFeed::Pages:
    case ExportFeed::ReportFile:
    case ExportFeed::OlderReportFile: return format.info.feed;
    case ExportFeed::ReportFileToo: return ExportFeed::ReportFile;
    default: return ExportFeed::Records;
  }
}

// A std::string must not be made from a null pointer.
std::string textOf(const char* text) {
  return text ? text : "";
}

int32_t notImplemented(ExportJobContext*, uint32_t) {
  return kExportNotImplemented;
}

}  // namespace

// Keeps the error from being wrapped twice when it passes through several callers: one that is
// exportFailed already is returned as it is, any other becomes its cause.
ErrorCode exportFailure(ErrorCode cause) {
  return cause == error::exportFailed ? cause : QMSetError(error::exportFailed, cause);
}

// ---- Both libraries begin

ExportSession::ExportSession(const ExportRequest& request, const ExportRun& run)
    : ExportOutputTarget(run.document, run.source, run.parameters),
      request_(request),
      parent_(run.parent),
      showProgress_(run.showProgress),
      feed_(feedOf(request.format)) {}

ErrorCode ExportSession::Create(const ExportRequest& request, const ExportRun& run,
                                std::unique_ptr<ExportSession>& session) {
  session = nullptr;
  if (!request.format.library || !request.destination.library) return QMSetError(error::notSupported);
  // Declared outside the guarded call, so that a session that fails halfway through begin can
  // still be marked as abandoned before it is destroyed.
  std::unique_ptr<ExportSession> created;
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    created.reset(new ExportSession(request, run));
    return created->begin();
  });
  if (!failure) {
    session = std::move(created);
    return 0;
  }
  // Taken before the session goes, because its destructor calls the libraries once more and may
  // disturb the current error.
  const QMErrorInfoPtr chain = QMMakeCurrentError(failure);
  if (created) created->abandoned_ = true;
  created = nullptr;
  // Whoever cancelled need not be told of it, so only other failures are reported.
  if (!chain->HasCode(error::userCancelled)) run.document.ReportError(failure);
  return QMSetCurrentError(chain);  // whoever was told may have cleared it
}

ErrorCode ExportSession::begin() {
  // What would be saved is the main report.
  if (IsReportFile() && document_.IsSubreport()) return QMSetError(error::notSupported);
  // The destination gets a description that holds the format's handle and `files_`, and both are
  // set by beginFormat.
  if (auto e = beginFormat()) return e;
  return beginDestination();
}

ErrorCode ExportSession::beginFormat() {
  ExportFormatDll& library = *request_.format.library;
  const bool isXml = equalNames(library.GetBaseName(), kXmlLibrary);
  // The names must be there before the layout is built from the document.
  if (isXml)
    if (auto e = document_.PrepareObjectNames()) return e;
  layout_ = std::make_unique<ExportLayout>(
      ExportLayoutSettings{.interfaceVersion = library.version,
                           .leftToRight = request_.format.info.leftToRight != 0,
                           .isXml = isXml,
                           .drillDownLevel = source_->GetBaseLevel()});
  // Build fills `report_`, which is passed to the format library next.
  if (auto e = layout_->Build(document_, reportFileNameOf(document_), report_)) return e;
  ExportHandle handle = nullptr;
  const int32_t answer = library.InitExportFormat(parent_, report_, request_.format.info.formatId,
                                                  request_.formatOptions.get(), &handle, &files_);
  // There is no handle yet, so the text is asked for with null. `format_` stays unset, and the
  // destructor then does not end a format that never began.
  if (answer) return ExportDll::ToStepError(answer, error::exportFailed, library.GetErrorText(nullptr));
  format_ = handle;
  return 0;
}

ErrorCode ExportSession::beginDestination() {
  ExportDestinationDll& library = *request_.destination.library;
  description_ = std::make_unique<ExportFormatDescription>(document_, request_.format.info, *format_, files_);
  const ExportDestinationIO* io = nullptr;
  ExportHandle handle = nullptr;
  const int32_t answer = library.InitExportDestination(parent_, request_.destination.info.destinationId,
                                                       request_.destinationOptions.get(),
                                                       &description_->GetRecord(), &handle, &io);
  if (answer) return ExportDll::ToStepError(answer, error::exportFailed, library.GetErrorText(nullptr));
  // Set only after success, for the same reason as `format_`.
  destination_ = handle;
  output_ = std::make_unique<ExportOutput>(files_, library, handle, io);
  return 0;
}

// The records that the libraries were given live until both are done.
ExportSession::~ExportSession() {
  // The output is given up while both libraries are still there; then the format ends before the
  // destination. `abandoned_` tells each of them whether the export has failed.
  if (output_) output_->Abandon();
  if (format_) request_.format.library->TermExportFormat(*format_, abandoned_);
  if (destination_) request_.destination.library->TermExportDestination(*destination_, abandoned_);
}

// ---- The export

ErrorCode ExportSession::Run() {
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    if (auto e = output_->Open()) return e;
    if (auto e = exportAll()) return e;
    return deliver();
  });
  // Remembered for the destructor, which passes it to both libraries.
  abandoned_ = bool(failure);
  // A library may know only that a subreport or a value has failed. The cancel must be among the causes.
  if (failure && cancelled_ && !QMIsUserCancelled(failure))
    return exportFailure(QMSetError(error::userCancelled));
  return failure;
}

ErrorCode ExportSession::exportAll() {
  // Preparing may exchange the source or leave none. The pointer is therefore stored in `source_`
  // and tested again below before anything uses it.
  DSDataSourceBase* source = source_.get();
  if (!source) return QMSetError(error::dataSourceNotCreated);
  source->SetCancelled(false, CancelScope::WithChildren);  // An earlier run may have ended so.
  if (feed_ != ExportFeed::Design) {
    if (auto e = document_.GetDataSourceManager()->PrepareDataSources(
            source, {.parameters = parameters_.get(), .prompt = promptForParameters}))
      return e;
    source_.Set(source);
    if (!source) return QMSetError(error::dataSourceNotCreated);
  }

  const WholeReading wholeOrNothing(*source);
  std::unique_ptr<ExportProgressDialog> dialog;
  // Without a display the export runs on with no dialog, and Run gets null.
  if (showProgress_ && hasDisplay()) {
    dialog = std::make_unique<ExportProgressDialog>(parent_, *this);
    if (!dialog->Create()) return QMSetError(error::memoryFull);
    dialog->ShowWindow();
  }
  // Design and report files go through RecordExportJob as well, whose ProcessData sends no records
  // for them. The job is kept after the run, because deliver lends it as a context and
  // GetRecordsPrinted asks it for its count.
  if (feed_ == ExportFeed::Pages)
    job_ = std::make_unique<PageExportJob>(*this, *format_, document_, *source_);
  else
    job_ = std::make_unique<RecordExportJob>(*this, *format_, document_, *source_);
  const StartVariables duringRun(document_, *parameters_);
  const ErrorCode failure = job_->Run(dialog.get());
  // Closed before any failure is looked at. Run returns early when ProcessData fails, without its
  // own EndBusy, so it is called here in each case.
  if (dialog) {
    dialog->EndBusy();
    dialog->DestroyWindow();
  }
  if (auto e = output_->GetFailure()) return exportFailure(e);  // which the library may not heed
  if (failure) return failure;
  // The report is saved only after the job has succeeded, which for a report file includes the
  // check of its formulas.
  return IsReportFile() ? saveReport() : ErrorCode();
}

// The copy has the data that were exported, also where the report itself is saved without any. Nothing may
// fail between CheckSavedDataComplete and the save, because the next save relies on that check.
ErrorCode ExportSession::saveReport() {
  RDReportDocument& report = document_.GetMainReport();
  const bool older = feed_ == ExportFeed::OlderReportFile;
  return output_->SaveReport([&](const std::string& path) -> ErrorCode {
    if (auto e = report.AnalyseAllReports({.direct = older, .force = older})) return e;
    bool complete = false, usable = false;
    if (auto e = report.CheckSavedDataComplete(complete, usable, {.read = true, .olderFormat = older}))
      return e;
    // Either flag alone is not enough: a copy without all its data, or with data that cannot be
    // used, is not written.
    if (!complete || !usable) return QMSetError(error::recordsNotRead);
    report.warnAboutOlderFormat = false;
    // Where nobody knows the place of the copy, it may well lie beside the same files as the report.
    const std::string target = output_->GetTargetFolder();
    const QMFinalFolder delivered(target.empty() ? folderOf(report.GetPathName()) : target);
    return report.SaveToFile(path, /*withData=*/true, older ? FileFormat::Older : FileFormat::Current);
  });
}

ErrorCode ExportSession::deliver() {
  // A cancel may arrive after the last record, and nothing should be delivered then.
  if (IsCancelled()) return QMSetError(error::userCancelled);
  output_->AddFiles(files_);
  description_->AddFiles(files_);
  // The names are fetched only after Finish has succeeded. A failure from here on is one of
  // delivery, not of the export.
  if (auto e = output_->Finish()) return QMSetError(error::exportDeliveryFailed, e);
  const std::vector<const char*>& names = output_->GetNames();
  // The names are borrowed from `output_`, so its list must not change until ExportToDestination
  // has returned.
  ExportOutputFiles files{.count = uint32_t(names.size()), .fileNames = names.data(), .context = job_.get()};
  if (output_->HasOwnFiles()) {  // Then the callbacks must be there, though none does anything.
    files.open = files.close = files.abandon = notImplemented;
    // Read and write have signatures of their own, which differ in the const of the buffer, so the
    // shared function does not fit them.
    files.read = [](ExportJobContext*, uint32_t, void*, uint32_t, uint32_t*) -> int32_t {
      return kExportNotImplemented;
    };
    files.write = [](ExportJobContext*, uint32_t, const void*, uint32_t, uint32_t*) -> int32_t {
      return kExportNotImplemented;
    };
  }
  ExportDestinationDll& library = *request_.destination.library;
  const int32_t answer = library.ExportToDestination(*destination_, &files);
  return ExportDll::ToStepError(answer, error::exportDeliveryFailed,
                                answer ? library.GetErrorText(*destination_) : nullptr);
}

// ---- Options

ErrorCode ExportSession::EncodeOptions(ExportOptionsBlock& format, ExportOptionsBlock& destination) {
  // Both handles are dereferenced, so this needs a session that Create has delivered.
  ExportFormatDll& formats = *request_.format.library;
  ExportDestinationDll& destinations = *request_.destination.library;
  void* block = nullptr;
  uint32_t length = 0;
  if (formats.EncodeFormatOptions(*format_, &block, &length))
    return QMSetError(error::formatOptionsNotEncoded, 0, textOf(formats.GetErrorText(*format_)));
  format = formats.KeepOptions(request_.format.info.formatId, block, length);
  // Cleared, so that a destination library that succeeds without setting them yields an empty
  // block and not the format's options again.
  block = nullptr;
  length = 0;
  if (destinations.EncodeDestinationOptions(*destination_, &block, &length))
    return QMSetError(error::destinationOptionsNotEncoded, 0,
                      textOf(destinations.GetErrorText(*destination_)));
  destination = copyExportOptions(block, length);
  return 0;
}

ErrorCode ExportSession::DecodeOptions(const ExportOptionsBlock& format,
                                       const ExportOptionsBlock& destination) {
  ExportFormatDll& formats = *request_.format.library;
  ExportDestinationDll& destinations = *request_.destination.library;
  // The format comes first. If the destination then refuses its block, the format library has
  // already taken over its own.
  if (formats.DecodeFormatOptions(*format_, format.get()))
    return QMSetError(error::formatOptionsNotDecoded, 0, textOf(formats.GetErrorText(*format_)));
  if (destinations.DecodeDestinationOptions(*destination_, destination.get()))
    return QMSetError(error::destinationOptionsNotDecoded, 0,
                      textOf(destinations.GetErrorText(*destination_)));
  return 0;
}

// ---- Cancelling

void ExportSession::Cancel(bool cancel) {
  // The flag is kept besides the source's, because the source may be gone. Passing false takes a
  // cancel back in both.
  cancelled_ = cancel;
  if (source_) source_->SetCancelled(cancel, CancelScope::WithChildren);
}

bool ExportSession::IsCancelled() const {
  return cancelled_ || (source_ && source_->IsCancelled());
}

bool ExportSession::CheckCancel() {
  // Handling the waiting messages lets a click on cancel arrive, so the state is asked for again
  // afterwards. Once cancelled, or without progress, no messages are handled.
  if (!IsCancelled() && showProgress_) document_.PumpMessages();
  return IsCancelled();
}

uint32_t ExportSession::GetRecordsPrinted() const {
  // Stays valid after the run, since the job is kept. Before the first run it is 0.
  return job_ ? job_->GetRecordsDone() : 0;
}

}  // namespace vr
