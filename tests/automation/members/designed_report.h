// A report with something of all that a client can reach.
#pragma once
#include "client/Report.h"
#include "support/folder.h"
#include "support/model_walk.h"
#include "support/test_report.h"

namespace vr {

void designEverything(TestReport&, const TestFolder&);
// Also what clients only get while a report runs, or make themselves.
ModelWalk everythingOf(const client::Report&);

}  // namespace vr
