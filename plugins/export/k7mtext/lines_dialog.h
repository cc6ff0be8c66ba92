#pragma once
#include "plugins/export/common/format_library.h"

namespace vr {

// Asks how many lines a page of text has; 0: a page ends where one of the report does. Throws
// kExportCancelled.
FormatOptions askForLinesOnPage(CWnd* parent, const ExportReportInfo&, const OptionsForm&);

}  // namespace vr
