// How much wider than in the design a grid's columns are on pages, so that they show all digits.
#pragma once
#include "engine/value_grids/value_grid.h"

namespace vr {

// By column, in source order, in twips. Numbers whose format lets them be cut off ask for nothing.
std::vector<int32_t> FindRoomForValues(DSValueGrid&);

}  // namespace vr
