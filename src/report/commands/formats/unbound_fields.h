// Unbound fields are formulas like "UnboundNumber1" without a text. Whoever inserts one gives it its values.
#pragma once
#include <string>

#include "framework/base/error.h"
#include "platform/base/types.h"
#include "values/field_type.h"

namespace vr {

class LogicalFont;
class RDReportDefinition;

struct UnboundKind {
  FieldType type;
  uint32_t word;          // the id of the word for the type in the field's name
  uint32_t sampleLength;  // as in ValueSample
};
const UnboundKind* findUnboundKind(FieldType);  // null when there are none of the type

// Free for the formula and for the object that shows it. std::bad_alloc when there are too many already.
std::string freeUnboundName(const RDReportDefinition&, const UnboundKind&);

// How large a new object for such a field is, in twips.
ErrorCode measureUnboundField(const UnboundKind&, const LogicalFont&, Size&);

}  // namespace vr
