#pragma once
#include "plugins/export/common/format_library.h"

namespace vr {

// Both dialogs ask how values look and whether columns have names, the second also what stands between and
// around values. They throw kExportCancelled.
FormatOptions askForValueLines(CWnd* parent, const ExportReportInfo&, const OptionsForm&);
FormatOptions askForSeparators(CWnd* parent, const ExportReportInfo&, const OptionsForm&);

}  // namespace vr
