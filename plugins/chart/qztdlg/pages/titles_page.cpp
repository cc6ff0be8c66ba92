/*
 * Ties the text fields of a dialog page to the titles of a chart's graph. Each field gets a getter
 * and a setter that work on the graph itself, so the page keeps no copy of the titles. What the
 * chart's type has no place for is greyed out.
 */
#include "plugins/chart/qztdlg/pages/titles_page.h"

namespace vr::chartDialogs {

using namespace chartBridge;

TitlesPage::TitlesPage(EditedChart& chart) : ChartPage(kTemplate, chart) {
  auto bindTitle = [&](uint16_t control, const auto& get, const auto& set) {
    // The bindings copy this pointer, so the graph must stay the same object while the page is in
    // use.
    ChartGraph* graph = chart.graph();
    bindText(control, {[=] {
                         // A getter that leaves the pointer alone yields an empty title.
                         const char* text = "";
                         get(graph, &text);
                         return std::string(text);
                       },
                       [=](const std::string& text) {
                         set(graph, text.c_str());
                       }});
  };
  bindTitle(kTitle, GetGraphTitle, SetGraphTitle);
  bindTitle(kSubtitle, GetGraphSubTitle, SetGraphSubTitle);
  bindTitle(kFootnote, GetGraphFootNote, SetGraphFootNote);
  bindTitle(kGroups, GetGraphGroupsTitle, SetGraphGroupsTitle);
  bindTitle(kData, GetGraphY1AxisTitle, [look = chart.look()](ChartGraph* graph, const char* text) {
    SetGraphY1AxisTitle(graph, text);
    if (IsThreeD(look.type())) SetGraphY2AxisTitle(graph, text);  // It stands on both walls.
  });
  bindTitle(kSecondData, GetGraphY2AxisTitle, SetGraphY2AxisTitle);
  bindTitle(kSeries, GetGraphSeriesTitle, SetGraphSeriesTitle);
}

void TitlesPage::UpdateControls() {
  const ChartTypeCode type = chart_.type();
  enable(kData, !IsPie(type));
  enable(kSecondData, HasSecondDataAxis(type));
  enable(kSeries, IsThreeD(type));
}

}  // namespace vr::chartDialogs
