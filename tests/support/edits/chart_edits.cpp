/*
 * Builds chart commands for the test report out of drawn choices: inserting a chart, giving one
 * new data, or changing only its look. Each builder first draws a chart, a section or both and
 * returns null when the draw gives nothing usable. The section then decides what data fits:
 * `anyData` takes a cross-tab, the groups below the section, or the detail records, and `anyStyle`
 * supplies the look. Callers reach the builders through the table that `chartEdits` returns.
 */
#include "charts/chart/chart_object.h"
#include "charts/commands/chart_commands.h"
#include "charts/data/cross_tab_value_grid.h"
#include "charts/data/detail_value_grid.h"
#include "charts/data/group_value_grid.h"
#include "engine/grids/object/cross_tab_object.h"
#include "support/edits/edits.h"

namespace vr {
namespace {

constexpr const char* kConditionFields[] = {"Customers.Country", "Orders.Date", "Orders.Shipped"};
constexpr const char* kValueFields[] = {"Orders.Amount", "Orders.Quantity"};
constexpr ChartTypes kTypes[] = {
    {ChartType::Bar, ChartSubtype::Bars},        {ChartType::Line, ChartSubtype::MarkedLines},
    {ChartType::Pie, ChartSubtype::Pie},         {ChartType::Riser, ChartSubtype::Risers},
    {ChartType::Scatter, ChartSubtype::Scatter},
};

using Data = std::unique_ptr<RDValueGridDefinitionBase>;

// The groups right below the section's.
Data groupData(EditedReport& report, Choices& choices, uint16_t level) {
  // Needs `level` to be below the number of groups, which `anyData` checks; otherwise the range
  // would be 1 to 0. With three groups and a section at level 1, min(3 - 1, 2) lets one or two
  // groups be shown.
  const uint16_t shown =
      uint16_t(choices.between(1, std::min(report.definition().GetNumberOfGroups() - level, 2)));
  auto data = std::make_unique<RDGroupValueGridDefinition>(report.definition());
  for (uint16_t i = 0; i < shown; ++i)
    data->AddConditionOptions(report.definition().GetGroupAreaPair(uint16_t(level + i))->GetGroupOptions());
  // Group pairs count from 0 but summary levels from 1, as level 0 is the whole report. At level 1
  // with two groups shown, the pairs are 1 and 2 and the innermost level is 3.
  const uint16_t innermost = level + shown;
  for (int32_t i = choices.between(1, 2); i > 0; --i) {
    RDFieldDefinition& value = report.anyValue(choices, kValueFields, EditedReport::Values::Numbers);
    RDSummaryFieldDefinition* summary = &report.summary(value, innermost);
    // One summary in three becomes a percentage of the same value's summary at an outer level.
    // `innermost` is at least 1, so there is always an outer level to draw, if only 0, the whole
    // report.
    if (choices.oneIn(3))
      must(report.fields().GetGroupSummaryField(
          report.definition().GetAreaPairForLevel(innermost),
          {summary, vrSTDPercentage, &report.summary(value, uint16_t(choices.between(0, innermost - 1)))},
          summary));
    data->AddSummaryField(*summary);
  }
  return data;
}

// Charts the records themselves, so it works in sections with no group below them. One time in
// four each record stands for itself and no condition fields are added; otherwise one or two
// fields group the records. Either way one or two numeric summaries follow.
Data detailData(EditedReport& report, Choices& choices) {
  auto data = std::make_unique<RDDetailValueGridDefinition>(report.definition());
  if (choices.oneIn(4))
    data->SetForEachRecord(true);
  else
    for (int32_t i = choices.between(1, 2); i > 0; --i)
      data->AddConditionOptions(*RDDetailValueGridDefinition::BuildGroupOptions(
          report.anyValue(choices, kConditionFields), report.definition(), choices.oneIn(2)));
  for (int32_t i = choices.between(1, 2); i > 0; --i) {
    // The summary belongs to the chart and not to a group, hence the null where an area pair would
    // stand. Its value type is worked out before the report's fields adopt it, and the data then
    // refers to the adopted object.
    auto summary = std::make_unique<RDSummaryFieldDefinition>(
        &report.fields(), SummaryLocation::AnalysisObject, nullptr,
        SummaryOperands{&report.anyValue(choices, kValueFields, EditedReport::Values::Numbers)});
    must(summary->UpdateValueType());
    data->AddSummaryField(
        static_cast<RDSummaryFieldDefinition&>(report.fields().AdoptUnlisted(std::move(summary))));
  }
  return data;
}

// Falls through from one source to the next, so it always yields data. With one usable cross-tab
// in the report, it is taken one time in six: a third for trying, then a half for that object. A
// section at level 2 of a report with two groups has none below it and gets detail data.
Data anyData(EditedReport& report, Choices& choices, const RDSection& section) {
  const uint16_t level = uint16_t(section.GetAreaPair()->GetGroupNumber());
  if (choices.oneIn(3))
    for (RDReportObject* object : report.objects())
      if (auto* crossTab = dynamic_cast<RDCrossTabObject*>(object);
          crossTab && crossTab->GetDefinition().GetSummaryCount() && choices.oneIn(2))
        return std::make_unique<RDCrossTabValueGridDefinition>(
            report.definition(), *crossTab, 0,
            choices.oneIn(2) ? GridLayout::Rows : GridLayout::ColumnsByRows, choices.oneIn(2));
  return level < report.definition().GetNumberOfGroups() && choices.oneIn(2)
             ? groupData(report, choices, level)
             : detailData(report, choices);
}

// Given `like`, it starts from a copy, so settings not drawn here stay as they were in that chart;
// without it, from the report's defaults. The changes go to the new style and not to the chart's
// own.
Ref<RDChartStyle> anyStyle(EditedReport& report, Choices& choices, RDChartStyle* like = nullptr) {
  auto style = like ? makeRef<RDChartStyle>(*like) : makeRef<RDChartStyle>(report.definition());
  style->DetachGraph();
  style->settings.types = choices.from(kTypes);
  // Comes after the types are set, so that the axis options are not left over from the type that
  // `like` had.
  style->settings.ResetAxisOptions();
  if (choices.oneIn(2)) style->settings.title(ChartText::Title) = {"Sales of \"Süd\"", false};
  if (choices.oneIn(3)) style->settings.font(ChartText::Legend).weight = 700;
  style->settings.setsOptionsByItself = choices.oneIn(2);
  return style;
}

// One in which a chart may stand.
RDSection* sectionForChart(EditedReport& report, Choices& choices) {
  // Draws once and does not search on, so null means only that this section cannot hold a chart,
  // not that the report has none that can.
  RDSection& section = report.anySection(choices);
  return section.CanInsertSummaryField() ? &section : nullptr;
}

// Null when the report has no chart, as there is then nothing to draw from.
RDChartObject* anyChart(EditedReport& report, Choices& choices) {
  std::vector<RDChartObject*> charts;
  for (RDReportObject* object : report.objects())
    if (auto* chart = dynamic_cast<RDChartObject*>(object)) charts.push_back(chart);
  return charts.empty() ? nullptr : choices.from(charts);
}

std::unique_ptr<QMCommand> insertChart(EditedReport& report, Choices& choices) {
  const RDSection* section = sectionForChart(report, choices);
  if (!section) return nullptr;
  return std::make_unique<InsertChartCommand>(report.document(), anyData(report, choices, *section),
                                              anyStyle(report, choices), *section,
                                              EditedReport::anyRect(choices));
}

// The section is drawn independently of the chart, so it may be another one than the chart stands
// in. The data is chosen to fit that new section, while the look starts from the chart's present
// style.
std::unique_ptr<QMCommand> changeChart(EditedReport& report, Choices& choices) {
  const RDChartObject* chart = anyChart(report, choices);
  const RDSection* section = sectionForChart(report, choices);
  if (!chart || !section) return nullptr;
  return std::make_unique<ChartExpertCommand>(report.document(), *chart, anyData(report, choices, *section),
                                              anyStyle(report, choices, chart->GetChartStyle()), *section);
}

// Needs no section, since data and place stay as they are.
std::unique_ptr<QMCommand> editChart(EditedReport& report, Choices& choices) {
  const RDChartObject* chart = anyChart(report, choices);
  if (!chart) return nullptr;
  return std::make_unique<EditChartCommand>(report.document(), *chart,
                                            anyStyle(report, choices, chart->GetChartStyle()));
}

constexpr EditRow kRows[] = {
    {"insert a chart", insertChart},
    {"change a chart's data", changeChart},
    {"change a chart's look", editChart},
};

}  // namespace

std::span<const EditRow> chartEdits() {
  return kRows;
}

}  // namespace vr
