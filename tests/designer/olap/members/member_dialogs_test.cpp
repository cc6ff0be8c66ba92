// The dialogs about the members that a report reads of a cube.
#include "database/access/registry/opened_list.h"
#include "designer/common/browse_field.h"
#include "designer/fields/tree_ids.h"
#include "designer/olap/members/member_functions.h"
#include "designer/olap/members/members_dialog.h"
#include "designer/olap/members/top_n.h"
#include "designer/selection/condition_controls.h"
#include "dialogs/olap-members.h"
#include "dialogs/report-fields.h"
#include "dialogs/top-n.h"
#include "find_dialog.h"
#include "olap/outline/star_report.h"
#include "platform/window/controls.h"
#include "support/dialog_look.h"
#include "support/row_drags.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

constexpr uint16_t kTree = kFieldTreeId;

struct CubeReport : StarReport {
  // Only a reference to the star's database is kept, so the star has to outlive the report.
  explicit CubeReport(Star& star) : StarReport(star), database(star.database) {}

  // The countries with their sums in cents, for the facts of the condition.
  std::string countries(const std::string& condition, const std::string& more = "") {
    std::string text;
    // Each row becomes a name, a space, the sum in hundredths and another space, which is also how
    // rows() reads: 12.5 for France gives "France 1250 ". What is passed as more follows GROUP BY,
    // so it can hold an order and a limit.
    for (const auto& row :
         database.query("SELECT country, CAST(round(100 * sum(amount)) AS integer) FROM " +
                        std::string(kStarFacts) + " WHERE " + condition + " GROUP BY country " + more))
      text += row[0] + ' ' + row[1] + ' ';
    return text;
  }
  std::string rows(const char* dimension) { return read({&column(dimension), &column("Value")}); }

  SqliteDatabase& database;
};

auto isEnabled(uint16_t id, bool enabled) {
  return [=](CDialog& dialog) {
    // A step made from this passes when the control's state is the wanted one, so false demands
    // that it is disabled.
    return bool(dialog.GetDlgItem(id)->IsWindowEnabled()) == enabled;
  };
}
auto relate(uint16_t command) {
  return [=](CDialog& dialog) {
    // The command acts on the member selected in the dialog. The step passes whatever happens, and
    // the effect shows in the members compared later.
    dialog.SendMessage(WM_COMMAND, command);
    return true;
  };
}

}  // namespace

// ---- Browsing

TEST_CASE("A field's members are browsed, and taken over by who wants them") {
  using enum browseMembersDialog::Id;
  Star star;
  CubeReport report(star);
  RDOLAPDatabaseFieldDefinition& region = report.column("Region");
  Stage stage("button 1 \"OK\"");
  // The dialog tells its parent each chosen value through a pointer to a string; the text is
  // copied here while the message is being handled.
  stage.describe = [](const Msg& m) {
    return m.id == VM_VALUE_CHOSEN ? *reinterpret_cast<const std::string*>(m.lParam) : std::string();
  };
  stage.open();

  // When members are only looked at, the button to choose is hidden and a double click tells the
  // parent nothing.
  DialogScript(kTemplate)
      .expand(kTree, "Germany")
      .doubleClick(kTree, "Köln")
      .step("cannot choose", [](CDialog& dialog) { return !dialog.GetDlgItem(kChoose)->IsWindowVisible(); })
      .step("look", looksRight())
      .press(IDOK)
      .queue();
  CHECK(browseMembers(&stage, region, MemberBrowsing::Look) == 0);
  CHECK(stage.takeHeard() == "");

  // The browser's script comes before that of the search, in the order in which the two dialogs
  // open. No IDOK is needed, since choosing one member ends the dialog.
  DialogScript(kTemplate).press(kFind).press(kChoose).queue();
  queueSearch("halle");
  CHECK(browseMembers(&stage, region, MemberBrowsing::ChooseOne) == 0);
  CHECK(stage.takeHeard() == "Halle (Saale)");

  // With an alias table set, the tree shows aliases and the parent is told the alias, not the
  // member's name.
  must(OLAPDatabase::SetAliasTable(report.tables.database, report.tables.field("Sales.Region"), "Default"));
  // Several can be chosen, by a double click or by the button, and the dialog stays open until
  // IDOK.
  DialogScript(kTemplate)
      .doubleClick(kTree, "Deutschland")
      .click(kTree, "USA")
      .step("look", looksRight("browseMembersDialog-choose"))
      .press(kChoose)
      .press(IDOK)
      .queue();
  CHECK(browseMembers(&stage, region, MemberBrowsing::ChooseSeveral) == 0);
  CHECK(stage.takeHeard() == "Deutschland USA");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Without its definition a cube has no members to browse") {
  Star star;
  CubeReport report(star);
  // Both the open sessions and the file have to go, or the definition could still be read. No
  // script is queued, because the call has to fail without a dialog.
  must(DBReleaseDefinitionSessions(report.tables.database.Connection()));
  std::remove(star.definition.c_str());
  CHECK(browseMembers(nullptr, report.column("Region"), MemberBrowsing::Look) != 0);
  CHECK(DialogScript::failures() == "");
}

