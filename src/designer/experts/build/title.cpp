// The step that puts the report's title above a chart or a grid with which the report begins.
#include <algorithm>

#include "charts/data/analysis_object.h"
#include "designer/experts/build/build_steps.h"
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/commands/formats/insert_field.h"
#include "report/commands/sections/section_order.h"
#include "report/definition/format_styles.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/special_fields.h"

namespace vr {
namespace {

bool isTitleOrDate(const RDReportObject& object) {
  const auto* field = dynamic_cast<const RDSpecialVarFieldDefinition*>(object.GetFieldDefinition());
  return field && (field->GetSpecialType() == vrSVTReportTitle || field->GetSpecialType() == vrSVTPrintDate);
}

// Whether a chart, a cross-tab or a cube's grid comes before the page's header.
bool beginsWithDrawing(const ExpertBuild& build) {
  const ReportExpertInfo& settings = build.settings;
  if (build.IsFor({ExpertKind::CrossTab}) && !settings.crossTabInLastGroup) return true;
  if (build.IsFor({ExpertKind::Olap}) && settings.groups.IsEmpty()) return true;
  return settings.chart.IsWanted() && settings.chart.choice.place == 0 && !settings.chart.choice.inFooter;
}

// The same of the report as the expert was entered on it.
bool beganWithDrawing(const ExpertBuild& build) {
  const ExpertReportSnapshot& before = *build.settings.snapshot;
  std::vector<const RDReportObject*> drawings(before.olapGridObjects.begin(), before.olapGridObjects.end());
  drawings.push_back(before.crossTabObject);
  drawings.push_back(build.settings.chart.chartObject);
  const RDArea& header = build.report.GetReportAreaPair()->GetHeaderArea();
  return std::ranges::any_of(
      drawings, [&](auto* object) { return object && object->GetSection()->GetArea() == &header; });
}

// What stood below them moves up.
ErrorCode removeTitleAndDate(RDReportDefinition& report, RDSection& section) {
  std::vector<RDReportObject*> removed;
  int32_t top = section.GetHeight();
  for (auto& object : section.GetObjects())
    if (isTitleOrDate(*object))
      removed.push_back(object.get());
    else if (!object->IsDrawingObject())
      top = std::min(top, object->GetPosition().y);
  if (removed.empty()) return 0;
  for (RDReportObject* object : removed)
    if (auto e = RemoveObject(report, *object)) return e;
  section.RemoveUnusedGuidelines(/*all=*/true);
  section.MoveObjectsBelow(-1, -top, /*byBaseline=*/false, /*connectedOnly=*/false);
  section.MoveGuidelinesBelow(-1, -top);
  SetSectionHeight(report, section, section.GetHeight() - top);
  return 0;
}

}  // namespace

ErrorCode PlaceTitle(ExpertBuild& build) {
  RDReportDefinition& report = build.report;
  const RDAreaPair* page = report.GetPageAreaPair();
  RDSection* first = report.GetReportAreaPair()->GetHeaderArea().GetFirstSection();
  const bool begins = beginsWithDrawing(build);
  if (build.settings.snapshot && !build.settings.title && begins == beganWithDrawing(build))
    return 0;  // It stays where the user has it, or has none.
  const bool isWanted = begins && !build.document.GetSummaryTitle().empty();
  if (!page || !first || isWanted == bool(FindTitleInReportHeader(report))) return 0;
  if (!isWanted) return removeTitleAndDate(report, *first);  // The style puts them into the page's header.

  if (RDSection* header = page->GetHeaderArea().GetLastSection())
    if (auto e = removeTitleAndDate(report, *header)) return e;
  const RDArea& area = *first->GetArea();
  if (build.IsFor({ExpertKind::Olap}) && build.settings.chart.IsWanted() &&
      area.GetSections().GetSize() == 1) {
    // The grid's chart stands there too, and the grid below in a section of its own.
    if (auto e =
            ReportExpertInfo::RunCommand(std::make_unique<InsertSectionCommand>(build.document, area, 0)))
      return e;
    first = area.GetFirstSection();
  }
  RDSpecialVarFieldDefinition* title = nullptr;
  const LogicalFont* font = GetNewObjectFont(*report.GetFontManager(), NewObjectFontSlot::Field);
  if (!font) return QMSetError(error::memoryFull);
  if (auto e = report.GetFieldManager().GetSpecialVarField(vrSVTReportTitle, title)) return e;
  if (auto e = ShowSection(build, *first)) return e;
  return ReportExpertInfo::RunCommand(std::make_unique<InsertFieldCommand>(
      build.document, *title, FieldInsertion{.section = *first, .rect = {}, .font = font->GetKey()}));
}

int32_t BelowTitle(const RDSection& section) {
  int32_t lowest = 0;
  for (auto& object : section.GetObjects())
    if (isTitleOrDate(*object)) lowest = std::max(lowest, object->GetContentRect().bottom);
  return lowest ? lowest + ExpertBuild::kGap : 0;
}

}  // namespace vr
