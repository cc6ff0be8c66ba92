/*
 * Builds a report with one chart and turns the state of its graph into bytes that tests can
 * compare. The constructor puts the chart into the report section and gives its graph the wanted
 * type; drawingOf then makes values for the engine, and picture and stored return what it draws or
 * writes.
 */
#include "charts/interface/chart_report.h"

#include "framework/draw/draw_context.h"
#include "platform/draw/bitmap.h"

namespace vr {
namespace {

// Country is added in either case, as the grid is still empty then; Name follows only if the chart
// is subdivided.
std::unique_ptr<RDValueGridDefinitionBase> gridOf(TestReport& report, bool subdivided) {
  auto grid = std::make_unique<RDDetailValueGridDefinition>(report.definition());
  for (const char* field : {"Customers.Country", "Customers.Name"})
    if (subdivided || grid->GetConditionCount() == 0)
      grid->AddConditionOptions(
          *RDDetailValueGridDefinition::BuildGroupOptions(report.field(field), report.definition(), false));
  grid->AddSummaryField(report.summary(report.field("Orders.Amount")));
  return grid;
}

RDChartObject& addChart(TestReport& report, bool subdivided) {
  RDSection& section = *report.definition().GetSection(AreaKind::Report);
  auto definition = makeRef<RDChartDefinition>(report.definition(), gridOf(report, subdivided),
                                               makeRef<RDChartStyle>(report.definition()));
  auto chart = std::make_unique<RDChartObject>(section, definition);
  // The reference is taken before the pointer is moved; the section owns the chart from then on.
  RDChartObject& added = *chart;
  section.AddObject(std::move(chart));
  return added;
}

}  // namespace

ChartReport::ChartReport(ChartTypes types, bool subdivided)
    : chart(&addChart(*this, subdivided)), style(*chart->GetChartStyle()) {
  begin(types);
}

void ChartReport::begin(ChartTypes types) {
  // The type is set first because the template is loaded for it; ApplyToGraph comes last and
  // carries the result to the graph.
  style.settings.types = types;
  style.settings.ResetAxisOptions();
  style.LoadTemplateForType();
  style.ApplyToGraph();
}

Ref<DSChartInstance> ChartReport::drawingOf(const Rows& rows) const {
  auto grid = makeRef<DSAnalysisGrid>(*chart);
  // The first row sets the number of series, so there must be at least one row. An empty value
  // leaves its cell without a number.
  for (size_t s = 0; s < rows.at(0).size(); ++s) grid->AddSeries("Series " + std::to_string(s + 1));
  for (const auto& row : rows) {
    const size_t group = grid->AddGroup("Group " + std::to_string(grid->GetGroupCount() + 1));
    for (size_t s = 0; s < row.size(); ++s)
      if (row[s]) grid->AddNumber(group, s, *row[s]);
  }
  auto drawing = makeRef<DSChartInstance>(*chart);
  drawing->SetValueGrid(std::move(grid));
  return drawing;
}

std::string ChartReport::picture() {
  // Four inches at 96 pixels each: 5760 units of kPlace on 384 pixels, or 15 to a pixel.
  constexpr int kPixels = 384;
  auto bitmap = std::make_shared<Bitmap>(kPixels, kPixels);
  CDC dc = CDC::onBitmap(bitmap);
  dc.FillSolidRect({0, 0, kPixels, kPixels}, rgb(255, 255, 255));
  QMDrawContext context(dc);
  engine.Draw(context, kPlace);
  return writePng(*bitmap);
}

std::string ChartReport::stored() {
  std::string bytes;
  must(engine.WriteGraph(bytes));
  return bytes;
}

}  // namespace vr
