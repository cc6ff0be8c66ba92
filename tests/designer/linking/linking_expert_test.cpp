// The user links tables with the mouse.
#include "client/Database.h"
#include "client/Report.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "designer/experts/build/build_report.h"
#include "designer/experts/expert_pages.h"
#include "designer/host/database/hosted_shop.h"
#include "designer/linking/linked_report.h"
#include "dialogs/link-tables.h"
#include "dialogs/visual-linking.h"
#include "platform/window/file_dialog.h"
#include "platform/window/standard_dialogs.h"
#include "support/dialog_look.h"
#include "support/handles.h"
#include "support/orders_report.h"
#include "support/orders_shop.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

// Order 12 names customer 3, who doesn't exist. This order tells a left outer join from an equal
// one.
constexpr char kShop[] =
    "CREATE TABLE customers(id int, name text); CREATE TABLE orders(id int, customer int, total int, "
    "a_name_that_is_far_too_long_for_its_box int);"
    "INSERT INTO customers VALUES(1, 'Abel'), (2, 'Bea');"
    "INSERT INTO orders VALUES(10, 1, 5, 0), (11, 2, 6, 0), (12, 3, 7, 0)";
// The tables have the same column names, so linking by name finds two pairs between any two of
// them.
constexpr char kThreeTables[] =
    "CREATE TABLE a(x int, y int); CREATE TABLE b(x int, y int); CREATE TABLE c(x int, y int)";

}  // namespace

// The expert is modal, so scripts for it and for each dialog it opens are queued before it runs.
// The link is then followed from the drag through its options and the report's record to the rows
// that are read.
TEST_CASE("a dragged field links tables, and the line's options say how they are joined") {
  LinkedReport report(kShop, "orders customers");
  DialogScript(linkingExpert::kTemplate)
      .step("link by dragging", inDiagram([](const DiagramUser& user) {
              user.dragField("orders.customer", "customers.id");
              return user.links() == "orders.customer>customers.id" && user.diagram().HasSelection();
            }))
      .step("look", looksRight())
      .step("click the line", inDiagram([](const DiagramUser& user) { return user.selectsByClick(0); }))
      .press(linkingExpert::kEditLinkOptions)
      .press(IDOK)
      .queue();
  // This dialog opens while the first script presses the button for the options, and is over
  // before that script goes on to its own OK.
  DialogScript(linkOptionsDialog::kTemplate)
      .expect([](CDialog& d) { return d.GetDlgItem(linkOptionsDialog::kEqual)->IsWindowEnabled(); })
      .step("look", looksRight())
      .check(linkOptionsDialog::kLeftOuter)
      .press(IDOK)
      .queue();
  bool linksChanged = false;
  CHECK(RunVisualLinkingExpert(nullptr, report.definition(), &linksChanged) == 0);
  CHECK(linksChanged);
  CHECK(DialogScript::failures() == "");
  REQUIRE(report.links().size() == 1);
  CHECK(report.links()[0].joinType == SQLJoinType::LeftOuter);

  // The expected rows are 10|Abel, 11|Bea and "12|". An equal join would have lost the last one,
  // so the option must have reached the query.
  report.tables.use("orders.id customers.name");
  CHECK(report.tables.rows() == report.select("SELECT o.id || '|' || coalesce(c.name, '') FROM orders o "
                                              "LEFT JOIN customers c ON o.customer = c.id ORDER BY o.id"));
}

