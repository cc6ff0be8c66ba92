// Sections that come, go and hide.
#include "designer/host/bands/area_design.h"
#include "designer/host/bands/section_design.h"
#include "report/bands/areas.h"
#include "report/bands/placed_objects.h"
#include "report/commands/sections/merge_sections.h"
#include "report/commands/sections/section_order.h"
#include "report/commands/sections/section_visibility.h"
#include "report/definition/report_definition.h"
#include "report/objects/subreport_object.h"
#include "text_ids.h"

namespace vr {

// The name by which the main report knows the section.
std::string SectionDesign::getFullName() const {
  const RDReportDocument& main = document()->GetMainReport();
  if (document() == &main) return object().GetName();
  RDSubreportObject* const shown = FindSubreportObjectForDocument(*main.GetReportDefinition(), *document());
  return shown ? shown->GetName() + '_' + object().GetName() : object().GetName();
}

Status SectionDesign::insertSectionBelow(Ready) {
  const RDArea& area = *object().GetArea();
  return submit<InsertSectionCommand>(area, area.IndexOfSection(&object()) + 1);
}

Status SectionDesign::mergeSectionBelow(Ready) {
  return submit<MergeSectionsCommand>(
      object(), SectionMerging{.arrange = !object().GetSectionOptions()->freeFormPlacement});
}

// An area keeps its last section, into which new totals and headings go.
Status SectionDesign::deleteSection(Ready) {
  if (object().GetArea()->GetSections().GetSize() == 1) return QMSetError(error::invalidSection);
  return submit<DeleteSectionCommand>(object());
}

Status SectionDesign::showHideSection(Ready) {
  return submit<ShowHideSectionCommand>(object());
}

// Areas that cannot be drilled into stay as they are.
Status AreaDesign::showHideArea(Ready) {
  const RDSectionOptions& options = object().GetOptions();
  if (!options.Applies(SectionOption::HideForDrillDown)) return {};
  return submit<AreaCommand>(options->hideForDrillDown ? textId::showSections : textId::hideSections,
                             object());
}

}  // namespace vr
