// Put charts into sections, and change what they show and how they look. A command holds styles by reference,
// so a chart gets back the very one that it had.
#pragma once
#include "charts/chart/chart_definition.h"
#include "report/commands/groups/kept_charts.h"
#include "report/commands/objects/insert_object.h"

namespace vr {

class RDChartObject;

// The style suits the data already: see RDChartStyle::ApplyDataLayout. The section is shown from then on, and
// so is its area. Answers error::notSupported without a chart interface.
class InsertChartCommand : public InsertObjectCommand {
 public:
  InsertChartCommand(RDReportDocument&, std::unique_ptr<RDValueGridDefinitionBase>, Ref<RDChartStyle>,
                     const RDSection&, const Rect&);

  ErrorCode Check() override;
  ErrorCode Do() override;
  ErrorCode Undo() override;
  ErrorCode Redo() override;

 private:
  ErrorCode BuildObject(RDSection&, Rect&, std::unique_ptr<RDReportObject>&) override;

  std::unique_ptr<RDValueGridDefinitionBase> data_;  // Null once it has its chart.
  Ref<RDChartStyle> style_;
  int32_t section_;  // its index
  CommandSteps show_;
};

// Gives a chart other data and another style, as the chart expert has made them for the target section. From
// another section it moves there. Otherwise it is like InsertChartCommand.
class ChartExpertCommand : public ObjectCommand {
 public:
  enum class OwnSection { IsShown, Stays };  // A chart that does not move may leave its section hidden.
  ChartExpertCommand(RDReportDocument&, const RDChartObject&, std::unique_ptr<RDValueGridDefinitionBase>,
                     Ref<RDChartStyle>, const RDSection& target, OwnSection = OwnSection::IsShown);

  bool CanUndo() const override { return true; }
  ErrorCode Check() override;
  ErrorCode Do() override;
  ErrorCode Undo() override;
  ErrorCode Redo() override;

 private:
  struct State {
    KeptChart chart;
    Ref<RDChartStyle> style;
    ObjectLocation location;
  };
  ErrorCode keep(const RDChartObject&, State&) const;
  ErrorCode restore(const State&);
  ErrorCode change(RDChartObject&);

  std::unique_ptr<RDValueGridDefinitionBase> data_;  // Null once the chart has it.
  Ref<RDChartStyle> style_;
  int32_t target_;  // the section's index
  const OwnSection ownSection_;
  State before_, after_;
  CommandSteps steps_;
};

// Gives a chart another style, whose graph the caller has changed already. Its default titles are made anew;
// the old style comes back with the titles that it had.
class EditChartCommand : public ObjectCommand {
 public:
  EditChartCommand(RDReportDocument&, const RDChartObject&, Ref<RDChartStyle>);

  bool CanUndo() const override { return true; }
  ErrorCode Check() override;
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  Ref<RDChartStyle> old_, new_;
};

}  // namespace vr
