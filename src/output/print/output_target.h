// Stands between one run of the print job and the formatter of its data source and parameters.
#pragma once
#include "framework/base/progress_listener.h"
#include "framework/draw/draw_context.h"
#include "output/formatting/page_builder.h"
#include "output/print/view_context.h"

namespace vr {

class PFOptionTable;

class OutputTarget : public QMObject {
 public:
  OutputTarget(RDReportDocument& document, DSDataSourceBase& source, DSReportParameters& parameters)
      : document_(document), source_(&source), parameters_(&parameters) {}

  DSDataSourceBase* GetDataSource() const { return source_.get(); }  // null once that is deleted
  void SetProgressListener(ProgressListener listener) { listener_ = std::move(listener); }

  bool promptForParameters = false;  // The user may be asked for values that are missing.

  virtual void Cancel(bool) { cancelled_ = true; }  // The targets override it: false takes a cancel back.
  virtual bool IsCancelled() const { return cancelled_; }
  virtual uint32_t GetRecordsPrinted() const { return 0; }
  virtual uint32_t GetPageCountSoFar() const { return 0; }

 protected:
  RDReportDocument& document_;
  DataSourceUse source_;
  Ref<DSReportParameters> parameters_;
  ProgressListener listener_;  // If null, no progress is shown.
  bool cancelled_ = false;
};

// What an export runs on (output/export/job). It adds only its name, as PrintPageOutput does.
class ExportOutputTarget : public OutputTarget {
 public:
  using OutputTarget::OutputTarget;
};

// Measures for the screen with the fonts of the report's printer, also without a display or a printer.
class PrintOutputContext : public QMDrawContext {
 public:
  explicit PrintOutputContext(RDReportDocument&);
  ~PrintOutputContext() override { DetachDC(); }

 private:
  CDC dc_;
};

// Pages are laid out for the paper of the report's printer, or for the default paper.
class PageOutputTarget : public OutputTarget, private PFPageObserver {
 public:
  static constexpr uint32_t kLastPage = UINT32_MAX;
  using OutputTarget::OutputTarget;

  void Cancel(bool) override;
  bool IsCancelled() const override;  // Also true if its data source was cancelled.
  uint32_t GetRecordsPrinted() const override;
  uint32_t GetPageCountSoFar() const override;

  // A number beyond the end becomes that of the last page. The page is null if the report has none, or was
  // cancelled.
  virtual ErrorCode FormatPage(uint32_t& number, QMDrawContext& measuring, Ref<PFFormattedPage>&);
  // The same for a viewer. If it cancels, but what is there is in order, it gets the last page that was
  // finished before, and is no longer cancelled.
  ErrorCode FormatPageToShow(uint32_t& number, QMDrawContext& measuring, Ref<PFFormattedPage>&);
  // Formats to the end, if the report shows how many pages it has. See PFPageBuilder::FormatAllPages.
  ErrorCode FormatAllPages(QMDrawContext& measuring, bool& statesChanged, uint32_t maxPages = 0,
                           const PFPageBuilder::StopTest& = {});

  bool reuseDeferredPages = false, progressive = false;
  bool formatsPagesOnce = false;  // No page is wanted again, so the records of subreports need not stay.
  bool needsAllValues = false;    // see DSDataSourceBase

  // ---- Finding pages (page_finding.cpp). They format on as far as they must. Page 0: there is none.
  PFPageBuilder::StopTest isCancelRequested;  // Asked between two pages; it may be missing.
  // The first page that shows any of the group.
  ErrorCode FindGroupPage(const GroupPath&, QMDrawContext& measuring, uint32_t& page);
  // Begins at the cursor on the given page, and leaves both where the text is.
  ErrorCode SearchText(const TextSearch&, QMDrawContext& measuring, bool forward, uint32_t& page,
                       TextCursor&);
  // Finds the first page from there on that shows a record for which the formula holds.
  ErrorCode SearchRecords(RDFormulaFieldDefinition&, QMDrawContext& measuring, bool forward, uint32_t& page,
                          uint32_t endPage = kLastPage);

  // ---- At a point of a page (page_service_output.cpp)
  // Describes the view that a drill-down there opens, but for what it takes from the view around it.
  ErrorCode HitTest(uint32_t page, Point, QMDrawContext& measuring, ViewContext&);
  // Answers what that view runs on.
  ErrorCode HitTestView(const ViewContext&, QMDrawContext& measuring, DSDataSourceBase*&,
                        Ref<DSReportParameters>&);

  // ---- Pages as streams (page_service_output.cpp)
  // Writes the page as PFPageContentStream does. A report without pages gives an empty page. The viewer may
  // cancel: see FormatPageToShow. error::userCancelled: there is no page.
  ErrorCode RenderPageToStream(uint32_t page, QMDrawContext& measuring, const PFOptionTable&, QMFileBase&);
  void ApplyPlaceHolders(const PFOptionTable&);  // Whether pages may wait for what is known later.

 protected:
  PFReportFormatter* findFormatter() const;
  PageMargins margins() const;
  Size paperSize() const;

  std::optional<bool> isDeclined_;  // Clients want no report without records. They are asked once.

 private:
  template <class Work>
  ErrorCode withBuilder(QMDrawContext& measuring, Work);
  void discardIfCancelled(PFReportFormatter&, uint32_t fromPage) const;
  template <class Walk>
  ErrorCode walkPages(Walk);
  ErrorCode reachPageState(uint32_t page, QMDrawContext& measuring, PFPageState*&);
  ErrorCode findRecord(RDFormulaFieldDefinition&, uint32_t first, uint32_t end, const PFPageState&,
                       const PFFormattedPage&, bool& found);
  ErrorCode writePage(Ref<PFFormattedPage>, const PFOptionTable&, QMFileBase&);
  ErrorCode pageAt(uint32_t number, Point, QMDrawContext& measuring, Ref<PFFormattedPage>&);
  void OnPageChosen(uint32_t page) override;
  void OnPageFormatted(uint32_t page, bool last) override;
  bool IsReportDeclined() override;
  DSReadProgressListener* GetReadListener() override { return listener_.get(); }
};

// The output of runs that hand out pages and print none.
class PrintPageOutput : public PageOutputTarget {
 public:
  using PageOutputTarget::PageOutputTarget;
};

}  // namespace vr
