// A SQLite file is sought from the report's folder.
#include "database/access/server_files.h"

#include <filesystem>

#include "database/access/access_fixture.h"
#include "platform/system/registry.h"
#include "support/folder.h"

using namespace vr;

TEST_CASE_FIXTURE(AccessTest,
                  "A server that is a file is found as a data file is, and keeps its stored name") {
  TestFolder folder, other;
  std::filesystem::create_directory(folder / "data");
  for (const char* name : {"shop.db", "shop.cube", "data/big.db", "Listed"}) writeFile(folder / name, "");
  setRegistryValue(HKEY_CURRENT_USER, "Software\\ODBC\\ODBC.INI\\Listed", "Driver",
                   {std::string("PostgreSQL")});

  const struct {
    std::string stored, found;
    const char* driver = "XQSODBC.DLL";
  } cases[] = {
      {"shop.db", folder / "shop.db"},
      {"DATA\\big.db", folder / "data/big.db"},
      {"/gone/shop.db", folder / "shop.db"},
      {"/gone/shop.db", folder / "shop.db", "xqsado.dll"},
      {"/gone/shop.cube", folder / "shop.cube", "XQOESBSE.DLL"},
      {"Listed", "Listed"},    // A data source is no file.
      {"Unknown", "Unknown"},  // It may be one on another machine.
  };
  for (const auto& [stored, found, driver] : cases) {
    CAPTURE(stored);
    DBConnectionRecord report;
    DBTableRecord& table = report.Append(serverTableOf("t", {{.serverName = stored}}));
    table.driverName = driver;
    report.reportFolder = folder / "";
    DBLocateServerFiles(report);
    DBLocateServerFiles(report);
    CHECK(table.logOn->serverName == found);
    CHECK((stored == found ? report.storedServerPaths.empty() : report.storedServerPaths[found] == stored));

    report.reportFolder = other / "";  // The report alone is saved elsewhere.
    DBLocateServerFiles(report);
    CHECK(table.logOn->serverName == found);
    CHECK(report.storedServerPaths.empty());
  }
}
