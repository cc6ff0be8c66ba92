// Reading and assigning variables. Local ones live in the frame, the others in the host's value set.
#include "formula/run/frame.h"
#include "formula/variables/value_set.h"

namespace vr {
namespace {

FLRunKind amountKind(FLValueType type) {
  return FLElementType(type) == FLValueType::Currency ? FLRunKind::Currency : FLRunKind::Number;
}

// A variable holds amounts of its own kind, as FLRunValue::Amount makes them, and not all bits of a result.
void renewAmounts(FLRunValue& value, FLRunKind kind) {
  if (value.isNumeric())
    value = FLRunValue::Amount(value.scaled(), kind);
  else
    for (FLRunValue& item : value.editItems()) renewAmounts(item, kind);
}

bool hasShortTexts(const FLRunValue& value) {
  if (value.is(FLRunKind::String)) return value.length() <= kFLMaxTextLength;
  return std::ranges::all_of(value.items(), hasShortTexts);
}

bool fits(const FLRunValue& value, FLValueType type) {
  const FLValueType own = FLTypeOfValue(value);
  return own == type || (FLIsNumberLike(own) && FLIsNumberLike(type) && FLIsArray(own) == FLIsArray(type) &&
                         FLHasRanges(own) == FLHasRanges(type));
}

}  // namespace

FLRunValue& FLFrame::placeInSet(FLFormulaVariable& variable) {
  if (!valueSet_) valueSet_ = host.GetRecordSourceState();
  if (!valueSet_) {
    if (!evaluator_.ownValues_) evaluator_.ownValues_ = makeRef<FLVariableValueSet>(&host);
    valueSet_ = evaluator_.ownValues_.get();
  }
  return valueSet_->ValueOf(variable);
}

FLRunValue FLFrame::valueOf(const FLRunValue& reference) {
  const FLRunValue& value = placeOf(reference);
  return value ? value : FLDefaultValue(typeOf(reference));
}

// A local variable, such as the result of a Basic formula, also takes a field's text that others refuse.
bool FLFrame::store(const FLRunValue& reference, FLRunValue& place, const FLRunValue& value,
                    FLValueType type) {
  if (!fits(value, type)) return Fail(error::badFormulaInstruction);
  if (FLElementType(type) == FLValueType::String && !isLocal(reference) && !hasShortTexts(value))
    return Fail(error::stringResultTooLong);
  place = value;
  if (FLIsNumberLike(type)) renewAmounts(place, amountKind(type));
  return true;
}

// An array needs as many free places as it has elements: that keeps arrays from growing without end.
bool FLFrame::loadVariable() {
  top() = valueOf(top());
  if (top().is(FLRunKind::Array) && top().items().size() > freePlaces() + 1)
    return Fail(error::formulaTooComplex);
  return top() || Fail(error::badFormulaInstruction);
}

bool FLFrame::loadSubscripted() {
  top(1) = valueOf(top(1));
  return true;
}

bool FLFrame::assign() {
  if (!store(top(1), placeOf(top(1)), top(), typeOf(top(1)))) return false;
  return replace(1, pop());
}

bool FLFrame::assignElement() {
  const FLValueType type = typeOf(top(2));
  FLRunValue& array = placeOf(top(2));
  if (!array) array = FLDefaultValue(type);
  const auto index = elementIndex(top(1), array);
  if (!index || !store(top(2), array.editItems()[*index], top(), FLArrayElementType(type))) return false;
  return replace(2, pop());
}

bool FLFrame::reDim(bool preserve) {
  const auto count = FLGetInteger(top());
  if (!count || *count < 1 || uint32_t(*count) > kFLMaxArrayItems) return Fail(error::badArrayDimension);
  std::vector<FLRunValue> elements;
  if (const FLRunValue& old = placeOf(top(1)); preserve && old)
    elements.assign(old.items().begin(), old.items().end());
  elements.resize(size_t(*count), FLDefaultValue(FLArrayElementType(typeOf(top(1)))));
  top() = FLRunValue::Array(elements);
  return assign();
}

}  // namespace vr
