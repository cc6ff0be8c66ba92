// The tree of a cube's members, what is chosen in it, and the search.
#include "designer/olap/members/member_views.h"

#include "designer/olap/members/find_in_tree.h"
#include "dialogs/olap-members.h"
#include "find_dialog.h"
#include "olap/outline/star_report.h"
#include "platform/window/controls.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// A tree control on a stage, over the cube that holds the Region and Date dimensions. The tree is
// empty until a test calls ShowView on the filler; the helpers then turn its nodes into strings to
// compare.
struct MemberTree {
  MemberTree() {
    stage.open();
    must(cube.Open(region));
    if (!tree.Create(WS_CHILD | WS_VISIBLE | TVS_HASBUTTONS | TVS_LINESATROOT | TVS_HASLINES,
                     {8, 8, 390, 480}, &stage, kTested))
      throw std::runtime_error("no tree");
  }

  // "Region{Germany France}", with the code and number of each choice when they are asked for.
  std::string text(HTREEITEM node, bool choices = false) const {
    // Goes through node and the siblings after it, and calls itself for the children. A null node
    // gives an empty string. Only nodes already in the tree are read, so a branch whose members
    // are not loaded yet prints without braces, like a leaf.
    std::string all;
    for (; node; node = tree.GetNextSiblingItem(node)) {
      const OLAPMemberItem* item = OLAPMemberTreeFiller::ItemOf(tree, node);
      addWord(all, tree.GetItemText(node));
      // A node may stand for no member, as the "Sales" title does; it prints its label alone,
      // where Region prints "Region:0:1".
      if (choices && item)
        all += ':' + std::to_string(item->member.code) + ':' + std::to_string(item->member.level);
      if (const HTREEITEM child = tree.GetChildItem(node)) all += '{' + text(child, choices) + '}';
    }
    return all;
  }
  std::string text(bool choices = false) const { return text(tree.GetRootItem(), choices); }
  std::string selected() const { return tree.GetItemText(tree.GetSelectedItem()); }
  // The name is queued beforehand because FindInTree is not given it as an argument.
  void find(std::string name, AtEndOfTree atEnd = AtEndOfTree::AskFirst) {
    queueSearch(std::move(name));
    FindInTree(&stage, tree, atEnd);
  }

  // The order of these members matters, as they are built from top to bottom: report needs star,
  // region and date are columns of report, filler is made from cube, and tree from filler. They
  // are destroyed in reverse, the tree before its filler.
  const Star star;
  StarReport report{star};
  RDOLAPDatabaseFieldDefinition &region = report.column("Region"), &date = report.column("Date");
  RDOLAPDatabaseFieldDefinition* const regionAndDate[2] = {&region, &date};
  Stage stage{"list 99 200x260\n  button 1 \"OK\""};
  CubeMembers cube;
  OLAPMemberTreeFiller filler{cube};
  VSimpleTree tree{filler};
};

}  // namespace

// Generations count from the top of a dimension and levels from the bottom, while the last number
// is the generation in both views. Region has three, so Lev0 prints 3 and Lev2 prints 1; Date has
// four, so its Lev0 prints 4.
TEST_CASE("Each view shows a dimension's members in its own way") {
  MemberTree shown;
  const struct {
    MemberView view;
    const char* text;
  } cases[] = {
      {MemberView::Members, "Sales{Region:0:1 Date:0:1}"},
      {MemberView::Generations,
       "Sales{Region:0:1{Gen1,Region:1026:1 Gen2,Region:1026:2 Gen3,Region:1026:3} "
       "Date:0:1{Gen1,Date:1026:1 Gen2,Date:1026:2 Gen3,Date:1026:3 Gen4,Date:1026:4}}"},
      {MemberView::Levels,
       "Sales{Region:0:1{Lev0,Region:1027:3 Lev1,Region:1027:2 Lev2,Region:1027:1} "
       "Date:0:1{Lev0,Date:1027:4 Lev1,Date:1027:3 Lev2,Date:1027:2 Lev3,Date:1027:1}}"},
  };
  for (const auto& [view, text] : cases) {
    // The same tree serves all three cases, so each call has to replace what the one before it put
    // there. The title becomes the root, yet the selection goes to the first dimension below it.
    CHECK(shown.filler.ShowView(shown.tree, view, shown.regionAndDate, "Sales") == 0);
    CHECK(shown.text(true) == text);
    CHECK(shown.selected() == "Region");
  }
  // Without a title the dimension itself is the root; subspan(1) leaves only Date.
  CHECK(shown.filler.ShowView(shown.tree, MemberView::TimeSeries,
                              std::span(shown.regionAndDate).subspan(1)) == 0);
  CHECK(shown.text(true) == "Date:0:1{Y-T-D:1028:1 Q-T-D:1028:1}");
}

