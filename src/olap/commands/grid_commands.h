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
  ErrorCode failure_ = 0;  // of the choice's copy
};

// Whether rows and columns change places after that. Then the heading, and how members are named, stay.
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
  ErrorCode failure_ = 0;  // of the choice's copy
};

// The same, and then gives the objects in the grid the formats of the chosen style.
class RDOlapGridFormatCommand : public FormatCrossTabGroupCommand {
 public:
  RDOlapGridFormatCommand(RDReportDocument&, const RDOlapGridObject&, const OlapGridChoice&,
                          OlapGridSides = OlapGridSides::Stay);
};

}  // namespace vr