// Field numbers shift when a column before them goes. In orders, customer moves from 2 to 1 once
// "gone" is dropped, while id in customers stays 0. The link must follow its columns, not the old
// numbers.
TEST_CASE("a link loses the columns that go while the diagram is open, and keeps the others") {
  LinkedReport report(
      "CREATE TABLE customers(id int, old int); CREATE TABLE orders(gone int, id int, customer int)",
      "orders customers");
  // The handle gives the test a program's way into the same document, to be used while the dialog
  // is open.
  const auto handle = handleOf<client::Report>(*report.document);
  DialogScript(linkingExpert::kTemplate)
      .step("link", inDiagram([](const DiagramUser& user) {
              user.dragField("orders.gone", "customers.old");
              user.dragField("orders.customer", "customers.id");
              return user.links() == "orders.customer>customers.id orders.gone>customers.old";
            }))
      .step("a program verifies the tables",
            [&](CDialog&) {
              // The file changes behind the report's back; Verify() then brings the change into
              // the definition that the open diagram works on.
              report.database.execute(
                  "ALTER TABLE orders DROP COLUMN gone; ALTER TABLE customers DROP COLUMN old");
              handle.Database().Verify();
              return true;
            })
      .press(IDOK)
      .queue();
  CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == 0);
  REQUIRE(report.links().size() == 1);
  CHECK(report.links()[0].fromFields == std::vector<uint16_t>{1});
  CHECK(report.links()[0].ToFields() == std::vector<uint16_t>{0});
}

// A dialog fills its lists from a table of two columns, and the report is read anew while it is
// open. The choice made in the list afterwards refers to what the table no longer has.
TEST_CASE("the diagram's dialogs outlive columns that go when a program reads the report meanwhile") {
  HostedShop shop;
  GetDatabaseOptions().AutoSmartLinkWhenEnterGL = false;
  const auto writeStaff = [&](const char* columns, const char* row) {
    writeXBaseTable(shop.folder / "staff.dbf", {columns, {row}});
  };
  writeStaff("BOSS N(4,0); ID N(4,0)", "1|1");
  writeXBaseTable(shop.folder / "sales.dbf", {"SELLER N(4,0)", {"1"}});
  for (const char* file : {"sales.dbf", "staff.dbf"})
    must(shop.definition().AddTableAtLocation({shop.folder / file}));
  shop.report.Sections()["D"].AddFieldObject("{sales.SELLER}", 0, 0);
  // With this on, the read inside the dialog compares the table with its file and finds that BOSS
  // is gone.
  shop.report.setVerifyOnEveryPrint(true);

  // Tables stand in the order they were added, so staff is number 1. It is looked up at each use,
  // and no reference is kept across a read.
  const auto staff = [&]() -> DBTableRecord& {
    return *shop.definition().GetOpenedDatabase().Connection().Tables()[1];
  };
  // True means that the definition has really lost the column, without which the rest of the
  // script would prove nothing.
  const auto readAnew = [&](CDialog&) {
    writeStaff("ID N(4,0)", "1");
    shop.report.ReadRecords();
    return staff().fields.size() == 1;
  };
  // Each case pairs a way to open a dialog from the diagram with the script for that dialog.
  const struct {
    std::function<void(const DiagramUser&)> open;
    DialogScript dialog;
  } cases[] = {
      {[](const DiagramUser& user) {
         user.diagram().ShowTableDescription(user.box("staff").GetLinkBox(), 1);
       },
       DialogScript(tableDescriptionDialog::kTemplate)
           .step("read", readAnew)
           .select(tableDescriptionDialog::kFields, 0)
           .press(2)},
      {[](const DiagramUser& user) { user.diagram().EditLinkOptions(); },
       DialogScript(linkOptionsDialog::kTemplate)
           .step("read", readAnew)
           .select(linkOptionsDialog::kIndex, 1)  // of both columns
           .press(IDOK)},
  };
  // The case before has left staff with one column. The file gets both back, and a read brings
  // them into the definition.
  for (const auto& c : cases) {
    writeStaff("BOSS N(4,0); ID N(4,0)", "1|1");
    shop.report.DiscardSavedData();
    shop.report.ReadRecords();
    // The rows just read are dropped again, so that the read inside the dialog goes to the file.
    shop.report.DiscardSavedData();
    // The index begins with ID, number 1, so it can serve the link to that field. Its second key
    // is BOSS, the column that goes.
    staff().indexes.push_back({.keyFields = {1, 0}});
    DialogScript(linkingExpert::kTemplate)
        .step("link", inDiagram([&](const DiagramUser& user) {
                // The dragged link is left selected, and this is the link whose options the second
                // case opens.
                user.dragField("sales.SELLER", "staff.ID");
                c.open(user);
                return true;
              }))
        .press(IDCANCEL)
        .queue();
    // The case is const, so a copy of its script is queued. It has to wait before the expert
    // starts, because open() runs the dialog within a step.
    DialogScript(c.dialog).queue();
    shop.design.doDatabaseVisualLink(shop.parent);
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("boxes follow the mouse, and stand where they were left") {
  LinkedReport report(kShop, "orders customers");
  // Both places are filled in while the first script runs, and the second opening is compared with
  // them.
  Rect moved, sized;
  // The two tables have no link, so OK asks about the starting points before it closes.
  DialogScript::answer("multiple starting points", IDOK);
  DialogScript(linkingExpert::kTemplate)
      .step("move and size", inDiagram([&](const DiagramUser& user) {
              const Rect before = user.box("customers").GetLinkBox().place;
              user.dragTitle("customers", {40, 60});
              moved = user.box("customers").GetLinkBox().place;
              VLinkTableBox& orders = user.box("orders");
              const Size size = orders.GetClientRect().size();
              // The right border is gripped 2 pixels inside and pulled by 30 across and 9 down.
              // The width grows by 30; the 9 must not change the height.
              dragMouse(orders, {{size.cx - 2, size.cy / 3}, {size.cx + 28, size.cy / 3 + 9}});
              sized = orders.GetLinkBox().place;
              return moved == before.moved({40, 60}) && sized.width() == size.cx + 30 &&
                     sized.height() == size.cy && orders.GetWindowRectInParent() == sized;
            }))
      .press(IDOK)
      .queue();
  CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == 0);

  // This opening builds its diagram from the report, so equal places show that OK has stored them
  // there.
  DialogScript(linkingExpert::kTemplate)
      .expect(inDiagram([&](const DiagramUser& user) {
        return user.box("customers").GetWindowRectInParent() == moved &&
               user.box("orders").GetWindowRectInParent() == sized;
      }))
      .press(IDCANCEL)
      .queue();
  CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == error::userCancelled);
}

