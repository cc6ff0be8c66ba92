/*
 * Finds, names, sizes and draws what a grid object holds: the labels and totals of its rows and
 * columns, and the objects in its cells. Much of it rests on forEachObject, which visits rows,
 * then columns, then cells. Names and sizes leave as plain lists in that order and come back by
 * the same walk, so they fit only a grid with the same objects. Locations and cursor hits are
 * found by searching the groups of both axes and then the cell where they meet. Hit testing and
 * drawing first call followPosition, because the places of rows and columns may be out of date.
 */
#include "engine/grids/object/grid_object.h"

#include "engine/grids/object/grid_drawing.h"
#include "framework/options/options_store.h"
#include "platform/base/enum_size.h"
#include "report/bands/areas.h"
#include "report/bands/placed_objects.h"
#include "report/bands/section.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/hints.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

// Where a grid object keeps what ObjectLocation::cell tells: a row, a column, an object among those of a
// cell, and one of the objects of a row or a column.
enum CellPart { RowPart, ColumnPart, CellObjectPart, HeadingPart };
// Marks a part that a location does not use: an object in a cell has no heading part, and a label
// of a row has no column.
constexpr uint16_t kNoPart = 0xFFFF;

// The lines around the bands of a grid. A line lies at the beginning or at the end of its band.
struct Border {
  GridLineKind kind;
  bool atEnd;
};
constexpr Border kBorders[] = {
    {GridLineKind::RowLabelsTop, false},     {GridLineKind::RowLabelsBottom, true},
    {GridLineKind::RowLabelsLeft, false},    {GridLineKind::RowLabelsRight, true},
    {GridLineKind::ColumnLabelsTop, false},  {GridLineKind::ColumnLabelsBottom, true},
    {GridLineKind::ColumnLabelsLeft, false}, {GridLineKind::ColumnLabelsRight, true},
    {GridLineKind::CellsBottom, true},       {GridLineKind::CellsRight, true},
};

template <class Visit>
void forEachGroup(const RDGridObjectDefinition& definition, Visit visit) {
  for (Axis axis : kAxes)
    for (size_t i = 0; i < definition.GetCount(axis); ++i) visit(*definition.GetAt(axis, i));
}

bool isWithin(int32_t at, AxisEdges<const int32_t> edges) {
  // Both ends are left out, so a point exactly on a corner of a group is not on its border.
  return at > edges.begin && at < edges.end;
}

enum class GroupHit { None, Inside, Border };

// A group does not count the edge at which it begins: there ends the one before it.
GroupHit hitGroup(const RDGridGroup& group, Point at) {
  const Axis axis = group.GetAxis();
  const Rect rect = group.GetRect();
  const auto edges = along(axis, std::as_const(rect));
  // A row from 100 to 300 does not take a point at 100 as inside its own rect; the row that ends
  // at 100 answers Border for it. GetCursorHitInfo keeps the first answer that is not None, so the
  // earlier row wins.
  if (rect.contains(at) && along(axis, at) != edges.begin) return GroupHit::Inside;
  if (along(axis, at) == edges.end && isWithin(across(axis, at), across(axis, std::as_const(rect))))
    return GroupHit::Border;
  // The label and the total are asked last, so a point that is on the border as well counts as the
  // border.
  const bool inHeading = group.GetTotalRect().contains(at) || group.GetLabelRect().contains(at);
  return inHeading ? GroupHit::Inside : GroupHit::None;
}

RDReportObject* headingObjectAt(const RDGridGroup& group, Point at) {
  RDReportObject* hit = nullptr;
  if (group.GetLabel() && group.GetLabel()->GetContentRect().contains(at)) hit = group.GetLabel();
  // Asked after the label, so the total wins where the two overlap.
  if (group.GetTotal() && group.GetTotal()->GetContentRect().contains(at)) hit = group.GetTotal();
  return hit;
}

RDReportObject* cellObjectAt(const RDGridCell* cell, Point at) {
  RDReportObject* hit = nullptr;
  for (size_t i = 0; cell && i < cell->GetObjectCount(); ++i)
    if (cell->GetObjectAt(i)->GetContentRect().contains(at)) hit = cell->GetObjectAt(i);
  return hit;
}

}  // namespace

RDGridObject::RDGridObject() = default;
// A grid is never kept together.
RDGridObject::RDGridObject(RDSection* section) : RDReportObject(section) {
  designFormat().edit().keepTogether = false;
}
RDGridObject::~RDGridObject() {
  leaveReport();
}

