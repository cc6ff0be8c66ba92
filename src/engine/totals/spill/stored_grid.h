// The values of a cross-tab as bytes. Numbers are little-endian, of 2 bytes.
//
//   the cross-tab's place in the report's list, count of rows, count of columns
//   columns   a line each
//   rows      a line each, followed by: count of its cells   { column, summaries with their length } ...
//   marks     of each row, then of each column
//   names     a value for each column, then for each row; what a formula calls the group
//
//   line      level, value, value, marks
//   value     its length   unless that is 0: its bytes   1: no field | 0, the field's kind, its place there
//   marks     1 others | 2 spans other lines | 4 hidden
#pragma once
#include "engine/value_grids/cross_tab_grid.h"

namespace vr {

class DSCrossTabTotallerInfo;

// Grids without marks, and those without names, come from older reports.
inline constexpr uint16_t kGridVersion = 2048, kGridVersionWithMarks = 1792;

ErrorCode packGrid(const DSCrossTabGrid&, uint16_t crossTab, std::string& bytes);
// The types of its values are those of the design. Bytes that do not fit it answer error::gridNotRead.
ErrorCode unpackGrid(std::string_view bytes, uint16_t version, const DSCrossTabTotallerInfo&,
                     Ref<DSCrossTabGrid>&);

}  // namespace vr
