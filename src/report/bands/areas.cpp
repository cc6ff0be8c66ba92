// One area. Pairs lie in area_pairs.cpp, the stored forms of both in band_records.cpp.
#include "report/bands/areas.h"

#include "framework/app/message.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/needs/automation.h"
#include "text_ids.h"

namespace vr {
namespace {

// What can be said of a flag before any record is read.
enum class Flag { Off, On, ByFormula };

// A formula outweighs the stored value: with `suppress` set and a formula present the answer is
// ByFormula, not On. A test for On or for Off therefore fails for whatever a formula decides.
Flag flag(const RDSectionOptions& options, SectionOption option, bool value) {
  return options.HasFormula(option) ? Flag::ByFormula : value ? Flag::On : Flag::Off;
}
Flag suppression(const RDSectionOptions& options) {
  return flag(options, SectionOption::Suppress, options->suppress);
}
Flag hiding(const RDSectionOptions& options) {
  return flag(options, SectionOption::HideForDrillDown, options->hideForDrillDown);
}
Flag underlay(const RDSectionOptions& options) {
  return flag(options, SectionOption::UnderlaySection, options->underlaySection);
}

// Each option is paired with the member that holds its plain value, since takePageBreaks needs the
// one to find and copy a formula and the other to see whether the flag is set.
constexpr std::pair<SectionOption, bool RDSectionOptionsInstance::*> kPageBreaks[] = {
    {SectionOption::NewPageBefore, &RDSectionOptionsInstance::newPageBefore},
    {SectionOption::NewPageAfter, &RDSectionOptionsInstance::newPageAfter},
    {SectionOption::ResetPageNumberAfter, &RDSectionOptionsInstance::resetPageNumberAfter},
    {SectionOption::PrintAtBottomOfPage, &RDSectionOptionsInstance::printAtBottomOfPage},
};

}  // namespace

RDArea::RDArea() = default;

RDArea::RDArea(RDAreaPair& pair, bool header) : options_(pair.GetKind(), header, false) {
  placeIn(pair, header);
  GetName();  // gives it one
}

RDArea::~RDArea() {
  // The sections go before the dependents are told, unlike in ~RDAreaPair, which tells them first.
  sections_.DeleteAll();
  NotifyDependents(HintDeleted);
}

RDReportDefinition* RDArea::GetReportDefinition() const {
  return pair_ ? pair_->GetReportDefinition() : nullptr;
}

QMDocBase* RDArea::GetDocument() const {
  RDReportDefinition* report = GetReportDefinition();
  return report ? report->GetDocument() : nullptr;
}

std::string RDArea::GetDefaultNamePrefix() const {
  return resourceText(textId::areaKind);
}

Kept<QMProxy> RDArea::CreateProxy() {
  return createAutomationProxy(*this);
}

void RDArea::placeIn(RDAreaPair& pair, bool header) {
  pair_ = &pair;
  // A copy of the pair's identifier, not a link to it: when the pair's number changes, it has to
  // be passed down again through SetGroupNumber.
  identifier_ = {pair.GetIdentifier(), header};
  placeSections();
}

void RDArea::placeSections(int32_t from) {
  // Each section's index must equal its place in the array. Whoever changes the array calls this
  // from the first place that moved.
  for (int32_t i = from; i < sections_.GetSize(); ++i) sections_[i]->placeIn(*this, uint16_t(i));
}

void RDArea::SetGroupNumber(uint16_t number) {
  identifier_.groupNumber = number;
  // The sections hold copies of the number too, and take the new one from this area.
  placeSections();
}

// ---- Sections

RDSection& RDArea::AddSection(std::unique_ptr<RDSection> section) {
  // The largest index is beyond any place in use, so InsertSection cuts it down to the end.
  return InsertSection(std::move(section), UINT16_MAX);
}

RDSection& RDArea::InsertSection(std::unique_ptr<RDSection> section, uint16_t index) {
  // An index past the end appends: 5 in an area of 3 sections becomes 3.
  const int32_t place = std::min<int32_t>(index, sections_.GetSize());
  sections_.InsertAt(At{place}, std::move(section));
  // The new section is placed as well, whatever area and index it was made for.
  placeSections(place);
  return *sections_[place];
}

std::unique_ptr<RDSection> RDArea::RemoveSection(RDSection& section) {
  std::unique_ptr<RDSection> removed = sections_.Remove(&section);
  if (!removed) return nullptr;
  // The section is still alive, held by `removed`, and still knows its old index. With index 1
  // taken out of four, the former 2 and 3 become 1 and 2.
  placeSections(section.GetIdentifier().index);
  if (sections_.GetSize() == 1) takePageBreaks(*sections_[0]);
  return removed;
}

// An area and its only section are edited as one, and then these options are the area's.
void RDArea::takePageBreaks(RDSection& section) {
  RDSectionOptions& rest = section.GetDesignOptions();
  for (auto [option, value] : kPageBreaks) {
    // What the section leaves off does not touch the area's own setting, while a set flag or a
    // formula replaces it. The section's option is cleared in both cases, so that the area alone
    // decides from then on.
    if (flag(rest, option, (*rest).*value) != Flag::Off) options_.CopyOption(option, rest);
    rest.ClearOption(option);
  }
}

RDSection* RDArea::GetFirstSection() const {
  return sections_.IsEmpty() ? nullptr : sections_[0];
}
RDSection* RDArea::GetLastSection() const {
  return sections_.IsEmpty() ? nullptr : sections_[sections_.GetSize() - 1];
}

int32_t RDArea::IndexOfSection(const RDSection* section) const {
  return sections_.Find(section);
}

RDSection* RDArea::GetSection(int32_t n) const {
  // `n` goes down only at sections that are no underlay: with an underlay followed by A and B, 1
  // gives B. An underlay that only a formula decides is counted like any other section by its
  // stored value. A negative or too large `n` gives null.
  for (auto& section : sections_)
    if (!section->GetSectionOptions()->underlaySection && n-- == 0) return section.get();
  return nullptr;
}

void RDArea::EnterFormatting() {
  for (auto& section : sections_) section->EnterFormatting();
}

void RDArea::LeaveFormatting() {
  for (auto& section : sections_) section->LeaveFormatting();
}

// ---- Whether it shows, and how tall

bool RDArea::IsHidden() const {
  // An area without sections is hidden, for all_of is true of nothing. A suppression by formula is
  // not On, so it never hides the area here.
  return hiding(options_) == Flag::On || suppression(options_) == Flag::On ||
         std::ranges::all_of(sections_,
                             [](auto& s) { return suppression(s->GetSectionOptions()) == Flag::On; });
}

bool RDArea::IsDrillDownVisible() const {
  return hiding(options_) == Flag::Off;
}

bool RDArea::IsHiddenForDrillDownOnly() const {
  // Both tests for Off rule out formulas as well: if one may suppress the area, or each of its
  // sections, a drill-down is not sure to show anything. An area without sections answers false.
  return hiding(options_) == Flag::On && suppression(options_) == Flag::Off &&
         std::ranges::any_of(sections_,
                             [](auto& s) { return suppression(s->GetSectionOptions()) == Flag::Off; });
}

bool RDArea::IsMultiColumn() const {
  return pair_ && pair_->IsMultiColumn();
}

int32_t RDArea::GetFixedHeight() const {
  return suppression(options_) == Flag::Off ? heightOfSections(true) : 0;
}

int32_t RDArea::GetFullHeight() const {
  return suppression(options_) != Flag::On ? heightOfSections(false) : 0;
}

// An underlay lies beneath the sections that follow it, up to the next underlay. A page footer that reserves
// the minimum is as high as its highest section: there each section counts as an underlay.
int32_t RDArea::heightOfSections(bool formulasMayUnderlay) const {
  const bool onlyTallest =
      identifier_.kind == AreaKind::Page && !identifier_.header && options_->reserveMinimumPageFooter;
  // `beneath` is the highest underlay of the current run and `above` the sum of the sections upon
  // it. Underlay 500, sections 200 and 400, underlay 300, section 100: the first run gives 600,
  // the second 300, together 900.
  int64_t total = 0, beneath = 0, above = 0;
  for (auto& section : sections_) {
    const RDSectionOptions& options = section->GetSectionOptions();
    // Only a certain suppression leaves a section out; one that a formula may suppress counts in
    // both heights.
    if (suppression(options) == Flag::On) continue;
    const Flag underlays = underlay(options);
    if (onlyTallest || underlays == Flag::On || (underlays == Flag::ByFormula && formulasMayUnderlay)) {
      // An underlay that follows ordinary sections closes their run. Underlays in direct
      // succession share one run, of which the highest counts. With `onlyTallest` nothing is ever
      // above, so heights of 200, 500 and 300 give 500.
      if (above) total += std::max(std::exchange(beneath, 0), std::exchange(above, 0));
      beneath = std::max<int64_t>(beneath, section->GetHeight());
    } else {
      above += section->GetHeight();
    }
  }
  // The last run is still open and is added here. The sum is kept in 64 bits and cut off at the
  // largest 32-bit value, so that very tall areas do not turn negative.
  return int32_t(std::min<int64_t>(total + std::max(beneath, above), INT32_MAX));
}

// ---- Names

std::string RDArea::GetDescription() const {
  // An area with a single section goes by that section's description; only with none or several
  // does it take its own name from the table.
  if (sections_.GetSize() == 1) return sections_[0]->GetDescription();
  const BandRow* band = bandRow(identifier_.kind, identifier_.header);
  if (!band) return {};
  if (band->kind != AreaKind::Group) return resourceText(band->areaName);
  return QMFormatMessage(band->areaName, identifier_.groupNumber + 1, "").value_or("");
}

const std::string& RDArea::GetXmlTagName() {
  return nameXmlTag(xmlTag_, GetReportDefinition(), GetDescription(), "FormattedArea",
                    identifier_.kind == AreaKind::Page);
}

}  // namespace vr
