// "Enter Parameter Values", which asks for the parameters of a report before it runs.
#pragma once
#include <span>

#include "report/sources/prompting_value.h"

namespace vr {

class CWnd;

// False: the user has cancelled, and all values are as they were. Parameters that are never asked for stay as
// they are.
bool PromptForParameterValues(CWnd* parent, std::span<DSPromptingVarValue* const>);

}  // namespace vr
