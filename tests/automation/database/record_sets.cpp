// Tables that lie in a record set of the client.
#include "automation/database/database_proxy.h"
#include "client_shop.h"
#include "database/access/registry/driver_registry.h"
#include "platform/com/live_objects.h"
#include "platform/system/file.h"
#include "platform/system/library.h"
#include "platform/system/registry.h"
#include "support/test_server.h"

using namespace vr;

// The finder below captures nothing, so it reads the name from here when it is called.
static std::string servedName;

// The test's driver stands in for our own, which reads no record sets.
TEST_CASE("A record set is named by a number that leads to it only while the table is there") {
  outputWithout("x2sado.so", "a record set in a driver's hands");
}

// Left out of ordinary runs by skip(); the case above names it by this text, so both must agree.
TEST_CASE("a record set in a driver's hands" * doctest::skip()) {
  const TestFolder folder;
  useRegistryFiles(folder / "user.txt", folder / "machine.txt");
  copyFile(modulePath("test_driver"), folder / "x2sado.so");
  setRegistryValue(HKEY_LOCAL_MACHINE, "SOFTWARE\\Vantrel Reports", "LibraryFolders",
                   std::vector{folder.path});
  {
    const TestReport report, host;
    const ClientTables shop(report.document());
    IDispatch& recordSet = *host.definition().GetDatabaseDefinition().GetIDispatch(false);
    // Adding the table must register the record set under the next number, so the name is worked
    // out beforehand: after 0x1e comes 0x1f. Twelve characters hold "0x", eight digits and the
    // ending null, and the second resize cuts off the rest.
    const int last = std::stoi(LiveObject(recordSet).GetName(), nullptr, 16);
    servedName.resize(12);
    servedName.resize(size_t(std::snprintf(servedName.data(), servedName.size(), "%#x", unsigned(last + 1))));
    const Library driver("x2sado");
    *driver.entry<TestServerFinder>("FindTestServer") = [](std::string_view) {
      return std::make_shared<TestServer>(TestServer{{{servedName, TableKind::Recurring, 0, {{{"Line"}}}}}});
    };
    const Variant none = Variant::missing();
    CHECK(shop.tables.call("Add", {"", none, Variant(&recordSet), none, "X2SADO.DLL", "host"}) == S_OK);
    const NamedClient table = shop.table(1);
    CHECK(table("Name").text() == "ado");
    const std::string location = table("Location").text();
    CHECK(location == servedName);
    CHECK(LiveObject::Find(location).get() == &recordSet);
    CHECK(table.put("Location", "0x7fff0000") == E_INVALIDARG);

    CHECK(shop.tables.call("Delete", {1}) == S_OK);
    CHECK(!LiveObject::Find(location));
    // Connections are closed while driver and folder still exist.
    must(DBRegistry().CloseAll());
  }
  // Registry files are let go only after the block has destroyed the report and the driver's
  // library handle.
  useRegistryFiles({}, {});
}
