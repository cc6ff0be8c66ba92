// The operators by which people select: "is one of", "is in the period". One table says how each is written
// in a formula, and what it is compared with.
#pragma once
#include <span>

#include "report/selection/selection_ranges.h"

namespace vr {

// What a person gives to an operator. Windows show the controls for it.
enum class Operands : uint8_t {
  None,
  One,
  Two,       // from, to
  List,      // one or more
  Patterns,  // the same, but a single one needs no brackets
  Period,    // one of SelectionPeriods
  Text,      // the condition as formula text
};

struct SelectionOperator {
  RangeKind kind;
  const char* text;  // stands between the field and its operands
  Operands operands = Operands::One;
  bool negated = false;  // not ({field} operator operands)
};
// A kind that no person chooses gets the row of RangeKind::Formula.
const SelectionOperator& OperatorOf(RangeKind);

struct OfferedOperator {
  RangeKind kind;
  uint32_t text;  // its id
};
// In the order in which people see them. `forSelection` is false for the conditions of named groups: these
// are offered neither formula text nor a cube's attributes.
std::vector<OfferedOperator> OperatorsFor(const RDFieldDefinition&, bool forSelection);

std::span<const char* const> SelectionPeriods();  // "LastFullMonth", as formulas name them

}  // namespace vr
