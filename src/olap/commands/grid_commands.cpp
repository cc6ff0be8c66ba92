/*
 * Inserts OLAP grids and changes those that are there. The insert and change commands put the
 * choice into a KeptOlapChoice while they are constructed, and Check answers what came of that.
 * Each run restores a fresh choice and applies it in a fixed order: rows and columns, use of
 * aliases, heading, options. In both classes choice_ must stay declared before failure_, whose
 * initializer already calls Keep on it.
 */
#include "olap/commands/grid_commands.h"

#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_object.h"
#include "report/definition/report_definition.h"
#include "text_ids.h"

namespace vr {

// ---- A new grid

RDOlapGridEditCommand::RDOlapGridEditCommand(RDReportDocument& report, const RDOlapCubeInfo& cube,
                                             const OlapGridChoice& choice, const RDSection& section,
                                             const Rect& rect)
    : InsertGridCommand(report, textId::insertOlapGrid, section, rect),
      cube_(makeRef<RDOlapCubeInfo>()),
      failure_(choice_.Keep(GetReportDefinition(), choice)) {
  cube_->InitFrom(cube);
}

// The grid is built in `made` and handed over in the last step, so after any error `grid` is
// untouched and the unfinished object is destroyed. The style is filled first because CreateNew
// takes ownership of it.
ErrorCode RDOlapGridEditCommand::MakeGrid(RDSection& section, std::unique_ptr<RDReportObject>& grid) {
  auto style = std::make_unique<RDOlapGridStyle>();
  style->ApplyOptions(choice_.GetOptions());
  style->formats = choice_.GetOptions().formats;
  std::unique_ptr<RDOlapGridObject> made = RDOlapGridObject::CreateNew(section, *cube_, std::move(style));
  if (!made) return QMSetError(error::memoryFull);
  OlapGridChoice choice;
  if (auto e = choice_.Restore(GetReportDefinition(), choice)) return e;
  RDOlapGridDefinition& definition = made->GetDefinition();
  if (auto e = definition.SetRowsAndColumns(choice.dimensions, choice.slices)) return e;
  // SetOptions sets this too, but the heading makes its texts here, from aliases or names.
  definition.SetUseAliases(choice.options.useAliases);
  if (auto e = made->SetHeadingSettings(choice.heading, /*force=*/true)) return e;
  definition.SetOptions(choice.options);
  grid = std::move(made);
  return 0;
}

// ---- A grid that is there

RDOlapGridChangeCommand::RDOlapGridChangeCommand(RDReportDocument& report, const RDOlapGridObject& grid,
                                                 const OlapGridChoice& choice, OlapGridSides sides)
    : GridContentsCommand(report, grid, textId::formatOlapGrid),
      sides_(sides),
      failure_(choice_.Keep(GetReportDefinition(), choice)) {}

// The cast relies on the constructor, which accepts nothing but an RDOlapGridObject.
ErrorCode RDOlapGridChangeCommand::apply(RDGridObject& object) {
  auto& grid = static_cast<RDOlapGridObject&>(object);
  RDOlapGridDefinition& definition = grid.GetDefinition();
  OlapGridChoice choice;
  if (auto e = choice_.Restore(GetReportDefinition(), choice)) return e;
  if (auto e = definition.SetRowsAndColumns(choice.dimensions, choice.slices)) return e;
  if (sides_ == OlapGridSides::Stay) {
    definition.SetUseAliases(choice.options.useAliases);  // before the heading, as in MakeGrid
    if (auto e = grid.SetHeadingSettings(choice.heading)) return e;
  } else {
    // SetOptions below would otherwise bring in the choice's value: if the grid shows names and
    // the choice asks for aliases, the names stay.
    choice.options.useAliases = definition.GetUseAliases();
  }
  grid.GetStyle().ApplyOptions(choice.options);
  definition.SetOptions(choice.options);
  // Pivot comes last, because the choice describes the sides before the swap: with regions chosen
  // for rows and years for columns, the years end up on the rows.
  return sides_ == OlapGridSides::Swap ? grid.Pivot() : 0;
}

RDOlapGridFormatCommand::RDOlapGridFormatCommand(RDReportDocument& report, const RDOlapGridObject& grid,
                                                 const OlapGridChoice& choice, OlapGridSides sides)
    : FormatCrossTabGroupCommand(report, textId::formatOlapGrid, grid, choice.options.formats) {
  // The base gets just the formats. The whole choice goes to the added command, which keeps a copy
  // of its own.
  Add(std::make_unique<RDOlapGridChangeCommand>(report, grid, choice, sides));
}

}  // namespace vr
