// Commands that let the user choose another cube for OLAP grids. None can be undone. Where a grid cannot take
// the cube, or lacks dimensions there, the user is told and the other grids still get it; the last grid's
// code is the answer. `told`, which may be null, becomes true then: nobody need show the failure again.
#pragma once
#include "database/definition/table_list.h"
#include "report/commands/report_command.h"

namespace vr {

class CWnd;
class RDOlapCubeInfo;
class RDOlapGridObject;

// Whether a table of the report lies in the cube. When such a table moves, the cube's grids may follow.
bool hasTableIn(const RDReportDefinition&, const RDOlapCubeInfo&);

// Asks for the cube of one grid, and then whether the others with the same cube get it too. Answers
// error::userCancelled if no other cube is chosen. It also does so when all has moved, but no table of the
// report lies in the former cube: then there are no tables that should follow the grids.
class RDOlapGridSetLocationCommand : public ObjectCommand {
 public:
  RDOlapGridSetLocationCommand(RDReportDocument&, const RDOlapGridObject&, CWnd* parent,
                               bool* told = nullptr);
  ErrorCode Do() override;

 private:
  CWnd* parent_;
  bool* told_;
};

// Runs after a table was moved: asks whether the grids of the cube there are to follow, and for their new
// cube.
class RDOlapGridPropagateLocationCommand : public ReportCommand {
 public:
  RDOlapGridPropagateLocationCommand(RDReportDocument&, const DBTableEntry& before, CWnd* parent,
                                     bool* told = nullptr);
  ErrorCode Check() override;  // Answers error::notSupported for a table that is not on a server.
  ErrorCode Do() override;

 private:
  DBTableEntry before_;
  CWnd* parent_;
  bool* told_;
};

}  // namespace vr
