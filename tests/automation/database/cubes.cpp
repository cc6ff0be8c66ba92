/*
 * Reads cubes through a report, both as tables, whose rows come from ClientTables, and as a grid
 * object, whose values come from GetOlapGridValues. The tests change something behind the report,
 * the data of the cube or the user who logs on, and then discard the saved data before they read
 * again. What they compare is the reading before the change with the one after it.
 */
#include "client_shop.h"
#include "olap/values/grid_values.h"
#include "olap/values/olap_value_grid.h"
#include "support/guarded_star.h"
#include "support/olap_grid.h"

using namespace vr;

TEST_CASE("A client adds a cube as a table of its server") {
  const Star star;
  const TestReport report;
  const ClientTables shop(report.document());
  const Variant none = Variant::missing();
  REQUIRE(shop.tables.call("Add", {"shop.Sales", none, none, none, "XQOESBSE.DLL", star.definition}) == S_OK);
  // The dot of shop.Sales has become an underscore, and the fields below are named after the table
  // in that form.
  CHECK(shop.table(1)("Name").text() == "shop_Sales");
  CHECK(shop.rows({"shop_Sales.Region", "shop_Sales.Measures"}) == TextRows{{"Region", "Measures"}});
}

TEST_CASE("After its data were discarded, a report shows the members that a cube has got since") {
  Star star;
  const TestReport report;
  const ClientTables shop(report.document());
  const Variant none = Variant::missing();
  REQUIRE(shop.tables.call("Add", {"shop.Sales", none, none, none, "XQOESBSE.DLL", star.definition}) == S_OK);
  const auto rows = [&] {
    return shop.rows({"shop_Sales.Region, Gen 2", "shop_Sales.Value"});
  };
  // This reading must come before the insert, as it fills the report with the old members.
  TextRows expected = rows();
  star.database.execute(
      "INSERT INTO city VALUES (77, 'Spain', NULL, 'Madrid');"
      "INSERT INTO sales VALUES (77, 202301, 'a1', 50, 1)");
  PrintExportJob* job = nullptr;
  must(report.document().GetPrintExportJob(job));
  job->DiscardSavedData();
  // Spain is expected as the fourth row, after three that were there before.
  expected.insert(expected.begin() + 3, {"Spain", "50"});
  CHECK(rows() == expected);
}

TEST_CASE("When a report gets another user, its cube's grid shows what that one may see, as its tables do") {
  const GuardedStar star("Star of two", "zoe");
  const std::string& definition = star.definition;
  const Variant none = Variant::missing();
  const auto logOnOf = [&](bool isZoe) {
    return isZoe ? std::pair("zoe", star.password.c_str()) : std::pair(kPostgresUser, kPostgresPassword);
  };
  // Each of the two users opens the cube once, so the change is tried in both directions.
  for (const bool isZoeFirst : {true, false}) {
    const TestReport report;
    const ClientTables shop(report.document());
    const auto [user, password] = logOnOf(isZoeFirst);
    REQUIRE(shop.tables.call("Add", {"star.Sales", none, none, none, "XQOESBSE.DLL", definition, none, none,
                                     user, password}) == S_OK);
    // The cube is open from here on.
    RDOlapGridObject& grid = addOlapGrid(
        report.details(),
        RDOlapCubeInfo({.driverPath = kOlapManagerLibrary, .databaseName = definition, .cubeName = "Sales"}),
        {.rows = {{"Region", 1, 1}}, .columns = {{"Date", 1, 1}}});
    // The first pass changes to the other user and the second one back again. With zoe first, the
    // order is zoe, the other, zoe.
    for (const bool isZoe : {!isZoeFirst, isZoeFirst}) {
      const auto [next, nextPassword] = logOnOf(isZoe);
      REQUIRE(shop.table(1).call("SetLogOnInfo", {definition, none, next, nextPassword}) == S_OK);
      PrintExportJob* job = nullptr;
      must(report.document().GetPrintExportJob(job));
      job->DiscardSavedData();
      Ref<DSValueGrid> values;
      must(GetOlapGridValues(*report.reader(), grid, values));
      // For zoe the first node of the rows has no cells, and for the other user it has some.
      CHECK(values->GetNode(Axis::Rows, 0).GetCells().empty() == isZoe);
    }
  }
}
