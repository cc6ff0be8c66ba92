// What the menus offer in a report that reads a cube.
#include "examples/designer/designer_user.h"
#include "olap/outline/star_report.h"
#include "support/olap_grid.h"

using namespace vr;

namespace {

// The command opens this dialog, which the user cancels.
std::function<bool(CDialog&)> opens(std::string command, uint16_t dialog) {
  return [=](CDialog& window) {
    DialogScript(dialog).press(IDCANCEL).queue();
    return chooseInMenu(command)(window);
  };
}

}  // namespace

TEST_CASE("In a cube's report, the menus lead to its members, and to the cube of a grid") {
  const TestFolder folder;
  const Star star;
  {
    StarReport report(star);
    report.show("Region", {{"Gen2,Region", olapCode::Generation, 2}});
    report.document().SetOlapFlag(true);  // as whoever adds a cube does
    must(report.document().SaveToFile(folder / "members.rpt", false));
    LinkedReport grid;
    addOlapGrid(grid.details(), star, {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}});
    must(grid.document().SaveToFile(folder / "grid.rpt", false));
  }
  DesignWindow window(folder / "members.rpt");
  sit(window, steps()
                  .step("top N", opens("Report|Sort Groups...", 16604))
                  .step("another report", doing([&] { window.open(window.newFile(folder / "grid.rpt")); }))
                  .step("cube", opens("Database|Set Location...", 16712))
                  .step("close", closeWindow));
}