// The join goes through the diagram, the report builder and a saved file, and is judged by the
// printed lines. Order 30 is given a customer who doesn't exist, so that its line depends on the
// left outer join.
TEST_CASE("what is joined in the diagram is printed, also from the report that was saved") {
  OrdersShop shop;
  shop.database.execute("UPDATE orders SET customer = 999 WHERE id = 30");
  GetDatabaseOptions().AutoSmartLinkWhenEnterGL = false;
  const std::string file = shop.folder / "joined.rpt";
  {
    // The block ends the first document's life before the file is opened as a second report.
    const Kept<RDReportDocument> document = shop.newReport();
    Rect moved;
    // The new report comes with links of its own, and clearing them asks first.
    DialogScript::answer("remove all the links", IDYES);
    DialogScript(linkingExpert::kTemplate)
        .press(linkingExpert::kClearAllLinks)
        .step("move and link", inDiagram([&](const DiagramUser& user) {
                user.dragTitle("Customers", {40, 60});
                moved = user.box("Customers").GetLinkBox().place;
                user.dragField("Orders.customer", "Customers.id");
                // The click selects the new link for the options button pressed next, and its
                // result tells whether the line was hit.
                return user.selectsByClick(0);
              }))
        .press(linkingExpert::kEditLinkOptions)
        .press(IDOK)
        .queue();
    DialogScript(linkOptionsDialog::kTemplate).check(linkOptionsDialog::kLeftOuter).press(IDOK).queue();
    REQUIRE(RunVisualLinkingExpert(nullptr, *document->GetReportDefinition()) == 0);

    ReportExpertInfo settings(document.get());
    settings.expertKind = ExpertKind::Standard;
    for (const char* name : {"Orders.Id", "Customers.Name"}) {
      RDFieldDefinition* field = nullptr;
      must(document->GetReportDefinition()->GetFieldManager().FindFieldByName(name, field));
      settings.AddField(*field);
    }
    must(BuildExpertReport(*document, settings));
    must(document->SaveToFile(file, false));
    // The same document is opened once more, to see that building and saving the report did not
    // move the box.
    DialogScript(linkingExpert::kTemplate)
        .expect(inDiagram(
            [&](const DiagramUser& user) { return user.box("Customers").GetWindowRectInParent() == moved; }))
        .press(IDCANCEL)
        .queue();
    CHECK(RunVisualLinkingExpert(nullptr, *document->GetReportDefinition()) == error::userCancelled);
    CHECK(DialogScript::failures() == "");
  }
  const OpenReport report(file);

  std::vector<std::string> rows = shop.print(report.document());
  // An order's line starts with a digit, has no '/' as a date has, and has a space before the
  // customer's name. Order 30 has no name and would pass for a page number, so it is let through
  // by its text.
  std::erase_if(rows, [](const std::string& line) {  // headings, the date and the pages' numbers
    const bool isOrder = std::isdigit(line[0]) && line.find('/') == line.npos;
    return !isOrder || (line.find(' ') == line.npos && line != "30");
  });
  // The trim takes off the space that order 30 would keep after its number.
  CHECK(rows == shop.column("SELECT trim(o.id || ' ' || coalesce(c.name, '')) FROM orders o "
                            "LEFT JOIN customers c ON o.customer = c.id ORDER BY o.id"));
}

