#pragma once
#include "plugins/export/common/format_library.h"

namespace vr {

// Asks how many lines a page of text has. Throws kExportCancelled.
FormatOptions askForLinesOnPage(CWnd* parent, const ExportReportInfo&, const OptionsForm&);

}  // namespace vr
