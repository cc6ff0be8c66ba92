// Commands that let the user choose another cube for OLAP grids. None can be undone. Where a grid cannot take
// it, or lacks dimensions there, the user is told and the others still get it; the last one's code is the
// answer. Then `told`, which may be null, has become true, and nobody need tell it again.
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
// error::userCancelled if none is chosen, or the same, and also when all is done but no table of the report
// lies where the grid did: then there is nothing else to move.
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
