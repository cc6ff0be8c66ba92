// What stands where a row and a column of a grid meet: the objects that show the summaries.
//
//   214 { margins, position, size, row, column }
//   215 { 214 }   the field grid   216
#pragma once
#include "engine/grids/axis.h"
#include "report/objects/field_grid.h"

namespace vr {

class RDGridGroup;
class RDGridObjectDefinition;
struct ObjectInGridFmtOptions;

class RDGridCell : public QMObject {
 public:
  using Place = RDFieldGrid::Place;        // of an object in the cell
  static constexpr int32_t kMargin = 100;  // twips

  RDGridObjectDefinition* GetDefinition() const { return definition_; }
  RDGridGroup* GetRow() const { return groups_.rows; }
  RDGridGroup* GetColumn() const { return groups_.columns; }
  RDGridGroup* GetGroup(Axis axis) const { return groups_[axis]; }

  Size margins{kMargin, kMargin};
  Rect GetRect() const { return rect_; }
  Point GetPositionInCell(const RDReportObject&) const;
  ErrorCode CreateFieldObject(RDFieldDefinition&, const ObjectInGridFmtOptions*,
                              std::unique_ptr<RDFieldObjectInCrossTab>&) const;

  // ---- The objects, row by row; null past the end
  virtual size_t GetObjectCount() const = 0;
  virtual RDFieldObjectInCrossTab* GetObjectAt(size_t index) const = 0;
  virtual Place GetObjectMatrix() const = 0;  // how many rows and columns of objects there are
  RDFieldDefinition* GetFieldAt(size_t index) const;
  virtual std::optional<size_t> FindObject(const RDReportObject&) const = 0;
  virtual ErrorCode InsertField(size_t index, RDFieldDefinition&, const ObjectInGridFmtOptions*) = 0;
  ErrorCode AddField(RDFieldDefinition& field, const ObjectInGridFmtOptions* format) {
    return InsertField(GetObjectCount(), field, format);
  }
  virtual void RemoveObjectAt(size_t index) = 0;  // Deletes it.
  virtual void SwapObjects(size_t first, size_t second) = 0;

  // ---- Sizes and positions
  virtual void ComputeSize() = 0;
  virtual void SetPosition(Axis direction, int32_t) = 0;  // The objects follow.
  virtual Size GetObjectSpacing() const = 0;
  virtual void SetObjectSpacing(Size) = 0;
  // Along the rows, the objects of one row of objects get a height; along the columns, those of one column a
  // width.
  virtual void ResizeObjects(Axis, const Rect&, Place) = 0;
  virtual std::optional<Place> ResizeObjectTo(const RDReportObject&,
                                              const Rect&) = 0;  // none: it is not here
  // Raises the height to the largest line height among the other objects of that row of objects.
  virtual void MeasureObjectRow(const RDReportObject& skipped, int32_t& height, uint16_t row) const = 0;
  // The user's font for new summaries, for objects to which the style gives none. Nothing overrides it.
  virtual LogicalFont* GetDefaultFont() const;

  virtual void DrawObjects(QMDrawContext&, Point offset, std::optional<Color>) = 0;

  // ---- Stored forms
  ErrorCode SaveTSLV(QMTSLVStream&) override;     // record 214
  virtual ErrorCode LoadTSLV(QMTSLVStream&) = 0;  // the kind's record, with all that follows
  ErrorCode SerializeEx(QMArchive&) final;        // reads the older form
  virtual ErrorCode StoreToArchive(QMArchive&);   // also called WriteSize
  virtual ErrorCode LoadFromArchive(QMArchive&, RDSection*);

 protected:
  explicit RDGridCell(RDGridObjectDefinition* definition = nullptr) : definition_(definition) {}
  // Reads record 214 and takes its place there. A cell that names no row or column answers
  // error::notSupported.
  ErrorCode LoadRecord(QMTSLVStream&);
  // Reads what the kind keeps in the middle of the older form.
  virtual ErrorCode readArchivedObjects(QMArchive&) { return 0; }

  Rect rect_;

 private:
  friend class RDGridObjectDefinition;  // It gives each cell its row and its column.

  RDGridObjectDefinition* definition_;
  PerAxis<RDGridGroup*> groups_;
};

class RDCrossTabCell : public RDGridCell {
 public:
  explicit RDCrossTabCell(RDGridObjectDefinition* definition = nullptr) : RDGridCell(definition) {}

  size_t GetObjectCount() const override { return objects_.GetCellCount(); }
  RDFieldObjectInCrossTab* GetObjectAt(size_t index) const override { return objects_.GetCellByIndex(index); }
  Place GetObjectMatrix() const override { return {objects_.GetRowCount(), objects_.GetColumnCount()}; }
  std::optional<size_t> FindObject(const RDReportObject&) const override;
  ErrorCode InsertField(size_t index, RDFieldDefinition&, const ObjectInGridFmtOptions*) override;
  void RemoveObjectAt(size_t index) override;
  void SwapObjects(size_t first, size_t second) override { objects_.SwapCells(first, second); }

  void ComputeSize() override;
  void SetPosition(Axis direction, int32_t) override;
  Size GetObjectSpacing() const override { return objects_.margins; }
  void SetObjectSpacing(Size spacing) override { objects_.margins = spacing; }
  void ResizeObjects(Axis, const Rect&, Place) override;
  std::optional<Place> ResizeObjectTo(const RDReportObject&, const Rect&) override;
  void MeasureObjectRow(const RDReportObject& skipped, int32_t& height, uint16_t row) const override;
  void DrawObjects(QMDrawContext&, Point offset, std::optional<Color>) override;

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&) override;
  ErrorCode StoreToArchive(QMArchive&) override;
  ErrorCode LoadFromArchive(QMArchive&, RDSection*) override;

 protected:
  RDFieldGrid objects_;

 private:
  ErrorCode readArchivedObjects(QMArchive&) override;
};

}  // namespace vr
