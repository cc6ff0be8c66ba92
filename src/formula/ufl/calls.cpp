// Calls of user functions: their check, the length of their texts, and their run.
#include <algorithm>

#include "formula/builtins/builtin.h"
#include "formula/builtins/call.h"
#include "formula/compile/compiler.h"
#include "formula/ufl/blocks.h"
#include "formula/ufl/libraries.h"
#include "formula/ufl/library.h"

namespace vr {
namespace {

// ---- While compiling

ErrorCode CheckUserFunctionArgument(FLValueType argument, const FLUserParameter& parameter) {
  if (parameter.Accepts(argument)) return 0;
  if (parameter.type == FLValueType::StringRange) return error::stringRequired;
  return FLTypeRowOf(parameter.type).required;
}

bool CheckUserFunctionArguments(FLFormulaCompiler& compiler, const FLUserFunctionDef& function,
                                FLParseNode& call) {
  const std::vector<FLNodePtr*> arguments = FLSplitList(call.right);
  const FLParseNode* list = call.right ? call.right.get() : &call;
  if (arguments.size() > function.parameters.size()) return compiler.Fail(error::tooManyArguments, list);
  if (arguments.size() < function.parameters.size()) return compiler.Fail(error::notEnoughArguments, list);
  for (size_t i = 0; i < arguments.size(); ++i) {
    FLNodePtr& argument = *arguments[i];
    if (!argument) return compiler.Fail(error::errorInReferencedFormula, list);  // no parser leaves a gap
    if (auto e = CheckUserFunctionArgument(argument->type, function.parameters[i]))
      return compiler.Fail(e, argument.get());
    compiler.WrapVariableRead(argument);
  }
  return true;
}

bool CheckUserFunctionCall(FLFormulaCompiler& compiler, const FLBuiltin&, FLNodePtr& call) {
  const uint16_t index = call->function().userFunction;
  const FLUserFunctionDef* function = FLUserFunctionLibraries::GetFunction(index);
  if (!function) return compiler.Fail(error::badParseTree, call.get());
  compiler.UseUserFunction(index);
  call->type = function->result;
  if (function->needsPrintTime && !compiler.SetProperty(&FLProperties::NeedsPrintTime))
    return compiler.Fail(error::functionEvaluatedLater, call.get());
  if (function->keepsState) compiler.SetProperty(&FLProperties::AssignsGlobalOrShared);
  return CheckUserFunctionArguments(compiler, *function, *call);
}

// Makes a chain of `count` elements, each pointing to the next; null for none.
template <class Element>
Element* makeChain(FLCallMemory& memory, size_t count) {
  if (!count) return nullptr;
  Element* elements = memory.Allocate<Element>(count);
  for (size_t i = 0; i < count; ++i) {
    elements[i].structSize = sizeof(Element);
    if (i > 0) elements[i - 1].next = &elements[i];
  }
  return elements;
}

UFSizeQuery sizeQuery(int32_t when) {
  return {.structSize = sizeof(UFSizeQuery),
          .when = when,
          .elementCount = UFMaxElements,
          .textLength = UFTextRoom};
}

void FillSizeQueryElement(const FLParseNode& argument, UFArgument& element, FLCallMemory& memory) {
  if (argument.type == FLValueType::String)
    element.textLength = uint16_t(std::min<uint32_t>(argument.length, UINT16_MAX));
  element.type = FLTypeRowOf(argument.type).parameterCode;
  uint8_t* rangeFlags = nullptr;
  const bool known = argument.IsConstant() && !memory.Write(argument.value(), element.value, rangeFlags);
  element.state = known ? UFValueKnown : UFValueUnknown;
  if (!known || !rangeFlags) return;
  // Unlike UFParameter, UFArgument has our own flags.
  *rangeFlags = argument.value().flags();
  element.rangeFlags = rangeFlags;
}

uint32_t EstimateUserFunctionResult(const FLParseNode& call) {
  const FLUserFunctionDef* function = FLUserFunctionLibraries::GetFunction(call.function().userFunction);
  if (!function || FLElementType(function->result) != FLValueType::String) return 0;
  if (!function->resultSize) return kFLAnyTextLength;

  const std::vector<const FLParseNode*> arguments = FLListItems(call.right.get());
  FLCallMemory memory(function->library->TakesMarkedTexts());
  UFSizeQuery query = sizeQuery(UFWhileCompiling);
  query.arguments = makeChain<UFArgument>(memory, arguments.size());
  for (size_t i = 0; i < arguments.size(); ++i)
    FillSizeQueryElement(*arguments[i], query.arguments[i], memory);
  if (function->library->CallResultSize(*function, query) != UFOk) return kFLAnyTextLength;
  return std::clamp<uint32_t>(query.textLength, 1, kFLAnyTextLength);
}

// ---- While running

ErrorCode fillParameter(const FLRunValue& argument, const FLUserParameter& declared, UFParameter& parameter,
                        FLCallMemory& memory) {
  const size_t count = argument.is(FLRunKind::Array) ? argument.items().size() : 0;
  if (!declared.Accepts(FLTypeOfValue(argument)) || count > UFMaxElements)
    return error::badFormulaInstruction;
  parameter.elementCount = uint16_t(count);
  parameter.type = FLTypeRowOf(declared.type).parameterCode;
  uint8_t* rangeFlags = nullptr;
  if (auto e = memory.Write(argument, parameter.value, rangeFlags)) return e;
  parameter.rangeFlags = rangeFlags;
  return 0;
}

UFSizeQuery askForRoom(const FLUserFunctionDef& function, UFParameter* parameters) {
  const UFSizeQuery usual = sizeQuery(UFBeforeCall);
  if (!FLIsArray(function.result) || !function.resultSize) return usual;
  UFSizeQuery query = usual;
  query.parameters = parameters;
  return function.library->CallResultSize(function, query) == UFOk ? query : usual;
}

bool returnResult(FLCall& call, FLValueType type, const FLResultRoom& room) {
  std::vector<FLRunValue> elements;
  if (auto e = room.Read(elements)) return call.Fail(e);
  if (elements.empty()) return call.Return(FLDefaultValue(type));  // formulas know no empty arrays
  return FLIsArray(type) ? call.ReturnArray(elements) : call.Return(std::move(elements[0]));
}

bool CallUserFunction(FLCall& call) {
  const FLUserFunctionDef* function = FLUserFunctionLibraries::GetFunction(call.userFunction);
  if (!function || call.count != std::ssize(function->parameters))
    return call.Fail(error::badFormulaInstruction);

  FLCallMemory memory(function->library->TakesMarkedTexts());
  UFParameterBlock block{.structSize = sizeof block,
                         .result = {.numberRange = {}},
                         .functionIndex = call.userFunction,
                         .parameters = makeChain<UFParameter>(memory, size_t(call.count)),
                         .job = call.evaluation.host.GetUserFunctionState()};
  for (int i = 0; i < call.count; ++i)
    if (auto e = fillParameter(call[i], function->parameters[size_t(i)], block.parameters[i], memory))
      return call.Fail(e);
  const UFSizeQuery size = askForRoom(*function, block.parameters);
  const uint16_t textRoom = size.textLength == UFTextRoom ? memory.TextRoom() : size.textLength;
  const FLResultRoom room(function->result, size.elementCount, textRoom, memory, block);

  const int32_t code = function->library->CallFunction(*function, block);
  if (code == UFOk) return returnResult(call, function->result, room);
  if (code == UFUserError)
    return call.Fail(error::userFunctionMessage, function->library->ErrorRecovery(block, code));
  return call.Fail(FLUserFunctionLibraries::MapLibraryCode(code));
}

constexpr FLBuiltin kFunctions[] = {{.id = FLFunctionId::UserFunction,
                                     .check = CheckUserFunctionCall,
                                     .run = CallUserFunction,
                                     .textLength = EstimateUserFunctionResult}};

}  // namespace

std::span<const FLBuiltin> FLLibraryFunctions() {
  return kFunctions;
}

}  // namespace vr
