/*
 * Drives the chart expert through scripted dialogs and checks what its text page shows and what it
 * writes back to the chart's style. Scripts are queued before the expert opens, because the modal
 * dialog plays them while the call runs; the failures are read after it has closed. Two tests open
 * the expert themselves and cancel it, the other two go through EditedChart::edit and look at the
 * settings it returns.
 */
#include "designer/experts/chart/edited_chart.h"
#include "dialogs/chart-expert.h"
#include "dialogs/font.h"
#include "support/dialog_look.h"
#include "support/test_pch.h"

namespace vr::text_page_test {
namespace {

using namespace chart_expert;

// "T D" for a chart with a title and a data title.
std::string titlesShownBy(const CDialog& page) {
  using enum chartExpertTextPage::Id;
  std::string shown;
  // The order of this table is the order of the letters, so a pie that shows the first three gives
  // "TSF". The series title is a 2, since S is taken by the subtitle.
  constexpr std::pair<uint16_t, char> kTitles[] = {{kTitle, 'T'},     {kSubtitle, 'S'},
                                                   {kFootnote, 'F'},  {kGroupsTitle, 'G'},
                                                   {kDataTitle, 'D'}, {kSeriesTitle, '2'}};
  // The control is dereferenced unchecked, so all six must exist in the page even where a type
  // hides them.
  for (const auto& [control, letter] : kTitles)
    if (page.GetDlgItem(control)->IsWindowVisible()) shown += letter;
  return shown;
}

std::string rowsOf(const CListBox& list) {
  std::string rows;
  // The comma goes before each row but the first, so an empty list gives an empty string.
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
    const DialogScript page =
        DialogScript(chartExpertTextPage::kTemplate).step("texts", [&](CDialog& dialog) {
          // This must run while the page is open, since the controls of a hidden page do not count
          // as visible.
          CHECK(titlesShownBy(dialog) == one.titles);
          CHECK(rowsOf(dynamic_cast<CListBox&>(*dialog.GetDlgItem(chartExpertTextPage::kFontList))) ==
                one.fonts);
          return true;
        });
    // The looks are told apart by the subtype alone, so no two cases may share one.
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
  using enum chartExpertTextPage::Id;
  constexpr char kMade[] = "Sum of Amount / Country";
  const struct {
    DialogScript page;
    ChartText which;
    ChartTitle after;
  } cases[] = {
      {DialogScript(kTemplate).check(kIsDefaultTitle, false), ChartText::Title, {kMade, false}},
      {DialogScript(kTemplate).check(kIsDefaultTitle, false).setText(kTitle, "Sales"),
       ChartText::Title,
       {"Sales", false}},
      {DialogScript(kTemplate).check(kIsDefaultSubtitle), ChartText::Subtitle, {"", true}},
      {DialogScript(kTemplate).check(kIsDefaultSubtitle).check(kIsDefaultSubtitle, false),
       ChartText::Subtitle,
       {"", false}},
      {DialogScript(kTemplate).setText(kSubtitle, "All years"), ChartText::Subtitle, {"All years", false}},
  };
  for (const auto& one : cases) {
    // The subtitle begins as a text of its own. Ticking its default box must drop "This year", and
    // taking the tick off again must leave the empty text and not bring the old one back.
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
  // Both visits append here by reference, so the vector must outlive the run of the expert.
  std::vector<std::string> titles;
  const DialogScript readTitle =
      DialogScript(chartExpertTextPage::kTemplate).step("title", [&](CDialog& page) {
        titles.push_back(page.GetDlgItem(chartExpertTextPage::kTitle)->GetWindowText());
        return true;
      });
  DialogScript(kExpert)
      .step("nothing is chosen yet",
            onPage(DialogScript(chartExpertDataPage::kTemplate).press(chartExpertDataPage::kDetail)))
      .step("texts", onPage(readTitle))
      .step("all records",
            onPage(DialogScript(chartExpertDataPage::kTemplate)
                       .step("records", onPage(DialogScript(chartDetailPanel::kTemplate)
                                                   .select(chartDetailPanel::kMode, "For all records")
                                                   .press(chartDetailPanel::kAddValue)))))
      .step("texts", onPage(readTitle))
      .press(IDCANCEL)
      .queue();
  CHECK_FALSE(InsertChartWithExpert(nullptr, edited.definition(), edited.chart));
  CHECK(DialogScript::failures() == "");
  // The first visit finds no chosen data and an empty title. The second comes after a value was
  // added for all records, so the page must not keep the title from its first showing.
  CHECK(titles == std::vector<std::string>{"", "Showing Grand Totals"});
}

TEST_CASE("The user sets the font of a text") {
  EditedChart edited;
  // A copy, because the face name and the group labels are compared with it after the edit.
  const LOGFONT before = edited.chart->GetChartStyle()->settings.font(ChartText::DataLabels);
  // The font dialog opens out of the page, so its script goes along as the second argument.
  const auto changed =
      edited.edit(DialogScript(chartExpertTextPage::kTemplate)
                      .select(chartExpertTextPage::kFontList, "Data labels")
                      .press(chartExpertTextPage::kChooseFont),
                  {DialogScript(fontDialog::kTemplate).select(fontDialog::kSize, "12").press(IDOK)});
  REQUIRE(changed);
  const LOGFONT& after = changed->font(ChartText::DataLabels);
  // 12 points are 12 * 96 / 72 = 16 pixels; the minus sign marks a character height and not a cell
  // height.
  CHECK(after.height == -16);  // pixels, of which 96 make an inch
  CHECK(after.faceName == before.faceName);
  // Group labels begin with the same font as data labels, so this shows that the choice did not
  // spill over to them.
  CHECK(changed->font(ChartText::GroupLabels) == before);
}

}  // namespace
}  // namespace vr::text_page_test
