// How much room the names of groups get in a grid on pages.
//
// The design knows no names: a column is as wide as its values, and a label as a sample of names. Where one
// would be cut there, its column, or the row labels of its level, are as wide as it needs, up to kWidestName.
// Before that, the members of a cube's level lose what the heading above them says already: below "2023 Q1",
// "2023 Q1 January" is called "January".
#pragma once
#include "engine/value_grids/value_grid.h"

namespace vr {

inline constexpr int32_t kWidestName = 2 * 1440;  // twips

// Of a group that is torn between two pages, one of them may have a single row.
RoomForNames FindRoomForNames(DSValueGrid&, bool isTorn);

// What the name of a group lacks above columns that are so wide together. On one sheet there may be only some
// of the group's columns.
int32_t LackForName(const DSGridNode& column, const RoomForNames&, int32_t width);

// What the label of a row or column shows; null for a null value.
ErrorCode NameOnPage(const DSGridNode&, const RoomForNames&, Ref<DSDataValue>&);

}  // namespace vr
