/*
 * Carries out and takes back changes to a grid that stands in a report section, from a plain new
 * layout to another cross-tab description. The base Do finds the grid, calls the virtual change,
 * has the section grow if the grid now reaches below it, and then tells the report. Undo first
 * takes back the section's growth and then calls takeBack. The contents command fills in these two
 * hooks and keeps the grid's state before and after its first run, so a redo restores that state
 * instead of applying the change again.
 */
#include "engine/grids/commands/grid_layout.h"

#include "engine/grids/object/cross_tab_object.h"
#include "report/bands/section.h"
#include "report/commands/objects/followers.h"
#include "report/commands/sections/section_command.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/hints.h"
#include "text_ids.h"

namespace vr {

GridLayoutCommand::GridLayoutCommand(RDReportDocument& report, const RDGridObject& grid, int32_t nameId)
    : ObjectCommand(report, nameId, grid), steps_(document) {}

ErrorCode GridLayoutCommand::Do() {
  RDGridObject* grid = nullptr;
  if (auto e = findObject(grid)) return e;
  RDSection& section = *grid->GetSection();
  // The notice is built before the change because it takes the rectangle that the grid has until
  // then.
  ObjectSectionNotice notice(*grid, &section, grid->GetFullRect(), /*hadFormulas=*/true, /*flags=*/0);
  ErrorCode failure = guarded([&] { return change(*grid); });
  // A grid that now ends at 900 in a section 700 high asks for a height of 900. One that ends at
  // 600 leaves the section alone, as sections are not shrunk here.
  if (const int32_t bottom = grid->GetFullRect().bottom; !failure && bottom > section.GetHeight())
    failure = growSection(steps_, GetDocument(), section, bottom, error::sectionNotGrown);
  if (failure) return recoverFrom(failure, document, [&] { return takeBack(*grid); });
  GetReportDefinition().Changed(ChangeObjectMoved, &notice);
  return 0;
}

ErrorCode GridLayoutCommand::Undo() {
  RDGridObject* grid = nullptr;
  if (auto e = findObject(grid)) return e;
  ObjectSectionNotice notice(*grid, grid->GetSection(), grid->GetFullRect(), /*hadFormulas=*/true,
                             /*flags=*/0);
  if (auto e = steps_.undo()) return e;
  if (auto e = guarded([&] { return takeBack(*grid); })) return e;
  GetReportDefinition().Changed(ChangeObjectMoved, &notice);
  return 0;
}

ErrorCode GridLayoutCommand::change(RDGridObject& grid) {
  grid.Layout();
  return 0;
}

// ---- What a grid shows

ErrorCode GridContentsCommand::Do() {
  RDGridObject* grid = nullptr;
  if (auto e = findObject(grid)) return e;
  if (after_) return GridLayoutCommand::Do();
  if (auto e = keep(*grid, before_)) return e;
  if (auto e = GridLayoutCommand::Do()) return e;
  // The state is gathered in a local first, because change takes a filled after_ as the sign to
  // restore instead of apply.
  State after;
  if (auto e = keep(*grid, after)) return recoverFrom(e, document, [&] { return Undo(); });
  after_ = std::move(after);
  return 0;
}

ErrorCode GridContentsCommand::keep(RDGridObject& grid, State& state) const {
  state.identity = grid.GetIdentity();
  if (auto e = state.totals.keep(grid)) return e;
  if (auto e = state.charts.keepOfGrid(grid)) return e;
  return state.layout.write(GetReportDefinition(),
                            [&](QMArchive& archive) { return grid.StoreLayout(archive); });
}

ErrorCode GridContentsCommand::change(RDGridObject& grid) {
  if (after_) return restore(grid, *after_);
  // Do reads the grid's rectangle as soon as this returns, and nothing here calls Layout, so apply
  // has to leave the grid laid out.
  TellObjectChanged(grid, ChangeObjectContent);
  if (auto e = apply(grid)) return e;
  takeStylesFromData(GetReportDefinition());
  return 0;
}

ErrorCode GridContentsCommand::takeBack(RDGridObject& grid) {
  return restore(grid, before_);
}

ErrorCode GridContentsCommand::restore(RDGridObject& grid, const State& state) const {
  TellObjectChanged(grid, ChangeObjectContent);
  if (auto e = state.layout.read(GetReportDefinition(),
                                 [&](QMArchive& archive) { return grid.LoadLayout(archive); }))
    return e;
  grid.TakeIdentity(state.identity);
  if (auto e = state.totals.restore(grid)) return e;
  if (auto e = state.charts.restore(GetReportDefinition())) return e;
  grid.NotifyDependents(HintStale);  // The summaries are new fields, which charts are to stay with.
  return 0;
}

// ---- Cross-tabs

CrossTabLayoutCommand::CrossTabLayoutCommand(RDReportDocument& report, const RDCrossTabObject& crossTab,
                                             CrossTabDescription description)
    : GridContentsCommand(report, crossTab, textId::formatCrossTab), description_(std::move(description)) {}

ErrorCode CrossTabLayoutCommand::apply(RDGridObject& grid) {
  auto& crossTab = static_cast<RDCrossTabObject&>(grid);
  RDCrossTabStyle& style = crossTab.GetStyle();
  style.ApplyDescription(description_);
  style.formats = description_.formats;  // for new groups and summaries
  // The result is held back so that the formats are emptied and the dependents told after a
  // failure too.
  const ErrorCode failure = crossTab.GetDefinition().ApplyDescription(description_);
  style.formats = {};
  crossTab.NotifyDependents(HintStale);
  return failure;
}

}  // namespace vr
