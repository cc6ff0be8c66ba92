/*
 * Keeps an editable copy of the section options beside a copy of what the report holds, and
 * records each structural change as an action. The current line is the pair area_ and section_,
 * which every change moves along with the section it concerns. When an area comes down to one
 * section, combine() joins the options of both into one set, and split() takes them apart again
 * before a second section is added. TakeChanges() finally compares the copies and hands over the
 * actions with the options that differ.
 */
#include "designer/sections/edited_sections.h"

#include "designer/format/format_changes.h"
#include "framework/app/message.h"
#include "report/bands/areas.h"
#include "report/bands/bands.h"
#include "report/definition/report_definition.h"

namespace vr {
namespace {

constexpr int32_t kHeading = -1;

std::unique_ptr<RDSectionOptions> copyWithPlacement(const RDSectionOptions& options) {
  auto copy = std::make_unique<RDSectionOptions>();
  copy->Assign(options);
  copy->CopyOption(SectionOption::FreeFormPlacement, options);
  return copy;
}

// The areas that have sections, as the list shows them.
std::vector<const RDArea*> areasInListOrder(const RDReportDefinition& report) {
  using enum AreaKind;
  // The kinds of area pairs, with true for their headers. Footers of groups stand in the reverse order.
  constexpr std::pair<AreaKind, bool> kOrder[] = {{Report, true}, {Page, true},   {Group, true},
                                                  {Detail, true}, {Group, false}, {Page, false},
                                                  {Report, false}};
  std::vector<const RDArea*> areas;
  for (auto [kind, header] : kOrder) {
    const size_t first = areas.size();
    for (const auto& pair : report.GetAreaPairs())
      if (pair->GetKind() == kind && !pair->GetArea(header).GetSections().IsEmpty())
        areas.push_back(&pair->GetArea(header));
    // Only the areas just added are turned round: with groups 1 and 2, the headers are listed as
    // 1, 2 and the footers as 2, 1.
    if (!header) std::reverse(areas.begin() + ptrdiff_t(first), areas.end());
  }
  return areas;
}

// An option with a formula counts as on even if its fixed value is off, since the formula may turn
// it on.
bool mayBeOn(const RDSectionOptions& options, SectionOption option) {
  const AttributeValue value =
      formatTable<RDSectionOptionsInstance>().attributes[size_t(option)].get(*options);
  return std::get<double>(value) != 0 || options.HasFormula(option);
}

// Moves the page breaks from the section to its area, as an area does when one section is left in the report.
void takePageBreaks(RDSectionOptions& area, RDSectionOptions& section) {
  using enum SectionOption;
  for (SectionOption option : {NewPageBefore, NewPageAfter, ResetPageNumberAfter, PrintAtBottomOfPage}) {
    // An option that is off in the section leaves the area's setting alone. Copying must come
    // before clearing, or the setting would be lost.
    if (mayBeOn(section, option)) area.CopyOption(option, section);
    section.ClearOption(option);
  }
}

// The section of an area that is suppressed does not print either.
std::unique_ptr<RDSectionOptions> combinationOf(const RDSectionOptions& area,
                                                const RDSectionOptions& section) {
  auto both = std::make_unique<RDCombinedSectionOptions>(area, section);
  if (!mayBeOn(section, SectionOption::Suppress)) both->CopyOption(SectionOption::Suppress, area);
  return both;
}

}  // namespace

// Both copies start out equal, so a line that nobody touches shows no difference in TakeChanges().
EditedSections::Options EditedSections::copyOf(const RDSectionOptions& options) {
  return {copyWithPlacement(options), copyWithPlacement(options)};
}

EditedSections::EditedSections(const RDReportDefinition& report, const RDSection* current) {
  for (const RDArea* area : areasInListOrder(report)) {
    Area& edited = areas_.emplace_back();
    edited.area = area;
    edited.heading = copyOf(area->GetOptions());
    for (const auto& section : area->GetSections()) {
      if (section.get() == current) {
        area_ = areas_.size() - 1;
        section_ = int32_t(edited.sections.size());
      }
      edited.sections.push_back(copyOf(section->GetSectionOptions()));
    }
    if (edited.sections.size() == 1)
      edited.both = combinationOf(*edited.heading.edited, *edited.sections[0].edited);
  }
  // The other methods index areas_ with area_ unchecked, so there must be at least one area.
  if (areas_.empty()) QMThrowError(error::notSupported);
}

// ---- The lines

std::vector<EditedSections::Line> EditedSections::lines() const {
  // An index into this result is the line number that the list uses. An area with one section
  // followed by one with two gives {0, 0}, {1, -1}, {1, 0}, {1, 1}.
  std::vector<Line> lines;
  for (size_t i = 0; i < areas_.size(); ++i) {
    if (!areas_[i].both) lines.push_back({i, kHeading});
    for (size_t section = 0; section < areas_[i].sections.size(); ++section)
      lines.push_back({i, int32_t(section)});
  }
  return lines;
}

std::string EditedSections::textOf(const Area& area, int32_t section) {
  const RDAreaIdentifier& place = area.area->GetIdentifier();
  // A letter and the indent are only for sections that stand below a heading. Without a letter the
  // formatted name may end in spaces, which are cut off below.
  const bool hasLetter = section != kHeading && !area.both;
  const std::string letter = hasLetter ? RDSection::MakeLetterSuffix(uint16_t(section)) : "";
  const uint32_t name = bandRow(place.kind, place.header)->name;
  std::string text;
  if (const auto* group = dynamic_cast<const RDGroupAreaPair*>(area.area->GetAreaPair()))
    text = QMFormatMessage(name, place.groupNumber + 1, letter).value_or("") +
           group->DescribeGrouping(RDGroupAreaPair::Wording::Long);
  else
    text = QMFormatMessage(name, letter).value_or("");
  while (text.ends_with(' ')) text.pop_back();
  return hasLetter ? "    " + text : text;
}

std::vector<std::string> EditedSections::GetLineTexts() const {
  std::vector<std::string> texts;
  for (auto [area, section] : lines()) texts.push_back(textOf(areas_[area], section));
  return texts;
}

int EditedSections::GetCurrentLine() const {
  const std::vector<Line> all = lines();
  const auto current = std::ranges::find_if(
      all, [this](const Line& line) { return line.area == area_ && line.section == section_; });
  return int(current - all.begin());
}

void EditedSections::SetCurrentLine(int number) {
  const std::vector<Line> all = lines();
  // A number outside the list, such as -1 for no choice, keeps the current line.
  if (number < 0 || size_t(number) >= all.size()) return;
  area_ = all[size_t(number)].area;
  section_ = all[size_t(number)].section;
}

// ---- The current line

bool EditedSections::IsAreaHeading() const {
  return section_ == kHeading;
}

bool EditedSections::IsDetailArea() const {
  return !IsSection() && area().area->GetIdentifier().kind == AreaKind::Detail;
}

// The reference is good only until the next change: inserting, deleting or merging may destroy the
// options behind it, so callers must fetch it again.
RDSectionOptions& EditedSections::GetOptions() const {
  const Area& edited = area();
  if (edited.both) return *edited.both;
  return IsAreaHeading() ? *edited.heading.edited : *edited.sections[size_t(section_)].edited;
}

// ---- Changes

void EditedSections::note(SectionAction::Kind kind, int32_t place) {
  actions_.push_back({kind, area().area, place});
}

// From a heading, section_ is -1: the notes are InsertBelow 0 and MoveUp 1, and the new section
// gets index 0. From section 2 the note is InsertBelow 2, and the new one gets index 3.
void EditedSections::Insert() {
  using enum SectionAction::Kind;
  // Must come first, because the options of the area and its section can be joined only while
  // there is one section.
  split();
  const bool asFirst = IsAreaHeading();
  note(InsertBelow, asFirst ? 0 : section_);
  if (asFirst) note(MoveUp, 1);  // No action inserts a section above all others.
  ++section_;
  const RDAreaIdentifier& place = area().area->GetIdentifier();
  area().sections.insert(area().sections.begin() + section_,
                         copyOf(RDSectionOptions(place.kind, place.header, /*isSection=*/true)));
}

void EditedSections::Delete() {
  note(SectionAction::Kind::Delete, section_);
  area().sections.erase(area().sections.begin() + section_);
  // The section above becomes current. Deleting section 0 gives -1, the heading, unless combine()
  // then sets it back to 0 because one section is left.
  --section_;
  combine();
}

void EditedSections::move(SectionAction::Kind kind, int32_t by) {
  note(kind, section_);
  // The edited copy and the one of the report change places together, so each section is still
  // compared with its own earlier state.
  std::swap(area().sections[size_t(section_)], area().sections[size_t(section_ + by)]);
  section_ += by;
}

void EditedSections::Merge() {
  note(SectionAction::Kind::MergeBelow, section_);
  const auto lower = area().sections.begin() + section_ + 1;
  // The breaks must be taken over before the lower section is erased, since its options go with
  // it.
  GetOptions().MoveBreakOptionsFrom(*lower->edited);
  area().sections.erase(lower);
  combine();
}

void EditedSections::combine() {
  Area& edited = area();
  if (edited.sections.size() != 1) return;
  Options& section = edited.sections[0];
  takePageBreaks(*edited.heading.edited, *section.edited);
  // The copy of the report's state gets the same move, so that the breaks moved here do not count
  // as edits by the user.
  takePageBreaks(*edited.heading.inReport, *section.inReport);
  edited.both = combinationOf(*edited.heading.edited, *section.edited);
  section_ = 0;
}

// What nobody has edited stays as it was before it was combined.
void EditedSections::split() {
  Area& edited = area();
  if (!edited.both) return;
  RDSectionOptions &heading = *edited.heading.edited, &section = *edited.sections[0].edited;
  // From here on the area has a heading line again. Only combinationOf() fills `both`, which is
  // why the cast below holds.
  const auto both = std::exchange(edited.both, nullptr);
  if (isSameFormat(*both, *combinationOf(heading, section))) return;
  static_cast<const RDCombinedSectionOptions&>(*both).SplitInto(heading, section);
  section.CopyOption(SectionOption::FreeFormPlacement, *both);
}

// Can be called only once, at the end: it moves the options out and empties areas_, after which
// there is no current line.
void EditedSections::TakeChanges(SectionFormatting& changes) {
  changes.actions = std::move(actions_);
  const auto take = [&](const Area& area, size_t place, std::unique_ptr<RDSectionOptions>& edited,
                        const RDSectionOptions& inReport) {
    if (!isSameFormat(*edited, inReport))
      changes.items.push_back({area.area, int32_t(place), std::move(edited), /*changed=*/true});
  };
  for (Area& area : areas_) {
    if (area.both) {
      // A joined line is compared with the same combination made from the report's state, and goes
      // out as one item instead of two.
      take(area, 0, area.both, *combinationOf(*area.heading.inReport, *area.sections[0].inReport));
      continue;
    }
    take(area, 0, area.heading.edited, *area.heading.inReport);
    for (size_t i = 0; i < area.sections.size(); ++i)
      take(area, i, area.sections[i].edited, *area.sections[i].inReport);
  }
  areas_.clear();
}

}  // namespace vr
