/*
 * Makes the changes that a move to another area brings with it. runFollowers picks at most one
 * command by the kind of the object and runs it before the move, because the old section is still
 * needed for comparison. The commands put their own changes into CommandSteps or keep the old
 * state for Undo, and they find their object anew on each run. runToWidenBases goes through the
 * whole report for percentages whose base is no longer wider, and the takeStyle functions let
 * charts renew what they derive from their data.
 */
#include "report/commands/objects/followers.h"

#include "report/bands/areas.h"
#include "report/commands/fields/sort_records.h"
#include "report/commands/objects/guided_move.h"
#include "report/commands/sections/section_options_command.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/summary_field.h"
#include "report/needs/charts.h"
#include "report/objects/field_object.h"

namespace vr {
namespace {

// Null for all but a field object that shows a percentage. One inside a text does not count here,
// though runToWidenBases does find it there.
const RDSummaryFieldDefinition* shownPercentage(const RDReportObject& object) {
  const RDFieldDefinition* field = object.IsFieldObject() ? object.GetFieldDefinition() : nullptr;
  const auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(field);
  return summary && summary->IsPercentage() ? summary : nullptr;
}

// Whether it is a percentage whose base is no wider group than its own.
bool lacksWiderBase(const RDFieldDefinition* field) {
  // Group numbers grow inwards from 0, the report. A percentage of group 2 lacks a wider base if
  // its base is 2 or 3, but not if it is 1 or 0. One of group 0 never does, as nothing is wider
  // than the report.
  const auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(field);
  return summary && summary->IsPercentage() && summary->GetGroupNumber() > 0 &&
         summary->GetPercentageBaseGroup() >= summary->GetGroupNumber();
}

ErrorCode findWithWiderBase(const RDReportDefinition& report, const RDFieldDefinition& field,
                            RDSummaryFieldDefinition*& found) {
  // The cast holds only for fields that have passed lacksWiderBase. The search names the
  // percentage's own area pair, so its group stays and only the base changes.
  const auto& percentage = static_cast<const RDSummaryFieldDefinition&>(field);
  return report.GetFieldManager().GetSummaryForGroup(percentage, percentage.GetAreaPair(), found);
}

// Gives wider bases to all percentages that one object shows, be it a field object, a text or a
// grid. Undo puts back the summaries by their indexes.
class WiderBaseCommand : public ObjectCommand {
 public:
  WiderBaseCommand(RDReportDocument& report, const RDReportObject& object)
      : ObjectCommand(report, kNoName, object) {}
  bool CanUndo() const override { return true; }
  ErrorCode Do() override {
    RDReportObject* object = nullptr;
    if (auto e = findObject(object)) return e;
    if (auto e = before_.keep(*object)) return e;
    // The list is read once. A replacement changes what an element shows, not the number or order
    // of the elements, so the indexes stay right during the loop.
    const std::vector<RDFieldDefinition*> fields = ShownFieldsOf(*object);
    for (int32_t i = 0; i < std::ssize(fields); ++i) {
      if (!lacksWiderBase(fields[i])) continue;
      RDSummaryFieldDefinition* wider = nullptr;
      if (auto e = findWithWiderBase(GetReportDefinition(), *fields[i], wider)) return e;
      // Holds the summary that was found until the object shows it.
      const FieldReference keeps(nullptr, wider);
      if (auto e = ReplaceShownField(*object, i, wider)) return e;
    }
    return 0;
  }
  ErrorCode Undo() override {
    RDReportObject* object = nullptr;
    if (auto e = findObject(object)) return e;
    return before_.restore(*object);
  }

