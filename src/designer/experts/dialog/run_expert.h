// The report expert: pages on which the user chooses what a report is made of.
//
//   ReportExpertInfo settings(&document);
//   if (!RunReportExpert(parent, ExpertKind::Standard, settings)) return 0;   // The report is as it was.
//   return BuildExpertReport(*settings.document, settings);
#pragma once
#include "designer/experts/report_expert_info.h"

namespace vr {

class CWnd;
class RDOlapGridObject;

// True: the user has finished, and the report has its title and its selection already. Otherwise the report
// is as it was when the settings end.
bool RunReportExpert(CWnd* parent, ExpertKind, ReportExpertInfo&);

// Runs the expert again that has made the report, or that of the grid, and builds the report anew. Cancelling
// answers error::userCancelled, and so does an OLAP grid that is to stay as it is.
//
// The report stays if nothing but its OLAP grid is to change. `change` is what the caller has to do then, by
// one step that can be undone; otherwise it is null.
ErrorCode ReenterReportExpert(CWnd* parent, RDReportDocument&, std::unique_ptr<QMCommand>& change,
                              HostDesigners = {}, RDOlapGridObject* = nullptr);

}  // namespace vr