// ---- Choosing members

TEST_CASE("The report reads the members that are chosen in its dialog") {
  using enum membersDialog::Id;
  const auto dialog = [] {
    return DialogScript(kTemplate);
  };
  // Each case starts with Region as the only member. An expected member is its name, its relation
  // and its generation. For a level the count runs from the other end: level 0 of Region holds the
  // cities, which are generation 3.
  const struct {
    const char* what;
    DialogScript user;
    std::vector<OlapMember> members;
  } cases[] = {
      {"the children of one, whose name has a bracket",
       dialog()
           .step("the last one stays", isEnabled(kRemove, false))
           .expand(kTree, "Germany")
           .click(kTree, "Halle (Saale)")
           .press(kAdd)
           .step("relation", relate(45306))
           .step("look", looksRight()),
       {{"Region", 0, 1}, {"Halle (Saale)", olapCode::MemberAndChildren, 3}}},
      {"one in place of another",
       dialog().doubleClick(kTree, "France").click(kChosen, "Region").press(kRemove),
       {{"France", 0, 2}}},
      {"the same by the Delete key, which leaves the last one",
       dialog().doubleClick(kTree, "France").click(kChosen, "Region").keys("{Delete}{Delete}"),
       {{"France", 0, 2}}},
      {"one that is dragged to the top",
       dialog().doubleClick(kTree, "France").step("drag", drag({kChosen, "France"}, {kChosen, "Region"})),
       {{"France", 0, 2}, {"Region", 0, 1}}},
      {"a generation",
       dialog().select(kView, "Generations").click(kTree, "Gen2,Region").press(kAdd),
       {{"Region", 0, 1}, {"Gen2,Region", olapCode::Generation, 2}}},
      {"a level",
       dialog().select(kView, "Levels").click(kTree, "Lev0,Region").press(kAdd),
       {{"Region", 0, 1}, {"Lev0,Region", olapCode::Level, 3}}},
  };
  Star star;
  for (const auto& test : cases) {
    CAPTURE(std::string(test.what));
    CubeReport report(star);
    RDOLAPDatabaseFieldDefinition& region = report.column("Region");
    report.show("Region", {{"Region", 0, 1}});
    // Cleared after the setup, so that the flag tells only what the dialog has done.
    report.document().SetModified(false);
    // The case is constant, so IDOK is added to a copy of its script.
    DialogScript(test.user).press(IDOK).queue();
    CHECK(RunMembersDialog(nullptr, report.document(), region));
    CHECK(DialogScript::failures() == "");
    CHECK(region.GetMembers() == test.members);
    CHECK(report.document().IsModified());
  }
}

