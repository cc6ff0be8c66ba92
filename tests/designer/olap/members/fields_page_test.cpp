/*
 * Plays a user at the expert's page of fields and compares the rows of its lists, and the settings
 * it leaves behind, with what is expected. FieldsExpert owns the settings, shows a page over them
 * and plays scripts on it; save() writes the choice back and destroys the window, so a later
 * show() starts from the settings and the report alone. CubeExpert sets this up over the cube of a
 * star and can also read the records of the resulting report. Answers to messages, and scripts for
 * dialogs that open from the page, have to be queued before the step that brings them up.
 */
#include "designer/olap/members/fields_page.h"

#include <filesystem>

#include "database/access/registry/log_on.h"
#include "designer/experts/build/build_report.h"
#include "designer/fields/tree_ids.h"
#include "dialogs/report-fields.h"
#include "olap/outline/star_report.h"
#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/format_pages.h"
#include "support/row_drags.h"
#include "support/stage.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

namespace page {
constexpr uint16_t kTree = kFieldTreeId;
}

// An expert that shows only this page.
struct FieldsExpert {
  // The stage takes the place of the expert's window and notes what the page tells it: a message
  // to enable Finish is heard as +finish when its wParam is not zero and as -finish when it is.
  // Messages of other kinds are given no words.
  explicit FieldsExpert(TestReport& report) : settings(&report.document()) {
    settings.relationalSource = true;
    stage.describe = [](const Msg& m) {
      const std::string on = m.wParam ? "+" : "-";
      return m.id == EXPERT_MSG_ENABLE_FINISH ? on + "finish"
             : m.id == EXPERT_MSG_ENABLE_NEXT ? on + "next"
                                              : "";
    };
    stage.open();
  }

  void show() {
    // A page that is still open has to be saved first, because its pointer is overwritten here.
    page = makeExpertFieldsPage(&stage, settings);
    REQUIRE(page->CreateChild(&stage));
    page->ShowWindow();
  }
  void play(const DialogScript& script) {
    script.run(*page);
    // A script gathers the steps that failed, and this check is what makes them fail the test.
    CHECK(DialogScript::failures() == "");
  }
  std::string chosen(uint16_t id = expertFieldsPage::kChosen) const {
    // The selected row gets a leading >, so "Orders.Id >Orders.Date" means two rows of which the
    // second is selected.
    std::string rows;
    auto& list = dynamic_cast<CListBox&>(*page->GetDlgItem(id));
    for (int row = 0; row < list.GetCount(); ++row)
      addWord(rows, (row == list.GetCurSel() ? ">" : "") + list.GetText(row));
    return rows;
  }
  // As the expert does before it shows another page.
  std::string save() {
    CHECK(page->UpdateData(true));
    // The pointer is null before the window goes and stays so until show() makes the next page, so
    // nothing may be played or read from a list in between.
    std::exchange(page, nullptr)->DestroyWindow();
    std::string names;
    // The names come from the settings, not from the list, so they prove what outlasts the page
    // and carry no mark for the selection.
    for (const FieldReference& field : settings.fields) addWord(names, field->GetFormulaName());
    return names;
  }

  // Declared before the stage and therefore destroyed after it; one set of settings serves each
  // page that this expert shows.
  ReportExpertInfo settings;
  Stage stage{"edit 5 400x230"};
  VWizardPageDialog* page = nullptr;
};

}  // namespace

TEST_CASE("The user chooses the fields of a report and their order") {
  using enum expertFieldsPage::Id;
  TestReport report;
  report.addFormula("Net", "{Orders.Amount} * 2");
  FieldsExpert expert(report);
  expert.show();
  expert.play(DialogScript(kTemplate).step("look", looksRight("fields-page-empty")));
  // Adding moves the tree's selection on by one row, so the second press takes Orders.Amount
  // without another click. The row added last is the selected one.
  expert.play(DialogScript(kTemplate)
                  .expand(page::kTree, "Orders")
                  .select(page::kTree, "Id")
                  .press(kAdd)
                  .press(kAdd)  // the next row of the tree
                  .doubleClick(page::kTree, "Date"));
  CHECK(expert.chosen() == "Orders.Id Orders.Amount >Orders.Date");
  // Each press moves the selected row by one place and keeps it selected: Orders.Date goes from
  // third to first.
  expert.play(DialogScript(kTemplate).press(kUp).press(kUp));
  CHECK(expert.chosen() == ">Orders.Date Orders.Id Orders.Amount");
  // Down puts Orders.Date second, and the heading goes to it because it is still selected. Only
  // then is Orders.Amount selected and removed, which leaves Id and Date.
  expert.play(DialogScript(kTemplate)
                  .press(kDown)
                  .setText(kHeading, "Ordered on")
                  .step("look", looksRight("fields-page"))
                  .select(kChosen, "Orders.Amount")
                  .press(kRemove));
  CHECK(expert.save() == "Orders.Id Orders.Date");
  // The heading is kept by the report's own field, not just by the page.
  CHECK(report.field("Orders.Date").GetColumnHeading() == "Ordered on");

  expert.show();
  CHECK(expert.chosen() == ">Orders.Id Orders.Date");
}

