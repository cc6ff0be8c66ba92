#pragma once
#include "client/ParameterValueInfos.h"
#include "client/Report.h"

// The only value that each parameter offers, so that the report shows at once. Empty where there is something
// to choose or to enter: then the user is asked for all of them.
vr::client::ParameterValueInfos proposedValues(const vr::client::Report&);
