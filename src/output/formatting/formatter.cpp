/*
 * Keeps what one run of a report over one data source needs between pages: a state for each page
 * reached, a cache of finished pages, and the subreport sources used last. States let a page be
 * formatted again from where it starts, so they outlive the cached pages. The helpers at the top
 * find out whether the total page count, known only at the end, can itself move page breaks. If it
 * can, the states stay provisional until they are settled. Going back means discarding pages, and
 * states too where the flow has changed.
 */
#include "output/formatting/formatter.h"

#include "output/formatting/layouts.h"
#include "output/formatting/objects/split_state.h"
#include "output/formatting/page_cache.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/needs/grids.h"
#include "report/objects/object_format.h"
#include "report/objects/report_object.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

constexpr FieldWalk kShown{.formatFormulas = true};

// The lookup answers an error code, so zero means success. The field must also be in use: one that
// is merely defined doesn't count. Subreports are searched to any depth, as a count shown there
// needs the same total.
bool showsPageCount(const RDReportDocument& document) {
  RDSpecialVarFieldDefinition* count = nullptr;
  RDReportDefinition* report = document.GetReportDefinition();
  if (report && !report->GetFieldManager().GetSpecialVarField(vrSVTTotalPageCount, count) && count &&
      count->IsUsed())
    return true;
  for (int32_t i = 0; i < document.GetSubreportCount(); ++i)
    if (showsPageCount(*document.GetSubreport(i))) return true;
  return false;
}

// Looks only at the fields collected. "Page N of M" counts as well, because its M is the total.
bool showsPageCount(const FieldCollector& fields) {
  return std::ranges::any_of(fields, [](const RDFieldDefinition* field) {
    auto* special = dynamic_cast<const RDSpecialVarFieldDefinition*>(field);
    return special && (special->IsTotalPageCount() || special->GetSpecialType() == vrSVTPageNofM);
  });
}

// What decides how much room the section takes: whether it is shown, and the content of what can grow. All
// else counts only where the section goes with its last text.
void collectLayoutFields(const RDSection& section, FieldCollector& fields) {
  const RDSectionOptions& options = section.GetSectionOptions();
  // A section that may vanish when blank depends on the content of each of its objects, even those
  // of fixed size. Otherwise a fixed object matters only through its suppress formula.
  const bool mayVanish = options->suppressIfBlank || options.HasFormula(SectionOption::SuppressIfBlank);
  section.GetArea()->GetOptions().GetUsedFields(fields, kShown);
  options.GetUsedFields(fields, kShown);
  for (const auto& object : section.GetObjects())
    if (mayVanish || PFObjectLayout(*object).VariesPerRecord())
      object->GetUsedFields(fields, kShown);
    else if (auto* hides = object->GetObjectFormat()->GetFormula(ObjectAttribute::Suppress))
      hides->EnumerateFields(fields, kShown);
}

// Whether a formula of a band or an object may take the count of pages along in a variable.
template <class Part>
bool keepsPageCount(const Part& part) {
  FieldCollector fields;
  part.GetUsedFields(fields, kShown);
  // Both are needed: a formula with state that lasts through printing, and the page count among
  // the same part's fields. A count without such state can't be carried on to another section.
  return std::ranges::any_of(fields, &RDFieldDefinition::HasPrintTimeState) && showsPageCount(fields);
}

// The page footer always has the same room, but its formulas have variables too.
bool layoutFollowsPageCount(const RDReportDocument& document) {
  for (const RDSection* section : document.GetReportDefinition()->GetSections()) {
    FieldCollector layout;
    // The page footer is left out here only. Its layout set stays empty, but the checks for
    // variables below still include it.
    if (section->GetAreaKind() != AreaKind::Page || section->IsHeader())
      collectLayoutFields(*section, layout);
    if (showsPageCount(layout) || keepsPageCount(section->GetArea()->GetOptions()) ||
        keepsPageCount(section->GetSectionOptions()))
      return true;
    for (const auto& object : section->GetObjects())
      if (keepsPageCount(*object)) return true;
  }
  for (int32_t i = 0; i < document.GetSubreportCount(); ++i)
    if (layoutFollowsPageCount(*document.GetSubreport(i))) return true;
  return false;
}

// What is typed right now stands only in the editor.
ErrorCode readBackEdits(RDReportObject& object) {
  if (auto* text = dynamic_cast<RDTextObject*>(&object)) return text->ReadBackEdits();
  ErrorCode failure;
  // A grid's inner objects are not in the section's own list, so they are reached through the
  // grid, and nested grids by recursion.
  if (auto* grid = dynamic_cast<const GridContents*>(&object))
    grid->ForEachObject([&](RDReportObject& inner) {
      // The walk can't be broken off, so after the first failure the remaining objects are passed
      // over and that failure is the one reported.
      if (!failure) failure = readBackEdits(inner);
    });
  return failure;
}

