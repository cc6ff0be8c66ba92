/*
 * Tests the dialog in which members of a dimension are marked in a tree, either many at once or a
 * single one. Each test builds a cube over a Star, finds the dimension's field in the report,
 * queues a script of clicks and calls askForMembers or askForMember. The selection or member
 * passed in is both the starting state of the tree and the place for the result, and it must stay
 * as it was when the user cancels. Selections are compared as short texts made by textOf.
 */
#include "designer/olap/expert/dimension_dialog.h"

#include "dialogs/olap-members.h"
#include "platform/window/script.h"
#include "report/definition/report_definition.h"
#include "support/dialog_look.h"
#include "support/olap_grid.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Keeps together what the dialog needs: the data, a report with the cube, and the field of one
// dimension. A change to the data is executed before the cube is added, so that the cube finds the
// changed members.
struct Dimension {
  Star star;
  TestReport report;
  RDOlapDimensionFieldDefinition* field = nullptr;
  FieldReference kept;

  explicit Dimension(std::string_view name, const std::string& change = {}) {
    star.database.execute(change);
    RDOlapCubeInfo& cube = report.definition().GetCubeManager().AddCube(starCube(star));
    must(findDimensionField(report.fields(), cube, name, field));
    kept.Set(field);
  }
};

// "Germany+children", each after the last component of its path; "all" without a list.
std::string textOf(const RDOlapDimensionSelection& selection) {
  // In this mode the list doesn't count, so it is not read.
  if (selection.mode == RDOlapDimensionSelection::AllMembers) return "all";
  std::string text;
  for (const auto& [name, relation] : selection.members) {
    const char* kept[] = {"", "+children", "+descendants"};
    // A path has two backslashes before each component, so the text after the last pair is the
    // member's own name. The relation is used as an index and must be 0, 1 or 2: the path of
    // Germany with 1 becomes "Germany+children".
    text += (text.empty() ? "" : ", ") + name.substr(name.rfind("\\\\") + 2) + kept[relation];
  }
  return text;
}

RDOlapDimensionSelection selectionOf(std::vector<OlapMemberItem> members) {
  RDOlapDimensionSelection selection("Region");
  selection.mode = RDOlapDimensionSelection::ListedMembers;
  selection.members = std::move(members);
  return selection;
}

}  // namespace