// The customers are stored in another order than the orders name them, so rows that merely stood
// side by side would give the wrong names.
TEST_CASE("files are linked by the names of their fields, and by an index that the user attaches") {
  LinkedReport report("", "");
  const TestFolder& folder = report.folder;
  writeXBaseTable(folder / "orders.dbf", {"CUSTOMER N(4,0); TOTAL N(4,0)", {"1|5", "2|6", "3|7"}});
  writeXBaseTable(folder / "customers.dbf", {"NAME C(10); CUSTOMER N(4,0)", {"Bea|2", "Abel|1"}});
  std::string index(512, '\0');
  index[12] = 24;  // the length of a key
  // The expression has 13 characters and replaces 13 bytes, so the header keeps its 512 bytes.
  writeFile(folder / "byname.ndx", index.replace(24, 13, "CUSTOMER+NAME"));
  for (const char* name : {"orders", "customers"})
    report.tables.addFile(name, folder / (name + std::string(".dbf")));
  // The count is taken before the expert runs, so the test doesn't depend on the indexes a file
  // brings with it.
  const size_t indexesBefore = report.tables.table("customers").indexes.size();

  DialogScript(linkingExpert::kTemplate)
      .press(linkingExpert::kSmartLinkAll)
      .expect(inDiagram(
          [](const DiagramUser& user) { return user.links() == "orders.CUSTOMER>customers.CUSTOMER"; }))
      .step("attach an index", inDiagram([](const DiagramUser& user) {
              // The call returns when the description is closed. By then its script has pressed
              // the button for a new index, the file dialog has been given the name, and the
              // message has been answered.
              user.diagram().ShowTableDescription(user.box("customers").GetLinkBox(), 0);
              return true;
            }))
      .step("look", looksRight("link-diagram-files"))
      .press(IDOK)
      .queue();
  DialogScript(tableDescriptionDialog::kTemplate).press(tableDescriptionDialog::kAddIndex).press(2).queue();
  DialogScript(kFileDialog).setText(CFileDialog::kName, folder / "byname.ndx").press(IDOK).queue();
  DialogScript::answer("Successfully attached the index.", IDOK);
  CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == 0);
  CHECK(report.tables.table("customers").indexes.size() == indexesBefore + 1);
  report.tables.use("orders.TOTAL customers.NAME");
  // Order total 7 belongs to customer 3, who has no record. The row stays with an empty name
  // although no outer join was chosen.
  CHECK(report.tables.rows() == std::vector<std::string>{"5|Abel", "6|Bea", "7|"});
}

