/*
 * Runs formulas that call functions from two installed sample libraries and checks what comes
 * back. The fixture installs both libraries anew for each case and offers a host whose formulas
 * find the functions by name. The cases follow a call from compiling to evaluating: values pass in
 * and out, failures become messages, and text lengths are settled early. The last ones deal with
 * what outlives a single call: a counter that can be captured and put back, code whose library has
 * gone, and threads that share one library.
 */
#include <thread>

#include "formula/values/compare.h"
#include "formula/variables/user_function_state.h"
#include "framework/app/module_app.h"
#include "framework/app/server_thread.h"
#include "library_folder.h"
#include "support/formula_outcome.h"

using namespace vr;

namespace {

struct Host : TestHost {
  // Formulas run under this pointer, and the state test hands the same one to the libraries to
  // capture and restore. The text behind it comes out of Shown as "job one".
  void* GetUserFunctionState() override { return job; }
  char job[4] = "one";
};

struct WithSample : LibraryFolders {
  Library old = install("old_functions", "k7nold.so"), sample = install("sample_functions", "k7wsample.so");
  Host host;

  FLRunValue valueOf(const std::string& expression) {
    FLRunValue value;
    REQUIRE(runExpression(host.addFormula(expression), value) == 0);
    return value;
  }
};

// Kind and flags must agree before the contents are compared. Arrays and ranges are compared item
// by item through the same function, so an array of ranges is followed down to the bounds.
bool areSame(const FLRunValue& a, const FLRunValue& b) {
  if (FLTypeOfValue(a) != FLTypeOfValue(b) || a.flags() != b.flags()) return false;
  if (a.is(FLRunKind::Array) || a.is(FLRunKind::Range))
    return std::ranges::equal(a.items(), b.items(), areSame);
  return FLCompareValues(a, FLComparison::Equal, b, true) == true;
}

}  // namespace

TEST_CASE_FIXTURE(WithSample, "Every type passes to a library and back") {
  const struct {
    std::string type, a, b;
  } scalars[] = {
      {"Number", "-1.25", "1000"},
      {"Currency", "$0.5", "$12"},
      {"Boolean", "true", "false"},
      {"Date", "Date(1, 1, 1)", "Date(9999, 12, 31)"},
      {"Time", "Time(0, 0, 0)", "Time(23, 59, 59)"},
      {"DateTime", "#2001-03-15 14:05:30#", "#2001-03-16 01:02:03#"},
      {"String", "'Größe €'", "ReplicateString('ü', 254)"},
  };
  for (auto& [type, a, b] : scalars) {
    const std::pair<std::string, std::string> forms[] = {
        {"", a},
        {"Array", "[" + a + ", " + b + ", " + a + "]"},
        {"Range", a + " _to " + b},
        {"Range", "upTo_ " + b},
        {"RangeArray", "[" + a + " to_ " + b + ", upFrom " + b + ", " + a + " to " + a + "]"},
    };
    for (auto& [form, value] : forms) {
      // Skips both the ranges and the arrays of ranges, since "RangeArray" begins with "Range"
      // too.
      if (type == "Boolean" && form.starts_with("Range")) continue;
      const std::string call = "Echo" + type + form + "(" + value + ")";
      CAPTURE(call);
      CHECK(areSame(valueOf(call), valueOf(value)));
    }
  }
  CHECK(areSame(valueOf("AsCurrency([1 to 2, upTo 3])"), valueOf("[$1 to $2, upTo $3]")));
  CHECK(areSame(valueOf("WeekFrom(Date(2001, 3, 15))"), valueOf("Date(2001, 3, 15) to_ Date(2001, 3, 22)")));
}

TEST_CASE_FIXTURE(WithSample, "Calls give their results, or say what is wrong") {
  // One character more than a text may have. It comes from a field, and EchoString must refuse it
  // with a message.
  host.addField("long", FLRunValue::String(std::string(255, 'x')));
  // The second text is the result or the message of the failure, as outcomeOf gives both in the
  // same way.
  const std::pair<const char*, const char*> cases[] = {
      {"Shown(1.5, true, #1899-12-30 00:01#, '€', 1 to_ 2)",
       "2:150 5:1 24:2415018+60 7:80 8:100..200/1 job one"},
      {"numberVar n := 21; Twice(n)", "42"},
      {"EchoString('Ω')", "?"},
      {"dateVar range all; if Today in EchoDateRange(all) then 1", "1"},
      {"Join(Letters(3, 2))", "aa bb"},      // neither text has an end
      {"UBound(Letters(0, 1000))", "1000"},  // a failed query leaves the usual room
      {"UBound(Letters(3, 0))", "1"},
      {"Length(Endless)", "254"},

      {"Letters(3, 4)[1]", "A subscript must be between 1 and the size of the array."},
      {"Letters(2000, 2000)[1]", "The formula is too complex. Try simplifying it."},
      {"EchoString({long})", "A string can be at most 254 characters long."},
      {"Infinite", "Numeric overflow."},
      {"Year(RawDate(9999999))", "Dates must be between year 1 and year 9999."},
      {"Hour(RawTime(86400))", "Invalid date or time."},

      {"Answer(-1)", "The sample costs 5 €."},
      {"Twice(-1)", "Only positive numbers."},
      {"Answer(1)", "Memory full."},
      {"Answer(2)", "A string can be at most 254 characters long."},
      {"Answer(3)", "Division by zero."},
      {"Answer(4)", "A subscript must be between 1 and the size of the array."},
      {"Answer(5)", "A subscript must be between 1 and the length of the string."},
      {"Answer(6)", "Error in formula code.  Please contact Brenlow Software."},

      {"Twice(1, 2)", "Too many arguments have been given to this function."},
      {"Twice", "Not enough arguments have been given to this function."},
      {"Twice($1)", "A number is required here."},
      {"EchoCurrency(1)", "A currency amount is required here."},
      {"EchoDate('today')", "A date is required here."},
      {"'a' in EchoStringRange(1 to 2)", "A string is required here."},
      {"UBound(AsCurrency([1, 2]))", "A currency array is required here."},
      {"WhileReadingRecords; NextTicket", "This function cannot be used because it must be evaluated later."},
  };
  for (auto [text, expected] : cases) {
    CAPTURE(text);
    CHECK(outcomeOf(host.addFormula(text)) == expected);
  }
  // Basic finds the function though its name is written in small letters. The echoed array gives
  // its second element, 2, which is doubled to 4.
  CHECK(outcomeOf(host.addFormula("formula = twice(EchoNumberArray(Array(1, 2))(2))", FLSyntax::Basic)) ==
        "4");
}

