// An SQL driver that a test plays itself.
#pragma once
#include "database/drivers/puppet_fixture.h"
#include "database/drivers/sql_driver.h"

inline constexpr vr::SQLSession kPuppetSession = 5;
inline constexpr vr::SQLDataFile kPuppetTable = 6;

struct SQLPuppet : PuppetDriver {
  // It has the entries of this description level, and none of those that stand in for older ones.
  explicit SQLPuppet(uint16_t minor, int level = 1) : PuppetDriver("x2stest", {1, minor}) {
    if (level < 4) omit("SQLFetchDataFileInfoVer70Ex");
    if (level < 3) omit("SQLFetchDataFileInfoVer70");
    if (level < 2) omit("SQLFetchDataFileInfoVer2");
    for (const char* entry :
         {"SQLOpenTableEx", "SQLLogOnSQLServerWithExtendableOptions", "SQLFetchTableNameListWithDescriptions",
          "SQLGetCapability", "SQLCheckThreadSafeModeForDriver", "SQLSetThreadSafeModeForDriver"})
      omit(entry);
  }
  vr::PhysSQLDriver& open() {
    driver = openPuppet<vr::PhysSQLDriver>(*this, "XQSTEST.DLL");
    return *driver;
  }

  std::unique_ptr<vr::PhysSQLDriver> driver;
  vr::SQLServerLogOnBlock logOn{"Type", "server", "database", "user"};
};
