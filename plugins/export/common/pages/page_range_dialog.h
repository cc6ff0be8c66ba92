#pragma once
#include "plugins/export/common/format_library.h"

namespace vr {

// Asks which pages to export. Throws kExportCancelled.
FormatOptions askForPageRange(CWnd* parent, const ExportReportInfo&, const OptionsForm&);

}  // namespace vr