TEST_CASE("Of several fields that are dropped together, the first is selected") {
  TestReport report;
  FieldsExpert expert(report);
  // This field gives the drop a row to land on; what is dropped goes behind it.
  expert.settings.AddField(report.field("Customers.Name"));
  expert.show();
  // The click with Shift extends the selection from Id to Amount, and dragging either row takes
  // both along.
  expert.play(
      DialogScript(expertFieldsPage::kTemplate)
          .expand(page::kTree, "Orders")
          .click(page::kTree, "Id")
          .click(page::kTree, "Amount", MK_SHIFT)
          .step("drag", drag({page::kTree, "Amount"}, {expertFieldsPage::kChosen, "Customers.Name"})));
  CHECK(expert.chosen() == "Customers.Name >Orders.Id Orders.Amount");
}

TEST_CASE("All columns take the place of the fields that were chosen") {
  using enum expertFieldsPage::Id;
  TestReport report;
  FieldsExpert expert(report);
  // Chosen beforehand to show that the old choice does not stay in front: afterwards the field
  // stands in the order of the tables, just before Customers.Country.
  expert.settings.AddField(report.field("Customers.Name"));
  expert.show();
  expert.play(DialogScript(kTemplate).press(kAddAll));
  const std::string all = expert.chosen();
  CHECK(all.starts_with("Orders.Id Orders.Amount "));
  CHECK(all.ends_with(" Customers.Name >Customers.Country"));
  // Only the end is compared, because the page may have told its state several times on the way.
  // With fields in the list both buttons are on, and with an empty list both are off.
  CHECK(expert.stage.takeHeard().ends_with("+finish +next"));
  expert.play(DialogScript(kTemplate).press(kRemoveAll));
  CHECK(expert.stage.takeHeard().ends_with("-finish -next"));
  CHECK(expert.save() == "");
}

TEST_CASE("What a table is for is told while the mouse rests on it") {
  TestReport report;
  // The text is set before the page is made; the first table is Orders, whose row the mouse rests
  // on below.
  report.definition().GetDatabaseDefinition().GetOpenedDatabase().Connection().Tables()[0]->description =
      "What customers have ordered";
  FieldsExpert expert(report);
  expert.show();
  constexpr uintptr_t kRestTimer = 1;
  bool isShown = false;
  // The balloon holds the mouse capture while it is shown, so the window that has the capture
  // tells whether there is a balloon. It has to be looked up inside the callback, while the mouse
  // is still over the row.
  expert.play(DialogScript(expertFieldsPage::kTemplate).step("rest", [&](CDialog& page) {
    auto& tree = dynamic_cast<QMTreeCtrl&>(*page.GetDlgItem(page::kTree));
    const HTREEITEM orders = tree.FindItemByText("Orders", false);
    Rect row;
    tree.SelectItem(orders);
    tree.GetItemRect(orders, row, true);
    // No button is held, so this is a plain move to the middle of the row.
    dragMouse({{&tree, middleOf(row)}}, 0, [&] {
      // The timer's message is sent by hand, so the test need not wait for the mouse to have
      // rested.
      page.SendMessage(WM_TIMER, kRestTimer);
      isShown = dynamic_cast<BalloonHelpWnd*>(CWnd::GetCapture());
      page.SendMessage(DM_ACTIVITY);
    });
    return !dynamic_cast<BalloonHelpWnd*>(CWnd::GetCapture());
  }));
  CHECK(isShown);
}

