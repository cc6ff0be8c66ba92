// A user function library with the old entries only, and with lists that do not quite agree. The variable
// OLD_FUNCTIONS_FAULT of the environment makes it worse.
#include <cstdlib>
#include <cstring>

#include "formula/ufl/vrufl.h"

namespace {

bool hasFault(const char* name) {
  const char* fault = std::getenv("OLD_FUNCTIONS_FAULT");
  return fault && !std::strcmp(fault, name);
}

// The doubled number is stored even when it is negative and the call answers UFUserError.
int32_t twice(UFParameterBlock* block) {
  block->result.number = 2 * block->parameters->value.number;
  return block->result.number < 0 ? UFUserError : UFOk;
}

// Twice and Verdopplé are the two entries that count. Each of the others lacks one thing: a known
// type, a template, a template in the same case, a function or an example. The empty entry ends
// the list.
const UFDefinition kEntries[] = {
    {"number Invalid(money)", twice},         {"number WithoutTemplate(number)", twice},
    {"number Twice(number)", twice},          {"number InOtherCase(number)", twice},
    {"number WithoutEntry(number)"},          {"number Verdoppl\xE9(number)", twice},
    {"number WithoutExample(number)", twice}, {},
};
// Templates belong to a function by name, examples to a template by position. Verdopplé is at 5
// among the entries but at 1 here, where its example is an empty text, which suffices.
// WithoutExample is at 5, where the examples have their closing null.
const char* const kTemplates[] = {"Invalid(!)",      "Verdoppl\xE9!",     "Twice (!)", "inothercase(!)",
                                  "WithoutEntry(!)", "WithoutExample(!)", nullptr};
const char* const kExamples[] = {"", "", "  = Twice (x)", "", "", nullptr};

const UFDefinitions definitions{sizeof definitions, kEntries};
// A size of 2 is too small to cover the pointer to the texts.
const UFTexts templates{sizeof templates, kTemplates}, examples{sizeof examples, kExamples},
    cut{2, kExamples};
int terminations = 0;

}  // namespace

extern "C" int Terminations() {
  return terminations;
}

int32_t UFInitialize() {
  // A fault turns into 1, which counts as a failure.
  return hasFault("initialize");
}
int32_t UFTerminate() {
  return ++terminations;
}
uint16_t UFGetVersion() {
  return hasFault("version") ? 0x0200 : UFVersionOld;
}
const UFDefinitions* UFGetFunctionDefStrings() {
  return &definitions;
}
const UFTexts* UFGetFunctionTemplates() {
  return hasFault("templates") ? nullptr : &templates;
}
const UFTexts* UFGetFunctionExamples() {
  return hasFault("examples") ? &cut : &examples;
}
const char* UFErrorRecovery(UFParameterBlock*, int32_t) {
  return "Only positive numbers.";
}
void UFStartJob(void*) {}
void UFEndJob(void*) {}
