/*
 * Formats small reports with charts and checks what a formatted chart prints, what it answers for
 * a point and how it is split between pages. The fixture places charts in sections and formats up
 * to a wanted page, from which a helper picks the first chart. Another helper asks a question at a
 * grid of points over the chart, so that the expected texts need no coordinates of bars. The
 * charts are added before a page is requested, since that is when the records are read.
 */
#include "output/formatting/analysis/formatted_chart.h"

#include <set>

#include "output/formatting/formatter.h"
#include "report/objects/object_format.h"
#include "support/charted_report.h"
#include "support/read_report.h"

using namespace vr;

namespace {

struct ChartPages : ChartedReport {
  // A chart at the top of the section, which has room for it.
  RDChartObject& chartIn(AreaKind kind, uint16_t conditions = 1) {
    section(kind).SetHeight(5000);
    RDChartObject& chart = addChart(section(kind), style(), conditions);
    chart.SetRect({0, 0, 6000, 4500});
    return chart;
  }
  // Each call reads the records again, into a source that lives as long as the fixture. The page
  // is then taken from the formatter's cache.
  Ref<PFFormattedPage> page(uint32_t number, Size paper = PageWords::kPaper) {
    must(readReport(document(), source_));
    PFReportFormatter* formatter = nullptr;
    must(PFReportFormatter::FindOrCreate(*source_, nullptr, formatter));
    must(PFPageBuilder(*formatter, PageMargins{}, words.context()).FormatUpToPage(number, paper));
    return formatter->GetCachedPage(number);
  }

 private:
  DataSourceUse source_;
};

// The result is a reference into the page, so the caller must hold the page while using it. A page
// without a chart throws, which fails the test.
PFFormattedChartObject& chartOn(const PFFormattedPage& page) {
  for (auto& section : page.GetSections())
    for (auto& object : section->GetObjects())
      if (auto* chart = dynamic_cast<PFFormattedChartObject*>(object.get())) return *chart;
  throw std::out_of_range("no chart");
}

// What `ask` answers for the points of the chart, each text once.
template <class F>
std::string answersOf(const PFFormattedChartObject& chart, F&& ask) {
  // The set drops repeats and sorts, so expected texts stand in alphabetical order, not in the
  // order of the bars.
  std::set<std::string> all;
  // The chart's rectangle is relative to its section. Moved by the section's origin, it gives
  // points as the chart's questions expect them.
  const Rect box = chart.GetRect().moved(chart.GetSectionOrigin());
  // A chart of 6000 by 4500 is asked at 100 by 30 points, 3000 in all. A bar narrower than 60 or
  // lower than 150 could slip between them.
  for (int32_t y = box.top; y < box.bottom; y += 150)
    for (int32_t x = box.left; x < box.right; x += 60)
      if (const std::string answer = ask(Point{x, y}); !answer.empty()) all.insert(answer);
  std::string text;
  for (const std::string& answer : all) text += (text.empty() ? "" : ", ") + answer;
  return text;
}

}  // namespace

TEST_CASE("A chart shows the numbers of the group in which it stands") {
  ChartPages report;
  report.chartIn(AreaKind::Report);
  report.chartIn(AreaKind::Group);
  const std::string pages = report.pages();
  // The words are read back without the spaces inside a text. The report's chart has a bar for
  // each country, while the group's chart is printed in each group and splits only that country by
  // city, so C shows r and s.
  CHECK(pages.starts_with("SumofAmount/Country A B C D E Country 0 1 2"));
  for (const char* part : {"SumofAmount/City ForA s City", "SumofAmount/City ForB q City",
                           "SumofAmount/City ForC r s City", "SumofAmount/City ForD p City"})
    CHECK(pages.find(part) != std::string::npos);
}

