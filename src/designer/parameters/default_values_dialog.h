// Edits what a parameter offers and accepts.
#pragma once
#include <optional>

#include "report/fields/parameter_field.h"

namespace vr {

class CWnd;
class RDReportDefinition;

// Changes the default values and their options, the limits, the edit mask and the linked field; all else
// stays. Nothing: the user has cancelled.
std::optional<ParameterDescription> askForDefaultValues(CWnd* parent, RDReportDefinition&,
                                                        ParameterDescription);

}  // namespace vr
