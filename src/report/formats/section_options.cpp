/*
 * Describes how the options of areas and sections are stored, which values they start with, and
 * where each option makes sense. Constant tables drive the reading and writing as well as the
 * copying of single options, so the order of their rows has to agree with the option enum. On top
 * of the copying, clearing is a copy from blank options, and an area with its only section can be
 * merged into one set of options and split again.
 */
#include "report/formats/section_options.h"

#include "platform/base/enum_size.h"

namespace vr {
namespace {
namespace sectionTable {

using V = RDSectionOptionsInstance;
using enum SectionOption;

// Free-form placement came into archives with this version; its step below names it as the first
// to have it.
constexpr uint16_t kArchiveWithPlacement = kArchiveVersion + 1;

// The row number is the option's number, since CopyOption indexes this table with it. A new option
// with a formula needs its row at the same place as in the enum.
constexpr Attribute<V> kAttributes[] = {
    attribute<&V::suppress>(FormulaName::SectionVisibility, kFlagResult),
    attribute<&V::hideForDrillDown>(FormulaName::ShowArea, kFlagResult),
    attribute<&V::newPageBefore>(FormulaName::NewPageBefore, kFlagResult),
    attribute<&V::newPageAfter>(FormulaName::NewPageAfter, kFlagResult),
    attribute<&V::keepTogether>(FormulaName::KeepAreaOrSectionTogether, kFlagResult),
    attribute<&V::suppressIfBlank>(FormulaName::SuppressBlankSection, kFlagResult),
    attribute<&V::resetPageNumberAfter>(FormulaName::ResetPageNumberAfter, kFlagResult),
    attribute<&V::printAtBottomOfPage>(FormulaName::PrintAtBottomOfPage, kFlagResult),
    attribute<&V::underlaySection>(FormulaName::UnderlaySection, kFlagResult),
    attribute<&V::backColor>(FormulaName::SectionBackColor, kDWordResult),
    attribute<&V::areaValue>(FormulaName::None, kLongResult),
};
// Continues the numbering after the attributes: FreeFormPlacement is 11 and, with 11 rows above,
// finds entry 0.
constexpr bool V::*kWithoutFormula[] = {&V::freeFormPlacement, &V::reserveMinimumPageFooter};
static_assert(std::size(kAttributes) + std::size(kWithoutFormula) == enumSize<SectionOption>());

// The stored flag says "shown" while the member says "hidden", so suppress = true is written as
// false. On reading, the member changes only after the transfer has succeeded.
template <bool V::*Hidden>
ErrorCode transferShown(FieldSink& sink, V& v) {
  bool shown = !(v.*Hidden);
  if (auto e = TransferValue(sink, shown, As::Short)) return e;
  if (!sink.IsStoring()) v.*Hidden = !shown;
  return 0;
}

// Counts the steps from the kind through free-form placement, which leaves out the page footer
// reserve and the area value. A step inserted before those two must raise it.
constexpr size_t kArchivedSteps = 14;  // What comes later is in no archive.
// One field order serves records, slots and archives; only the options of the last three steps
// differ between them.
constexpr std::array<Step<V>, 16> steps(StepOptions placement, StepOptions footer, StepOptions value) {
  return {
      field<&V::kind>(As::Compact),
      field<&V::header>(As::Short),
      field<&V::isSection>(As::Short),
      call<transferShown<&V::suppress>>(),
      call<transferShown<&V::hideForDrillDown>>(),
      field<&V::newPageBefore>(As::Short),
      field<&V::newPageAfter>(As::Short),
      field<&V::keepTogether>(As::Short),
      field<&V::suppressIfBlank>(As::Short),
      field<&V::resetPageNumberAfter>(As::Short),
      field<&V::printAtBottomOfPage>(As::Short),
      field<&V::underlaySection>(As::Short),
      field<&V::backColor>(As::DWord),
      field<&V::freeFormPlacement>(As::Short, placement),
      field<&V::reserveMinimumPageFooter>(As::Short, footer),
      field<&V::areaValue>(As::Long, value),
  };
}
constexpr auto kRecordSteps = steps({}, {.group = 1}, {.group = 2}), kSlotSteps = steps({}, {}, {}),
               kArchiveSteps = steps({.since = kArchiveWithPlacement}, {}, {});

// The archived list lacks AreaValue, in line with the archive steps, which stop before it. The
// settle function reduces a colour such as 0x02FFFFFF to 0x00FFFFFF but leaves kNoColour whole.
constexpr FormatTable<V> kTable{
    .attributes = kAttributes,
    .values = {254, kRecordVersion, 1, kRecordSteps},
    .definitionTag = 255,
    .definitionLengthSize = 2,
    .stored = {{Suppress, HideForDrillDown, NewPageBefore, NewPageAfter, KeepTogether, SuppressIfBlank,
                ResetPageNumberAfter, PrintAtBottomOfPage, UnderlaySection, BackColor, AreaValue},
               1},
    .archive = {0, kArchiveWithPlacement, 0, std::span(kArchiveSteps).first(kArchivedSteps), kArchiveVersion},
    .archived = {{Suppress, HideForDrillDown, NewPageBefore, NewPageAfter, KeepTogether, SuppressIfBlank,
                  ResetPageNumberAfter, PrintAtBottomOfPage, UnderlaySection, BackColor}},
    .slot = kSlotSteps,
    .settle = [](V& v) { v.backColor = cleanBackColour(v.backColor); },
    .resolved = [](V& v) { v.freeFormPlacement = true; },
};
static_assert(kTable.stored.count == std::size(kAttributes));

// In an area with one section, these options are the section's; the others that have a formula are the
// area's.
constexpr SectionOption kOfSection[] = {Suppress, SuppressIfBlank, KeepTogether, UnderlaySection, BackColor};
constexpr SectionOption kOfArea[] = {HideForDrillDown,     NewPageBefore,       NewPageAfter,
                                     ResetPageNumberAfter, PrintAtBottomOfPage, AreaValue};
// Five and six make the eleven attributes. SplitInto relies on each being in exactly one list: an
// option in neither would stay set in both halves.
static_assert(std::size(kOfSection) + std::size(kOfArea) == std::size(kAttributes));

}  // namespace sectionTable
}  // namespace

template <>
const FormatTable<RDSectionOptionsInstance>& formatTable() {
  return sectionTable::kTable;
}

// For an area, the four flags computed here start switched on just where Applies refuses the
// option: a report header area has newPageBefore set, and NewPageBefore does not apply to it. A
// section starts with keepTogether alone.
RDSectionOptionsInstance::RDSectionOptionsInstance(AreaKind kind, bool header, bool isSection)
    : kind(kind),
      header(header),
      isSection(isSection),
      newPageBefore(!isSection && header && kind == AreaKind::Report),
      newPageAfter(!isSection && !header && (kind == AreaKind::Page || kind == AreaKind::Report)),
      keepTogether(isSection || kind == AreaKind::Page),
      printAtBottomOfPage(!isSection && !header && kind == AreaKind::Page) {}

bool RDSectionOptionsInstance::Applies(SectionOption option) const {
  // A section in a report header or footer is not a reportArea, so the new page options do apply
  // to it.
  const bool page = kind == AreaKind::Page, reportArea = kind == AreaKind::Report && !isSection;
  switch (option) {
    case SectionOption::Suppress:
    case SectionOption::ResetPageNumberAfter: return true;
    case SectionOption::HideForDrillDown: return !page && !isSection;
    case SectionOption::NewPageBefore: return !page && !(reportArea && header);
    case SectionOption::NewPageAfter: return !page && !(reportArea && !header);
    case SectionOption::KeepTogether:
    case SectionOption::PrintAtBottomOfPage: return !page;
    case SectionOption::AreaValue: return !isSection;
    case SectionOption::ReserveMinimumPageFooter: return page && !header && !isSection;
    case SectionOption::SuppressIfBlank:
    case SectionOption::UnderlaySection:
    case SectionOption::BackColor:
    case SectionOption::FreeFormPlacement: break;
  }
  // Reached by the options that only a section can have.
  return isSection;
}

RDSectionOptions::RDSectionOptions(const RDSectionOptions& other) : RDFormat() {
  Assign(other);
  // Assign has just brought the value over, so it can be dropped only afterwards.
  if (values()->areaValue) edit().areaValue = 0;
}

// A report that is loaded places its objects freely: their guidelines are dissolved at the end of loading.
void RDSectionOptions::Assign(const RDSectionOptions& other) {
  RDFormat::operator=(other);
  if (!values()->freeFormPlacement) edit().freeFormPlacement = true;
}

void RDSectionOptions::CopyOption(SectionOption option, const RDSectionOptions& from) {
  using namespace sectionTable;
  // Options from 11 on have no formula, so copying the plain member is enough.
  if (size_t(option) >= std::size(kAttributes)) {
    const auto member = kWithoutFormula[size_t(option) - std::size(kAttributes)];
    edit().*member = (*from).*member;
    return;
  }
  const Attribute<V>& row = kAttributes[size_t(option)];
  AttributeValue value = row.get(*from);
  row.set(edit(), std::move(value));
  CopyFormula(option, from);
}

// Copies from freshly made options, whose flags are off, whose colour is kNoColour and which have
// no formula.
void RDSectionOptions::ClearOption(SectionOption option) {
  RDSectionOptions off;
  off.edit().freeFormPlacement = false;  // the only option that new ones have on
  CopyOption(option, off);
}

void RDSectionOptions::MoveBreakOptionsFrom(RDSectionOptions& other) {
  for (SectionOption option : {SectionOption::NewPageAfter, SectionOption::ResetPageNumberAfter}) {
    // Overwrites this section's own setting even where the other's is off. The copy must come
    // before the clearing, or the setting would be lost.
    CopyOption(option, other);
    other.ClearOption(option);
  }
}

RDCombinedSectionOptions::RDCombinedSectionOptions(const RDSectionOptions& area,
                                                   const RDSectionOptions& section) {
  // The copy constructor would set the area value to 0; Assign keeps it for SplitInto to hand
  // back.
  Assign(area);
  for (SectionOption option : sectionTable::kOfSection) CopyOption(option, section);
  // Assign has switched this on regardless of the area, so the section's own value is put in last.
  CopyOption(SectionOption::FreeFormPlacement, section);
}

// Both halves first receive everything, then each loses the options that belong to the other.
// Clearing has to follow Assign, which would bring them back.
void RDCombinedSectionOptions::SplitInto(RDSectionOptions& area, RDSectionOptions& section) const {
  area.Assign(*this);
  area.edit().isSection = false;
  for (SectionOption option : sectionTable::kOfSection) area.ClearOption(option);
  section.Assign(*this);
  // The combined values carry the area's flag, so the section's must be set anew.
  section.edit().isSection = true;
  for (SectionOption option : sectionTable::kOfArea) section.ClearOption(option);
}

// Asks on behalf of both bands. In a report header NewPageBefore is refused although the section
// alone would allow it, while SuppressIfBlank is granted through the section.
bool RDCombinedSectionOptions::Applies(SectionOption option) const {
  const RDSectionOptionsInstance area(values()->kind, values()->header, false),
      section(area.kind, area.header, true);
  // New pages are the area's. Where it allows none, its section could have one, but not the two as one.
  return area.Applies(option) || (section.Applies(option) && option != SectionOption::NewPageBefore &&
                                  option != SectionOption::NewPageAfter);
}

}  // namespace vr
