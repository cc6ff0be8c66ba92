// Which rows each section of a report has in the sheet, and what stands in them. It is worked out once,
// before the first record comes.
//
// A section has a row for each of its lines. In tabular form it has one row, and all sections of an area
// share its columns, because they are written side by side.
#pragma once
#include <map>
#include <set>
#include <string>
#include <vector>

#include "plugins/export/k7mxls/sheet_columns.h"
#include "plugins/export/k7mxls/workbook.h"

namespace vr {

struct PlannedCell {
  const ExportReportObjectInfo* object;
  uint16_t column;
  uint16_t lastFreeColumn = 0;  // behind its own, up to which a long text may reach; 0: it keeps to its own
  bool isLabel = false;         // a heading, a name or another text that is no record's own value
  bool changesLook = false;     // from record to record
  const ExportReportObjectInfo* filledBox = nullptr;  // on which it stands; null: on its section

  // ---- What the records have left. A format that never changes is kept with what it was made for.
  struct {
    lxw_format* format = nullptr;
    uint32_t background = kNoColour;  // of the section or the box
    bool isBehindValue = false;       // The cell before it stands at the right.
  } known;
  bool standsAtRight = false;
};

// A subreport or a cross-tab, which follows the row in which it stands.
struct PlannedPart {
  const ExportReportObjectInfo* object;
  uint16_t column;  // where a cross-tab begins
};

struct PlannedRow {
  int32_t height = 0;  // of its highest cell among those that don't grow with their texts
  std::vector<PlannedCell> cells;
  std::vector<PlannedPart> parts;
};

class SheetPlan {
 public:
  // `offset` is the left edge of a subreport on the page of the report around it, in twips.
  SheetPlan(const ExportReportInfo&, const ExportSheetOptions&, const SheetColumns&, int32_t offset);

  std::vector<PlannedRow>& rowsOf(const ExportSectionInfo& section) { return rows_[&section]; }

 private:
  using Line = SheetColumns::Line;

  std::vector<SheetCell> cellsOf(const ExportAreaInfo&) const;
  std::vector<SheetCell> cellsOfRecords(const ExportReportInfo&) const;
  void planTabular(const ExportAreaInfo&);
  void planLines(const ExportAreaInfo&);
  static void keepBeside(std::vector<PlannedRow>&, const ExportReportObjectInfo& firstOfLine);
  void addLine(PlannedRow&, const ExportSectionInfo&, const Line&, const std::vector<SheetCell>&) const;
  bool belongsToValues(const ExportReportObjectInfo&) const;
  void findFreeColumns(const ExportAreaInfo&, PlannedRow&, const std::set<uint16_t>& taken,
                       bool isWholeRecord) const;

  const SheetColumns& columns_;
  const bool isTabular_;
  const int32_t offset_;
  const std::vector<SheetCell> records_;
  std::map<const ExportSectionInfo*, std::vector<PlannedRow>> rows_;
};

}  // namespace vr
