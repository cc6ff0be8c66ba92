// Functions for formulas that format an object: what they may ask about it, and colours.
#include "formula/builtins/builtin.h"
#include "formula/builtins/numbers.h"
#include "formula/compile/calls.h"
#include "formula/compile/text_length.h"

namespace vr {
namespace {

// Without a source the data stay null, so the function ends without a value instead of failing. An
// error from the source keeps the text that the host gave it.
bool returnValueOf(FLCall& call, const DSDataValue* source, FieldType type) {
  const void* data = nullptr;
  if (auto e = source ? source->GetValuePtr(data) : 0) return call.evaluation.failForHost(e);
  return call.ReturnFieldData(type, data);
}

// The code counts on a value of the attribute's own type.
bool defaultAttribute(FLCall& call) {
  // An attribute that is missing or of another type than the formula's field fails without a code,
  // which gives a null result and no message.
  const FLRunValue& attribute = call.evaluation.sources.defaultAttribute;
  const FLValueType expected = FLTypeOfField(call.evaluation.formula.GetField().GetValueType());
  return attribute && FLTypeOfValue(attribute) == expected ? call.Return(attribute) : call.Fail();
}

bool currentFieldValue(FLCall& call) {
  const FLField* field = call.evaluation.formula.GetCurrentFieldValueSource();
  if (!field) return call.ReturnNoValue();
  return returnValueOf(call, call.evaluation.sources.currentFieldValue, field->GetValueType());
}

bool gridRowColumnValue(FLCall& call) {
  FLEvaluation& evaluation = call.evaluation;
  // Outside a grid there is nothing to search, and the result is null without a message.
  if (!evaluation.sources.grid) return call.Fail();
  const DSDataValue* item = evaluation.host.FindNamedItem(evaluation.sources.grid, call[0].text());
  // The type is asked for apart from the item. An unknown type fails, while a null item of a known
  // type ends without a value.
  const auto type = evaluation.host.GetObjectValueType(evaluation.formula.GetOwnerObject(), call[0].text());
  return type ? returnValueOf(call, item, *type) : call.Fail();
}

// Red is the lowest byte.
bool colour(FLCall& call) {
  // A part that is not whole or lies outside 0 to 255 comes back empty, so the shifts below cannot
  // run into the next byte.
  const auto red = FLWholeNumber(call[0], 0, UINT8_MAX), green = FLWholeNumber(call[1], 0, UINT8_MAX),
             blue = FLWholeNumber(call[2], 0, UINT8_MAX);
  if (!red || !green || !blue) return call.Fail(error::byteValueOutOfRange);
  // Red 255, green 128 and blue 0 give 255 + 128 * 256 = 33023.
  return call.ReturnNumber(*red | *green << 8 | *blue << 16);
}

using Id = FLFunctionId;

// The last three leave folds unset, because their answers depend on the sources or the host of
// each evaluation.
constexpr FLBuiltin kContextFunctions[] = {
    FLPureFunction(Id::Color, "N N N", FLValueType::Number, colour),
    {.id = Id::DefaultAttribute,
     .check = check::defaultAttribute,
     .sets = &FLProperties::UsesDefaultAttribute,
     .run = defaultAttribute,
     .textLength = textLength::any},
    {.id = Id::CurrentFieldValue,
     .check = check::currentFieldValue,
     .sets = &FLProperties::UsesCurrentFieldValue,
     .run = currentFieldValue,
     .textLength = textLength::asChecked},
    {.id = Id::GridRowColumnValue,
     .check = check::gridRowColumnValue,
     .run = gridRowColumnValue,
     .textLength = textLength::any},
};

}  // namespace

std::span<const FLBuiltin> FLContextFunctions() {
  return kContextFunctions;
}

}  // namespace vr
