// What the pages of the dialog do to a chart.
#include "charts/interface/graph_look.h"
#include "dialogs/chart-engine.h"
#include "dialogs/font.h"
#include "platform/window/controls.h"
#include "platform/window/script.h"
#include "platform/window/script_steps.h"
#include "plugins/chart/qztdlg/second_axis.h"
#include "sample_chart.h"
#include "support/dialog_look.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

using namespace chartBridge;
namespace attribute = chartAttribute;

// Opens the chart dialogs on a sample chart, works on their pages by script, and reads the chart's
// attributes back to see what arrived. Scripts are queued first, as a prompt returns only when its
// dialog is closed. Most tests go through one helper that visits the pages in the order of their
// tabs, compares their look and accepts. Others queue their own scripts, to cancel, to open a
// dialog from a page, or to enter something wrong. One test presses OK in the dialogs without
// touching them and expects an unchanged chart.
constexpr ChartTypeCode kPie{ChartKind::Pie, int16_t(PieChart::Pie)}, kRisers{ChartKind::ThreeD, 0},
    kTwoAxes{ChartKind::Bar, int16_t(BarChart::SecondSideBySide)}, kLines{ChartKind::Line, 0};

// This wrapper and the ones below reduce prompts with different parameters to one signature. They
// capture nothing, so they also convert to the plain function pointers that a later test keeps in
// an array.
constexpr auto kPromptData = [](ChartGraph** graph) {
  return PromptDataAnalyzerDialog(0, 0, graph, 0, nullptr, 0);
};
constexpr auto kPromptType = [](ChartGraph** graph) {
  return PromptChartTypesDialog(0, 0, graph, kAllChartTypes, nullptr, 0);
};
// Opens the same dialog as kPromptType, but limited to the variants of the chart's present kind.
constexpr auto kPromptVariant = [](ChartGraph** graph) {
  return PromptChartTypesDialog(0, 0, graph, kTypesOfSameKind, nullptr, 0);
};
constexpr auto kPromptOptions = [](ChartGraph** graph) {
  return PromptChartOptionsDialog(0, 0, graph, nullptr, nullptr, 1, nullptr, 0);
};
constexpr auto kPromptSeries = [](ChartGraph** graph) {
  return PromptSeriesOptionsDialog(0, 0, graph, nullptr, nullptr, 1, nullptr, 0);
};
constexpr auto kPromptAxes = [](ChartGraph** graph) {
  return PromptGridScaleDialog(0, 0, graph, nullptr, nullptr, 0, 1, nullptr, 0);
};
constexpr auto kPromptTexts = [](ChartGraph** graph) {
  return PromptFormattingDialog(0, 0, graph, nullptr, nullptr, nullptr, 0);
};
constexpr auto kPromptAngle = [](ChartGraph** graph) {
  return Prompt3DViewAnglePresetDialog(0, 0, graph, nullptr, 0);
};
constexpr auto kPromptTitles = [](ChartGraph** graph) {
  return PromptTitleDialog(0, 0, graph, nullptr, nullptr, 0);
};

// Works on each page in turn, looks at it, and presses OK.
template <class Prompt>
void edit(SampleChart& chart, Prompt prompt, const std::vector<DialogScript>& pages) {
  DialogScript dialog(chartOptions::kTemplate);
  for (size_t i = 0; i < pages.size(); ++i) {
    // The first page is open from the start. Page i is expected on tab i, so a list of pages must
    // begin with the first tab and leave none out.
    if (i) dialog.select(chartOptions::kTabs, int(i));
    // The script of a page runs as one step of the outer dialog. The look is taken after it, so
    // the picture shows the values just entered and not the initial ones.
    dialog.step("page", onPage(pages[i]))
        .step("look", looksRight("chart-" + std::to_string(pages[i].templateId())));
  }
  dialog.press(IDOK).queue();
  // A script that could not do its steps reports this through failures(), so the answer alone does
  // not prove that the pages were worked on.
  CHECK(prompt(&chart.graph) == kChartDialogAccepted);
  CHECK(DialogScript::failures() == "");
}

}  // namespace

