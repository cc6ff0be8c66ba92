#include "automation/exports.h"
#include "client_shop.h"
#include "framework/objects/automation_error.h"
#include "platform/window/application.h"
#include "support/without_display.h"

using namespace vr;

namespace {

constexpr char kProcedure[] =
    "CREATE TABLE orders(id integer, customer integer, amount numeric);"
    "INSERT INTO orders VALUES (10, 2, 12.75), (11, 1, 0.25), (12, 2, 99.95), (13, 3, 1234567890123458);"
    "CREATE FUNCTION above(lowest numeric, buyer integer) RETURNS SETOF orders LANGUAGE sql AS "
    "$$ SELECT * FROM orders WHERE amount > $1 AND customer = $2 $$;";

NamedClient made(HRESULT (*create)(const GUID&, void**)) {
  ComPtr<IDispatch> object;
  REQUIRE(create(IDispatch::iid, object.outVoid()) == S_OK);
  return NamedClient(object.get());
}

}  // namespace

TEST_CASE("A stored procedure runs with the values that its client has put together") {
  const SampleDatabase server(BackEnd::Postgres, kProcedure);
  const std::string invalid = "DB Error: Invalid parameter values";
  const struct {
    Variant lowest, buyer;
    std::string condition, failure = "";
    Variant highest = {};  // makes a range of the lowest
  } cases[] = {
      {10.5, 2, "amount > 10.5 AND customer = 2"},
      {"10.5", " 2 ", "amount > 10.5 AND customer = 2"},
      {0.00005, 1, "amount > 0.00005 AND customer = 1"},
      {1'234'567'890'123'457.0, 3, "id = 13"},  // only 1234567890123458 is more
      {"much", 2, "", invalid},
      {0.1, 2, "", invalid, 20},
  };
  for (const auto& test : cases) {
    CAPTURE(test.lowest.text());
    const NamedClient infos = made(createParameterValueInfos);
    for (const auto& [name, given] : {std::pair("lowest", test.lowest), std::pair("buyer", test.buyer)}) {
      const NamedClient info = made(createParameterValueInfo), values = made(createParameterValues),
                        value = made(createParameterValue);
      REQUIRE(value.put("StartValue", given) == S_OK);
      if (test.highest.vt != VT_EMPTY && name == std::string("lowest")) {
        REQUIRE(value.put("RangeValue", true) == S_OK);
        REQUIRE(value.put("EndValue", test.highest) == S_OK);
      }
      REQUIRE(values.call("Add", {value.get()}) == S_OK);
      REQUIRE(info.put("parameterName", name) == S_OK);
      REQUIRE(info.put("ParameterValues", values.get()) == S_OK);
      REQUIRE(infos.call("Add", {info.get()}) == S_OK);
    }
    const TestReport report;
    const ClientTables shop(report.document());
    const Variant none = Variant::missing();
    const HRESULT status =
        shop.tables.call("AddStoredProcedure", {"above", none, none, 2, "x2sodbc.dll", server.server(), none,
                                                none, kPostgresUser, kPostgresPassword, infos.get()});
    CHECK((status == S_OK ? "" : TakeDescription(status)) == test.failure);
    if (test.failure.empty())
      CHECK(shop.rows({"above.id"}) == server.query("SELECT id FROM orders WHERE " + test.condition));
  }
  const TestReport report;
  const Variant none = Variant::missing();
  CHECK(ClientTables(report.document())
            .tables.call("AddStoredProcedure",
                         {"above", none, none, 2, none, none, none, none, none, none, 5}) == E_INVALIDARG);
}

TEST_CASE("The texts of a stored procedure keep 255 letters of any script") {
  const SampleDatabase server(BackEnd::Postgres,
                              "CREATE FUNCTION words() RETURNS TABLE(long text) LANGUAGE sql AS "
                              "$$ SELECT repeat('Ж', 254) || 'ß' $$;");
  const TestReport report;
  const ClientTables shop(report.document());
  const Variant none = Variant::missing();
  REQUIRE(shop.tables.call("AddStoredProcedure", {"words", none, none, 2, "x2sodbc.dll", server.server(),
                                                  none, none, kPostgresUser, kPostgresPassword}) == S_OK);
  CHECK(shop.rows({"words.long"}) == server.query("SELECT * FROM words()"));
}

TEST_CASE("A stored procedure without values names the parameter that lacks one where nobody can be asked") {
  if (hasDisplay()) {
    CHECK_NOTHROW(runWithoutDisplay("A stored procedure without values*"));
    return;
  }
  const SampleDatabase server(BackEnd::Postgres, kProcedure);
  const TestReport report;
  const ClientTables shop(report.document());
  const Variant none = Variant::missing();
  const HRESULT status = shop.tables.call(
      "AddStoredProcedure",
      {"above", none, none, 2, "x2sodbc.dll", server.server(), none, none, kPostgresUser, kPostgresPassword});
  CHECK(TakeDescription(status) == "The parameter \"lowest\" has no value.");
}
