/*
 * Translates between the fields that a client names and the layout by which a chart shows groups
 * of a cross-tab. A table ties a layout to the first group it shows and to the one that may divide
 * it. Reading looks up the present layout and fetches its fields; showing and hiding pick another
 * layout and set whether it is subdivided.
 */
#include "automation/charts/cross_tab_conditions.h"

#include "engine/grids/object/cross_tab_object.h"

namespace vr {
namespace {

struct GroupPlace {
  Axis axis;
  size_t group;  // from 0, the outermost
};
// Which groups a chart shows with a layout: the first one, and the one that divides it.
struct LayoutOfGroups {
  GridLayout layout;
  GroupPlace first, second;
};
// The order counts, because showGroup() takes the first row that fits. Rows and RowsByColumns both
// begin with the outermost row, and the plain layout of one axis has to win when nothing is shown
// yet.
constexpr LayoutOfGroups kLayouts[] = {
    {GridLayout::Rows, {Axis::Rows, 0}, {Axis::Rows, 1}},
    {GridLayout::Columns, {Axis::Columns, 0}, {Axis::Columns, 1}},
    {GridLayout::RowsByColumns, {Axis::Rows, 0}, {Axis::Columns, 0}},
    {GridLayout::ColumnsByRows, {Axis::Columns, 0}, {Axis::Rows, 0}},
};

// Answers null when the grid has no cross-tab, or the cross-tab has no group at that place, so a
// layout may name a second group that does not exist.
RDFieldDefinition* fieldAt(const RDCrossTabValueGridDefinition& grid, GroupPlace place) {
  const RDCrossTabObject* crossTab = grid.GetCrossTabObject();
  const RDGroupOptions* options =
      crossTab ? crossTab->GetDefinition().GetGroupOptions(place.axis, place.group) : nullptr;
  return options ? options->GetConditionField() : nullptr;
}

const LayoutOfGroups* layoutOf(const RDCrossTabValueGridDefinition& grid) {
  const auto row = std::ranges::find(kLayouts, grid.GetLayoutMode(), &LayoutOfGroups::layout);
  return row == std::end(kLayouts) ? nullptr : row;
}

}  // namespace

std::vector<RDFieldDefinition*> shownGroups(const RDCrossTabValueGridDefinition& grid) {
  const LayoutOfGroups* layout = layoutOf(grid);
  if (!layout) return {};
  std::vector<RDFieldDefinition*> fields{fieldAt(grid, layout->first)};
  if (grid.IsSubdivided()) fields.push_back(fieldAt(grid, layout->second));
  // Missing groups are dropped, so the answer holds from zero to two fields, none of them null.
  std::erase(fields, nullptr);
  return fields;
}

Status showGroup(RDCrossTabValueGridDefinition& grid, const RDFieldDefinition& field) {
  // Without a layout the field becomes the first group, else the second beside the first that is there.
  const LayoutOfGroups* before = layoutOf(grid);
  for (const LayoutOfGroups& row : kLayouts) {
    // With the outermost row shown first, the rows of the table left to try are Rows, which wants
    // the second row group, and RowsByColumns, which wants the outermost column. A field that
    // divides already is replaced by the new one.
    if (before && (row.first.axis != before->first.axis || fieldAt(grid, row.second) != &field)) continue;
    if (!before && fieldAt(grid, row.first) != &field) continue;
    grid.SetLayoutMode(row.layout);
    grid.SetSubdivided(before != nullptr);
    return {};
  }
  return QMSetError(error::invalidCrossTabField);
}

Status hideGroup(RDCrossTabValueGridDefinition& grid, size_t hidden) {
  // The caller has to make sure that a group is shown, for GridLayout::None has no row in the
  // table.
  const LayoutOfGroups& layout = *layoutOf(grid);
  const bool divides = grid.IsSubdivided();
  // Hiding 0 leaves the second group, and any other number leaves the first. Under Rows, hiding 0
  // would leave row group 1, which is refused; under RowsByColumns it leaves column group 0, and
  // the layout becomes Columns.
  const GroupPlace left = hidden ? layout.first : layout.second;
  // What stays must be an outermost group.
  if (divides && left.group) return QMSetError(error::invalidCrossTabField);
  grid.SetSubdivided(false);
  grid.SetLayoutMode(!divides                  ? GridLayout::None
                     : left.axis == Axis::Rows ? GridLayout::Rows
                                               : GridLayout::Columns);
  return {};
}

}  // namespace vr