// An expert over the cube of a star.
struct CubeExpert {
  CubeExpert() {
    // FieldsExpert begins with other tables as the source, so both flags are set before the page
    // is made from them.
    expert.settings.olapSource = true;
    expert.settings.relationalSource = false;
    expert.show();
  }
  std::string members() const { return expert.chosen(expertFieldsPage::kMembers); }
  void showView(const std::string& view) {
    expert.play(DialogScript(expertFieldsPage::kTemplate).select(expertFieldsPage::kView, view));
  }
  void add(const std::string& offer) {
    expert.play(
        DialogScript(expertFieldsPage::kTemplate).select(page::kTree, offer).press(expertFieldsPage::kAdd));
  }
  // The records of the report that shows what was chosen.
  std::string read() {
    // The fields are read from the settings, so the page has to be saved first. It is gone
    // afterwards, and a test that goes on needs show().
    expert.save();
    std::vector<RDFieldDefinition*> shown;
    // The cast selects the show() of LinkedReport, which takes a field's definition.
    for (const FieldReference& field : expert.settings.fields)
      shown.push_back(&static_cast<LinkedReport&>(report).show(*field));
    return report.read(shown);
  }

  // The order of these three matters: the report is built on the star and the expert on the
  // report, and they are destroyed the other way round.
  Star star;
  StarReport report{star};
  FieldsExpert expert{report};
};

TEST_CASE("Of a cube, the user chooses members of its dimensions") {
  using enum expertFieldsPage::Id;
  CubeExpert cube;
  FieldsExpert& expert = cube.expert;
  // The values are in the list before the user has chosen anything.
  CHECK(expert.chosen() == ">Sales.Value");
  expert.play(
      DialogScript(kTemplate).step("look", looksRight("fields-page-cube")).expand(page::kTree, "Region"));
  cube.add("Germany");
  cube.add("Luxembourg");
  expert.play(DialogScript(kTemplate).step("look", looksRight("fields-page-members")));
  // Two members of one dimension give a single row, which goes in front of the values; the members
  // have a list of their own.
  CHECK(expert.chosen() == ">Sales.Region Sales.Value");
  CHECK(cube.members() == "Germany >Luxembourg");

  constexpr uint16_t kChildren = 45305;
  expert.play(DialogScript(kTemplate).select(kMembers, "Germany"));
  // The command is sent to the page itself and acts on the selected member, which is why Germany
  // was selected in the step before.
  expert.page->SendMessage(WM_COMMAND, kChildren);
  CHECK(cube.members() == ">Germany(Children) Luxembourg");
  expert.play(DialogScript(kTemplate).select(kMembers, "Luxembourg").press(kRemove));

  std::string cities;
  // The expected records come straight from the facts and not from the cube. Amounts are compared
  // as whole hundredths, so a sum of 12.5 reads 1250, and each name and number is followed by a
  // space.
  for (const auto& row : cube.star.database.query(
           "SELECT city.name, CAST(round(100 * sum(amount)) AS integer) FROM " + std::string(kStarFacts) +
           " WHERE country = 'Germany' GROUP BY city.name ORDER BY city.name"))
    cities += row[0] + ' ' + row[1] + ' ';
  CHECK(cube.read() == cities);
}

TEST_CASE("The page offers a cube in several views") {
  // The last column joins both lists as "fields: members". Substitution variables and formulas
  // belong to no dimension, so they become rows of their own in front of the values and leave the
  // list of members empty.
  const struct {
    std::string view, dimension, offer, chosen;
  } cases[] = {
      {"Generations", "Region", "Gen2,Region", ">Sales.Region Sales.Value: >Gen2,Region"},
      {"Levels", "Date", "Lev0,Date", ">Sales.Date Sales.Value: >Lev0,Date"},
      {"Dynamic Time Series", "Date", "Y-T-D", ">Sales.Date Sales.Value: >Y-T-D(Latest)"},
      {"Substitution variables", "", "&Latest", ">&Latest Sales.Value: "},
      {"Formulas", "", "@Net", ">@Net Sales.Value: "},
  };
  for (const auto& c : cases) {
    CAPTURE(c.view);
    CubeExpert cube;
    cube.report.addFormula("Net", "{Sales.Value} * 2");
    cube.showView(c.view);
    // Without a dimension the offer stands at the top of the tree and there is nothing to expand.
    if (!c.dimension.empty())
      cube.expert.play(DialogScript(expertFieldsPage::kTemplate).expand(page::kTree, c.dimension));
    cube.expert.play(
        DialogScript(expertFieldsPage::kTemplate).step("look", looksRight("fields-page-" + c.view)));
    cube.add(c.offer);
    CHECK(cube.expert.chosen() + ": " + cube.members() == c.chosen);
  }
}

