// The clock moves on between two looks at it.
#include <sys/syscall.h>
#include <unistd.h>

#include <ctime>

#include "report/document/report_document.h"
#include "support/test_report.h"

namespace vr {
namespace {

const time_t midnight = [] {  // 2027-01-01, as the clock on the wall shows it
  tm local{};
  local.tm_year = 127;
  local.tm_mday = 1;
  return mktime(&local);
}();
int looksBefore = -1;  // -1: the clock is the real one

}  // namespace

TEST_CASE("A report that begins around midnight has the date of its time") {
  const DateTime before{QMDateToDayNumber(2026, 12, 31), kSecondsPerDay - 1},
      after{QMDateToDayNumber(2027, 1, 1), 0};
  const auto isEither = [&](DateTime moment) {
    return moment == before || moment == after;
  };
  for (int looks = 0; looks < 10; ++looks) {
    CAPTURE(looks);
    TestReport report;
    RDReportDocument& document = report.document();
    looksBefore = looks;
    document.SetModified(true);
    document.RenewPrintDate();
    looksBefore = -1;
    CHECK(isEither(document.modificationDate));
    CHECK(isEither(document.GetPrintDateTime()));
  }
}

}  // namespace vr

// Takes the place of the system's function in this program and its libraries.
extern "C" __attribute__((visibility("default"))) int clock_gettime(clockid_t clock,
                                                                    timespec* time) noexcept {
  const int status = int(syscall(SYS_clock_gettime, clock, time));
  if (status || clock != CLOCK_REALTIME || vr::looksBefore < 0) return status;
  *time = {vr::looksBefore ? vr::midnight - 1 : vr::midnight, 0};
  if (vr::looksBefore) --vr::looksBefore;
  return 0;
}
