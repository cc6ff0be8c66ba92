/*
 * Ties a value grid to the OLAP grid object it was made for, whose definition tells the field of
 * each level.
 */
#include "olap/values/olap_value_grid.h"

#include "olap/grid/olap_grid_object.h"

namespace vr {

// The bytes lie within the cell, and must not be used after it is gone.
ErrorCode DSOLAPGridCell::GetValue(const RDFieldDefinition&, const void*& bytes) const {
  bytes = IsBlank() ? nullptr : &value;
  return 0;
}

DSOLAPGrid::DSOLAPGrid(RDOlapGridObject& object) : DSValueGrid(object) {}

RDOlapGridObject& DSOLAPGrid::GetOlapGrid() const {
  return static_cast<RDOlapGridObject&>(GetGridObject());
}

RDFieldDefinition* DSOLAPGrid::GetMemberField(Axis axis, uint16_t level) const {
  return GetOlapGrid().GetDefinition().GetAt(axis, level)->GetCondition().GetConditionField();
}

std::unique_ptr<DSGridCell> DSOLAPGrid::CreateCell(DSGridNode* row, uint32_t column) {
  return std::make_unique<DSOLAPGridCell>(row, column);
}

}  // namespace vr
