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
