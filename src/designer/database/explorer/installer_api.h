// The library that lets the user make a data source of the SQL driver. It is looked for by its name when the
// user asks for a new data source.
#pragma once
#include <cstdint>

#include "platform/base/types.h"

namespace vr {

inline constexpr char kInstallerLibrary[] = "odbccp32.dll";

// "SQLCreateDataSource": a dialog over the window, which may be 0, for a data source of this name. Without a
// name, which is null, the user gives one. Answers 0 when none was made.
using SQLCreateDataSourceEntry = int32_t(uint32_t window, const char* name);

}  // namespace vr
