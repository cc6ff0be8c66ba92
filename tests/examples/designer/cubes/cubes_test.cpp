// What the menus offer in a report that reads a cube.
#include "client/Report.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SubreportObject.h"
#include "dialogs/olap-cube.h"
#include "dialogs/top-n.h"
#include "examples/designer/designer_user.h"
#include "olap/outline/star_report.h"
#include "support/handles.h"
#include "support/olap_grid.h"

using namespace vr;

namespace {

// The command opens this dialog, which the user cancels.
std::function<bool(CDialog&)> opens(std::string command, uint16_t dialog) {
  // The script for the dialog is queued before the command is chosen, so that it is already
  // waiting when the command opens the dialog. The step yields what chooseInMenu returns, so a
  // command that cannot be chosen is not passed over. Both arguments are captured by value, as the
  // step runs long after this function has returned.
  return [=](CDialog& window) {
    DialogScript(dialog).press(IDCANCEL).queue();
    return chooseInMenu(command)(window);
  };
}

client::Section footerOf(const client::Report& report) {
  return report.Sections()["RF"];
}

}  // namespace

TEST_CASE("In a cube's report, the menus lead to its members, and to the cube of a grid") {
  const TestFolder folder;
  const Star star;
  {
    LinkedReport grid;
    addOlapGrid(grid.details(), star, {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}});
    // The grid's report has to be on disk before the import below reads it into the footer of the
    // other report. The last steps then open the same file by itself.
    must(grid.document().SaveToFile(folder / "grid.rpt", false));
    StarReport report(star);
    report.show("Region", {{"Gen2,Region", olapCode::Generation, 2}});
    report.document().SetOlapFlag(true);  // as whoever adds a cube does
    footerOf(handleOf<client::Report>(report.document())).ImportSubreport(folder / "grid.rpt", 0, 0);
    must(report.document().SaveToFile(folder / "members.rpt", false));
  }
  DesignWindow window(folder / "members.rpt");
  sit(window, steps()
                  .step("top N", opens("Report|Sort Groups...", topMembersDialog::kTemplate))
                  .step("a subreport without a cube", doing([&] {
                          const client::Object subreport = footerOf(window.report()).ReportObjects()[1];
                          window.openSubreport(subreport.as<client::SubreportObject>());
                          // The command that opened the top N dialog in the first step must now be
                          // refused. No dialog script is queued here, since none should open.
                          CHECK_FALSE(chooseInMenu("Report|Sort Groups...")(window));
                        }))
                  .step("another report", doing([&] { window.open(window.newFile(folder / "grid.rpt")); }))
                  .step("cube", opens("Database|Set Location...", changeCubeDialog::kTemplate))
                  .step("close", closeWindow));
}
