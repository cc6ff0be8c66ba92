// What differs between the summary operations, for the report model and the totallers alike.
#pragma once
#include <cstdint>
#include <string_view>

#include "model/enums.h"
#include "values/field_type.h"

namespace vr {

class RDFieldDefinition;

enum class SummaryResult : uint8_t {
  Total,   // an amount, which is whole for whole numbers
  Amount,  // currency for a currency field, else a number, with decimals
  Number,
  Value,  // one of the values; a numeric one as an amount
  Count,
};

// What an operation takes besides its field.
enum class SummaryArgument : uint8_t { OnlyField, SecondField, Parameter };

struct SummaryKind {
  SummaryResult result;
  SummaryArgument argument;
  std::string_view function;   // its name in formulas
  bool hasPercentage = false;  // Formulas also know "PercentOf" and its function.

  bool needsNumbers() const { return result != SummaryResult::Value && result != SummaryResult::Count; }
  bool hasSecondField() const { return argument == SummaryArgument::SecondField; }
};

// A number that is no operation gets the row of percentages.
const SummaryKind& summaryKindOf(VRSummaryType);
// Whether it computes with a second field. For a percentage that is the total of which it takes a part.
bool takesSecondField(VRSummaryType);

// Whether the operation has a result for the field. A percentage wants a summary, of which it takes a part.
bool canSummarize(VRSummaryType, const RDFieldDefinition&);
// Whether records have no value of the field that could be totalled: it is a running total, another summary, a
// group's name, or the number of a record, group or page. Only a percentage takes one, and stored reports may.
bool isKnownToPagesOnly(const RDFieldDefinition&);
FieldType summaryTypeOf(VRSummaryType, const RDFieldDefinition&);  // the type of that result
VRSummaryType usualSummaryOf(const RDFieldDefinition&);            // while nobody has chosen one

}  // namespace vr
