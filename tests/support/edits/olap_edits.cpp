/*
 * Builds randomly drawn commands that insert an OLAP grid or format one already in the report.
 * Both start from a complete set of choices, taken from a cube's defaults or read from the grid,
 * then vary the dimensions and the look and hand the result to a command. The dimensions have to
 * change before the look, because the heading is drawn from the slices that remain. Throughout, a
 * dimension of the cube that is on neither rows nor columns must have a slice.
 */
#include "olap/commands/grid_commands.h"
#include "olap/cubes/slice_condition.h"
#include "support/edits/edits.h"
#include "support/olap_grid.h"

namespace vr {
namespace {

// Moves dimensions between rows, columns and slices. Each side keeps at least one.
void changeDimensions(const EditedReport& report, RDOlapCubeInfo& cube, Choices& choices,
                      OlapGridChoice& choice) {
  // A dimension dropped from one side gets its slice only after this loop, so it cannot move
  // straight to the other side within one call.
  for (Axis axis : kAxes) {
    RDOlapSelectionList& side = choice.dimensions[axis];
    if (side.size() > 1 && choices.oneIn(3))
      side.erase(side.begin() + choices.between(0, int32_t(side.size()) - 1));
    // An empty side takes a slice without a draw, which needs at least one slice to be there. A
    // side that already has a dimension takes one only while another slice remains.
    if (side.empty() || (choice.slices.size() > 1 && choices.oneIn(3))) {
      const auto sliced = choice.slices.begin() + choices.between(0, int32_t(choice.slices.size()) - 1);
      // The name is read before the slice is erased below, as erasing makes the iterator invalid.
      side.push_back(makeRef<RDOlapDimensionSelection>((*sliced)->GetDimensionName()));
      side.back()->firstGeneration = side.back()->lastGeneration = 1;
      choice.slices.erase(sliced);
    }
    for (const auto& selection : side)
      if (selection->dimension != "Measures" && choices.oneIn(2)) {
        // The last generation is drawn from the first one upwards, so the range is never reversed:
        // a first of 2 allows 2 or 3, a first of 1 allows 1 to 3.
        selection->firstGeneration = int16_t(choices.between(1, 2));
        selection->lastGeneration = int16_t(choices.between(selection->firstGeneration, 3));
      }
  }
  std::vector<std::string> dimensions;
  must(cube.GetDimensionNames(dimensions));
  // Restores the rule that each dimension has a place. If the rows held Time and Product and the
  // loop above dropped Product, nothing mentions Product any more, and it gets a new slice here.
  for (const std::string& dimension : dimensions) {
    const auto shows = [&](const auto& selection) {
      return selection->dimension == dimension;
    };
    if (FindSlice(choice.slices, dimension) || std::ranges::any_of(choice.dimensions.rows, shows) ||
        std::ranges::any_of(choice.dimensions.columns, shows))
      continue;
    // The slice is appended empty and filled in place through the reference that emplace_back
    // returns.
    must(RDOlapGridQualifyDimCondition::CreateForDimensionName(report.fields(), cube, dimension,
                                                               choice.slices.emplace_back()));
  }
}

void changeLook(Choices& choices, OlapGridChoice& choice) {
  choice.heading.placement = choices.between(OLAPItemEntry::None, OLAPItemEntry::Left);
  // The old heading may name dimensions that have since left the slices, so it is rebuilt from the
  // present ones. It stays empty if no slice is drawn.
  choice.heading.dimensions.clear();
  for (const auto& slice : choice.slices)
    if (choices.oneIn(2)) choice.heading.dimensions.emplace_back(nullptr, slice->GetDimensionField());
  choice.options.useAliases = choices.oneIn(2);
  choice.options.showCellMargins = choices.oneIn(2);
  choice.options.style.indentRowLabels = choices.oneIn(3);
  if (choices.oneIn(2)) choice.options.SetColour(Axis::Columns, 0, rgb(255, 240, 200));
}

std::unique_ptr<QMCommand> insertOlapGrid(EditedReport& report, Choices& choices) {
  // Built on the first call and shared by all later ones. It lasts until the program ends, so a
  // cube made from it does not outlive it.
  static const Star star;
  // The cube joins the report here, before the command exists, so each call adds one whether or
  // not its command is ever run.
  RDOlapCubeInfo& cube = report.definition().GetCubeManager().AddCube(starCube(star));
  OlapGridChoice choice;
  // Fills in the defaults first, since changeDimensions needs sides and slices to move between.
  must(ResetOlapChoices(choice, report.fields(), &cube));
  changeDimensions(report, cube, choices, choice);
  changeLook(choices, choice);
  return std::make_unique<RDOlapGridEditCommand>(report.document(), cube, choice, report.anySection(choices),
                                                 EditedReport::anyRect(choices));
}

std::unique_ptr<QMCommand> formatOlapGrid(EditedReport& report, Choices& choices) {
  const std::vector<RDReportObject*>& grids = report.definition().GetOlapGrids();
  if (grids.empty()) return nullptr;
  // The cast relies on this list holding OLAP grids and nothing else.
  const auto& grid = static_cast<const RDOlapGridObject&>(*choices.from(grids));
  OlapGridChoice choice = ReadOlapGridChoices(grid);
  // A swap goes with the choices exactly as read from the grid, so the sides trade places and
  // nothing else is asked for. Without a swap, the look is always redrawn and the dimensions half
  // of the time.
  const bool swaps = choices.oneIn(4);
  if (!swaps && choices.oneIn(2))
    changeDimensions(report, *grid.GetDefinition().GetCubeInfo(), choices, choice);
  if (!swaps) changeLook(choices, choice);
  return std::make_unique<RDOlapGridFormatCommand>(report.document(), grid, choice,
                                                   swaps ? OlapGridSides::Swap : OlapGridSides::Stay);
}

constexpr EditRow kRows[] = {
    {"insert an OLAP grid", insertOlapGrid},
    {"format an OLAP grid", formatOlapGrid},
};

}  // namespace

std::span<const EditRow> olapEdits() {
  return kRows;
}

}  // namespace vr