TEST_CASE("the type is chosen by its kind and variant") {
  using enum chartTypePage::Id;
  SampleChart chart;
  edit(chart, kPromptType,
       {DialogScript(kTemplate)
            .select(kKinds, "Line")
            .select(kVariants, "Stacked, with markers")
            .check(kHorizontal)});
  CHECK(chart.look().type() == ChartTypeCode{ChartKind::Line, int16_t(LineChart::Stacked)});
  // Horizontal has no attribute of its own here: the box is kept as IsVertical being 0.
  CHECK(chart.look().get(attribute::IsVertical) == 0);
  // Goes on with the line chart from the first dialog. Only its own kind is offered, so entry 0
  // has to be Line, and the new variant replaces Stacked.
  edit(chart, kPromptVariant, {DialogScript(kTemplate).select(kKinds, 0).select(kVariants, "Percent")});
  CHECK(chart.look().type() == ChartTypeCode{ChartKind::Line, int16_t(LineChart::Percent)});
}

TEST_CASE("series and groups change places, and get axes and colours") {
  using enum chartLayoutPage::Id;
  SampleChart chart;
  edit(chart, kPromptData,
       {DialogScript(kTemplate)
            .check(kSwap)
            .check(kReverseSeries)
            .select(kColouring, "Groups")
            .select(kSecondAxis, "In its own half")});
  const GraphLook look = chart.look();
  CHECK(look.get(attribute::SwapSeriesAndGroups) == 1);
  CHECK(look.get(attribute::ReverseSeries) == 1);
  // This box was not ticked, which shows that reversing the series does not reverse the groups as
  // well.
  CHECK(look.get(attribute::ReverseGroups) == 0);
  CHECK(look.get(attribute::Colouring) == kColourByGroup);
  // The choice of a second axis is kept in the subtype of the chart and not in an attribute.
  CHECK(look.type().subtype == int16_t(BarChart::SecondSideBySideApart));
}

TEST_CASE("a second axis leaves a chart of its type") {
  using namespace chartDialogs;
  for (const ChartSubtypeRow& row : chartSubtypes())
    for (const SecondAxis axis : {SecondAxis::Shared, SecondAxis::Apart}) {
      // Some types have no form with a second axis, so there is nothing to convert for them.
      if (!canHaveSecondAxis(row.code)) continue;
      CAPTURE(int(row.subtype));
      const SampleChart chart(withSecondAxis(row.code, axis));
      // A round trip: the code with a second axis has to be read back as the type of the row it
      // was made from, both for a shared and for a split chart.
      CHECK(ReadChartTypes(chart.look()).type == row.type);
    }
}

TEST_CASE("bars, legend and labels have options") {
  SampleChart chart;
  edit(chart, kPromptOptions,
       {DialogScript(chartOptionsPage::kTemplate).setText(chartOptionsPage::kBarGap, "60"),
        DialogScript(chartLegendPage::kTemplate).select(chartLegendPage::kPlace, "Bottom"),
        DialogScript(chartLabelsPage::kTemplate)
            .check(chartLabelsPage::kValues)
            .select(chartLabelsPage::kFormat, "$1.00")});
  const GraphLook look = chart.look();
  // Typed as text and kept as a number.
  CHECK(look.get(attribute::BarGap) == 60);
  CHECK(look.get(attribute::LegendPlace) == kLegendBottom);
  // The sample has four series, so index 3 is the last one. The page was not told a series, and
  // its labels have to reach this one too.
  CHECK(look.getIndexed(attribute::ShowValueLabels, 3) == 1);
  // Both flags are needed: one switches the label on, the other says that it shows the value.
  CHECK(look.get(attribute::ValueLabel, {ChartObject::None, 3}) == (kLabelOn | kLabelValue));
  CHECK(ReadNumberFormat(look.get(attribute::ValueFormat)) == vrCurrencyTwoDecimal);
}

