// Cross-tabs over a cube that a report reads as a table.
#include "designer/experts/crosstab/cross_tab_entries.h"
#include "designer/experts/crosstab/cross_tab_sheet.h"
#include "designer/experts/crosstab/expert_ids.h"
#include "dialogs/cross-tab.h"
#include "olap/outline/star_report.h"
#include "support/test_pch.h"

namespace vr::cross_tab_expert {

// The measure and the dimension come from the same star report. Adding the measure as a row has to
// fail without closing the expert, so that the script can go on and add the dimension.
TEST_CASE("Of a cube, measures are summarized, and dimensions are rows and columns") {
  using enum crossTabFieldsPage::Id;
  const Star star;
  StarReport report(star);
  // Builds a step that succeeds when the state of the OK button equals the given one, so the same
  // check serves for a disabled and an enabled button.
  const auto hasOk = [](bool enabled) {
    return [enabled](CDialog& sheet) {
      return sheet.GetDlgItem(IDOK)->IsWindowEnabled() == enabled;
    };
  };
  // The message appears while the script presses kAddRow for Value, so its answer is registered
  // before the expert opens.
  DialogScript::answer("measure cannot be used as a row", IDOK);
  DialogScript(crossTabSheet::kTemplate)
      .step("needs a group", hasOk(false))
      .step("measure", onPage(DialogScript(kTemplate).click(kTree, "Value").press(kAddRow)))
      .step("still needs one", hasOk(false))
      .step("dimension", onPage(DialogScript(kTemplate).click(kTree, "Region").press(kAddRow)))
      .press(IDOK)
      .queue();
  const auto grid = RunCrossTabExpert(nullptr, report.definition(), {}, CrossTabOrigin::New);
  CHECK(DialogScript::failures() == "");
  REQUIRE(grid);
  // No step adds a summary. The measure has to be there without one, while Region becomes the only
  // row although Value was tried first.
  CHECK(grid->summaries[0].field.get() == &report.column("Value"));
  REQUIRE(grid->groups.rows.size() == 1);
  CHECK(grid->groups.rows[0].options.GetConditionField() == &report.column("Region"));
}

TEST_CASE("The generations of a dimension stand together and in their order") {
  const Star star;
  StarReport report(star);
  // "D2" is the second generation of the dates, "R2" that of the regions, "v" something else.
  const auto group = [&](const std::string& name) {
    if (name == "v") return VCrossTabGroupDescription{.options = RDGroupOptions(&report.column("Value"))};
    const std::string dimension = name[0] == 'D' ? "Date" : "Region";
    // The digit goes into the field name as it stands: "D3" becomes "Sales.Date, Gen 3" and "R2"
    // becomes "Sales.Region, Gen 2".
    return VCrossTabGroupDescription{
        .options = RDGroupOptions(&report.field("Sales." + dimension + ", Gen " + name[1]))};
  };
  const struct {
    std::vector<std::string> groups;
    const char* added;
    // The index asked for, and the one that placeOfGeneration has to give instead.
    size_t wanted, place;
  } cases[] = {
      {{}, "D2", 0, 0},
      {{"D2"}, "D3", 0, 1},
      {{"D3"}, "D2", 1, 0},
      {{"v", "D2", "D3", "v"}, "D4", 0, 3},
      {{"D2", "D3"}, "R2", 0, 0},
      {{"D2", "D3"}, "R2", 1, 2},
      {{"D2", "D3", "v"}, "R2", 1, 2},
      {{"D2", "D3"}, "R2", 2, 2},
      {{"v", "D2"}, "R2", 1, 1},
      {{"D2", "D3"}, "v", 1, 1},
  };
  for (const auto& c : cases) {
    std::vector<VCrossTabGroupDescription> groups;
    std::string names;
    for (const std::string& name : c.groups) {
      groups.push_back(group(name));
      names += name + " ";
    }
    CAPTURE(names);
    CAPTURE(c.wanted);
    // R2 wanted at 1 between D2 and D3 would part the dates, so it goes to 2. D4 wanted at 0 in "v
    // D2 D3 v" goes to 3, right after D3. A "v" may part them and stays at 1.
    CHECK(placeOfGeneration(groups, group(c.added), c.wanted) == c.place);
  }
}

}  // namespace vr::cross_tab_expert
