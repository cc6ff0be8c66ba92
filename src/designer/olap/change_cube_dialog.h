// Chooses another cube for an OLAP grid.
#pragma once

namespace vr {

class CWnd;
class RDOlapCubeInfo;
class RDReportDefinition;

// Begins with the grid's present cube, which may be null. Answers the chosen one, which the report has from
// now on; null: the user cancelled.
RDOlapCubeInfo* askForOlapCube(CWnd* parent, RDReportDefinition&, RDOlapCubeInfo* present);

}  // namespace vr
