/*
 * Checks that MatchingLogOns, also one within another, puts back the earlier setting, which
 * DBSetMatchLogOnInfo returns when it is called anew.
 */
#include "client/matching_log_ons.h"

#include "database/access/registry/log_on.h"
#include "support/test_pch.h"

TEST_CASE("Where log-ons had to match before, they still do afterwards") {
  for (const bool before : {true, false}) {
    vr::DBSetMatchLogOnInfo(before);
    {
      const vr::client::MatchingLogOns all;
      const vr::client::MatchingLogOns alsoWithin;
    }
    CHECK(vr::DBSetMatchLogOnInfo(false) == before);
  }
}