TEST_CASE("Fields are dragged into the list and within it, and the values stay the last") {
  using enum expertFieldsPage::Id;
  CubeExpert cube;
  // Date is dropped on the values and yet goes in front of them, and so it does again when it is
  // dragged to the end.
  cube.expert.play(DialogScript(kTemplate)
                       .step("members", drag({page::kTree, "Date"}, {kChosen, "Sales.Value"}))
                       .step("more members", drag({page::kTree, "Region"}, {kChosen, "Sales.Date"}))
                       .step("to the end", drag({kChosen, "Sales.Date"}, {kChosen, "Sales.Value"})));
  CHECK(cube.expert.chosen() == "Sales.Region >Sales.Date Sales.Value");
  CHECK(cube.members() == ">Date");
  // Dragging the values to the front leaves the order alone and only selects their row.
  cube.expert.play(
      DialogScript(kTemplate).step("values", drag({kChosen, "Sales.Value"}, {kChosen, "Sales.Region"})));
  CHECK(cube.expert.chosen() == "Sales.Region Sales.Date >Sales.Value");
}

TEST_CASE(
    "Members are found by their names, shown by their aliases, and are there when the page is shown again") {
  using enum expertFieldsPage::Id;
  CubeExpert cube;
  FieldsExpert& expert = cube.expert;
  // Queued first, because the dialog for finding opens while the page handles the press of kFind.
  // The search ignores case, and the bracket counts as a part of the member's name.
  DialogScript(findFieldDialog::kTemplate).setText(findFieldDialog::kText, "halle (").press(IDOK).queue();
  expert.play(DialogScript(kTemplate).press(kFind).press(kAdd));
  CHECK(cube.members() == ">Halle (Saale)");
  expert.play(DialogScript(kTemplate)
                  .press(kUseAlias)
                  .step("look", looksRight("fields-page-aliases"))
                  .select(page::kTree, "Deutschland")
                  .press(kAdd));
  // The tree shows aliases now, but the list keeps the member's name: Deutschland is added as
  // Germany.
  CHECK(cube.members() == "Halle (Saale) >Germany");
  CHECK(expert.save() == "Sales.Region Sales.Value");
  // There is one entry for each saved field in the same order: Region uses the table Default, and
  // the values use none.
  CHECK(expert.settings.aliasTables == std::vector<std::string>{"Default", ""});

  expert.show();
  CHECK(expert.chosen() == ">Sales.Region Sales.Value");
  CHECK(cube.members() == ">Halle (Saale) Germany");
  // The first press removes Halle (Saale). The second removes Germany, the last member, and the
  // row of the dimension goes with it.
  expert.play(DialogScript(kTemplate).press(kRemove).press(kRemove));
  CHECK(expert.save() == "Sales.Value");
}

TEST_CASE("A cube that cannot be reached leaves the settings as they are") {
  Star star;
  StarReport report(star);
  FieldsExpert expert(report);
  expert.settings.olapSource = true;
  expert.settings.AddField(report.column("Region"));
  DBTableRecord& sales = report.tables.table("Sales");
  // The session, the log-on to the server and the file that defines the cube are all taken away,
  // so the page cannot fall back on any of them.
  sales.session = kNoSession;
  must(DBLogOffServerByName(sales.driverName, *sales.logOn));
  std::filesystem::remove(star.definition);
  // Three messages are expected, in this order, and their answers must be there before show(),
  // which brings them up.
  for (const char* cause : {"not yet been opened", "not found", "no definition of cubes"})
    DialogScript::answer(cause, IDOK);
  expert.show();
  // Checked by hand because show(), unlike play(), does not look at the failures.
  CHECK(DialogScript::failures() == "");
  CHECK(expert.chosen() == "");
  // The list is empty, but saving must not carry that emptiness into the settings.
  CHECK(expert.save() == "Sales.Region");
}

