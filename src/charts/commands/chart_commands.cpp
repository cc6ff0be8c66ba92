#include "charts/commands/chart_commands.h"

#include "charts/chart/chart_object.h"
#include "charts/interface/chart_interface.h"
#include "report/bands/section.h"
#include "report/commands/objects/followers.h"
#include "report/commands/objects/guided_move.h"
#include "report/definition/change.h"
#include "text_ids.h"

namespace vr {
namespace {

// The next drawing lays the chart out anew.
ErrorCode prepareStyle(RDChartStyle& style) {
  DSChartInterface* chart = style.SelectGraph();
  if (!chart) return QMSetError(error::notSupported);
  chart->ApplyChartStyle(style.settings);
  style.pending = style.settings.setsOptionsByItself
                      ? PendingChartWork{.placeElements = true}
                      : PendingChartWork{.measure = true, .fixAxisTitle = true};
  return 0;
}

}  // namespace

// ---- Insert

InsertChartCommand::InsertChartCommand(RDReportDocument& report,
                                       std::unique_ptr<RDValueGridDefinitionBase> data,
                                       Ref<RDChartStyle> style, const RDSection& section, const Rect& rect)
    : InsertObjectCommand(report, textId::insertChart, section, rect),
      data_(std::move(data)),
      style_(std::move(style)),
      section_(GetSectionIndex(&section)),
      show_(document) {}

ErrorCode InsertChartCommand::Check() {
  return prepareStyle(*style_);
}

ErrorCode InsertChartCommand::Do() {
  RDSection* section = GetSectionAt(section_);
  if (!section) return QMSetError(error::notSupported);
  if (auto e = runToShow(show_, GetDocument(), *section)) return e;
  const ErrorCode failure = InsertObjectCommand::Do();
  return failure ? show_.abandon(failure) : 0;
}

ErrorCode InsertChartCommand::Undo() {
  if (auto e = InsertObjectCommand::Undo()) return e;
  return show_.undo();
}

ErrorCode InsertChartCommand::Redo() {
  if (auto e = show_.redo()) return e;
  const ErrorCode failure = InsertObjectCommand::Redo();
  return failure ? show_.abandon(failure) : 0;
}

ErrorCode InsertChartCommand::BuildObject(RDSection& section, Rect&,
                                          std::unique_ptr<RDReportObject>& object) {
  if (!data_) return QMSetError(error::notSupported);
  auto definition = makeRef<RDChartDefinition>(GetReportDefinition(), std::move(data_), style_);
  object = std::make_unique<RDChartObject>(section, std::move(definition));
  return 0;
}

// ---- Change data and style

ChartExpertCommand::ChartExpertCommand(RDReportDocument& report, const RDChartObject& chart,
                                       std::unique_ptr<RDValueGridDefinitionBase> data,
                                       Ref<RDChartStyle> style, const RDSection& target,
                                       OwnSection ownSection)
    : ObjectCommand(report, textId::changeChart, chart),
      data_(std::move(data)),
      style_(std::move(style)),
      target_(GetSectionIndex(&target)),
      ownSection_(ownSection),
      steps_(document) {}

ErrorCode ChartExpertCommand::Check() {
  const RDChartObject* chart = nullptr;
  if (auto e = findObject(chart)) return e;
  if (!chart->GetDefinition() || !GetSectionAt(target_)) return QMSetError(error::notSupported);
  return prepareStyle(*style_);
}

ErrorCode ChartExpertCommand::keep(const RDChartObject& chart, State& state) const {
  if (auto e = state.chart.keep(GetReportDefinition(), chart)) return e;
  state.style = Ref<RDChartStyle>(chart.GetChartStyle());
  state.location = FindObjectSection(chart);
  return 0;
}

// The chart stands where it stood when it was kept.
ErrorCode ChartExpertCommand::restore(const State& state) {
  location_ = state.location;
  RDChartObject* chart = nullptr;
  if (auto e = findObject(chart)) return e;
  chart->GetChartDefinition()->SetChartStyle(state.style);
  if (auto e = state.chart.restore(GetReportDefinition(), *chart)) return e;
  TellObjectChanged(*chart, ChangeObjectContent);
  return 0;
}

ErrorCode ChartExpertCommand::change(RDChartObject& chart) {
  RDSection& target = *GetSectionAt(target_);
  const bool moves = &target != chart.GetSection();
  if (moves)
    if (auto e = steps_.run(std::make_unique<MoveResizeGuidedCommand>(
            GetDocument(), chart, GuidedMoveRequest{.section = target, .position = chart.GetPosition()})))
      return e;
  location_ = FindObjectSection(chart);
  if (moves || ownSection_ == OwnSection::IsShown)
    if (auto e = runToShow(steps_, GetDocument(), target)) return e;
  RDChartDefinition& definition = *chart.GetChartDefinition();
  definition.SetChartStyle(style_);
  definition.SetValueGridDefinition(std::move(data_));
  if (auto e = chart.UpdateAfterChange()) return e;
  definition.UpdateStyleFromData();
  return chart.DiscardValues();
}

ErrorCode ChartExpertCommand::Do() {
  RDChartObject* chart = nullptr;
  if (auto e = findObject(chart)) return e;
  if (!data_) return QMSetError(error::notSupported);
  if (auto e = keep(*chart, before_)) return e;
  if (auto e = guarded([&] { return change(*chart); }))
    return recoverFrom(steps_.abandon(e), document, [&] { return restore(before_); });
  TellObjectChanged(*chart, ChangeObjectContent);
  return 0;
}

ErrorCode ChartExpertCommand::Undo() {
  const RDChartObject* chart = nullptr;
  if (auto e = findObject(chart)) return e;
  if (auto e = keep(*chart, after_)) return e;
  if (auto e = steps_.undo()) return e;
  return restore(before_);
}

ErrorCode ChartExpertCommand::Redo() {
  if (auto e = steps_.redo()) return e;
  return restore(after_);
}

// ---- Change the style

EditChartCommand::EditChartCommand(RDReportDocument& report, const RDChartObject& chart,
                                   Ref<RDChartStyle> style)
    : ObjectCommand(report, textId::editChart, chart), new_(std::move(style)) {}

ErrorCode EditChartCommand::Check() {
  const RDChartObject* chart = nullptr;
  if (auto e = findObject(chart)) return e;
  if (!chart->GetDefinition()) return QMSetError(error::notSupported);
  old_ = Ref<RDChartStyle>(chart->GetChartStyle());
  return 0;
}

ErrorCode EditChartCommand::Do() {
  RDChartObject* chart = nullptr;
  if (auto e = findObject(chart)) return e;
  chart->GetChartDefinition()->SetChartStyle(new_);
  chart->UpdateStyleFromData();
  TellObjectChanged(*chart, ChangeObjectContent);
  return 0;
}

ErrorCode EditChartCommand::Undo() {
  RDChartObject* chart = nullptr;
  if (auto e = findObject(chart)) return e;
  chart->GetChartDefinition()->SetChartStyle(old_);
  TellObjectChanged(*chart, ChangeObjectContent);
  return 0;
}

}  // namespace vr
