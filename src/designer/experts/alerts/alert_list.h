// The dialog with a report's alerts.
#pragma once

namespace vr {

class CWnd;
class RDReportDocument;

// Lets the user make, change, rename and delete alerts. Each change stands in the report's history at once.
void RunAlertsDialog(CWnd* parent, RDReportDocument&);

}  // namespace vr
