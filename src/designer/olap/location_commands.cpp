#include "designer/olap/location_commands.h"

#include <algorithm>
#include <filesystem>

#include "database/definition/database_definition.h"
#include "designer/olap/change_cube_dialog.h"
#include "engine/grids/commands/grid_layout.h"
#include "framework/app/message.h"
#include "olap/grid/olap_grid_object.h"
#include "platform/window/message_box.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_tree.h"
#include "text_ids.h"

namespace vr {
namespace {

// What both a grid and a table name a cube by.
struct CubeLocation {
  std::string databaseName, cubeName;
  bool operator==(const CubeLocation&) const = default;
};

CubeLocation locationOf(const RDOlapCubeInfo& cube) {
  return {cube.GetTexts().databaseName, cube.GetTexts().cubeName};
}

// Only a table on a server has such a location. Where dimensions are tables, the log-on names their cube.
// A table may name the cube with its file in front: "shop.Sales" for what a grid calls "Sales".
std::optional<CubeLocation> locationOf(const DBTableEntry& table) {
  if (table.kind != DBTableEntry::Kind::Server) return {};
  const std::string& server = table.logOn.serverName;
  const std::string& cube = table.logOn.database.empty() ? table.location : table.logOn.database;
  const std::string file = std::filesystem::path(server).stem().string() + '.';
  return CubeLocation{server, cube.substr(cube.starts_with(file) ? file.size() : 0)};
}

bool confirms(CWnd* parent, uint32_t question) {
  return QMMessageBoxFmt(parent, textId::propagateSetLocation, question, MB_YESNO | MB_ICONQUESTION) == IDYES;
}

// Clears the history here, since a command that fails later would leave it, with steps that can no longer be
// undone. Whoever keeps or reads the grid's values is told before the grid has another cube.
ErrorCode moveGrid(RDOlapGridObject& grid, const RDOlapCubeInfo& cube, CWnd* parent, bool* told) {
  grid.GetReportDefinition()->GetDocument()->GetRootDocument().ClearHistory();
  grid.NotifyDependents(HintValuesOutdated);
  TellObjectChanged(grid, ChangeObjectContent);
  const ErrorCode result = grid.ChangeCube(cube);
  if (!result) return 0;
  QMReportError(result, parent);
  if (told) *told = true;
  return result;
}

// The grids that show a cube of which `isWanted` is true. Those of subreports follow as their tables do.
template <class F>
std::vector<RDOlapGridObject*> gridsOf(const RDReportDefinition& report, F&& isWanted) {
  std::vector<RDOlapGridObject*> grids;
  forEachReport(*report.GetDocument(), [&](RDReportDocument& one) {
    if (!one.GetReportDefinition()) return;
    for (RDReportObject* object : one.GetReportDefinition()->GetOlapGrids()) {
      auto& grid = static_cast<RDOlapGridObject&>(*object);
      if (const RDOlapCubeInfo* cube = grid.GetDefinition().GetCubeInfo(); cube && isWanted(*cube))
        grids.push_back(&grid);
    }
  });
  return grids;
}

bool hasTableAt(const RDReportDefinition& report, const CubeLocation& location) {
  DBTableList tables;
  report.GetDatabaseDefinition().GetTableLocations(tables);
  return std::ranges::any_of(tables.nodes, [&](const DBTableList::Node& node) {
    return node.current && locationOf(*node.current) == location;
  });
}

}  // namespace

bool hasTableIn(const RDReportDefinition& report, const RDOlapCubeInfo& cube) {
  return hasTableAt(report, locationOf(cube));
}

// ---- One grid

RDOlapGridSetLocationCommand::RDOlapGridSetLocationCommand(RDReportDocument& report,
                                                           const RDOlapGridObject& grid, CWnd* parent,
                                                           bool* told)
    : ObjectCommand(report, kNoName, grid), parent_(parent), told_(told) {}

ErrorCode RDOlapGridSetLocationCommand::Do() {
  RDOlapGridObject* grid = nullptr;
  if (auto e = findObject(grid)) return e;
  RDReportDefinition& report = GetReportDefinition();
  const Ref<RDOlapCubeInfo> before(grid->GetDefinition().GetCubeInfo());
  const Ref<RDOlapCubeInfo> chosen(askForOlapCube(parent_, report, before.get()));
  if (!chosen || (before && chosen->Matches(*before))) return QMSetError(error::userCancelled);

  ErrorCode result = moveGrid(*grid, *chosen, parent_, told_);
  if (!before) return result;
  std::vector<RDOlapGridObject*> others =
      gridsOf(report, [&](const RDOlapCubeInfo& cube) { return cube.Matches(*before); });
  std::erase(others, grid);
  if (!others.empty() && !confirms(parent_, textId::askPropagateToOtherGrids)) return result;
  for (RDOlapGridObject* other : others) result = moveGrid(*other, *chosen, parent_, told_);
  if (result || hasTableAt(report, locationOf(*before))) return result;
  return QMSetError(error::userCancelled);
}

// ---- The grids of a table that was moved

RDOlapGridPropagateLocationCommand::RDOlapGridPropagateLocationCommand(RDReportDocument& report,
                                                                       const DBTableEntry& before,
                                                                       CWnd* parent, bool* told)
    : ReportCommand(report), before_(before), parent_(parent), told_(told) {}

ErrorCode RDOlapGridPropagateLocationCommand::Check() {
  return locationOf(before_) ? 0 : QMSetError(error::notSupported);
}

ErrorCode RDOlapGridPropagateLocationCommand::Do() {
  RDReportDefinition& report = GetReportDefinition();
  const std::optional<CubeLocation> location = locationOf(before_);
  const std::vector<RDOlapGridObject*> grids =
      gridsOf(report, [&](const RDOlapCubeInfo& cube) { return locationOf(cube) == location; });
  if (grids.empty()) return 0;
  if (!confirms(parent_, textId::askPropagateToGrids)) return QMSetError(error::userCancelled);
  const Ref<RDOlapCubeInfo> chosen(
      askForOlapCube(parent_, report, grids.front()->GetDefinition().GetCubeInfo()));
  if (!chosen) return QMSetError(error::userCancelled);
  ErrorCode result = 0;
  for (RDOlapGridObject* grid : grids) result = moveGrid(*grid, *chosen, parent_, told_);
  return result;
}

}  // namespace vr
