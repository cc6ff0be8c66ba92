/*
 * Drives the gallery page on which a style for a grid is chosen, once for cross-tabs and once for
 * OLAP grids. Each test puts the page on a stage, picks styles through a dialog script and applies
 * the page. Whether a style has reached the grid is read from the indent of the row labels, which
 * is first set to a value made by hand.
 */
#include "designer/grids/grid_format_page.h"

#include "dialogs/cross-tab.h"
#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// An expert whose only page is the gallery.
struct Expert {
  // The grid and the mode have to be set before the page's window is created, as in expert mode
  // the page applies a style without being asked to.
  explicit Expert(int style, bool expertMode = false) : choice{style} {
    grid.options.rowLabelIndent = kHandMade;
    stage.open();
    page->SetCrossTabDescription(grid);
    page->SetExpertMode(expertMode);
    REQUIRE(page->CreateChild(&stage));
    page->ShowWindow();
  }
  ~Expert() { page->DestroyWindow(); }

  static constexpr int32_t kHandMade = 1;

  Stage stage{"text 5 \"An expert\""};
  GridStyleChoice choice;
  VCrossTabDescription grid;
  // Takes the stage and the choice, so it has to stay below both of them.
  VCrossTabGridFmtPage* page = new VCrossTabGridFmtPage(&stage, choice);

  // Holds as long as no style sets an indent of 1 itself.
  bool isUnchanged() { return grid.options.rowLabelIndent == kHandMade; }
  std::string selected() const {
    const auto& list = *page->item<CListBox>(gridFormatPage::kStyles);
    return list.GetText(list.GetCurSel());
  }
  void choose(const char* style) {
    DialogScript(gridFormatPage::kTemplate).select(gridFormatPage::kStyles, style).run(*page);
  }
};

}  // namespace

TEST_CASE("The gallery asks before a style replaces what was changed by hand") {
  const struct {
    int present;
    const char* chosen;
    int answer;  // 0: no question
    const char* left;
    bool changed;
  } cases[] = {
      {0, "Sepia", 0, "Sepia", true},
      {kCustomGridStyle, "Custom", 0, "Custom", false},
      {kCustomGridStyle, "Sepia", IDNO, "Custom", false},
      {kCustomGridStyle, "Sepia", IDYES, "Sepia", true},
  };
  for (auto& c : cases) {
    CAPTURE(c.present);
    CAPTURE(c.answer);
    Expert expert(c.present);
    expert.choose(c.chosen);
    // Choosing in the list does not touch the grid yet.
    CHECK(expert.isUnchanged());
    // The question comes up during Apply, so its answer has to be ready before.
    if (c.answer) DialogScript::answer("lose any customized changes", c.answer);
    expert.page->Apply();
    expert.page->Apply();  // It does not ask again.
    // After a No the list goes back to "Custom" too, not just the choice.
    CHECK(expert.selected() == c.left);
    CHECK(nameOfGridStyle(expert.choice.style) == c.left);
    CHECK(expert.isUnchanged() == !c.changed);
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("The gallery shows a sample of each style") {
  Expert expert(0);
  DialogScript(gridFormatPage::kTemplate)
      .step("look", looksRight())
      .select(gridFormatPage::kStyles, "Blue Jeans")
      .step("look", looksRight("gridFormatPage-jeans"))
      .select(gridFormatPage::kStyles, "Custom")
      .step("look", looksRight("gridFormatPage-custom"))
      .run(*expert.page);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Within the report expert a grid starts with a style") {
  CHECK(Expert(0).isUnchanged());
  Expert expert(0, true);
  // Here the style is in the grid although Apply was never called.
  CHECK(!expert.isUnchanged());
  CHECK(expert.choice.applied);
}

TEST_CASE("An OLAP grid gets its style when its expert applies the page, not before") {
  Stage stage("text 5 \"An expert\"");
  stage.open();
  GridStyleChoice choice;
  OLAPGridOptions grid;
  grid.style.rowLabelIndent = 1;
  auto* page = new VOLAPGridFmtPage(&stage, choice);
  page->SetGridOptions(grid);
  page->SetExpertMode(true);
  REQUIRE(page->CreateChild(&stage));
  page->ShowWindow();
  DialogScript(gridFormatPage::kTemplate).select(gridFormatPage::kStyles, "Sepia").run(*page);
  // Unlike the cross-tab above, the OLAP grid keeps its indent in expert mode until Apply writes
  // the one of Sepia, 288.
  CHECK(grid.style.rowLabelIndent == 1);
  page->Apply();
  CHECK(grid.style.rowLabelIndent == 288);
  CHECK(nameOfGridStyle(choice.style) == "Sepia");
  page->DestroyWindow();
}
