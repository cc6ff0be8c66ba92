/*
 * Checks which database options GetDatabaseOptions hands out while reports read. A DBOptionsScope
 * puts a report's options in place of the user's, scopes may lie within each other, and
 * DBUsersOptionsScope brings the user's back in between. When the outermost scope ends, the user's
 * options stand again, with the changes made to them meanwhile.
 */
#include "database/access/report_options.h"

#include <barrier>

#include "database/access/users_options.h"
#include "database/drivers/puppet_fixture.h"
#include "framework/app/server_thread.h"
#include "framework/options/process_options.h"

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
      // The subreport's own value counts here, so the outer report's true does not show through.
      CHECK_FALSE(current.cartesianProduct);
    }
    CHECK(current.ConvertDateTimeOption == 1);
    CHECK(current.cartesianProduct);
    CHECK(current.IndexSpeed);  // Whoever needs it reads it from the report.
  }
  CHECK(current == user);
}

TEST_CASE_FIXTURE(DriverTest, "Who works while a report reads has the user's options, and may change them") {
  DatabaseOptionsGroup& current = GetDatabaseOptions();
  DBReportOptions user, report;
  report.olapStringWidth = 41;
  report.sqlDataCaseSensitive = !user.sqlDataCaseSensitive;
  {
    // The second scope opens while the report's options are in force and must not mistake those
    // for the user's.
    const DBOptionsScope outer(report), inner(report);
    CHECK(DBReportOptions() == user);
    {
      const DBUsersOptionsScope windows;
      CHECK(current.StringWidth == user.olapStringWidth);
      // The width set here is the user's new one: 41 is back once this block ends, and 17 appears
      // after the outer scopes.
      user.olapStringWidth = current.StringWidth = 17;
      const DBOptionsScope another(report);
      CHECK(DBReportOptions() == user);
    }
    CHECK(current.StringWidth == 41);
    CHECK(DBReportOptions() == user);
  }
  CHECK(current.StringWidth == 17);
  CHECK(DBReportOptions() == user);
}

TEST_CASE_FIXTURE(DriverTest,
                  "A client's choice about error messages counts once the reports' scopes have ended") {
  for (const bool choice : {false, true}) {
    // On the second pass the user's choice is false from the first, so the report starts with
    // false while true is chosen.
    const DBReportOptions report;  // It wishes the opposite.
    {
      const DBOptionsScope outer(report), inner(report);
      ShowDatabaseErrors(choice);
      CHECK(DBShowsErrors() == !choice);
    }
    CHECK(DBShowsErrors() == choice);
  }
}

TEST_CASE_FIXTURE(
    ThreadSafeDriverTest,
    "Each thread has its own report's options in force, also in a library on the server thread") {
  const int16_t userWidth = GetDatabaseOptions().StringWidth;
  // Each thread arrives four times, so the steps match: 31 begins, 32 begins, both look, 31 ends,
  // both look again.
  std::barrier step(2);
  const auto read = [&](int16_t width, bool endsFirst) {
    const auto widthInLibrary = [] {
      int16_t seen = 0;
      CHECK(CallOnDLLServerThread([&] { seen = GetDatabaseOptions().StringWidth; }) == 0);
      return seen;
    };
    DBReportOptions report;
    report.olapStringWidth = width;
    if (!endsFirst) step.arrive_and_wait();  // This one begins within the other's scope, and ends after it.
    std::optional<DBOptionsScope> scope(report);
    if (endsFirst) step.arrive_and_wait();
    step.arrive_and_wait();
    CHECK(widthInLibrary() == width);
    step.arrive_and_wait();
    if (endsFirst) scope.reset();
    step.arrive_and_wait();
    CHECK(widthInLibrary() == (endsFirst ? userWidth : width));
    scope.reset();
    CHECK(GetDatabaseOptions().StringWidth == userWidth);
  };
  {
    // Both threads are joined at the end of this block, before the last check.
    const std::jthread first([&] { read(31, true); }), second([&] { read(32, false); });
  }
  CHECK(GetDatabaseOptions().StringWidth == userWidth);
}
