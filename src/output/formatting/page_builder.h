// Formats pages for one request. They end in the formatter's cache, and nothing of the builder stays.
//
//   page_builder.cpp   which pages are formatted
//   page_filling.cpp   the records and levels of one page, its header and footer, the state of the next
//   area_filling.cpp   the sections of one area
#pragma once
#include <functional>

#include "framework/print/page_margins.h"
#include "output/formatting/formatter.h"
#include "output/formatting/section_pass.h"
#include "report/sources/record_reader.h"

namespace vr {

class DSReadProgressListener;
class RDGroupAreaPair;

// Hears how far a builder is. Where nothing else is said, only a progress observer is told. Nothing here
// overrides OnPageStarting, OnRecordsReady and OnFormattingEnded.
class PFPageObserver {
 public:
  // Called for a page that is formatted only to reach a later one.
  virtual void OnPageStarting(uint32_t page) {}
  virtual void OnPageChosen(uint32_t page) {}  // The wanted page, or the last one before it, is next.
  virtual void OnRecordsReady() {}             // before a page, once all records are there
  virtual void OnFormattingEnded() {}
  // Only a page observer is told that the sizes on a page are known, and asked whether clients cancel the
  // report, as it has no records: each time that the first page is formatted.
  virtual void OnPageFormatted(uint32_t page, bool last) {}
  virtual bool IsReportDeclined() { return false; }
  virtual DSReadProgressListener* GetReadListener() { return nullptr; }

 protected:
  ~PFPageObserver() = default;
};

class PFPageBuilder {
 public:
  // The formatter must still have its data source. A margin that is not set counts as 0.
  PFPageBuilder(PFReportFormatter&, const PageMargins&, QMDrawContext& measuring);
  PFPageBuilder(const PFPageBuilder&) = delete;
  virtual ~PFPageBuilder();

  PFPageObserver* progressObserver = nullptr;
  PFPageObserver* pageObserver = nullptr;
  bool progressive = false;         // pages may be handed out before their count is known
  bool reuseDeferredPages = false;  // some objects of a page may be left for later

  // Formats as far as that page, on paper of this size. A page beyond the end is lowered to the last; after a
  // cancel, to the last reached. When the report has no pages at all, none is cached.
  ErrorCode FormatUpToPage(uint32_t& page, Size);
  // Finds only where the page ends, in spite of its name, and so the state of the next one.
  ErrorCode FormatPageForOutput(PFPageState&, Size);
  // FormatAllPages acts only for reports that show the count of their pages. It formats at most `maxPages`,
  // unless that is 0; then the function is asked after each page whether to stop. Pages that their count
  // moves are formatted again behind the last, all at once.
  using StopTest = std::function<bool()>;
  ErrorCode FormatAllPages(Size, bool& statesChanged, uint32_t maxPages = 0, const StopTest& = {});

 protected:
  // For a subreport that is formatted in its place. It has no margins, page header and page footer, and takes
  // the layouts of its sections from the report around it.
  PFPageBuilder(PFReportFormatter&, PFFormatterObjectLists&, QMDrawContext& measuring);

  // ---- What differs for a subreport. The page that is being filled is in the members below.
  virtual Ref<PFFormattedPage> NewPage();
  virtual ErrorCode SetupReaderForPage();
  virtual const FLVariableValueSet* GetFirstPageMarker() const;
  // Whether what stands behind that mark may move to the next page for want of room.
  virtual bool CanKeepTogether(uint32_t mark = UINT32_MAX) const;
  virtual ErrorCode AddPageState(Ref<PFPageState> next);
  virtual void FinishPage();
  ErrorCode setPageNumbers(bool countIsKnown);

  ErrorCode FormatPage(PFPageState&, FormatMode);
  ErrorCode beginRun(const PFPageState&);
  void finishSource(const PFPageState&);

  PFReportFormatter& formatter_;
  DataSourceUse source_;
  SectionFormatPass pass_;
  Size body_;                                   // the printable area above the page footer
  std::optional<FurtherSheets> furtherSheets_;  // of a subreport
  bool cancelled_ = false;
  bool finishingAfterCancel_ = false;  // the page that was reached is still made
  bool settling_ = false;              // the pages are formatted again, with their count
  bool cutsFirstLabel_ = false;        // if it is higher than the page
  FormatMode mode_ = FormatMode::Output;
  Ref<PFPageState> state_;
  Ref<PFFormattedPage> page_;
  Ref<DSRecordReader> reader_;

 private:
  // A place to which the page can be cut back.
  struct Place {
    PFSectionStart start;
    uint32_t mark = 0;
    Ref<const PFRecordState> lastConsumed;  // The builder's member of this name, as it was then.
  };
  struct AreaRun;
  struct FormatEvent;