TEST_CASE("a pie has a tilt, and labels with names and percentages") {
  SampleChart chart(kPie);
  edit(chart, kPromptOptions,
       {DialogScript(chartOptionsPage::kTemplate)
            .setText(chartOptionsPage::kPieTilt, "50")
            .setText(chartOptionsPage::kPieThickness, "20"),
        DialogScript(chartLegendPage::kTemplate).select(chartLegendPage::kPieLayout, "Amount"),
        DialogScript(chartLabelsPage::kTemplate)
            .check(chartLabelsPage::kValues)
            .check(chartLabelsPage::kNames)
            .select(chartLabelsPage::kFormat, "1.0%")});
  const GraphLook look = chart.look();
  CHECK(look.get(attribute::PieTilt) == 50);
  CHECK(look.get(attribute::PieLegend) == kPieNamesAndAmounts);
  // Only values and names were ticked. The percent flag comes from the chosen format, "1.0%".
  CHECK(look.getIndexed(attribute::SliceLabel, 2, {ChartObject::SliceLabel}) ==
        (kLabelValue | kLabelName | kLabelPercent));
}

TEST_CASE("a single series has a marker, labels and an axis of its own") {
  using enum chartSeriesPage::Id;
  SampleChart chart(kTwoAxes);
  edit(chart, kPromptSeries,
       {DialogScript(kTemplate).select(kNames, "East").check(kValues).check(kSecondAxis)});
  const GraphLook look = chart.look();
  // East is series 1. Labels appear on it alone, but the axis is a matter of order: series 0 stays
  // on the first axis, and 1, 2 and 3 are on the second.
  for (int16_t series = 0; series < 4; ++series) {
    CAPTURE(series);
    CHECK(look.getIndexed(attribute::ShowValueLabels, series) == (series == 1));
    CHECK(look.get(attribute::OnSecondAxis, {ChartObject::Riser, series}) == (series >= 1));
  }
}

TEST_CASE("a series that is selected in the chart is chosen, and shows how it is drawn") {
  SampleChart chart(kLines);
  ChartSelection* selection = Select_AllocList();
  // The 2 is the series, counted from 0. The dialog must open with entry 2 of its list chosen,
  // without the script selecting it.
  const ChartElement south{ChartObject::Riser, 2, 4};
  Select_AddItem(selection, chart.graph, &south);
  auto isText = [](uint16_t control, const char* expected) {
    // Captures by value, since the inner function is called when the dialog runs, long after
    // isText has returned.
    return [=](CDialog& page) {
      return page.GetDlgItem(control)->GetWindowText() == expected;
    };
  };
  auto isSouth = [](CDialog& page) {
    return page.item<CListBox>(chartSeriesPage::kNames)->GetCurSel() == 2;
  };
  DialogScript(chartOptions::kTemplate)
      .step("page", onPage(DialogScript(chartSeriesPage::kTemplate)
                               .expect(isSouth)
                               .expect(isText(chartSeriesPage::kMarkerShape, "Rectangle"))))
      .press(IDCANCEL)
      .queue();
  // Called directly, because the wrapper kPromptSeries passes no selection.
  CHECK(PromptSeriesOptionsDialog(0, 0, &chart.graph, nullptr, selection, 1, nullptr, 0) ==
        kChartDialogCancelled);
  CHECK(DialogScript::failures() == "");
  // The selection belongs to the test and is freed only after the dialog that was given it has
  // closed.
  Select_FreeList(selection);
  CHECK(chart.look().get(attribute::Colour, {ChartObject::Riser, 1}) == rgb(0xE0, 0x8A, 0x3C));
}