ErrorCode readBackEdits(const RDReportDocument& document) {
  for (const RDSection* section : document.GetReportDefinition()->GetSections())
    for (const auto& object : section->GetObjects())
      if (auto e = readBackEdits(*object)) return e;
  for (int32_t i = 0; i < document.GetSubreportCount(); ++i)
    if (auto e = readBackEdits(*document.GetSubreport(i))) return e;
  return 0;
}

}  // namespace

bool PageCountMovesPages(const RDReportDocument& document) {
  // A shown count alone moves nothing, for example in a page footer of fixed height without
  // variables. The deeper search runs only if a count is shown at all.
  return showsPageCount(document) && layoutFollowsPageCount(document);
}

std::unique_ptr<ReportFormatter> createReportFormatter(RDReportDocument& document, DSDataSourceBase& source,
                                                       DSReportParameters* parameters) {
  return std::make_unique<PFReportFormatter>(document, source, parameters);
}

PFReportFormatter::PFReportFormatter(RDReportDocument& document, DSDataSourceBase& source,
                                     DSReportParameters* parameters)
    : document_(document),
      source_(&source),
      parameters_(parameters),
      cache_(std::make_unique<PFPageCache>(this)) {
  // The state of page 1 exists from the start, so looking up the first or last state finds one
  // before anything has been formatted.
  states_.Add(makeRef<PFPageState>());
  const RDReportDefinition& report = *document.GetReportDefinition();
  // Base level 1 means group 0, and base level 0 means that no group is singled out.
  if (const uint16_t level = source.GetBaseLevel()) drillDown_.Set(report.GetGroupAreaPair(level - 1), true);
}

PFReportFormatter::~PFReportFormatter() = default;

ErrorCode PFReportFormatter::FindOrCreate(DSDataSourceBase& source, DSReportParameters* parameters,
                                          PFReportFormatter*& formatter) {
  formatter = nullptr;
  RDReportDocument& document = *source.GetDocument();
  // Edits are read back only before a formatter is created; one that is found is handed out as it
  // is. The document owns the formatter, so the caller gets a plain pointer. On failure it stays
  // null.
  if (!document.FindFormatter(&source, parameters)) {
    if (auto e = readBackEdits(document)) return e;
    if (auto e = document.CreateFormatter(source, parameters)) return e;
  }
  formatter = static_cast<PFReportFormatter*>(document.FindFormatter(&source, parameters));
  return 0;
}

bool PFReportFormatter::IsFor(const DSDataSourceBase* source, const DSReportParameters* parameters) const {
  // The source must be the same object, but parameters may be another object with equal values.
  // Null parameters match only null.
  return source == source_.get() &&
         (parameters_ == parameters || (parameters_ && parameters && parameters_->IsEqual(parameters)));
}

bool PFReportFormatter::IsSubreportData() const {
  return document_.IsSubreport() || (source_ && source_->IsDrillDownSource());
}

bool PFReportFormatter::NeedsTotalPageCount() const {
  return showsPageCount(document_);
}

// With `once`, nobody goes back to an earlier page. If only one is kept, new pages find room in the memory of
// those before, which the processor still has at hand.
void PFReportFormatter::SetFormatsPagesOnce(bool once) {
  formatsPagesOnce_ = once;
  cache_->recentPages = once ? 1 : 3;
}

void PFReportFormatter::HoldLatest(DSDataSourceBase& ofSubreport) {
  lacksSubreports_ = true;
  // A source already held keeps its slot. Otherwise the slots are filled in turn, and once all are
  // taken the one filled longest ago gives way.
  for (const DataSourceUse& held : latestSubreports_)
    if (held.get() == &ofSubreport) return;
  latestSubreports_[nextLatest_++ % latestSubreports_.size()].Set(&ofSubreport);
}

// ---- Page states

PFPageState& PFReportFormatter::FindPageState(uint32_t page) {
  // Page 0 is treated as page 1.
  return static_cast<PFPageState&>(*states_.Find(std::max(page, 1u)));
}

PFPageState& PFReportFormatter::GetLastPageState() const {
  return static_cast<PFPageState&>(*states_.GetLast());
}

