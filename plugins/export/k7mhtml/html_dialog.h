#pragma once
#include "plugins/export/common/format_library.h"

namespace vr {

// Asks for the file, and how pages are divided and linked. Throws kExportCancelled.
FormatOptions askForHtmlOptions(CWnd* parent, const ExportReportInfo&, const OptionsForm&);

}  // namespace vr
