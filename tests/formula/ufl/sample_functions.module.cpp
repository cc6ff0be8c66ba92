// A user function library as an outside author would write it. SampleLog tells what was called in it.
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <deque>
#include <string>
#include <vector>

#include "formula/ufl/vrufl.h"

namespace {

std::string logged;
// One counter for all jobs; UF5SaveState hands it out and UF5RestoreState overwrites it.
int32_t ticket = 0;

void note(const std::string& event) {
  logged += (logged.empty() ? "" : " ") + event;
}

// Reads the job as a C string, so whoever starts a job here must pass one, or null.
std::string jobName(void* job) {
  return job ? static_cast<const char*>(job) : "-";
}

// ---- EchoNumber, EchoDateRange, EchoStringRangeArray and so on answer their argument.

enum Scalar { Number, Boolean, Word, DateTime, Text };

// Copies count elements into room that the result must already have. For ranges the caller passes
// two per element, since both bounds lie side by side.
void copyElements(Scalar scalar, const UFValue& from, UFValue& to, int count) {
  for (int i = 0; i < count; ++i) switch (scalar) {
      case Number: to.numbers[i] = from.numbers[i]; break;
      case Boolean: to.booleans[i] = from.booleans[i]; break;
      case Word: to.dates[i] = from.dates[i]; break;
      case DateTime: to.dateTimes[i] = from.dateTimes[i]; break;
      case Text: std::strcpy(to.texts[i], from.texts[i]);
    }
}

// One instance serves all types that travel alike: Number also does currencies, Word does dates
// and times. Flags exist for ranges only, one per element, so three ranges mean three flags and
// six bounds. A single range has an element count of 0 but still one flag, hence the maximum with
// 1.
template <Scalar scalar>
int32_t echo(UFParameterBlock* block) {
  const UFParameter& given = *block->parameters;
  const int bounds = given.rangeFlags ? 2 : 1;
  if (given.rangeFlags)
    std::copy_n(given.rangeFlags, std::max<int>(given.elementCount, 1), block->rangeFlags);
  block->elementCount = given.elementCount;
  // A count of 0 means a single value or range, which is assigned whole. Texts are instead copied
  // into the room of the result, and a single text goes through textRange[0].
  if (given.elementCount)
    copyElements(scalar, given.value, block->result, bounds * given.elementCount);
  else if (scalar == Text)
    for (int i = 0; i < bounds; ++i) std::strcpy(block->result.textRange[i], given.value.textRange[i]);
  else
    block->result = given.value;
  return UFOk;
}

// ---- Functions that show what crosses

int32_t shown(UFParameterBlock* block) {
  // Parameters form a chain in the order of the definition; this walks the five that Shown
  // declares.
  const UFParameter *amount = block->parameters, *truth = amount->next, *when = truth->next;
  const UFParameter *text = when->next, *range = text->next;
  // Prints types as numbers and the first byte of the text in hexadecimal, which shows the
  // encoding in which texts arrive.
  std::snprintf(block->result.text, UFTextRoom, "%d:%g %d:%d %d:%d+%d %d:%02X %d:%g..%g/%d job %s%s",
                amount->type, amount->value.number, truth->type, truth->value.boolean, when->type,
                when->value.dateTime.day, when->value.dateTime.seconds, text->type,
                uint8_t(text->value.text[0]), range->type, range->value.numberRange[0],
                range->value.numberRange[1], *range->rangeFlags, jobName(block->job).c_str(),
                range->next ? " and more" : "");
  // Both sides must agree on the size of the blocks, or the call fails.
  return block->structSize == sizeof *block && range->structSize == sizeof *range ? UFOk : UFUserError;
}

int32_t weekFrom(UFParameterBlock* block) {
  block->result.dateRange[0] = block->parameters->value.date;
  // Seven days: from day 10 the bounds are 10 and 17, and with the upper one excluded the last day
  // is 16.
  block->result.dateRange[1] = block->parameters->value.date + 7;
  *block->rangeFlags = UFUpperExcluded;
  return UFOk;
}

// Numbers cross the border as hundredths, so 3 arrives as 300. Fractions are cut off.
int wholeArgument(const UFParameter* parameter) {
  return int(parameter->value.number / 100);
}

// The argument becomes the return code itself, and the result is left alone.
int32_t answer(UFParameterBlock* block) {
  return wholeArgument(block->parameters);
}

// Serves RawDate and RawTime alike and passes any whole number on, whether or not it is a date or
// time.
int32_t rawWord(UFParameterBlock* block) {
  block->result.date = wholeArgument(block->parameters);
  return UFOk;
}

int32_t infinite(UFParameterBlock* block) {
  block->result.number = __builtin_inf();
  return UFOk;
}

int32_t endless(UFParameterBlock* block) {
  // Fills the room to its last byte without a closing zero, so the reader has to stop by itself.
  std::memset(block->result.text, '\x80', UFTextRoom);
  return UFOk;
}

// Letters(room, count) asks for room for some texts of three bytes, fills it all, and claims a count.
int32_t letters(UFParameterBlock* block) {
  // On entry the count is the room that lettersSize asked for. Letters(2, 5) writes aaa and bbb,
  // without closing zeros, and then claims five.
  for (int i = 0; i < block->elementCount; ++i) std::memset(block->result.texts[i], 'a' + i % 26, 3);
  block->elementCount = uint16_t(wholeArgument(block->parameters->next));
  return UFOk;
}

int32_t lettersSize(UFSizeQuery* query) {
  query->textLength = 3;
  // While a formula is compiled the arguments are not looked at, and the length of a text is all
  // that is told. Later the first argument gives the count, and 0 is answered as being out of
  // memory.
  if (query->when == UFWhileCompiling) return UFOk;
  query->elementCount = uint16_t(wholeArgument(query->parameters));
  return query->elementCount ? UFOk : UFOutOfMemory;
}

// Sized(text, length, range) has that length where it is known.
int32_t sizedSize(UFSizeQuery* query) {
  const UFArgument *text = query->arguments, *length = text->next, *range = length->next;
  // Logs the length of the text and its value, or a question mark where the value is not known
  // yet; the flags follow if the range has them.
  note(std::to_string(text->textLength) + ":" + (text->state == UFValueKnown ? text->value.text : "?"));
  if (range->rangeFlags) note("flags:" + std::to_string(*range->rangeFlags));
  query->textLength = uint16_t(length->value.number / 100);
  return length->state == UFValueKnown ? UFOk : UFUserError;
}

int32_t nextTicket(UFParameterBlock* block) {
  // Counts first, so the first ticket is 1, passed as 100.
  block->result.number = 100.0 * ++ticket;
  return UFOk;
}

// Holds the texts and the three lists that point into them. The texts are in a deque because it
// leaves its elements in place as it grows; in a vector short strings would move and the pointers
// would dangle.
struct Lists {
  std::deque<std::string> texts;
  std::vector<UF5Definition> definitions;
  std::vector<const char*> templates, examples;

