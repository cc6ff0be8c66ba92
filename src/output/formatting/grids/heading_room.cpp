/*
 * Adds up the lengths of headings from the cells outwards, so that each level learns how far its
 * labels lie from the cells and how much room its label and the title of its total have.
 * MeasureHeadings puts the levels one behind the other, while MeasureIndentedHeadings lets the
 * levels of a dimension overlap in one column. Both work from the design and the extra widths
 * handed in, so they can be called again whenever those have grown.
 */
#include "output/formatting/grids/heading_room.h"

#include "engine/grids/object/grid_object.h"

namespace vr {
namespace {

constexpr PerAxis<GridLineKind> kBesideCells{GridLineKind::RowLabelsRight, GridLineKind::ColumnLabelsBottom};
constexpr PerAxis<GridLineKind> kBetweenLevels{GridLineKind::RowLabelsVertical,
                                               GridLineKind::ColumnLabelsHorizontal};

}  // namespace

bool HidesNames(const RDGridObjectDefinition& definition, Axis axis, size_t level) {
  const RDGridGroup& group = *definition.GetAt(axis, level);
  const bool isIndented = axis == Axis::Rows && definition.GetStyle().options.indentRowLabels;
  return isIndented ? group.IsSuppressed() : group.IsLabelSuppressed();
}

bool ShowsLabels(const RDGridObjectDefinition& definition, Axis axis, size_t level) {
  return definition.GetAt(axis, level)->GetLabel() && !HidesNames(definition, axis, level);
}

size_t FirstGroupLevel(const RDGridObjectDefinition& definition, Axis axis) {
  return definition.GetCount(axis) - definition.GetGroupCount(axis);
}

HeadingRoom MeasureHeadings(const RDGridObject& grid, Axis axis, const std::vector<int32_t>& wider) {
  const RDGridObjectDefinition& definition = grid.GetDefinition();
  const size_t count = definition.GetCount(axis);
  const int32_t besideCells = grid.GetGridLineWidth(kBesideCells[axis]);
  const int32_t betweenLevels = grid.GetGridLineWidth(kBetweenLevels[axis]);
  HeadingRoom room{std::vector<int32_t>(count), std::vector<int32_t>(count), std::vector<int32_t>(count)};
  // From the cells outwards: how far the labels reach so far, and where the titles of totals end. In an OLAP
  // grid a title ends where the labels of the next dimension begin.
  int32_t reach = besideCells, totalEnd = besideCells;
  for (size_t level = count; level-- > 0;) {
    const RDGridGroup& group = *definition.GetAt(axis, level);
    const Size label = group.GetLabelSize(), total = group.GetTotalSize();
    const int32_t more = level < wider.size() ? wider[level] : 0;
    room.label[level] = across(axis, label) + more;
    // A single level has no labels within it that could lend a title their room, so its own length
    // counts: that of the total if the level is the grand total, otherwise that of the label.
    if (count == 1) {
      reach += FirstGroupLevel(definition, axis) ? across(axis, total) + more : room.label[level];
      room.total[level] = reach - besideCells;
    } else if (level + 1 < count && group.HasTotalAt(level)) {
      // The labels added so far are those within this group. With a line of 20 beside the cells
      // and inner labels of 800, reach is 820 and the title gets 800. The level's own label must
      // be added only after this.
      room.total[level] = reach - totalEnd;
    } else if (level + 1 < count) {
      totalEnd = reach + betweenLevels;
    }
    if (count > 1 && ShowsLabels(definition, axis, level))
      reach += room.label[level] + (level + 1 < count ? betweenLevels : 0);
    room.reach[level] = reach;
  }
  return room;
}

IndentedHeadingRoom MeasureIndentedHeadings(const RDGridObject& grid, const std::vector<int32_t>& wider) {
  constexpr Axis kRows = Axis::Rows;
  const RDGridObjectDefinition& definition = grid.GetDefinition();
  const size_t levels = definition.GetCount(kRows), first = FirstGroupLevel(definition, kRows);

  IndentedHeadingRoom room;
  room.columns.resize(definition.GetDimensionCount(kRows));
  room.reach.resize(levels);
  room.label.resize(levels);
  int32_t edge = grid.GetGridLineWidth(GridLineKind::RowLabelsRight);
  for (size_t i = room.columns.size(); i-- > 0;) {
    const size_t begin = definition.GetDimensionFirst(kRows, i);
    const size_t end = begin + definition.GetDimensionSize(kRows, i);
    std::vector<int32_t> indents;
    int32_t indent = 0, width = 0;
    for (size_t level = begin; level < end; ++level) {
      indents.push_back(indent);
      const RDGridGroup& group = *definition.GetAt(kRows, level);
      // A suppressed level notes the current indent but adds neither width nor a further step, so
      // the next level starts at the same place.
      if (group.IsSuppressed()) continue;
      width = std::max(width, (level < first ? group.GetTotalSize() : group.GetLabelSize()).cx + indent);
      indent += grid.GetStyle().options.rowLabelIndent;
    }
    // Labels of 1000 and 900 with an indent of 200 need a column of 1100, and get 1100 and 900 of
    // it below. The extra is added once for the dimension and lengthens all its labels alike.
    width += i < wider.size() ? wider[i] : 0;
    edge += width;
    room.columns[i] = {edge, width};
    for (size_t level = begin; level < end; ++level) {
      room.reach[level] = edge - indents[level - begin];
      room.label[level] = width - indents[level - begin];
    }
    edge += grid.GetGridLineWidth(GridLineKind::RowLabelsVertical);
  }
  room.total = room.label;
  return room;
}

}  // namespace vr
