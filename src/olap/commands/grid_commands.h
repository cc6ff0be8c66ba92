// Insert and format OLAP grids, by what an expert has chosen. How they undo: engine/grids/commands.
#pragma once
#include "engine/grids/commands/format_cross_tab.h"
#include "engine/grids/commands/grid_layout.h"
#include "engine/grids/commands/insert_cross_tab.h"
#include "olap/commands/kept_choice.h"

namespace vr {

class RDOlapCubeInfo;
class RDOlapGridObject;

class RDOlapGridEditCommand : public InsertGridCommand {
 public:
  RDOlapGridEditCommand(RDReportDocument&, const RDOlapCubeInfo&, const OlapGridChoice&, const RDSection&,
                        const Rect&);
  ErrorCode Check() override { return failure_; }

 private:
  ErrorCode MakeGrid(RDSection&, std::unique_ptr<RDReportObject>&) override;

  Ref<RDOlapCubeInfo> cube_;  // its own: one of the report's would be stored for as long as this is kept
  KeptOlapChoice choice_;
  ErrorCode failure_ = 0;  // what KeptOlapChoice::Keep has answered
};

// Whether rows and columns change places once the choice is applied. If they do, the heading stays, and so
// does the use of aliases.
enum class OlapGridSides { Stay, Swap };

// Shows other dimensions, members or slices, or the same ones in another look.
class RDOlapGridChangeCommand : public GridContentsCommand {
 public:
  RDOlapGridChangeCommand(RDReportDocument&, const RDOlapGridObject&, const OlapGridChoice&,
                          OlapGridSides = OlapGridSides::Stay);
  ErrorCode Check() override { return failure_; }

 private:
  ErrorCode apply(RDGridObject&) override;

  KeptOlapChoice choice_;
  OlapGridSides sides_;
  ErrorCode failure_ = 0;  // what KeptOlapChoice::Keep has answered
};

// The same, and then gives the objects in the grid the formats of the chosen style.
class RDOlapGridFormatCommand : public FormatCrossTabGroupCommand {
 public:
  RDOlapGridFormatCommand(RDReportDocument&, const RDOlapGridObject&, const OlapGridChoice&,
                          OlapGridSides = OlapGridSides::Stay);
};

}  // namespace vr