TEST_CASE("Of two cubes with the same names in two folders, each shows its own generations and members") {
  const Star first;
  Star second;
  std::string definition = starDefinition("shop.db");
  // The erased line is 15 characters long, counting its four leading blanks and the line end.
  definition.replace(definition.find("    level name\n"), 15, "");  // no cities
  writeFile(second.definition, definition);
  second.database.execute("UPDATE city SET country = 'Peru'");
  StarReport reports[] = {StarReport(first), StarReport(second)};
  // The first cube comes again after the second, so that names kept from either one would show up
  // in the other.
  for (const size_t i : {0, 1, 0}) {
    const RDOLAPDatabaseFieldDefinition& region = reports[i].column("Region");
    CubeMembers cube;
    must(cube.Open(region));
    CubeMembers::Names generations, members;
    must(cube.GetGenerationNames(region, generations));
    CHECK(generations.size() == (i == 0 ? 3 : 2));
    // Levels count from the bottom: countries are Lev1 where cities lie below them, but Lev0 where
    // there are no cities.
    must(cube.GetMembersOfLevel(region, i == 0 ? "Lev1,Region" : "Lev0,Region", members));
    CHECK(members[0] == (i == 0 ? "France" : "Peru"));
  }
}

TEST_CASE("Members appear when their branch is opened, and follow the alias table") {
  MemberTree shown;
  CubeMembers::Names tables;
  REQUIRE(shown.cube.GetAliasTables(tables) == 0);
  REQUIRE(tables.size() == 1);
  must(shown.filler.ShowView(shown.tree, MemberView::Members, std::span(shown.regionAndDate).first(1)));
  const HTREEITEM region = shown.tree.GetRootItem();
  shown.tree.Expand(region, true);
  CHECK(shown.text() == "Region{France Germany Luxembourg USA Region Unassigned}");
  // Relabelling the root has to reach the children that are already loaded. Germany is opened only
  // afterwards, with the alias table in force.
  CHECK(shown.filler.RelabelItem(shown.tree, region, tables[0]) == 0);
  const HTREEITEM germany = shown.tree.GetNextSiblingItem(shown.tree.GetChildItem(region));
  shown.tree.Expand(germany, true);
  CHECK(shown.text() == "Region{Frankreich Deutschland{Halle (Saale) Köln} Luxemburg USA Region Unassigned}");
  // The item still holds the name Germany under the label Deutschland, so what is chosen does not
  // depend on the alias table.
  CHECK(OLAPMemberTreeFiller::ItemOf(shown.tree, germany)->member == OlapMember{"Germany", 0, 2});
  CHECK(shown.filler.RelabelItem(shown.tree, region, {}) == 0);
  // The empty table has brought back the members' own names. ExpandBranch must load the countries
  // that were not opened yet, without giving Germany its cities a second time.
  CHECK(shown.filler.ExpandBranch(shown.tree, region) == 0);
  CHECK(shown.text() ==
        "Region{France{France Paris France Unassigned} Germany{Halle (Saale) Köln} "
        "Luxembourg{Luxembourg Luxembourg} USA{USA Paris Say \"Hi\"} "
        "Region Unassigned{Atlantis Region Unassigned Unassigned}}");
}

