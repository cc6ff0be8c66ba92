/*
 * Turns a field type into the id of the text that names it.
 */
#include "report/fields/type_word.h"

#include "text_ids.h"

namespace vr {

uint32_t typeWord(FieldType type) {
  switch (type) {
    case FieldType::Currency: return textId::currencyType;
    case FieldType::Boolean: return textId::booleanType;
    case FieldType::Date: return textId::dateType;
    case FieldType::Time: return textId::timeType;
    case FieldType::String: return textId::stringType;
    case FieldType::DateTime: return textId::dateTimeType;
    // Whole families of types share a word here; a type that is neither memo nor numeric gets 0.
    default: return IsMemoType(type) ? textId::memoType : IsNumericType(type) ? textId::numberType : 0;
  }
}

}  // namespace vr