size_t RDGridObject::GetGroupNumber() const {
  const RDAreaPair* pair = GetSection() ? GetSection()->GetAreaPair() : nullptr;
  return pair && pair->IsGroupPair() ? size_t(pair->GetGroupNumber()) : 0;
}

bool RDGridObject::HasCellMargins() const {
  // One cell speaks for all, as SetCellMargins gives the same margin to each, and only the height
  // of its margins is looked at. A grid without an innermost cell counts as having margins.
  const RDGridCell* cell = definition_->GetInnermostCell();
  return !cell || cell->margins.cy == RDGridCell::kMargin;
}

void RDGridObject::SetCellMargins(bool on) {
  const int32_t margin = on ? RDGridCell::kMargin : 0;
  for (size_t i = 0; i < definition_->GetCellCount(); ++i)
    definition_->GetCellAt(i)->margins = {margin, margin};
}

int32_t RDGridObject::GetGridLineWidth(GridLineKind kind) const {
  const GridOptions& options = GetStyle().options;
  return options.showGridLines ? options.lines.GetLineWidth(kind) : 0;
}

bool RDGridObject::IsGridLineDrawn(GridLineKind kind) const {
  const GridOptions& options = GetStyle().options;
  // Partners do not count here as they do in GetGridLineWidth, so a line can take room without
  // being drawn.
  return options.showGridLines && options.lines.IsLineDrawn(kind);
}

void RDGridObject::CollectOrderFields(std::vector<RDFieldDefinition*>& fields, bool customOrder) const {
  forEachGroup(*definition_,
               [&](RDGridGroup& group) { group.GetCondition().CollectOrderField(fields, customOrder); });
}

// ---- The objects

void RDGridObject::forEachObject(const std::function<void(RDReportObject&)>& visit) const {
  forEachGroup(*definition_, [&](RDGridGroup& group) {
    if (group.GetLabel()) visit(*group.GetLabel());
    if (group.GetTotal()) visit(*group.GetTotal());
  });
  for (size_t i = 0; i < definition_->GetCellCount(); ++i)
    for (size_t k = 0; k < definition_->GetCellAt(i)->GetObjectCount(); ++k)
      visit(*definition_->GetCellAt(i)->GetObjectAt(k));
}

ErrorCode RDGridObject::SetSection(RDSection* section) {
  if (auto e = RDReportObject::SetSection(section)) return e;
  ErrorCode failure;
  forEachObject([&](RDReportObject& object) {
    // The walk cannot be stopped, so after the first failure the other objects are passed over and
    // keep their section.
    if (!failure) failure = object.SetSection(section);
  });
  return failure;
}

void RDGridObject::GetUsedFields(FieldCollector& fields, FieldWalk walk) const {
  RDReportObject::GetUsedFields(fields, walk);
  forEachObject([&](const RDReportObject& object) { object.GetUsedFields(fields, walk); });
}

ErrorCode RDGridObject::UpdateAfterChange() {
  return guarded([&] {
    forEachObject([](RDReportObject& object) {
      object.GetName();  // An object without a name gets one.
      // The answer is dropped, so an object that fails does not keep the later ones from being
      // named and updated.
      static_cast<void>(object.UpdateAfterChange());
    });
  });
}

void RDGridObject::InvalidateLayout() {
  forEachGroup(*definition_, [](RDGridGroup& group) {
    if (group.GetTotal()) group.GetTotal()->InvalidateLayout();
  });
}

void RDGridObject::OnDefaultFormatsChanged() {
  forEachObject([](RDReportObject& object) { object.OnDefaultFormatsChanged(); });
}

bool RDGridObject::ContainsObject(const RDReportObject& object) const {
  ObjectLocation location;
  return GetObjectLocation(object, location);
}

