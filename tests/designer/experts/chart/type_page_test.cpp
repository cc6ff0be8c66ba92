/*
 * Checks the type page of the chart expert against tables: which subtypes, direction boxes and
 * neighbouring pages a chart type brings, and whether the resources hold its texts and pictures.
 * One script walks through all types in a single run of the expert, so a step sees the page as the
 * steps before it left it. Other tests change the type or only look around through EditedChart,
 * whose edit gives nothing back when the settings stay as they were.
 */
#include "designer/experts/chart/edited_chart.h"
#include "dialogs/chart-expert.h"
#include "framework/app/message.h"
#include "platform/base/enum_size.h"
#include "support/dialog_look.h"
#include "support/test_pch.h"

namespace vr::type_page_test {
namespace {

using namespace chart_expert;

// The names stand in the order of the tabs, and the comparison is exact, so order and spaces
// count.
constexpr char kWithAxes[] = "Type Data Axes Options Text", kWithoutAxes[] = "Type Data Options Text";

bool isShown(const CDialog& page, uint16_t control) {
  return page.GetDlgItem(control)->IsWindowVisible();
}

TEST_CASE("Each type has its subtypes and its pages") {
  using enum chartExpertTypePage::Id;
  const struct {
    const char* name;
    ChartType type;
    int subtypes;
    const char* pages;
    bool hasDirection = false;
  } types[] = {
      {"Bar", ChartType::Bar, 6, kWithAxes, true},        {"Line", ChartType::Line, 6, kWithAxes, true},
      {"Area", ChartType::Area, 4, kWithAxes, true},      {"Pie", ChartType::Pie, 4, kWithoutAxes},
      {"Doughnut", ChartType::Doughnut, 3, kWithoutAxes}, {"3D Riser", ChartType::Riser, 4, kWithAxes},
      {"3D Surface", ChartType::Surface, 3, kWithAxes},   {"XY Scatter", ChartType::Scatter, 1, kWithAxes},
      {"Radar", ChartType::Radar, 2, kWithAxes},          {"Bubble", ChartType::Bubble, 1, kWithAxes},
      {"Stock", ChartType::Stock, 2, kWithAxes},
  };
  // A new chart type without a row here stops the build.
  static_assert(std::size(types) == enumSize<ChartType>());
  EditedChart edited;
  DialogScript page(kTemplate);
  for (const auto& [name, type, subtypes, pages, hasDirection] : types) {
    // The steps run after this loop has ended, so they copy the values of the row.
    page.select(kTypeList, name).step("shows the type", [=](CDialog& dialog) {
      CHECK(pagesOf(dynamic_cast<CPropertySheet&>(*dialog.GetParent())) == std::string(pages));
      CHECK(isShown(dialog, kVertical) == hasDirection);
      // Counts the subtype buttons up to the first hidden one. The limit of six ends the walk for
      // bars and lines, where all six are shown.
      int shown = 0;
      while (shown < 6 && isShown(dialog, uint16_t(kFirstSubtype + shown))) ++shown;
      return shown == subtypes;
    });
    for (int i = 0; i < subtypes; ++i)
      page.check(uint16_t(kFirstSubtype + i)).step("has the subtype", [=](CDialog& dialog) {
        CHECK(dialog.GetDlgItem(kHint)->GetWindowText() != "");
        // A subtype's number is ten times its type plus its place, so the third subtype of a type
        // numbered 4 is 42.
        return settingsShownBy(dialog).types == ChartTypes{type, ChartSubtype(int(type) * 10 + i)};
      });
    page.step("look", looksRight("chart-type-" + std::to_string(int(type))));
  }
  DialogScript(kExpert).step("types", onPage(page)).press(IDCANCEL).queue();
  CHECK_FALSE(InsertChartWithExpert(nullptr, edited.definition(), edited.chart));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Each type has its texts and its pictures") {
  const CImageList icons("17240", 16, rgb(255, 255, 255));
  // The place of the type's first picture in the strips. A type with a direction takes two places
  // and others one, so if the first type has a direction, the next begins at 2.
  int picture = 0;
  // Types are numbered from 0 without gaps; the first number without a row ends the loop.
  for (int32_t i = 0; const ChartTypeRow* type = findChartType(ChartType(i)); ++i) {
    CAPTURE(i);
    CHECK(resourceText(textId::chartTypes + uint32_t(i)) != "");
    CHECK(i < icons.GetImageCount());
    const auto subtypes = subtypesOf(ChartType(i));
    CHECK(!subtypes.empty());
    for (size_t k = 0; k < subtypes.size(); ++k) {
      CAPTURE(k);
      CHECK(resourceText(subtypes[k].name) != "");
      CHECK(resourceText(type->hints + uint32_t(k)) != "");
      // There is one strip for each subtype number, and the types share it.
      const CImageList pictures("CHARTSUBTYPE" + std::to_string(k) + "BUTTONS", 54, rgb(192, 192, 192));
      // hasDirection counts as 0 or 1, so this is the last picture that the type needs.
      CHECK(picture + type->hasDirection < pictures.GetImageCount());
    }
    picture += 1 + type->hasDirection;
  }
}

TEST_CASE("A new type keeps the number of the subtype, if it can") {
  constexpr ChartTypes kPercentBars{ChartType::Bar, ChartSubtype::DeepPercentBars},
      kOddBars{ChartType::Bar, ChartSubtype::Unlisted};
  // Pie has fewer subtypes than Bar, so the percent bars find no counterpart there and become a
  // plain pie. An unlisted subtype has no number to keep, so the usual subtype of the new type is
  // expected.
  const struct {
    ChartTypes before;
    const char* chosen;
    ChartTypes after;
  } cases[] = {
      {kPercentBars, "Line", {ChartType::Line, ChartSubtype::MarkedPercentLines}},
      {kPercentBars, "Pie", {ChartType::Pie, ChartSubtype::Pie}},
      {kOddBars, "Area", {ChartType::Area, ChartSubtype::StackedAreas}},
      {{ChartType::Unlisted, ChartSubtype::Unlisted}, "Bar", kBars},
  };
  for (const auto& [before, chosen, after] : cases) {
    EditedChart edited(before);
    const auto changed = edited.edit(
        DialogScript(chartExpertTypePage::kTemplate).select(chartExpertTypePage::kTypeList, chosen));
    REQUIRE(changed);
    CHECK(changed->types == after);
  }
}

TEST_CASE("A chart that is none of the list stays what it is") {
  // A known type with an unlisted subtype and a wholly unlisted type both have no hint, but
  // kNotAvailable is shown for the second alone.
  for (const ChartType type : {ChartType::Bar, ChartType::Unlisted}) {
    EditedChart edited({type, ChartSubtype::Unlisted});
    const DialogScript page = DialogScript(chartExpertTypePage::kTemplate).expect([=](CDialog& dialog) {
      CHECK(dialog.GetDlgItem(chartExpertTypePage::kHint)->GetWindowText() == "");
      return isShown(dialog, chartExpertTypePage::kNotAvailable) == (type == ChartType::Unlisted);
    });
    CHECK_FALSE(edited.edit(DialogScript(page).step("look", looksRight("chart-type-unlisted"))));
  }
}

TEST_CASE("Who looks at every page and presses OK has changed nothing") {
  // These are the four pages that a pie has; it has no axes page to step through.
  constexpr uint16_t kPages[] = {chartExpertTypePage::kTemplate, chartExpertDataPage::kTemplate,
                                 chartExpertOptionsPage::kTemplate, chartExpertTextPage::kTemplate};
  for (const ChartTypes types : {kBars, ChartTypes{ChartType::Pie, ChartSubtype::Pie},
                                 ChartTypes{ChartType::Unlisted, ChartSubtype::Unlisted}}) {
    EditedChart edited(types);
    DialogScript expert(kExpert);
    for (const uint16_t page : kPages) expert.step("look", onPage(DialogScript(page)));
    expert.press(IDOK).queue();
    // OK was pressed, yet the expert must answer as it does after a cancel, because no setting
    // differs.
    CHECK_FALSE(InsertChartWithExpert(nullptr, edited.definition(), edited.chart));
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("Who has the options set automatically sees no pages for them") {
  using enum chartExpertTypePage::Id;
  EditedChart edited;
  // The returned step runs after this call has ended, so it holds its own copy of the string.
  auto showing = [](std::string pages) {
    return [=](CDialog& dialog) {
      return pagesOf(dynamic_cast<CPropertySheet&>(*dialog.GetParent())) == pages;
    };
  };
  // The pages must vanish and come back while the sheet is open. The last tick leaves the
  // automatic options on for the checks below.
  const auto changed = edited.edit(DialogScript(kTemplate)
                                       .check(kHorizontal)
                                       .check(kAutomatic)
                                       .expect(showing("Type Data Text"))
                                       .check(kAutomatic, false)
                                       .expect(showing(kWithAxes))
                                       .check(kAutomatic));
  REQUIRE(changed);
  CHECK(changed->setsOptionsByItself);
  // The direction is chosen on the type page and must survive the automatic options.
  CHECK(changed->direction == vrHorizontalGraph);
}

}  // namespace
}  // namespace vr::type_page_test
