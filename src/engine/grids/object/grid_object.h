// The report object that shows a grid. Its size comes from what its definition holds.
//
//   184 { 158 { ... }, switches, bands, placed position, number, counts, name }
//   parts   the lines' table   columns   rows   cells
//
//             +-----------------+
//             |  column labels  |
//   +---------+-----------------+   the origin is where the three bands meet
//   |   row   |      cells      |
//   |  labels |                 |
//   +---------+-----------------+
#pragma once
#include "engine/grids/grid_definition.h"
#include "report/objects/field_object.h"
#include "report/objects/report_object.h"

namespace vr {

class RDReportDocument;

class RDGridObject : public RDReportObject, public GridCellOwner {
 public:
  RDGridObjectDefinition& GetDefinition() const { return *definition_; }
  RDGridStyle& GetStyle() const { return definition_->GetStyle(); }
  uint8_t GetGridNumber() const { return number_; }  // no other grid of its kind in the report has it
  size_t GetGroupNumber() const;  // which group's area it stands in, from 1; 0 for other areas
  bool HasCellMargins() const;
  void SetCellMargins(bool);  // Lays nothing out.

  // ---- Layout
  virtual void Layout();  // Sizes the grid and places its rows and columns.
  bool UnifyCellSizes();  // Makes the cells of a row equally high and those of a column equally wide.
  virtual Point GetOrigin() const { return {bands_.cx, bands_.cy}; }
  virtual Rect GetBodyRect() const { return GetContentRect(); }  // without a heading beside it
  // The labels' bands as pages show them: without suppressed labels.
  virtual int32_t GetRowLabelBandWidth() const { return 0; }
  virtual int32_t GetColumnLabelBandHeight() const { return bands_.cy; }
  // The room that a line takes: 0 if the grid shows no lines, or neither the kind nor a partner is drawn.
  virtual int32_t GetGridLineWidth(GridLineKind) const;
  bool IsGridLineDrawn(GridLineKind) const;

  // ---- For clients and the design view
  struct Hit {
    VRGridObjectCursorHitType type = vrHitNothing;
    int32_t row = -1, column = -1;
    RDReportObject* object = nullptr;
  };
  virtual Hit GetCursorHitInfo(Point inSection) const;
  void RelayoutAndNotify(RDReportDocument&, bool formatChanged);
  virtual ErrorCode Pivot() { return definition_->Pivot(); }
  void CollectOrderFields(std::vector<RDFieldDefinition*>&, bool customOrder) const;

  // The object that heads an OLAP grid with the members of its other dimensions.
  virtual RDReportObject* GetLinkedHeading() const { return nullptr; }
  virtual void SetLinkedHeading(std::unique_ptr<RDReportObject>) {}

  // ---- GridCellOwner
  void ResizeCell(RDReportObject&, const Rect&) override;  // also a label or a total
  void RemoveCellObject(RDReportObject&) override;

  // ---- RDReportObject
  bool CanResize() const override { return false; }
  ErrorCode SetSection(RDSection*) override;
  void SetRect(const Rect&) override;
  void GetUsedFields(FieldCollector&, FieldWalk) const override;
  bool ContainsObject(const RDReportObject&) const override;
  bool GetObjectLocation(const RDReportObject&, ObjectLocation&) const override;
  RDReportObject* GetObjectAtLocation(const ObjectLocation&) const override;
  void InvalidateLayout() override;
  ErrorCode WriteBounds(QMTSLVStream&) override;
  bool DrawContent(QMDrawContext&, Point offset, std::optional<Color>) override;
  ErrorCode SerializeEx(QMArchive&) override;
  ErrorCode StoreToArchive(QMArchive&) override;
  ErrorCode LoadFromArchive(QMArchive&, const DataObject*, RDSection*) override;

 protected:
  RDGridObject();                     // Makes an empty one, to be filled by reading.
  explicit RDGridObject(RDSection*);  // The kind then sets its definition.
  ~RDGridObject() override;

  void PositionRowsAndColumns();
  // The lines around the three bands and between their rows and columns, in section coordinates.
  virtual void listLines(std::vector<GridLine>&) const;
  ErrorCode SaveFields(QMTSLVStream&) override;
  ErrorCode LoadFromStream(QMTSLVStream&) override;
  ErrorCode SaveParts(QMTSLVStream&) override;
  ErrorCode LoadParts(QMTSLVStream&, RDSection*) override;

  std::unique_ptr<RDGridObjectDefinition>
      definition_;  // each kind makes its own at once; never null after that
  uint8_t number_ = 0;

 private:
  Size bands_;    // the width of the row labels and the height of the column labels
  Point placed_;  // where the grid stood when its rows and columns were placed
};

}  // namespace vr