// Each case starts from a>b with two pairs and b>c with one, and is cancelled at its end, so the
// report's links serve the next case unchanged.
TEST_CASE("keys and menus change the selected link") {
  struct Case {
    const char *key, *selected;
    std::string links;
    const char* message = "";
    uint16_t menuCommand = 0;  // in place of the key
  };
  LinkedReport report(kThreeTables, "a b c");
  report.tables.link({"a.x,y", "b.x,y"});
  report.tables.link({"b.x", "c.x"});
  // Delete takes just the selected pair and leaves a.y>b.y, while Ctrl+Delete takes the whole
  // link. After R on b>c, b is reached from a and from c, which brings the warning. Without a
  // selection R does nothing.
  for (const Case& c : {
           Case{"Delete", "a>b", "a.y>b.y b.x>c.x"},
           Case{"Ctrl+Delete", "a>b", "b.x>c.x"},
           Case{"R", "b>c", "a.x>b.x a.y>b.y c.x>b.x", "multiple paths"},
           Case{"", "a>b", "b.x>c.x", "", 2103},
           Case{"", "b>c", "a.x>b.x a.y>b.y", "", 2101},
           Case{"R", "", "a.x>b.x a.y>b.y b.x>c.x"},
       }) {
    CAPTURE(c.links);
    const std::string selected = c.selected;
    if (*c.message) DialogScript::answer(c.message, IDOK);
    // The menu is answered as a message is, by a text it contains and the command to choose.
    if (c.menuCommand) DialogScript::answer("Remove Link", c.menuCommand);
    DialogScript(linkingExpert::kTemplate)
        .step("change it", inDiagram([&](const DiagramUser& user) {
                // The text "a>b" is cut into its first letter and what follows the '>', so the
                // first name must be one letter long.
                if (!selected.empty()) user.selectLine(selected.substr(0, 1), selected.substr(2));
                // The right click goes to the link by its number: a>b is 0 and b>c is 1, in the
                // order they were made above.
                if (c.menuCommand)
                  user.rightClickLine(selected == "a>b" ? 0 : 1);
                else
                  user.type(c.key);
                // The comparison is a check of its own, so a failure shows both texts; the step
                // then succeeds and the dialog can still be cancelled.
                CHECK(user.links() == c.links);
                return true;
              }))
        .press(IDCANCEL)
        .queue();
    CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == error::userCancelled);
    CHECK(DialogScript::failures() == "");
  }
  CHECK(report.links().size() == 2);
}

TEST_CASE("cancelling asks when links would be lost") {
  LinkedReport report(kThreeTables, "a b c");
  // With this option the diagram links the tables by itself on opening, so there is something to
  // lose before the user has done anything.
  GetDatabaseOptions().AutoSmartLinkWhenEnterGL = true;
  const char* question = "You will lose all linking information.";
  // The answers are used in turn: No keeps the dialog open, which is why Cancel is pressed a
  // second time, and Yes lets it go.
  DialogScript::answer(question, IDNO);
  DialogScript::answer(question, IDYES);
  DialogScript(linkingExpert::kTemplate)
      .expect(inDiagram(
          [](const DiagramUser& user) { return user.links() == "a.x>b.x a.y>b.y a.x>c.x a.y>c.y"; }))
      .press(IDCANCEL)
      .press(IDCANCEL)
      .queue();
  CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == error::userCancelled);
  CHECK(report.links().empty());

  // The links made on opening are accepted without a change and so get into the report. From then
  // on Cancel loses nothing, and no answer is queued for it.
  DialogScript(linkingExpert::kTemplate).press(IDOK).queue();
  CHECK(!RunVisualLinkingExpert(nullptr, report.definition()));
  DialogScript(linkingExpert::kTemplate).press(IDCANCEL).queue();  // The report has them now.
  CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == error::userCancelled);
  CHECK(DialogScript::failures() == "");
  // The option is global and would outlive this report, so it is put back.
  GetDatabaseOptions().AutoSmartLinkWhenEnterGL = false;
}

