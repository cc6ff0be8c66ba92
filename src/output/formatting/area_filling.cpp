// The sections of one area: which are shown, and which of them fit.
#include <deque>

#include "output/formatting/page_builder.h"
#include "report/bands/areas.h"
#include "report/definition/formatted_report.h"
#include "report/definition/report_definition.h"
#include "report/sources/record_reader.h"

namespace vr {
namespace {

using Options = PFFormattedSection::Options;

bool isReportHeader(const RDAreaIdentifier& place) {
  return place.kind == AreaKind::Report && place.header;
}

// Nothing but white paper.
bool isEmpty(const RDSection& section) {
  const RDSectionOptions& options = section.GetSectionOptions();
  return section.GetObjects().IsEmpty() && section.GetSpanningObjects().empty() &&
         options->backColor == kNoColour && !options.HasFormula(SectionOption::BackColor);
}

bool isEmpty(const RDArea& area) {
  return std::ranges::all_of(area.GetSections(), [](auto& section) { return isEmpty(*section); });
}

// The height of those sections below it in its area that print for every record.
enum class WhitePaper { Counts, GivesWay };
int32_t heightAlwaysBelow(const RDSection& section, WhitePaper whitePaper) {
  int32_t height = 0;
  for (const auto& below : section.GetArea()->GetSections()) {
    const RDSectionOptions& options = below->GetSectionOptions();
    const bool mayVanish = options->suppress || options.HasFormula(SectionOption::Suppress) ||
                           options->suppressIfBlank || options.HasFormula(SectionOption::SuppressIfBlank);
    const bool givesWay = mayVanish || (whitePaper == WhitePaper::GivesWay && isEmpty(*below));
    if (below->GetIdentifier().index > section.GetIdentifier().index && !givesWay)
      height += below->GetHeight();
  }
  return height;
}

}  // namespace

// What a client changes in the format event holds as long as this lives, for one printing.
struct PFPageBuilder::FormatEvent {
  explicit FormatEvent(RDSection& of) : section(of) {}
  FormatEvent(const FormatEvent&) = delete;
  ~FormatEvent() {
    if (section.GetExistingProxy()) section.ClearTemporaries();
  }
  RDSection& section;
  bool wasFired = false;
  Ref<FLVariableValueSet> before,
      after;  // the variables around the handler's work, if that may be taken back
};

struct PFPageBuilder::AreaRun {
  RDArea& area;
  uint16_t copy;                            // of the details, from 0: they may print several times
  Ref<PFPageState> began;                   // when it goes on from another page or column
  Ref<const PFVariablesAbove> above;        // of the section that is being formatted
  Ref<FLVariableValueSet> variablesBefore;  // the formulas of that section
  std::optional<Place> first;               // where its first section on this page stands
  Options options;
  PFFormattedSection *firstPlaced = nullptr, *lastPlaced = nullptr;
  uint32_t endOfShown = 0;  // the page's mark behind `lastPlaced`