// Formulas that ask for the count of pages may end a page elsewhere once that is known. The next page then
// gets its state anew.
void PFReportFormatter::AddPageState(Ref<PFPageState> state) {
  // A page beyond the last known one is appended. For a known page the state is changed in place,
  // so references to it stay good.
  if (state->GetPageNumber() > GetLastPageNumber()) {
    states_.Add(std::move(state));
    return;
  }
  PFPageState& known = FindPageState(state->GetPageNumber());
  known.start = std::move(state->start);
  known.resumeOffset = state->resumeOffset;
  known.moves = std::move(state->moves);
  known.pageInNumbering = state->pageInNumbering;
  // Where a subreport's page numbers restart, only the pages that follow have told their count.
  for (auto& entry : state->GetSubreports()) {
    // The old entries must still be there for this comparison, so it comes before they are
    // removed. Only a snapshot at page 1 of its numbering that equals the old one takes over the
    // count, since otherwise the numbering may run differently.
    const FLSubreportEntry* before = known.FindSubreport(entry->key);
    if (!before || !before->snapshot || !entry->snapshot || entry->snapshot->pageInNumbering != 1) continue;
    if (entry->snapshot->IsEqual(before->snapshot.get()))
      entry->snapshot->pagesInNumbering = before->snapshot->pagesInNumbering;
  }
  while (!known.GetSubreports().empty()) known.RemoveSubreport(known.GetSubreports().back()->key);
  // Only split states are carried over; other kinds of entries are dropped with the old ones.
  for (auto& entry : state->GetSubreports())
    if (auto* split = dynamic_cast<const PFSplitState*>(entry.get())) addSplitState(known, *split);
}

bool PFReportFormatter::AreStatesProvisional() {
  // Before the last page is known the answer is false, as it is once the states are settled. If
  // the count can't move pages, that is remembered and the report isn't searched again.
  if (statesSettled_ || !IsLastPageKnown()) return false;
  statesSettled_ = !PageCountMovesPages(document_);
  return !statesSettled_;
}

void PFReportFormatter::SettleStates() {
  states_.KeepPageCounts();
  statesSettled_ = true;
  // Pages in the cache may come from the provisional states, so they have to be made again.
  DropCachedPages();
}

void PFReportFormatter::DiscardStatesFrom(uint32_t page) {
  statesSettled_ = false;
  // From page 3 on, the earlier states stay: discarding from 3 keeps those of pages 1 and 2.
  if (page > 2) {
    states_.TruncateFrom(page);
    return;
  }
  // Only the state of page 1 would stay. A new one takes its place, and the run starts from the beginning.
  restart_ = true;
  states_ = {};
  states_.Add(makeRef<PFPageState>());
}

void PFReportFormatter::EndAt(PFPageState& last) {
  // If page 5 turns out to be the last while 8 are known, the states from page 6 on go. The one
  // passed in lies before the cut and stays valid.
  if (last.GetPageNumber() < GetLastPageNumber()) states_.TruncateFrom(last.GetPageNumber() + 1);
  last.lastPage = true;
}

uint32_t PFReportFormatter::GetFormattedRecordCount() {
  // Without the check, page 0 would be answered with the state of page 1.
  return GetPageCountSoFar() ? FindPageState(GetPageCountSoFar()).recordCount : 0;
}

// ---- Pages

Ref<PFFormattedPage> PFReportFormatter::GetCachedPage(uint32_t page) {
  return cache_->Find(page);
}

Ref<PFFormattedPage> PFReportFormatter::GetPage(uint32_t number, PageReuse reuse) {
  Ref<PFFormattedPage> page = cache_->Find(number);
  if (!page) return nullptr;
  // A cached page must pass both tests. One that fails is also removed from the cache, so null
  // tells the caller to format it anew.
  if ((reuse.progressive || !page->formattedBeforeCountWasKnown) &&
      (reuse.reuseDeferred || !page->HasDeferredObjects()))
    return page;
  cache_->Remove(number);
  return nullptr;
}

void PFReportFormatter::CachePage(Ref<PFFormattedPage> page) {
  cache_->Add(std::move(page));
}

void PFReportFormatter::DiscardPagesFrom(uint32_t page) {
  cache_->DiscardFrom(page);
  // The lists are cleared as a whole, even if earlier pages stay. Dropping only the cached pages
  // leaves them alone.
  lists_.Clear();
}

void PFReportFormatter::DropCachedPages() {
  cache_->DiscardFrom(1);
}

void PFReportFormatter::FlushPageCache() {
  cache_->FlushFirstPage();
}

void PFReportFormatter::DiscardPages(bool alsoStates) {
  DiscardPagesFrom(1);
  if (!alsoStates) return;
  // Page 2 falls under the restart case, so the state of page 1 is replaced as well and the run
  // begins again.
  DiscardStatesFrom(2);
  nextRow.reset();
  lacksSubreports_ = false;
}

bool PFReportFormatter::FlushPagesUnlessDataAreReady() {
  // For a subreport or a drill-down nothing is flushed, and the answer is false.
  if (IsSubreportData()) return false;
  FlushPageCache();
  return true;
}

}  // namespace vr
