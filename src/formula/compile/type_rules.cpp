/*
 * Judges operand types for the checks of operators, statements and calls, and rewrites the tree
 * where one type can be turned into another. A conversion leaves the operand as it is: insertAbove
 * puts a new node into its slot, with the operand as child. Widening, making ranges and making
 * arrays are separate steps, which assignments and array items combine in a fixed order. A failure
 * is reported through the compiler and ends the chain with false, so conversions made before it
 * stay in the tree.
 */
#include "formula/compile/type_rules.h"

#include <algorithm>

namespace vr::check {
namespace {

using enum FLValueType;
using N = FLNodeKind;

// Each row keeps the form of the value, range or array, and changes only the scalar that it is
// made of. What has no row cannot be widened.
struct Widening {
  FLValueType from, to;
  N conversion;
};
// clang-format off
constexpr Widening kWidenings[] = {
    {Number,           Currency,           N::ToCurrency},
    {NumberRange,      CurrencyRange,      N::NumberRangeToCurrencyRange},
    {NumberArray,      CurrencyArray,      N::NumberArrayToCurrencyArray},
    {NumberRangeArray, CurrencyRangeArray, N::NumberRangeArrayToCurrencyRangeArray},
    {Date,             DateTime,           N::DateToDateTimeStart},
    {DateRange,        DateTimeRange,      N::DateRangeToDateTimeRange},
    {DateArray,        DateTimeArray,      N::DateArrayToDateTimeArray},
    {DateRangeArray,   DateTimeRangeArray, N::DateRangeArrayToDateTimeRangeArray},
};
// clang-format on

bool convert(FLNodePtr& operand, N conversion, FLValueType type) {
  insertAbove(operand, conversion, type);
  return true;
}

// A row must match the operand's whole type and the wanted element. So a NumberRange asked for
// Currency finds NumberRangeToCurrencyRange, while a Date asked for Currency finds no row and
// fails with the caller's error.
bool widen(FLFormulaCompiler& compiler, FLNodePtr& operand, FLValueType element, ErrorCode impossible) {
  if (FLElementType(operand->type) == element) return true;
  for (const Widening& row : kWidenings)
    if (row.from == operand->type && FLElementType(row.to) == element)
      return convert(operand, row.conversion, row.to);
  return compiler.Fail(impossible, operand.get());
}

bool isWide(FLValueType type) {
  return FLElementType(type) == Currency || FLElementType(type) == DateTime;
}

bool convertItem(FLFormulaCompiler& compiler, FLNodePtr& item, FLValueType type) {
  return WidenLike(compiler, item, type) && (!FLIsRange(type) || ConvertToRange(compiler, item));
}

}  // namespace

bool Requirement::operator()(FLFormulaCompiler& compiler, const FLParseNode& node) const {
  return accepted.has(node.type) ||
         compiler.Fail(unsubscripted.has(node.type) ? error::arrayNotSubscripted : otherwise, &node);
}

bool RequireType(FLFormulaCompiler& compiler, const FLParseNode& node, FLValueType type) {
  const Types array = FLIsScalar(type) ? Types{FLArrayType(type)} : Types{};
  return Requirement{{type}, array, FLTypeRowOf(type).required}(compiler, node);
}

// Answers the slot, not the node, so that a caller can put another node there. The chain of
// sequences goes on in the right child.
FLNodePtr& lastStatement(FLNodePtr& statements) {
  FLNodePtr* last = &statements;
  while ((*last)->is(N::Sequence)) last = &(*last)->right;
  return *last;
}

void insertAbove(FLNodePtr& operand, N kind, FLValueType type) {
  // Read before the move: the order in which arguments are evaluated is unspecified, and a moved
  // operand is null.
  const uint32_t start = operand->start, end = operand->end;
  operand = FLParseNode::Create(kind, start, end, std::move(operand));
  operand->type = type;
}

// ---- Conversions

bool ConvertToCurrency(FLFormulaCompiler& compiler, FLNodePtr& operand) {
  return widen(compiler, operand, Currency, error::numberOrCurrencyRequired);
}

bool ConvertToDateTime(FLFormulaCompiler& compiler, FLNodePtr& operand) {
  return widen(compiler, operand, DateTime, error::dateTimeRequired);
}

bool ConvertToRange(FLFormulaCompiler& compiler, FLNodePtr& operand) {
  // A range is its own range type, so it passes unchanged; None means that the type has no ranges,
  // as with Boolean.
  const FLValueType range = FLRangeType(operand->type);
  if (range == None) return compiler.Fail(error::rangeableValueRequired, operand.get());
  return range == operand->type ||
         convert(operand, FLIsArray(range) ? N::ArrayToRangeArray : N::ValueToRange, range);
}

bool ConvertToArray(FLFormulaCompiler& compiler, FLNodePtr& operand) {
  const FLValueType array = FLArrayType(operand->type);
  if (!FLIsArray(array)) return compiler.Fail(error::scalarRequired, operand.get());
  return array == operand->type || convert(operand, N::ValueToArray, array);
}

bool ConvertBoth(FLFormulaCompiler& compiler, FLParseNode& parent, Conversion& conversion) {
  return conversion(compiler, parent.left) && conversion(compiler, parent.right);
}

// An element other than Currency and DateTime asks for nothing and gives true, so this does not
// prove that the operand fits the type.
bool WidenLike(FLFormulaCompiler& compiler, FLNodePtr& operand, FLValueType type) {
  if (FLElementType(type) == Currency) return ConvertToCurrency(compiler, operand);
  return FLElementType(type) != DateTime || ConvertToDateTime(compiler, operand);
}

bool WidenBoth(FLFormulaCompiler& compiler, FLParseNode& parent) {
  // Both types are taken before either child changes. Amounts are asked about first, so a Date
  // beside a Currency fails as a missing amount.
  const Types elements{FLElementType(parent.left->type), FLElementType(parent.right->type)};
  if (elements.has(Currency)) return ConvertBoth(compiler, parent, ConvertToCurrency);
  return !elements.has(DateTime) || ConvertBoth(compiler, parent, ConvertToDateTime);
}

// ---- Types that meet

bool AreRelated(FLValueType a, FLValueType b) {
  return FLElementType(a) == FLElementType(b) || (FLIsNumberLike(a) && FLIsNumberLike(b)) ||
         (FLIsDateLike(a) && FLIsDateLike(b));
}

// The range comes first, so that a date stands for its whole day among date-times.
bool CheckAssignable(FLFormulaCompiler& compiler, FLParseNode& node, FLValueType target) {
  FLNodePtr& value = node.right;
  // Only a wide target takes a related value of another scalar: a Number fits a Currency, but a
  // Currency meant for a Number skips the conversions and fails in RequireType.
  if (FLElementType(value->type) == FLElementType(target) ||
      (isWide(target) && AreRelated(value->type, target))) {
    if (FLHasRanges(target) && !ConvertToRange(compiler, value)) return false;
    if (!WidenLike(compiler, value, target)) return false;
    if (FLIsArray(target) && !ConvertToArray(compiler, value)) return false;
  }
  node.type = target;
  return RequireType(compiler, *value, target);
}

bool JoinTypes(FLFormulaCompiler& compiler, FLValueType& accumulated, const FLParseNode& next) {
  if (accumulated == None) {
    accumulated = next.type;
    return FLHasRanges(next.type) || RequireScalar(compiler, next);
  }
  if (FLIsArray(accumulated)) return compiler.Fail(error::arrayNotSubscripted, &next);
  if (!AreRelated(accumulated, next.type) || !FLIsScalar(FLElementType(accumulated)))
    return compiler.Fail(FLTypeRowOf(FLElementType(accumulated)).required, &next);
  if (FLIsArray(next.type)) return compiler.Fail(error::arrayNotSubscripted, &next);

  // A Number followed by a CurrencyRange gives the element Currency, and the range makes it
  // CurrencyRange.
  const FLValueType element = FLElementType(isWide(next.type) ? next.type : accumulated);
  accumulated = FLIsRange(accumulated) || FLIsRange(next.type) ? FLRangeType(element) : element;
  return true;
}

// Each item first takes the form of those before it: so a date behind a range of dates is its whole day, also
// when a date-time follows.
bool CheckArrayItems(FLFormulaCompiler& compiler, FLParseNode& node, FLNodePtr& list,
                     const FLParseNode& name) {
  const std::vector<FLNodePtr*> items = FLSplitList(list);
  if (items.empty()) return compiler.Fail(error::notEnoughArguments, &name);
  if (items.size() > kFLMaxArrayItems) return compiler.Fail(error::tooManyArrayItems, &name);
  for (FLNodePtr* item : items) compiler.WrapVariableRead(*item);
  // JoinTypes lets an array of ranges through as the first value, so arrays are refused here.
  if (FLIsArray((*items[0])->type)) return compiler.Fail(error::arrayNotSubscripted, items[0]->get());

  FLValueType type = None;
  for (FLNodePtr* item : items) {
    const FLValueType before = type;
    // Converts to the type before this item, not to the joined one. For DateRange, Date, DateTime
    // the Date becomes a DateRange here, and the last pass widens it to a DateTimeRange; widened
    // first, it would be only the start of its day.
    if (!JoinTypes(compiler, type, **item) || !convertItem(compiler, *item, before)) return false;
  }
  node.type = FLArrayType(type);
  return std::ranges::all_of(items, [&](FLNodePtr* item) { return convertItem(compiler, *item, type); });
}

}  // namespace vr::check
