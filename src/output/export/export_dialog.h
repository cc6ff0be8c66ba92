// The Export dialog, in which the user chooses a format and a destination among all that are installed.
#pragma once
#include "output/export/library.h"

namespace vr {

class CWnd;

enum class ExportedPart { Report, Subreport };  // A subreport cannot be saved as a report.

// Opens on the format and destination of the request or, without them, on those that were chosen last.
// Answers whether the user pressed OK; else the request stays as it is. The export libraries must have been
// scanned.
bool ShowExportDialog(CWnd* parent, ExportedPart, ExportRequest&);

}  // namespace vr