// The first pass removes box c and cancels. The second removes nothing; its check of "a b c" at
// the start is what proves that the table came back.
TEST_CASE("a table that was removed from the diagram is there again after Cancel") {
  LinkedReport report(kThreeTables, "a b c");
  report.tables.link({"a.x", "b.x"});
  for (const bool removes : {true, false}) {
    DialogScript(linkingExpert::kTemplate)
        .step("remove", inDiagram([&](const DiagramUser& user) {
                CHECK(user.boxes() == "a b c");
                LinkBox& last = user.box("c").GetLinkBox();
                if (removes) user.diagram().GetLinks().RemoveBoxes(std::vector{&last});
                return true;
              }))
        .press(IDCANCEL)
        .queue();
    // It starts as true, so the check below fails unless the expert itself sets it to false.
    bool linksChanged = true;
    CHECK(RunVisualLinkingExpert(nullptr, report.definition(), &linksChanged) == error::userCancelled);
    CHECK_FALSE(linksChanged);
  }
}

// A box has a place in the diagram, which stays at 0 or above, and a place in the window, which
// may be negative. The scroll position makes up the difference.
TEST_CASE("a box that is dragged out of the diagram can be scrolled back") {
  LinkedReport report(kThreeTables, "a b c");
  DialogScript(linkingExpert::kTemplate)
      .step("move it out", inDiagram([](const DiagramUser& user) {
              user.dragTitle("a", {-95, 0});
              const VLinkDiagramWnd& diagram = user.diagram();
              const Rect place = user.box("a").GetLinkBox().place,
                         shown = user.box("a").GetWindowRectInParent();
              CHECK(place.left >= 0);
              CHECK(shown.left < 0);
              // One step of the scroller is 10 pixels, so a position of 3 would put the window 30
              // pixels left of the stored place.
              CHECK(place.left - shown.left == 10 * diagram.GetScroller()->x.position);
              // At position 0, 0 the two places are the same, and the box is in sight again.
              diagram.GetScroller()->ScrollTo(0, 0);
              return user.box("a").GetWindowRectInParent() == place;
            }))
      .step("arrange", inDiagram([](const DiagramUser& user) {
              user.diagram().Rearrange();
              return user.box("a").GetWindowRectInParent().topLeft() == Point{10, 10};
            }))
      .press(IDCANCEL)
      .queue();
  CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == error::userCancelled);
}

// GetTip() takes places on the screen, so those in the diagram and in a list are converted first.
TEST_CASE("a line's tip says how it joins, and a field's only what has no room") {
  LinkedReport report(kShop, "orders customers");
  report.tables.link({"orders.customer", "customers.id"});
  DialogScript(linkingExpert::kTemplate)
      .expect(inDiagram([](const DiagramUser& user) {
        VLinkDiagramWnd& diagram = user.diagram();
        CHECK(diagram.GetTip(diagram.ClientToScreen(user.lineStart(0))) == "Equal join");
        // This point near the corner is on neither a line nor a box.
        CHECK(diagram.GetTip(diagram.ClientToScreen({2, 2})) == "");
        CHECK(diagram.GetTip(user.onScreen(user.at("orders.total"))) == "");
        const std::string longName = "a_name_that_is_far_too_long_for_its_box";
        CHECK(diagram.GetTip(user.onScreen(user.at("orders." + longName))) == longName);
        return true;
      }))
      .press(IDCANCEL)
      .queue();
  CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == error::userCancelled);
}

