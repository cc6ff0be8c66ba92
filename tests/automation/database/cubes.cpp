#include "client_shop.h"
#include "support/star.h"

using namespace vr;

TEST_CASE("A client adds a cube as a table of its server") {
  const Star star;
  const TestReport report;
  const ClientTables shop(report.document());
  const Variant none = Variant::missing();
  REQUIRE(shop.tables.call("Add", {"shop.Sales", none, none, none, "XQOESBSE.DLL", star.definition}) == S_OK);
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
  TextRows expected = rows();
  star.database.execute(
      "INSERT INTO city VALUES (77, 'Spain', NULL, 'Madrid');"
      "INSERT INTO sales VALUES (77, 202301, 'a1', 50, 1)");
  PrintExportJob* job = nullptr;
  must(report.document().GetPrintExportJob(job));
  job->DiscardSavedData();
  expected.insert(expected.begin() + 3, {"Spain", "50"});
  CHECK(rows() == expected);
}
