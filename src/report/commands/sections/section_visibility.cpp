#include "report/commands/sections/section_visibility.h"

#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/definition/report_definition.h"
#include "text_ids.h"

namespace vr {

ErrorCode AreaCommand::Do() {
  RDArea* area = area_.find(GetReportDefinition());
  if (!area) return QMSetError(error::notSupported);
  ToggleAreaHideForDrillDown(GetReportDefinition(), *area);
  return 0;
}

ShowHideSectionCommand::ShowHideSectionCommand(RDReportDocument& report, const RDSection& section)
    : SectionCommand(report, textId::showHideSection, section) {}

ErrorCode ShowHideSectionCommand::Do() {
  RDSection* section = nullptr;
  if (auto e = findSection(section)) return e;
  // The next call replaces the section's options as a whole. After that they say that objects are placed
  // freely.
  const bool placesFreely = section->GetDesignOptions()->freeFormPlacement;
  ToggleSectionSuppress(GetReportDefinition(), *section);
  section->GetDesignOptions().edit().freeFormPlacement = placesFreely;
  return 0;
}

}  // namespace vr
