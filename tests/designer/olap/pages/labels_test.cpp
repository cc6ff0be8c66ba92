/*
 * Plays user input on the page that chooses which dimensions a grid's heading names and where it
 * stands. Each script runs through OlapPages, and the outcome is read from the heading in the
 * expert's choice.
 */
#include "dialogs/olap-grid-expert.h"
#include "shown_page.h"

namespace vr::labels_test {

// clang-format off
// clang-format on

DialogScript user() {
  return DialogScript(olapLabelsPage::kTemplate);
}

// The page starts with Region in the heading and Measures still to be added. Newly added entries
// go to the end and are selected, so Up after adding everything moves Measures before Region.
TEST_CASE("The heading names the chosen dimensions in their order") {
  using enum olapLabelsPage::Id;
  const struct {
    DialogScript steps;
    const char* labels;
  } cases[] = {
      {user(), "Region"},
      {user().press(kAdd), "Region Measures"},
      {user().press(kAddAll).press(kUp), "Measures Region"},
      {user().press(kAddAll).click(kLabels, "Region").press(kDown), "Measures Region"},
      {user().press(kRemove), ""},
      {user().press(kAdd).press(kRemoveAll).press(kAddAll), "Measures Region"},  // the order of the slices
      {user().press(kAdd).click(kLabels, "Region").press(kRemove), "Measures"},
  };
  for (const auto& [steps, labels] : cases) {
    OlapPages pages;
    CHECK(pages.play(makeOlapLabelsPage, steps));
    std::string shown;
    for (const FieldReference& field : pages.data.choice().heading.dimensions)
      addWord(shown, static_cast<const RDOlapDimensionFieldDefinition&>(*field).GetDimensionName());
    CHECK(shown == labels);
  }
}

TEST_CASE("The heading stands where the user wants it") {
  using enum olapLabelsPage::Id;
  OlapPages pages;
  const OLAPItemEntry& heading = pages.data.choice().heading;
  CHECK(pages.play(
      makeOlapLabelsPage,
      user().check(kLeft).setText(kVertical, "0").setText(kHorizontal, "1").step("look", looksRight())));
  CHECK(heading.placement == OLAPItemEntry::Left);
  CHECK(heading.verticalSpacing == 0);
  // Spacing is typed in inches and kept in twips, 1440 to the inch.
  CHECK(heading.horizontalSpacing == 1440);

  DialogScript::answer("", IDOK);
  // A little over one inch is refused: the page stays, and the earlier value is kept.
  CHECK_FALSE(pages.play(makeOlapLabelsPage, user().setText(kHorizontal, "1.01")));
  CHECK(heading.horizontalSpacing == 1440);
}

}  // namespace vr::labels_test
