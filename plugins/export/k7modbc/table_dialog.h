#pragma once
#include "plugins/export/common/format_library.h"

namespace vr {

// Asks where the new table shall lie. Throws kExportCancelled.
FormatOptions askForTable(CWnd* parent, const ExportReportInfo&, const OptionsForm&);

}  // namespace vr
