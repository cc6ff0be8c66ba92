// One export, from a chosen format and destination to the delivered files:
//
//   std::unique_ptr<ExportSession> session;
//   if (auto e = ExportSession::Create(request, {document, source, parameters}, session)) return e;
//   if (auto e = session->Run()) return e;
//
// Creating it lets both libraries begin, and ask the user for options that the request lacks. Until the
// export has succeeded nothing is delivered, and no existing file changes.
#pragma once
#include "output/export/library.h"
#include "output/print/output_target.h"

namespace vr {

class ExportFormatDescription;
class ExportJob;
class ExportLayout;
class ExportOutput;

// error::exportFailed with this cause, but only once.
ErrorCode exportFailure(ErrorCode cause);

struct ExportRun {
  RDReportDocument& document;
  DSDataSourceBase& source;
  DSReportParameters& parameters;
  CWnd* parent = nullptr;  // of all windows that the export opens
  bool showProgress = false;
};

class ExportSession final : public ExportOutputTarget {
 public:
  // The error is error::userCancelled if the user cancels a library's questions.
  static ErrorCode Create(const ExportRequest&, const ExportRun&, std::unique_ptr<ExportSession>&);
  ~ExportSession() override;

  // Exports and delivers. After a cancel the error has error::userCancelled among its causes.
  ErrorCode Run();

  // ---- Options. Decoding turns a block in place into the plain one of options_api.h.
  ErrorCode EncodeOptions(ExportOptionsBlock& format, ExportOptionsBlock& destination);
  ErrorCode DecodeOptions(const ExportOptionsBlock& format, const ExportOptionsBlock& destination);

  // ---- Cancelling. Also called SetAbandoned.
  void Cancel(bool) override;
  bool IsCancelled() const override;
  bool CheckCancel();  // Lets waiting messages through first, if the progress is shown.
  uint32_t GetRecordsPrinted() const override;

  // ---- For its jobs
  ExportFormatDll& GetFormatLibrary() const { return *request_.format.library; }
  const ExportFormatInfo& GetFormatInfo() const { return request_.format.info; }
  ExportFeed GetFeed() const { return feed_; }  // neither ReportFileToo nor RecordsToo
  bool IsReportFile() const {
    return feed_ == ExportFeed::ReportFile || feed_ == ExportFeed::OlderReportFile;
  }
  const ExportReportInfo& GetReport() const { return *report_; }
  const ExportLayout& GetLayout() const { return *layout_; }
  ExportOutput& GetOutput() const { return *output_; }
  DSReportParameters& GetParameters() const { return *parameters_; }

 private:
  ExportSession(const ExportRequest&, const ExportRun&);
  ErrorCode begin();
  ErrorCode beginFormat();
  ErrorCode beginDestination();
  ErrorCode exportAll();
  ErrorCode saveReport();
  ErrorCode deliver();

  const ExportRequest request_;
  CWnd* const parent_;
  const bool showProgress_;
  const ExportFeed feed_;
  std::unique_ptr<ExportLayout> layout_;
  const ExportReportInfo* report_ = nullptr;
  std::optional<ExportHandle> format_, destination_;  // while their libraries work on this export
  const ExportFileList* files_ = nullptr;
  std::unique_ptr<ExportFormatDescription> description_;
  std::unique_ptr<ExportOutput> output_;
  std::unique_ptr<ExportJob> job_;  // The format library may hold it until the end.
  bool abandoned_ = false;          // it failed or was cancelled
};

}  // namespace vr
