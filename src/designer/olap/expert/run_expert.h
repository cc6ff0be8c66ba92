// The OLAP expert: cube, rows and columns, slices, looks, heading and chart of an OLAP grid.
//
//   ReportExpertInfo settings(&document);
//   if (RunOLAPGridExpert(parent, settings)) return BuildExpertReport(document, settings);
#pragma once
#include "designer/olap/expert/expert_data.h"

namespace vr {

class CWnd;

// Has the user make a grid, or change the first one of the report. A report that has none, and shall not get
// one, gets the standard expert. False: the user cancelled, or was told of a failure.
bool RunOLAPGridExpert(CWnd* parent, ReportExpertInfo&, const OlapExpertStart& = {});

}  // namespace vr
