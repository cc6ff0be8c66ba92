// The ODBC data sources that are registered on this machine.
#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace vr {

// A value of the data source; empty when it has none, and nothing when there is no data source of that name.
// One of the user hides the machine's with the same name.
std::optional<std::string> DBDataSourceValue(const std::string& name, std::string_view valueName);

}  // namespace vr
