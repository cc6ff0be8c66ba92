// The format of a value for which nothing else is said. The report model keeps these formats, so the body of
// defaultFormatFor lies in report/formats/default_formats.cpp.
#pragma once
#include "values/field_type.h"
#include "values/format_values.h"

namespace vr {

const RDFieldFormatInstance& defaultFormatFor(FieldType);

inline const RDNumericFieldFormatInstance& defaultAmountFormat(bool currency) {
  return currency ? *defaultFormatFor(FieldType::Currency).currency
                  : *defaultFormatFor(FieldType::Number).number;
}

}  // namespace vr
