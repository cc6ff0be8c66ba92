// What the module chart_dialogs, which stands in for the library of the dialogs, shares with its test.
#pragma once
#include <functional>
#include <string>

#include "charts/interface/chart_engine_api.h"

namespace vr {

struct DialogsPuppet {
  std::string calls;                         // the names of the entries that were called
  bool needsOtherSupportPath = false;        // The first start fails.
  std::function<bool(ChartGraph*&)> answer;  // What the user does. False: he cancels.
};

}  // namespace vr
