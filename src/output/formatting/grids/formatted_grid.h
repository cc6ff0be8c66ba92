// A grid on one page, or the piece of it that fits there. What is too wide goes on in a chain of pieces to
// the right, and what is too high on the next page. Lengths are twips, and positions within a piece count
// from its top left corner.
#pragma once
#include <memory>
#include <vector>

#include "engine/grids/object/grid_lines.h"
#include "engine/value_grids/value_grid.h"
#include "output/formatting/objects/formatted_object.h"
#include "output/formatting/objects/in_grid_cell.h"

namespace vr {

class PFFormattedGridObject;
class RDGridCell;
class RDGridObject;

// One placed cell.
class PFGridCell : public GridCellValues {
 public:
  PFGridCell(PFFormattedGridObject& piece, const RDGridCell& design, PerAxis<uint32_t> nodes)
      : piece(piece), design(design), nodes(nodes) {}
  virtual ~PFGridCell() = default;

  PFFormattedGridObject& piece;
  const RDGridCell& design;
  const PerAxis<uint32_t> nodes;  // its row and column in the value grid
  Rect rect;

  ErrorCode GetCellContext(std::vector<FLNamedValue>& rowsAndColumns) const override;
  ErrorCode Format(const FormatRequest&);

  virtual size_t GetObjectCount() const = 0;
  virtual PFFormattedObject* GetObjectAt(size_t) const = 0;
  virtual void AddObject(std::unique_ptr<PFFormattedObject>) = 0;
  // What the object shows: null for no value.
  virtual ErrorCode GetSummaryValue(const DSGridCell&, size_t object, Ref<DSDataValue>&) const = 0;
};

class PFFormattedGridObject : public PFFormattedObject {
 public:
  ~PFFormattedGridObject() override;
  RDGridObject& GetGridObject() const;
  DSValueGrid* GetValueGrid() const { return values_.get(); }
  PFFormattedGridObject* GetNextPiece() const { return nextPiece_; }
  PFFormattedGridObject* GetPreviousPiece() const { return previousPiece_; }
  Size GetLaidOutSize() const { return laidOut_; }                  // without what stands beside the grid
  const std::vector<GridLine>& GetLines() const { return lines_; }  // made once, for drawing and for saving

  enum class HitPart : int8_t { Nothing = -1, Row, Column, Cell, Heading, HeadingLine };
  struct Hit {
    HitPart part = HitPart::Nothing;
    uint32_t row = 0, column = 0;
    RDReportObject* object = nullptr;
  };
  virtual Hit HitTest(Point onPage) const;

  bool IsGrid() const override { return true; }
  bool IsSimpleObject() const override { return false; }
  ErrorCode Format(bool& dropped, const FormatRequest&) override;
  ErrorCode Split(bool& kept, SplitRequest&) override;
  void DrawContent(QMDrawContext&, const Rect& clip, Point offset) override;
  void RegisterResources(PageContentWriter&) override;
  ErrorCode Save(PageContentWriter&, Point offset) override;

  // ---- What the kinds supply
  virtual ErrorCode FetchValueGrid(DSRecordReader&, Ref<DSValueGrid>&) = 0;
  virtual std::unique_ptr<PFGridCell> CreateCell(const RDGridCell&, PerAxis<uint32_t> nodes) = 0;
  virtual bool IsLevelHidden(Axis, uint16_t level) const { return false; }
  virtual bool HasStaticHeadingObjects() const {
    return true;
  }  // Empty headings show their objects all the same.
  virtual bool SharesHeadingNode(const DSGridNode&, const DSGridNode&) const { return false; }
  virtual bool StretchesTotalHeadings() const { return false; }

  // ---- For a heading that stands above or beside the grid
  virtual Point GetOrigin() const { return {}; }  // where the grid itself begins
  virtual void AdjustForHeading(Rect&) const {}   // Takes the heading's room off.
  virtual PFFormattedObject* FindHeadingObject(const RDReportObject&) const { return nullptr; }
  virtual ErrorCode SaveHeading(PageContentWriter&, Point offset) { return 0; }

 protected:
  explicit PFFormattedGridObject(RDGridObject&, PFFormattedSection* = nullptr);

  // Lays out this piece from a column of the value grid on, and all pieces to its right.
  ErrorCode LayoutPiece(bool& dropped, const FormatRequest&, uint32_t startColumn = 0);
  virtual std::unique_ptr<PFFormattedGridObject> createPiece() const = 0;  // an empty one of the same kind
  // What the next page needs to go on at that row.
  virtual std::unique_ptr<PFSplitState> CreateSplitState(uint32_t row) const;
  virtual void listLines(std::vector<GridLine>&) const;

 private:
  Ref<DSValueGrid> values_;
  std::vector<std::unique_ptr<PFGridCell>> cells_;
  std::vector<GridLine> lines_;
  PFFormattedGridObject *nextPiece_ = nullptr, *previousPiece_ = nullptr;  // the page owns them
  Size laidOut_;
};

}  // namespace vr
