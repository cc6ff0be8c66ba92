// The types of operators. Operands are converted, and some swapped, until they fit a row of operators.h.
#include <algorithm>

#include "formula/compile/node_rules.h"
#include "formula/compile/operators.h"

namespace vr::check {
namespace {

using enum FLValueType;
using N = FLNodeKind;

// Booleans are scalars without an order, so they cannot bound a range.
constexpr Requirement RequireOrdered{kScalars.without(Boolean), kScalarArrays.without(BooleanArray),
                                     error::orderedValueRequired};

// Turning a comparison round also turns its direction: 3 < x becomes x > 3. Other kinds keep
// theirs, so this suits only operators whose operands may change places, such as Add, Multiply and
// Equal.
void swapOperands(FLParseNode& node) {
  std::swap(node.left, node.right);
  if (node.is(N::Less) || node.is(N::Greater)) node.kind = node.is(N::Less) ? N::Greater : N::Less;
}

bool operandsAre(const FLParseNode& node, FLValueType left, FLValueType right) {
  return node.left->type == left && node.right->type == right;
}

bool eitherIs(const FLParseNode& node, auto&& test) {
  return test(node.left->type) || test(node.right->type);
}

bool eitherIsCurrency(const FLParseNode& node) {
  return Types{node.left->type, node.right->type}.has(Currency);
}

bool isCollection(FLValueType type) {
  return FLIsRange(type) || FLIsArray(type);
}

// False, without an error, when the operator has no instruction for these operands.
bool typeByTable(FLParseNode& node) {
  // The match is exact, so conversions and swaps must be done before. Both children must be there,
  // which is why the unary operators set their type without the table.
  const FLOperatorRow* row = FLFindOperator(node.kind, node.left->type, node.right->type);
  return row && gives(node, row->result);
}

// The left operand is enough: a string is compared only with strings or collections of them, and
// an open range has no right operand. The property is set even if the node is refused afterwards.
void noteStringComparison(FLFormulaCompiler& compiler, const FLParseNode& node) {
  if (node.left->type == String) compiler.SetProperty(&FLProperties::ComparesStrings);
}

// ---- Logic and signs

// Two signs, or two Nots, in a row give the operand back.
bool cancelTwin(FLNodePtr& slot) {
  // Children are typed first, so a longer chain shrinks from the inside: of three Nots the inner
  // two vanish, and the outer one then finds the bare operand and stays.
  if (slot->left->kind == slot->kind) slot = std::move(slot->left->left);
  return true;
}

bool negation(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  return RequireBoolean(compiler, *slot->left) && gives(*slot, Boolean) && cancelTwin(slot);
}

// The result type does not depend on the operands. The left one is checked first, so its error is
// the one reported when both are wrong.
template <const Requirement& requirement, FLValueType result>
bool ofTwo(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  return requirement(compiler, *slot->left) && requirement(compiler, *slot->right) && gives(*slot, result);
}

bool plusSign(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  if (!RequireNumberOrCurrency(compiler, *slot->left)) return false;
  // The sign has no instruction, so the operand takes its place, but only after the check: a plus
  // before a string is still refused.
  slot = std::move(slot->left);
  return true;
}

bool minusSign(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  FLParseNode& operand = *slot->left;
  if (!RequireNumberOrCurrency(compiler, operand)) return false;
  // A literal is negated right here, so no instruction is needed for it. Two signs before a
  // literal 5 make it -5 and then 5 again, without cancelTwin.
  if (!operand.is(N::NumberLiteral)) return gives(*slot, operand.type) && cancelTwin(slot);
  operand.SetLiteral(FLRunValue::Exact(0 - operand.value().scaled(), operand.value().kind()));  // never -0
  slot = std::move(slot->left);
  return true;
}

bool dollarSign(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  return RequireNumberOrCurrency(compiler, *slot->left) && gives(*slot, Currency);
}

// ---- Arithmetic

// What is said of a right operand that does not go with the left one. `unsubscripted` is that of Requirement.
struct Refusal {
  // With the type of the left operand this is the key of the row; arithmetic() uses the first row
  // that has both.
  N op;
  FLValueType left;
  // Arrays whose elements would have fitted. Number + NumberArray is not among them, because sum()
  // joins such operands to one array.
  Types unsubscripted;
  ErrorCode otherwise;
};
// clang-format off
constexpr Refusal kRefusals[] = {
    {N::Add,       Number,   {DateArray, TimeArray, DateTimeArray}, error::rangeableValueRequired},
    {N::Add,       Currency, {},                                    error::currencyRequired},
    {N::Add,       Boolean,  {},                                    error::booleanArrayRequired},
    {N::Add,       Date,     {NumberArray},                         error::numberRequired},
    {N::Add,       Time,     {NumberArray},                         error::numberRequired},
    {N::Add,       DateTime, {NumberArray},                         error::numberRequired},
    {N::Add,       String,   {},                                    error::stringRequired},
    {N::Subtract,  Number,   {NumberArray},                         error::numberRequired},
    {N::Subtract,  Currency, kAmountArrays,                         error::currencyRequired},
    {N::Subtract,  Date,     {NumberArray, DateArray},              error::numberRequired},
    {N::Subtract,  Time,     {NumberArray, TimeArray},              error::numberRequired},
    {N::Subtract,  DateTime, {NumberArray, DateTimeArray},          error::numberRequired},
    {N::Multiply,  Number,   kAmountArrays,                         error::numberOrCurrencyRequired},
    {N::Multiply,  Currency, {NumberArray},                         error::numberRequired},
    {N::Divide,    Number,   {NumberArray},                         error::numberRequired},
    {N::Divide,    Currency, kAmountArrays,                         error::numberOrCurrencyRequired},
    {N::IntDivide, Number,   {NumberArray},                         error::numberRequired},
    {N::IntDivide, Currency, kAmountArrays,                         error::numberOrCurrencyRequired},
    {N::Mod,       Number,   {NumberArray},                         error::numberRequired},
    {N::Mod,       Currency, kAmountArrays,                         error::numberOrCurrencyRequired},
    {N::Percent,   Number,   {NumberArray},                         error::numberRequired},
    {N::Percent,   Currency, {CurrencyArray},                       error::currencyRequired},
};
// clang-format on

bool arithmetic(FLFormulaCompiler& compiler, FLParseNode& node) {
  const FLValueType left = node.left->type;
  // What this returns does not matter here: the table decides by the types either way.
  if (Types{Date, Time, DateTime}.has(left)) node.right->FoldInteger();
  if (typeByTable(node)) return true;
  // The Requirement accepts no type at all and serves only to pick the error: Date + NumberArray
  // is told of the subscript, Date + String that a number is required.
  for (const Refusal& row : kRefusals)
    if (row.op == node.kind && row.left == left)
      return Requirement{{}, row.unsubscripted, row.otherwise}(compiler, *node.right);
  // Reached when the left type has no row for this operator, as is so for arrays.
  return compiler.Fail(error::orderedValueRequired, node.right.get());
}

// Ranges and arrays are not added but gathered in one array.
bool sum(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  FLParseNode& node = *slot;
  if (AreRelated(node.left->type, node.right->type)) {
    // The order matters: ranges first, then one common element type, then arrays. 3 + (5 To 9)
    // makes a range of the 3, then an array of each side, and ends as a NumberRangeArray that
    // holds both. Arrays made first would not match while one held numbers and the other ranges.
    if (eitherIs(node, FLHasRanges) && !ConvertBoth(compiler, node, ConvertToRange)) return false;
    if (!WidenBoth(compiler, node)) return false;
    if (eitherIs(node, isCollection) && !ConvertBoth(compiler, node, ConvertToArray)) return false;
  }
  // The table has the date or time on the left only, so 1 + Date is turned into Date + 1.
  if (node.left->type == Number && Types{Date, Time, DateTime}.has(node.right->type)) swapOperands(node);
  return arithmetic(compiler, node);
}

bool difference(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  constexpr Requirement RequireMinuend{{Number, Currency, Date, Time, DateTime},
                                       Types::span(NumberArray, DateTimeArray),
                                       error::rangeableValueRequired};
  FLParseNode& node = *slot;
  // Currency - Number has no row of its own, so both sides need one type before the table is
  // asked.
  if (AreRelated(node.left->type, node.right->type) && !WidenBoth(compiler, node)) return false;
  // A String or Boolean on the left is refused here, at the left operand. arithmetic() has no row
  // for them and would point at the right one.
  return RequireMinuend(compiler, *node.left) && arithmetic(compiler, node);
}

// The operands are not widened, because the right type decides the result: Currency / Number is a
// Currency, while Currency / Currency is a Number. Number / Currency has no row and is refused.
bool ofAmounts(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  return RequireNumberOrCurrency(compiler, *slot->left) && arithmetic(compiler, *slot);
}

bool product(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  // Only Currency * Number has a row. Two currencies have none, and the refusal asks for a number
  // on the right.
  if (operandsAre(*slot, Number, Currency)) swapOperands(*slot);
  return ofAmounts(compiler, slot);
}

bool percentage(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  // The table has no mixed rows for Percent. With both sides as Currency the result is still a
  // plain Number.
  if (eitherIsCurrency(*slot) && !ConvertBoth(compiler, *slot, ConvertToCurrency)) return false;
  return ofAmounts(compiler, slot);
}

// ---- Ranges

bool openRange(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  noteStringComparison(compiler, *slot);
  // The range type follows from the left operand alone; range() relies on that and checks the
  // right one itself.
  return RequireOrdered(compiler, *slot->left) && gives(*slot, FLRangeType(slot->left->type));
}

bool range(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  // Widening lets the two ends differ, as with a Number and a Currency. The last check refuses
  // ends that still have different types, such as a Number and a String.
  return WidenBoth(compiler, *slot) && openRange(compiler, slot) &&
         RequireType(compiler, *slot->right, slot->left->type);
}

// ---- Comparisons. Where a date meets a date-time, it stands for its whole day.

bool membership(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  FLParseNode& node = *slot;
  // equality() comes here with an Equal node, and the table has rows for collections only under
  // In.
  node.kind = N::In;
  // This must precede the widening, which could turn the date into a single moment; a time at noon
  // would then not be in its own day. Looking at the element type covers collections of dates as
  // well.
  if (node.left->type == DateTime && FLElementType(node.right->type) == Date &&
      !ConvertToRange(compiler, node.right))
    return false;
  if (!WidenBoth(compiler, node)) return false;
  if (!Requirement{kScalars, kScalarArrays, error::orderedValueRequired}(compiler, *node.left)) return false;
  noteStringComparison(compiler, node);

  const FLValueType left = node.left->type;
  // Only picks the error for a right operand that does not fit. A String may be searched for in a
  // String, and a Boolean has no ranges, so these two ask for something other than a range.
  const FLValueType wanted = left == String ? String : left == Boolean ? BooleanArray : FLRangeType(left);
  return typeByTable(node) || compiler.Fail(FLTypeRowOf(wanted).required, node.right.get());
}

bool equality(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  FLParseNode& node = *slot;
  // In wants the collection on the right, so [1, 2] = 3 goes on as 3 In [1, 2]. If both sides are
  // collections, one remains on the left and membership() refuses it.
  if (isCollection(node.left->type) || operandsAre(node, Date, DateTime)) swapOperands(node);
  if (isCollection(node.right->type) || operandsAre(node, DateTime, Date)) return membership(compiler, slot);
  // Equal has rows for equal types only, so a Number is compared with a Currency as a Currency.
  if (eitherIsCurrency(node) && !ConvertBoth(compiler, node, ConvertToCurrency)) return false;
  noteStringComparison(compiler, node);
  return typeByTable(node) || compiler.Fail(FLTypeRowOf(node.left->type).required, node.right.get());
}

bool order(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  FLParseNode& node = *slot;
  // The left operand may be a range of strings here, which noteStringComparison would miss.
  if (FLElementType(node.left->type) == String) compiler.SetProperty(&FLProperties::ComparesStrings);
  if (eitherIs(node, FLIsArray)) return compiler.Fail(error::arrayNotSubscripted, node.right.get());
  // Date < DateTime becomes DateTime > Date, and the date then becomes a range. The comparison
  // thus asks whether the time lies after the whole day, not after its first moment.
  if (operandsAre(node, Date, DateTime)) swapOperands(node);
  if (operandsAre(node, DateTime, Date) && !ConvertToRange(compiler, node.right)) return false;
  if (!WidenBoth(compiler, node)) return false;
  // The table has ranges on the right only: (1 To 5) < 7 is looked up as 7 > (1 To 5). Two ranges
  // have no row and are refused below.
  if (FLIsRange(node.left->type) && FLIsScalar(node.right->type)) swapOperands(node);
  if (typeByTable(node)) return true;

  // From here on the operands are refused, and only the error is still to be chosen. For Booleans
  // the left operand is named, as its own type has no order.
  const FLValueType element = FLElementType(node.left->type);
  if (element == Boolean) return compiler.Fail(error::orderedValueRequired, node.left.get());
  return compiler.Fail(FLIsScalar(element) ? FLTypeRowOf(element).required : error::orderedValueRequired,
                       node.right.get());
}

bool match(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  noteStringComparison(compiler, *slot);
  // Nothing is converted. The right side may be one pattern or a StringArray of them; the table
  // has a row for each.
  return RequirePlainString(compiler, *slot->left) &&
         (typeByTable(*slot) || compiler.Fail(error::stringRequired, slot->right.get()));
}

bool attribute(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  // Outside a record selection the node is refused whatever its operands are.
  if (!compiler.IsKind(FLFormulaKind::RecordSelection)) return compiler.Fail(error::badParseTree, slot.get());
  return match(compiler, slot);
}

// ---- Subscripts

bool subscript(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  const FLParseNode& base = *slot->left;
  FLParseNode& index = *slot->right;
  if (base.type != String && !FLIsArray(base.type)) return compiler.Fail(error::stringOrArrayRequired, &base);
  // The estimate of the text's length looks for a literal range (text_length.cpp).
  if (base.type == String && !index.FoldInteger()) index.FoldIntegerRange();
  // A Number picks one element and a NumberRange a slice: an array gives its element type for the
  // first and its own type for the second, a String gives a String for both. Other indexes go to
  // RequireNumber for the error.
  return typeByTable(*slot) || RequireNumber(compiler, index);
}

using enum Child;
// clang-format off
constexpr NodeRule kRules[] = {
    {N::Not,                Read,   Optional, negation},
    {N::And,                Read,   Read,     ofTwo<RequireBoolean, Boolean>},
    {N::Or,                 Read,   Read,     ofTwo<RequireBoolean, Boolean>},
    {N::Xor,                Read,   Read,     ofTwo<RequireBoolean, Boolean>},
    {N::Eqv,                Read,   Read,     ofTwo<RequireBoolean, Boolean>},
    {N::Imp,                Read,   Read,     ofTwo<RequireBoolean, Boolean>},
    {N::UnaryPlus,          Read,   Optional, plusSign},
    {N::UnaryMinus,         Read,   Optional, minusSign},
    {N::ToCurrency,         Read,   Optional, dollarSign},
    {N::Add,                Read,   Read,     sum},
    {N::Subtract,           Read,   Read,     difference},
    {N::Multiply,           Read,   Read,     product},
    {N::Divide,             Read,   Read,     ofAmounts},
    {N::IntDivide,          Read,   Read,     ofAmounts},
    {N::Mod,                Read,   Read,     ofAmounts},
    {N::Percent,            Read,   Read,     percentage},
    {N::Power,              Read,   Read,     ofTwo<RequireNumber, Number>},
    {N::ConcatText,         Read,   Read,     ofTwo<RequireScalar, String>},
    {N::To,                 Read,   Read,     range},
    {N::ToWithoutLower,     Read,   Read,     range},
    {N::ToWithoutUpper,     Read,   Read,     range},
    {N::ToWithoutBoth,      Read,   Read,     range},
    {N::UpTo,               Read,   Optional, openRange},
    {N::UpToWithoutUpper,   Read,   Optional, openRange},
    {N::UpFrom,             Read,   Optional, openRange},
    {N::UpFromWithoutLower, Read,   Optional, openRange},
    {N::In,                 Read,   Read,     membership},
    {N::Equal,              Read,   Read,     equality},
    {N::Less,               Read,   Read,     order},
    {N::Greater,            Read,   Read,     order},
    {N::Like,               Read,   Read,     match},
    {N::StartsWith,         Read,   Read,     match},
    {N::Uda,                Read,   Read,     attribute},
    {N::Subscript,          Read,   Read,     subscript},
    {N::VariableSubscript,  Needed, Read,     subscript},
};
// clang-format on

}  // namespace

// The span points into a table that lives as long as the program. In it VariableSubscript alone
// has a left child that is Needed and not Read, so its variable gets no VariableRead.
std::span<const NodeRule> operatorRules() {
  return kRules;
}

}  // namespace vr::check