TEST_CASE("What was read before goes when other members are chosen, and stays when none are") {
  using enum membersDialog::Id;
  Star star;
  CubeReport report(star);
  report.show("Region", {{"France", 0, 2}});
  report.values();
  // Reading once makes sure that there are records from before, which must not turn up again after
  // the change.
  CHECK(report.rows("Region") == report.countries("country = 'France'"));
  report.document().SetModified(false);

  // Confirming without a change and cancelling after one both return false and leave the report
  // unmodified.
  DialogScript(kTemplate).press(IDOK).queue();
  CHECK_FALSE(RunMembersDialog(nullptr, report.document(), report.column("Region")));
  DialogScript(kTemplate).click(kTree, "USA").press(kAdd).press(IDCANCEL).queue();
  CHECK_FALSE(RunMembersDialog(nullptr, report.document(), report.column("Region")));
  CHECK_FALSE(report.document().IsModified());

  // Once aliases are used, the row for France is found as Frankreich. It is only clicked, not
  // added.
  DialogScript(kTemplate)
      .click(kTree, "USA")
      .press(kAdd)
      .check(kUseAlias)
      .click(kTree, "Frankreich")
      .press(IDOK)
      .queue();
  CHECK(RunMembersDialog(nullptr, report.document(), report.column("Region")));
  std::string sums = report.countries("country IN ('France', 'USA')");
  // The first six characters are "France", and they are replaced by the alias in sums itself, so
  // the comparison after Redo() expects the alias too.
  CHECK(report.rows("Region") == sums.replace(0, 6, "Frankreich"));
  // One step takes back the new member and the alias table together: France stands alone again,
  // under its name.
  must(report.document().Undo());
  CHECK(report.rows("Region") == report.countries("country = 'France'"));
  must(report.document().Redo());
  CHECK(report.rows("Region") == sums);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Related members give the rows of the facts below them") {
  using enum membersDialog::Id;
  constexpr uint16_t kChildren = 45305, kDescendants = 45307;
  Star star;
  // The text ends in GROUP BY, and sums() completes it with the columns to group by.
  const std::string facts = "(SELECT *, year || ' ' || quarter AS quarter_name FROM " +
                            std::string(kStarFacts) + " WHERE year = 2024) GROUP BY ";
  const auto sums = [&](const std::string& name, const std::string& groups) {
    return "SELECT " + name +
           " AS member, min(month_number) AS first, CAST(round(100 * sum(amount)) AS integer) AS cents "
           "FROM " +
           facts + groups;
  };
  // A month's name begins with the name of its quarter and is therefore the longer of the two,
  // which the sorting below relies on.
  const std::string quarters = sums("quarter_name", "quarter_name"),
                    months = sums("quarter_name || ' ' || month", "month_number");
  const struct {
    uint16_t relation;
    std::string query;
  } cases[] = {{kChildren, quarters}, {kDescendants, quarters + " UNION ALL " + months}};
  for (const auto& [relation, query] : cases) {
    CubeReport report(star);
    report.show("Date", {{"Date", 0, 1}});
    report.values();
    // Date can be removed only after 2024 was added, because the last member has to stay. The
    // relation is set while 2024 is still selected.
    DialogScript(kTemplate)
        .click(kTree, "2024")
        .press(kAdd)
        .step("relation", relate(relation))
        .click(kChosen, "Date")
        .press(kRemove)
        .press(IDOK)
        .queue();
    CHECK(RunMembersDialog(nullptr, report.document(), report.column("Date")));
    CHECK(DialogScript::failures() == "");
    std::string rows;
    // A quarter and its first month share the same first month number, so the length decides and
    // puts the quarter ahead of its months. The second column serves only for sorting and is left
    // out of the text.
    for (const auto& row :
         star.database.query("SELECT * FROM (" + query + ") ORDER BY first, length(member)"))
      rows += row[0] + ' ' + row[2] + ' ';
    CHECK(report.rows("Date") == rows);
  }
}

