#pragma once
#include <string>

#include "client/Report.h"

namespace vr {

// Exports as a program does. It shows the progress unless the report is told not to.
void exportTo(const client::Report&, VRExportFormatType, const std::string& path);

}  // namespace vr
