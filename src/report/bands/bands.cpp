/*
 * Looks up what is fixed for a band, puts the sections of a report in print order, and ties the
 * class names in archives to the classes that read them. Storing and reading use bandRow both for
 * the tags of a section and to learn whether an area may hold sections at all, which a null answer
 * denies. The print order is built anew from the pairs at each call, and the areas go on owning
 * the sections in it.
 */
#include "report/bands/bands.h"

#include "report/bands/areas.h"
#include "report/bands/rulers.h"
#include "text_ids.h"

namespace vr {
namespace {

// The names follow each other in the order in which the sections print. Number 5 is another text.
constexpr uint32_t kName = textId::sectionNames, kShort = textId::sectionShortNames;

// These strings have to match the names in stored archives, so they must stay even if a class is
// renamed.
constexpr ArchivedClass kArchivedClasses[] = {
    archived<RDPageAreaPair>("RDPageAreaPair"),
    archived<RDReportAreaPair>("RDReportAreaPair"),
    archived<RDGroupAreaPair>("RDGroupAreaPair"),
    archived<RDDetailArea>("RDDetailArea"),
    archived<RDArea>("RDArea"),
    // The area that holds a section tells its kind.
    archived<RDSection>("RDReportHeaderSection"),
    archived<RDSection>("RDReportFooterSection"),
    archived<RDSection>("RDPageHeaderSection"),
    archived<RDSection>("RDPageFooterSection"),
    archived<RDSection>("RDDetailSection"),
    archived<RDSection>("RDGroupHeaderSection"),
    archived<RDSection>("RDGroupFooterSection"),
    archived<RDHorizontalRulerDefinition>("RDHorizontalRulerDefinition"),
    archived<RDVerticalRulerDefinition>("RDVerticalRulerDefinition"),
};

}  // namespace

// clang-format off
const std::array<BandRow, 7> kBands = {{
    // kind            header records   name       abbreviation  name of the area             height
    {AreaKind::Report, true,  141, 142, kName,     kShort,       textId::reportHeadElement,   600},
    {AreaKind::Report, false, 143, 144, kName + 7, kShort + 7,   textId::reportFooterElement, 600},
    {AreaKind::Page,   true,  145, 146, kName + 1, kShort + 1,   textId::pageHeadElement,     600},
    {AreaKind::Page,   false, 147, 148, kName + 6, kShort + 6,   textId::pageFooterElement,   600},
    {AreaKind::Detail, true,  149, 150, kName + 3, kShort + 3,   textId::detailsElement,      220},
    {AreaKind::Group,  true,  151, 152, kName + 2, kShort + 2,   kName + 2,                   220},
    {AreaKind::Group,  false, 153, 154, kName + 4, kShort + 4,   kName + 4,                   220},
}};
// clang-format on

const BandRow* bandRow(AreaKind kind, bool header) {
  for (const BandRow& row : kBands)
    if (row.kind == kind && row.header == header) return &row;
  // Reached for the footer of the details and for None.
  return nullptr;
}

std::vector<RDSection*> SectionsInPrintOrder(std::span<RDAreaPair* const> pairs) {
  std::vector<RDSection*> sections;
  auto append = [&](auto&& ordered, AreaKind kind, bool header) {
    for (const RDAreaPair* pair : ordered)
      if (pair->GetKind() == kind)
        for (auto& section : pair->GetArea(header).GetSections()) sections.push_back(section.get());
  };
  using enum AreaKind;
  // Pairs of report, page, group 0, group 1 and details give their headers in just this order,
  // wherever the report and page pairs stand in the list.
  for (AreaKind kind : {Report, Page, Group, Detail}) append(pairs, kind, true);
  const std::vector<RDAreaPair*> outwards(pairs.rbegin(), pairs.rend());
  // Going backwards puts the footer of group 1 before that of group 0. Detail is left out, as its
  // footer is no band.
  for (AreaKind kind : {Group, Report, Page}) append(outwards, kind, false);
  return sections;
}

void registerBandClasses() {
  registerArchivedClasses(kArchivedClasses);
}

}  // namespace vr