bool RDGridObject::GetObjectLocation(const RDReportObject& object, ObjectLocation& location) const {
  for (Axis axis : kAxes)
    for (size_t i = 0; i < definition_->GetCount(axis); ++i)
      if (definition_->GetAt(axis, i)->FindObject(object, location)) {
        location.cell[axis == Axis::Rows ? RowPart : ColumnPart] = uint16_t(i);
        return true;
      }
  for (size_t i = 0; i < definition_->GetCellCount(); ++i) {
    const RDGridCell& cell = *definition_->GetCellAt(i);
    const std::optional<size_t> index = cell.FindObject(object);
    if (!index) continue;
    // A cell is told by its row and column, not by its own index. The second object in the cell of
    // row 2 and column 0 gets 2, 0 and 1. The heading part stays as the caller passed it, and
    // GetObjectAtLocation takes the object for one of a cell only if that is kNoPart.
    location.cell[RowPart] = uint16_t(*definition_->GetIndexOf(*cell.GetRow()));
    location.cell[ColumnPart] = uint16_t(*definition_->GetIndexOf(*cell.GetColumn()));
    location.cell[CellObjectPart] = uint16_t(*index);
    return true;
  }
  return false;
}

RDReportObject* RDGridObject::GetObjectAtLocation(const ObjectLocation& location) const {
  const auto& [row, column, cellObject, headingObject] = location.cell;
  // A heading part means a label or a total, and a missing column means that it belongs to a row.
  // Row 2 without a column asks that row; column 1 without a row asks that column.
  if (headingObject != kNoPart) {
    const RDGridGroup* group =
        column == kNoPart ? definition_->GetAt(Axis::Rows, row) : definition_->GetAt(Axis::Columns, column);
    return group ? group->GetObject(location) : nullptr;
  }
  const RDGridGroup* rowGroup = definition_->GetAt(Axis::Rows, row);
  const RDGridGroup* columnGroup = definition_->GetAt(Axis::Columns, column);
  const RDGridCell* cell = rowGroup && columnGroup ? definition_->FindCell(*rowGroup, *columnGroup) : nullptr;
  return cell ? cell->GetObjectAt(cellObject) : nullptr;
}

GridIdentity RDGridObject::GetIdentity() const {
  GridIdentity identity{number_};
  forEachObject([&](RDReportObject& object) { identity.names.push_back(object.GetName()); });
  return identity;
}

void RDGridObject::TakeIdentity(const GridIdentity& identity) {
  const RDReportDefinition* report = GetReportDefinition();
  const auto isTaken = [&] {
    return IsCrossTabObject() ? FindCrossTab(*report, identity.identifier)
                              : FindOlapGrid(*report, identity.identifier);
  };
  // The number is taken only if no grid of the same kind in the report has it; otherwise the grid
  // keeps its own. The report is tested before isTaken, which dereferences it. The names below are
  // taken in either case.
  if (identity.identifier != number_ && report && !isTaken()) {
    number_ = identity.identifier;
    for (Axis axis : kAxes) definition_->Renumber(axis);
  }
  // The grid's objects may have each other's names now, so all let go of them first.
  forEachObject([](RDReportObject& object) { object.UnregisterName(); });
  auto name = identity.names.begin();
  forEachObject([&](RDReportObject& object) {
    // If there are fewer names than objects, the rest keep theirs, but they too are registered
    // again after the walk above.
    if (name != identity.names.end()) object.SetName(*name++);
    object.RegisterName();
  });
}

void RDGridObject::ReplaceSummary(RDFieldDefinition& summary, const RDReportObject& shownBy) {
  definition_->ReplaceSummary(summary, shownBy);
  NotifyDependents(HintStale);  // Charts of the old summary show the new one.
}

GridSizes RDGridObject::GetSizes() const {
  GridSizes sizes{.totalLabelWidth = GetStyle().GetTotalLabelWidth()};
  forEachObject([&](const RDReportObject& object) { sizes.objects.push_back(object.GetSize()); });
  return sizes;
}

void RDGridObject::SetSizes(const GridSizes& sizes) {
  GetStyle().SetTotalLabelWidth(sizes.totalLabelWidth);
  auto size = sizes.objects.begin();
  forEachObject([&](RDReportObject& object) {
    // Objects beyond the end of the list keep their size.
    if (size == sizes.objects.end()) return;
    object.SetWidth(size->cx);
    object.SetHeight(size++->cy);
  });
  // Runs once, after the last size is set, because the places of rows and columns follow from the
  // sizes of the objects.
  Layout();
}

