// A report with something of all that a client can reach.
#pragma once
#include "support/folder.h"
#include "support/test_report.h"

namespace vr {

void designEverything(TestReport&, const TestFolder&);

}  // namespace vr
