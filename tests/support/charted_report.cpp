/*
 * Builds chart styles and the grids of amounts they show, and inserts both into a report grouped
 * by country and city. Styles can also go through their records alone, and the whole report
 * through its file.
 */
#include "support/charted_report.h"

#include "charts/commands/chart_commands.h"
#include "charts/data/group_value_grid.h"

namespace vr {

ChartedReport::ChartedReport() : KeptReport(6) {
  for (const char* name : {"O.Country", "O.City"}) addGroup(field(name));
}

// The path is the same at each call, so a later call writes over the file of an earlier one.
std::unique_ptr<ChartedReport> ChartedReport::reopened() {
  const std::string path = folder / "charts.rpt";
  must(document().SaveToFile(path, false));
  return std::make_unique<ChartedReport>(path);
}

// Takes groups from the outside inwards: 1 gives countries, 2 countries and their cities. There
// must be at least as many groups as conditions.
std::unique_ptr<RDValueGridDefinitionBase> ChartedReport::amounts(uint16_t conditions) {
  auto grid = std::make_unique<RDGroupValueGridDefinition>(definition());
  for (uint16_t i = 0; i < conditions; ++i)
    grid->AddConditionOptions(definition().GetGroupAreaPair(i)->GetGroupOptions());
  grid->AddSummaryField(summary(field("O.Amount"), conditions));
  return grid;
}

Ref<RDChartStyle> ChartedReport::style(ChartTypes types) const {
  // The type is set first, because the template is loaded for it. The graph gets the settings
  // last, when they are complete.
  auto made = makeRef<RDChartStyle>(definition());
  made->settings.types = types;
  made->settings.ResetAxisOptions();
  made->LoadTemplateForType();
  made->ApplyToGraph();
  return made;
}

// The style lays out the data while both are still at hand, since the command then takes them
// over. The new chart is looked up as the last object of the section; if that is no chart, the
// cast throws.
RDChartObject& ChartedReport::addChart(RDSection& section, Ref<RDChartStyle> style, uint16_t conditions) {
  std::unique_ptr<RDValueGridDefinitionBase> data = amounts(conditions);
  style->ApplyDataLayout(*data);
  must(document().SubmitCommand(std::make_unique<InsertChartCommand>(
      document(), std::move(data), std::move(style), section, Rect{100, 200, 3100, 2200})));
  return dynamic_cast<RDChartObject&>(*section.GetObjects()[section.GetObjects().GetSize() - 1]);
}

// In the order of the sections, and within each in the order of its objects. The sections keep
// owning the charts.
std::vector<RDChartObject*> ChartedReport::charts() const {
  std::vector<RDChartObject*> all;
  for (const RDSection* section : definition().GetSections())
    for (auto& object : section->GetObjects())
      if (auto* chart = dynamic_cast<RDChartObject*>(object.get())) all.push_back(chart);
  return all;
}

std::string ChartedReport::record(RDChartStyle& style) const {
  std::string bytes;
  must(write(bytes, [&](QMTSLVStream& to) { return style.SaveTSLV(to); }));
  return bytes;
}

// Takes what record() returned and makes a new style of it, so a test can compare the two.
Ref<RDChartStyle> ChartedReport::readStyle(std::string record) const {
  Ref<RDChartStyle> style;
  must(
      read(std::move(record), [&](QMTSLVStream& from) { return RDChartStyle::ReadFromStream(from, style); }));
  return style;
}

}  // namespace vr
