// Where the record reader stands.
#include "formula/builtins/builtin.h"
#include "formula/builtins/call.h"
#include "formula/compile/calls.h"

namespace vr {
namespace {

// The method is a template argument, so each instantiation is a plain function that fits a row's
// run pointer.
template <bool (FLFormulaInterface::*question)()>
bool ask(FLCall& call) {
  return call.ReturnBoolean((call.evaluation.host.*question)());
}

// Result and check are fixed here, so a function added through this helper gives a Boolean and is
// held to the same check as the others.
constexpr FLBuiltin row(FLFunctionId id, bool (*run)(FLCall&)) {
  return {.id = id, .result = FLValueType::Boolean, .check = check::recordPosition, .run = run};
}

constexpr FLBuiltin kRecordsFunctions[] = {
    row(FLFunctionId::InRepeatedGroupHeader, ask<&FLFormulaInterface::IsInRepeatedGroupHeader>),
    row(FLFunctionId::OnFirstRecord, ask<&FLFormulaInterface::IsOnFirstRecord>),
    row(FLFunctionId::OnLastRecord, ask<&FLFormulaInterface::IsOnLastRecord>),
};

}  // namespace

std::span<const FLBuiltin> FLRecordFunctions() {
  return kRecordsFunctions;
}

}  // namespace vr
