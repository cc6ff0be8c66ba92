// The part of a request's selection that a driver can be given. It never admits fewer records than the whole.
#pragma once
#include <functional>

#include "database/definition/read_request.h"
#include "framework/base/error.h"

namespace vr {

struct DBSelectionLimits {
  bool nullTests = false, alternatives = false;        // The driver understands tests for null, and OR.
  bool ordersTexts = false;                            // The database compares texts as the report does.
  bool nullsBecomeValues = false;                      // The report selects them as if they were defaults.
  std::function<bool(const NamedFieldRanges&)> takes;  // Whether the driver reads that field.
};

struct DBPushedSelection {
  std::vector<SQLQueryRange> ranges;
  std::optional<SQLSelection> tree;  // Without it, all ranges must hold.
  bool isWhole = true;               // The condition admits exactly what the report's formula selects.
};

// A leaf that names no range of the request answers error::notSupported.
ErrorCode DBPushSelection(const ReadRequest&, const DBSelectionLimits&, DBPushedSelection&);

}  // namespace vr
