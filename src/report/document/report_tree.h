// Walks through a main report and its subreports.
#pragma once
#include <functional>
#include <type_traits>

#include "report/document/report_document.h"

namespace vr {

// Visits the report, then its subreports. `visit` answers nothing or a code; the first error ends the walk.
template <class F>
auto forEachReport(RDReportDocument& report, F&& visit) -> decltype(visit(report)) {
  if constexpr (std::is_void_v<decltype(visit(report))>) {
    visit(report);
    for (int32_t i = 0; i < report.GetSubreportCount(); ++i) forEachReport(*report.GetSubreport(i), visit);
  } else {
    if (auto e = visit(report)) return e;
    for (int32_t i = 0; i < report.GetSubreportCount(); ++i)
      if (auto e = forEachReport(*report.GetSubreport(i), visit)) return e;
    return 0;
  }
}

// Visits the data source managers of the report and its subreports. A report that is closing has none.
template <class F>
auto forEachManager(RDReportDocument& top, F&& visit) {
  using Result = std::invoke_result_t<F, DSDataSourceManager&>;
  return forEachReport(top, [&](RDReportDocument& report) {
    DSDataSourceManager* sources = report.GetDataSourceManager();
    return sources ? visit(*sources) : Result();
  });
}

// Visits the sections and objects that are members of a main report: its own, then those of its subreports.
// Their names as members begin with the prefix.
using VisitMember = std::function<void(const std::string& prefix, QMNamedObjectWithProxy&)>;
void forEachMember(const RDReportDocument&, const VisitMember&);

}  // namespace vr
