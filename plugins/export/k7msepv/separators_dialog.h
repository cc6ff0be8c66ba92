#pragma once
#include "plugins/export/common/format_library.h"

namespace vr {

// Asks what stands between and around values. Throws kExportCancelled.
FormatOptions askForSeparators(CWnd* parent, const ExportReportInfo&, const OptionsForm&);

}  // namespace vr