  // Adds to all three lists at once, which keeps template and example at the same position.
  // Number, EchoNumber and (number) give a definition, the template EchoNumber(!) and an example
  // that starts with an equals sign.
  void add(const std::string& result, const std::string& name, const std::string& parameters,
           UF5Definition entry) {
    entry.text = texts.emplace_back(result + " " + name + parameters).c_str();
    definitions.push_back(entry);
    templates.push_back(texts.emplace_back(name + "(!)").c_str());
    examples.push_back(texts.emplace_back(" = " + name + parameters).c_str());
  }

  // Number gives EchoNumber, EchoNumberArray, EchoNumberRange and EchoNumberRangeArray. Boolean
  // stops after the array, as it has no ranges.
  void addEchoes(const std::string& type, UFFunction function) {
    const auto one = [&](const std::string& suffix, const std::string& form) {
      add(form, "Echo" + type + suffix, "(" + form + ")", {.function = function});
    };
    one("", type);
    one("Array", "array(" + type + ")");
    if (type == "Boolean") return;
    one("Range", "range(" + type + ")");
    one("RangeArray", "rangeArray(" + type + ")");
  }

  Lists() {
    addEchoes("Number", echo<Number>);
    addEchoes("Currency", echo<Number>);
    addEchoes("Boolean", echo<Boolean>);
    addEchoes("Date", echo<Word>);
    addEchoes("Time", echo<Word>);
    addEchoes("DateTime", echo<DateTime>);
    addEchoes("String", echo<Text>);
    add("rangeArray(currency)", "AsCurrency", "(rangeArray(number=>currency))", {.function = echo<Number>});
    add("string", "Shown", "(number=>currency, boolean, dateTime, string, range(number))",
        {.function = shown});
    add("range(date)", "WeekFrom", "(date)", {.function = weekFrom});
    add("number", "Answer", "(number)", {.function = answer});
    add("date", "RawDate", "(number)", {.function = rawWord});
    add("time", "RawTime", "(number)", {.function = rawWord});
    add("number", "Infinite", "", {.function = infinite});
    add("string", "Endless", "", {.function = endless});
    add("array(string)", "Letters", "(number, number)", {.function = letters, .resultSize = lettersSize});
    add("string", "Sized", "(string, number, range(number))", {.function = endless, .resultSize = sizedSize});
    // The mark keepsState is what has the library's state captured with a job; no other function
    // here sets it.
    add("number", "NextTicket", "", {.function = nextTicket, .printTime = 1, .keepsState = 1});
    // Readers get no count, so an empty definition and two null pointers end the lists.
    definitions.push_back({});
    templates.push_back(nullptr);
    examples.push_back(nullptr);
  }
};

// Must stand before the structures below, which take the addresses of its finished lists when they
// are initialized. Being constant, the lists cannot move afterwards.
const Lists lists;
const UF5Definitions definitions{sizeof definitions, lists.definitions.data()};
const UFTexts templates{sizeof templates, lists.templates.data()},
    examples{sizeof examples, lists.examples.data()};

}  // namespace