TEST_CASE("The search goes on behind the selected item, and asks before it starts over") {
  MemberTree shown;
  must(shown.filler.ShowView(shown.tree, MemberView::Members, std::span(shown.regionAndDate).first(1)));
  // Part of a name, in another case, is enough, and the match lies in a branch that the test has
  // not opened.
  shown.find("halle (s");
  CHECK(shown.selected() == "Halle (Saale)");
  CHECK(shown.tree.IsItemVisible(shown.tree.GetSelectedItem()));

  // Germany is the parent of Halle (Saale) and stands before it, so going on from the selection
  // reaches the end without a match. No leaves the selection alone; Yes finds Germany from the
  // top.
  DialogScript::answer("from the top?", IDNO);
  shown.find("Germany");
  CHECK(shown.selected() == "Halle (Saale)");
  DialogScript::answer("from the top?", IDYES);
  shown.find("Germany");
  CHECK(shown.selected() == "Germany");
  // France stands before Germany, so this search has to start over too, but StartOver does so
  // without the question.
  shown.find("france", AtEndOfTree::StartOver);
  CHECK(shown.selected() == "France");
  DialogScript::answer("could not be found", IDOK);
  shown.find("Korea", AtEndOfTree::StartOver);
  CHECK(shown.selected() == "France");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A choice shows its relation, and a time series runs up to a member") {
  using enum memberArgumentDialog::Id;
  const struct {
    OlapMember member;
    const char* text;
  } cases[] = {
      {{"Korea (South)"}, "Korea (South)"},
      {{"Korea (South)", olapCode::Children}, "Korea (South)(Children)"},
      {{"Asia", olapCode::MemberAndChildren}, "Asia(Member and Children)"},
      {{"Asia", olapCode::Descendants}, "Asia(Descendants)"},
      {{"Asia", olapCode::MemberAndDescendants}, "Asia(Member and Descendants)"},
      {{"Gen2,Region", olapCode::Generation}, "Gen2,Region"},
  };
  for (const auto& [member, text] : cases) CHECK(TextOfChoice(member) == text);

  MemberTree shown;
  OlapMember series{"Y-T-D", olapCode::TimeSeries, 1};
  CHECK(RunToLatest(series).name == "Y-T-D(Latest)");
  // The script is queued before the call, since the dialog opens and closes within
  // ChooseSeriesEnd.
  DialogScript(kTemplate).step("look", looksRight()).select(kMembers, "2023 Q1 March").press(IDOK).queue();
  CHECK(ChooseSeriesEnd(&shown.stage, shown.cube, shown.date, false, series));
  CHECK(series.name == "Y-T-D(2023 Q1 March)");
  // The second run starts from "Y-T-D(2023 Q1 March)": the title shows the part before the
  // bracket, and the field the part inside it. Cancel returns false and leaves the series as it
  // was.
  DialogScript(kTemplate)
      .expect([](CDialog& dialog) {
        CHECK(dialog.GetWindowText() == "Select Member [Y-T-D]");
        CHECK(dialog.GetDlgItem(kMembers)->GetWindowText() == "2023 Q1 March");
        return true;
      })
      .press(IDCANCEL)
      .queue();
  CHECK_FALSE(ChooseSeriesEnd(&shown.stage, shown.cube, shown.date, true, series));
  CHECK(series.name == "Y-T-D(2023 Q1 March)");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A dimension shows the members of its own cube, though another one has a dimension of that name") {
  const Star star;
  std::string cubes = readFile(star.definition);
  // Archive goes in before Sales, so a search by the dimension's name alone would meet its Region
  // first, whose members are product families and not countries.
  cubes.insert(cubes.find("cube Sales"),
               "cube Archive from sales\n  measure Orders count\n"
               "  dimension Region from product key code by product_code\n    level family\n");
  writeFile(star.definition, cubes);
  StarReport report(star);
  CubeMembers cube;
  must(cube.Open(report.column("Region")));
  std::vector<CubeMember> children;
  must(cube.GetChildren("Region", {}, children));
  REQUIRE(!children.empty());
  CHECK(children.front().name == "France");
}
