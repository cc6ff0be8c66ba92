// An OLAP grid on one page, with the heading above or beside it.
//
// A heading above stands on each page of the grid. If it has left no room for a row where the next page has
// no more room either, the following pages have none. One beside the grid is printed once, and the longer of
// the two goes on.
#pragma once
#include "olap/grid/olap_grid_object.h"
#include "output/formatting/grids/formatted_grid.h"
#include "output/formatting/grids/formatted_section_heading.h"

namespace vr {

class PFFormattedOlapGridObject : public PFFormattedGridObject, public Pooled<PFFormattedOlapGridObject> {
 public:
  explicit PFFormattedOlapGridObject(RDOlapGridObject&, PFFormattedSection* = nullptr);
  PFFormattedSectionHeadingObject* GetHeading() const { return heading_.get(); }  // null without one here

  void SetPosition(Point) override;
  ErrorCode Split(bool& kept, SplitRequest&) override;
  void FitToContent(QMDrawContext&) override;
  void DrawContent(QMDrawContext&, const Rect& clip, Point offset) override;
  std::vector<const PFFormattedObject*> ListObjectsWithin() const override;
  void RegisterResources(PageContentWriter&) override;

  Hit HitTest(Point inSection) const override;
  ErrorCode FetchValueGrid(DSRecordReader&, Ref<DSValueGrid>&) override;
  bool StretchesTotalHeadings() const override { return true; }
  bool SharesHeadingNode(const DSGridNode&, const DSGridNode&) const override;
  PFSplitState CreateSplitState(uint32_t row) const override;
  Point GetOrigin() const override { return origin_; }
  void AdjustForHeading(Rect&) const override;
  ErrorCode SaveHeading(PageContentWriter&, Point offset) override;
  PFFormattedObject* FindHeadingObject(const RDReportObject&) const override;

 protected:
  ErrorCode LayoutPieces(bool& dropped, const FormatRequest&) override;
  std::unique_ptr<PFFormattedGridObject> createPiece() const override;
  void coverHeading() override;

 private:
  static constexpr uint32_t kAllRows = UINT32_MAX;  // Only the heading goes on.

  RDOlapGridObject& grid() const { return static_cast<RDOlapGridObject&>(GetReportObject()); }
  RDOlapGridSectionHeadingObject& design() const { return *grid().GetHeading(); }
  bool isHeadingAbove() const { return design().GetPlacement() == OLAPItemEntry::Above; }
  ErrorCode formatWithHeadingAbove(bool& dropped, const FormatRequest&);
  ErrorCode formatWithHeadingLeft(bool& dropped, const FormatRequest&);
  ErrorCode formatHeading(bool& dropped, const FormatRequest&);

  std::unique_ptr<PFFormattedSectionHeadingObject> heading_;
  Ref<FLVariableSnapshot> headingRest_;  // What it leaves for the next page; null if it ends here.
  Point origin_;
};

}  // namespace vr