TEST_CASE("A time series is chosen with the member up to which it runs") {
  Star star;
  CubeReport report(star);
  report.show("Date", {{"Date", 0, 1}});
  DialogScript(membersDialog::kTemplate)
      .select(membersDialog::kView, "Dynamic Time Series")
      .click(kTree, "Q-T-D")
      .press(membersDialog::kAdd)
      .press(IDOK)
      .queue();
  CHECK(RunMembersDialog(nullptr, report.document(), report.column("Date")));
  // The series was chosen as Q-T-D, and the dialog added the member up to which it runs.
  CHECK(report.column("Date").GetMembers() ==
        std::vector<OlapMember>{{"Date", 0, 1}, {"Q-T-D(Latest)", olapCode::TimeSeries, 1}});
  CHECK(DialogScript::failures() == "");
}

// ---- Top N

TEST_CASE("A report shows the best or the worst members of a dimension") {
  using enum topMembersDialog::Id;
  Star star;
  CubeReport report(star);
  report.show("Date", {{"2024"}});
  // Generation 2 of Region holds the countries, so facts without a country are left out of the
  // expected sums.
  report.show("Region", {{"Gen2,Region", olapCode::Generation, 2}});
  report.values();
  const std::string facts = "year = 2024 AND country IS NOT NULL";
  // The dialog's result must agree with the document: it returns true exactly when the document
  // was modified.
  const auto run = [&](DialogScript script) {
    report.document().SetModified(false);
    script.queue();
    const bool changed = RunTopNDialog(nullptr, report.document());
    CHECK(DialogScript::failures() == "");
    CHECK(report.document().IsModified() == changed);
    return changed;
  };

  // The dimension is changed while the box is ticked and no number is given, which brings up this
  // message. The new dimension begins with the box cleared, so it has to be ticked again.
  DialogScript::answer("for the top members first", IDOK);
  CHECK(run(DialogScript(kTemplate)
                .check(kHasTop)
                .select(kDimension, "Sales.Region")
                .step("begins anew", isEnabled(kTop, false))
                .check(kHasTop)
                .setText(kTop, "1")
                .step("look", looksRight())
                .press(IDOK)));
  CHECK(report.rows("Region") == report.countries(facts, "ORDER BY sum(amount) DESC LIMIT 1"));

  // Opened again and confirmed untouched, the dialog must not count its own stored values as a
  // change.
  CHECK_FALSE(run(DialogScript(kTemplate).press(IDOK)));
  CHECK(run(DialogScript(kTemplate)
                .expect([](CDialog& dialog) {
                  CHECK(dialog.GetDlgItem(kDimension)->GetWindowText() == "Sales.Region");
                  CHECK(dialog.GetDlgItem(kTop)->GetWindowText() == "1");
                  return true;
                })
                .check(kHasTop, false)
                .check(kHasBottom)
                .setText(kBottom, "1")
                .press(IDOK)));
  // The same query without DESC gives the country with the smallest sum.
  CHECK(report.rows("Region") == report.countries(facts, "ORDER BY sum(amount) LIMIT 1"));
}

