// What the checks of operators, statements and calls share: which types an operand may have, and how one type
// is turned into another. All answer false after an error.
#pragma once
#include <initializer_list>

#include "formula/compile/compiler.h"

namespace vr::check {

class Types {  // a set of types, one bit for each
 public:
  constexpr Types(std::initializer_list<FLValueType> types = {}) {
    for (FLValueType type : types) bits_ |= 1u << int(type);
  }
  static constexpr Types span(FLValueType first, FLValueType last) {
    Types types;
    types.bits_ = (2u << int(last)) - (1u << int(first));
    return types;
  }
  constexpr Types without(FLValueType type) const {
    Types rest = *this;
    rest.bits_ &= ~(1u << int(type));
    return rest;
  }
  constexpr bool has(FLValueType type) const { return bits_ >> int(type) & 1; }

 private:
  uint32_t bits_ = 0;
};

inline constexpr Types kScalars = Types::span(FLValueType::Number, FLValueType::String);
inline constexpr Types kScalarArrays = Types::span(FLValueType::NumberArray, FLValueType::StringArray);
inline constexpr Types kAmounts{FLValueType::Number, FLValueType::Currency};
inline constexpr Types kAmountArrays{FLValueType::NumberArray, FLValueType::CurrencyArray};

// Called with an operand, as in RequireNumber(compiler, *node).
struct Requirement {
  Types accepted;
  Types unsubscripted;  // arrays, of which an element may have been meant
  ErrorCode otherwise;

  bool operator()(FLFormulaCompiler&, const FLParseNode&) const;
};

// clang-format off
inline constexpr Requirement
    RequireNumber          {{FLValueType::Number},  {FLValueType::NumberArray},  error::numberRequired},
    RequireBoolean         {{FLValueType::Boolean}, {FLValueType::BooleanArray}, error::booleanRequired},
    RequireString          {{FLValueType::String},  {FLValueType::StringArray},  error::stringRequired},
    RequireStringArray     {{FLValueType::StringArray}, {},                      error::stringArrayRequired},
    RequireNumberOrCurrency{kAmounts, kAmountArrays, error::numberOrCurrencyRequired},
    RequireScalar          {kScalars, kScalarArrays, error::scalarRequired},
    RequireDate            {{FLValueType::Date, FLValueType::DateTime},
                            {FLValueType::DateArray, FLValueType::DateTimeArray}, error::dateRequired},
    // Also for an array these ask for a string.
    RequirePlainString     {{FLValueType::String},  {},                          error::stringRequired};
// clang-format on

// Exactly this type; its array wants a subscript.
bool RequireType(FLFormulaCompiler&, const FLParseNode&, FLValueType);

// Ends a check that went well: return RequireNumber(...) && gives(node, Number);
inline bool gives(FLParseNode& node, FLValueType type) {
  node.type = type;
  return true;
}
FLNodePtr& lastStatement(FLNodePtr& statements);                // The last statement gives the value of all.
void insertAbove(FLNodePtr& operand, FLNodeKind, FLValueType);  // a node at the same place in the text

// ---- Each puts a conversion above the node, unless it has the form already.

using Conversion = bool(FLFormulaCompiler&, FLNodePtr& operand);
Conversion ConvertToCurrency, ConvertToDateTime, ConvertToRange, ConvertToArray;

bool ConvertBoth(FLFormulaCompiler&, FLParseNode& parent, Conversion&);
// Widens the operand to currency if the type is made of currency amounts, to date-times if it is made of
// those.
bool WidenLike(FLFormulaCompiler&, FLNodePtr& operand, FLValueType);
// Widens both children if one of them is made of currency amounts or of date-times.
bool WidenBoth(FLFormulaCompiler&, FLParseNode& parent);

// ---- Types that meet

bool AreRelated(FLValueType, FLValueType);  // made of one scalar, of amounts, or of dates and date-times

// Converts the node's right child to the target type, which the node then has.
bool CheckAssignable(FLFormulaCompiler&, FLParseNode& node, FLValueType target);

// Makes `accumulated` the type that also holds the next value: a range if one is, and of the wider scalar.
// Start with None.
bool JoinTypes(FLFormulaCompiler&, FLValueType& accumulated, const FLParseNode& next);

// Converts the items to one type, whose array the node then has. A wrong count is reported at `name`.
bool CheckArrayItems(FLFormulaCompiler&, FLParseNode& node, FLNodePtr& items, const FLParseNode& name);

}  // namespace vr::check
