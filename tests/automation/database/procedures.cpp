#include "automation/exports.h"
#include "client_shop.h"
#include "framework/objects/automation_error.h"
#include "platform/window/application.h"
#include "support/without_display.h"

using namespace vr;

namespace {

constexpr char kProcedure[] =
    "CREATE TABLE orders(id integer, customer integer, amount numeric(8, 2));"
    "INSERT INTO orders VALUES (10, 2, 12.75), (11, 1, 0.25), (12, 2, 99.95);"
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
  const NamedClient infos = made(createParameterValueInfos);
  for (const auto& [name, number] : {std::pair("lowest", Variant(10.5)), std::pair("buyer", Variant(2))}) {
    const NamedClient info = made(createParameterValueInfo), values = made(createParameterValues),
                      value = made(createParameterValue);
    REQUIRE(value.put("StartValue", number) == S_OK);
    REQUIRE(values.call("Add", {value.get()}) == S_OK);
    REQUIRE(info.put("parameterName", name) == S_OK);
    REQUIRE(info.put("ParameterValues", values.get()) == S_OK);
    REQUIRE(infos.call("Add", {info.get()}) == S_OK);
  }
  const TestReport report;
  const ClientTables shop(report.document());
  const Variant none = Variant::missing();
  REQUIRE(
      shop.tables.call("AddStoredProcedure", {"above", none, none, 2, "x2sodbc.dll", server.server(), none,
                                              none, kPostgresUser, kPostgresPassword, infos.get()}) == S_OK);
  CHECK(shop.rows({"above.id"}) == server.query("SELECT id FROM above(10.5, 2)"));
  CHECK(shop.tables.call("AddStoredProcedure",
                         {"above", none, none, 2, none, none, none, none, none, none, 5}) == E_INVALIDARG);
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
