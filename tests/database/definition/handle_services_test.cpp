// The commands that work on a database as a whole.
#include "database/definition/handle_services.h"

#include <doctest/doctest.h>

#include "database/access/access_fixture.h"
#include "support/folder.h"
#include "support/linked_tables.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

// The user moves the first table to this file, or cancels without one.
struct RelocatingDialogs : DatabaseDialogs {
  std::string path;
  ErrorCode EditTables(DBOpenedDatabase& database, DatabaseLocationRequest& request) override {
    if (path.empty()) return error::userCancelled;
    database.Connection().Tables()[0]->SetFullPath(path);
    request.changed = true;
    return 0;
  }
};

}  // namespace

TEST_CASE_FIXTURE(AccessTest, "A table that the user has moved is verified at its new place") {
  TestFolder folder;
  writeXBaseTable(folder / "old.dbf", {"ID N(4,0)", {"1"}});
  writeXBaseTable(folder / "new.dbf", {"ID N(4,0); NAME C(9)", {"1|Ann"}});
  RelocatingDialogs user;
  SetDatabaseDialogs(&user);
  LinkedTables report;
  DatabaseLocationRequest request;
  CHECK(DBDefSetLocationAndVerify(report.database, request) == error::databaseFileNotFound);

  const DBTableRecord& table = report.addFile("people", folder / "old.dbf");
  CHECK(DBDefSetLocationAndVerify(report.database, request) == error::userCancelled);
  expectBox("The database is up to date.");
  CHECK(DBDefVerify(report.database) == 0);
  CHECK(DBDefVerify(report.database, {.silently = true}) == 0);

  user.path = folder / "new.dbf";
  expectBox("has changed");
  expectBox("now up to date");
  CHECK(DBDefSetLocationAndVerify(report.database, request) == 0);
  CHECK(request.changed);
  CHECK(table.fields.size() == 2);
}
