// Whatever a report prints goes through this job. The job lives as long as its document, and keeps its data
// source and its parameters between runs, so that a later run reads and asks nothing again.
//
// While a run is under way the report and its subreports are busy, and refuse changes and further runs.
#pragma once
#include <functional>
#include <span>

#include "framework/base/date.h"
#include "framework/base/progress_listener.h"
#include "model/enums.h"
#include "output/content/option_table.h"
#include "output/export/options.h"
#include "platform/base/types.h"
#include "platform/com/variant.h"
#include "report/sources/data_source_base.h"

namespace vr {

enum class FLSyntax : int32_t;
class ExportSession;
class OutputTarget;
class PageOutputTarget;
class QMDrawContext;
struct ExportRequest;
struct PrintJobSettings;
struct ViewContext;

struct RunPreparation {
  bool read = false;       // All its records are read.
  bool whole = false;      // Also those that a viewer's cancel left out. If this run is cancelled, none stay.
  bool asPrinted = false;  // Pages break as on the printer, where the whole report is known.
};

class PrintExportJob : public QMObject {
 public:
  explicit PrintExportJob(RDReportDocument&);
  ~PrintExportJob() override;

  // ---- Settings
  bool parameterPrompting = true;
  bool displayProgress = true;
  // The parent of every dialog that the job opens, by its handle or by that of a host's own window. 0 is
  // none. Any other handle is refused, and the parent stays.
  HRESULT SetDialogParentWindow(const GUID& iid, uint32_t window);
  CWnd* GetDialogParent() const;  // null also when that window is gone
  // Follows the runs while displayProgress is set. Without one, a dialog shows the progress of a printing.
  ProgressListener progressListener;

  // ---- Runs
  // Each argument may be missing. A last page of -1 or 65535 sets no limit. The iid is that
  // of the interface whose member was called: error information names it. A run that fails or is cancelled
  // leaves nothing behind.
  HRESULT PrintOut(const VARIANT& promptUser, const VARIANT& numberOfCopy, const VARIANT& collated,
                   const VARIANT& startPageN, const VARIANT& stopPageN, const GUID& iid);
  void CancelPrinting();  // does not wait: the run ends at its next check

  // ---- Exports (exporting.cpp)
  ExportOptions exportOptions;
  // Asks the user for everything if the argument is true or missing, else exports what the options say.
  HRESULT Export(const VARIANT& promptUser, const GUID& iid);
  HRESULT PromptForExportOptions(const GUID& iid);          // Makes what the user chooses the options.
  HRESULT ExportView(const ViewContext&, const GUID& iid);  // asks the user
  // Exports what the options say into an array of bytes. Their destination becomes a file that is gone then.
  HRESULT ExportPages(const ViewContext&, VARIANT* bytes, const GUID& iid);

  // ---- Pages for viewers (page_service.cpp). Each call is a run over one view of the report. After a
  // failure the page is 0. A selection becomes the report's own; one that does not compile fails and changes
  // nothing. An empty one ends that of an earlier call, unless a program has selected since.
  void KeepSelection();  // A program has selected, maybe the same as the last viewer: it is the report's.
  PFOptionTable pageOptions;  // The options go into each page's stream.
  uint32_t GetImageOptions() const { return pageOptions.Get(PageOption::Images); }
  void SetImageOptions(uint32_t value) { pageOptions.Set(PageOption::Images, value); }
  uint32_t GetValueFormatOptions() const { return pageOptions.Get(PageOption::ValueFormats); }
  void SetValueFormatOptions(uint32_t value) { pageOptions.Set(PageOption::ValueFormats, value); }
  uint32_t GetPlaceHolderOptions() const { return pageOptions.Get(PageOption::PlaceHolders); }
  void SetPlaceHolderOptions(uint32_t value) { pageOptions.Set(PageOption::PlaceHolders, value); }

