// The one way in which a report prints. The job lives as long as its document, and keeps its data source and
// its parameters between runs, so that a later run reads and asks nothing again.
//
// While a run is under way the report and its subreports are busy, and refuse changes and further runs.
#pragma once
#include "framework/base/progress_listener.h"
#include "model/enums.h"
#include "platform/com/variant.h"
#include "report/sources/data_source_base.h"

namespace vr {

class OutputTarget;
struct PrintJobSettings;

class PrintExportJob : public QMObject {
 public:
  explicit PrintExportJob(RDReportDocument&);
  ~PrintExportJob() override;

  // ---- Settings
  bool parameterPrompting = true;
  bool displayProgress = true;
  CWnd* dialogParent = nullptr;
  ProgressListener progressListener;  // follows the runs while displayProgress is set

  // ---- Runs
  // Each argument may be missing. A last page of -1 or 65535 sets no limit. The iid is the caller's, for
  // errors. A run that fails or is cancelled leaves nothing behind.
  HRESULT PrintOut(const VARIANT& promptUser, const VARIANT& numberOfCopy, const VARIANT& collated,
                   const VARIANT& startPageN, const VARIANT& stopPageN, const GUID& iid);
  void CancelPrinting();  // does not wait: the run ends at its next check

  // ---- Of the run that is under way, or of the last one
  VRPrintingProgress GetState() const { return state_; }
  uint32_t GetRecordsRead() { return counts().read; }
  uint32_t GetRecordsSelected() { return counts().selected; }
  uint32_t GetRecordsPrinted() { return counts().printed; }

  // ---- The steps of a run
  void SetState(VRPrintingProgress);
  void SetOutput(std::unique_ptr<OutputTarget>);  // The counts of the previous target stay.
  ErrorCode GetReportParameters(DSReportParameters*&, bool prompt);
  ErrorCode PrepareDataSource(DSReportParameters*&, DSDataSourceBase*&);

 private:
  struct Counts {
    uint32_t read = 0, selected = 0, printed = 0;
  };
  const Counts& counts();
  DSReportParameters* findFreeParameters() const;
  ErrorCode stopPromptingIfCancelled(ErrorCode);
  ErrorCode print(const PrintJobSettings&);

  RDReportDocument& document_;
  bool promptAgain_ = true;  // until the user cancels a prompt
  Ref<DSReportParameters> parameters_;
  DataSourceUse source_;
  std::unique_ptr<OutputTarget> output_;
  VRPrintingProgress state_ = vrPrintingNotStarted;
  Counts counts_;
};

}  // namespace vr