TEST_CASE_FIXTURE(WithSample, "A library tells how long its texts can be") {
  host.addField("name", FLRunValue::String("Ana")).length = 31;
  host.addField("n", FLRunValue::Number(0));
  // The length is what the compiled formula reports, and seen is what the library logs meanwhile.
  // The constant 'abc' is announced with 4, one more than its letters, and the field with its own
  // 31 and "?" for its value. A wish for 300 ends at 255.
  const struct {
    const char* text;
    uint32_t length;
    const char* seen;
  } cases[] = {
      {"Sized('abc', 10, 1 to_ 2)", 10, "4:abc flags:2"},
      {"Sized({name}, 300, {n} to 2)", 255, "31:?"},
      {"Sized('', {n}, {n} to 2)", 255, "1:"},
      {"EchoString('abc')", 255, ""},
  };
  REQUIRE(FLUserFunctionLibraries::IsAvailable());
  for (auto& c : cases) {
    CAPTURE(c.text);
    // Drops what was logged before, so that the check below sees this formula alone.
    logOf(sample);
    TestFormula& formula = host.addFormula(c.text);
    REQUIRE(formula.Compile() == 0);
    CHECK(formula.length == c.length);
    CHECK(logOf(sample) == c.seen);
  }
}

TEST_CASE_FIXTURE(WithSample, "A function with a state goes on from where it is put back to") {
  TestFormula& formula = host.addFormula("NextTicket");
  CHECK(outcomeOf(formula) == "1");
  // The function needs print time, which is why "WhileReadingRecords; NextTicket" fails in the
  // calls above.
  CHECK(formula.compiled.properties.NeedsPrintTime);
  CHECK(formula.compiled.properties.AssignsGlobalOrShared);

  FLUserFunctionLibraries& libraries = host.GetUserFunctionLibraries();
  FLUserFunctionStates states;
  REQUIRE(libraries.StartJob(host.job) == 0);
  // Taken after ticket 1. The next two calls give 2 and 3, and putting the state back makes the
  // next ticket 2 again.
  REQUIRE(libraries.CaptureStates(host.job, states) == 0);
  CHECK(outcomeOf(formula) == "2");
  CHECK(outcomeOf(formula) == "3");
  REQUIRE(libraries.RestoreStates(host.job, states) == 0);
  CHECK(outcomeOf(formula) == "2");
}

TEST_CASE_FIXTURE(WithSample, "Code that outlives its library fails") {
  TestFormula& formula = host.addFormula("Twice(2)");
  // Compiled while the library is still there. With the library unloaded and its file removed,
  // evaluating must return an error, as the function can't be loaded again.
  REQUIRE(formula.Compile() == 0);
  FLUserFunctionLibraries::UnloadAll();
  removeFile(first / "k7nold.so");
  removeFile(first / "k7wsample.so");
  CHECK(formula.evaluate() == error::badFormulaInstruction);
}

TEST_CASE_FIXTURE(WithSample, "Threads take turns in a library that is not thread-safe") {
  QMModuleApp app;
  REQUIRE(EnableDLLServerThread() == 0);
  app.SetThreadSafe(true);
  // Each run has its own host but draws from the same counter. The loop from 2 to 200 takes 199
  // tickets and the last call one more, so a run takes 200.
  const auto drawTickets = [] {
    Host own;
    return outcomeOf(own.addFormula("numberVar i; for i := 2 to 200 do NextTicket; NextTicket"));
  };
  { std::jthread a(drawTickets), b(drawTickets); }
  // Both threads have been joined at the end of their block, with 400 tickets drawn. This third
  // run ends at 600 only if no ticket was lost or given twice.
  CHECK(drawTickets() == "600");
  FLUserFunctionLibraries::UnloadAll();
  DisableDLLServerThread();
  app.SetThreadSafe(false);
}
