// Defines a parameter field, or changes one.
#pragma once
#include <optional>

#include "report/fields/parameter_field.h"

namespace vr {

class CWnd;
class RDReportDefinition;

// Edit leaves the name as it is. EditName lets the user change that too; nothing here asks for it.
enum class ParameterDialogMode { Create, Edit, EditName };

// Nothing: the user has cancelled. The report stays as it is; a new name is not in use there. A parameter
// that comes from the database keeps its type.
std::optional<ParameterDescription> askForParameter(CWnd* parent, RDReportDefinition&, ParameterDialogMode,
                                                    ParameterDescription = {});

}  // namespace vr
