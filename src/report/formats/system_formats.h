// Formats that follow the system.
#pragma once
#include "values/field_type.h"

namespace vr {

class RDFieldFormat;
struct RDNumericFieldFormatInstance;

// Gives a format what the system has for values of the type now. Its conditional formulas stay, which
// RDDefaultFieldFormats::ApplySystemDefaults drops.
void takeSystemFormat(RDFieldFormat&, FieldType);

// The same for a format that a report has kept, perhaps from another region: what an amount says stays, which
// is its currency and its decimals. How its digits are separated follows the reader.
void followSystem(RDFieldFormat&, FieldType);
void keepCurrency(const RDNumericFieldFormatInstance& kept, RDNumericFieldFormatInstance& now);

}  // namespace vr