extern "C" const char* SampleLog() {  // since it was last asked
  // Keeps the text alive after the log is cleared; the pointer holds until the next call.
  static std::string told;
  told = logged;
  logged.clear();
  return told.c_str();
}

int32_t UFInitialize() {
  // Notes another word than the newer initializer, so that the log tells which one was called.
  note("old-initialize");
  return UFOk;
}
int32_t UF5Initialize(int32_t version) {
  note("initialize:" + std::to_string(version));
  return UFOk;
}
int32_t UFTerminate() {
  note("terminate");
  return UFOk;
}
uint16_t UFGetVersion() {
  return UFVersionOld;
}
const UF5Definitions* UF5GetFunctionDefStrings() {
  return &definitions;
}
const UFTexts* UFGetFunctionTemplates() {
  return &templates;
}
const UFTexts* UFGetFunctionExamples() {
  return &examples;
}
const char* UFErrorRecovery(UFParameterBlock*, int32_t) {
  return "The sample costs 5 \x80.";
}
void UFStartJob(void* job) {
  note("start:" + jobName(job));
}
void UFEndJob(void* job) {
  note("end:" + jobName(job));
}
// Hands out the address of the counter, not a copy, so the bytes change with the next ticket. A
// null job gets an error code, though state and size are set.
int32_t UF5SaveState(void* job, const void** state, uint32_t* size) {
  *state = &ticket;
  *size = sizeof ticket;
  return job ? UFOk : UFDivisionByZero;
}
int32_t UF5RestoreState(void* job, const void* state) {
  // A null state leaves the counter as it is and is answered with an error.
  if (state) std::memcpy(&ticket, state, sizeof ticket);
  return state ? UFOk : UFUserError;
}
