// Cross-tabs and OLAP grids as export libraries see them: their design, and the cells for one record.
#pragma once
#include "output/export/layout_api.h"

namespace vr {

struct ExportGridGroupInfo : ExportRecord {
  const ExportFieldInfo* field;
  int16_t condition;  // a VRGroupCondition
  uint16_t descending;
};

struct ExportGridLineInfo : ExportRecord {
  uint16_t kind;   // a GridLineKind (engine/grids/object/grid_line_kinds.h)
  int32_t width;   // twips; 0 to 360
  uint16_t style;  // a VRLineStyle; 1 for every line that has a width
  uint32_t colour;
  int32_t drawn;
};

struct ExportGridObject : ExportRecord {
  ExportList<ExportGridGroupInfo> rowGroups, columnGroups;  // The first of each stands for the grand total.
  const ExportFieldInfo* field;  // the first of the next ones; null if there are none
  ExportList<ExportFieldInfo> summarizedFields;
  int32_t showsGridLines;
  ExportList<ExportGridLineInfo> gridLines;
  int32_t hasSectionHeading;  // these three only for OLAP grids
  const ExportReportObjectInfo* sectionHeading;
  int32_t isOlapGrid;
};

// ---- For libraries before version 0x500

struct ExportGridCell : ExportRecord {
  int32_t left, width;
  const ExportObjectInfo* object;
  const void* value;  // a heading's text, or an ExportValue
};
struct ExportGridRow : ExportRecord {
  const ExportGridCell* const* cells;  // Some may be null.
};
struct ExportGridLayout : ExportRecord {
  uint32_t rowCount, columnCount;
  const ExportGridRow* const* rows;  // heading rows first
};

// ---- Since version 0x500

// A row of values has a slot for each summary of each column, those of one column side by side, and as many
// for each column of headings, which uses only the first. A heading row has one slot for each column. What a
// format should leave out is marked: rows and columns that pages hide, and headings without labels.
struct ExportGridCellEx : ExportRecord {
  int32_t left, top, width, height;
  const ExportReportObjectInfo* object;
  const void* value;  // a heading's text, or an ExportValue; null for none
  int32_t signedLeft;  // the same as `left`
  int32_t isHidden;    // its column; in a heading row also a column of headings
  uint16_t level;      // of a value its row's, above the values their column's
  // Of an OLAP grid's heading without an object: the row or column, counted from 1 behind the headings, whose
  // heading names the member. 0 if the grid lacks it, as for a city that is shown without its country.
  uint32_t namedAt;
};
struct ExportGridRowEx : ExportRecord {
  int32_t height;
  const ExportGridCellEx* const* cells;  // Some may be null.
  int32_t isHidden;
  uint16_t level;  // 0 the grand total, 1 the outermost groups; of heading rows their number from 1
};
struct ExportOlapHeadingCells : ExportRecord {
  ExportList<ExportReportObjectInfo> objects;
};
struct ExportGridLayoutEx : ExportRecord {
  uint32_t rowCount, columnCount;      // without a grand total that is last and hidden
  const ExportGridRowEx* const* rows;  // heading rows first
  ExportList<ExportOlapHeadingCells> headings;
  uint32_t hiddenRowCount;
  int32_t hidesColumnTotals, hidesRowTotals;
  uint32_t rowDimensionCount, columnDimensionCount;
  const uint16_t *rowLevelSpans, *columnLevelSpans;  // the count of generations of each dimension
};

}  // namespace vr