// The page is run alone, without the expert around it, so the test sends the messages of leaving
// itself.
TEST_CASE("the report expert's page writes its links whenever it is left") {
  LinkedReport report(kShop, "orders customers");
  ReportExpertInfo settings(report.document.get());
  // The stage stands in for the expert's window. It has to be open before the page can be created
  // as its child.
  Stage expert("edit 100");
  expert.open();
  VWizardPageDialog* page = makeExpertLinksPage(&expert, settings);
  REQUIRE(page->CreateChild(&expert));
  expert.PlaceOver(kTested, *page);
  page->ShowWindow();
  // The page has the diagram as a direct child, as the dialog has, so the same helper works on it.
  DiagramUser(*page).dragField("orders.customer", "customers.id");
  // The page is left twice, since going back and forth must write the link anew and not add a
  // second one.
  for (int times = 0; times < 2; ++times) {
    CHECK(page->SendMessage(EXPERT_MSG_MAY_LEAVE) == 1);
    CHECK(page->UpdateData(true));
    CHECK(report.links().size() == 1);
  }
  writeLook(expert, "links-page");
  page->DestroyWindow();
  // The link belongs to the report by now and doesn't go with the page's window.
  CHECK(report.links().size() == 1);
}

// Fourteen tables of 13 columns are linked as a tree, which needs more room than the window has.
TEST_CASE("many tables are arranged, and scroll") {
  std::string statements, names;
  for (int table = 0; table < 14; ++table) {
    const std::string name = "table" + std::to_string(table);
    statements += "CREATE TABLE " + name +
                  "(id int, c1 int, c2 int, c3 int, c4 int, c5 int, c6 int, c7 int, c8 int, "
                  "c9 int, c10 int, c11 int, parent int);";
    addWord(names, name);
  }
  LinkedReport report(statements, names);
  // Table n hangs under table (n - 1) / 2: 1 and 2 under 0, and 13 under 6, which is under 2.
  // Every table but the first has exactly one parent, so no cycle or second path arises.
  for (int table = 1; table < 14; ++table)
    report.tables.link(
        {"table" + std::to_string((table - 1) / 2) + ".id", "table" + std::to_string(table) + ".parent"});
  DialogScript(linkingExpert::kTemplate)
      .press(linkingExpert::kRearrange)
      .expect(inDiagram([](const DiagramUser& user) { return !user.isPrompted(); }))
      .step("look", looksRight("link-diagram-many"))
      .step("scroll", inDiagram([](const DiagramUser& user) {
              // Table 13 is the last one and may be out of sight. After the call its box must lie
              // wholly in the window, which is so when cutting it to the window's area changes
              // nothing.
              user.diagram().LocateBox(user.box("table13").GetLinkBox(), false);
              const Rect shown = user.box("table13").GetWindowRectInParent(),
                         room = user.diagram().GetClientRect();
              return shown == shown.intersected(room);
            }))
      .resize({900, 700})
      .step("look", looksRight("link-diagram-scrolled"))
      .press(IDCANCEL)
      .queue();
  CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == error::userCancelled);
}

