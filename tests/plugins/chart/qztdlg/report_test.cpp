// The dialogs on a chart of a report.
#include "charts/commands/chart_commands.h"
#include "charts/interface/chart_interface.h"
#include "dialogs/chart-engine.h"
#include "dialogs/font.h"
#include "framework/draw/draw_context.h"
#include "platform/draw/bitmap.h"
#include "platform/window/choice_dialogs.h"
#include "platform/window/script_steps.h"
#include "platform/window/standard_dialogs.h"
#include "support/charted_report.h"

using namespace vr;

namespace {

// Draws the chart on a fresh bitmap and returns it as PNG bytes, so that two looks can be compared
// as strings. The white fill comes first because pixels the chart leaves alone must be the same in
// each picture.
std::string pictureOf(RDChartObject& chart) {
  auto bitmap = std::make_shared<Bitmap>(240, 180);
  CDC dc = CDC::onBitmap(bitmap);
  dc.FillSolidRect({0, 0, 240, 180}, rgb(255, 255, 255));
  QMDrawContext context(dc);
  CHECK(chart.DrawContent(context, {}, {}));
  return writePng(*bitmap);
}

}  // namespace

TEST_CASE("each dialog changes the chart, which undo gives back; Cancel changes nothing") {
  using enum chartTypePage::Id;
  constexpr ChartTypes kRisers{ChartType::Riser, ChartSubtype::Risers};
  const struct {
    ChartDialog dialog;
    DialogScript change;
    // Cases that leave this out run on kBars. Only ViewingAngle names another type, kRisers.
    ChartTypes types = kBars;
  } kCases[] = {
      {ChartDialog::DataAnalyzer,
       DialogScript(chartLayoutPage::kTemplate).check(chartLayoutPage::kReverseGroups)},
      {ChartDialog::TypesOfSameKind, DialogScript(kTemplate).select(kVariants, "Side by side, 3-D effect")},
      {ChartDialog::Types, DialogScript(kTemplate).select(kKinds, "Area")},
      {ChartDialog::Options,
       DialogScript(chartOptionsPage::kTemplate).setText(chartOptionsPage::kBarGap, "80")},
      {ChartDialog::Formatting, DialogScript(chartTextPage::kTemplate)
                                    .select(chartTextPage::kElements, "Title")
                                    .press(chartTextPage::kFont)},
      {ChartDialog::SeriesOptions, DialogScript(chartSeriesPage::kTemplate)
                                       .select(chartSeriesPage::kNames, 0)
                                       .press(chartSeriesPage::kColour)},
      {ChartDialog::GridAndScale, DialogScript(chartDataAxisPage::kTemplate)
                                      .check(chartDataAxisPage::kMajorLines, false)
                                      .check(chartDataAxisPage::kMinorLines)},
      {ChartDialog::ViewingAngle,
       DialogScript(chartAnglePage::kTemplate).select(chartAnglePage::kAngles, "Max View"), kRisers},
      {ChartDialog::Titles,
       DialogScript(chartTitlesPage::kTemplate).setText(chartTitlesPage::kTitle, "Orders")},
  };
  ChartedReport report;
  DSChartInterface& engine = *report.document().GetChartInterface();
  // Each case adds a chart of its own, so no change of an earlier case shows in its pictures.
  for (const auto& c : kCases) {
    CAPTURE(int(c.dialog));
    RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style(c.types));
    RDChartStyle& style = *chart.GetChartStyle();
    // Two witnesses of the state before: the picture shows what is seen, the record also catches a
    // change of the style that 240 by 180 pixels would not show.
    const std::string before = pictureOf(chart), stored = report.record(style);
    // Queues the answers before the dialog opens, since ShowOptionsDialog gives back the result
    // only when the dialog is done. The script of the options comes first, then that of the font
    // or colour dialog which a button on the page opens. That inner dialog is confirmed in both
    // runs, so Cancel has to drop a change that was already made on the page.
    auto run = [&](uint16_t button) {
      DialogScript(chartOptions::kTemplate).step("change", onPage(c.change)).press(button).queue();
      if (c.dialog == ChartDialog::Formatting)
        DialogScript(fontDialog::kTemplate).setText(fontDialog::kSize, "20").press(IDOK).queue();
      if (c.dialog == ChartDialog::SeriesOptions)
        DialogScript(kColorDialog)
            .step("red",
                  [](CDialog& colours) {
                    // The cast to a reference throws if the open dialog is no colour dialog, so a
                    // wrong dialog cannot pass unseen.
                    dynamic_cast<CColorDialog&>(colours).SetCurrentColor(rgb(255, 0, 0));
                    return true;
                  })
            .keys("{Enter}")
            .queue();
      const Ref<RDChartStyle> changed = engine.ShowOptionsDialog(c.dialog, nullptr, style);
      CHECK(DialogScript::failures() == "");
      return changed;
    };
    CHECK_FALSE(run(IDCANCEL));
    // The extra parentheses make the comparison a plain bool, so a failed check does not print
    // whole PNG files.
    CHECK((pictureOf(chart) == before));
    CHECK(report.record(style) == stored);

    const Ref<RDChartStyle> changed = run(IDOK);
    // Ends the test on a null result, which must not go into the command below.
    REQUIRE(changed);
    // The dialog only hands back a style. The chart gets it by this command, and the command is
    // what Undo takes back and Redo applies again.
    must(report.document().SubmitCommand(
        std::make_unique<EditChartCommand>(report.document(), chart, changed)));
    const std::string after = pictureOf(chart);
    // Without a visible difference here, the comparisons after Undo and Redo would prove nothing.
    CHECK((after != before));
    must(report.document().Undo());
    CHECK((pictureOf(chart) == before));
    must(report.document().Redo());
    CHECK((pictureOf(chart) == after));
  }
  RDChartObject& chart = *report.charts().back();
  const std::string before = pictureOf(chart);
  // Numbers cast to ChartDialog for which no dialog is expected: the engine must answer null, and
  // the chart must look as before. No script is queued for them.
  for (const int32_t unknown : {-1, 9, 1000})
    CHECK_FALSE(engine.ShowOptionsDialog(ChartDialog(unknown), nullptr, *chart.GetChartStyle()));
  CHECK((pictureOf(chart) == before));
}
