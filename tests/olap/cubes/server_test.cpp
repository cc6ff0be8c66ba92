// What a report asks the outline driver of its cubes, which the test plays.
#include "database/access/access_fixture.h"
#include "database/drivers/olap_driver.h"
#include "platform/system/library.h"
#include "support/folder.h"
#include "support/test_pch.h"
#include "tests/olap/cubes/cube_report.h"

using namespace vr;

namespace {

// Stands in for an outline driver called x2oplayed. It has just the two entries that a question
// for an ancestor needs: one to log on, which hands out a session, and one to look up the name.
struct OutlinePuppet : ServerPuppet {
  OutlinePuppet() {
    addLibrary("x2oplayed");
    DEFINE_ENTRY(*this, sql_entry, SQLLogOnSQLServerWithExtendableOptions,
                 [](SQLServerLogOnBlock*, SQLSession* session, char*, DriverFlag, SQLLogOnOptions*,
                    DriverMessage) { *session = SQLSession(7); });
    // Knows a single answer, Germany for Köln in generation 2. For anything else it succeeds with
    // a null name, which GetOlapAncestor must turn into no ancestor.
    DEFINE_ENTRY(*this, olap_entry, SQLFetchAncestorNameOfMember,
                 [this](SQLSession, const char* member, uint16_t generation, char** ancestor, DriverMessage) {
                   *ancestor = member == std::string("Köln") && generation == 2 ? country : nullptr;
                 });
  }
  // Kept in the puppet because the entry hands out a pointer to it, which must stay valid after
  // the call.
  char country[8] = "Germany";
};

}  // namespace

// Runs again beside a copy of the system that lacks the driver.
TEST_CASE("The variables of a grid's cube come from its outline driver") {
  CubeReport report;
  DBDatabaseDefinition& database = report.definition().GetDatabaseDefinition();
  std::vector<std::pair<std::string, std::string>> variables;
  // Without the driver the question is answered with false, and the test still passes.
  if (findLibrary("x2oesbse.dll").empty()) {
    CHECK_FALSE(database.GetOlapServerVariables(report.cube.get(), variables));
    return;
  }
  CHECK(database.GetOlapServerVariables(report.cube.get(), variables));
  CHECK(variables == std::vector<std::pair<std::string, std::string>>{{"Latest", "2024 March"}});
  CHECK(report.fields().ImportOlapServerVariables(report.cube.get()));
  CHECK(report.field("?&Latest").GetName() == "&Latest");
  // The second run finds no driver and returns above, so it never gets here to start a third.
  const std::string output = outputWithout("x2oesbse.so", "The variables of a grid's cube*");
  CAPTURE(output);
  CHECK(output.find("1 passed") != std::string::npos);
}

TEST_CASE_FIXTURE(AccessTest, "A cube's table knows the ancestors of its members") {
  TestReport report;
  OutlinePuppet outline;
  DBDatabaseDefinition& database = report.definition().GetDatabaseDefinition();
  DBOpenedDatabase& opened = database.GetOpenedDatabase();
  DBTableRecord cube = serverTableOf("Sales", logOnOf("Sales", "anna"));
  // Differs from the puppet's name, yet must lead to the same library, or no Germany would come
  // back.
  cube.driverName = "XQOPLAYED.DLL";
  cube.fields.push_back({.name = "Region"});
  DBTableRecord& added = opened.Connection().Append(cube);
  // The handle needs the table that the connection keeps, which Append returns, and not the local
  // record.
  const DBFieldHandle region = opened.fields.Add({&added, 0});
  CHECK(database.CountCubes() == 1);
  CHECK(database.GetOlapAncestor(region, "Köln", 2) == "Germany");
  CHECK_FALSE(database.GetOlapAncestor(region, "Köln", 3));

  // Amount belongs to an ordinary table, so there is no outline to ask.
  DBFieldHandle amount = kNoFieldHandle;
  must(database.FindField("Orders", "Amount", amount));
  CHECK_FALSE(database.GetOlapAncestor(amount, "Köln", 2));
}
