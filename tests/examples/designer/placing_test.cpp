// New objects, from the menu and from the tree of fields.
#include "client/Database.h"
#include "client/DatabaseTables.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "designer_user.h"
#include "dialogs/parameters.h"
#include "support/sqlite_rows.h"

using namespace vr;

namespace {

// The report gets a table, whose first field is then chosen in the tree.
DialogScript chooseFirstField(DesignWindow& window, const TestFolder& folder) {
  // The database is a temporary object, so its connection is closed at the end of this statement,
  // before the report opens the same file.
  SqliteDatabase(folder / "shop.db").execute("CREATE TABLE Orders (id INTEGER, day DATE)");
  // These steps run later, in the caller's script, and refer to the caller's window and folder.
  // Both have to live until that script has ended.
  return steps()
      .step("a table", doing([&] {
              window.report().Database().Tables().Add("Orders", {}, {}, {}, "XQSODBC.DLL",
                                                      folder / "shop.db");
              // The idle message lets the tree take up the new table, whose branch the next step
              // expands.
              window.SendMessage(WM_KICKIDLE);
            }))
      .expand(DesignWindow::kFields, "Orders")
      .click(DesignWindow::kFields, "id");
}

}  // namespace

// Three ways to place an object follow each other: a field is dropped, a double-clicked field
// waits for a click, and so does a text from the menu. Counts per section show where they went.
// The undo is chosen by its full caption, so the menu has to name the last act as well as reverse
// it.
TEST_CASE("Fields are dragged from the tree, and a text is placed by a click") {
  const TestFolder folder;
  DesignWindow window;
  // Every placed object raises this number, so that the next one stands further right.
  int placed = 0;
  const auto placeIn = [&](const char* text) {
    Surface& surface = *window.surface();
    const Rect description = surface.find(text).value();
    // The first three places are 250, 400 and 550 pixels right of the origin, so no click meets
    // the corner of an earlier object. The height is the middle of the section's description.
    return Point{surface.origin().x + 100 + 150 * ++placed, (description.top + description.bottom) / 2};
  };
  const auto objectsIn = [&](const char* section) {
    return window.report().Sections()[section].ReportObjects().Count();
  };
  sit(window, chooseFirstField(window, folder)
                  .step("drag a field", doing([&] {
                          auto& tree = *window.item<FieldTree>(DesignWindow::kFields);
                          const auto data = tree.selectedData();
                          // The result of the drop is the effect that the surface has accepted, so
                          // a copy means that the field was taken and not just let go over the
                          // report.
                          CHECK(dropOn(*window.surface(), data, DropCopy, placeIn("Details")) == DropCopy);
                        }))
                  .expect([&](CDialog&) { return objectsIn("D") == 1; })
                  .doubleClick(DesignWindow::kFields, "day")
                  .step("click", doing([&] { clickMouse(*window.surface(), placeIn("Details")); }))
                  .expect([&](CDialog&) { return objectsIn("D") == 2; })
                  .step("a text", chooseInMenu("Insert|Text"))
                  .step("click", doing([&] { clickMouse(*window.surface(), placeIn("Report Header")); }))
                  .expect([&](CDialog&) { return objectsIn("RH") == 1; })
                  .step("look", looksRight("designer-placed"))
                  .step("undo", chooseInMenu("Edit|Undo Insert Text Object"))
                  .expect([&](CDialog&) { return objectsIn("RH") == 0; })
                  .step("leave", leave()));
}

TEST_CASE("A field that the menu has made is placed by the next click, and the window says so") {
  DesignWindow window;
  // The comparison works in both directions: the status text has to begin with "Click" while a
  // field waits, and must not begin so once it is placed.
  const auto awaitsClick = [&](bool awaits) {
    return [&, awaits](CDialog&) {
      return (window.item<CStatusBar>(DesignWindow::kStatus)->GetPaneText(0).find("Click") == 0) == awaits;
    };
  };
  sit(window,
      steps()
          .step("make",
                [](CDialog& d) {
                  // The new parameter's dialog is modal, so its name and OK are queued before the
                  // command that opens it.
                  DialogScript(parameterDialog::kTemplate)
                      .setText(parameterDialog::kName, "Since")
                      .press(IDOK)
                      .queue();
                  return chooseInMenu("Insert|Parameter Field...")(d);
                })
          .expect(awaitsClick(true))
          .step("click", doing([&] {
                  Surface& surface = *window.surface();
                  const Rect details = surface.find("Details").value();
                  clickMouse(surface, {surface.origin().x + 100, (details.top + details.bottom) / 2});
                }))
          .expect(awaitsClick(false))
          .step("look", doing([&] {
                  const auto objects = window.report().Sections()["D"].ReportObjects();
                  // This ends the test if there is no object, since the next line takes the first
                  // one. The collection counts from 1.
                  REQUIRE(objects.Count() == 1);
                  // The field's name has the braces and question mark with which formulas refer to
                  // a parameter, although only "Since" was typed.
                  CHECK(objects[1].as<client::FieldObject>().Field().as<client::FieldDefinition>().Name() ==
                        "{?Since}");
                }))
          .step("leave", leave()));
}

TEST_CASE("A field whose table goes while it is dragged is placed nowhere, and the window goes on") {
  const TestFolder folder;
  DesignWindow window;
  sit(window, chooseFirstField(window, folder)
                  .step("drag", doing([&] {
                          auto& tree = *window.item<FieldTree>(DesignWindow::kFields);
                          // The data are taken while the table still exists and kept beyond its
                          // deletion, as happens when a report changes during a drag.
                          const auto data = tree.selectedData();
                          // Tables count from 1, and the report has just this one.
                          window.report().Database().Tables().Delete(1);
                          // The answer has to be ready before the drop, because a message box
                          // would hold the drop up until it is closed.
                          DialogScript::answer("", IDOK);
                          CHECK(dropOn(*window.surface(), data, DropCopy, {200, 50}) == DropNone);
                          window.SendMessage(WM_KICKIDLE);
                          // After the idle message the tree has caught up with the report, and the
                          // old data must lead to no field instead of to one that is gone.
                          CHECK_FALSE(tree.fieldOf(*data));
                        }))
                  .step("leave", leave()));
}
