// What a formula comes to.
#pragma once

#include "support/formula_host.h"

namespace vr {

// No formula may give a range or an array, so those are compiled step by step, and taken from the stack.
ErrorCode runExpression(TestFormula& formula, FLRunValue& value);

// Compiles it if need be, and evaluates it. Answers its text, number or truth, "null", or its error's
// message.
std::string outcomeOf(TestFormula& formula, const FLSources& sources = {});

}  // namespace vr
