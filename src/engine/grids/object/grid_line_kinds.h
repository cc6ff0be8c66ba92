// The kinds of line that a grid draws, by their stored numbers. A kind is known by the band that it belongs
// to and by its place in the grid; all else follows from these. Kinds at one place are partners: they lie on
// each other or continue each other, and share one width.
#pragma once
#include <optional>

#include "engine/grids/axis.h"
#include "platform/base/enum_size.h"

namespace vr {

enum class GridLineKind : uint8_t {
  RowLabelsVertical,
  RowLabelsHorizontal,
  RowLabelsTop,
  RowLabelsBottom,
  RowLabelsLeft,
  RowLabelsRight,
  ColumnLabelsVertical,
  ColumnLabelsHorizontal,
  ColumnLabelsTop,
  ColumnLabelsBottom,
  ColumnLabelsLeft,
  ColumnLabelsRight,
  CellsVertical,
  CellsHorizontal,
  CellsBottom,
  CellsRight,
  // The last four kinds are only the line beside the grand total.
  CellsTotalVertical,
  ColumnLabelsTotalVertical,
  CellsTotalHorizontal,
  RowLabelsTotalHorizontal,
};
inline constexpr size_t kGridLineKindCount = enumSize<GridLineKind>();

enum class GridBand : uint8_t { RowLabels, ColumnLabels, Cells };

// The body is what rows and columns fill: the cells, with the labels beside and above them. In pairs: the
// second is the first with rows and columns exchanged.
enum class GridPlace : uint8_t {
  BetweenRows,
  BetweenColumns,
  BetweenColumnLevels,  // below the label of an outer group
  BetweenRowLevels,
  ColumnLabelsEdge,  // the top of the whole grid
  RowLabelsEdge,     // its left side
  BodyTop,           // where the column labels end, and the row labels begin
  BodyLeft,
  BodyBottom,
  BodyRight,
};

struct GridLineKindRow {
  GridBand band;
  GridPlace place;
  uint8_t name;  // Added to textId::gridLines. The last four kinds have the name of the kind that they limit.
  bool totalOnly = false;
};

// What is known of each kind of line, indexed by GridLineKind.
inline constexpr GridLineKindRow kGridLineKinds[] = {
    {GridBand::RowLabels, GridPlace::BetweenRowLevels, 1},
    {GridBand::RowLabels, GridPlace::BetweenRows, 0},
    {GridBand::RowLabels, GridPlace::BodyTop, 2},
    {GridBand::RowLabels, GridPlace::BodyBottom, 3},
    {GridBand::RowLabels, GridPlace::RowLabelsEdge, 4},
    {GridBand::RowLabels, GridPlace::BodyLeft, 5},
    {GridBand::ColumnLabels, GridPlace::BetweenColumns, 7},
    {GridBand::ColumnLabels, GridPlace::BetweenColumnLevels, 6},
    {GridBand::ColumnLabels, GridPlace::ColumnLabelsEdge, 8},
    {GridBand::ColumnLabels, GridPlace::BodyTop, 9},
    {GridBand::ColumnLabels, GridPlace::BodyLeft, 10},
    {GridBand::ColumnLabels, GridPlace::BodyRight, 11},
    {GridBand::Cells, GridPlace::BetweenColumns, 13},
    {GridBand::Cells, GridPlace::BetweenRows, 12},
    {GridBand::Cells, GridPlace::BodyBottom, 14},
    {GridBand::Cells, GridPlace::BodyRight, 15},
    {GridBand::Cells, GridPlace::BetweenColumns, 13, true},
    {GridBand::ColumnLabels, GridPlace::BetweenColumns, 7, true},
    {GridBand::Cells, GridPlace::BetweenRows, 12, true},
    {GridBand::RowLabels, GridPlace::BetweenRows, 0, true},
};
static_assert(std::size(kGridLineKinds) == kGridLineKindCount);

constexpr const GridLineKindRow& rowOf(GridLineKind kind) {
  return kGridLineKinds[size_t(kind)];
}
constexpr std::optional<GridLineKind> findGridLineKind(GridBand band, GridPlace place,
                                                       bool totalOnly = false) {
  for (size_t i = 0; i < kGridLineKindCount; ++i) {
    const GridLineKindRow& row = kGridLineKinds[i];
    if (row.band == band && row.place == place && row.totalOnly == totalOnly) return GridLineKind(i);
  }
  return {};
}

// A horizontal line parts rows, or what lies above it from what lies below; a vertical one columns.
constexpr Axis partedBy(GridLineKind kind) {
  return uint8_t(rowOf(kind).place) % 2 ? Axis::Columns : Axis::Rows;
}
constexpr bool isHorizontal(GridLineKind kind) {
  return partedBy(kind) == Axis::Rows;
}
constexpr bool arePartners(GridLineKind a, GridLineKind b) {
  return a != b && rowOf(a).place == rowOf(b).place;
}
// The kind that this one becomes when rows and columns are exchanged.
constexpr GridLineKind transposed(GridLineKind kind) {
  const GridLineKindRow& row = rowOf(kind);
  const GridBand band = row.band == GridBand::Cells       ? GridBand::Cells
                        : row.band == GridBand::RowLabels ? GridBand::ColumnLabels
                                                          : GridBand::RowLabels;
  return *findGridLineKind(band, GridPlace(uint8_t(row.place) ^ 1), row.totalOnly);
}
// The inner lines of a label band are drawn both or not at all.
constexpr bool areDrawnTogether(GridLineKind a, GridLineKind b) {
  const auto isInner = [](const GridLineKindRow& row) {
    return row.band != GridBand::Cells && row.place <= GridPlace::BetweenRowLevels && !row.totalOnly;
  };
  return isInner(rowOf(a)) && isInner(rowOf(b)) && rowOf(a).band == rowOf(b).band;
}

}  // namespace vr