  // Takes an array of numbers, or a missing one for no group if that is allowed.
  static HRESULT ParseGroupPath(const VARIANT&, GroupPath&, bool missingAllowed);
  HRESULT GetPage(const ViewContext&, uint32_t& page, const GUID& iid);  // beyond the end: the last one
  HRESULT GetLastPageNumber(const ViewContext&, const std::string& selection, uint32_t& page,
                            const GUID& iid);
  HRESULT GetNumberOfPages(uint32_t& count, const GUID& iid);  // that a printing of the whole report has
  // The flag is -1 if the page was formatted before the count of pages was known, else 0.
  HRESULT IsMissingTotalPageCount(const ViewContext&, uint32_t page, int16_t& missing, const GUID& iid);
  // The page is 0, and that is no failure, when there is no such group.
  HRESULT GetPageNumberForGroup(const ViewContext&, const std::string& selection, const VARIANT& groupPath,
                                uint32_t& page, const GUID& iid);
  // Both searches begin on the given page. When nothing is found they fail.
  HRESULT SearchForText(const ViewContext&, const std::string& selection, const std::string& text,
                        VRSearchDirection, uint32_t& page, const GUID& iid);
  HRESULT SearchByFormula(const ViewContext&, const std::string& selection, const std::string& formula,
                          uint32_t& page, VRSearchDirection, const GUID& iid);
  // Describes the view that a drill-down at the point opens.
  HRESULT DrillOnGraph(const ViewContext&, const std::string& selection, uint32_t page, int32_t x, int32_t y,
                       ViewContext& drilled, const GUID& iid);
  // The page as PFPageContentStream writes it, in an array of bytes or in a file that the caller removes.
  HRESULT RenderEPF(const ViewContext&, const std::string& selection, uint32_t page, VARIANT* bytes,
                    const GUID& iid);
  HRESULT RenderPageToFile(const ViewContext&, uint32_t page, std::string& path, const GUID& iid);
  // The group tree: from that child of the root on, counted from 1, so many levels below it, and at most so
  // many groups of each level.
  struct GroupTreeRequest {
    const VARIANT& root;
    uint32_t firstChild = 1;
    uint16_t levels = 0;  // 0: all
    const VARIANT& mostGroups;
  };
  HRESULT RenderTotallerETF(const ViewContext&, const std::string& selection, const GroupTreeRequest&,
                            VARIANT* bytes, const GUID& iid);
  HRESULT RenderTotallerHTML(const ViewContext*, const GroupTreeRequest&, std::string& path, const GUID& iid);
  // Moves the file into an array of bytes, the only type that there is: others leave it where it is.
  static HRESULT LoadFileIntoVariant(const std::string& path, VARIANT* bytes, VarType);
  HRESULT Output(const ViewContext&, const GUID& iid);  // Prints the view after the print dialog.

  // ---- Records without pages (record_reading.cpp)
  // Reads all that are not there yet. Also: ReadRecordsEntry.
  HRESULT ReadRecords(const GUID& iid, bool discardFirst = false);
  // Reads all anew, with the parameter values that `applyValues` gives the report. On failure the report has
  // the records again that it had.
  HRESULT Refresh(const GUID& iid, const std::function<void()>& applyValues);
  // An array of as many rows as are asked for, of which rowCount then says how many the report had. They
  // count from 1. Its columns are the fields, empty for one that the report does not use, and then the
  // report's formulas. Every failure but a lack of memory is E_FAIL, and gives no array.
  HRESULT GetNextRows(int32_t startRow, int32_t& rowCount, VARIANT* rowset,
                      std::span<RDFieldDefinition* const> fields, const GUID& iid);
  // Answers the query of the next read where the text is empty, else makes it the query.
  HRESULT GetSQLQueryString(const GUID& iid, std::string& text);
  // The next run reads again, and asks again for the values of parameters. During a run it does nothing.
  void DiscardSavedData();
  // Lets go of the records that are kept between runs, but not of the parameters' values. During a run it
  // does nothing.
  void ReleaseRecords();

  // ---- Of the run that is under way, or of the last one
  VRPrintingProgress GetState() const { return state_; }
  uint32_t GetRecordsRead() { return counts().read; }
  uint32_t GetRecordsSelected() { return counts().selected; }
  uint32_t GetRecordsPrinted() { return counts().printed; }
  bool HasAllRecords() const { return whole_ && whole_->IsComplete(); }  // those of subreports aside

  // ---- The steps of a run
  void SetState(VRPrintingProgress);
  void SetOutput(std::unique_ptr<OutputTarget>);  // The counts of the previous target stay.
  ErrorCode GetReportParameters(DSReportParameters*&, bool prompt);
  // The parameters with which the next run begins, as they are. Asks nobody.
  ErrorCode GetCurrentParameters(DSReportParameters*&);
  ErrorCode PrepareDataSource(DSReportParameters*&, DSDataSourceBase*&);
  // Finds what a view runs on; without one, what the whole report does.
  ErrorCode ResolveDataSource(const ViewContext*, Ref<DSReportParameters>&, DataSourceUse&);
  // Does what ResolveDataSource does, and makes what it found the job's data source, ready to be read.
  ErrorCode PrepareRun(const ViewContext*, Ref<DSReportParameters>&, DataSourceUse&, RunPreparation);

