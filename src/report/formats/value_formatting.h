// The ways of formatting a value that need its field, or a field's format with its formulas.
#pragma once
#include "values/format.h"
#include "values/value_bytes.h"

namespace vr {

class DSDataValue;
class RDFieldDefinition;
class RDFieldFormat;

namespace FLValue {

// Formats a value as its field shows it. Where a format that follows the system shows whole numbers, a value
// that is none shows its decimals: an average of stocks, or 2.5 for a parameter.
ErrorCode FormatShownValue(FLValueFormat&, FieldType, const void* data, const RDFieldFormatInstance&,
                           FLValueBox&);

// Formats a field's value for its object on a page. The result is without HasValue for a null value, for a
// hidden object, and for the count of pages while that is not known. The type is that of the field's values:
// some fields search the report for it, and the caller knows it.
ErrorCode FormatForPage(FLValueFormat&, const RDFieldDefinition&, FieldType, const DSDataValueBase*,
                        const RDReportObjectFormatInstance&, const RDFieldFormatInstance&, FLValueBox&);

// ---- By the type of the value's own field
ErrorCode FormatFieldValue(FLValueFormat&, const DSDataValue&, const RDFieldFormatInstance&, bool showSymbol);
// The shown text in the default format of the value's field; empty for no value. Answers nothing on failure.
std::optional<std::string> FormatWithDefaults(const DSDataValue*);

// The first moment, or with `useEnd` the last one, of the period that a group with this condition has around
// the value. The conditions are those of values/value_order.h. A format that is given loses the parts that
// are finer than the period. Values of other types than dates and times are copied.
ValueBytes GroupValueForCondition(const void* data, FieldType, int32_t condition, bool useEnd,
                                  RDFieldFormat* adjusted = nullptr);

}  // namespace FLValue

}  // namespace vr
