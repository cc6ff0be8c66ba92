/*
 * Draws the preview of a style by making a real cross-tab in a temporary report. Formula fields
 * stand in for a database: they become the groups and the summary of a grid description, which
 * gets the style and is inserted by a command. The resulting object is touched up, scaled to the
 * room and drawn on a bitmap.
 */
#include "designer/grids/grid_style_sample.h"

#include "designer/grids/grid_styles.h"
#include "engine/grids/commands/insert_cross_tab.h"
#include "engine/grids/object/cross_tab_object.h"
#include "framework/draw/draw_context.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/document/report_template.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

// Two groups on each axis suffice to show the three classes that a style tells apart: the grand
// total, the outermost group and the others.
constexpr PerAxis<std::array<const char*, 2>> kGroups{{"Country", "City"}, {"Year", "Day"}};
constexpr char kSummary[] = "Sales";
constexpr int32_t kMargin = 8;  // pixels

// Adds a formula field. Its text, `value`, makes it a field of texts or of numbers.
ErrorCode addField(RDReportDefinition& report, const char* name, const char* value,
                   RDFieldDefinition*& added) {
  // `added` is set on success alone; on an error it keeps the field of the call before.
  RDFormulaFieldDefinition* formula = nullptr;
  if (auto e = report.GetFieldManager().AddFormulaField(name, {}, formula)) return e;
  formula->SetFormulaText(value);
  added = formula;
  return 0;
}

// Shows the formula field itself: its name ("City") tells more than that of a group or a sum.
void showField(RDFieldObject* object, RDFieldDefinition* field) {
  if (object) static_cast<void>(object->SetFieldDefinition(field));
}

// The design view marks the corners of objects, but not where a side is open.
void hideCorners(RDReportObject* object) {
  if (!object) return;
  BorderValues border = **object->GetAdornment();
  for (VRLineStyle* side : {&border.leftLineStyle, &border.rightLineStyle})
    if (*side == vrLSNoLine) *side = kOpenSide;
  static_cast<void>(object->SetAdornment(RDAdornmentType(border)));
}

void polish(const RDCrossTabDefinition& grid, RDFieldDefinition* summarised) {
  // The loops end at the first null. Place 0 is the grand total, so place i belongs to the group
  // options i - 1: on the rows, place 1 is "Country" and place 2 "City".
  for (Axis axis : kAxes)
    for (size_t i = 0; const RDGridGroup* group = grid.GetAt(axis, i); ++i) {
      // The grand total, at place 0, has no field.
      if (i) showField(group->GetLabel(), grid.GetGroupOptions(axis, i - 1)->GetConditionField());
      hideCorners(group->GetLabel());
      hideCorners(group->GetTotal());
      // The cells are reached through the groups of rows, so the pass over the columns stops at
      // their labels and totals.
      if (axis == Axis::Columns) continue;
      for (size_t k = 0; const RDGridCell* cell = group->GetCellAt(k); ++k) {
        showField(cell->GetObjectAt(0), summarised);
        hideCorners(cell->GetObjectAt(0));
      }
    }
}

// Makes a sample of a style in a report of its own.
ErrorCode insertSample(RDReportDocument& document, int style, RDCrossTabObject*& sample) {
  RDReportDefinition& report = *document.GetReportDefinition();
  VCrossTabDescription grid;
  RDFieldDefinition* field = nullptr;
  for (Axis axis : kAxes)
    for (const char* name : kGroups[axis]) {
      if (auto e = addField(report, name, "\"\"", field)) return e;
      grid.groups[axis].push_back({.options = RDGroupOptions(field)});
    }
  // From here on `field` is the summarised one, which polish needs at the end.
  if (auto e = addField(report, kSummary, "0", field)) return e;
  grid.summaries.emplace_back(field, vrSTSum);
  // Comes after the groups have been added, because a style colours the groups that it finds in
  // the description.
  applyGridStyle(style, report.GetFontManager(), grid);

  RDSection& section = *report.GetSection(AreaKind::Detail);
  if (auto e =
          document.SubmitCommand(std::make_unique<InsertCrossTabCommand>(document, grid, section, Rect{})))
    return e;
  // The report is new, so the cross-tab is the first object of its detail section.
  sample = dynamic_cast<RDCrossTabObject*>(section.GetObjects()[0]);
  polish(sample->GetDefinition(), field);
  return 0;
}

}  // namespace

std::shared_ptr<Bitmap> pictureOfGridStyle(int style, Size room, int dotsPerInch) {
  const Size inside{room.cx - 2 * kMargin, room.cy - 2 * kMargin};
  if (inside.cx <= 0 || inside.cy <= 0) return nullptr;
  // The sample belongs to this document, which therefore has to stay until the drawing is done.
  const Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  RDCrossTabObject* sample = nullptr;
  if (!document->OnNewDocument() || insertSample(*document, style, sample)) return nullptr;

  auto picture = std::make_shared<Bitmap>(room.cx, room.cy);
  picture->dpiX = picture->dpiY = dotsPerInch;
  CDC dc = CDC::onBitmap(picture);
  QMDrawContext context(dc);
  const Size whole = sample->GetFullRect().size(), needed = context.TwipsSizeToDevice(whole);
  // Shrinks by the tighter side and never enlarges. If 400 by 200 pixels are needed and 300 by 180
  // are there, the sides allow 75 and 90 per cent, and 75 is taken. The division rounds down,
  // possibly to 0, so the zoom below is kept at 1 or more.
  const int64_t percent = std::min<int64_t>({100, 100 * inside.cx / needed.cx, 100 * inside.cy / needed.cy});
  context.AttachDCZoom(dc, uint16_t(std::max<int64_t>(percent, 1)), 100);
  // Measured after the zoom is attached: at 50 per cent the same room holds twice as many twips,
  // and the centring below counts in those.
  const Size paper = context.DeviceSizeToTwips(room);
  sample->DrawContent(context, {(paper.cx - whole.cx) / 2, (paper.cy - whole.cy) / 2}, {});
  return picture;
}

}  // namespace vr
