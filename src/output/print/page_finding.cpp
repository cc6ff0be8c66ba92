// Finds the page of a group, of a text or of a record, and formats no further than that.
#include "output/formatting/page_state.h"
#include "output/print/output_target.h"
#include "report/bands/section.h"
#include "report/fields/formula_field.h"
#include "report/sources/record_reader.h"

namespace vr {
namespace {

constexpr uint32_t kNoRecord = RecordMarks::kNoRecord;

uint32_t firstRecordOf(const PFPageState& state) {
  return state.start.record ? state.start.record->GetNumber() : kNoRecord;
}

// Whether nothing of the page's first record stands on the page before, but for whole headers.
bool beginsWithRecord(const PFPageState& state) {
  if (!state.start.section || state.resumeOffset || state.start.copy) return false;
  const RDSectionIdentifier place = state.start.section->GetIdentifier();
  return place.header && !place.index;
}

// Whether the details of the page's first record began on the page before.
bool hasCountedRecord(const PFPageState& state) {
  if (!state.start.section || state.start.section->IsHeader()) return false;
  const RDSectionIdentifier place = state.start.section->GetIdentifier();
  return place.kind != AreaKind::Detail || place.index || state.resumeOffset || state.start.copy;
}

// Whether the group's first header, hidden or not, belongs before the page.
bool beginsBefore(const PFPageState& page, uint32_t groupsFirstRecord, uint16_t level) {
  const uint32_t first = firstRecordOf(page);
  if (first != groupsFirstRecord || !page.start.section) return groupsFirstRecord < first;
  const RDSectionIdentifier place = page.start.section->GetIdentifier();
  const uint16_t own = LevelOf(*page.start.section->GetAreaPair());
  if (!place.header || own != level) return !place.header || own > level;
  return place.index > 0 || page.resumeOffset;
}

// Headers that are repeated at the top of the page don't count.
bool showsGroup(const PFFormattedPage& page, uint32_t firstRecord, uint32_t end, uint16_t level) {
  return std::ranges::any_of(page.GetSections(), [&](const auto& section) {
    const uint32_t record = section->GetRecordNumber();
    return section->IsBody() && section->GetLevel() >= level && record >= firstRecord && record < end;
  });
}

bool isMissingGroup(ErrorCode failure) {
  const QMErrorInfoPtr chain = QMMakeCurrentError(failure);
  return chain->HasCode(error::subtotalNotFound) || chain->HasCode(error::invalidGroupPosition);
}

}  // namespace

// Pages that are only passed need no count of pages, unless it decides where they end. The flags of the data
// source are put back.
template <class Walk>
ErrorCode PageOutputTarget::walkPages(Walk walk) {
  if (!source_) return QMSetError(error::dataSourceNotCreated);
  const bool wasProgressive = std::exchange(progressive, !PageCountMovesPages(document_)),
             wasStopped = source_->IsStopRequested();
  source_->SetStopRequested(false);
  const ErrorCode failure = guarded(walk);
  if (source_) source_->SetStopRequested(wasStopped);
  progressive = wasProgressive;
  return failure;
}

// Answers null if the report ends before that page.
ErrorCode PageOutputTarget::reachPageState(uint32_t page, QMDrawContext& measuring, PFPageState*& state) {
  state = nullptr;
  for (uint32_t known = 0;;) {
    PFReportFormatter* formatter = findFormatter();
    if (formatter && formatter->GetLastPageNumber() >= page) {
      state = &formatter->FindPageState(page);
      return 0;
    }
    if (formatter && formatter->IsLastPageKnown()) return 0;
    uint32_t next = formatter ? formatter->GetLastPageNumber() : 1;
    Ref<PFFormattedPage> formatted;
    // If the last round has brought no further state, none will.
    if (next == known || IsCancelled() || (isCancelRequested && isCancelRequested()))
      return QMSetError(error::userCancelled);
    known = next;
    // After a cancel a page may be there without the state behind it.
    if (formatter && formatter->GetCachedPage(next)) formatter->DropCachedPages();
    if (auto e = FormatPage(next, measuring, formatted)) return e;
  }
}

ErrorCode PageOutputTarget::FindGroupPage(const GroupPath& group, QMDrawContext& measuring, uint32_t& page) {
  page = 0;
  return walkPages([&]() -> ErrorCode {
    GroupPlace place;
    const ErrorCode failure = source_->QueryGroupByPath(group, place);
    if (failure && !isMissingGroup(failure)) return failure;
    if (failure || !place.recordCount) return 0;
    // The place counts in the whole report, pages in what their view shows of it.
    const uint32_t shown = source_->MapRecordNumber(0);
    if (place.firstRecord + place.recordCount <= shown ||
        place.firstRecord >= shown + source_->GetSelectedRecordCount())
      return 0;
    const uint32_t record = std::max(place.firstRecord, shown) - shown,
                   end = place.firstRecord + place.recordCount - shown;
    for (uint32_t next = 2;; ++next) {
      PFPageState* state;
      if (auto e = reachPageState(next, measuring, state)) return e;
      if (state && !beginsBefore(*state, record, group.count)) continue;
      // What comes first may be hidden. Then the group begins on the first page that shows any of it.
      const bool endsHere = !state || firstRecordOf(*state) >= end;
      uint32_t number = next - 1;
      if (!page && endsHere) {
        page = number;
        return 0;
      }
      Ref<PFFormattedPage> formatted;
      if (auto e = FormatPage(number, measuring, formatted)) return e;
      if (IsCancelled()) return QMSetError(error::userCancelled);
      const bool isShown = formatted && showsGroup(*formatted, record, end, group.count);
      if (isShown || !page) page = number;
      if (isShown || endsHere) return 0;
    }
  });
}

ErrorCode PageOutputTarget::SearchText(const TextSearch& search, QMDrawContext& measuring, bool forward,
                                       uint32_t& page, TextCursor& cursor) {
  uint32_t number = std::exchange(page, 0);
  return walkPages([&]() -> ErrorCode {
    progressive = false;  // The count of pages may be in the text.
    for (;; number += forward ? 1 : -1, cursor = {}) {
      Ref<PFFormattedPage> shown;
      if (auto e = FormatPage(number, measuring, shown)) return e;
      if (IsCancelled() || (isCancelRequested && isCancelRequested()))
        return QMSetError(error::userCancelled);
      if (shown && shown->FindText(search, cursor, forward)) {
        page = number;
        return 0;
      }
      if (!shown || (forward ? shown->lastPage : number <= 1)) return 0;
    }
  });
}

// `end` is the first record that no longer counts. What formulas count while they print goes on from the
// page's beginning, so its records are tried in their order, whichever way the pages are.
ErrorCode PageOutputTarget::findRecord(RDFormulaFieldDefinition& formula, uint32_t first, uint32_t end,
                                       const PFPageState& state, const PFFormattedPage& page, bool& found) {
  found = false;
  bool goesOn = false;
  for (uint32_t number = first; number < end && !found; ++number) {
    const PFFormattedSection* shown = page.FindSectionForGroup(number, 0);
    if (!shown) continue;
    Ref<DSRecordReader> reader;  // It knows the record's number and neighbours too.
    if (auto e = shown->OpenRecordReader(reader)) return e;
    if (!goesOn)
      if (auto e = reader->RestoreVariables(state.start.variables.get())) return e;
    if (auto e = reader->SetPageNumber(uint32_t(state.pageInNumbering))) return e;
    if (auto e = formula.EvaluateCondition(reader.get(), found)) return e;
    goesOn = number > first || !hasCountedRecord(state);
  }
  return 0;
}

ErrorCode PageOutputTarget::SearchRecords(RDFormulaFieldDefinition& formula, QMDrawContext& measuring,
                                          bool forward, uint32_t& page, uint32_t endPage) {
  uint32_t number = std::exchange(page, 0);
  return walkPages([&]() -> ErrorCode {
    for (;; number += forward ? 1 : -1) {
      Ref<PFFormattedPage> shown;
      PFPageState *state, *next;
      if (auto e = FormatPage(number, measuring, shown)) return e;
      // This may renew the states, so the page's own is asked for after it.
      if (auto e = reachPageState(number + 1, measuring, next)) return e;
      if (auto e = reachPageState(number, measuring, state)) return e;
      if (IsCancelled() || (isCancelRequested && isCancelRequested()))
        return QMSetError(error::userCancelled);
      if (!shown || !state) return 0;
      const Ref<PFPageState> held(state);  // Reading more records may renew the states.

      const uint32_t first = number > 1 ? firstRecordOf(*state) : 0;
      uint32_t end;
      if (next && firstRecordOf(*next) != kNoRecord) {
        end = firstRecordOf(*next) + !beginsWithRecord(*next);
      } else {  // The pages may be older than the records, which then are not all there yet.
        if (!source_->IsReadingComplete())
          if (auto e = source_->ReadAllRecords(GetReadListener())) return e;
        if (IsCancelled()) return QMSetError(error::userCancelled);
        end = source_->GetSelectedRecordCount();
      }
      bool found = false;
      if (first < end)
        if (auto e = findRecord(formula, first, end, *state, *shown, found)) return e;
      if (found) page = number;
      if (found || (forward ? !next || number >= endPage : number <= 1)) return 0;
    }
  });
}

}  // namespace vr
