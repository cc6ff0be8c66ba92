// A cross-tab on one page. Its values are those of the group in whose area it stands.
#pragma once
#include "engine/grids/object/cross_tab_object.h"
#include "framework/base/pool.h"
#include "output/formatting/grids/formatted_grid.h"

namespace vr {

class PFCrossTabGridCell : public PFGridCell, public Pooled<PFCrossTabGridCell, 8192> {
 public:
  using PFGridCell::PFGridCell;
  ErrorCode GetSummaryValue(const DSGridCell&, size_t object, Ref<DSDataValue>&) const override;
};

class PFFormattedCrossTabObject : public PFFormattedGridObject, public Pooled<PFFormattedCrossTabObject> {
 public:
  explicit PFFormattedCrossTabObject(RDCrossTabObject&, PFFormattedSection* = nullptr);

  ErrorCode FetchValueGrid(DSRecordReader&, Ref<DSValueGrid>&) override;
  std::unique_ptr<PFGridCell> CreateCell(const Rect&, const RDGridCell&, PerAxis<const DSGridNode*> nodes,
                                         PerAxis<uint16_t> place) override;

 protected:
  std::unique_ptr<PFFormattedGridObject> createPiece() const override;
  void listLines(std::vector<GridLine>&) const override;  // also those beside the grand totals

 private:
  RDCrossTabObject& crossTab() const { return static_cast<RDCrossTabObject&>(GetReportObject()); }
};

}  // namespace vr