TEST_CASE("The expert has a page for the best and the worst members") {
  using enum topMembersPage::Id;
  Star star;
  CubeReport report(star);
  ReportExpertInfo settings(&report.document());
  for (const char* name : {"Region", "Date", "Value"}) settings.AddField(report.column(name));
  // Date gets its limit before the page exists, so that ReadTopN() finds it and the page opens on
  // that dimension.
  must(OLAPDatabase::SetOptions(report.tables.database, report.tables.field("Sales.Date"), {.bottom = 3}));
  settings.olapTopN = ReadTopN(settings.fields);
  Stage stage("list 100 w365 h211");
  stage.open();
  VWizardPageDialog* page = makeExpertTopNPage(&stage, settings);
  REQUIRE(page->CreateChild(&stage));
  // Control 100 of the stage marks the place and size of the page.
  stage.PlaceOver(100, *page);
  page->ShowWindow();
  // The page is already open, so the script is run on it and not queued for a dialog to come.
  DialogScript(0)
      .expect([](CDialog& dialog) { return dialog.GetDlgItem(kDimensions)->GetWindowText() == "Sales.Date"; })
      .step("needs summaries", isEnabled(kGroupSort, false))
      .step("look", looksRight("topMembersPage"))
      .select(kDimensions, "Sales.Region")
      .check(kHasTop)
      .setText(kTop, "5")
      .run(*page);
  CHECK(page->UpdateData(true));
  page->DestroyWindow();
  CHECK(DialogScript::failures() == "");
  // Choosing Region replaces Date as a whole: the 5 is for the best members, and the 3 for Date's
  // worst ones is not carried over.
  CHECK(settings.olapTopN.field.get() == &report.column("Region"));
  CHECK(settings.olapTopN.first == 5);
  CHECK(settings.olapTopN.second == 0);
}

// ---- Formulas

TEST_CASE("Formulas about members are made for the chosen dimensions, and made anew") {
  using enum memberFunctionsDialog::Id;
  Star star;
  CubeReport report(star);
  const FieldReference region(nullptr, &report.column("Region")), date(nullptr, &report.column("Date"));
  // The flag marks Region as selected from the start, so confirming at once makes formulas for
  // Region alone.
  const DimensionOffer offers[] = {{&report.column("Region"), true}, {&report.column("Date")}};
  const auto formulas = [&] {
    std::string all;
    for (const RDFieldDefinition* field : report.fields().GetFields(FieldKind::Formula)) {
      const auto& formula = static_cast<const RDFormulaFieldDefinition&>(*field);
      all += formula.GetName() + ": " + formula.GetFormulaText() + '\n';
    }
    return all;
  };
  // There is an ancestor formula for each generation above the lowest: the three generations of
  // Region give two.
  const std::string made =
      "Region Ancestor 1: EssbaseAncestor ( {Sales.Region} , 1 )\n"
      "Region Ancestor 2: EssbaseAncestor ( {Sales.Region} , 2 )\n"
      "Region Generation Number: EssbaseGeneration ( {Sales.Region} )\n";

  DialogScript(kTemplate).step("look", looksRight()).press(IDOK).queue();
  CHECK(RunMemberFunctionDialog(nullptr, report.document(), offers));
  CHECK(formulas() == made);
  // Spoilt on purpose, to show that the next run writes the formula anew under the same name.
  report.fields().FindFormulaFieldByName("Region Ancestor 2")->SetFormulaText("1");
  // The click with Ctrl adds Date to the selection and keeps Region.
  DialogScript(kTemplate)
      .click(kDimensions, "Date", MK_CONTROL)
      .check(kGeneration, false)
      .check(kAlias)
      .press(IDOK)
      .queue();
  CHECK(RunMemberFunctionDialog(nullptr, report.document(), offers));
  // Formulas made anew keep their places and new ones follow. The generation number was unticked
  // this time, yet the one made before is still there.
  CHECK(formulas() == made +
                          "Region Alias: EssbaseAlias ( {Sales.Region}, \"\" )\n"
                          "Date Ancestor 1: EssbaseAncestor ( {Sales.Date} , 1 )\n"
                          "Date Ancestor 2: EssbaseAncestor ( {Sales.Date} , 2 )\n"
                          "Date Ancestor 3: EssbaseAncestor ( {Sales.Date} , 3 )\n"
                          "Date Alias: EssbaseAlias ( {Sales.Date}, \"\" )\n");
  DialogScript(kTemplate).check(kAncestors).press(IDCANCEL).queue();
  CHECK_FALSE(RunMemberFunctionDialog(nullptr, report.document(), offers));
  CHECK(DialogScript::failures() == "");
}
