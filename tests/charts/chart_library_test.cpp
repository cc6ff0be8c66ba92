/*
 * Checks that releasing the charts' helper library unbinds its entries once and empties the
 * holder, and that a second release does nothing more.
 */
#include "charts/chart_library.h"

using namespace vr;

TEST_CASE("The charts' helper library is unbound when it is released") {
  static int unbound = 0;
  struct Helper : QMLibrary {
    using QMLibrary::QMLibrary;
    ErrorCode UnbindEntries() override {
      ++unbound;
      return 0;
    }
  };
  chartHelperLibrary() = std::make_unique<Helper>("vrdsgnrt.dll");
  REQUIRE(chartHelperLibrary()->Load() == 0);
  QMReleaseChartHelperLibrary();
  QMReleaseChartHelperLibrary();
  CHECK(unbound == 1);
  CHECK_FALSE(bool(chartHelperLibrary()));
}
