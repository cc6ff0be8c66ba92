// What a report asks the outline driver of its cubes, which the test plays.
#include "database/access/access_fixture.h"
#include "database/drivers/olap_driver.h"
#include "support/test_pch.h"
#include "tests/olap/cubes/cube_report.h"

using namespace vr;

namespace {

struct OutlinePuppet : ServerPuppet {
  OutlinePuppet() {
    addLibrary("x2oesbse");
    DEFINE_ENTRY(*this, sql_entry, SQLLogOnSQLServerWithExtendableOptions,
                 [this](SQLServerLogOnBlock* block, SQLSession* session, char*, DriverFlag, SQLLogOnOptions*,
                        DriverMessage) {
                   *session = SQLSession(7);
                   logOn = std::string(block->server) + '|' + block->database;
                 });
    DEFINE_ENTRY(*this, olap_entry, SQLFetchSubVariables,
                 [this](SQLSession, uint32_t* count, char*** names, char*** values, DriverMessage) {
                   *count = 1;
                   *names = &name;
                   *values = &value;
                 });
    DEFINE_ENTRY(*this, olap_entry, SQLFetchAncestorNameOfMember,
                 [this](SQLSession, const char* member, uint16_t generation, char** ancestor, DriverMessage) {
                   *ancestor = member == std::string("Köln") && generation == 2 ? country : nullptr;
                 });
  }
  std::string logOn;
  char latest[7] = "Latest", march[11] = "2024 March", country[8] = "Germany";
  char *name = latest, *value = march;
};

}  // namespace

TEST_CASE_FIXTURE(AccessTest, "The variables of a grid's cube come from its outline driver") {
  CubeReport report;
  DBDatabaseDefinition& database = report.definition().GetDatabaseDefinition();
  std::vector<std::pair<std::string, std::string>> variables;
  std::optional<OutlinePuppet> outline(std::in_place);
  CHECK(database.GetOlapServerVariables(report.cube.get(), variables));
  CHECK(variables == std::vector<std::pair<std::string, std::string>>{{"Latest", "2024 March"}});
  CHECK(outline->logOn == report.star.definition + "|Sales");
  CHECK(report.fields().ImportOlapServerVariables(report.cube.get()));
  CHECK(report.field("?&Latest").GetName() == "&Latest");

  outline.reset();
  CHECK_FALSE(database.GetOlapServerVariables(report.cube.get(), variables));
}

TEST_CASE_FIXTURE(AccessTest, "A cube's table knows the ancestors of its members") {
  TestReport report;
  OutlinePuppet outline;
  DBDatabaseDefinition& database = report.definition().GetDatabaseDefinition();
  DBOpenedDatabase& opened = database.GetOpenedDatabase();
  DBTableRecord cube = serverTableOf("Sales", logOnOf("Sales", "anna"));
  cube.driverName = "XQOESBSE.DLL";
  cube.fields.push_back({.name = "Region"});
  DBTableRecord& added = opened.Connection().Append(cube);
  const DBFieldHandle region = opened.fields.Add({&added, 0});
  CHECK(database.CountCubes() == 1);
  CHECK(database.GetOlapAncestor(region, "Köln", 2) == "Germany");
  CHECK_FALSE(database.GetOlapAncestor(region, "Köln", 3));

  DBFieldHandle amount = kNoFieldHandle;
  must(database.FindField("Orders", "Amount", amount));
  CHECK_FALSE(database.GetOlapAncestor(amount, "Köln", 2));
}
