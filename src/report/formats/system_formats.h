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

// Gives a format the default one of a new type. What was chosen for the old type stays as far as both have
// it, such as the order of a date that gets a time.
void followNewType(RDFieldFormat&, FieldType before, FieldType now);
// Fits a format to another type of the same kind: whole numbers may get decimals.
void fitFormat(RDFieldFormat&, FieldType before, FieldType now);

}  // namespace vr
