// Where a row and a column of the last dimensions meet. It holds one object, which shows the measure.
//
//   217 { 214, whether there is an object }   [the object]   218
#pragma once
#include "engine/grids/grid_cell.h"

namespace vr {

class RDOlapGridCell : public RDGridCell {
 public:
  explicit RDOlapGridCell(RDGridObjectDefinition* definition = nullptr) : RDGridCell(definition) {}
  ~RDOlapGridCell() override;

  size_t GetObjectCount() const override { return object_ != nullptr; }
  RDFieldObjectInCrossTab* GetObjectAt(size_t index) const override {
    return index ? nullptr : object_.get();
  }
  Place GetObjectMatrix() const override;
  std::optional<size_t> FindObject(const RDReportObject&) const override;
  ErrorCode InsertField(size_t index, RDFieldDefinition&, const ObjectInGridFmtOptions*) override;
  void RemoveObjectAt(size_t index) override;
  void SwapObjects(size_t, size_t) override {}

  void ComputeSize() override;
  void SetPosition(Axis direction, int32_t) override;
  Size GetObjectSpacing() const override { return spacing_; }
  void SetObjectSpacing(Size spacing) override { spacing_ = spacing; }
  void ResizeObjects(Axis, const Rect&, Place) override;
  std::optional<Place> ResizeObjectTo(const RDReportObject&, const Rect&) override;
  void MeasureObjectRow(const RDReportObject& skipped, int32_t& height, uint16_t row) const override;
  void DrawObjects(QMDrawContext&, Point offset, std::optional<Color>) override;

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&) override;
  // The clipboard form carries looks, place and size onto the object that the cell has already.
  ErrorCode StoreToArchive(QMArchive&) override;
  ErrorCode LoadFromArchive(QMArchive&, RDSection*) override;

 private:
  ErrorCode readArchivedObjects(QMArchive&) override;

  Size spacing_;  // twips, beside the margins
  std::unique_ptr<RDFieldObjectInCrossTab> object_;
};

}  // namespace vr
