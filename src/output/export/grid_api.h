// Cross-tabs and OLAP grids as export libraries see them: their design, and the cells for one record.
#pragma once
#include "output/export/layout_api.h"

namespace vr {

struct ExportGridGroupInfo : ExportRecord {
  const ExportFieldInfo* field;
  int16_t condition;
  uint16_t sortedBySummary;
};

struct ExportGridLineInfo : ExportRecord {
  uint16_t kind;  // 0 to 19
  int32_t width;  // 0 to 360
  uint16_t drawn;
  uint32_t colour;
  int32_t style;
};

struct ExportGridObject : ExportRecord {
  ExportList<ExportGridGroupInfo> rowGroups, columnGroups;  // The first of each stands for the grand total.
  const ExportFieldInfo* field;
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

struct ExportGridCellEx : ExportRecord {
  int32_t left, top, width, height;
  const ExportReportObjectInfo* object;
  const void* value;
  int32_t signedLeft;
  int32_t isTotal;
  uint16_t level;
};
struct ExportGridRowEx : ExportRecord {
  int32_t height;
  const ExportGridCellEx* const* cells;
  int32_t isTotal;
  uint16_t level;
};
struct ExportOlapHeadingCells : ExportRecord {
  ExportList<ExportReportObjectInfo> objects;
};
struct ExportGridLayoutEx : ExportRecord {
  uint32_t rowCount, columnCount;
  const ExportGridRowEx* const* rows;  // heading rows first
  ExportList<ExportOlapHeadingCells> headings;
  uint32_t totalRowCount;
  int32_t hidesColumnTotals, hidesRowTotals;
  uint32_t rowDimensionCount, columnDimensionCount;
  const uint16_t *rowLevelSpans, *columnLevelSpans;
};

}  // namespace vr
