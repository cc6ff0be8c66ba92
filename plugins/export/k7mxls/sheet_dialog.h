#pragma once
#include "plugins/export/common/format_library.h"

namespace vr {

// Asks how the report becomes rows and columns. Throws kExportCancelled.
FormatOptions askForSheetOptions(CWnd* parent, const ExportReportInfo&, const OptionsForm&);

}  // namespace vr
