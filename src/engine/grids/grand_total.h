#pragma once
#include "engine/grids/grid_definition.h"

namespace vr {

// Whether the grand total on an axis is left out. Where there are no groups, its row or column is the only
// one, and stays.
inline bool HidesGrandTotal(const RDGridObjectDefinition& definition, Axis axis) {
  return definition.GetGroupCount(axis) > 0 && definition.GetStyle().HidesGrandTotal(axis);
}

}  // namespace vr
