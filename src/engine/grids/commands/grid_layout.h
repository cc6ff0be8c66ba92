// Commands that change what a grid shows. Its section grows with it.
#pragma once
#include "engine/grids/cross_tab_description.h"
#include "report/commands/command_steps.h"
#include "report/commands/groups/kept_charts.h"
#include "report/commands/object_place.h"
#include "report/commands/report_command.h"
#include "report/commands/snapshot.h"
#include "report/needs/grids.h"

namespace vr {

class RDCrossTabObject;
class RDGridObject;

// Lays a grid out anew, after commands that have changed its objects.
class GridLayoutCommand : public ObjectCommand {
 public:
  GridLayoutCommand(RDReportDocument& report, const RDGridObject&, int32_t nameId = kNoName);

  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;

 protected:
  virtual ErrorCode change(RDGridObject&);
  virtual ErrorCode takeBack(RDGridObject& grid) { return GridLayoutCommand::change(grid); }

 private:
  CommandSteps steps_;
};

// Changes what a grid shows. Undo brings back its objects too, as they were.
class GridContentsCommand : public GridLayoutCommand {
 public:
  using GridLayoutCommand::GridLayoutCommand;
  ErrorCode Do() override;

 protected:
  virtual ErrorCode apply(RDGridObject&) = 0;

 private:
  ErrorCode change(RDGridObject&) override;
  ErrorCode takeBack(RDGridObject&) override;
  struct State {
    Snapshot layout;
    GridIdentity identity;
    ShownSummaries totals;  // in its texts
    KeptCharts charts;      // Charts lose the summary that they show when the grid does.
  };
  ErrorCode keep(RDGridObject&, State&) const;
  ErrorCode restore(RDGridObject&, const State&) const;

  State before_;
  std::optional<State> after_;  // Redo brings back the same objects, as Undo does.
};

// Gives a cross-tab another description.
class CrossTabLayoutCommand : public GridContentsCommand {
 public:
  CrossTabLayoutCommand(RDReportDocument&, const RDCrossTabObject&, CrossTabDescription);

 private:
  ErrorCode apply(RDGridObject&) override;

  CrossTabDescription description_;
};

}  // namespace vr
