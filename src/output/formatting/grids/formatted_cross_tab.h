// A cross-tab on one page. Its values are those of the group in whose area it stands.
#pragma once
#include "engine/grids/object/cross_tab_object.h"
#include "output/formatting/grids/formatted_grid.h"

namespace vr {

class PFFormattedCrossTabObject : public PFFormattedGridObject, public Pooled<PFFormattedCrossTabObject> {
 public:
  explicit PFFormattedCrossTabObject(RDCrossTabObject&, PFFormattedSection* = nullptr);

  ErrorCode FetchValueGrid(DSRecordReader&, Ref<DSValueGrid>&) override;

 protected:
  std::unique_ptr<PFFormattedGridObject> createPiece() const override;
  void listLines(std::vector<GridLine>&) const override;  // also those beside the grand totals

 private:
  RDCrossTabObject& crossTab() const { return static_cast<RDCrossTabObject&>(GetReportObject()); }
};

}  // namespace vr
