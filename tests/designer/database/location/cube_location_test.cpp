/*
 * Runs the location dialog over a report built on an OLAP star, with scripts that are queued
 * before the dialog opens. One report goes through all the runs in turn, so each check rests on
 * what the earlier ones left: the alias table is set, chosen again, cleared, and at last the cube
 * gives way to the definition of another star.
 */
#include "designer/database/location/location_command.h"
#include "dialogs/database-location.h"
#include "olap/outline/star_report.h"
#include "platform/window/file_dialog.h"
#include "platform/window/standard_dialogs.h"
#include "support/dialog_look.h"

namespace vr {
namespace {

struct CubePlace : StarReport, LocationCommand {
  using StarReport::StarReport;

  ErrorCode setLocation(const DialogScript& script, std::vector<DialogScript> within = {}) {
    return run(tables.database, Operation::SetLocation, script, std::move(within));
  }
  std::string aliasTable() {
    std::string name;
    CHECK(OLAPDatabase::GetAliasTableOfTable(tables.database, "Sales", name));
    return name;
  }
};

}  // namespace

TEST_CASE("A cube can show its members by their aliases, and be replaced by one elsewhere") {
  using enum setLocationDialog::Id;
  const Star star, other;
  CubePlace report(star);
  const auto looksLikeACube = [](CDialog& dialog) {
    return dialog.GetDlgItem(kServerTypeLabel)->GetWindowText() == "Application:" &&
           !dialog.GetDlgItem(removeDatabaseDialog::kLocation)->IsWindowVisible() &&
           !dialog.GetDlgItem(kAliasTables)->IsWindowVisible();
  };
  CHECK(report.aliasTable() == "");
  CHECK(report.setLocation(DialogScript(kTemplate)
                               .expect(looksLikeACube)
                               .check(kUseAlias)
                               .step("look", looksRight("setLocationDialog-cube"))
                               .press(IDOK)) == 0);
  CHECK(!report.request.changed);
  CHECK(report.aliasTable() == "Default");
  // The alias table is "Default" already, so choosing it again changes nothing and OK returns
  // userCancelled instead of 0.
  CHECK(report.setLocation(DialogScript(kTemplate).select(kAliasTables, "Default").press(IDOK)) ==
        error::userCancelled);
  CHECK(report.setLocation(DialogScript(kTemplate).check(kUseAlias, false).press(IDOK)) == 0);
  CHECK(report.aliasTable() == "");

  // The inner script answers the file dialog that kAction opens. This run sets request.changed,
  // which the first alias run left false, and the table keeps its location while its server name
  // becomes the new file.
  CHECK(report.setLocation(
            DialogScript(kTemplate).press(kAction).press(IDOK),
            {DialogScript(kFileDialog).setText(CFileDialog::kName, other.definition).press(IDOK)}) == 0);
  CHECK(report.request.changed);
  CHECK(report.tables.table("Sales").logOn->serverName == other.definition);
  CHECK(report.tables.table("Sales").location == "shop.Sales");
}

}  // namespace vr
