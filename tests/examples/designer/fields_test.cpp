// The designer's tree of fields.
#include "client/Database.h"
#include "client/DatabaseTables.h"
#include "client/FormulaFieldDefinition.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "database/access/tables/choose_tables.h"
#include "designer/commands.h"
#include "designer_user.h"
#include "framework/options/options_store.h"
#include "support/dictionary_maker.h"
#include "support/kept_report.h"
#include "support/sqlite_rows.h"

using namespace vr;

// A line for each row: its depth as blanks, and a star if the report uses the field.
static std::string rowsFrom(const FieldTree& tree, HTREEITEM item, const std::string& depth = "") {
  // The loop goes along the siblings, and the call inside it goes down to the children with one
  // more blank. A null item gives an empty text, which ends the recursion at rows without
  // children. A used column id under Orders comes out as two blanks and "id*".
  std::string rows;
  for (; item; item = tree.GetNextSiblingItem(item)) {
    rows += depth + tree.GetItemText(item) + (tree.GetItemState(item, TVIS_BOLD) ? "*" : "") + '\n';
    rows += rowsFrom(tree, tree.GetChildItem(item), depth + ' ');
  }
  return rows;
}

TEST_CASE("The tree shows the report's fields, and follows it") {
  // The options are shared by the whole process. They are put back at the end, or later tests
  // would see sorted names.
  const DatabaseOptionsGroup before = GetDatabaseOptions();
  const TestFolder folder;
  SqliteDatabase(folder / "shop.db").execute("CREATE TABLE Orders (id INTEGER, day DATE)");
  DesignWindow window;
  const auto shows = [&](std::string beginning) {
    // The expected beginning is copied, as the step runs after shows() has returned. It always
    // returns true, so that a mismatch is reported by CHECK with both texts.
    return [&window, beginning](CDialog& d) {
      // The tree follows the report in the dialog's idle work. Without this message it could still
      // show the rows from before the last step.
      d.SendMessage(WM_KICKIDLE);
      auto& tree = *window.item<FieldTree>(DesignWindow::kFields);
      // Only as many characters as expected are compared, so a step need not list the groups that
      // come after the ones it is about.
      CHECK(rowsFrom(tree, tree.GetRootItem()).substr(0, beginning.size()) == beginning);
      return true;
    };
  };
  sit(window,
      steps()
          .step("empty", shows("Database Fields\nFormula Fields\nParameter Fields\n"))
          .step("a table", doing([&] {
                  window.report().Database().Tables().Add("Orders", {}, {}, {}, "XQSODBC.DLL",
                                                          folder / "shop.db");
                }))
          .step("its columns", shows("Database Fields\n Orders\n  id\n  day\nFormula Fields\n"))
          .step("a formula", doing([&] { window.report().FormulaFields().Add("Next", "{Orders.id} + 1"); }))
          .step("the formula", shows("Database Fields\n Orders\n  id\n  day\nFormula Fields\n Next\n"))
          .expect([&](CDialog&) {
            // The sibling after the first root is Formula Fields. It has to be open once it holds
            // a formula, or the user would not see the new row.
            auto& tree = *window.item<FieldTree>(DesignWindow::kFields);
            return bool(tree.GetItemState(tree.GetNextSiblingItem(tree.GetRootItem()), TVIS_EXPANDED));
          })
          .step("used", doing([&] { window.report().Sections()["D"].AddFieldObject("{@Next}", 0, 0); }))
          .step("it is used", shows("Database Fields\n Orders\n  id*\n  day\nFormula Fields\n Next*\n"))
          .step("open", doing([&] {
                  auto& tree = *window.item<FieldTree>(DesignWindow::kFields);
                  // Opens the table's row, so that the picture taken next shows the columns.
                  tree.Expand(tree.GetChildItem(tree.GetRootItem()), TVE_EXPAND);
                }))
          .step("look", looksRight("designer-fields"))
          .step("sort", doing([&] {
                  // Changing the option alone does not touch the window, which has to read again.
                  // Afterwards day stands before id, and the star has moved with id.
                  GetDatabaseOptions().SortFieldNames = true;
                  window.readAgain();
                }))
          .step("sorted", shows("Database Fields\n Orders\n  day\n  id*\nFormula Fields\n Next*\n"))
          .step("leave", leave()));
  GetDatabaseOptions() = before;
}

TEST_CASE("A damaged table of a dictionary says so in the tree, and the others are shown") {
  ShopDictionary file;
  file.write();
  KeptReport report(KeptReport::Bare{});
  must(DBAttachDocumentFile(report.definition().GetDatabaseDefinition().GetOpenedDatabase(), file.path));
  report.show("Bookings.Number");
  const std::string path = report.save();
  constexpr size_t kLabelOfClients = 8;  // behind the fields of the master view and two others
  // The record is taken out only after the report was saved with the sound dictionary, so the
  // window is the first to meet the damage.
  file.takeOut(DictFile::DictFields, kLabelOfClients);
  file.write();

  DesignWindow window(path);
  sit(window, steps()
                  .expect([&](CDialog& d) {
                    d.SendMessage(WM_KICKIDLE);
                    const auto& tree = *window.item<FieldTree>(DesignWindow::kFields);
                    // The error stands in place of the columns of Kunden alone. Bookings before it
                    // keeps its fields and the star on Number.
                    const std::string expected =
                        "Database Fields\n Bookings\n  Number*\n  Total\n  Gross\n"
                        " Kunden\n  Dictionary integrity error.\nFormula Fields\n";
                    CHECK(rowsFrom(tree, tree.GetRootItem()).substr(0, expected.size()) == expected);
                    return true;
                  })
                  .expand(DesignWindow::kFields, "Kunden")
                  .doubleClick(DesignWindow::kFields, "Dictionary integrity error.")  // It opens no dialog.
                  .step("leave", closeWindow));
}

TEST_CASE("Only what a dictionary leaves to its reports can be chosen for their tables") {
  ShopDictionary file;
  file.write();
  KeptReport report(KeptReport::Bare{});
  must(DBAttachDocumentFile(report.definition().GetDatabaseDefinition().GetOpenedDatabase(), file.path));
  DesignWindow window(report.save());
  // Collects the commands of one menu that have something to run and can run in the window's
  // present state, one to a line in menu order. A command that is greyed out is thus missing from
  // the text.
  const auto offered = [&] {
    std::string texts;
    for (const Menu& menu : menus())
      for (const Command& command : menu.commands)
        if (menu.text == std::string_view("&Database") && command.run && canRun(window, command))
          texts += textOf(command) + "\n";
    // The ampersands mark access keys in menu texts. They are taken out so that the expected list
    // can be written as the user reads it.
    std::erase(texts, '&');
    return texts;
  };
  sit(window, steps()
                  .expect([&](CDialog&) {
                    // The whole list is compared, so a command that becomes available for a
                    // dictionary's report by mistake fails here too.
                    CHECK(offered() == "Set Location...\nVerify Database\nLog On Server...\n");
                    return true;
                  })
                  .step("leave", closeWindow));
}
