#pragma once
#include <string>

namespace vr {

// The type of a server as people read it: "Commands (ADO) - Shop". Reports store that of the driver for
// commands under another name, by which drivers and programs know it too.
std::string DBShownServerType(const std::string& serverType);

}  // namespace vr
