/*
 * Places, sizes and fills the objects of a cell. The general cell works out offsets, fonts and new
 * objects through the virtual accessors, while the cross-tab cell leaves its objects to a field
 * grid and keeps its own rectangle in step with it. Whatever adds, removes or resizes an object
 * must end in ComputeSize, which moves only the right and bottom edges. SetPosition does the
 * opposite: it keeps the size and moves the rectangle with its objects.
 */
#include "engine/grids/grid_cell.h"

#include "engine/grids/grid_field_object.h"
#include "engine/grids/object/grid_object.h"
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "report/definition/report_definition.h"

namespace vr {

// The first object stands behind its margins. All objects follow the grid when it moves; the cell's rectangle
// does so only when the grid is laid out.
Point RDGridCell::GetPositionInCell(const RDReportObject& object) const {
  const RDReportObject* first = GetObjectAt(0);
  if (!first) return {};
  const Size spacing = GetObjectSpacing();
  // With margins of 100, no spacing and objects at x = 500 and x = 900, the second one lies at 900
  // - 500 + 100 = 500 in the cell, wherever the grid stands.
  return object.GetPosition() - first->GetPosition() +
         Point{margins.cx + spacing.cx, margins.cy + spacing.cy};
}

RDFieldDefinition* RDGridCell::GetFieldAt(size_t index) const {
  const RDFieldObjectInCrossTab* object = GetObjectAt(index);
  return object ? object->GetFieldDefinition() : nullptr;
}

LogicalFont* RDGridCell::GetDefaultFont() const {
  const RDReportDefinition* report = definition_->GetGridObject().GetReportDefinition();
  FontManager* fonts = report ? report->GetFontManager() : nullptr;
  return fonts ? GetNewObjectFont(*fonts, NewObjectFontSlot::SummaryField) : nullptr;
}

ErrorCode RDGridCell::CreateFieldObject(RDFieldDefinition& field, const ObjectInGridFmtOptions* style,
                                        std::unique_ptr<RDFieldObjectInCrossTab>& object) const {
  const FieldReference untilShown(nullptr, &field, CountedAs::Hold);
  return makeFieldObjectInGrid(definition_->GetGridObject(), field, GetDefaultFont(), style, object);
}

// ---- Cross-tabs

std::optional<size_t> RDCrossTabCell::FindObject(const RDReportObject& object) const {
  for (size_t i = 0; i < GetObjectCount(); ++i)
    if (GetObjectAt(i) == &object) return i;
  return {};
}

ErrorCode RDCrossTabCell::InsertField(size_t index, RDFieldDefinition& field,
                                      const ObjectInGridFmtOptions* style) {
  std::unique_ptr<RDFieldObjectInCrossTab> object;
  if (auto e = CreateFieldObject(field, style, object)) return e;
  // The object is complete by now, so a failure to make it leaves the cell as it was.
  if (auto e = objects_.SetCellByIndex(index, std::move(object))) return e;
  ComputeSize();
  return 0;
}

void RDCrossTabCell::RemoveObjectAt(size_t index) {
  // The result is kept in a local, so it goes away only after the size has been computed.
  const auto removed = objects_.RemoveCellByIndex(index);
  ComputeSize();
}

void RDCrossTabCell::ComputeSize() {
  const Size objects = objects_.GetTotalWidth();
  // The margin counts on both sides: objects 1000 wide with margins of 100 make a cell 1200 wide.
  rect_.right = rect_.left + objects.cx + 2 * margins.cx;
  rect_.bottom = rect_.top + objects.cy + 2 * margins.cy;
}

void RDCrossTabCell::SetPosition(Axis direction, int32_t position) {
  const auto edges = along(direction, rect_);
  // The far edge moves first, because it needs the old near edge. A cell from 300 to 800 that goes
  // to 500 gets 800 + 500 - 300 = 1000 as its end.
  edges.end += position - edges.begin;
  edges.begin = position;
  // The objects take their offset from the grid's corner.
  const Point grid = GetDefinition()->GetGridObject().GetPosition();
  // For a grid at 1000, a cell at 1500 and a margin of 100, the objects start at 1500 - 1000 + 100
  // = 600.
  if (direction == Axis::Rows)
    objects_.LayoutRows(position - grid.y + margins.cy);
  else
    objects_.LayoutColumns(position - grid.x + margins.cx);
}

void RDCrossTabCell::ResizeObjects(Axis axis, const Rect& rect, Place place) {
  if (axis == Axis::Rows)
    objects_.SetRowHeight(place.row, rect.height());
  else
    objects_.SetColumnWidth(place.column, rect.width());
  ComputeSize();
}

std::optional<RDGridCell::Place> RDCrossTabCell::ResizeObjectTo(const RDReportObject& object,
                                                                const Rect& rect) {
  const auto place = objects_.FindCell(object, rect);  // It also gives the object's row and column that size.
  if (place) ComputeSize();
  return place;
}

void RDCrossTabCell::MeasureObjectRow(const RDReportObject& skipped, int32_t& height, uint16_t row) const {
  objects_.GetMaxLineHeightInRow(&skipped, height, row);
}

void RDCrossTabCell::DrawObjects(QMDrawContext& context, Point offset, std::optional<Color> replaced) {
  objects_.DrawAll(context, offset, replaced);
}

}  // namespace vr
