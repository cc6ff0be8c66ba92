// A report over the tables of test_database.h, and its export through a recorder to a receiver. Also for
// other reports: `run` takes any.
#pragma once
#include "output/export/job/export_session.h"
#include "output/export/job/recorder.h"
#include "output/export/library_manager.h"
#include "output/print/print_export_job.h"
#include "platform/window/window.h"
#include "support/library_folders.h"
#include "support/test_report.h"

namespace vr {

class RecordedExport : public TestLibraryFolders {
 public:
  // Members are initialized in the order of their declaration, so both libraries are installed and
  // loaded before the references into them are taken.
  explicit RecordedExport(const char* module = "export_recorder", const char* name = "k7mrecorder.so")
      : format_(install(module, name)),
        destination_(install("export_receiver", "k7treceiver.so")),
        recorder(*format_.entry<ExportRecorder*()>("GetRecorder")()),
        receiver(*destination_.entry<ExportReceiver*()>("GetReceiver")()),
        formatLibrary(std::make_shared<ExportFormatDll>(first / name)),
        destinationLibrary(std::make_shared<ExportDestinationDll>(first / "k7treceiver.so")) {
    receiver.onDelivery = [this](const ExportOutputFiles& files) {
      // Copies the content during the delivery, while the files are there. A file without a name
      // is kept as an empty string, so the entries still match the files.
      for (uint32_t i = 0; i < files.count; ++i)
        delivered.push_back(files.fileNames[i] ? readFile(files.fileNames[i]) : "");
    };
  }

 private:
  Library format_, destination_;  // They stay loaded, so that the test can look into them at any time.

 public:
  ExportRecorder& recorder;
  ExportReceiver& receiver;
  std::shared_ptr<ExportFormatDll> formatLibrary;
  std::shared_ptr<ExportDestinationDll> destinationLibrary;
  std::vector<std::string> delivered;
  // Declared after the libraries, so it is destroyed before them and can still call them as it
  // ends.
  std::unique_ptr<ExportSession> session;
  ViewContext view;  // the whole report
  bool showProgress = false;
  void* formatOptions = nullptr;  // a plain block

  ErrorCode begin(RDReportDocument& document) {
    // Ends an earlier session before a new one uses the same recorder and receiver.
    session = nullptr;
    PrintExportJob* job = nullptr;
    Ref<DSReportParameters> parameters;
    DataSourceUse source;
    must(document.GetPrintExportJob(job));
    // Fills in the parameters and the data source that the session is created with.
    must(job->PrepareRun(&view, parameters, source, {}));
    return ExportSession::Create({.format = {formatLibrary, recorder.format},
                                  .formatOptions = {formatOptions,
                                                    [](void*) {
                                                    }},
                                  .destination = {destinationLibrary, receiver.destination}},
                                 {*source->GetDocument(), *source, *parameters, nullptr, showProgress},
                                 session);
  }
  // Until both libraries are done.
  ErrorCode run(RDReportDocument& document) {
    ErrorCode failure = begin(document);
    if (!failure) failure = session->Run();
    // Ending the session calls into the libraries and may change the current error. The chain is
    // therefore taken before and set again after, so that callers can still read the causes.
    const QMErrorInfoPtr chain = QMMakeCurrentError(failure);
    session = nullptr;
    return QMSetCurrentError(chain);
  }
};

// Handles are serial numbers.
inline CDialog* openDialog(uint16_t templateId) {
  // Tries each number below this bound and returns the first dialog made from the template, or
  // null if none is open.
  constexpr HWND kMostWindows = 10'000;
  for (HWND handle = 1; handle < kMostWindows; ++handle)
    if (auto* dialog = dynamic_cast<CDialog*>(windowFrom(handle));
        dialog && dialog->templateId() == templateId)
      return dialog;
  return nullptr;
}

}  // namespace vr
