#pragma once
#include "automation/served/body.h"

namespace vr {

// The put of a name, for all that hosts know as members of the report. An empty name, one that is no
// identifier, and one that is taken answer error::invalidName.
Status renameObject(const ServedBody&, QMNamedObjectWithProxy&, const std::string& name);

}  // namespace vr
