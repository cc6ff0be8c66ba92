// The cells of a grid as export libraries get them: a table of headings above and beside the values of the
// record at which a reader stands.
//
//            +--------+--------+-------+      a group is named in the line of its total,
//            |        |  2025  |       |      and "Total" stands one heading further in
//            |  May   | Total  | Total |
//   +--------+--------+--------+-------+
//   |  Lyon  |     12 |     12 |    12 |
//   | France |     12 |     12 |    12 |
//   | Total  |     12 |     12 |    12 |
//   +--------+--------+--------+-------+
//
// The title of a total goes on to the next heading if pages leave out the names of its own.
//
// In an OLAP grid, a member of an outer dimension is named in the last of its rows or columns, or in the
// first if totals are, and its place reaches over all of them. Older libraries get its name in each of its
// rows.
//
// Rows and columns stand as pages show them, and those that pages leave out are marked. What is described is
// lent until the next grid.
#pragma once
#include <deque>
#include <unordered_map>

#include "output/export/grid_api.h"
#include "output/export/grids/grid_place.h"
#include "output/export/layout/export_layout.h"

namespace vr {

class DSRecordReader;
class ExportRecordValues;
class RDGridCell;
class RDGridObject;
class RDOlapGridObject;

class ExportGridCells {
 public:
  ExportGridCells(const ExportLayoutSettings& settings, DSRecordReader& reader, ExportRecordValues& values)
      : reader_(reader), values_(values), objects_(settings) {}

  // The description is null for a grid without values, as in a report without records.
  ErrorCode Describe(RDGridObject&, const ExportGridLayoutEx*&);
  ErrorCode DescribeForOlder(RDGridObject&, const ExportGridLayout*&);

 private:
  struct Line {  // a row or a column
    DSGridNode* node;
    uint32_t place;      // among the values, as pages order them
    int32_t end = 0;     // A line begins where the one before it ends.
    int32_t margin = 0;  // of its cells, on both sides
  };
  struct Extent {
    int32_t begin, length;
  };
  struct CellObject {
    RDReportObject* object;
    RDFieldDefinition* summary;
    bool mayChange;  // from cell to cell
  };
  struct CellDesign {
    Size margins, size;
    std::vector<CellObject> objects;
  };
  struct Heading {
    RDReportObject* object = nullptr;  // null: nothing stands there
    const DSGridNode* node = nullptr;  // the row or column that it names
    bool isTotal = false;
  };

  ErrorCode begin(RDGridObject&);
  ErrorCode describeDimensions(RDOlapGridObject&, ExportGridLayoutEx&);
  const CellDesign& designOf(const Line& row, const Line& column);
  const ExportReportObjectInfo* objectOf(RDReportObject&, const RDGridGroup& coloured, bool mayChange,
                                         const ExportGridPlace&);
  const ExportObjectInfo* olderObjectOf(RDReportObject&);
  // The field may be null, and then has no value.
  ErrorCode valueOf(const Line& row, const Line& column, const RDFieldDefinition* summary,
                    const ExportValue*&, const void*& bytes);

  // ---- Headings. The first one of a line has its outermost group.
  size_t headingCount(Axis) const;  // at least 1
  bool hidesHeading(Axis, size_t heading) const;
  Heading headingAt(Axis, size_t line, size_t heading) const;
  Heading totalAt(Axis, const DSGridNode& line, size_t heading) const;  // of an OLAP grid
  void findNames(Axis);  // of an OLAP grid's members, see above
  // Answers where the member is named to which a line belongs, counted from 1. 0 if in the line itself.
  uint32_t namedElsewhere(Axis, size_t line, size_t place) const;
  enum class TotalText { LastElement, AllElements };  // what stands for the text object of a total
  ErrorCode textOf(const Heading&, const ExportRecord* object, TotalText, const char*& text);
  Extent extentOver(Axis, size_t firstLine, size_t lastLine) const;
  Extent extentOf(Axis, size_t line) const;
  Extent extentOfGroup(Axis, size_t line) const;  // with the rows or columns that its total sums up
  Extent extentOfOuter(Axis, size_t line, size_t heading) const;  // a member's, with all its lines

  // Answers where the row's cells belong. Those of its headings are still missing.
  ErrorCode describeRow(size_t row, const ExportGridRowEx*&, const ExportGridCellEx**& cells);
  ErrorCode describeRowHeadings(size_t row, const ExportGridCellEx** cells);
  void placeLines(size_t row, size_t column, const CellDesign&, Point firstObject);
  ErrorCode describeCell(const Line& row, const Line& column, const CellObject&, ExportGridCellEx&);
  ErrorCode describeHeadingRow(size_t heading, const ExportGridRowEx*&);
  ErrorCode describeHeading(Axis, size_t line, size_t heading, ExportGridCellEx&);
  Rect placeOf(const Heading&, Axis, size_t line, size_t heading) const;
  ErrorCode describeOlderRow(size_t row, const ExportGridRow*&);
  ErrorCode describeOlderHeadingRow(size_t heading, const ExportGridRow*&);
  ErrorCode describeOlderHeading(Axis, size_t line, size_t heading, const ExportGridCell*&);

  DSRecordReader& reader_;
  ExportRecordValues& values_;

  ExportLayout objects_;
  RecordArena arena_;
  std::deque<ExportGridPlace> places_;
  Ref<DSValueGrid> grid_;
  PerAxis<std::vector<Line>> lines_;
  std::unordered_map<const DSGridNode*, uint32_t> named_;  // the lines that name an OLAP grid's members
  PerAxis<int32_t> origin_;                                // where the first ones begin
  std::vector<int32_t> tops_;                              // of the current row, for each summary
  std::unordered_map<uint32_t, CellDesign> designs_;       // by the levels of row and column
  std::unordered_map<const RDReportObject*, const ExportReportObjectInfo*> sharedObjects_;
  std::unordered_map<const RDReportObject*, const ExportObjectInfo*> olderObjects_;
};

}  // namespace vr
