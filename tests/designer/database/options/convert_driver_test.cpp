/*
 * Plays the user in the driver conversion dialog twice over one XBase table. The confirmed run
 * leaves a driver request in the database's options, and the cancelled run must not disturb it.
 * Each script is queued before the call that opens its dialog.
 */
#include "designer/database/options/convert_driver.h"

#include "dialogs/convert-database-driver.h"
#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/folder.h"
#include "support/linked_tables.h"
#include "support/xbase_tables.h"

using namespace vr;

TEST_CASE("A report's tables are to get another driver") {
  using enum convertDriverDialog::Id;
  TestFolder folder;
  writeXBaseTable(folder / "people.dbf", {"ID N(4,0)", {"1"}});
  LinkedTables tables;
  tables.addFile("people", folder / "people.dbf");
  const auto& options = tables.database.options;
  // Captures `on` by value, because the returned check runs later, when the script reaches its
  // step.
  const auto isOffered = [](bool on) {
    return [=](CDialog& dialog) {
      return dialog.GetDlgItem(kTo)->IsWindowEnabled() == on;
    };
  };
  const auto tellsWhatIsUsed = [](CDialog& dialog) {
    CHECK(dialog.GetDlgItem(kFrom)->GetWindowText() == " XQBXBSE.DLL  [XBASE]");
    return true;
  };

  DialogScript(kTemplate)
      .step("drivers in use", tellsWhatIsUsed)
      .expect(isOffered(true))
      .check(kConvert)
      .select(kTo, std::string(kSqlDriver) + " [ODBC]")
      .step("look", looksRight())
      .press(IDOK)
      .queue();
  CHECK(RunConvertDatabaseDriverDialog(nullptr, tables.database));
  CHECK(options.driverChangeRequested);
  CHECK(options.requestedDriver == kSqlDriver);

  DialogScript(kTemplate)
      .expect(isOffered(true))
      .check(kConvert, false)
      .expect(isOffered(false))
      .press(IDCANCEL)
      .queue();
  CHECK(!RunConvertDatabaseDriverDialog(nullptr, tables.database));
  // The cancelled run had unchecked kConvert, yet the request confirmed in the first run still
  // stands.
  CHECK(options.driverChangeRequested);
  CHECK(DialogScript::failures() == "");
}
