#pragma once
#include "plugins/export/common/format_library.h"

namespace vr {

// Asks for the file, and where pictures go. Throws kExportCancelled.
FormatOptions askForXmlOptions(CWnd* parent, const ExportReportInfo&, const OptionsForm&);

}  // namespace vr
