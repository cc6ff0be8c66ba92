// A condition of any depth on columns that may be null, with parameters and constants between them.
#pragma once
#include <string>

#include "chance.h"

namespace vr {

// A null stops a formula where SQL goes on, so the condition is neither true nor false then.
struct RandomCondition {
  std::string formula, isTrue, isFalse;  // the last two in SQL

  static RandomCondition make(Chance&, int depth);
};

}  // namespace vr
