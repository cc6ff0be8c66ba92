/*
 * Builds a cross-tab from a description that names its fields, and puts it into a section. Names
 * are looked up in the report that owns the section. Groups and summaries are added while the
 * cross-tab still stands outside the report; then the section is made tall enough and takes it
 * over.
 */
#include "support/cross_tab.h"

#include "engine/grids/cross_tab_description.h"
#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "support/orders_report.h"

namespace vr {
namespace {

RDFieldDefinition& fieldNamed(RDReportDefinition& report, std::string_view name) {
  RDFieldDefinition* found = nullptr;
  checkOrders(report.GetFieldManager().FindFieldByName(name, found));
  // A lookup can succeed and still find nothing, so the pointer is checked as well as the status.
  if (!found) throw std::out_of_range(std::string(name));
  return *found;
}

}  // namespace

RDCrossTabObject& addCrossTab(RDSection& section, const CrossTabShape& shape, Point at) {
  RDReportDefinition& report = *section.GetReportDefinition();
  std::unique_ptr<RDCrossTabObject> made = RDCrossTabObject::CreateDefault(section);
  if (!made) throw std::runtime_error("no cross-tab");
  RDCrossTabDefinition& definition = made->GetDefinition();
  for (Axis axis : kAxes)
    for (const CrossTabGroup& group : axis == Axis::Rows ? shape.rows : shape.columns) {
      const RDGroupOptions options(&fieldNamed(report, group.field), group.condition, group.order);
      // Inserting at the current count appends, which keeps the order of the shape: outermost
      // first.
      checkOrders(definition.InsertGroup(axis, definition.GetCount(axis), options, {}));
    }
  for (const CrossTabSummary& summary : shape.summaries) {
    RDFieldDefinition* second = summary.second.empty() ? nullptr : &fieldNamed(report, summary.second);
    checkOrders(definition.InsertSummarizedField(
        definition.GetSummaryCount(),
        {&fieldNamed(report, summary.field), summary.operation, summary.parameter, second}));
  }
  const Rect rect = Rect{0, 0, made->GetWidth(), made->GetHeight()}.moved(at);
  // The section grows if it must and never shrinks: a bottom of 800 raises a height of 600 to 800
  // but leaves 1000 as it is.
  SetSectionHeight(report, section, std::max(section.GetHeight(), rect.bottom), false);
  return static_cast<RDCrossTabObject&>(InsertObject(report, std::move(made), section, rect, -1));
}

}  // namespace vr
