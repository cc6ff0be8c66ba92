// Formats that follow the system.
#pragma once
#include "values/field_type.h"

namespace vr {

class RDFieldFormat;

// Gives a format what the system has for values of the type now. Its conditional formulas stay, which
// RDDefaultFieldFormats::ApplySystemDefaults drops.
void followSystem(RDFieldFormat&, FieldType);

}  // namespace vr