  // ---- page_builder.cpp
  void ComputePrintableArea(Size paper);
  ErrorCode FormatPages(bool& statesChanged, uint32_t maxPages, const StopTest&);
  ErrorCode FormatNextPage(PFPageState&);
  ErrorCode reachPage(uint32_t& page);
  ErrorCode settlePages();
  bool isCancelled();

  // ---- page_filling.cpp
  ErrorCode fillPage();
  bool lacksRoomBelowHeaders() const;
  ErrorCode fillBody();
  ErrorCode completePage();
  SkipLevel GetDrillDownSkipLevel() const;
  ErrorCode OpenRecordReader(const PFRecordState*, const FLVariableValueSet*);
  DSReadProgressListener* readListener() const;
  ErrorCode NextRecord();
  ErrorCode FormatHeaders();
  ErrorCode FormatDetails();
  ErrorCode FormatFooters();
  ErrorCode beginBody(const Place&);
  ErrorCode RepeatGroupHeaders(const RDSection& before);
  ErrorCode FormatPageHeader(const Place& body);
  ErrorCode FormatPageFooter();
  ErrorCode endPage();
  enum class BreakCause { NoRoom, Option };  // Option: the section before or after the break asks for it.
  void breakAt(Place, Ref<PFPageState> rest = nullptr, BreakCause = BreakCause::NoRoom);
  bool hasColumnFor(const RDArea&) const;
  ErrorCode startNewColumn();
  ErrorCode resumeAt(Ref<PFPageState>);
  bool isFull() const { return bool(next_) || cancelled_; }
  void noteRecord();

  // ---- area_filling.cpp
  ErrorCode FormatArea(RDArea&, uint16_t copy = 0);
  ErrorCode formatSection(AreaRun&, RDSection&);
  bool breakIfAskedFor(const Place&, bool visible);
  bool needsNoPage(const RDSection&) const;
  ErrorCode resolveOptions(AreaRun&, RDSection&, FormatEvent&, PFFormattedSection::Options&);
  ErrorCode placeSection(AreaRun&, RDSection&, const Place&, PFFormattedSection::Options);
  ErrorCode beginBelowSpace(SectionRequest&, SectionResult&);
  void finishArea(AreaRun&);
  ErrorCode formatBeforeBody(AreaRun&, RDSection&, Place&);
  bool isLabel(const RDArea&) const;
  ErrorCode formatFixedSection(FormatEvent&, int32_t& footerRoom, int32_t heightBelow, bool& fits);
  ErrorCode formatFixedArea(RDArea&, int32_t sectionCount, bool& fits);  // only so many of its sections
  ErrorCode fillPageFooter(RDArea&);
  ErrorCode catchUp(RDArea&);
  ErrorCode tellClients(RDSection&, FormatEvent&);
  ErrorCode resolveOptions(RDSection&, FormatEvent&, PFFormattedSection::Options& ofArea,
                           PFFormattedSection::Options& ofSection);
  bool isWithinRecord(const RDAreaPair&) const;
  bool isVisible(const RDSection&, const RDSectionOptionsInstance& ofArea,
                 const RDSectionOptionsInstance& ofSection) const;
  bool hidesPageAreas() const;
  void indent(SectionRequest&, const RDSectionOptionsInstance& ofArea) const;
  ErrorCode takeVariables(Ref<FLVariableValueSet>&);
  void resetNumberAfterPage(uint32_t mark);

  RDReportDefinition& report_;
  RDAreaPair* const pagePair_;  // null without page header and footer
  PageMargins margins_;
  int32_t footerHeight_ = 0;

  // ---- Of the page that is being filled
  Ref<PFPageState> next_;     // Once there is a next state, the page is full.
  Ref<PFPageState> pending_;  // The state at which this page or column begins, until its section is reached.
  Ref<const PFRecordState> record_;
  Ref<const PFRecordState> lastConsumed_;  // The last record whose details are done, shown or hidden.
  // The footer is skipped until the page has a header that fits.
  bool pageHeaderDone_ = false, skipPageFooter_ = true, startsColumn_ = false;
  bool leavesOutRepeatedHeaders_ = false;  // They left the body too little room.
  uint16_t firstLevelBegun_ = 0;           // groups from here inwards have begun on this page
  std::optional<uint32_t> resetMark_;      // where a section asked for the next page to be number 1
  bool breakBeforeNextVisible_ = false;
  std::optional<Place> breakPlace_;  // the first section since breakBeforeNextVisible_ was set
  // The outermost group that is being kept on one page, and its first section.
  const RDGroupAreaPair* keptGroup_ = nullptr;
  std::optional<Place> keptPlace_;
  // The first heading of groups whose headers are kept together, while nothing stands below it.
  std::optional<Place> headingPlace_;
};

}  // namespace vr