TEST_CASE("each data axis has its lines and its scale") {
  // A chart with two axes is needed here, as the script also works on the page of the second axis.
  SampleChart chart(kTwoAxes);
  edit(chart, kPromptAxes,
       {DialogScript(chartDataAxisPage::kTemplate)
            .check(chartDataAxisPage::kMajorLines)
            .check(chartDataAxisPage::kManualRange)
            .setText(chartDataAxisPage::kMinimum, "-50")
            .setText(chartDataAxisPage::kMaximum, "400.5"),
        DialogScript(chartSecondAxisPage::kTemplate)
            .check(chartSecondAxisPage::kManualDivisions)
            .setText(chartSecondAxisPage::kDivisions, "4")
            .select(chartSecondAxisPage::kFormat, "1.0")});
  const GraphLook look = chart.look();
  const ChartValueRange range = look.get(attribute::DataRange);
  // Both numbers have an exact binary form, so comparing with == is sound. The inner parentheses
  // make one bool of the expression, because CHECK cannot take apart conditions joined by &&.
  CHECK((range.manual && range.minimum == -50. && range.maximum == 400.5));
  CHECK((look.get(attribute::DataLines).majorGridlines == 1));
  const ChartAxisLines second = look.get(attribute::SecondDataLines);
  // Major lines were ticked on the first page only, so the second axis must have none. Its manual
  // divisions are kept as method 1 together with their number.
  CHECK((second.divisionMethod == 1 && second.divisionNumber == 4 && !second.majorGridlines));
  CHECK(ReadNumberFormat(look.get(attribute::SecondDataFormat)) == vrOneDecimal);
}

TEST_CASE("a 3-D chart has lines on its walls, and is seen from an angle") {
  SampleChart chart(kRisers);
  edit(chart, kPromptAxes, {DialogScript(chartAxesPage::kTemplate).check(chartAxesPage::kDataLines)});
  // A second dialog on the same chart. The lines set by the first one are checked after both, so
  // choosing an angle must not remove them.
  edit(chart, kPromptAngle,
       {DialogScript(chartAnglePage::kTemplate).select(chartAnglePage::kAngles, "Bird's Eye")});
  // A line that is switched on reads as -1, not 1. The groups were left alone and stay at 0.
  CHECK(chart.look().getIndexed(attribute::LeftLines3D, int16_t(ChartAxis::Data)) == -1);
  CHECK(chart.look().getIndexed(attribute::LeftLines3D, int16_t(ChartAxis::Groups)) == 0);
  CHECK(chart.look().get(attribute::ViewingAngle) == vrBirdsEyeAngle);
}

TEST_CASE("texts have fonts") {
  SampleChart chart;
  // The button on this page opens the font dialog while the first dialog is still running. Both
  // scripts are therefore queued before the prompt, in the order in which the dialogs open.
  DialogScript(chartOptions::kTemplate)
      .step("page", onPage(DialogScript(chartTextPage::kTemplate)
                               .select(chartTextPage::kElements, "Data title")
                               .press(chartTextPage::kFont)))
      .step("look", looksRight("chart-50570"))
      .press(IDOK)
      .queue();
  DialogScript(fontDialog::kTemplate)
      .setText(fontDialog::kSize, "14")
      .check(fontDialog::kUnderline)
      .press(IDOK)
      .queue();
  CHECK(kPromptTexts(&chart.graph) == kChartDialogAccepted);
  CHECK(DialogScript::failures() == "");
  // A single entry of the list, "Data title", stands for the titles of both data axes, so the font
  // has to reach both.
  for (const ChartObject title : {ChartObject::DataTitle, ChartObject::SecondDataTitle}) {
    // Sizes are kept in fortieths of what is typed: 14 becomes 560.
    CHECK(chart.look().get(attribute::FontSize, {title}) == 14 * 40);
    // Tests one bit, as the style may hold other flags besides the underline.
    CHECK((chart.look().get(attribute::FontStyle, {title}) & kChartUnderline) != 0);
  }
}

