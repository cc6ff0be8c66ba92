// One page: the records and levels that stand on it, its header and footer, and where the next one begins.
#include "charts/values/drawings.h"
#include "output/formatting/page_builder.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/running_totals.h"
#include "report/needs/automation.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/record_reader.h"

namespace vr {
namespace {

uint16_t levelOf(const RDSection& section) {
  return LevelOf(*section.GetAreaPair());
}

bool hasHandler(const RDAreaPair& pair) {
  return std::ranges::any_of(
      std::array{&pair.GetHeaderArea(), &pair.GetFooterArea()}, [](const RDArea* area) {
        return std::ranges::any_of(area->GetSections(),
                                   [](auto& section) { return hasFormatEvent(*section); });
      });
}

}  // namespace

ErrorCode PFPageBuilder::FormatPage(PFPageState& state, FormatMode mode) {
  mode_ = mode;
  pass_.placeholdersAllowed = reuseDeferredPages && mode == FormatMode::Output;
  state_ = Ref(&state);
  ErrorCode failure = guarded([&] { return fillPage(); });
  if (failure && lacksRoomBelowHeaders()) {
    QMClearError();
    page_ = nullptr;
    next_ = nullptr;
    leavesOutRepeatedHeaders_ = true;
    failure = guarded([&] { return fillPage(); });
    leavesOutRepeatedHeaders_ = false;
  }
  next_ = pending_ = nullptr;
  page_ = nullptr;
  reader_ = nullptr;
  record_ = nullptr;
  lastConsumed_ = nullptr;
  breakPlace_ = keptPlace_ = headingPlace_ = std::nullopt;
  if (failure) return QMSetError(error::pageNotFormatted, failure);

  if (!state.lastPage || settling_ || finishingAfterCancel_ || formatter_.IsStateListFinal()) return 0;
  formatter_.Compact();
  if (!formatter_.NeedsTotalPageCount()) return 0;
  formatter_.DropCachedPages();
  // Now that the count of pages is known, this may not be the last page any more. Then all pages are settled
  // first.
  const bool isGood = formatter_.IsStateListFinal() && !formatter_.AreStatesProvisional();
  return mode == FormatMode::Output && isGood ? FormatPage(state, mode) : 0;
}

// The first row of a grid, with its headings, may need more room than repeated group headers leave.
bool PFPageBuilder::lacksRoomBelowHeaders() const {
  const auto errors = QMGetCurrentError();
  return page_ && !CanKeepTogether() && errors &&
         (errors->HasCode(error::gridDoesNotFit) || errors->HasCode(error::noRoomForBody)) &&
         std::ranges::any_of(page_->GetSections(), [](auto& section) { return section->repeating; });
}

ErrorCode PFPageBuilder::fillPage() {
  RDReportDocument& document = formatter_.GetDocument();
  const uint32_t number = state_->GetPageNumber();
  pageHeaderDone_ = startsColumn_ = breakBeforeNextVisible_ = false;
  skipPageFooter_ = true;
  firstLevelBegun_ = UINT16_MAX;
  resetMark_.reset();
  keptGroup_ = nullptr;
  lastConsumed_ = nullptr;
  pass_.BeginPage(*state_, body_.cx, furtherSheets_);

  if (auto e = resumeAt(state_)) return e;
  if (number == 1 && reader_->HasNoRecords()) {
    const bool isDeclined = pageObserver ? pageObserver->IsReportDeclined() : document.FireNoData();
    if (isDeclined || report_.GetSuppressPrintingIfNoRecords()) {
      formatter_.EndAt(*state_);
      return 0;
    }
  }
  document.FireBeforeFormatPage(int32_t(number), reader_.get());
  page_ = NewPage();

  if (auto e = fillBody()) return e;
  if (!cancelled_)
    if (auto e = completePage()) return e;
  document.FireAfterFormatPage(int32_t(number), reader_.get());
  return 0;
}

ErrorCode PFPageBuilder::completePage() {
  if (!next_ && !pageHeaderDone_ && pagePair_) {  // nothing but the report header was shown
    const uint32_t mark = page_->TakeMark();
    bool fits = true;
    if (auto e = formatFixedArea(pagePair_->GetHeaderArea(), INT32_MAX, fits)) return e;
    if (!fits) page_->RemoveSectionsFrom(mark);
    skipPageFooter_ = false;
  }
  if (auto e = FormatPageFooter()) return QMSetError(error::pageFooterNotFormatted, e);
  return endPage();
}

ErrorCode PFPageBuilder::fillBody() {
  for (;;) {
    if (auto e = FormatHeaders()) return QMSetError(error::headersNotFormatted, e);
    if (auto e = FormatDetails()) return QMSetError(error::detailsNotFormatted, e);
    if (auto e = FormatFooters()) return QMSetError(error::footersNotFormatted, e);
    if (startsColumn_) {
      if (auto e = startNewColumn()) return e;
    } else if (isFull() || reader_->IsEndOfData() || reader_->IsLastRecord() || isCancelled()) {
      return 0;
    } else if (auto e = NextRecord()) {
      return e;
    }
  }
}

Ref<PFFormattedPage> PFPageBuilder::NewPage() {
  auto page =
      makeRef<PFFormattedPage>(state_->GetPageNumber(), body_, &formatter_, source_->GetFormattedReport());
  if (hidesPageAreas()) page->openedLevel = source_->GetBaseLevel();
  return page;
}

bool PFPageBuilder::CanKeepTogether(uint32_t mark) const {
  return page_->HasBodyBefore(mark);
}

ErrorCode PFPageBuilder::AddPageState(Ref<PFPageState> next) {
  formatter_.AddPageState(std::move(next));
  return 0;
}

void PFPageBuilder::FinishPage() {
  if (mode_ != FormatMode::Output) return;
  page_->formattedBeforeCountWasKnown = !formatter_.IsStateListFinal() && formatter_.NeedsTotalPageCount();
  formatter_.CachePage(page_);
}

ErrorCode PFPageBuilder::endPage() {
  // Nothing of the body fits, though the page has not even white space above it.
  if (next_ && !CanKeepTogether() && !page_->LastBodySection()) {
    if (!source_->IsStopRequested()) return QMSetError(error::noRoomForBody);
    next_ = nullptr;  // No later page would have more room, so the stopped report ends here.
  }
  if (const PFFormattedSection* last = page_->LastBodySection(); last && !reader_->HasNoRecords())
    state_->recordCount = (next_ ? last->GetRecordNumber() : reader_->GetRecordNumber()) + 1;
  if (next_) {
    state_->lastPage = false;
    next_->pageInNumbering = resetMark_ ? 1 : state_->pageInNumbering + 1;
    state_->restartNumbering = resetMark_.has_value();
    if (auto e = AddPageState(next_)) return e;
  } else {
    formatter_.EndAt(*state_);
  }
  page_->lastPage = state_->lastPage;
  FinishPage();
  return 0;
}

// ---- Records

DSReadProgressListener* PFPageBuilder::readListener() const {
  return progressObserver ? progressObserver->GetReadListener() : nullptr;
}

// Where no page shows the records below a group, or adds them up, the reader goes from its first to its last.
// But a client's handler may show what the design hides, and is asked for each record.
SkipLevel PFPageBuilder::GetDrillDownSkipLevel() const {
  const uint16_t groups = report_.GetNumberOfGroups();
  uint16_t level = source_->GetDataSourceManager()->GetServerGroupingLevel(*source_);
  for (uint16_t hidden = groups + 1; hidden > level; --hidden)
    if (hasHandler(*report_.GetAreaPairForLevel(hidden))) level = hidden;
  return level > groups ? SkipLevel() : level;
}

// Opens a reader at a record; without one, at the first record of the report.
ErrorCode PFPageBuilder::OpenRecordReader(const PFRecordState* record, const FLVariableValueSet* variables) {
  if (record) {
    if (auto e = openReaderAt(*source_, *record, variables, reader_)) return e;
  } else {
    std::shared_ptr<SharedValueArray> totals;
    reader_ = makeRef<DSRecordReader>(*source_);
    if (auto e = source_->CreateRunningTotals(totals)) return e;
    reader_->SetSharedValues(std::move(totals));
    if (auto e = reader_->Open({}, nullptr, readListener(), GetDrillDownSkipLevel())) return e;
    if (const FLVariableValueSet* marker = GetFirstPageMarker())
      if (auto e = reader_->SetVariableValues(marker)) return e;
  }
  if (auto e = SetupReaderForPage()) return e;
  if (reader_->HasNoRecords()) {
    reader_->MarkCurrentEndsAndStarts();
    return 0;
  }
  return record ? 0 : reader_->MatchSharedValues();
}

// Answers the variables with which the document wants page 1 to begin; null leaves those of the reading.
const FLVariableValueSet* PFPageBuilder::GetFirstPageMarker() const {
  return formatter_.GetDocument().GetVariableValues();
}

ErrorCode PFPageBuilder::SetupReaderForPage() {
  return setPageNumbers(formatter_.IsStateListFinal());
}

ErrorCode PFPageBuilder::setPageNumbers(bool countIsKnown) {
  pass_.pageCountIsKnown = countIsKnown;
  const auto number = uint32_t(state_->pageInNumbering);
  if (auto e = reader_->SetPageNumber(number)) return e;
  return reader_->SetPageCounts(
      countIsKnown ? uint32_t(state_->pagesInNumbering) : DSRecordReader::kUnknownPageCount, number);
}

ErrorCode PFPageBuilder::resumeAt(Ref<PFPageState> state) {
  const PFSectionStart& start = state->start;
  if (auto e = OpenRecordReader(start.record.get(), start.variables.get()))
    return QMSetError(error::recordReaderNotOpened, e);
  reader_->groupStarts = start.groups;
  record_ = start.record;
  if (!record_) noteRecord();
  pending_ = start.section ? std::move(state) : nullptr;
  return 0;
}

// Footers at the top of a page belong to a record of the page before.
ErrorCode PFPageBuilder::NextRecord() {
  const RDSection* began = state_->start.section;
  const bool onlyFooters = began && !began->IsHeader() && record_ == state_->start.record;
  if (page_->HasBodyBefore() && !onlyFooters) reader_->firstOnPage = false;
  if (auto e = reader_->ReadNextForPage(readListener(), GetDrillDownSkipLevel())) return e;
  noteRecord();
  return 0;
}

void PFPageBuilder::noteRecord() {
  auto record = makeRef<PFRecordState>();
  reader_->GetPositionInfo(record->position);
  if (auto& totals = reader_->GetSharedValues()) record->runningTotals = totals->Clone();
  record_ = std::move(record);
}

// ---- Levels. A page that begins within a record passes over what comes before its first section.

ErrorCode PFPageBuilder::FormatHeaders() {
  const RDSection* first = pending_ ? pending_->start.section : nullptr;
  if (first ? !first->IsHeader() : !reader_->StartsGroup()) return 0;
  headingPlace_.reset();
  const uint16_t groups = report_.GetNumberOfGroups();
  for (uint16_t level = first ? levelOf(*first) : reader_->GetStartLevel(); level <= groups && !isFull();
       ++level) {
    const RDGroupAreaPair* group = level ? report_.GetGroupAreaPair(level - 1) : nullptr;
    const bool beganBefore = pending_ && (first->GetIdentifier().index != 0 || pending_->resumeOffset);
    if (!beganBefore) firstLevelBegun_ = std::min(firstLevelBegun_, level);
    if (group && group->keepGroupTogether && !keptGroup_ && !pending_ && CanKeepTogether())
      keptGroup_ = group;
    RDAreaPair& pair = *report_.GetAreaPairForLevel(level);
    if (auto e = FormatArea(pair.GetHeaderArea())) return e;
    const bool goesOn = next_ && next_->start.section->GetArea() == &pair.GetHeaderArea();
    if (goesOn || isWithinRecord(pair)) continue;
    if (auto e = FeedFooterAnalysisObjects(*reader_, pair)) return e;
  }
  return 0;
}

ErrorCode PFPageBuilder::FormatDetails() {
  if (pending_ && pending_->start.section->GetAreaKind() != AreaKind::Detail) return 0;
  RDDetailArea& details = *report_.GetDetailArea();
  for (uint16_t copy = pending_ ? pending_->start.copy : 0; copy < details.copiesToPrint && !isFull(); ++copy)
    if (auto e = FormatArea(details.GetHeaderArea(), copy)) return e;
  if (!isFull()) lastConsumed_ = record_;
  return 0;
}

ErrorCode PFPageBuilder::FormatFooters() {
  if (!reader_->EndsGroup()) return 0;
  const int32_t innermost = pending_ ? levelOf(*pending_->start.section) : report_.GetNumberOfGroups();
  for (int32_t level = innermost; level >= reader_->GetEndLevel() && !isFull(); --level) {
    if (auto e = FormatArea(report_.GetAreaPairForLevel(uint16_t(level))->GetFooterArea())) return e;
    if (keptGroup_ && level <= LevelOf(*keptGroup_)) {
      keptGroup_ = nullptr;
      keptPlace_.reset();
    }
  }
  return 0;
}

// ---- The top and the bottom of the page

// The page header and the repeated group headers wait for the first section that is shown, so that they speak
// of its record.
ErrorCode PFPageBuilder::beginBody(const Place& body) {
  if (auto e = FormatPageHeader(body)) return e;
  const bool repeats = !isFull() && state_->GetPageNumber() != 1 && !leavesOutRepeatedHeaders_;
  return repeats ? RepeatGroupHeaders(*body.start.section) : ErrorCode();
}

ErrorCode PFPageBuilder::FormatPageHeader(const Place& body) {
  pageHeaderDone_ = true;
  bool fits = true;
  if (pagePair_)
    if (auto e = formatFixedArea(pagePair_->GetHeaderArea(), INT32_MAX, fits)) return e;
  skipPageFooter_ = !fits;
  if (!fits) breakAt(body);
  return 0;
}

ErrorCode PFPageBuilder::RepeatGroupHeaders(const RDSection& before) {
  const uint16_t own = levelOf(before), groups = report_.GetNumberOfGroups();
  bool fits = true;
  Ref<FLVariableValueSet> variables;  // as they were before the first one
  ErrorCode failure;
  reader_->inRepeatedGroupHeader = true;
  for (uint16_t level = 1; level <= std::min(own, groups) && level < firstLevelBegun_ && fits && !failure;
       ++level) {
    const RDGroupAreaPair& group = *report_.GetGroupAreaPair(level - 1);
    if (!group.repeatGroupHeader || (level == own && !before.IsHeader())) continue;
    if (!variables) failure = takeVariables(variables);
    if (!failure)
      failure = formatFixedArea(group.GetHeaderArea(),
                                level == own ? before.GetIdentifier().index : INT32_MAX, fits);
  }
  reader_->inRepeatedGroupHeader = false;
  // Headers that leave the body only a sliver would stretch it over many pages. A label stays whole.
  const int32_t leastRoom = isLabel(*before.GetArea())
                                ? report_.settings.layout.height
                                : std::clamp(before.GetHeight(), 1, SectionFormatPass::kMinimumSplitHeight);
  if (failure || !variables) return failure;
  if (fits && page_->GetAvailableSpace(before, false, reader_->GetRecordNumber()).cy >= leastRoom) return 0;
  page_->Reset();
  return reader_->RestoreVariables(variables.get());
}

// The reader has gone on to what did not fit. The footer shows the last record of its own page, even a
// hidden one, and what its formulas do to variables holds on the next.
ErrorCode PFPageBuilder::FormatPageFooter() {
  const PFFormattedSection* last = page_->LastBodySection();
  if (skipPageFooter_ || !pagePair_ || (next_ && !last)) return 0;
  if (next_) {
    const bool endsHidden = lastConsumed_ && lastConsumed_->GetNumber() > last->GetRecordNumber();
    record_ = endsHidden ? lastConsumed_ : Ref(&last->GetRecordState());
    if (auto e = OpenRecordReader(record_.get(), next_->start.variables.get())) return e;
  }
  if (auto e = fillPageFooter(pagePair_->GetFooterArea())) return e;
  return next_ ? takeVariables(next_->start.variables) : 0;
}

// ---- The end of a page or a column

// Whether what has no room goes on in the next column of this page.
bool PFPageBuilder::hasColumnFor(const RDArea& area) const {
  return pageHeaderDone_ && !skipPageFooter_ && page_->HasBodyBefore() && area.IsMultiColumn() &&
         report_.settings.layout.printingDirection == SectionLayoutRecord::kDownThenAcross &&
         page_->CanStartNewColumn();
}

// `rest`: the section at the place stays, and goes on with this state.
void PFPageBuilder::breakAt(Place place, Ref<PFPageState> rest, BreakCause cause) {
  startsColumn_ = cause == BreakCause::NoRoom && hasColumnFor(*place.start.section->GetArea());
  if (!rest) {
    if (!startsColumn_ && keptPlace_ && keptPlace_->mark < place.mark) place = *keptPlace_;
    if (!startsColumn_ && headingPlace_ && headingPlace_->mark < place.mark && cause == BreakCause::NoRoom)
      place = *headingPlace_;
    page_->RemoveSectionsFrom(place.mark);
    if (resetMark_ >= place.mark) resetMark_.reset();
    rest = makeRef<PFPageState>(PFPageState::After{}, *state_);
  }
  lastConsumed_ = std::move(place.lastConsumed);
  rest->start = std::move(place.start);
  next_ = std::move(rest);
}

ErrorCode PFPageBuilder::startNewColumn() {
  startsColumn_ = false;
  page_->StartNewColumn();
  const bool firstOnPage = reader_->firstOnPage;
  if (auto e = resumeAt(std::move(next_))) return e;
  reader_->firstOnPage = firstOnPage;
  return 0;
}

}  // namespace vr