RDGridObject::Hit RDGridObject::GetCursorHitInfo(Point at) const {
  Hit hit;
  if (!GetBodyRect().contains(at)) return hit;
  followPosition();
  PerAxis<GroupHit> found;
  PerAxis<RDGridGroup*> groups;
  // Lets the loop write hit.row or hit.column by axis. Each stays -1 if no group on its axis is
  // hit, and is set for borders too.
  PerAxis<int32_t*> places{&hit.row, &hit.column};
  for (Axis axis : kAxes)
    for (size_t i = 0; i < definition_->GetCount(axis) && found[axis] == GroupHit::None; ++i) {
      groups[axis] = definition_->GetAt(axis, i);
      found[axis] = hitGroup(*groups[axis], at);
      if (found[axis] != GroupHit::None) *places[axis] = int32_t(i);
    }

  // Borders go before contents, and a column's border before whatever the row answers. With row 1
  // hit inside and column 2 at its border, the type is vrHitRightBorder, and row and column still
  // tell 1 and 2.
  if (found.columns == GroupHit::Border) {
    hit.type = found.rows == GroupHit::Border ? vrHitBottomRightCorner : vrHitRightBorder;
  } else if (found.rows == GroupHit::Border) {
    hit.type = vrHitBottomBorder;
  } else if (found.rows == GroupHit::Inside && found.columns == GroupHit::Inside) {
    hit.object = cellObjectAt(definition_->FindCell(*groups.rows, *groups.columns), at);
    // The same pattern holds below: a type of its own for an object, another for the room around
    // it. A point on the label of row 1, beside all columns, gives vrHitRowLabel with row 1 and
    // column -1.
    hit.type = hit.object ? vrHitField : vrHitCell;
  } else if (found.rows == GroupHit::Inside) {
    hit.object = headingObjectAt(*groups.rows, at);
    hit.type = hit.object ? vrHitRowLabel : vrHitRow;
  } else if (found.columns == GroupHit::Inside) {
    hit.object = headingObjectAt(*groups.columns, at);
    hit.type = hit.object ? vrHitColumnLabel : vrHitColumn;
  }
  return hit;
}

// ---- In the design view

bool RDGridObject::DrawContent(QMDrawContext& context, Point offset, std::optional<Color> replaced) {
  followPosition();
  drawGridBackgrounds(context, *this, offset, replaced);
  for (size_t i = 0; i < definition_->GetCellCount(); ++i)
    definition_->GetCellAt(i)->DrawObjects(context, offset, replaced);
  drawGridHeadings(context, *this, offset, replaced);

  std::vector<GridLine> lines;
  listLines(lines);
  const Color faint = GetNewReportOptions().SuppressedFieldTextColour;
  GridLineColours colours{.notDrawn = faint};
  // If the grid shows no lines, GetGridLineWidth is 0 for each kind, so the borders are listed
  // without thickness and all lines appear faint.
  if (replaced || !GetStyle().options.showGridLines) colours.all = faint;
  drawGridLines(context, lines, GetStyle().options.lines, offset, colours);
  return true;
}

void RDGridObject::listLines(std::vector<GridLine>& lines) const {
  listGroupLines(*this, lines);

  const Rect grid = GetBodyRect();
  const Point cells = GetPosition() + GetOrigin();
  // The bands reach back from the origin by the width of their first line, so that this line ends
  // where the cells begin. With cells at y 600 and a top line of 20, the row labels' band starts
  // at 580 and the line fills 580 to 600.
  const int32_t above = GetGridLineWidth(GridLineKind::RowLabelsTop);
  const int32_t beside = GetGridLineWidth(GridLineKind::ColumnLabelsLeft);
  const Rect bands[] = {
      // indexed by GridBand
      {grid.left, cells.y - above, cells.x, grid.bottom},
      {cells.x - beside, grid.top, grid.right, cells.y},
      {cells.x - beside, cells.y - above, grid.right, grid.bottom},
  };
  static_assert(std::size(bands) == enumSize<GridBand>());
  for (const Border& border : kBorders) {
    Rect rect = bands[size_t(rowOf(border.kind).band)];
    const int32_t width = GetGridLineWidth(border.kind);
    // These are the edges of rect itself, so moving one cuts the band down to the line. A line of
    // 20 at the end of a band that ends at 2000 becomes 1980 to 2000; a width of 0 leaves both
    // edges equal, which stands for the thinnest line.
    const AxisEdges<int32_t> edges = along(partedBy(border.kind), rect);
    if (border.atEnd)
      edges.begin = edges.end - width;
    else
      edges.end = edges.begin + width;
    lines.push_back({.kind = border.kind, .rect = rect});
  }
}

}  // namespace vr
