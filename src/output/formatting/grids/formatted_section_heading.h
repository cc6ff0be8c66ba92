// The heading of an OLAP grid on one page: the lines of its texts, from that on which the page goes on.
//
// A line that does not fit is cut if all of its texts there can be; then only these go on at the next page.
// Otherwise the whole line moves there.
#pragma once
#include "olap/grid/section_heading.h"
#include "output/formatting/objects/formatted_text.h"

namespace vr {

struct PFSectionHeadingRow {
  size_t line;  // of the design
  int32_t top, bottom;
  std::vector<std::unique_ptr<PFFormattedLinesObject>> cells;
};

class PFFormattedSectionHeadingObject : public PFFormattedObject {
 public:
  explicit PFFormattedSectionHeadingObject(RDOlapGridSectionHeadingObject& heading)
      : PFFormattedObject(heading) {}

  const std::vector<PFSectionHeadingRow>& GetRows() const { return rows_; }
  PFFormattedObject* HitTest(Point inSection);         // a text; the heading beside them; null outside
  PFFormattedObject* FindCell(const RDReportObject&);  // knows the heading itself too; null if it is not here

  void SetPosition(Point) override;                                // The texts move along.
  ErrorCode Format(bool& dropped, const FormatRequest&) override;  // Also called Layout.
  ErrorCode Split(bool& kept, SplitRequest&) override;
  void FitToContent(QMDrawContext&) override;
  void DrawContent(QMDrawContext&, const Rect& clip, Point offset) override;
  std::vector<const PFFormattedObject*> ListObjectsWithin() const override;
  void RegisterResources(PageContentWriter&) override;
  ErrorCode Save(PageContentWriter&, Point offset) override;

 private:
  RDOlapGridSectionHeadingObject& heading() const {
    return static_cast<RDOlapGridSectionHeadingObject&>(GetReportObject());
  }
  ErrorCode addRow(size_t line, int32_t top, const FormatRequest&);
  // Answers whether some of it goes on at the next page. If it cannot be cut, `kept` is false.
  ErrorCode cutRow(PFSectionHeadingRow&, SplitRequest&, bool& kept, bool& goesOn);
  template <class Do>
  void forEachCell(Do what) const {
    for (const PFSectionHeadingRow& row : rows_)
      for (auto& cell : row.cells) what(*cell);
  }

  std::vector<PFSectionHeadingRow> rows_;
};

}  // namespace vr
