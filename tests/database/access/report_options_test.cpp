#include "database/access/report_options.h"

#include "database/drivers/puppet_fixture.h"

using namespace vr;

TEST_CASE_FIXTURE(DriverTest, "A report's options start as the user's, and are in force within their scope") {
  DatabaseOptionsGroup& current = GetDatabaseOptions();
  current.StringWidth = 33;
  const DatabaseOptionsGroup user = current;
  DBReportOptions report, subreport;
  CHECK(report.olapStringWidth == 33);

  report.convertDateTimeType = VRConvertDateTimeType(1);
  report.cartesianProduct = true;
  report.useIndexForSpeed = false;
  subreport.morePrintEngineErrorMessages = false;
  {
    const DBOptionsScope outer(report);
    {
      const DBOptionsScope inner(subreport);
      CHECK_FALSE(current.morePrintEngineErrorMessages);
      CHECK_FALSE(current.cartesianProduct);
    }
    CHECK(current.ConvertDateTimeOption == 1);
    CHECK(current.cartesianProduct);
    CHECK(current.IndexSpeed);  // Its users read it from the report.
  }
  CHECK(current == user);
}
