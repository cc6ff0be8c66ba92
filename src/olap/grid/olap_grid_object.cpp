/*
 * Lays out, hit-tests and draws an OLAP grid as two parts: a body of cells, done by the base
 * class, and a heading above it or to its left. Layout takes the size of the body first, keeps it
 * in body_, and then enlarges the object by the heading's rectangle. Origin, body rectangle and
 * growth are worked out from these two, so a change to the heading has to end in Layout. A new
 * cube or new dimensions go to the definition first, then to the heading, and then into a layout.
 */
#include "olap/grid/olap_grid_object.h"

#include "model/library.h"
#include "olap/cubes/cube_info.h"
#include "olap/cubes/slice_condition.h"
#include "olap/grid/section_heading.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "text_ids.h"

namespace vr {

// The tags enclose the record that the header draws, and `make` builds the empty object that
// reading fills.
const ObjectKind kOlapGridObjectKind{
    .kind = 12,
    .kindClass = 3,
    .exportKind = 38,
    .recordTag = 187,
    .endTag = 188,
    .lengthSize = 2,
    .name = textId::olapGridKind,
    .toolTip = textId::olapGridObject,
    .coclass = &typeOlapGridObject,
    .traits = ObjectTrait::OlapGrid | ObjectTrait::CanCopy,
    .make = makeObject<RDOlapGridObject>,
};

// There is a definition from the start but no heading yet, which is why many methods here test
// heading_ first.
RDOlapGridObject::RDOlapGridObject() {
  definition_ = std::make_unique<RDOlapGridDefinition>(*this);
}

RDOlapGridObject::RDOlapGridObject(RDSection& section, std::unique_ptr<RDOlapGridStyle> style)
    : RDGridObjectOf(&section) {
  definition_ = std::make_unique<RDOlapGridDefinition>(*this, std::move(style));
  SetCanGrow(true);
}

std::unique_ptr<RDOlapGridObject> RDOlapGridObject::CreateNew(RDSection& section, const RDOlapCubeInfo& cube,
                                                              std::unique_ptr<RDOlapGridStyle> style) {
  if (!style) return nullptr;
  std::unique_ptr<RDOlapGridObject> object(new RDOlapGridObject(section, std::move(style)));
  // A result other than 0 means that the report did not take the grid, and the unique pointer then
  // destroys it. The name, the cube and the heading come only after this has succeeded.
  if (object->joinReport(Numbered::Anew)) return nullptr;
  object->MakeDefaultName();
  object->GetDefinition().BindCube(cube);
  object->SetHeading(std::make_unique<RDOlapGridSectionHeadingObject>(*object, OLAPItemEntry::Above));
  return object;
}

// Dependents hear of it here, and not from the base class: they still ask what kind of object this is.
RDOlapGridObject::~RDOlapGridObject() {
  NotifyDependents(HintDeleted);
}

OlapCube* RDOlapGridObject::GetCubeInfo() const {
  return GetDefinition().GetCubeInfo();
}

// ---- The heading

void RDOlapGridObject::SetHeading(std::unique_ptr<RDOlapGridSectionHeadingObject> heading) {
  heading_ = std::move(heading);
}

void RDOlapGridObject::GetHeadingSettings(OLAPItemEntry& settings) const {
  heading_->GetHeadingSettings(settings);
}

ErrorCode RDOlapGridObject::SetHeadingSettings(const OLAPItemEntry& settings, bool force) {
  if (auto e = heading_->SetHeadingSettings(settings, force)) return e;
  Layout();
  return 0;
}

void RDOlapGridObject::UpdateHeadings() {
  if (heading_) heading_->ClearHeadingObjects();
}

ErrorCode RDOlapGridObject::ChangeCube(const RDOlapCubeInfo& cube) {
  // After a failure the heading follows too, but must not replace the error that is told.
  const ErrorCode result = GetDefinition().ChangeCube(cube);
  const QMErrorInfoPtr failure = result ? QMMakeCurrentError(result) : QMErrorInfoPtr();
  heading_->RefreshAfterCubeChange();
  Layout();
  return result ? QMSetCurrentError(failure) : 0;
}

ErrorCode RDOlapGridObject::ReplaceDimension(const std::vector<RDFieldDefinition*>& dimensions, bool& missing,
                                             bool& dropped) {
  if (auto e = GetDefinition().ReconcileDimensions(dimensions, missing, dropped)) return e;
  heading_->RefreshAfterReconcile();
  Layout();
  return 0;
}

// ---- Layout
//
//   +------------------+        +---------+------+
//   |     heading      |        |         |      |
//   +------+-----------+   or   | heading | body |
//   |      body        |        |         |      |
//   +------------------+        +---------+------+

void RDOlapGridObject::Layout() {
  // Without groups on both axes the sizes stay as they are. A grid fresh from CreateNew is in this
  // state until it gets rows and columns.
  if (!definition_->GetCount(Axis::Rows) || !definition_->GetCount(Axis::Columns)) return;
  RDGridObject::Layout();
  // This must be taken before the heading is added below: body_ is the size without it, and the
  // next layout starts from the base class again.
  body_ = GetSize();
  if (!heading_) return;
  heading_->LayoutLines();
  const Size heading = heading_->GetFullRect().size();
  switch (heading_->GetPlacement()) {
    case OLAPItemEntry::None: break;
    case OLAPItemEntry::Above:
      // One above the other, the heights add up and the wider part gives the width: a body of 6000
      // x 2000 under a heading of 8640 x 1440 makes 8640 x 3440.
      RDReportObject::SetSize({std::max(body_.cx, heading.cx), body_.cy + heading.cy});
      break;
    case OLAPItemEntry::Left:
      // Side by side, the widths add up: a body of 6000 x 2000 beside a heading of 1640 x 1440
      // makes 7640 x 2000.
      RDReportObject::SetSize({body_.cx + heading.cx, std::max(body_.cy, heading.cy)});
      break;
  }
  // These two come last, since GetOrigin counts in the heading's rectangle, which LayoutLines has
  // to settle first.
  heading_->PlaceLines();
  PositionRowsAndColumns();
}

// How far the body stands from the grid's corner.
Point RDOlapGridObject::bodyOffset() const {
  if (!heading_) return {};
  const Size heading = heading_->GetFullRect().size();
  switch (heading_->GetPlacement()) {
    case OLAPItemEntry::Above: return {0, heading.cy};
    case OLAPItemEntry::Left: return {heading.cx, 0};
    // A heading that is placed nowhere still exists, but takes no room.
    default: return {};
  }
}

Point RDOlapGridObject::GetOrigin() const {
  return RDGridObject::GetOrigin() + bodyOffset();
}

Rect RDOlapGridObject::GetBodyRect() const {
  // For a grid at (100, 200) with a heading 1440 high above the body, the rectangle starts at
  // (100, 1640).
  return Rect{0, 0, body_.cx, body_.cy}.moved(GetPosition() + bodyOffset());
}

// Sets the body, whose size stays body_, against the edge of the rectangle that AdjustElementSize
// gives for the heading; across that direction the part that reaches further decides. With a
// heading that ends at 1800 and a body 2000 high, the content ends at 3800.
Rect RDOlapGridObject::GetRectForHeading(const RDReportObject& object, Size& growth) const {
  const Rect full = GetFullRect(), content = GetContentRect();
  Rect grown = content;
  if (heading_) {
    const Rect heading = heading_->AdjustElementSize(object, growth);
    switch (heading_->GetPlacement()) {
      case OLAPItemEntry::None: break;
      case OLAPItemEntry::Above:
        grown.bottom = heading.bottom + body_.cy;
        grown.right = std::max(heading.right, content.left + body_.cx);
        break;
      case OLAPItemEntry::Left:
        grown.right = heading.right + body_.cx;
        grown.bottom = std::max(heading.bottom, content.top + body_.cy);
        break;
    }
  }
  // The margins at the right and the bottom are carried over: if the full rectangle ends at 5100
  // and the content at 5000, content grown to 6000 gives 6100.
  return {full.left, full.top, grown.right + full.right - content.right,
          grown.bottom + full.bottom - content.bottom};
}

GridSizes RDOlapGridObject::GetSizes() const {
  GridSizes sizes = RDGridObject::GetSizes();
  if (heading_) sizes.heading = heading_->GetSizes();
  return sizes;
}

void RDOlapGridObject::SetSizes(const GridSizes& sizes) {
  if (heading_) heading_->SetSizes(sizes.heading);
  RDGridObject::SetSizes(sizes);
}

// While row labels are indented, those of a dimension share one column.
int32_t RDOlapGridObject::GetRowLabelBandWidth() const {
  const GridOptions& options = GetStyle().options;
  // The base class is named outright, because this class's own GetOrigin would add the width of a
  // heading on the left, which is no part of the band.
  if (!options.indentRowLabels) return RDGridObject::GetOrigin().x;
  const RDOlapGridDefinition& definition = GetDefinition();
  const size_t dimensions = definition.GetDimensionCount(Axis::Rows);
  int32_t width =
      GetGridLineWidth(GridLineKind::RowLabelsLeft) + GetGridLineWidth(GridLineKind::RowLabelsRight);
  // The widest label of a dimension counts with its indent. Labels of 800, 900 and 700 with an
  // indent of 200 reach 800, 1100 and 1100, so their column is 1100 wide.
  for (size_t dimension = 0; dimension < dimensions; ++dimension) {
    const size_t first = definition.GetDimensionFirst(Axis::Rows, dimension);
    int32_t widest = 0;
    for (size_t i = 0; i < definition.GetDimensionSize(Axis::Rows, dimension); ++i)
      widest = std::max(widest, definition.GetAt(Axis::Rows, first + i)->GetLabelSize().cx +
                                    int32_t(i) * options.rowLabelIndent);
    // The vertical line stands between two dimensions, so the first one adds none.
    width += widest + (dimension ? GetGridLineWidth(GridLineKind::RowLabelsVertical) : 0);
  }
  return width;
}

RDGridObject::Hit RDOlapGridObject::GetCursorHitInfo(Point at) const {
  // HitTest gives the heading itself or one of its texts, and comparing the pointers tells which
  // of them was hit.
  if (RDReportObject* object = heading_ ? heading_->HitTest(at) : nullptr)
    return {.type = object == heading_.get() ? kHitHeading : kHitHeadingText, .object = object};
  return RDGridObject::GetCursorHitInfo(at);
}

ErrorCode RDOlapGridObject::Pivot() {
  // Whoever keeps values has to drop them before the sides change. The second hint follows only
  // when the swap has succeeded.
  NotifyDependents(HintValuesOutdated);
  if (auto e = RDGridObject::Pivot()) return e;
  NotifyDependents(HintSidesSwapped);
  return 0;
}

// ---- RDReportObject

ErrorCode RDOlapGridObject::SetSection(RDSection* section) {
  if (auto e = RDGridObject::SetSection(section)) return e;
  return heading_ ? heading_->SetSection(section) : 0;
}

void RDOlapGridObject::GetUsedFields(FieldCollector& fields, FieldWalk walk) const {
  RDGridObject::GetUsedFields(fields, walk);
  for (const auto& slice : GetDefinition().GetSlices()) slice->GetUsedFields(fields, walk);
  if (heading_) heading_->GetUsedFields(fields, walk);
}

bool RDOlapGridObject::GetObjectLocation(const RDReportObject& object, ObjectLocation& location) const {
  return RDGridObject::GetObjectLocation(object, location) ||
         (heading_ && heading_->GetObjectLocation(object, location));
}

RDReportObject* RDOlapGridObject::GetObjectAtLocation(const ObjectLocation& location) const {
  // The heading answers only to locations that bear its own mark, so it can be asked after the
  // base class.
  if (RDReportObject* object = RDGridObject::GetObjectAtLocation(location)) return object;
  return heading_ ? heading_->GetObjectAtLocation(location) : nullptr;
}

bool RDOlapGridObject::DrawContent(QMDrawContext& context, Point offset, std::optional<Color> replaced) {
  // The heading is told whether a colour is replaced, but not by which one.
  if (heading_ && heading_->GetPlacement() != OLAPItemEntry::None && heading_->GetLineCount())
    heading_->Draw(context, offset, replaced.has_value());
  return RDGridObject::DrawContent(context, offset, replaced);
}

}  // namespace vr
