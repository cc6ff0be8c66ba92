// Formula functions that tell about the members of the cube that a report reads: {shop_Sales.Region} shows
// "Germany", and EssbaseAlias ({shop_Sales.Region}, "") is "Deutschland".
#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>

#include "formula/ufl/vrufl.h"
#include "framework/app/message.h"
#include "olap/outline/member_functions_api.h"
#include "platform/base/stored_text.h"
#include "platform/base/text.h"
#include "plugins/export/common/thread_safe.h"  // defines entries of the library
#include "plugins/olap/common/cube/texts.h"

namespace vr {
namespace {

// Every signature in kFunctions starts with the member as a string, which is what allows reading
// the first parameter unchecked.
const char* memberOf(const UFParameterBlock* call) {
  return call->parameters->value.text;
}

// Takes the text that an export has handed out. Null is the empty text.
int32_t returnText(UFParameterBlock* call, int32_t hasAnswer, char* text) {
  // The copy must come before the release, which ends the life of the export's text. The release
  // comes before the check of the answer, so that a text handed out with a refusal is freed too.
  const std::string copy = text ? text : "";
  DeleteUFLString(&text);
  if (!hasAnswer) return UFUserError;
  if (characterCount(fromStoredText(copy)) >= UFTextRoom) return UFStringTooLong;
  std::strcpy(call->result.text, copy.c_str());
  return UFOk;
}

// Formulas hold numbers times 100.
template <auto ask>
int32_t numberFunction(UFParameterBlock* call) {
  int16_t number = 0;
  if (!ask(call->job, memberOf(call), &number)) return UFUserError;
  // A generation of 3 goes into the result as 300.
  call->result.number = number * 100.0;
  return UFOk;
}

// The export is a template argument, so each one gets a plain function of its own, whose address
// can stand in kFunctions.
template <auto ask>
int32_t flagFunction(UFParameterBlock* call) {
  int16_t flag = 0;
  if (!ask(call->job, memberOf(call), &flag)) return UFUserError;
  call->result.boolean = flag != 0;
  return UFOk;
}

template <auto ask>
int32_t textFunction(UFParameterBlock* call) {
  // Null from the start, so returnText() has a defined pointer even if the export sets none.
  char* text = nullptr;
  const int32_t hasAnswer = ask(call->job, memberOf(call), &text);
  return returnText(call, hasAnswer, text);
}

int32_t ancestorFunction(UFParameterBlock* call) {
  // The number arrives times 100: 250 becomes 2.5 and then 2. It is limited before the conversion
  // to int16_t, since C++ leaves the conversion of a double outside the range undefined: 4000000
  // becomes 40000 and then 32767, and a negative number becomes 0.
  const double generation =
      std::clamp(std::trunc(call->parameters->next->value.number / 100), 0.0, double(INT16_MAX));
  char* text = nullptr;
  const int32_t hasAnswer = GetUFLAncestor(call->job, memberOf(call), int16_t(generation), &text);
  return returnText(call, hasAnswer, text);
}

// The second text goes to the export as the formula gave it, without a check here.
int32_t aliasFunction(UFParameterBlock* call) {
  char* text = nullptr;
  const int32_t hasAnswer =
      GetUFLEssbaseAlias(call->job, memberOf(call), call->parameters->next->value.text, &text);
  return returnText(call, hasAnswer, text);
}

// The type at the start of a signature must fit the field of the result that its function fills:
// number, boolean or text. The empty entry ends the list. The templates and examples below keep
// the same order, so a new function needs an entry at the same place in all three.
constexpr UF5Definition kFunctions[] = {
    {"string EssbaseAncestor(string, number)", ancestorFunction},
    {"number EssbaseGeneration(string)", numberFunction<GetUFLGeneration>},
    {"number EssbaseLevel(string)", numberFunction<GetUFLLevel>},
    {"number EssbaseConsolidationType(string)", numberFunction<GetUFLConsolidationType>},
    {"string EssbaseAlias(string, string)", aliasFunction},
    {"string EssbaseNativeName(string)", textFunction<GetUFLNativeName>},
    {"string EssbaseTag(string)", textFunction<GetUFLTag>},
    {"string EssbaseFormula(string)", textFunction<GetUFLFormula>},
    {"boolean EssbaseExpenseReporting(string)", flagFunction<GetUFLExpenseReporting>},
    {"boolean EssbaseSharedMember(string)", flagFunction<GetUFLSharedMember>},
    {"string EssbaseUDA(string)", textFunction<GetUFLUDA>},
    {},
};
// What is put into a formula, with gaps for the arguments. Null ends this list and the next.
constexpr const char* kTemplates[] = {
    "EssbaseAncestor (, )",       "EssbaseGeneration ()",   "EssbaseLevel ()", "EssbaseConsolidationType ()",
    "EssbaseAlias (, \"\")",      "EssbaseNativeName ()",   "EssbaseTag ()",   "EssbaseFormula ()",
    "EssbaseExpenseReporting ()", "EssbaseSharedMember ()", "EssbaseUDA ()",   nullptr,
};
constexpr const char* kExamples[] = {
    "EssbaseAncestor (member, generation)",
    "EssbaseGeneration (member)",
    "EssbaseLevel (member)",
    "EssbaseConsolidationType (member)",
    "EssbaseAlias (member, \"\")",
    "EssbaseNativeName (alias)",
    "EssbaseTag (member)",
    "EssbaseFormula (member)",
    "EssbaseExpenseReporting (member)",
    "EssbaseSharedMember (member)",
    "EssbaseUDA (member)",
    nullptr,
};

}  // namespace
}  // namespace vr