TEST_CASE("Marks become a selection of members") {
  using enum dimensionDialog::Id;
  Dimension region("Region");
  const std::string top = "\\\\Region", germany = top + "\\\\Germany", halle = germany + "\\\\Halle (Saale)";
  const auto tree = [] {
    return DialogScript(kTemplate);
  };
  // A branch that is chosen as a whole has to be split when something below it is unmarked. With
  // Region and its descendants chosen, a click on Köln leaves Region and Germany as single
  // members, Halle (Saale) with its descendants, and the other countries with theirs.
  const struct {
    const char* what;
    std::vector<OlapMemberItem> before;  // none: all members
    DialogScript user;
    const char* after;
  } cases[] = {
      {"nothing is changed", {{halle, 0}, {germany, 1}}, tree(), "Halle (Saale), Germany+children"},
      {"one of all is left out",
       {},
       tree().expand(kTree, "Region").click(kTree, "France"),
       "Region, Germany+descendants, Luxembourg+descendants, USA+descendants, Unassigned+descendants"},
      {"what stands between is marked too",
       {{top, 0}},
       tree().expand(kTree, "Region").expand(kTree, "Germany").click(kTree, "Halle (Saale)"),
       "Region, Germany, Halle (Saale)"},
      {"a gap is filled", {{halle, 0}}, tree().click(kTree, "France"), "France, Germany, Halle (Saale)"},
      {"a branch by one button",
       {{germany, 0}},
       tree().click(kTree, "USA").press(kDescendants),
       "Germany, USA+descendants"},
      {"one child of several is left out",
       {{germany, 1}},
       tree().expand(kTree, "Germany").click(kTree, "Köln"),
       "Germany, Halle (Saale)"},
      {"a member that was below a chosen branch leaves the others their descendants",
       {{top, 2}},
       tree().expand(kTree, "Region").expand(kTree, "Germany").click(kTree, "Köln"),
       "Region, France+descendants, Germany, Halle (Saale)+descendants, Luxembourg+descendants, "
       "USA+descendants, Unassigned+descendants"},
      {"a double click only opens",
       {{germany, 2}},
       tree().doubleClick(kTree, "Germany"),
       "Germany+descendants"},
      {"all again", {{halle, 0}}, tree().press(kAll), "all"},
      {"a single member", {{germany, 2}}, tree().press(kClear).click(kTree, "France"), "France"},
  };
  for (const auto& test : cases) {
    CAPTURE(std::string(test.what));
    RDOlapDimensionSelection selection("Region");
    if (!test.before.empty()) selection = selectionOf(test.before);
    // France stands one level above Halle (Saale). The selection then covers both levels, so
    // Germany is added as the parent of Halle, and the user is told. The answer is queued for this
    // case alone, since no other brings the message.
    if (std::string(test.what) == "a gap is filled") DialogScript::answer("above the selected", IDOK);
    // The cases are constant, so a copy of the script gets the last steps.
    DialogScript(test.user).step("look", looksRight("dimensionDialog-marks")).press(IDOK).queue();
    CHECK(askForMembers(nullptr, *region.field, selection, false));
    CHECK(textOf(selection) == test.after);
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("A selection can name each member") {
  using enum dimensionDialog::Id;
  Dimension region("Region");
  const std::string germany = "\\\\Region\\\\Germany";
  // Most cases leave the tree alone and just press OK, which is what the defaults stand for. What
  // is tested there is how the stored relations are resolved into single members.
  const struct {
    std::vector<OlapMemberItem> before;
    const char* after;
    DialogScript user = DialogScript(kTemplate);
    const char* told = nullptr;
  } cases[] = {
      {{{germany, 1}}, "Germany, Halle (Saale), Köln"},
      {{{germany, 2}}, "Germany, Halle (Saale), Köln"},
      {{},
       "Region, France, Paris, Unassigned, Germany, Halle (Saale), Köln, Luxembourg, Luxembourg, USA, "
       "Paris, Say \"Hi\", Unassigned, Atlantis, Unassigned"},
      // Each has members in the last generation.
      {{{germany, 0}, {"\\\\Region\\\\France", 0}},
       "France, Paris, Unassigned, Germany, Halle (Saale)",
       DialogScript(kTemplate).expand(kTree, "Germany").click(kTree, "Halle (Saale)"),
       "below the selected"},
  };
  for (const auto& test : cases) {
    RDOlapDimensionSelection selection("Region");
    if (!test.before.empty()) selection = selectionOf(test.before);
    // Here Germany and France are chosen and the click adds Halle (Saale), one level further down.
    // France then needs members on that level too, so Paris and Unassigned come along, and the
    // message tells of it.
    if (test.told) DialogScript::answer(test.told, IDOK);
    DialogScript(test.user).press(IDOK).queue();
    CHECK(askForMembers(nullptr, *region.field, selection, false, KeptMembers::Singly));
    CHECK(textOf(selection) == test.after);
    // Single members must still count as whole generations, even when they were stored with a
    // relation before.
    CHECK(selection.HasGenerations());
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("A cancelled or empty choice of members changes nothing") {
  Dimension region("Region");
  RDOlapDimensionSelection selection("Region");
  DialogScript(dimensionDialog::kTemplate)
      .press(dimensionDialog::kClear)
      .expect([](CDialog& dialog) { return !dialog.GetDlgItem(IDOK)->IsWindowEnabled(); })
      .press(IDCANCEL)
      .queue();
  CHECK_FALSE(askForMembers(nullptr, *region.field, selection, false));
  CHECK(textOf(selection) == "all");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A member is found though its small letters take fewer bytes") {
  // In UTF-8 "İ" takes two bytes and a small "i" one. A position found in the text in small
  // letters therefore doesn't fit the original name.
  Dimension region("Region", "UPDATE city SET name = 'İzmir' WHERE name = 'Halle (Saale)'");
  std::string member = "\\\\Region\\\\Germany\\\\İzmir";
  const std::string before = member;
  DialogScript(dimensionDialog::kTemplate)
      .expect([](CDialog& dialog) { return dialog.GetDlgItem(IDOK)->IsWindowEnabled(); })
      .press(IDOK)
      .queue();
  CHECK(askForMember(nullptr, *region.field, member, nullptr, false));
  CHECK(member == before);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("One member is found in the tree and replaced") {
  using enum dimensionDialog::Id;
  Dimension region("Region");
  const std::string halle = "\\\\Region\\\\Germany\\\\Halle (Saale)";
  std::string member = halle;
  // Nothing is clicked, so the member that comes back is the one the tree had selected when it
  // opened.
  DialogScript(kTemplate).step("look", looksRight("dimensionDialog-member")).press(IDOK).queue();
  CHECK(askForMember(nullptr, *region.field, member, nullptr, true));
  CHECK(member == halle);

  DialogScript(kTemplate).click(kTree, "Köln").press(IDOK).queue();
  CHECK(askForMember(nullptr, *region.field, member, nullptr, true));
  CHECK(member == "\\\\Region\\\\Germany\\\\Köln");

  // Only these members can be chosen: Germany with its children, and USA alone. The tree shows
  // Germany as "Deutschland", while the paths that go in and come out keep the member's own name.
  const RDOlapDimensionSelection offered =
      selectionOf({{"\\\\Region\\\\Germany", 1}, {"\\\\Region\\\\USA", 0}});
  DialogScript(kTemplate)
      .expect([](CDialog& dialog) { return !dialog.GetDlgItem(IDOK)->IsWindowEnabled(); })
      .expand(kTree, "Deutschland")
      .step("look", looksRight("dimensionDialog-offered"))
      .click(kTree, "USA")
      .press(IDOK)
      .queue();
  member = "\\\\Region\\\\Nowhere";
  CHECK(askForMember(nullptr, *region.field, member, &offered, true));
  CHECK(member == "\\\\Region\\\\USA");
  CHECK(DialogScript::failures() == "");
}
