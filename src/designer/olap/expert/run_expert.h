// The OLAP expert: cube, rows and columns, slices, looks, heading and chart of an OLAP grid.
//
//   ReportExpertInfo settings(&document);
//   if (RunOLAPGridExpert(parent, settings)) return BuildExpertReport(document, settings);
#pragma once
#include <string>

#include "olap/cubes/cube_info.h"

namespace vr {

class CWnd;
class ReportExpertInfo;

// A cube that the caller knows already. The expert opens it at once.
struct OlapExpertStart {
  std::string databaseName, databaseType;
  std::string connectionString;  // scrambled or not
};

// Has the user make a grid, or change the first one of the report. A report that has others contents and no
// grid gets the standard expert. False: the user cancelled, or was told of a failure.
bool RunOLAPGridExpert(CWnd* parent, ReportExpertInfo&, const OlapExpertStart& = {});

}  // namespace vr
