/*
 * Plays a scripted user on the slice page of the grid expert and compares the slices and report
 * groups that come out. user() and userAt() script the page, members() the dialog in which a
 * dimension's members are chosen; such a script has to be queued before the page that opens the
 * dialog is played. Moving a dimension to the page list turns it into groups in pages.settings,
 * which groupsOf() writes as text. Some cases go on to build the report from these settings and
 * look at the grids it prints. The last two open the dialog of group fields directly, without the
 * page.
 */
#include <random>

#include "database/definition/database_definition.h"
#include "designer/experts/build/build_report.h"
#include "designer/olap/expert/dimension_lists.h"
#include "designer/olap/pages/group_fields_dialog.h"
#include "dialogs/olap-expert.h"
#include "dialogs/olap-grid-expert.h"
#include "dialogs/olap-members.h"
#include "output/print/pdf_pages.h"
#include "shown_page.h"

namespace vr::slice_test {

DialogScript user() {
  return DialogScript(slicePage::kTemplate);
}
// A tree's clicks are posted to the page.
DialogScript userAt(uint16_t tree, std::string row) {
  // This step passes whatever it finds. It pumps the waiting messages, so that the page has
  // handled the click before the next step presses a button or key.
  return user().click(tree, std::move(row)).expect([](CDialog&) {
    PumpMessages();
    return true;
  });
}

// What the user then does in the dialog of a dimension's members.
DialogScript members() {
  // Clears first, so that the rows clicked afterwards are exactly the chosen members. The caller
  // still has to press IDOK or IDCANCEL and queue the script.
  return DialogScript(dimensionDialog::kTemplate).press(dimensionDialog::kClear);
}

// "Region, Level 1: France Germany" for each group, outermost first.
std::string groupsOf(const ReportExpertInfo& settings) {
  std::string text;
  for (auto& group : settings.groups) {
    text += group->options.GetConditionField()->GetName() + ':';
    // A group without named ranges gives null here and shows as its field and a colon alone, as in
    // "Region, Level 2:".
    if (const RDValueRangeList* named = group->options.GetSpecifiedGroups())
      for (const RDValueRange& range : named->ranges) text += ' ' + range.name;
    text += '\n';
  }
  return text;
}
std::string groupsOf(const OlapPages& pages) {
  return groupsOf(pages.settings);
}

// Makes Region a page dimension with two countries. They are clicked in the opposite order to the
// one in which the group lists them, so the order of the clicks does not count.
void makeRegionPage(OlapPages& pages) {
  members()
      .expand(dimensionDialog::kTree, "Region")
      .click(dimensionDialog::kTree, "Frankreich")
      .click(dimensionDialog::kTree, "Deutschland")
      .press(IDOK)
      .queue();
  REQUIRE(pages.play(makeOlapSlicePage,
                     userAt(slicePage::kSlices, "Region = Region").press(slicePage::kToPages)));
}

TEST_CASE("The user chooses the member that a slice shows") {
  using enum dimensionDialog::Id;
  OlapPages pages;
  const std::string before = pages.slices();
  DialogScript(kTemplate).expand(kTree, "Region").click(kTree, "Deutschland").press(IDCANCEL).queue();
  // The play succeeds although the inner dialog is cancelled, since the page itself is confirmed;
  // the slices tell whether the cancelled choice was dropped.
  CHECK(pages.play(makeOlapSlicePage, user().doubleClick(slicePage::kSlices, "Region = Region")));
  CHECK(pages.slices() == before);

  DialogScript(kTemplate).expand(kTree, "Region").click(kTree, "Deutschland").press(IDOK).queue();
  CHECK(pages.play(makeOlapSlicePage,
                   user().doubleClick(slicePage::kSlices, "Region = Region").step("look", looksRight())));
  // The slice holds the member's own name, Germany, while the dialog and the page's row show its
  // alias, Deutschland.
  CHECK(pages.slices() == "Measures=Amount Region=Germany");

  DialogScript(kTemplate).click(kTree, "Frankreich").press(IDOK).queue();
  // The row's text has changed with the choice. Enter on the row opens the same dialog as a double
  // click.
  CHECK(pages.play(makeOlapSlicePage, userAt(slicePage::kSlices, "Region = Deutschland").keys("{Enter}")));
  CHECK(pages.slices() == "Measures=Amount Region=France");
}

TEST_CASE("A page dimension groups the report by its members") {
  using enum dimensionDialog::Id;
  OlapPages pages;
  SUBCASE("of one generation") {
    makeRegionPage(pages);
    // REQUIRE ends the case here on a mismatch, because the next lines take the first group, its
    // named ranges and the first of them unchecked.
    REQUIRE(groupsOf(pages) == "Region, Level 1: Deutschland Frankreich\n");
    const RDValueRangeList& named = *pages.settings.groups[0]->options.GetSpecifiedGroups();
    CHECK(named.othersMode == OthersMode::Discarded);
    // The range is named by the alias, but its condition compares the field with the member's own
    // name.
    CHECK(named.ranges[0].condition == "{Region.Region, Level 1} = \"Germany\"");
    // Region now stands without "=" and a member, because the groups supply the member.
    CHECK(pages.slices() == "Measures=Amount Region");
  }
  SUBCASE("whatever its table is called") {
    DBDatabaseDefinition& tables = pages.definition().GetDatabaseDefinition();
    std::string table;
    uint16_t place = 0;
    while (!tables.GetTableAlias(place, table) && table != "Region") ++place;
    // The table is renamed before the page dimension is made, so the condition has to be built
    // from the table's present alias, Places, while the dimension is still called Region.
    must(tables.SetTableAlias(place, "Places"));
    makeRegionPage(pages);
    const RDValueRangeList& named = *pages.settings.groups[0]->options.GetSpecifiedGroups();
    CHECK(named.ranges[0].condition == "{Places.Region, Level 1} = \"Germany\"");
    // On the way back the group must be recognised as Region's, though its field now belongs to a
    // table of another name.
    CHECK(pages.play(makeOlapSlicePage, userAt(slicePage::kPages, "Region").press(slicePage::kToSlices)));
    CHECK(groupsOf(pages) == "");
  }
  SUBCASE("of several") {
    members()
        .expand(kTree, "Region")
        .click(kTree, "Deutschland")
        .expand(kTree, "Deutschland")
        .click(kTree, "Halle (Saale)")
        .press(IDOK)
        .queue();
    CHECK(pages.play(makeOlapSlicePage,
                     userAt(slicePage::kSlices, "Region = Region").press(slicePage::kToPages)));
    // A country and a city lie on different levels, so they make two groups, the upper level
    // outermost, and each names just the member of its own level.
    CHECK(groupsOf(pages) == "Region, Level 1: Deutschland\nRegion, Level 2: Halle (Saale)\n");
  }
  SUBCASE("not when the user cancels") {
    members().press(IDCANCEL).queue();
    const std::string before = pages.slices();
    // No row is chosen by the script, so the button acts on the row that the page has selected
    // when it opens.
    CHECK(pages.play(makeOlapSlicePage, user().press(slicePage::kToPages)));
    CHECK(groupsOf(pages) == "");
    CHECK(pages.slices() == before);
  }
}

TEST_CASE(
    "Two page dimensions repeat the grid for each pair of members, also in a report that a program made") {
  OlapPages pages;
  makeRegionPage(pages);
  members()
      .click(dimensionDialog::kTree, "Amount")
      .click(dimensionDialog::kTree, "Orders")
      .press(IDOK)
      .queue();
  REQUIRE(pages.play(makeOlapSlicePage,
                     userAt(slicePage::kSlices, "Measures = Amount").press(slicePage::kToPages)));
  // The expert's data is finished first and the report built from the settings afterwards; the
  // cases below keep this order too.
  pages.data.Finish();
  must(BuildExpertReport(pages.document(), pages.settings));
  size_t grids = 0;
  // A grid prints its column heads as one line "2023 2024", so the lines equal to it count the
  // grids.
  for (const auto& page : printedLines(pages)) grids += size_t(std::ranges::count(page, "2023 2024"));
  // Six in all: Measures, moved last, is outermost and has a grid for Amount and one for Orders,
  // and each of these holds one for Deutschland and one for Frankreich.
  CHECK(grids == 2 + 2 * 2);  // The outer group has one of its own.
}

TEST_CASE("The grid is printed once for each chosen member, also after others are chosen") {
  OlapPages pages;
  // Prints the document anew at each call, so a text to compare with has to be taken before the
  // report is built again.
  const auto printed = [&] {
    std::string text;
    for (const auto& page : printedLines(pages))
      for (const std::string& line : page) text += line + '\n';
    return text;
  };
  // Works out the lines of the grids from the facts in the database, so no amounts are written
  // down here. Each pair is the name that the query needs and the alias that is printed above the
  // grid.
  const auto expected = [&](std::initializer_list<std::pair<const char*, const char*>> countries) {
    std::string text;
    for (const auto& [country, alias] : countries) {
      text += std::string(alias) + "\n2023 2024\n";
      const auto line = [&, name = country](std::string cells, const std::string& condition) {
        // Each year's sum follows the label after a space, in the order of the columns. Facts
        // without a year are left out of the sums. A year without facts yields no row and would
        // make the line shorter.
        for (const auto& row : pages.star.database.query(
                 "SELECT printf('%.2f', sum(amount)) FROM " + std::string(kStarFacts) + " WHERE country = '" +
                 name + "' AND year IS NOT NULL" + condition + " GROUP BY year ORDER BY year"))
          cells += (cells.empty() ? "" : " ") + row[0];
        text += cells + '\n';
      };
      line("Product Tools", " AND family = 'Tools'");
      line("Toys", " AND family = 'Toys'");
      line("Total", "");
    }
    return text;
  };
  // Between the page's date and its number.
  const auto prints = [&](const std::string& grids) {
    // The newline in front makes the match begin at the start of a line. Several grids have to
    // follow one another directly, as nothing between them is allowed for.
    return printed().find('\n' + grids) != std::string::npos;
  };

  makeRegionPage(pages);
  pages.data.Finish();
  must(BuildExpertReport(pages.document(), pages.settings));
  CHECK(prints(expected({{"Germany", "Deutschland"}, {"France", "Frankreich"}})));

  const std::string before = printed();
  // Opens the expert again on the finished report: settings and data are read afresh from the
  // document, the other pages are confirmed untouched, and the report is built once more.
  const auto runAgain = [&](const DialogScript& steps, std::optional<DialogScript> inMembers = {}) {
    ReportExpertInfo settings(&pages.document());
    OLAPGridExpertData data(settings);
    must(data.Start());
    for (const OlapPageMaker other : {makeOlapCustomizeStylePage, makeOlapLabelsPage})
      CHECK(pages.play(other, user(), data));
    // Queued only after the other pages have been played, as it is meant for the dialog that the
    // slice page opens.
    if (inMembers) inMembers->queue();
    CHECK(pages.play(makeOlapSlicePage, steps, data));
    data.Finish();
    must(BuildExpertReport(pages.document(), settings));
  };
  runAgain(user());
  CHECK(printed() == before);
  // Without kClear the dialog opens with the present members chosen, so the click takes Frankreich
  // out and leaves Deutschland.
  runAgain(user().doubleClick(slicePage::kPages, "Region"),
           DialogScript(dimensionDialog::kTemplate).click(dimensionDialog::kTree, "Frankreich").press(IDOK));
  // Germany's grid was in the earlier print as well, so finding it proves no change; this
  // comparison does.
  CHECK(printed() != before);
  CHECK(prints(expected({{"Germany", "Deutschland"}})));
}

TEST_CASE("Members of a page dimension that are confirmed as they are stay, whichever grid was opened") {
  using enum slicePage::Id;
  OlapPages pages;
  // kFields takes the fields of the dimension in place of single members, which gives Region a
  // group for each of its three levels.
  members().press(groupFieldsDialog::kFields).press(IDOK).queue();
  REQUIRE(pages.play(makeOlapSlicePage, userAt(kSlices, "Region = Region").press(kToPages)));
  members()
      .click(dimensionDialog::kTree, "Amount")
      .click(dimensionDialog::kTree, "Orders")
      .press(IDOK)
      .queue();
  REQUIRE(pages.play(makeOlapSlicePage, userAt(kSlices, "Measures = Amount").press(kToPages)));
  pages.data.Finish();
  must(BuildExpertReport(pages.document(), pages.settings));
  const std::string before = groupsOf(pages.settings);
  const std::vector<RDReportObject*> grids = pages.definition().GetOlapGrids();
  // One grid for each group: Measures and the three levels of Region.
  CHECK(grids.size() == 4);
  for (RDReportObject* grid : grids)
    for (const char* dimension : {"Region", "Measures"}) {
      // Read from the document for each grid and dimension, so that one confirmation cannot
      // influence the next.
      ReportExpertInfo settings(&pages.document());
      OLAPGridExpertData data(settings, {.grid = static_cast<RDOlapGridObject*>(grid)});
      must(data.Start());
      // A grid in an outer group does not depend on the dimensions grouped further in, so for it
      // they are no page dimensions and the page list has no such row to open.
      if (!FindSlice(data.choice().slices, dimension)->IsFieldDriven()) continue;  // in an outer group
      DialogScript(dimensionDialog::kTemplate).press(IDOK).queue();
      CHECK(pages.play(makeOlapSlicePage, user().doubleClick(kPages, dimension), data));
      CHECK(groupsOf(settings) == before);
    }
}

TEST_CASE("Page dimensions have an order, and become slices again") {
  using enum slicePage::Id;
  OlapPages pages;
  makeRegionPage(pages);
  members()
      .click(dimensionDialog::kTree, "Amount")
      .click(dimensionDialog::kTree, "Orders")
      .press(IDOK)
      .queue();
  // Measures is the one slice left, so no row needs to be chosen. A dimension moved with the
  // button becomes the outermost group.
  CHECK(pages.play(makeOlapSlicePage, user().press(kToPages).step("look", looksRight("slicePage-pages"))));
  const std::string region = "Region, Level 1: Deutschland Frankreich\n",
                    measures = "Measures, Level 0: Amount Orders\n";
  CHECK(groupsOf(pages) == measures + region);
  CHECK(pages.play(makeOlapSlicePage, userAt(kPages, "Region").press(kUp)));
  CHECK(groupsOf(pages) == region + measures);
  // Confirming the page untouched must not put the groups back into the order in which they were
  // made.
  CHECK(pages.play(makeOlapSlicePage, user()));
  CHECK(groupsOf(pages) == region + measures);
  DialogScript(dimensionDialog::kTemplate).click(dimensionDialog::kTree, "Orders").press(IDOK).queue();
  CHECK(pages.play(makeOlapSlicePage, user().doubleClick(kPages, "Measures")));
  CHECK(groupsOf(pages) == region + "Measures, Level 0: Amount\n");
  // This group is added to the settings directly, not through the page, although its field belongs
  // to Region too.
  pages.settings.groups.Add(
      std::make_unique<GroupWizardInfo>(RDGroupOptions(&pages.field("Region.Region, Level 2"))));
  // The row stays selected when it moves down, so kToSlices still acts on Region.
  CHECK(pages.play(makeOlapSlicePage, userAt(kPages, "Region").press(kDown).press(kToSlices)));
  CHECK(groupsOf(pages) == "Measures, Level 0: Amount\nRegion, Level 2:\n");  // That one is the user's own.
  // Back among the slices, Region shows its top member again and not one of the countries that
  // were chosen.
  CHECK(pages.slices() == "Measures Region=Region");
}

TEST_CASE("Dimensions are dragged from one role to the other, and into another order") {
  using enum slicePage::Id;
  OlapPages pages;
  // A row onto another one, or below all.
  const auto dragged = [](uint16_t from, const char* row, uint16_t to, const char* onto = "") {
    // The step runs after dragged() has returned and holds copies. Of row and onto these are just
    // pointers, so their texts must outlive the script, as literals do.
    return user().step("drag", [=](CDialog& page) {
      const auto placeOf = [&](uint16_t id, std::string_view text) -> MousePlace {
        auto& tree = *page.item<OlapButtonTree>(id);
        // If no row has the text, the place remains the whole client area, and its middle lies
        // below the few rows.
        Rect place = tree.GetClientRect();
        for (auto& node : tree.GetNodes())
          if (node->GetText() == text) tree.GetItemRect(node->GetHandle(), place, true);
        return {&tree, middleOf(place)};
      };
      const MousePlace start = placeOf(from, row);
      // The short move to the right comes first because Windows starts a drag only when the mouse
      // has left a small area around the point of the press.
      dragMouse({start, {start.window, start.at + Point{9, 0}}, placeOf(to, onto)});
      return true;
    });
  };
  const auto takeAllMembers = [] {
    members().press(groupFieldsDialog::kFields).press(IDOK).queue();
  };
  // The dimensions of the groups.
  const auto order = [&] {
    std::string text;
    for (auto& group : pages.settings.groups) {
      const std::string field = group->options.GetConditionField()->GetName();
      addWord(text, field.substr(0, field.find(',')));
    }
    return text;
  };
  // No script for members is queued, since a drop on the list of slices must not open that dialog.
  CHECK(pages.play(makeOlapSlicePage, dragged(kSlices, "Region = Region", kSlices, "Measures = Amount")));
  CHECK(order() == "");
  takeAllMembers();
  CHECK(pages.play(makeOlapSlicePage, dragged(kSlices, "Region = Region", kPages)));
  takeAllMembers();
  CHECK(pages.play(makeOlapSlicePage, dragged(kSlices, "Measures = Amount", kPages)));
  // Dropped below all, Measures becomes the innermost group, whereas the button would put it
  // outermost. Region counts three times, once for each level.
  CHECK(order() == "Region Region Region Measures");
  CHECK(pages.play(makeOlapSlicePage, dragged(kPages, "Measures", kPages, "Region")));
  // The drag moves a dimension past all groups of another one, not past a single level.
  CHECK(order() == "Measures Region Region Region");
  CHECK(pages.play(makeOlapSlicePage, dragged(kPages, "Region", kSlices)));
  CHECK(order() == "Measures");
}

TEST_CASE("Where the report has other tables, fields of the dimension are chosen") {
  using enum groupFieldsDialog::Id;
  OlapPages pages;
  RDOlapDimensionFieldDefinition* region = nullptr;
  must(pages.data.FindDimensionField("Region", region));
  std::vector<RDFieldDefinition*> fields;
  DialogScript(kTemplate).press(kAdd).press(IDCANCEL).queue();
  // Cancelling returns false and leaves the groups in the settings as they were.
  CHECK_FALSE(askForGroupFields(nullptr, pages.data, *region, fields));
  CHECK(groupsOf(pages) == "");

  const auto lists = [](const char* text) {
    return [=](CDialog& dialog) {
      return rowsOf(dialog, kGroups) == text;
    };
  };
  // The dialog lists the innermost group first, while groupsOf() begins with the outermost, so the
  // three levels appear in opposite orders in the two checks.
  DialogScript(kTemplate)
      .press(kAddAll)
      .expect(lists("Region, Level 2 Region, Level 1 Region, Level 0"))
      .step("look", looksRight())
      .press(IDOK)
      .queue();
  CHECK(askForGroupFields(nullptr, pages.data, *region, fields));
  CHECK(groupsOf(pages) == "Region, Level 0:\nRegion, Level 1:\nRegion, Level 2:\n");

  // The dialog opens with the groups of the last visit, so the middle one can be removed at once.
  DialogScript(kTemplate).click(kGroups, "Region, Level 1").press(kRemove).press(IDOK).queue();
  CHECK(askForGroupFields(nullptr, pages.data, *region, fields));
  CHECK(groupsOf(pages) == "Region, Level 0:\nRegion, Level 2:\n");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Groups stand as the fields of their dimension were moved, however often") {
  using enum groupFieldsDialog::Id;
  OlapPages pages;
  RDOlapDimensionFieldDefinition* region = nullptr;
  must(pages.data.FindDimensionField("Region", region));
  std::vector<RDFieldDefinition*> fields;
  std::vector<std::string> chosen;  // as they stand in the dialog, the innermost group first
  // The fixed seed gives the same clicks in each run, so a failure can be repeated.
  std::minstd_rand random(1);
  // The groups and chosen both carry over from one visit to the next, so the dialog must also open
  // in the order that the last visit left.
  for (int visit = 0; visit < 30; ++visit) {
    DialogScript user(kTemplate);
    for (int step = 0; step < 6; ++step) {
      const std::string field = "Region, Level " + std::to_string(random() / 8 % 3);
      const auto at = std::ranges::find(chosen, field);
      const uint32_t action = random() / 8 % 3;
      // chosen copies what each click should do. A new field goes to the end, which is the
      // outermost place. A step that is not possible, such as moving the first row up, clicks
      // nothing, and the last remaining field is never removed.
      if (at == chosen.end()) {
        user.click(kFields, field).press(kAdd);
        chosen.push_back(field);
      } else if (action == 0 && chosen.size() > 1) {
        user.click(kGroups, field).press(kRemove);
        chosen.erase(at);
      } else if (action == 1 && at != chosen.begin()) {
        user.click(kGroups, field).press(kUp);
        std::iter_swap(at, at - 1);
      } else if (action == 2 && at + 1 != chosen.end()) {
        user.click(kGroups, field).press(kDown);
        std::iter_swap(at, at + 1);
      }
    }
    user.press(IDOK).queue();
    CHECK(askForGroupFields(nullptr, pages.data, *region, fields));
    std::string groups;
    // Each field is put in front of the text so far, which turns the order round: Level 2, Level 0
    // in the dialog becomes Level 0, Level 2 in the groups.
    for (const std::string& field : chosen) groups = field + ":\n" + groups;
    CHECK(groupsOf(pages) == groups);
  }
  CHECK(DialogScript::failures() == "");
}

}  // namespace vr::slice_test
