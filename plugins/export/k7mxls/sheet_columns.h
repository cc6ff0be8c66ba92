// Which column of a sheet an object stands in. The columns are those of the objects of one area.
#pragma once
#include <map>
#include <set>
#include <vector>

#include "output/export/layout_api.h"

namespace vr {

struct ExportSheetOptions;

struct SheetCell {
  const ExportReportObjectInfo* object;
  uint16_t column;
};

class SheetColumns {
 public:
  SheetColumns(const ExportReportInfo&, const ExportSheetOptions&);

  // The columns of the values of a subreport's records, by the left edges of these values.
  using Edges = std::map<int32_t, uint16_t>;

  // Places objects in a row: where the records have their edge, or else near it, in columns that are not
  // taken yet. `offset` is the left edge of the subreport that they belong to.
  std::vector<SheetCell> place(const std::vector<const ExportReportObjectInfo*>&, int32_t offset,
                               std::set<uint16_t>& taken, const Edges& = {}) const;

  struct Column {
    int32_t left, width;  // 0: of a chart or a title, which lies over the empty columns behind it
    const ExportReportObjectInfo* object;
  };
  const std::vector<Column>& all() const { return columns_; }
  uint16_t nearest(const ExportReportObjectInfo&, int32_t offset) const;

 private:
  void addArea(const ExportAreaInfo&);
  static bool endsWith(const ExportReportObjectInfo&, int32_t offset, const Column&);
  void addAtEdge(const ExportReportObjectInfo&);
  Column columnOf(const ExportReportObjectInfo&) const;
  uint16_t columnFor(const ExportReportObjectInfo&, int32_t offset, const Edges&, uint16_t before) const;

  const bool isTabular_;
  bool titlesHaveWidth_ = true;
  std::vector<Column> columns_;
};

// The number by which a client chooses an area of this kind; 0 if he cannot.
uint16_t areaTypeOf(ExportAreaKind);

// What a row can show: also the name of a subreport that pages show on demand only.
bool hasCell(const ExportReportObjectInfo&);

bool standsAtRight(const ExportReportObjectInfo&, int32_t alignment);

// A box, or an empty text that others stand on, as it is drawn in place of one.
bool isGround(const ExportReportObjectInfo&, const ExportSectionInfo&);
bool standsOn(const ExportReportObjectInfo&, const ExportReportObjectInfo& ground);

// The lines of a section, without such grounds.
std::vector<std::vector<const ExportReportObjectInfo*>> cellLinesOf(const ExportSectionInfo&);

}  // namespace vr
