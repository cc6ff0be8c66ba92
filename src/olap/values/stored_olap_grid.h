// The values of an OLAP grid as bytes: see engine/totals/spill/stored_grid.h.
#pragma once
#include <string>
#include <string_view>

#include "olap/values/olap_value_grid.h"

namespace vr {

// In the older version a grid's key is its place in the report's list, in the current one its number.
inline constexpr uint16_t kOlapGridVersion = 2049, kOlderOlapGridVersion = 1792;

ErrorCode packOlapGrid(const DSOLAPGrid&, uint16_t key, uint16_t version, std::string& bytes);
// Bytes that do not fit the grid's design answer error::gridNotRead.
ErrorCode unpackOlapGrid(std::string_view bytes, uint16_t version, RDOlapGridObject&, Ref<DSOLAPGrid>&);

}  // namespace vr
