#include "designer/experts/chart/edited_chart.h"
#include "support/dialog_look.h"
#include "support/test_pch.h"

namespace vr::text_page_test {
namespace {

using namespace chart_expert;

enum : uint16_t { kPage = 16737, kFont = 17393, kFonts = 17415, kFontDialog = 4103, kFontSize = 4129 };
enum : uint16_t {
  kMadeTitle = 17605,
  kMadeSubtitle = 17606,
  kTitle = 17406,
  kSubtitle = 17135,
  kFootnote = 17136,
  kGroupsTitle = 17137,
  kDataTitle = 17138,
  kSeriesTitle = 17452
};

// "T D" for a chart with a title and a data title.
std::string titlesShownBy(const CDialog& page) {
  std::string shown;
  constexpr std::pair<uint16_t, char> kTitles[] = {{kTitle, 'T'},     {kSubtitle, 'S'},
                                                   {kFootnote, 'F'},  {kGroupsTitle, 'G'},
                                                   {kDataTitle, 'D'}, {kSeriesTitle, '2'}};
  for (const auto& [control, letter] : kTitles)
    if (page.GetDlgItem(control)->IsWindowVisible()) shown += letter;
  return shown;
}

std::string rowsOf(const CListBox& list) {
  std::string rows;
  for (int i = 0; i < list.GetCount(); ++i) rows += (i ? ", " : "") + list.GetText(i);
  return rows;
}

TEST_CASE("Each type shows the titles and fonts that its charts have") {
  constexpr char kFlatFonts[] =
      "Title, Subtitle, Footnote, Legend title, Group title, Data title, Group labels, Data labels";
  const struct {
    ChartTypes types;
    const char *titles, *fonts;
  } cases[] = {
      {kBars, "TSFGD", kFlatFonts},
      {{ChartType::Bar, ChartSubtype::Unlisted}, "TSFGD2", kFlatFonts},  // It may have a second axis.
      {{ChartType::Pie, ChartSubtype::Pie}, "TSF", "Title, Subtitle, Footnote, Legend title"},
      {{ChartType::Riser, ChartSubtype::Risers},
       "TSFGD2",
       "Title, Subtitle, Footnote, Group title, Data title, Series title, Group labels, Data labels, Series "
       "labels"},
  };
  for (const auto& one : cases) {
    EditedChart edited(one.types);
    const DialogScript page = DialogScript(kPage).step("texts", [&](CDialog& dialog) {
      CHECK(titlesShownBy(dialog) == one.titles);
      CHECK(rowsOf(dynamic_cast<CListBox&>(*dialog.GetDlgItem(kFonts))) == one.fonts);
      return true;
    });
    const std::string look = "chart-text-" + std::to_string(int(one.types.subtype));
    DialogScript(kExpert)
        .step("page", onPage(DialogScript(page).step("look", looksRight(look))))
        .press(IDCANCEL)
        .queue();
    CHECK_FALSE(InsertChartWithExpert(nullptr, edited.definition(), edited.chart));
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("Titles are made from the data until somebody types them") {
  constexpr char kMade[] = "Sum of Amount / Country";
  const struct {
    DialogScript page;
    ChartText which;
    ChartTitle after;
  } cases[] = {
      {DialogScript(kPage).check(kMadeTitle, false), ChartText::Title, {kMade, false}},
      {DialogScript(kPage).check(kMadeTitle, false).setText(kTitle, "Sales"),
       ChartText::Title,
       {"Sales", false}},
      {DialogScript(kPage).check(kMadeSubtitle), ChartText::Subtitle, {"", true}},
      {DialogScript(kPage).check(kMadeSubtitle).check(kMadeSubtitle, false),
       ChartText::Subtitle,
       {"", false}},
      {DialogScript(kPage).setText(kSubtitle, "All years"), ChartText::Subtitle, {"All years", false}},
  };
  for (const auto& one : cases) {
    EditedChart edited(kBars, [](ChartStyleSettings& style) {
      style.title(ChartText::Subtitle) = {"This year", false};
    });
    const auto changed = edited.edit(one.page);
    REQUIRE(changed);
    CHECK(changed->title(one.which).text == one.after.text);
    CHECK(changed->title(one.which).isDefault == one.after.isDefault);
  }
}

TEST_CASE("The page shows the titles of the data that are chosen by now") {
  EditedChart edited;
  std::vector<std::string> titles;
  const DialogScript readTitle = DialogScript(kPage).step("title", [&](CDialog& page) {
    titles.push_back(page.GetDlgItem(kTitle)->GetWindowText());
    return true;
  });
  DialogScript(kExpert)
      .step("nothing is chosen yet", onPage(DialogScript(kData).press(kAdvanced)))
      .step("texts", onPage(readTitle))
      .step("all records",
            onPage(DialogScript(kData).step(
                "records", onPage(DialogScript(kRecords).select(kMode, "For all records").press(kAddValue)))))
      .step("texts", onPage(readTitle))
      .press(IDCANCEL)
      .queue();
  CHECK_FALSE(InsertChartWithExpert(nullptr, edited.definition(), edited.chart));
  CHECK(DialogScript::failures() == "");
  CHECK(titles == std::vector<std::string>{"", "Showing Grand Totals"});
}

TEST_CASE("The user sets the font of a text") {
  EditedChart edited;
  const LOGFONT before = edited.chart->GetChartStyle()->settings.font(ChartText::DataLabels);
  const auto changed = edited.edit(DialogScript(kPage).select(kFonts, "Data labels").press(kFont),
                                   {DialogScript(kFontDialog).select(kFontSize, "12").press(IDOK)});
  REQUIRE(changed);
  const LOGFONT& after = changed->font(ChartText::DataLabels);
  CHECK(after.height == -16);  // pixels, of which 96 make an inch
  CHECK(after.faceName == before.faceName);
  CHECK(changed->font(ChartText::GroupLabels) == before);
}

}  // namespace
}  // namespace vr::text_page_test
