// Which column of a sheet an object stands in.
//
// The objects of one area make the columns: that of the records, unless somebody chose another. Further ones
// come before them only where a heading or a total would otherwise leave its values. In each row, what
// belongs to values takes their column, and the rest the nearest that is left.
#pragma once
#include <optional>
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
  using Line = std::vector<const ExportReportObjectInfo*>;

  SheetColumns(const ExportReportInfo&, const ExportSheetOptions&);

  // Places objects in a row. What begins or ends with a value of the records stands in its column; the others
  // take columns that are left, near their edge. `offset` is the left edge of the subreport around them.
  std::vector<SheetCell> place(const Line&, int32_t offset, std::set<uint16_t>& taken,
                               const std::vector<SheetCell>& records = {}) const;

  // The columns that lie below a picture. Texts there could not be read.
  std::vector<uint16_t> coveredBy(const SheetCell&) const;

  struct Column {
    int32_t left, width;  // 0: of a chart or a title, which lies over the empty columns behind it
    const ExportReportObjectInfo* object;
  };
  const std::vector<Column>& all() const { return columns_; }
  int32_t roomOf(uint16_t column) const;  // twips, up to the next one; 0: it has no width of its own
  uint16_t nearest(const ExportReportObjectInfo&, int32_t offset) const;

 private:
  void addArea(const ExportAreaInfo&);
  void addAtEdge(const ExportReportObjectInfo&);
  Column columnOf(const ExportReportObjectInfo&) const;
  void addBeforeValues(const ExportReportInfo&);
  size_t countBeforeValues(const Line&) const;
  size_t countWithoutRoom(const Line&) const;

  std::vector<SheetCell> placeHeadings(const Line&, int32_t offset, std::set<uint16_t>& taken,
                                       const std::vector<SheetCell>& records) const;
  std::vector<SheetCell> placeInOrder(const Line&, int32_t offset, std::set<uint16_t>& taken,
                                      const std::vector<SheetCell>& records) const;
  std::optional<uint16_t> columnOfValues(const ExportReportObjectInfo&, const std::vector<SheetCell>&) const;
  int32_t widthOf(uint16_t column) const;

  const bool isTabular_;
  bool titlesHaveWidth_ = true;
  std::vector<Column> columns_;
};

// The area whose objects are the values of the records. Where no details show, those of a group stand for
// them. Null: the report shows neither.
const ExportAreaInfo* areaOfRecords(const ExportReportInfo&);

// The number by which a client chooses an area of this kind; 0 if he cannot.
uint16_t areaTypeOf(ExportAreaKind);

// What a row can show: also the name of a subreport that pages show on demand only.
bool hasCell(const ExportReportObjectInfo&);

// Otherwise the objects are headings, or a title.
bool showValues(const std::vector<const ExportReportObjectInfo*>&);

bool standsAtRight(const ExportReportObjectInfo&, int32_t alignment);

// Whether a total or a heading has another width than its values, at the left, and ends with them.
bool endsWith(const ExportReportObjectInfo&, int32_t offset, const ExportReportObjectInfo& values);

// A box, or an empty text that others stand on, as it is drawn in place of one.
bool isGround(const ExportReportObjectInfo&, const ExportSectionInfo&);
bool standsOn(const ExportReportObjectInfo&, const ExportReportObjectInfo& ground);

// The lines of a section, without such grounds.
std::vector<std::vector<const ExportReportObjectInfo*>> cellLinesOf(const ExportSectionInfo&);

}  // namespace vr
