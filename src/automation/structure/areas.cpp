/*
 * Serves the areas of a report to automation clients: listing them, finding one by position or
 * short name, and reading or changing an area's properties. The list is built anew from the
 * definition for each count or lookup by position. Changes go to the engine object first and are
 * then recorded and announced through the report.
 */
#include "automation/structure/areas.h"

#include "automation/served/rename.h"
#include "automation/structure/section_names.h"
#include "automation/structure/sections.h"
#include "platform/base/enum_size.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"

namespace vr {
namespace {

struct AreaPlace {
  AreaKind kind;
  VRAreaKind header, footer;
};
constexpr AreaPlace kAreaPlaces[] = {
    {AreaKind::Report, vrReportHeader, vrReportFooter},
    {AreaKind::Page, vrPageHeader, vrPageFooter},
    {AreaKind::Group, vrGroupHeader, vrGroupFooter},
    {AreaKind::Detail, vrDetail, vrDetail},
};
// The added 1 stands for the one AreaKind value without a row; Kind() relies on finding a row for
// its area.
static_assert(1 + std::size(kAreaPlaces) == enumSize<AreaKind>());

std::vector<RDArea*> areasOf(const RDReportDefinition& report) {
  std::vector<RDAreaPair*> pairs{report.GetReportAreaPair()};
  if (!report.GetParentDefinition()) pairs.push_back(report.GetPageAreaPair());
  for (uint16_t n = 0; RDGroupAreaPair* group = report.GetGroupAreaPair(n); ++n) pairs.push_back(group);
  // A pair the report lacks comes back null and must go before the loops below dereference the
  // pairs.
  std::erase(pairs, nullptr);

  std::vector<RDArea*> areas;
  for (const RDAreaPair* pair : pairs) areas.push_back(&pair->GetHeaderArea());
  if (const RDAreaPair* details = report.GetDetailArea()) areas.push_back(&details->GetHeaderArea());
  // The footers: those of the groups from the innermost, then the report's, and the page's last.
  std::ranges::stable_sort(pairs, {}, [](const RDAreaPair* pair) {
    // With two groups the keys are -2, -1, 0 for the report and 1 for the page, which gives the
    // footers of group 2, group 1, report and page.
    return pair->IsGroupPair() ? -pair->GetGroupNumber() : int32_t(pair->GetKind() == AreaKind::Page);
  });
  for (const RDAreaPair* pair : pairs) areas.push_back(&pair->GetFooterArea());
  return areas;
}

}  // namespace

Status RDAreaProxy::SetName(Ready, const std::string& name) {
  return renameObject(*this, object(), name);
}

VRAreaKind RDAreaProxy::Kind() const {
  const RDAreaIdentifier& place = object().GetIdentifier();
  const auto row = std::ranges::find(kAreaPlaces, place.kind, &AreaPlace::kind);
  return place.header ? row->header : row->footer;
}

Kept<CCmdTarget> RDAreaProxy::Sections() const {
  return makeKept<CMSections>(object());
}

void RDAreaProxy::changed(ChangeCode code, QMChangeData* notice) const {
  RecordChange();
  report().Changed(code, notice);
}

// The options are stored before anyone is notified, so listeners read the new values. Suppress
// alone is announced section by section, and the report is marked modified after those notices.
Status RDAreaProxy::ApplyOptions(const RDSectionOptions& options, SectionOption which) {
  object().GetOptions().Assign(options);
  if (which == SectionOption::HideForDrillDown) {
    AreaChangeNotice notice(object());
    changed(ChangeAreaOptions, &notice);
  } else if (which != SectionOption::Suppress) {
    changed(ChangeSections);
  } else {
    RecordChange();
    // Who hears of it may delete sections, or the area.
    for (int32_t i = 0; i < object().GetSections().GetSize(); ++i) {
      SectionIndexNotice notice(*object().GetSections()[i], 1);  // 1, as with other changes of the visibility
      report().Notify(ChangeSectionVisibility, &notice);
    }
    report().MarkModified();
  }
  return {};
}

// ---- The details

RDDetailArea& RDAreaProxy::details() const {
  auto* details = dynamic_cast<RDDetailArea*>(object().GetAreaPair());
  if (!details) QMThrowError(error::notDetailArea);
  return *details;
}

const SectionLayoutRecord& RDAreaProxy::layout() const {
  static_cast<void>(details());  // fails for other areas
  return report().settings.layout;
}

Status RDAreaProxy::SetCopiesToPrint(Ready, int16_t copies) {
  // Comes before the range check, so another area fails with notDetailArea even for a bad count.
  // The reference lets the exchange below store the count and detect a repeated one, which sends
  // no notice.
  uint16_t& stored = details().copiesToPrint;
  if (copies < 1) return E_INVALIDARG;
  if (std::exchange(stored, uint16_t(copies)) == copies) return {};
  AreaChangeNotice notice(object());
  changed(ChangeAreaOptions, &notice);
  return {};
}

// ---- The list

int32_t CMAreas::Count() const {
  return int32_t(areasOf(*document()->GetReportDefinition()).size());
}

Result<RDArea*> CMAreas::Item(const VARIANT& index) const {
  const RDReportDefinition& report = *document()->GetReportDefinition();
  if (IsVariantInteger(index)) return itemOf(areasOf(report), VariantToLong(index));
  if (!IsVariantString(index)) return DISP_E_TYPEMISMATCH;
  RDArea* area = findAreaByShortName(report, VariantToString(index));
  if (!area) return DISP_E_BADINDEX;
  return area;
}

}  // namespace vr