TEST_CASE("Where a report reads a cube and other tables, the user switches between them") {
  using enum expertFieldsPage::Id;
  CubeExpert cube;
  // The constructor has already shown a page for the cube alone; it is closed so that the next one
  // is made with both sources.
  cube.expert.save();
  cube.expert.settings.relationalSource = true;
  cube.expert.show();
  // The page opens with the tables, and kOfCube turns the tree to the cube. Fields of both sources
  // share one list, in which the values stay last.
  cube.expert.play(DialogScript(kTemplate)
                       .step("look", looksRight("fields-page-both"))
                       .select(page::kTree, "Product")
                       .press(kAdd)
                       .press(kOfCube)
                       .step("look", looksRight("fields-page-both-cube"))
                       .select(page::kTree, "Date")
                       .press(kAdd));
  CHECK(cube.expert.chosen() == "Sales.Product >Sales.Date Sales.Value");
}

TEST_CASE("A formula can be deleted unless something uses it") {
  CubeExpert cube;
  cube.report.addFormula("Free", "1");
  cube.report.addFormula("Chosen", "2");
  cube.showView("Formulas");
  cube.add("@Chosen");
  // Just one message is answered: @Chosen is refused because it stands in the list, while @Free
  // has to go without a word.
  DialogScript::answer("in use", IDOK);
  cube.expert.play(DialogScript(expertFieldsPage::kTemplate)
                       .select(page::kTree, "@Chosen")
                       .press(expertFieldsPage::kDeleteFormula)
                       .select(page::kTree, "@Free")
                       .press(expertFieldsPage::kDeleteFormula));
  CHECK(cube.report.fields().FindFieldByNameAndKind("Chosen", FieldKind::Formula));
  CHECK(!cube.report.fields().FindFieldByNameAndKind("Free", FieldKind::Formula));
}

TEST_CASE("A formula that has left the list is deleted by a step that can be undone, unless it is totalled") {
  using enum expertFieldsPage::Id;
  const struct {
    const char* name;
    bool isTotalled;
  } cases[] = {{"only listed before", false}, {"totalled", true}};
  for (const auto& test : cases) {
    CAPTURE(std::string(test.name));
    CubeExpert cube;
    RDFormulaFieldDefinition& net = cube.report.addFormula("Net", "{Sales.Value} * 2");
    cube.showView("Formulas");
    cube.add("@Net");
    cube.expert.save();
    // The total uses the formula independently of the list of fields, so removing @Net from the
    // list does not free it.
    if (test.isTotalled)
      cube.expert.settings.groups
          .Add(std::make_unique<GroupWizardInfo>(RDGroupOptions(&cube.report.column("Region"))))
          .summaries.Add(std::make_unique<GroupWizardSortItem>(SummaryOperands{&net}));
    cube.expert.show();
    cube.showView("Formulas");
    if (test.isTotalled) DialogScript::answer("in use", IDOK);
    cube.expert.play(DialogScript(kTemplate)
                         .select(kChosen, "@Net")
                         .press(kRemove)
                         .select(page::kTree, "@Net")
                         .press(kDeleteFormula));
    const auto isThere = [&] {
      return cube.report.fields().FindFieldByNameAndKind("Net", FieldKind::Formula);
    };
    CHECK(isThere() == test.isTotalled);
    // If the formula was deleted, this step brings it back. If it was refused, the formula is
    // there before and has to be there after.
    must(cube.report.document().Undo());
    CHECK(isThere());
  }
}

TEST_CASE("Who makes a totalled formula a text on this page can finish the report at once") {
  TestReport report;
  RDFormulaFieldDefinition& net = report.addFormula("Net", "{Orders.Amount} * 2");
  must(net.Compile());
  FieldsExpert expert(report);
  // The report is grouped by country and totals Net, which is still a number at this point.
  for (RDFieldDefinition* field : {&report.field("Customers.Country"), &report.field("@Net")})
    expert.settings.AddField(*field);
  expert.settings.groups
      .Add(std::make_unique<GroupWizardInfo>(RDGroupOptions(&report.field("Customers.Country"))))
      .summaries.Add(std::make_unique<GroupWizardSortItem>(SummaryOperands{&net}));
  expert.show();
  expert.play(DialogScript(expertFieldsPage::kTemplate)
                  .select(page::kTree, "@Net")
                  .step("a text now", writesFormula(expertFieldsPage::kFormula, "\"a\"")));
  expert.save();
  // The build follows at once, without a visit to the page of totals. It has to succeed although
  // Net is a text by now, and the group by country has to remain.
  CHECK(BuildExpertReport(report.document(), expert.settings) == 0);
  CHECK(report.definition().GetGroupAreaPair(0));
}

