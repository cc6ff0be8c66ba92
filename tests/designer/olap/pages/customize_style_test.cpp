/*
 * Plays user input on the page that styles an OLAP grid, and checks what ends up in the expert's
 * data. Each test builds an OlapPages, whose play shows the page, runs a script on it and tells
 * whether the page could be left. The results are then read from the grid options and the style
 * number, which the page shares with the rest of the expert. One test changes the dimensions
 * directly in the data, and one goes on to build the report and looks at the finished grid.
 */
#include "designer/experts/build/build_report.h"
#include "dialogs/olap-grid-expert.h"
#include "shown_page.h"

namespace vr::customize_style_test {

// clang-format off
// clang-format on

DialogScript user() {
  return DialogScript(olapStylePage::kTemplate);
}

bool isCustom(const OlapPages& pages) {
  return pages.settings.gridStyle.style == kCustomGridStyle;
}

// Margins, indents and colours belong to a style, so changing one turns the style into a custom
// one. Grid options and aliases do not, and leave the number as it was.
TEST_CASE("Only what a style sets makes it a custom one") {
  using enum olapStylePage::Id;
  const struct {
    const char* what;
    DialogScript steps;
    bool isCustom;
  } cases[] = {
      {"nothing", user(), false},
      {"an option of the grid", user().check(kNoEmptyRows).check(kRepeatLabels), false},
      {"an alias", user().click(kRows, "Product, Level 1").setText(kAlias, "Family"), false},
      {"cell margins", user().check(kCellMargins, false), true},
      {"an indent", user().check(kIndent).setText(kIndentWidth, "1"), true},
      {"a colour", user().click(kRows, "Product, Level 1").select(kColour, "Silver"), true},
  };
  for (const auto& [what, steps, custom] : cases) {
    INFO(what);
    OlapPages pages;
    // Style 3 is not the custom one, so only the page itself can make isCustom true.
    pages.settings.gridStyle.style = 3;
    CHECK(pages.play(makeOlapCustomizeStylePage, steps));
    CHECK(isCustom(pages) == custom);
  }
}

// Rows start with the two levels of Product, columns with one of Date. After the swap the alias
// "Family" has moved with Product to the columns. The colour moves along only in a custom grid;
// with style 3 it stays at row 1.
TEST_CASE("A row keeps its name wherever its dimension goes, and a colour that is no style's") {
  const auto yellow = Color(0x00FFFF);
  for (const bool ofStyle : {false, true}) {
    OlapPages pages;
    pages.settings.gridStyle.style = ofStyle ? 3 : kCustomGridStyle;
    const OlapGridChoice& choice = pages.data.choice();
    pages.data.choice().options.SetAlias(Axis::Rows, 1, "Family");
    pages.data.choice().options.SetColour(Axis::Rows, 1, yellow);
    pages.data.SetDimensions({choice.dimensions.columns, choice.dimensions.rows});
    CHECK(choice.options.aliases == PerAxis<std::vector<std::string>>{{""}, {"", "Family"}});
    CHECK(choice.options.GetColour(ofStyle ? Axis::Rows : Axis::Columns, 1) == yellow);
    CHECK(choice.options.GetColour(ofStyle ? Axis::Columns : Axis::Rows, 1) == kNoColour);
    // Product is now in neither axis, so its alias goes too, and Date keeps its one empty name.
    pages.data.SetDimensions({choice.dimensions.rows, {}});
    CHECK(choice.options.aliases == PerAxis<std::vector<std::string>>{{""}, {}});
  }
}

TEST_CASE("Each row and column has a colour and a name of its own") {
  using enum olapStylePage::Id;
  OlapPages pages;
  const OLAPGridOptions& grid = pages.data.choice().options;
  // The first two steps click no row, and they change the Date column, which is selected when the
  // page opens. Levels count from 0: "Product, Level 1" is generation 2, at index 1 of the rows.
  CHECK(pages.play(makeOlapCustomizeStylePage, user()
                                                   .select(kColour, "Yellow")
                                                   .setText(kAlias, "Year")
                                                   .click(kRows, "Product, Level 1")
                                                   .select(kColour, "Silver")
                                                   .setText(kAlias, "Family")
                                                   .check(kIndent)
                                                   .step("look", looksRight())));
  // Red is the lowest byte of the number, so 0x00FFFF is full red and green with no blue: yellow.
  CHECK(grid.GetColour(Axis::Columns, 0) == Color(0x00FFFF));
  CHECK(grid.GetAlias(Axis::Columns, 0) == "Year");
  CHECK(grid.GetColour(Axis::Rows, 0) == kNoColour);
  CHECK(grid.GetColour(Axis::Rows, 1) == Color(0xC0C0C0));
  CHECK(grid.GetAlias(Axis::Rows, 1) == "Family");
  CHECK(grid.style.indentRowLabels);

  // The test case runs again from its start for each subcase, so each one finds the colours and
  // names set above.
  SUBCASE("The grid takes them") {
    pages.data.Finish();
    must(BuildExpertReport(pages.document(), pages.settings));
    const RDOlapGridDefinition& made = pages.data.grid()->GetDefinition();
    CHECK(made.GetAt(Axis::Rows, 1)->GetAlias() == "Family");
    CHECK(made.GetAt(Axis::Rows, 1)->colour == Color(0xC0C0C0));
    CHECK(made.GetStyle().options.indentRowLabels);
  }
  SUBCASE("A name that is missing or taken is refused") {
    DialogScript::answer("alias", IDOK);
    DialogScript::answer("Family", IDOK);
    // Builds a check that the given row is selected. GetCurSel is negative when no row is, so that
    // is tested before the text is read.
    const auto selected = [](const char* row) {
      return [=](CDialog& dialog) {
        auto& rows = *dialog.item<CListBox>(kRows);
        return rows.GetCurSel() >= 0 && rows.GetText(rows.GetCurSel()) == row;
      };
    };
    // A name is checked when its row is left. The empty name is refused, and Date keeps "Year".
    // Then Level 0 asks for "Family", which Level 1 has; it does not get it, and the selection
    // ends on Level 1, the row that owns the name.
    CHECK(pages.play(makeOlapCustomizeStylePage, user()
                                                     .setText(kAlias, "")
                                                     .click(kRows, "Product, Level 0")
                                                     .click(kRows, "Product, Level 0")
                                                     .setText(kAlias, "Family")
                                                     .click(kColumns, "Date, Level 1")
                                                     .expect(selected("Product, Level 1"))));
    CHECK(grid.GetAlias(Axis::Columns, 0) == "Year");
    CHECK(grid.GetAlias(Axis::Rows, 0) != "Family");
  }
  SUBCASE("An indent that is too wide keeps the page") {
    DialogScript::answer("", IDOK);
    CHECK_FALSE(pages.play(makeOlapCustomizeStylePage, user().setText(kIndentWidth, "99")));
  }
}

}  // namespace vr::customize_style_test