  bool resumes(const RDSection& section) const {
    return began && began->start.section == &section && began->resumeOffset;
  }
  void noteVariables(const Place& here) {
    variablesBefore = resumes(*here.start.section) ? began->start.forFormulas : here.start.variables;
  }
};

ErrorCode PFPageBuilder::FormatArea(RDArea& area, uint16_t copy) {
  AreaRun run{area, copy};
  int32_t index = 0;
  if (pending_) {
    index = pending_->start.section->GetIdentifier().index;
    if (auto e = catchUp(area)) return e;
    run.above = pending_->start.above;
    run.began = std::move(pending_);
  }
  for (const int32_t count = area.GetSections().GetSize(); index < count && !isFull(); ++index) {
    if (auto e = formatSection(run, *area.GetSections()[index])) return e;
    if (index + 1 < count)
      run.above = makeRef<PFVariablesAbove>(std::move(run.variablesBefore), std::move(run.above));
  }
  if (!isFull() && run.first) finishArea(run);
  return 0;
}

// The formulas of the sections on the page before leave their values in the record again, but don't count
// twice.
ErrorCode PFPageBuilder::catchUp(RDArea& area) {
  std::vector<const FLVariableValueSet*> before;  // the formulas of each section, from the lowest
  for (auto* above = pending_->start.above.get(); above; above = above->above.get())
    before.push_back(above->before.get());
  if (before.empty()) return 0;
  // Those around a subreport may have changed shared variables since the page before.
  Ref<FLVariableValueSet> reached;
  if (auto e = takeVariables(reached)) return e;
  for (size_t i = 0; i < before.size(); ++i) {
    if (auto e = reader_->RestoreVariables(before[before.size() - 1 - i])) return e;
    if (auto e = reader_->EvaluateSectionFormulas(*area.GetSections()[int32_t(i)])) return e;
  }
  return reader_->RestoreVariables(reached.get());
}

ErrorCode PFPageBuilder::takeVariables(Ref<FLVariableValueSet>& variables) {
  return reader_->EvaluateVariables(variables, FLValueSetKind::Printing);
}

// A section fires its event once. What the handler has given to variables holds also when the page header, or
// a second try at the page footer, takes back what the section has done to them.
ErrorCode PFPageBuilder::tellClients(RDSection& section, FormatEvent& event) {
  if (FLVariableValueSet* values = reader_->GetVariableValues(); values && event.after)
    values->TakeChanges(*event.before, *event.after);
  if (std::exchange(event.wasFired, true)) return 0;
  const bool isPageFooter = section.GetAreaKind() == AreaKind::Page && !section.IsHeader();
  const bool mayBeTakenBack = (!pageHeaderDone_ || isPageFooter) && section.GetExistingProxy();
  if (mayBeTakenBack)
    if (auto e = takeVariables(event.before)) return e;
  section.FireFormatEvent(reader_.get());
  return mayBeTakenBack ? takeVariables(event.after) : 0;
}

ErrorCode PFPageBuilder::resolveOptions(RDSection& section, FormatEvent& event, Options& ofArea,
                                        Options& ofSection) {
  if (auto e = reader_->EvaluateSectionFormulas(section)) return e;
  if (auto e = tellClients(section, event)) return e;
  const FormulaContext context{isWithinRecord(*section.GetAreaPair()) ? nullptr : reader_.get()};
  if (auto e = section.GetArea()->GetOptions().Evaluate(context, ofArea)) return e;
  return section.GetSectionOptions().Evaluate(context, ofSection);
}

// The record of a group that the server has formed lacks the values of hidden sections within it.
bool PFPageBuilder::isWithinRecord(const RDAreaPair& pair) const {
  return pair.GetKind() != AreaKind::Page &&
         LevelOf(pair) > source_->GetFormattedReport().GetRange().highestLevel;
}

bool PFPageBuilder::isVisible(const RDSection& section, const RDSectionOptionsInstance& ofArea,
                              const RDSectionOptionsInstance& ofSection) const {
  if (ofArea.suppress || ofSection.suppress) return false;
  if (section.GetAreaKind() == AreaKind::Page) return !hidesPageAreas();
  const RDAreaPair& pair = *section.GetAreaPair();
  const uint16_t level = LevelOf(pair), drilledTo = source_->GetBaseLevel();
  if (const SkipLevel collapsed = reader_->GetSkipLevel(); collapsed && level >= *collapsed) return false;
  if (level < drilledTo) return report_.GetShowAllHeadersOnDrillDown();
  return !ofArea.hideForDrillDown || formatter_.IsDrillDownLevel(pair);
}

// A group that somebody has drilled into stands alone, unless the report shows what is around it.
bool PFPageBuilder::hidesPageAreas() const {
  return source_->IsDrillDownSource() && !report_.GetShowAllHeadersOnDrillDown();
}

// All of a group, from its header to its footer, stands as far in as it lies deep in its hierarchy.
void PFPageBuilder::indent(SectionRequest& request, const RDSectionOptionsInstance& ofArea) const {
  const RDSection& section = request.section;
  request.columnLeft = page_->GetColumnLeft(section);
  if (section.GetAreaKind() == AreaKind::Page) return;
  const auto within = [&](int64_t indent) {
    return int32_t(std::clamp<int64_t>(indent, -body_.cx, body_.cx));
  };
  int64_t indent = 0;
  const uint16_t groups = report_.GetNumberOfGroups(),
                 innermost = std::min(LevelOf(*section.GetAreaPair()), groups);
  for (uint16_t level = 1; level <= innermost; ++level) {
    const RDGroupAreaPair& group = *report_.GetGroupAreaPair(level - 1);
    if (group.UsesHierarchicalGrouping() && group.groupIndent) {
      indent += int64_t(group.groupIndent) * reader_->GetGroupValue(level);
      std::vector<int32_t>& indents = request.groupIndents;
      indents.resize(level - 1, indents.empty() ? 0 : indents.back());
      indents.push_back(within(indent));
    }
  }
  if (!isLabel(*section.GetArea())) request.indent = within(indent + ofArea.areaValue);
}

bool PFPageBuilder::isLabel(const RDArea& area) const {
  return report_.settings.kind == ReportKind::Labels && report_.settings.layout.height > 0 &&
         area.GetIdentifier().kind == AreaKind::Detail;
}

void PFPageBuilder::resetNumberAfterPage(uint32_t mark) {
  resetMark_ = std::min(resetMark_.value_or(mark), mark);
}

// ---- Sections of the body

// The formulas of a section that goes on from the page before don't count twice.
ErrorCode PFPageBuilder::resolveOptions(AreaRun& run, RDSection& section, FormatEvent& event,
                                        Options& options) {
  const FLVariableValueSet* before = run.resumes(section) ? run.began->start.forFormulas.get() : nullptr;
  if (!before) return resolveOptions(section, event, run.options, options);
  Ref<FLVariableValueSet> reached;
  if (auto e = takeVariables(reached)) return e;
  if (auto e = reader_->RestoreVariables(before)) return e;
  if (auto e = resolveOptions(section, event, run.options, options)) return e;
  return reader_->RestoreVariables(reached.get());
}

ErrorCode PFPageBuilder::formatSection(AreaRun& run, RDSection& section) {
  FormatEvent event(section);
  const bool opensArea = section.GetIdentifier().index == 0;
  Place here{{&section, record_, {}, run.above, run.copy}, page_->TakeMark(), lastConsumed_};
  here.start.groups = reader_->groupStarts;
  if (auto e = takeVariables(here.start.variables)) return e;
  run.noteVariables(here);
  if (!run.first) run.first = here;
  if (keptGroup_ && !keptPlace_) keptPlace_ = here;

  Options options;
  if (auto e = resolveOptions(run, section, event, options)) return e;
  bool visible = isVisible(section, *run.options, *options);
  // Beginning a column counts too.
  const bool beginsPage = run.began && run.began->start.section == &section;
  if (!beginsPage && (options->newPageBefore || (opensArea && run.options->newPageBefore)))
    breakBeforeNextVisible_ = true;
  if (breakIfAskedFor(here, visible && !(page_->HasBodyBefore() && needsNoPage(section)))) return 0;

  if (visible && !pageHeaderDone_ && !isReportHeader(section.GetIdentifier())) {
    if (auto e = formatBeforeBody(run, section, here); e || isFull()) return e;
    if (auto e = resolveOptions(run, section, event, options)) return e;
    visible = isVisible(section, *run.options, *options);
  }
  // Only a client's handler shows what the record lacks. The run then begins anew with all records.
  if (visible && isWithinRecord(*section.GetAreaPair())) return QMSetError(error::fieldWithoutValue);
  if (visible) {
    if (auto e = placeSection(run, section, here, options); e || isFull()) return e;
  } else {
    page_->MarkSuppressedArea(section);
  }
  // An empty report header would leave a white page: see needsNoPage.
  if (options->newPageAfter && !(isReportHeader(section.GetIdentifier()) && isEmpty(section)))
    breakBeforeNextVisible_ = true;
  return 0;
}

// White space before the first record or after the last makes no page of its own. But where the body shows
// nothing of its group above it, or of its record if it is in the details, the page is there for what its
// header tells.
bool PFPageBuilder::needsNoPage(const RDSection& section) const {
  const AreaKind kind = section.GetAreaKind();
  if (!isEmpty(section)) return false;
  if (kind == AreaKind::Report) return true;
  if ((kind == AreaKind::Group && section.IsHeader()) || !reader_->IsLastRecord()) return false;
  const uint32_t record = record_->GetNumber();
  const uint32_t first = kind == AreaKind::Group
                             ? reader_->GetFirstRecordOfGroup(record, LevelOf(*section.GetAreaPair()))
                             : record;
  return std::ranges::any_of(page_->GetSections(), [&](auto& placed) {
    return placed->IsBody() && placed->GetAreaKind() != AreaKind::Report && !isEmpty(placed->GetSection()) &&
           placed->GetRecordNumber() >= first;
  });
}

// Answers true if the page ends before the section at that place. Hidden sections wait for the next visible
// one, and go to the new page with it.
bool PFPageBuilder::breakIfAskedFor(const Place& here, bool visible) {
  if (!breakBeforeNextVisible_) return false;
  if (!breakPlace_) breakPlace_ = here;
  if (!visible) return false;
  if (page_->HasBodyBefore()) {
    breakAt(*breakPlace_, nullptr, BreakCause::Option);
    return true;
  }
  breakBeforeNextVisible_ = false;
  breakPlace_.reset();
  return false;
}

// The page header comes first for formulas too: what the section has done to variables is taken back.
ErrorCode PFPageBuilder::formatBeforeBody(AreaRun& run, RDSection& section, Place& here) {
  if (auto e = reader_->RestoreVariables(here.start.variables.get())) return e;
  if (auto e = beginBody(here); e || isFull()) return e;
  if (auto e = takeVariables(here.start.variables)) return e;
  run.noteVariables(here);
  here.mark = page_->TakeMark();
  for (std::optional<Place>* held : {&run.first, &keptPlace_}) {
    if (!*held) continue;
    if ((*held)->start.section == &section) *held = here;
    (*held)->mark = here.mark;  // the page header stays when the page is cut back
  }
  return 0;
}

ErrorCode PFPageBuilder::placeSection(AreaRun& run, RDSection& section, const Place& here, Options options) {
  const bool resumes = run.resumes(section), label = isLabel(run.area);
  const bool areaStaysWhole = run.options->keepTogether && !run.began && CanKeepTogether(run.first->mark);
  const bool groupStaysWhole = keptPlace_ && !hasColumnFor(run.area);
  const bool isBelowSpace = !label && !CanKeepTogether() && page_->GetSpaceAbove() > 0;
  SectionRequest request{section, *reader_, record_, options, 0, Overflow::Split, mode_, page_.get()};
  indent(request, *run.options);
  if (resumes) request.began = run.began.get();
  if (label) {
    const int32_t room = page_->GetRoomInLabel(cutsFirstLabel_ && !page_->HasBodyBefore(run.first->mark));
    // What grows leaves the rest of its label to the sections below it.
    const int32_t below = options->underlaySection ? 0 : heightAlwaysBelow(section, WhitePaper::GivesWay);
    request.available = std::clamp(room - below, std::min(section.GetHeight(), room), room);
    request.overflow = Overflow::Cut;
    if (request.available == 0 && !run.firstPlaced) {
      breakAt(*run.first);
      return 0;
    }
  } else {
    request.available =
        page_->GetAvailableSpace(section, options->underlaySection, reader_->GetRecordNumber()).cy;
    if (needsNoPage(section))
      request.overflow = Overflow::Cut;
    else if (resumes ? !page_->HasBodyAboveColumns() : !CanKeepTogether() && !isBelowSpace)
      request.overflow = Overflow::Forced;
    else if (!resumes &&
             (areaStaysWhole || groupStaysWhole || options->keepTogether || options->underlaySection))
      request.overflow = Overflow::Move;
  }

  SectionResult result;
  if (auto e = isBelowSpace ? beginBelowSpace(request, result) : pass_.Run(request, result)) return e;
  if (!result.section) {
    if (resumes) {  // The next page has more room than a column below other sections.
      Place rest = here;
      rest.start.forFormulas = run.began->start.forFormulas;
      breakAt(std::move(rest), run.began);
    } else {
      breakAt(areaStaysWhole ? *run.first : here);
    }
    return 0;
  }
  PFFormattedSection& placed = *result.section;
  placed.isSpaceAbove = isReportHeader(section.GetIdentifier()) && isEmpty(section);
  if (placed.size.cy == 0) {
    page_->MarkSuppressedArea(section);
  } else if (page_->AddSection(result.section)) {
    if (section.GetAreaKind() != AreaKind::Group || !section.IsHeader())
      headingPlace_.reset();
    else if (areaStaysWhole && !headingPlace_)
      headingPlace_ = run.first;
    if (!run.firstPlaced) {
      run.firstPlaced = &placed;
      placed.firstOfArea = true;
    }
    run.lastPlaced = &placed;
    run.endOfShown = page_->TakeMark();
    if (result.rest) {
      Place rest = here;
      rest.start.forFormulas = resumes ? run.began->start.forFormulas : here.start.variables;
      if (auto e = takeVariables(rest.start.variables)) return e;
      breakAt(std::move(rest), std::move(result.rest));
      return 0;
    }
    if (options->resetPageNumberAfter) resetNumberAfterPage(run.endOfShown);
    if (options->printAtBottomOfPage && !run.options->printAtBottomOfPage && !resumes && !label)
      page_->PushSectionsToBottom(placed);
  }
  return 0;
}

// Nothing but white space stands above the section, which would leave a white page by moving to the next one.
// The space gives way where the section then fits on this page. What is longer than a page begins below it.
ErrorCode PFPageBuilder::beginBelowSpace(SectionRequest& request, SectionResult& result) {
  Ref<FLVariableValueSet> variables;
  if (auto e = takeVariables(variables)) return e;
  const int32_t below = request.available;
  const int32_t wholePage = below + page_->GetSpaceAbove();
  const std::pair<Overflow, int32_t> tries[] = {{request.overflow, below},
                                                {Overflow::Move, wholePage},
                                                {Overflow::Split, below},
                                                {Overflow::Forced, wholePage}};
  for (const auto& [overflow, available] : tries) {
    request.overflow = overflow;
    request.available = available;
    if (auto e = pass_.Run(request, result)) return e;
    if (result.section) break;
    if (auto e = reader_->RestoreVariables(variables.get())) return e;
  }
  if (result.section) page_->CutSpaceAbove(result.section->size.cy - below);
  return 0;
}

void PFPageBuilder::finishArea(AreaRun& run) {
  const RDAreaIdentifier& place = run.area.GetIdentifier();
  RDSection& firstSection = *run.area.GetSections()[0];
  if (run.options->newPageAfter && !(isReportHeader(place) && isEmpty(run.area)))
    breakBeforeNextVisible_ = true;
  // Until the page header is done, any other area was hidden. Hidden sections at its end may go to the next
  // page, but what it shows stays.
  if (run.options->resetPageNumberAfter && (pageHeaderDone_ || isReportHeader(place)))
    resetNumberAfterPage(run.lastPlaced ? run.endOfShown : page_->TakeMark());

  Ref<PFFormattedSection> placeholder;
  if (run.firstPlaced) {
    if (run.options->printAtBottomOfPage && !run.firstPlaced->resumed && !isLabel(run.area))
      page_->PushSectionsToBottom(*run.firstPlaced);
    if (report_.settings.kind != ReportKind::Columnar && run.area.IsMultiColumn()) page_->NextColumn();
  } else {
    if (report_.settings.kind == ReportKind::Columnar) page_->NoteSectionLevel(firstSection);
    // The placeholder tells where the area's record begins. Where a break is due, that is on the next page.
    if (mode_ != FormatMode::Output || breakBeforeNextVisible_) return;
    placeholder = makeRef<PFFormattedSection>(firstSection, source_.get(), record_, /*transient=*/true);
    run.firstPlaced = run.lastPlaced = placeholder.get();
    page_->AddPlaceholder(placeholder);
  }
  run.firstPlaced->startsGroup = reader_->StartsGroup();
  run.firstPlaced->startLevel = reader_->GetStartLevel();
  run.lastPlaced->endsGroup = reader_->EndsGroup();
  run.lastPlaced->endLevel = reader_->GetEndLevel();
}

// ---- Page headers and footers, and repeated group headers: they never go on at another page

ErrorCode PFPageBuilder::formatFixedArea(RDArea& area, int32_t sectionCount, bool& fits) {
  int32_t noFooterRoom = 0;
  for (int32_t i = 0; i < std::min(sectionCount, area.GetSections().GetSize()) && fits; ++i) {
    FormatEvent event(*area.GetSections()[i]);
    if (auto e = formatFixedSection(event, noFooterRoom, /*heightBelow=*/0, fits)) return e;
  }
  return 0;
}

// A section grows into the room that hidden ones leave. Where it has taken that of a section below it, which
// then ends beyond the page, the footer is made again with room for all that it shows.
ErrorCode PFPageBuilder::fillPageFooter(RDArea& footer) {
  const uint32_t mark = page_->TakeMark();
  Ref<FLVariableValueSet> variables;
  if (auto e = takeVariables(variables)) return e;
  std::deque<FormatEvent> events;
  for (const auto& section : footer.GetSections()) events.emplace_back(*section);
  std::vector<const RDSection*> kept;  // They get their own heights, however others grow.
  const auto fill = [&]() -> ErrorCode {
    int32_t room = footerHeight_;
    bool fits = true;
    for (auto event = events.begin(); event != events.end() && fits; ++event) {
      int32_t heightBelow = 0;
      for (const RDSection* section : kept)
        if (section->GetIdentifier().index > event->section.GetIdentifier().index && !isEmpty(*section))
          heightBelow += section->GetHeight();
      if (auto e = formatFixedSection(*event, room, heightBelow, fits)) return e;
    }
    return 0;
  };
  if (auto e = fill()) return e;
  if (page_->GetContentHeight() <= body_.cy + footerHeight_) return 0;

  bool hasGrown = false;
  for (const auto& placed : page_->GetSections()) {
    if (placed->GetSection().GetArea() != &footer) continue;
    kept.push_back(&placed->GetSection());
    hasGrown |= placed->size.cy > placed->GetSection().GetHeight();
  }
  if (!hasGrown) return 0;
  page_->RemoveSectionsFrom(mark);
  if (auto e = reader_->RestoreVariables(variables.get())) return e;
  return fill();
}

ErrorCode PFPageBuilder::formatFixedSection(FormatEvent& event, int32_t& footerRoom, int32_t heightBelow,
                                            bool& fits) {
  RDSection& section = event.section;
  const bool footer = !section.IsHeader();
  Options ofArea, options;
  if (auto e = resolveOptions(section, event, ofArea, options)) return e;
  if (!isVisible(section, *ofArea, *options)) {
    page_->MarkSuppressedArea(section);
    return 0;
  }

  // The page keeps room for its footer as designed, so each section of that has its own height at least.
  const auto roomOnPage = [&] {
    return page_->GetAvailableSpace(section, options->underlaySection, reader_->GetRecordNumber()).cy;
  };
  int32_t available = footer ? std::max(footerRoom - heightBelow, section.GetHeight()) : roomOnPage();
  // What grows in a page header leaves the body some room, unless it lies below that.
  if (!footer && section.GetAreaKind() == AreaKind::Page && !options->underlaySection) {
    const bool labels = report_.settings.kind == ReportKind::Labels;
    const int32_t body =
        std::max(labels ? report_.settings.layout.height : 0, SectionFormatPass::kMinimumSplitHeight);
    available = std::clamp(available - heightAlwaysBelow(section, WhitePaper::Counts) - body,
                           std::min(section.GetHeight(), available), available);
  }
  if (section.GetHeight() > available && !page_->HasBodyBefore()) {  // White space above it gives way.
    page_->CutSpaceAbove(section.GetHeight() - available);
    available = roomOnPage();
  }
  SectionRequest request{section, *reader_, record_, options, available, Overflow::Cut, mode_, page_.get()};
  indent(request, *ofArea);
  SectionResult result;
  if (auto e = pass_.Run(request, result)) return e;
  PFFormattedSection& placed = *result.section;
  // A blank section that is left out needs no room. But where there is none at all, no section fits.
  if (section.GetHeight() > available && !(placed.IsBlank() && options->suppressIfBlank && available > 0)) {
    fits = false;
    return 0;
  }
  if (footer && (options->resetPageNumberAfter || ofArea->resetPageNumberAfter))
    resetNumberAfterPage(page_->TakeMark());
  placed.repeating = section.GetAreaKind() == AreaKind::Group;
  if (placed.repeating && result.cutOff && !placed.IsBlank()) {
    fits = false;
    return 0;
  }
  if (placed.size.cy > 0 && page_->AddSection(result.section) && !placed.IsUnderlay())
    footerRoom -= placed.size.cy;
  return 0;
}

}  // namespace vr