TEST_CASE("An expert's report of a cube shows the chosen members in the words of their alias table") {
  CubeExpert cube;
  cube.expert.play(DialogScript(expertFieldsPage::kTemplate).expand(page::kTree, "Region"));
  cube.add("Germany");
  // Aliases are switched on after the member was added, so they must also apply to members already
  // chosen.
  cube.expert.play(DialogScript(expertFieldsPage::kTemplate).press(expertFieldsPage::kUseAlias));
  cube.expert.save();
  must(BuildExpertReport(cube.report.document(), cube.expert.settings));
  must(readReport(cube.report.document(), cube.report.source));
  // SQLite writes the sum the way the report prints it, with separators for thousands and two
  // decimals: 1234.5 becomes 1,234.50.
  const std::string sales =
      cube.star.database.query("SELECT printf('%,.2f', sum(amount)) FROM " + std::string(kStarFacts) +
                               " WHERE country = 'Germany'")[0][0];
  const std::string words = cube.report.pages();
  CAPTURE(words);
  CHECK(words.starts_with("Region Measures "));
  CHECK(words.find("Deutschland " + sales + ' ') != std::string::npos);
}

TEST_CASE("Rows leave the list with what belongs to them, and the one in their place is shown") {
  using enum expertFieldsPage::Id;
  const struct {
    const char* what;
    DialogScript user;
    const char *after, *members;
  } cases[] = {
      {"a row by its key", DialogScript(kTemplate).click(kChosen, "Sales.Region").keys("{Delete}"),
       ">Sales.Date Sales.Value", ">Date"},
      {"the values stay", DialogScript(kTemplate).click(kChosen, "Sales.Value").keys("{Delete}"),
       "Sales.Region Sales.Date >Sales.Value", ""},
      {"a dimension with its last member",
       DialogScript(kTemplate).click(kChosen, "Sales.Region").press(kRemove).press(kRemove),
       ">Sales.Date Sales.Value", ">Date"},
      {"all", DialogScript(kTemplate).press(kRemoveAll), ">Sales.Value", ""},
  };
  for (const auto& test : cases) {
    CAPTURE(std::string(test.what));
    CubeExpert cube;
    cube.add("Region");
    // The same member is added a second time and is then listed twice. That is why the case "a
    // dimension with its last member" presses kRemove twice; with a single entry the second press
    // would already hit Sales.Date.
    cube.expert.play(DialogScript(kTemplate).select(page::kTree, "Region").press(kAdd));
    cube.add("Date");
    cube.expert.play(test.user);
    // The row that moves up into the gap is selected, and the list of members follows it. The
    // values have no members, so their list is empty.
    CHECK(cube.expert.chosen() == test.after);
    CHECK(cube.members() == test.members);
  }
}

TEST_CASE("Each row of a dimension shows the same members") {
  using enum expertFieldsPage::Id;
  CubeExpert cube;
  FieldsExpert& expert = cube.expert;
  expert.save();
  // The list is laid out by hand with Region on both sides of the values, and the page has to keep
  // that order. A new dimension, Date, then goes to the end.
  expert.settings.fields.clear();
  for (const char* column : {"Region", "Value", "Region"})
    expert.settings.AddField(cube.report.column(column));
  expert.show();
  cube.add("Region");
  cube.add("Date");
  CHECK(expert.chosen() == "Sales.Region Sales.Value Sales.Region >Sales.Date");
  // Selected by its index, because the name would fit two rows.
  expert.play(DialogScript(kTemplate).select(kChosen, 2));
  CHECK(cube.members() == ">Region");
  CHECK(expert.save() == "Sales.Region Sales.Value Sales.Region Sales.Date");
  // Both rows stand for the same column, which holds the member once.
  CHECK(cube.report.column("Region").GetMembers().size() == 1);

  expert.show();
  // The member removed was the only one of Region, so both of its rows leave the list.
  expert.play(DialogScript(kTemplate).press(kRemove));
  CHECK(expert.chosen() == ">Sales.Value Sales.Date");
  expert.play(DialogScript(kTemplate).press(kRemoveAll));
  CHECK(expert.chosen() == ">Sales.Value");
}
