// The values of one OLAP grid, for one member of each sliced dimension. Its rows and columns are the members
// of its dimensions, in the order of the cube: each after those below it, and after all of the dimensions
// within. Those of every dimension but the innermost span the others, and have no cells.
#pragma once
#include "engine/value_grids/value_grid.h"
#include "framework/base/pool.h"

namespace vr {

class DSRecordReader;
class RDOlapGridObject;

class DSOLAPGridCell : public DSGridCell, public Pooled<DSOLAPGridCell, 8192> {
 public:
  using DSGridCell::DSGridCell;
  double value = 0;  // 100 times that of the cube

  // The same for each field: a cell shows one measure. Null where there are no data.
  ErrorCode GetValue(const RDFieldDefinition&, const void*& bytes) const override;
};

class DSOLAPGrid : public DSValueGrid {
 public:
  static constexpr size_t kMostLines = 65535;  // on each side

  explicit DSOLAPGrid(RDOlapGridObject&);
  RDOlapGridObject& GetOlapGrid() const;
  // The field whose texts are the members of that level: a generation of a dimension.
  RDFieldDefinition* GetMemberField(Axis, uint16_t level) const;

  std::unique_ptr<DSGridCell> CreateCell(DSGridNode* row, uint32_t column) override;
};

// Reads the members and all cells from the cube; the reader's record tells the members of slices that follow
// fields. Answers error::cellValuesNotRead with its cause, which is error::userCancelled after a cancel.
ErrorCode ReadOlapGrid(DSRecordReader&, RDOlapGridObject&, Ref<DSOLAPGrid>&);

}  // namespace vr
