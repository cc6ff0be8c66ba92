/*
 * Gives the general grid what is particular to a cross-tab: its values, empty further pieces of
 * the same kind, and the lines that set off its grand totals. The overrides keep no state of their
 * own. They work from the report object and, for the lines, from the bands that have been placed
 * before, so lines can only be listed once a piece is laid out.
 */
#include "output/formatting/grids/formatted_cross_tab.h"

#include "engine/value_grids/cross_tab_grid.h"

namespace vr {

ErrorCode RDCrossTabObject::CreateFormattedObject(std::unique_ptr<PFFormattedObject>& result,
                                                  DSRecordReader&) {
  return guarded([&] { result = std::make_unique<PFFormattedCrossTabObject>(*this); });
}

PFFormattedCrossTabObject::PFFormattedCrossTabObject(RDCrossTabObject& object, PFFormattedSection* section)
    : PFFormattedGridObject(object, section) {}

ErrorCode PFFormattedCrossTabObject::FetchValueGrid(DSRecordReader& reader, Ref<DSValueGrid>& grid) {
  return GetCrossTabGrid(reader, crossTab(), grid);
}

std::unique_ptr<PFFormattedGridObject> PFFormattedCrossTabObject::createPiece() const {
  return std::make_unique<PFFormattedCrossTabObject>(crossTab());
}

// The line lies between the grand total and the groups beside it.
void PFFormattedCrossTabObject::listLines(std::vector<GridLine>& lines) const {
  PFFormattedGridObject::listLines(lines);
  const RDCrossTabStyle& style = crossTab().GetStyle();
  if (!style.showGrid || getBody().empty()) return;
  // Each grand total is set off in two stretches, one in the labels and one in the cells, and each
  // has its own kind and so its own width.
  for (GridLineKind kind : {GridLineKind::RowLabelsTotalHorizontal, GridLineKind::CellsTotalVertical,
                            GridLineKind::ColumnLabelsTotalVertical, GridLineKind::CellsTotalHorizontal}) {
    const Axis axis = partedBy(kind);
    const std::vector<PFGridBand>& bands = GetBands(axis);
    const bool isFirst = style.options.totalsFirst[axis];
    const PFGridBand& total = isFirst ? bands.front() : bands.back();
    // A piece may lack the grand total, which has level 0, or have nothing else.
    if (!isLineDrawn(kind) || style.HidesGrandTotal(axis) || bands.size() < 2 || total.node->GetLevel())
      continue;

    const bool inCells = rowOf(kind).band == GridBand::Cells, horizontal = isHorizontal(kind);
    if (!inCells && horizontal && !ShowsRowLabels()) continue;
    const LineEdges outer = edgesAt(horizontal ? GridPlace::RowLabelsEdge : GridPlace::ColumnLabelsEdge);
    const LineEdges inner = edgesAt(horizontal ? GridPlace::BodyLeft : GridPlace::BodyTop);
    const LineEdges end = edgesAt(horizontal ? GridPlace::BodyRight : GridPlace::BodyBottom);
    const int32_t width = style.options.lines.GetStoredWidth(kind);
    GridLine line{.kind = kind};
    // These refer into line.rect, so assigning to them fills the rectangle. A total from 0 to 300
    // that comes first gets a line of width 20 from 300 to 320; one that comes last and begins at
    // 900 gets it from 880 to 900.
    const auto sides = along(axis, line.rect), ends = across(axis, line.rect);
    sides.end = isFirst ? along(axis, total.rect).end + width : along(axis, total.rect).begin;
    sides.begin = sides.end - width;
    ends.begin = inCells ? inner.begin : outer.end;
    ends.end = inCells ? end.begin : inner.begin;
    // The widths of the lines that cross this one at its ends, with 0 where it begins behind the
    // outer edge of the labels.
    line.start = inCells ? inner.end - inner.begin : 0;
    line.stop = inCells ? end.end - end.begin : inner.end - inner.begin;

    // Where its kind is drawn whole, too, viewers would show that line between the dashes of this one. Paper
    // has white there.
    if (const auto whole = findGridLineKind(rowOf(kind).band, rowOf(kind).place); !width && isLineSeen(kind))
      std::erase_if(lines, [&](const GridLine& other) {
        return other.kind == whole && along(axis, other.rect).end == sides.end;
      });
    lines.push_back(line);
  }
}

}  // namespace vr
