#include "shown_page.h"

namespace vr::labels_test {

// clang-format off
enum : uint16_t {
  kSlices = 1000, kLabels, kAdd = 1004, kAddAll = 1009, kRemove, kRemoveAll, kDown = 17279, kUp, kLeft = 1007,
  kVertical = 1012, kHorizontal
};
// clang-format on

DialogScript user() {
  return DialogScript(16778);
}

TEST_CASE("The heading names the chosen dimensions in their order") {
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
  OlapPages pages;
  const OLAPItemEntry& heading = pages.data.choice().heading;
  CHECK(pages.play(
      makeOlapLabelsPage,
      user().check(kLeft).setText(kVertical, "0").setText(kHorizontal, "1").step("look", looksRight())));
  CHECK(heading.placement == OLAPItemEntry::Left);
  CHECK(heading.verticalSpacing == 0);
  CHECK(heading.horizontalSpacing == 1440);

  DialogScript::answer("", IDOK);
  CHECK_FALSE(pages.play(makeOlapLabelsPage, user().setText(kHorizontal, "1.01")));
  CHECK(heading.horizontalSpacing == 1440);
}

}  // namespace vr::labels_test
