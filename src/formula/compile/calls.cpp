/*
 * Checks calls whose rules need more than the words of a row: types that depend on each other,
 * results joined from several values, and functions allowed only in certain formulas. A check
 * reports an error and answers false, or gives the call its type and answers true. Some also set
 * properties of the formula. The call is passed as its slot in the tree, because a summary of a
 * field is replaced there by a reference.
 */
#include "formula/compile/calls.h"

#include "formula/compile/arguments.h"
#include "formula/compile/summaries.h"

namespace vr::check {
namespace {

using enum FLValueType;

constexpr size_t kMostChoiceArguments = 1000;  // All lie on the stack: see FLEvaluator::kStackSize.

// Checks a summary function. Of one of the `collections` it computes its value itself, when it runs. Of a
// field the report does, and a reference to the summary takes the place of the call.
bool ofFieldOr(Types collections, const Requirement& field, FLFormulaCompiler& compiler, FLNodePtr& call,
               auto resultOf) {
  const Arguments arguments(compiler, *call);
  if (!arguments.count(1, 3)) return false;
  const FLValueType type = arguments[0].type;
  // An array or range must stand alone. resultOf is called only after that count is accepted, so
  // the properties that some callers set in it are never set for a field.
  if (collections.has(type)) return arguments.count(1, 1) && gives(*call, resultOf(type));
  // Once the call is replaced, the arguments collected from it must not be used any more, so this
  // comes last.
  return RequireField(compiler, arguments[0], field) && FLReplaceCallByField(compiler, call);
}

bool allNumbers(const Arguments& arguments, size_t count) {
  // The callers have already found the first argument to be a number, so the types are checked
  // from the second on.
  return arguments.count(count, count) && arguments.require(RequireNumber, 1);
}

// x [, decimals [, thousands [, point]]]  or  x, picture [, decimals [, thousands [, point]]]
bool amountToText(FLFormulaCompiler& compiler, const Arguments& arguments) {
  constexpr Requirement RequirePictureOrDecimals{{Number, String}, {NumberArray}, error::stringRequired};
  if (arguments.size() == 1) return true;
  if (!RequirePictureOrDecimals(compiler, arguments[1])) return false;
  // The type of the second argument decides the form. A text is a picture, and decimals may follow
  // it as the third argument, then the two texts.
  if (arguments[1].type == String)
    return arguments.size() == 2 ||
           (RequireNumber(compiler, arguments[2]) && arguments.require(RequirePlainString, 3));
  // Without a picture the call has at most four arguments. toText lets five through for the other
  // form, so a fifth is reported here, at its own place.
  for (size_t i = 2; i < arguments.size(); ++i)
    if (!(i < 4 ? RequirePlainString(compiler, arguments[i])
                : compiler.Fail(error::tooManyArguments, &arguments[i])))
      return false;
  return true;
}

// x [, picture [, AM [, PM]]]. A wrong AM or PM is reported at the function's name.
bool timeToText(FLFormulaCompiler& compiler, const Arguments& arguments, const FLParseNode& name) {
  if (!arguments.count(1, 4)) return false;
  for (size_t i = 1; i < arguments.size(); ++i)
    if (arguments[i].type != String)
      return compiler.Fail(error::stringRequired, i == 1 ? &arguments[i] : &name);
  return true;
}

FLField* formattedField(FLFormulaCompiler& compiler, const FLParseNode& call) {
  // Null after the error has been reported, so callers need only answer false.
  FLField* field = compiler.formula()->GetCurrentFieldValueSource();
  if (!field) compiler.Fail(error::fieldFormattingFormulaOnly, &call);
  return field;
}

}  // namespace

bool recordPosition(FLFormulaCompiler& compiler, const FLBuiltin&, FLNodePtr& call) {
  return Arguments(compiler, *call).none() && compiler.RequirePrintTime(*call) && gives(*call, Boolean);
}

bool remainder(FLFormulaCompiler& compiler, const FLBuiltin&, FLNodePtr& call) {
  constexpr Requirement RequireDivisorOfNumber{{Number}, kAmountArrays, error::numberRequired};
  const Arguments arguments(compiler, *call);
  if (!arguments.count(2, 2) || !RequireNumberOrCurrency(compiler, arguments[0])) return false;
  // The result has the type of the first argument, which also decides the second: a Number takes
  // only a Number, while a Currency takes either and gives a Currency.
  const FLValueType type = arguments[0].type;
  return arguments.require(type == Number ? RequireDivisorOfNumber : RequireNumberOrCurrency, 1) &&
         gives(*call, type);
}

// ---- Choices. The chosen value takes the joined type when the call runs.

bool choose(FLFormulaCompiler& compiler, const FLBuiltin&, FLNodePtr& call) {
  const Arguments arguments(compiler, *call);
  // At least the number that chooses and one value to choose from.
  if (!arguments.count(2, kMostChoiceArguments) || !RequireNumber(compiler, arguments[0])) return false;
  // Starts without a type and is joined with one value after the other, so the call's type is
  // known only after the last.
  FLValueType type = None;
  for (size_t i = 1; i < arguments.size(); ++i)
    if (!JoinTypes(compiler, type, arguments[i])) return false;
  return gives(*call, type);
}

bool iif(FLFormulaCompiler& compiler, const FLBuiltin&, FLNodePtr& call) {
  const Arguments arguments(compiler, *call);
  if (!arguments.count(3, 3) || !RequireBoolean(compiler, arguments[0])) return false;
  // The join starts with the type of the first value, so only the second has to be joined to it.
  FLValueType type = arguments[1].type;
  return JoinTypes(compiler, type, arguments[2]) && gives(*call, type);
}

bool switchCase(FLFormulaCompiler& compiler, const FLBuiltin&, FLNodePtr& call) {
  const Arguments arguments(compiler, *call);
  // Conditions and values in turn. An odd count lacks the last value.
  const size_t pairs = std::max<size_t>((arguments.size() + 1) / 2, 1);
  // Five arguments make three pairs and need six, so the error is that there are not enough. No
  // arguments count as one pair and fail likewise. After this the count is even, and the loop can
  // read i + 1.
  if (!arguments.count(2 * pairs, kMostChoiceArguments)) return false;
  FLValueType type = None;
  for (size_t i = 0; i < arguments.size(); i += 2)
    if (!RequireBoolean(compiler, arguments[i]) || !JoinTypes(compiler, type, arguments[i + 1])) return false;
  return gives(*call, type);
}

bool makeArray(FLFormulaCompiler& compiler, const FLBuiltin&, FLNodePtr& call) {
  return CheckArrayItems(compiler, *call, call->right, *call->left);
}

// ---- Summaries that also take arrays

bool sum(FLFormulaCompiler& compiler, const FLBuiltin&, FLNodePtr& call) {
  // The sum of an array has the type of its elements, so currency stays currency.
  return ofFieldOr(kAmountArrays, kNumericField, compiler, call, FLElementType);
}

bool variance(FLFormulaCompiler& compiler, const FLBuiltin&, FLNodePtr& call) {
  // Always a Number, for arrays of currency too, unlike the sum.
  return ofFieldOr(kAmountArrays, kNumericField, compiler, call, [](FLValueType) { return Number; });
}

bool extreme(FLFormulaCompiler& compiler, const FLBuiltin&, FLNodePtr& call) {
  constexpr Types kCollections = Types::span(NumberRange, StringRangeArray);
  return ofFieldOr(kCollections, kScalarField, compiler, call, [&](FLValueType type) {
    // Finding the least or greatest text compares texts, so the formula is marked. For a field
    // this is not reached.
    if (FLElementType(type) == String) compiler.SetProperty(&FLProperties::ComparesStrings);
    return FLElementType(type);
  });
}

bool count(FLFormulaCompiler& compiler, const FLBuiltin& function, FLNodePtr& call) {
  // All arrays. Of the ranges only those of dates and of times tell how many values lie in them.
  constexpr Types kCountable =
      Types::span(DateRange, StringRangeArray).without(DateTimeRange).without(StringRange);
  return ofFieldOr(kCountable, kScalarField, compiler, call, [&](FLValueType type) {
    // Only the distinct count has to compare the texts of an array; a plain count just needs their
    // number.
    if (function.id == FLFunctionId::DistinctCount && type == StringArray)
      compiler.SetProperty(&FLProperties::ComparesStrings);
    return Number;
  });
}

// ---- Functions with several forms

bool dateOrTime(FLFormulaCompiler& compiler, const FLBuiltin& function, FLNodePtr& call) {
  const Arguments arguments(compiler, *call);
  if (!arguments.count(1, 3)) return false;
  // Every accepted form has the same result, so the type is set once ahead of the switch. If a
  // form is refused, the answer is false all the same.
  call->type = function.result;
  switch (arguments[0].type) {
    // One number or three. Two pass the count above but fail here, as not enough.
    case Number: return arguments.size() == 1 || allNumbers(arguments, 3);
    case DateTime:
    case String: return arguments.count(1, 1);
    default: return compiler.Fail(error::dateTimeRequired, &arguments[0]);
  }
}

bool dateTime(FLFormulaCompiler& compiler, const FLBuiltin&, FLNodePtr& call) {
  const Arguments arguments(compiler, *call);
  if (!arguments.count(1, 6)) return false;
  call->type = DateTime;
  switch (arguments[0].type) {
    // One, three or six numbers. Two are reported as fewer than three, four or five as fewer than
    // six.
    case Number: return arguments.size() == 1 || allNumbers(arguments, arguments.size() <= 3 ? 3 : 6);
    case Date:
      // Looked at before the count, so a second argument of a wrong type is reported even when
      // there is a third one too many.
      if (arguments.size() > 1 && arguments[1].type != Time)
        return compiler.Fail(error::timeRequired, &arguments[1]);
      return arguments.count(1, 2);
    case String: return arguments.count(1, 1);
    default: return compiler.Fail(error::dateRequired, &arguments[0]);
  }
}

bool inStr(FLFormulaCompiler& compiler, const FLBuiltin&, FLNodePtr& call) {
  const Arguments arguments(compiler, *call);
  if (!arguments.count(2, 3)) return false;
  // A number in front can only be the start, so it chooses the form. Two arguments with a number
  // first are then too few, and three with a text first too many.
  const bool hasStart = arguments[0].type == Number;
  // A first argument of another type is reported before a wrong count.
  return (hasStart || RequireString(compiler, arguments[0])) && arguments.fit(hasStart ? "N S S" : "S S") &&
         gives(*call, Number);
}

bool toText(FLFormulaCompiler& compiler, const FLBuiltin&, FLNodePtr& call) {
  const Arguments arguments(compiler, *call);
  if (!arguments.count(1, 5)) return false;
  if (arguments.size() > 1) arguments[1].FoldInteger();  // textLength::toText looks for whole decimals
  call->type = String;
  switch (arguments[0].type) {
    case Number:
    case Currency: return amountToText(compiler, arguments);
    // The type is already known to be Date, so X accepts it; the words are used here for the count
    // and the optional text.
    case Date: return arguments.fit("X [S!]");
    case Time:
    case DateTime: return timeToText(compiler, arguments, *call->left);
    case Boolean:
    // Takes no format at all, so a second argument is one too many.
    case String: return arguments.count(1, 1);
    // Accepts nothing: it only chooses the error.
    default: return Requirement{{}, kAmountArrays, error::scalarRequired}(compiler, arguments[0]);
  }
}

// ---- What is being formatted

bool defaultAttribute(FLFormulaCompiler& compiler, const FLBuiltin&, FLNodePtr& call) {
  if (!Arguments(compiler, *call).none()) return false;
  if (!compiler.IsKind(FLFormulaKind::Format) && !compiler.IsKind(FLFormulaKind::AlertMessage))
    return compiler.Fail(error::formattingFormulaOnly, call.get());
  const FieldType type = compiler.GetResultType();
  // No attribute has another type, so nobody sees this error, which has no text.
  if (type != FieldType::Number && type != FieldType::Boolean && type != FieldType::String)
    return compiler.Fail(error::formulaMessage, call.get());
  // Set only after the formula's kind and type are accepted.
  compiler.SetProperty(&FLProperties::UsesDefaultAttribute);
  // The call takes the type and length of the formula's own result.
  return compiler.TypeAsFieldValue(*call, type, compiler.GetResultLength());
}

bool currentFieldValue(FLFormulaCompiler& compiler, const FLBuiltin&, FLNodePtr& call) {
  if (!Arguments(compiler, *call).none()) return false;
  const FLField* field = formattedField(compiler, *call);
  compiler.SetProperty(&FLProperties::UsesCurrentFieldValue);
  // Without a field the error is already reported, and the test keeps the null pointer from being
  // read.
  return field && compiler.TypeAsFieldValue(*call, field->GetValueType(), field->GetLength());
}

bool gridRowColumnValue(FLFormulaCompiler& compiler, const FLBuiltin&, FLNodePtr& call) {
  const Arguments arguments(compiler, *call);
  // The name must be a literal, because the type of the value is looked up by it now, before the
  // formula runs. The tests run from left to right, so a wrong argument is reported before a wrong
  // place.
  if (!arguments.oneName() || !formattedField(compiler, *call) || !compiler.RequirePrintTime(*call))
    return false;
  const FLParseNode& name = arguments[0];
  const auto type =
      compiler.host().GetObjectValueType(compiler.formula()->GetOwnerObject(), name.value().text());
  if (!type) return compiler.Fail(error::unknownGridGroupName, &name);
  // The host gives only a type for the name, no length, so any length of text is assumed.
  return compiler.TypeAsFieldValue(*call, *type, kFLAnyTextLength);
}

}  // namespace vr::check