 private:
  struct Counts {
    uint32_t read = 0, selected = 0, printed = 0;
  };
  const Counts& counts();
  DSReportParameters* knownParameters();  // Answers null where none have been made.
  DSReportParameters* findFreeParameters() const;
  ErrorCode createParameters(DSReportParameters*&, bool prompt);
  ErrorCode stopPromptingIfCancelled(ErrorCode);
  HRESULT runPrinting(const ViewContext*, const PrintJobSettings&, const GUID& iid);
  // Does the work of a run. Where a client's handler shows what a server's groups lack, it reads all records
  // and begins anew; if they cannot be read, the report has its groups again. (record_reading.cpp)
  ErrorCode runWithShownRecords(const std::function<ErrorCode()>& run);
  ErrorCode print(const ViewContext*, const PrintJobSettings&);
  void beginOutput();  // of a printing or an export
  bool hasRefreshedDate() const;
  HRESULT finishRun(ErrorCode, const GUID& iid);
  bool isBusy() const;

  // ---- The steps of an export
  ErrorCode ChooseExportInteractively(ExportRequest&, const ViewContext* = nullptr);
  ErrorCode DecodeChosenOptions(const ExportRequest&);
  ErrorCode RunExportSession(const ViewContext*, const ExportRequest&);
  // Lets the libraries work on options: nothing is exported, and nobody asked for parameters.
  ErrorCode withSession(const ExportRequest&, const std::function<ErrorCode(ExportSession&)>&);
  using ExportChoice = std::function<ErrorCode(ExportRequest&)>;
  enum class ChosenBy { User, Program };
  HRESULT runExport(const ViewContext*, const GUID& iid, ChosenBy, const ExportChoice&);

  // ---- The frame of every run that does not print (view_runs.cpp)
  using Work = std::function<ErrorCode(PageOutputTarget&, QMDrawContext& measuring)>;
  HRESULT runFor(const ViewContext*, const GUID& iid, const Work&, RunPreparation = {});
  // The same, after the selection was applied.
  HRESULT runSelected(const ViewContext*, const std::string& selection, const GUID& iid, const Work&,
                      RunPreparation = {});
  HRESULT renderTotaller(const ViewContext*, const std::string& selection, const GroupTreeRequest&,
                         std::string& path, const GUID& iid);
  ErrorCode MakePageOutput(const ViewContext*, RunPreparation);
  ErrorCode ApplySelectionFormula(const std::string&);
  struct FormulaBefore {
    std::string text, applied;  // applied: what appliedSelection_ was then
    FLSyntax syntax{};
  };
  void keepPart();
  void settleRecords();
  void dropFormerRecords();
  void takeSelectionBack();
  void returnTo(const FormulaBefore&);
  void noteOthersSelection();
  ErrorCode openGroup(DataSourceUse&, DSReportParameters&, const GroupPath&);
  ErrorCode prepare(DataSourceUse&, DSReportParameters&, RunPreparation);

  RDReportDocument& document_;
  HWND dialogParent_ = 0;
  std::string appliedSelection_;  // the viewer's that is in force; empty where the report has its own
  FormulaBefore ownSelection_;    // the report's own, while a viewer's is in force
  // The report's selection before a viewer's. It comes back if a run fails before all records for the
  // viewer's are there.
  std::optional<FormulaBefore> selectionBefore_;
  bool promptAgain_ = true;          // until the user cancels a prompt
  bool hasForgottenValues_ = false;  // with its data
  DateTime refreshed_;               // the date of printing of the last refresh
  Ref<DSReportParameters> parameters_;
  DataSourceUse source_;
  DataSourceUse whole_;  // of the whole report, which stays while the views of its parts come and go
  // Of the part that was shown last, and of that around it. Their pages stay for the next request.
  DataSourceUse part_, around_;
  // Keeps the records for the former values of parameters, until all those for the new values are there.
  DataSourceUse former_;
  std::unique_ptr<OutputTarget> output_;
  VRPrintingProgress state_ = vrPrintingNotStarted;
  Counts counts_;
};

}  // namespace vr
