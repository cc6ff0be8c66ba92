#include "engine/grids/commands/grid_layout.h"

#include "engine/grids/object/cross_tab_object.h"
#include "report/bands/section.h"
#include "report/commands/sections/section_command.h"
#include "report/definition/report_definition.h"
#include "text_ids.h"

namespace vr {
namespace {

void tellContent(RDReportObject& object) {
  ReportObjectNotice notice(object);
  object.GetReportDefinition()->Changed(ChangeObjectContent, &notice);
}

}  // namespace

GridLayoutCommand::GridLayoutCommand(RDReportDocument& report, const RDGridObject& grid, int32_t nameId)
    : ObjectCommand(report, nameId, grid), steps_(document) {}

ErrorCode GridLayoutCommand::Do() {
  RDGridObject* grid = nullptr;
  if (auto e = findObject(grid)) return e;
  RDSection& section = *grid->GetSection();
  ObjectSectionNotice notice(*grid, &section, grid->GetFullRect(), true, 0);
  ErrorCode failure = guarded([&] { return change(*grid); });
  if (const int32_t bottom = grid->GetFullRect().bottom; !failure && bottom > section.GetHeight())
    failure = growSection(steps_, GetDocument(), section, bottom, error::sectionNotGrown);
  if (failure) return recoverFrom(failure, document, [&] { return takeBack(*grid); });
  GetReportDefinition().Changed(ChangeObjectMoved, &notice);
  return 0;
}

ErrorCode GridLayoutCommand::Undo() {
  RDGridObject* grid = nullptr;
  if (auto e = findObject(grid)) return e;
  ObjectSectionNotice notice(*grid, grid->GetSection(), grid->GetFullRect(), true, 0);
  if (auto e = steps_.undo()) return e;
  if (auto e = guarded([&] { return takeBack(*grid); })) return e;
  GetReportDefinition().Changed(ChangeObjectMoved, &notice);
  return 0;
}

ErrorCode GridLayoutCommand::change(RDGridObject& grid) {
  grid.Layout();
  return 0;
}

// ---- Cross-tabs

CrossTabLayoutCommand::CrossTabLayoutCommand(RDReportDocument& report, const RDCrossTabObject& crossTab,
                                             CrossTabDescription description)
    : GridLayoutCommand(report, crossTab, textId::formatCrossTab), description_(std::move(description)) {}

ErrorCode CrossTabLayoutCommand::Do() {
  RDCrossTabObject* crossTab = nullptr;
  if (auto e = findObject(crossTab)) return e;
  if (after_) return GridLayoutCommand::Do();
  if (auto e = keep(*crossTab, before_)) return e;
  if (auto e = GridLayoutCommand::Do()) return e;
  State after;
  if (auto e = keep(*crossTab, after)) return recoverFrom(e, document, [&] { return Undo(); });
  after_ = std::move(after);
  return 0;
}

ErrorCode CrossTabLayoutCommand::keep(RDCrossTabObject& crossTab, State& state) const {
  state.identity = crossTab.GetIdentity();
  return state.layout.write(GetReportDefinition(),
                            [&](QMArchive& archive) { return crossTab.StoreLayout(archive); });
}

ErrorCode CrossTabLayoutCommand::change(RDGridObject& grid) {
  auto& crossTab = static_cast<RDCrossTabObject&>(grid);
  if (after_) return restore(crossTab, *after_);
  tellContent(crossTab);
  RDCrossTabStyle& style = crossTab.GetStyle();
  style.ApplyDescription(description_);
  style.formats = description_.formats;  // for new groups and summaries
  const ErrorCode failure = crossTab.GetDefinition().ApplyDescription(description_);
  style.formats = {};
  return failure;
}

ErrorCode CrossTabLayoutCommand::takeBack(RDGridObject& grid) {
  return restore(static_cast<RDCrossTabObject&>(grid), before_);
}

ErrorCode CrossTabLayoutCommand::restore(RDCrossTabObject& crossTab, const State& state) const {
  tellContent(crossTab);
  if (auto e = state.layout.read(GetReportDefinition(),
                                 [&](QMArchive& archive) { return crossTab.LoadLayout(archive); }))
    return e;
  crossTab.TakeIdentity(state.identity);
  return 0;
}

}  // namespace vr
