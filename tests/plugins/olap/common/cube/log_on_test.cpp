/*
 * Opens a cube with a wrong password, lets a queued script answer the log-on dialog, and checks
 * which password the caller's credentials hold afterwards. The cube opens in both cases; the typed
 * password stays only if the server typed is the one that the definition names.
 */
#include "plugins/olap/common/cube/log_on.h"

#include <doctest/doctest.h>

#include "dialogs/sql-log-on.h"
#include "platform/window/script.h"
#include "plugins/database/common/sql/log_on_dialog.h"
#include "support/postgres_server.h"
#include "support/star.h"

using namespace vr;

TEST_CASE("A password that is typed for another server is not kept for the cube's own") {
  using enum logOnDialog::Id;
  const PostgresDatabase server;
  server.execute(starTables());
  server.registerDataSource("Star of cubes");
  const TestFolder folder;
  const struct {
    const char *ownServer, *passwordKept;
  } cases[] = {{"Star of cubes", kPostgresPassword}, {"gone.db", ""}};
  for (const auto& c : cases) {
    std::string path = folder / "star.cube";
    writeFile(path, starDefinition(c.ownServer));
    cube::Credentials credentials{kPostgresUser, "wrong"};
    // The script has to be queued first, because the dialog appears inside openOrAsk.
    DialogScript(kTemplate)
        .setText(kServer, "Star of cubes")
        .setText(kUser, kPostgresUser)
        .setText(kPassword, kPostgresPassword)
        .press(IDOK)
        .queue();
    CHECK(cube::openOrAsk(path, credentials).openCube("Sales")->name() == "Sales");
    CHECK(credentials.password == c.passwordKept);
  }
  CHECK(DialogScript::failures() == "");
}
