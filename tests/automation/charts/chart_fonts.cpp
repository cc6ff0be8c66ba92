/*
 * Checks that the font objects a chart gives its clients stay tied to its picture, and that a
 * replaced font loses this tie. It also compares the fonts of a chart before and after the report
 * is saved and reopened.
 */
#include "client_charts.h"
#include "platform/com/font.h"

using namespace vr;
using client::GraphObject;

namespace {

double sizeOf(const ComPtr<IFontDisp>& font) {
  return client::Object(font.as<IDispatch>()).get("Size").number();
}

}  // namespace

TEST_CASE("The texts of a chart have fonts that stay connected with it") {
  ClientCharts charts;
  const GraphObject chart = charts.add(vrDetailGraph, {"{O.Country}"}, "{O.Amount}");
  const ComPtr<IFontDisp> title = chart.TitleFont();
  CHECK(chart.TitleFont() == title);
  std::string before = charts.picture();
  // The exchange stores the new picture and returns the old one, and the comparison then reads the
  // new one through the variable. Each call thus compares with the last picture.
  auto changesPicture = [&](const ComPtr<IFontDisp>& font, int32_t size) {
    client::Object(font.as<IDispatch>()).put("Size", size);
    return std::exchange(before, charts.picture()) != before;
  };
  CHECK(changesPicture(title, 24));

  // Font sizes are in ten-thousandths of a point, so 90'000 is 9 points.
  const ComPtr<IFontDisp> own = OleCreateFontIndirect({.name = "Arial", .size = {90'000}}).as<IFontDisp>();
  chart.setTitleFont(own);
  CHECK(chart.TitleFont() == own);
  // Setting the font may itself change the picture, so a new starting point is taken first.
  before = charts.picture();
  CHECK_FALSE(changesPicture(title, 30));
  CHECK(changesPicture(own, 18));
}

TEST_CASE("Fonts have whole sizes and heavy ones are bold, also after the report was saved") {
  ClientCharts charts;
  const GraphObject chart = charts.add(vrDetailGraph, {"{O.Country}"}, "{O.Amount}");
  chart.setGroupLabelFont(
      OleCreateFontIndirect({.name = "Arial", .size = {110'000}, .weight = 900}).as<IFontDisp>());
  const std::unique_ptr<ChartedReport> again = charts.reopened();
  const client::Object opened(ComPtr<IDispatch>(again->charts().at(0)->GetIDispatch(false)));
  for (const GraphObject& shown : {chart, opened.as<GraphObject>()}) {
    CHECK(sizeOf(shown.TitleFont()) == 14);
    CHECK(sizeOf(shown.SubTitleFont()) == 10);
    CHECK(sizeOf(shown.FootnoteFont()) == 8);
    CHECK(sizeOf(shown.LegendFont()) == 7);
    CHECK(sizeOf(shown.GroupLabelFont()) == 11);
    CHECK(client::Object(shown.GroupLabelFont().as<IDispatch>()).get("Bold").flag());
  }
}