TEST_CASE("titles are typed, and a chart has those that it has a place for") {
  using enum chartTitlesPage::Id;
  SampleChart chart;
  // The title has a letter outside ASCII, which must come back with the same bytes as in this
  // source.
  edit(chart, kPromptTitles,
       {DialogScript(kTemplate).setText(kTitle, "Umsätze").setText(kFootnote, "Draft")});
  const char* text = nullptr;
  GetGraphTitle(chart.graph, &text);
  // Made into a string to compare the characters. Comparing the bare pointers would compare
  // addresses.
  CHECK(std::string(text) == "Umsätze");
  GetGraphFootNote(chart.graph, &text);
  CHECK(std::string(text) == "Draft");
}

TEST_CASE("Enter accepts and Escape cancels, also within a page") {
  // Each key stands beside the answer that it must lead to. No button is pressed in this test, so
  // the key alone has to close the dialog.
  const std::pair<const char*, ChartDialogAnswer> kKeys[] = {{"{Escape}", kChartDialogCancelled},
                                                             {"{Enter}", kChartDialogAccepted}};
  for (const auto& [key, answer] : kKeys) {
    // A new chart for each key, so that a title accepted in one round cannot show up in the other.
    SampleChart chart;
    DialogScript(chartOptions::kTemplate)
        .step("page",
              onPage(DialogScript(chartTitlesPage::kTemplate).setText(chartTitlesPage::kTitle, "New")))
        .keys(key)
        .queue();
    CHECK(kPromptTitles(&chart.graph) == answer);
    // Starts as an empty string and not as null, from which a std::string must not be made.
    const char* title = "";
    GetGraphTitle(chart.graph, &title);
    // Holds in both directions: after Enter the title must be there, and after Escape it must not,
    // although it was typed either way.
    CHECK((std::string(title) == "New") == (answer == kChartDialogAccepted));
  }
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("what the user does not touch stays as it is") {
  constexpr ChartDialogAnswer (*kPrompts[])(ChartGraph**) = {kPromptData,    kPromptType,   kPromptVariant,
                                                             kPromptOptions, kPromptSeries, kPromptAxes,
                                                             kPromptTexts,   kPromptAngle,  kPromptTitles};
  for (const ChartTypeCode type : {kTwoAxes, kPie, kRisers, kLines}) {
    SampleChart chart(type);
    // The options page refuses a gap of 300 when it is typed, as the last test shows. A value that
    // is merely found in the chart must still pass through OK unchanged.
    chart.look().set(attribute::BarGap, 300);  // Even what nobody could type.
    chart.look().set(attribute::MarkerSize, 0);
    // Comparing the whole saved chart also catches changes to attributes that no test here asks
    // for.
    const std::string before = chart.file();
    // The same chart goes through the nine dialogs one after another, so each of them must give
    // back exactly what it got. With four types this makes 36 runs.
    for (const auto prompt : kPrompts) {
      DialogScript(chartOptions::kTemplate).press(IDOK).queue();
      CHECK(prompt(&chart.graph) == kChartDialogAccepted);
      CHECK(chart.file() == before);
    }
  }
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a wrong number keeps the page open, and is never in the chart") {
  SampleChart chart;
  // Prepares the answer to the message about the wrong number, which would otherwise have no
  // script to close it.
  DialogScript::answer("", IDOK);
  // The first OK meets 300 and must leave the dialog open, or the step "right" would have no page
  // to work on. The second OK meets 30 and closes it.
  DialogScript(chartOptions::kTemplate)
      .step("too much",
            onPage(DialogScript(chartOptionsPage::kTemplate).setText(chartOptionsPage::kBarGap, "300")))
      .press(IDOK)
      .step("right",
            onPage(DialogScript(chartOptionsPage::kTemplate).setText(chartOptionsPage::kBarGap, "30")))
      .press(IDOK)
      .queue();
  CHECK(kPromptOptions(&chart.graph) == kChartDialogAccepted);
  CHECK(DialogScript::failures() == "");
  // Only the corrected number has reached the chart.
  CHECK(chart.look().get(attribute::BarGap) == 30);
}