TEST_CASE("A chart tells what stands at a point, and leads into its group") {
  ChartPages report;
  RDChartObject& chart = report.chartIn(AreaKind::Report);
  const Ref<PFFormattedPage> page = report.page(1);
  PFFormattedChartObject& shown = chartOn(*page);
  const auto parameters = makeRef<DSReportParameters>(&report.document());
  const auto tip = [&](Point point) {
    std::string text;
    bool changed;
    must(shown.GetTipTextAt(point, text, changed));
    return text;
  };
  const auto group = [&](Point point) {
    GroupPath path;
    std::string name;
    must(shown.GetDrillDownPath(*parameters, point, path, name));
    // Between the bars the name is empty and stays so, which makes answersOf skip the point.
    // Elsewhere the group's number, counted from 0, is appended: C is the third group and gives
    // "C2".
    return name.empty() ? name : name + std::to_string(path.entry[0]);
  };
  CHECK(answersOf(shown, tip) ==
        "A: Sum of Amount : 6, B: Sum of Amount : 4, C: Sum of Amount : 9, D: Sum of Amount : 5, "
        "E: Sum of Amount : 3");
  CHECK(answersOf(shown, group) == "A0, B1, C2, D3, E4");
  CHECK(shown.HasDrillDownPath());
  DrillDownInfo info;
  // No group stands at this corner, and the answer is userCancelled instead of a path.
  CHECK(shown.GetDrillDownInfo(*parameters, {0, 0}, info) == error::userCancelled);

  // A hyperlink takes the place of the way into the group. The page is not formatted again, so the
  // chart on it must follow the change in the design.
  RDReportObjectFormat format = *chart.GetObjectFormat();
  format.edit().hyperlink = "https://example.org";
  must(chart.SetObjectFormat(format));
  CHECK_FALSE(shown.HasDrillDownPath());
}

TEST_CASE("A bar leads into the group whose value it shows, also where others look alike") {
  ChartPages report;
  const RDGroupOptions byOrder(&report.addFormula("Order", "{O.Id} / 10000"));  // each reads "0.00"
  // The inner groups become single orders instead of cities. Their names all read alike, so only
  // the path can tell which group a bar belongs to.
  report.definition().GetGroupAreaPair(1)->SetGroupCondition(byOrder);
  report.chartIn(AreaKind::Report, 2);
  const Ref<PFFormattedPage> page = report.page(1);
  PFFormattedChartObject& shown = chartOn(*page);
  const auto parameters = makeRef<DSReportParameters>(&report.document());
  CHECK(answersOf(shown, [&](Point point) {
          std::string tip, name;
          bool changed;
          GroupPath path;
          must(shown.GetTipTextAt(point, tip, changed));
          must(shown.GetDrillDownPath(*parameters, point, path, name));
          // Keeps the bars of country C that lead two levels deep. C has number 2, and its orders
          // have 0 and 1; their values 2 and 7 add up to the 9 that C shows as a whole above.
          return tip.starts_with("C") && path.count == 2
                     ? tip + " in " + std::to_string(path.entry[0]) + "-" + std::to_string(path.entry[1])
                     : "";
        }) == "C: 0.00 : 2 in 2-0, C: 0.00 : 7 in 2-1");
}

TEST_CASE("A tip is new only the first time") {
  ChartPages report;
  report.chartIn(AreaKind::Report);
  const Ref<PFFormattedPage> page = report.page(1);
  PFFormattedChartObject& shown = chartOn(*page);
  std::string text;
  bool changed = false;
  // Moves right in steps of 60 until a point first gives a tip. The loop also ends at the chart's
  // right edge, so the check after it tells whether a bar was found.
  Point bar{0, 3500};
  while (!changed && (bar.x += 60) < 6000) must(shown.GetTipTextAt(bar, text, changed));
  CHECK(changed);
  // The same point again: the text is still given, but it no longer counts as new.
  must(shown.GetTipTextAt(bar, text, changed));
  CHECK_FALSE(changed);
  CHECK_FALSE(text.empty());
}

TEST_CASE("A page's end cuts a chart, and the next page goes on with it") {
  ChartPages report;
  report.chartIn(AreaKind::Report);
  // The page is 3000 high and the chart 4500, so it cannot fit. The two parts must add up to 4500,
  // with nothing lost or shown twice, and a second part lower than that proves that some of it
  // stayed on the first page.
  const Size paper{11906, 3000};
  const Ref<PFFormattedPage> first = report.page(1, paper), second = report.page(2, paper);
  const Rect upper = chartOn(*first).GetRect(), lower = chartOn(*second).GetRect();
  CHECK(upper.height() + lower.height() == 4500);
  CHECK(lower.height() < 4500);
}