// C linkage keeps the names unmangled and default visibility exports them, so that the host can
// look them up by name.
#define VR_USER_FUNCTION_ENTRY extern "C" __attribute__((visibility("default")))

// The library keeps no state between calls apart from the last error text, so there is nothing to
// set up here or to release in UFTerminate().
VR_USER_FUNCTION_ENTRY int32_t UF5Initialize(int32_t) {
  return UFOk;
}
VR_USER_FUNCTION_ENTRY int32_t UFTerminate() {
  return UFOk;
}
VR_USER_FUNCTION_ENTRY uint16_t UFGetVersion() {
  return UFVersion5;
}
VR_USER_FUNCTION_ENTRY int32_t UFTakesMarkedTexts() {
  return 1;  // A member may have any name.
}
VR_USER_FUNCTION_ENTRY const UF5Definitions* UF5GetFunctionDefStrings() {
  // Static, because the caller gets a pointer that must outlive the call. The size is that of this
  // structure, not of the table of functions.
  static constexpr UF5Definitions kList = {sizeof kList, vr::kFunctions};
  return &kList;
}
VR_USER_FUNCTION_ENTRY const UFTexts* UFGetFunctionTemplates() {
  static constexpr UFTexts kList = {sizeof kList, vr::kTemplates};
  return &kList;
}
VR_USER_FUNCTION_ENTRY const UFTexts* UFGetFunctionExamples() {
  static constexpr UFTexts kList = {sizeof kList, vr::kExamples};
  return &kList;
}
VR_USER_FUNCTION_ENTRY const char* UFErrorRecovery(UFParameterBlock* call, int32_t) {
  // Holds the returned text until the next error on the same thread, so threads do not overwrite
  // each other's messages.
  static thread_local std::string text;
  // The member is decoded first and the finished message encoded as a whole, so the name is not
  // encoded twice.
  const std::string member = vr::fromStoredText(vr::memberOf(call));
  text = vr::toStoredText(vr::formatMessage(vr::cubeText::memberNotRead, {member}).value_or(""));
  return text.c_str();
}
// Nothing is kept for a job: each function passes the job of its call on to the export.
VR_USER_FUNCTION_ENTRY void UFStartJob(void*) {}
VR_USER_FUNCTION_ENTRY void UFEndJob(void*) {}
