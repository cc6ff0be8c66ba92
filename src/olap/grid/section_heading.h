// The heading of an OLAP grid: a text for each sliced dimension that it shows, in lines above the grid's body
// or left of it. In the design view the texts are the dimensions' names, on pages those of their members. It
// belongs to its grid, stands in the grid's section and takes its place from the grid.
#pragma once
#include "olap/grid_choice.h"
#include "report/objects/report_object.h"

namespace vr {

class RDOlapGridObject;

class RDOlapGridSectionHeadingObject : public RDReportObject {
 public:
  RDOlapGridSectionHeadingObject();  // Makes an empty one, to be filled by reading.
  // Makes one without texts. It stands above the grid, or is not placed at all.
  RDOlapGridSectionHeadingObject(RDOlapGridObject&, OLAPItemEntry::Placement);
  ~RDOlapGridSectionHeadingObject() override;

  OLAPItemEntry::Placement GetPlacement() const;
  size_t GetLineCount() const;

  void GetHeadingSettings(OLAPItemEntry&) const;
  // Shows these dimensions. Answers error::notSupported when the grid has no slice of one. Without `force` it
  // keeps its size while its placement stays.
  ErrorCode SetHeadingSettings(const OLAPItemEntry&, bool force);

  // ---- The grid calls these
  void LayoutLines();  // Breaks the texts into lines, from which its size comes.
  void PlaceLines();   // Puts itself and its lines into their places beside the grid.
  void RefreshAfterCubeChange();
  void RefreshAfterReconcile();
  void ClearHeadingObjects();  // those that it has kept from an older heading
  // The text object at the point; the heading itself beside them; null outside.
  RDReportObject* HitTest(Point inSection);
  // Answers the full rectangle that it would have if it, or one of its texts, grew by so much. The growth
  // becomes what there is room for.
  Rect AdjustElementSize(const RDReportObject&, Size& growth);

  // ---- Stored forms, beyond those of all report objects. The grid has its slices already.
  // Answers error::recordNotFound when the grid's record ends without a heading.
  ErrorCode LoadFromRecord(QMTSLVStream&, RDOlapGridObject&);
  ErrorCode LoadFromArchive(QMArchive&, RDOlapGridObject&);
};

}  // namespace vr