 private:
  ShownSummaries before_;
};

// The charts in the area that show values of the grid, in the order in which they are drawn.
std::vector<RDReportObject*> chartsOfGrid(const RDArea& area, const RDReportObject& grid) {
  std::vector<RDReportObject*> charts;
  for (auto& section : area.GetSections())
    for (const auto& object : section->GetObjects()) {
      const auto* analysis = dynamic_cast<const AnalysisContents*>(object.get());
      if (analysis && analysis->GetShownGrid() == &grid) charts.push_back(object.get());
    }
  return charts;
}

}  // namespace

ErrorCode runFollowers(CommandSteps& steps, RDReportDocument& report, const RDReportObject& object,
                       const RDSection& target) {
  // Asked before the area pairs are compared, so this step also runs for a move within one pair.
  if (shownPercentage(object) && target.CanInsertSummaryField())
    return steps.run(
        std::make_unique<SummaryGroupCommand>(report, object, target.GetAreaPair()->GetGroupNumber()));
  // The header and the footer of one group are the same pair, so a chart or a grid that goes from
  // one to the other needs no follower.
  if (target.GetAreaPair() == object.GetSection()->GetAreaPair()) return 0;
  if (object.IsAnalysisObject()) return steps.run(std::make_unique<ChartAreaCommand>(report, object, target));
  if (object.IsGridObject()) return steps.run(std::make_unique<GridFollowCommand>(report, object, target));
  return 0;
}

ErrorCode runToWidenBases(CommandSteps& steps, RDReportDocument& report) {
  const RDReportDefinition& definition = *report.GetReportDefinition();
  // The commands run inside these loops. They change which fields an object shows, but add and
  // remove no objects, so the loops stay valid.
  for (const RDSection* section : definition.GetSections())
    for (const auto& object : section->GetObjects())
      if (std::ranges::any_of(ShownFieldsOf(*object), lacksWiderBase))
        if (auto e = steps.run(std::make_unique<WiderBaseCommand>(report, *object))) return e;

  // The command takes the whole order of sort fields, so all are copied even if one changes. Of
  // three with a faulty second, three copies are passed and the second has the new field. `order`
  // points to the copies, which must live until the command has run.
  std::vector<std::unique_ptr<RDSortField>> sorts;
  std::vector<const RDSortField*> order;
  bool changes = false;
  for (const auto& sort : definition.GetGroupSortFields()) {
    order.push_back(sorts.emplace_back(std::make_unique<RDSortField>(*sort)).get());
    if (!lacksWiderBase(sort->GetField())) continue;
    RDSummaryFieldDefinition* wider = nullptr;
    if (auto e = findWithWiderBase(definition, *sort->GetField(), wider)) return e;
    // Changes the copy alone. The report gets the new field through the command, so that Undo can
    // take it back.
    sorts.back()->SetField(wider);
    changes = true;
  }
  return changes ? steps.run(std::make_unique<SortGroupsCommand>(report, order)) : 0;
}

// Runs no step, one or two: first the area loses hideForDrillDown, then the section loses
// suppress. The other options are passed on as they were read.
ErrorCode runToShow(CommandSteps& steps, RDReportDocument& report, RDSection& section) {
  using enum SectionOptionsCommand::Level;
  RDSectionOptions options;
  options.Assign(section.GetArea()->GetOptions());
  if (options->hideForDrillDown) {
    options.edit().hideForDrillDown = false;
    if (auto e = steps.run(std::make_unique<SectionOptionsCommand>(report, section, options, Area))) return e;
  }
  // Starts again from the section's own options, so that nothing of the area's is carried into
  // them.
  options.Assign(section.GetDesignOptions());
  options.CopyOption(SectionOption::FreeFormPlacement, section.GetDesignOptions());  // Assign leaves it out.
  if (!options->suppress) return 0;
  options.edit().suppress = false;
  return steps.run(std::make_unique<SectionOptionsCommand>(report, section, options, Section));
}

void takeStyleFromData(RDReportObject& object) {
  if (!object.IsChartObject()) return;
  if (auto* chart = dynamic_cast<AnalysisContents*>(&object)) chart->UpdateStyleFromData();
}

void takeStylesFromData(const RDReportDefinition& report) {
  for (const RDSection* section : report.GetSections())
    for (const auto& object : section->GetObjects()) takeStyleFromData(*object);
}

// Charts that show a grid's values are objects of their own, so after the move of a grid the
// charts of the whole report are renewed.
void takeStylesAfterMove(RDReportObject& object) {
  object.IsGridObject() ? takeStylesFromData(*object.GetReportDefinition()) : takeStyleFromData(object);
}

// ---- Charts and maps

ChartAreaCommand::ChartAreaCommand(RDReportDocument& report, const RDReportObject& chart,
                                   const RDSection& target)
    : ObjectCommand(report, kNoName, chart), section_(GetSectionIndex(&target)), steps_(document) {}

ErrorCode ChartAreaCommand::Do() {
  const AnalysisContents* chart = nullptr;
  RDSection* section = GetSectionAt(section_);
  if (auto e = findObject(chart)) return e;
  if (!section) return QMSetError(error::notSupported);
  // Nothing here changes the instances. They are written now because the move comes as a later
  // step, and Undo reads them back once the object has returned.
  if (auto e = instances_.write(GetReportDefinition(),
                                [&](QMArchive& archive) { return chart->SaveInstances(archive); }))
    return e;
  return runToShow(steps_, GetDocument(), *section);
}

ErrorCode ChartAreaCommand::Undo() {
  AnalysisContents* chart = nullptr;
  if (auto e = findObject(chart)) return e;
  if (auto e = instances_.read(GetReportDefinition(),
                               [&](QMArchive& archive) { return chart->LoadInstances(archive); }))
    return e;
  return steps_.undo();
}

// ---- Grids

GridFollowCommand::GridFollowCommand(RDReportDocument& report, const RDReportObject& grid,
                                     const RDSection& target)
    : ObjectCommand(report, kNoName, grid), section_(GetSectionIndex(&target)), steps_(document) {}

ErrorCode GridFollowCommand::Do() {
  RDReportObject* grid = nullptr;
  const RDSection* target = GetSectionAt(section_);
  if (auto e = findObject(grid)) return e;
  if (!target) return QMSetError(error::notSupported);
  // Header and footer are treated apart, so that a chart keeps its side. If the grid goes to the
  // second section of a group header, charts from the old header go to that section, and charts
  // from the old footer to the first section of the new footer.
  for (bool header : {true, false}) {
    const auto& sections = target->GetAreaPair()->GetArea(header).GetSections();
    // Collected before the first move, since each move takes a chart out of the list that is
    // searched here.
    const std::vector<RDReportObject*> charts =
        chartsOfGrid(grid->GetSection()->GetAreaPair()->GetArea(header), *grid);
    if (charts.empty()) continue;
    // Charts of the header may have moved already when the footer turns out to have no section, so
    // the steps done so far are given up too.
    if (sections.IsEmpty()) return steps_.abandon(QMSetError(error::notSupported));
    const RDSection& section = target->IsHeader() == header ? *target : *sections[0];
    // Only the section changes; the position within it is asked for again. The guided move runs
    // the followers of the chart in its turn.
    for (const RDReportObject* chart : charts)
      if (auto e = steps_.run(std::make_unique<MoveResizeGuidedCommand>(
              GetDocument(), *chart,
              GuidedMoveRequest{.section = section, .position = chart->GetPosition()})))
        return e;
  }
  return 0;
}

// ---- Percentages

ErrorCode SummaryGroupCommand::Do() {
  RDFieldObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  // Asked again at each run, since the command holds only the object's place and the group, not
  // the field.
  const RDSummaryFieldDefinition* percentage = shownPercentage(*object);
  if (!percentage) return QMSetError(error::notSupported);
  // Must come before the new field is set, as Undo has no other record of the old group and base.
  if (auto e = before_.keep(*object)) return e;
  const RDReportDefinition& report = GetReportDefinition();
  RDSummaryFieldDefinition* there = nullptr;
  if (auto e = report.GetFieldManager().GetSummaryForGroup(
          *percentage, report.GetAreaPairForLevel(uint16_t(group_)), there))
    return e;
  const FieldReference keeps(nullptr, there);
  static_cast<void>(
      object->SetFieldDefinition(there));  // Only a formula that does not compile makes it fail.
  return 0;
}

ErrorCode SummaryGroupCommand::Undo() {
  RDFieldObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  return before_.restore(*object);
}

}  // namespace vr