TEST_CASE(
    "\"Link\" follows the method that the user has chosen, and replaces what the other one has linked") {
  LinkedReport report(
      "CREATE TABLE customers(id int PRIMARY KEY, note text);"
      "CREATE TABLE orders(note text, customer int, FOREIGN KEY(customer) REFERENCES customers(id));"
      "CREATE TABLE lines(note text, price int)",
      "customers orders lines");
  // The text is captured by value, because the step runs long after this function has returned.
  const auto hasLinks = [](std::string links) {
    return inDiagram([links](const DiagramUser& user) { return user.links() == links; });
  };
  // The link drawn by hand stays throughout. By name, orders and customers share "note"; by key,
  // the foreign key gives customer>id and the link by name goes. A second press with the same
  // method changes nothing.
  DialogScript(linkingExpert::kTemplate)
      .step("link by hand", inDiagram([](const DiagramUser& user) {
              user.dragField("orders.customer", "lines.price");
              return true;
            }))
      .check(linkingExpert::kByName)
      .press(linkingExpert::kSmartLinkAll)
      .expect(hasLinks("orders.customer>lines.price orders.note>customers.note"))
      .check(linkingExpert::kByKey)
      .press(linkingExpert::kSmartLinkAll)
      .expect(hasLinks("orders.customer>lines.price orders.customer>customers.id"))
      .press(linkingExpert::kSmartLinkAll)
      .expect(hasLinks("orders.customer>lines.price orders.customer>customers.id"))
      .press(IDCANCEL)
      .queue();
  CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == error::userCancelled);
  // The chosen method is kept although the dialog was cancelled, unlike the links.
  CHECK(GetDatabaseOptions().LinkMethod == 1);
}

// The new pair needs an index over x and y, which b has until the step clears its indexes. OK then
// fails on b, and the diagram must still show both pairs and the report its old link.
TEST_CASE("links that cannot be written keep the dialog open") {
  IndexedReport report;
  // This is a copy; links() returns the live list, which would be equal to itself whatever
  // happened.
  const DBLinkList before = report.links();
  // The answers stand in the order of the messages: the first comes during the drag, the other two
  // after OK. Table c has no link, which is why the starting points are asked about.
  DialogScript::answer("Index in use switched", IDOK);
  DialogScript::answer("multiple starting points", IDOK);
  DialogScript::answer("b", IDOK);  // the failure names the table
  DialogScript(linkingExpert::kTemplate)
      .step("lose the indexes", inDiagram([&](const DiagramUser& user) {
              user.dragField("a.y", "b.y");
              report.tables.table("b").indexes.clear();
              return user.links() == "a.x>b.x a.y>b.y";
            }))
      .press(IDOK)
      .expect(inDiagram([](const DiagramUser& user) { return user.links() == "a.x>b.x a.y>b.y"; }))
      .press(IDCANCEL)
      .queue();
  CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == error::userCancelled);
  CHECK(report.links() == before);
}

// Deleting an index renumbers those behind it, so the report's links would point at the wrong one
// if the diagram could still be cancelled. Neither Escape nor Cancel may close it, and OK is what
// is left.
TEST_CASE("after an index was deleted the links must be accepted") {
  IndexedReport report;
  DBLinkRecord& link = report.tables.database.Connection().links[0];
  link.hasIndex = true;
  // Index 2 is the one over x and y. It begins with x and so serves this link.
  link.index = 2;
  DialogScript::answer("Current links must be accepted after this index deletion.", IDNO);
  DialogScript::answer("multiple starting points", IDOK);
  DialogScript(linkingExpert::kTemplate)
      .step("delete", inDiagram([](const DiagramUser& user) {
              user.selectLine("a", "b");
              // The description that opens is for b, the table the selected link leads to.
              user.diagram().DescribeToTable();
              return true;
            }))
      .keys("{Escape}")
      .expect([](CDialog& dialog) { return !dialog.GetDlgItem(IDCANCEL)->IsWindowEnabled(); })
      .press(IDOK)
      .queue();
  // The second index in the list goes, the one on y alone, which this link doesn't use.
  DialogScript(tableDescriptionDialog::kTemplate)
      .select(tableDescriptionDialog::kIndexes, 1)
      .press(tableDescriptionDialog::kDeleteIndex)
      .press(2)
      .queue();
  CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == 0);
  CHECK(report.tables.table("b").indexes.size() == 2);
  REQUIRE(report.links().size() == 1);
  // What was index 2 is number 1 after the deletion, and the link still uses the index over x and
  // y.
  CHECK(report.links()[0].index == 1);
}
