// What stays of one run of a report between two requests for pages: the state at which each page begins, a
// few formatted pages, and the layouts of its sections. A PFPageBuilder formats against it.
//
//   PFReportFormatter* formatter;
//   PFReportFormatter::FindOrCreate(source, parameters, formatter);
//   PFPageBuilder builder(*formatter, margins, measuringContext);
//   builder.FormatUpToPage(n, paperSize);
//   Ref<PFFormattedPage> page = formatter->GetCachedPage(n);
#pragma once
#include <array>

#include "output/formatting/formatted_page.h"
#include "output/formatting/layouts.h"
#include "report/needs/output.h"
#include "report/sources/data_source_base.h"

namespace vr {

class PFPageCache;

// Which cached pages are good enough although they are not complete.
struct PageReuse {
  bool reuseDeferred = false;  // pages with objects whose content comes later
  bool progressive = false;    // pages that were made before the count of pages was known
};

// Whether pages may end elsewhere when the count of pages that the report shows is another.
bool PageCountMovesPages(const RDReportDocument&);

class PFReportFormatter : public ReportFormatter {
 public:
  PFReportFormatter(RDReportDocument&, DSDataSourceBase&, DSReportParameters*);
  ~PFReportFormatter() override;
  // The document owns the formatter, and deletes it with the next change.
  static ErrorCode FindOrCreate(DSDataSourceBase&, DSReportParameters*, PFReportFormatter*&);

  RDReportDocument& GetDocument() const { return document_; }
  DSDataSourceBase* GetDataSource() const { return source_.get(); }  // null once that is deleted
  DSReportParameters* GetParameters() const { return parameters_.get(); }
  bool IsFor(const DSDataSourceBase*, const DSReportParameters*) const override;
  bool IsSubreportData() const;  // Also true for a drill-down.
  bool NeedsTotalPageCount() const;
  bool TakeRestart() { return std::exchange(restart_, false); }  // true once at the start of each run

  // ---- Page states: one for each page so far, and one for the next unless the last is known
  PFPageState& FindPageState(uint32_t page);  // For a page beyond the last known, answers the last state.
  PFPageState& GetLastPageState() const;
  // If the page has a state already, that one stays, and takes over the start and the split states.
  void AddPageState(Ref<PFPageState>);
  void DiscardStatesFrom(uint32_t page);
  void EndAt(PFPageState& last);
  // Tells all pages their count, if the last one is known. Answers whether it has changed for any.
  bool Compact() { return states_.ResolvePageCounts(); }
  bool IsStateListFinal() const { return states_.ArePagesResolved(); }
  // Whether the last page is known, but texts with the count of pages may yet make pages end elsewhere.
  bool AreStatesProvisional();
  void SettleStates();  // No page will end elsewhere. Drops the cached ones, which were made before.
  bool IsLastPageKnown() const { return states_.IsLastPageKnown(); }
  uint32_t GetLastPageNumber() const { return states_.GetLastPageNumber(); }
  uint32_t GetPageCountSoFar() const { return GetLastPageNumber() - !IsLastPageKnown(); }
  uint32_t GetFormattedRecordCount();

  // ---- Rows of records, which clients read in portions
  struct RowPlace {
    uint32_t row = 0;  // from 0
    RecordPosition position;
    std::shared_ptr<SharedValueArray> runningTotals;  // as of that row
    Ref<FLVariableValueSet> variables;                // before that row
  };
  std::optional<RowPlace> nextRow;  // behind the last that was delivered

  // ---- Pages; null for one that is not cached
  Ref<PFFormattedPage> GetCachedPage(uint32_t page);
  Ref<PFFormattedPage> GetPage(uint32_t page, PageReuse);  // Drops a cached page that is not good enough.
  void CachePage(Ref<PFFormattedPage>);
  void DiscardPagesFrom(uint32_t page);  // and the layouts of all sections
  void DropCachedPages();                // all pages, but no layouts: the run goes on
  void FlushPageCache();  // Drops nothing: the first page becomes the preview picture of its document.
  bool HasLostData() const override { return !source_.get(); }
  bool HasBegun() const override { return !restart_ || nextRow; }
  void DiscardPages(bool alsoStates) override;
  bool FlushPagesUnlessDataAreReady() override;

  bool IsDrillDownLevel(const RDAreaPair& pair) const { return drillDown_.Matches(pair); }
  // Nothing here calls it. The constructor takes the level from the data source.
  void SetDrillDownLevel(const RDAreaPair* pair, bool active) { drillDown_.Set(pair, active); }
  PFFormatterObjectLists& GetObjectLists() { return lists_; }

  // ---- The records of subreports. Where no page is formatted a second time, they go with their last page.
  // The latest are held all the same: what does not fit on a page is wanted again at once.
  bool KeepsSubreports() const { return !formatsPagesOnce_ || NeedsTotalPageCount(); }
  void SetFormatsPagesOnce(bool once);
  void HoldLatest(DSDataSourceBase& ofSubreport);
  bool HasSubreportsOfAllPages() const { return !lacksSubreports_; }  // of those formatted so far

 private:
  RDReportDocument& document_;
  DataSourceWatch source_;
  Ref<DSReportParameters> parameters_;
  FLVariableSnapshotList states_;
  std::unique_ptr<PFPageCache> cache_;
  PFDrillDownLevel drillDown_;
  PFFormatterObjectLists lists_;
  bool restart_ = true, formatsPagesOnce_ = false, lacksSubreports_ = false, statesSettled_ = false;
  std::array<DataSourceUse, 4> latestSubreports_;
  size_t nextLatest_ = 0;
};

}  // namespace vr
