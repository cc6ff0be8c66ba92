/*
 * Chooses a database from servers on which sessions are already open. The dialog gets a session
 * handle, lets the user go to another server, and returns the database name while the handle is
 * changed to the chosen session.
 */
#include "designer/olap/expert/log_on_dialog.h"

#include "database/access/registry/driver_registry.h"
#include "dialogs/olap-cube.h"
#include "olap/cubes/cube_info.h"
#include "platform/window/controls.h"
#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/olap_grid.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

TEST_CASE("A database is chosen on a server that the user is logged on to") {
  using enum cubeLogOnDialog::Id;
  const Star star, other;
  DBSessionHandle session = kNoSession, second = kNoSession;
  RDOlapCubeInfo cube = starCube(star), otherCube = starCube(other);
  must(cube.LogOnToServer("XQOESBSE.DLL", session));
  must(otherCube.LogOnToServer("XQOESBSE.DLL", second));

  DialogScript(kTemplate)
      .step("look", looksRight())
      .press(kLogOn)  // There is no other way to log on.
      .select(kServers, 1)
      .expect([](CDialog& dialog) { return dialog.item<CListBox>(kDatabases)->GetCount() == 1; })
      .press(IDOK)
      .queue();
  DBSessionHandle chosen = session;
  CHECK(askForOlapDatabase(nullptr, chosen) == "shop.Sales");
  // The second server was selected, so the handle must have moved on from the first session.
  CHECK(chosen == second);

  DialogScript(kTemplate).press(IDCANCEL).queue();
  CHECK(askForOlapDatabase(nullptr, chosen) == "");
  CHECK(DialogScript::failures() == "");
  // The test has opened both sessions itself, so it must release them, whatever the dialog chose.
  for (const DBSessionHandle opened : {session, second}) must(DBRegistry().ReleaseSession(opened));
}
