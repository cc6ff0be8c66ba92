/*
 * Compiles formulas against a test host and runs them, checking results, errors and the limits of
 * the machine. A test sets up fields, compiles, evaluates and then reads the stored result;
 * changing a field between two evaluations plays the part of moving to another record. The host
 * owns the formulas, fields and global variables, so formulas on one host can affect each other.
 * Two cases work on the instruction bytes directly, decoding them or running made-up ones.
 */
#include <doctest/doctest.h>

#include "formula/error.h"
#include "formula/run/code.h"
#include "support/formula_host.h"

using namespace vr;
using Op = FLOpcode;

namespace {

// The returned formula belongs to the host and must not be used after it.
TestFormula& compiled(TestHost& host, std::string text, FLFormulaKind kind = FLFormulaKind::Named) {
  TestFormula& formula = host.addFormula(std::move(text), FLSyntax::Vantrel, kind);
  REQUIRE(formula.Compile().value == 0);
  return formula;
}

// Evaluates anew on each call, so two calls count as two records for variables that last.
FLRunValue resultOf(TestFormula& formula) {
  REQUIRE(formula.evaluate().value == 0);
  return formula.GetResult();
}

FLRunValue resultOf(TestHost& host, std::string text) {
  return resultOf(compiled(host, std::move(text)));
}

// Record selection goes through EvaluateCondition, which yields a plain bool and takes the
// letter-case rule as an argument.
bool selects(TestHost& host, std::string text) {
  bool result = false;
  TestFormula& formula = compiled(host, std::move(text), FLFormulaKind::RecordSelection);
  REQUIRE(host.GetEvaluatorHolder().EvaluateCondition(formula, host.caseSensitive, result).value == 0);
  return result;
}

std::string repeated(std::string_view text, int times) {
  std::string result;
  while (times--) result += text;
  return result;
}

FLRunValue number(double amount) {
  return FLRunValue::Number(FLValueScale(amount));
}

}  // namespace

TEST_CASE("Code can be read instruction by instruction") {
  TestHost host;
  TestField& size = host.addField("size", number(2));
  const FLCode& code = *compiled(host, "{size} in [1, 2, 3] and Abs({size}) >= 1").compiled.code;
  std::vector<FLInstruction> read;
  std::vector<Op> opcodes;
  // Instructions differ in length, so next, the offset behind the one just read, is the only way
  // forward.
  for (uint32_t at = 0; at < code.size(); at = read.back().next) {
    read.push_back(code.Decode(at));
    opcodes.push_back(read.back().opcode);
  }
  // Stops here on a mismatch, because the checks below index into the list. The and is made of
  // jumps: if the first test is false, JumpIfFalse skips the second and lands on PushBoolean;
  // otherwise Jump passes over that. The >= is LessNumber followed by Not.
  REQUIRE(opcodes == std::vector{Op::PushFieldValue, Op::PushNumber, Op::PushNumber, Op::PushNumber,
                                 Op::MakeArray, Op::InNumberArray, Op::JumpIfFalse, Op::PushFieldValue,
                                 Op::CallFunction, Op::PushNumber, Op::LessNumber, Op::Not, Op::Jump,
                                 Op::PushBoolean, Op::End});
  CHECK(read[0].field == &size);
  CHECK(read[2].constant->amount() == 2);
  CHECK(read[4].count == 3);
  CHECK(read[6].target == read[12].next);
  CHECK((read[8].function == FLFunctionId::Abs && read[8].count == 1));
}

TEST_CASE("What is no instruction, or no function that runs, is refused") {
  const std::vector<uint8_t> codes[] = {
      {58, 0}, {152, 0}, {uint8_t(Op::CallFunction), uint8_t(FLFunctionId::vrPi), 0, 0, 0, 0, 0, 0}};
  TestHost host;
  for (const auto& bytes : codes) {
    std::vector<FLRunValue> values;
    // The 12 passed in has to come back as the position of the error.
    CHECK(host.GetEvaluatorHolder().RunCode(host.addFormula(""), FLCode{bytes}, true, 12, values) ==
          error::badFormulaInstruction);
    CHECK(FLFormulaErrorInfo::FindInChain(QMGetCurrentError())->position() == 12);
  }
}

// The same four bytes of -5 are read at each width, signed or not. One unsigned byte gives 256 - 5
// = 251, two give 65536 - 5 = 65531.
TEST_CASE("Whole-number fields of every width are numbers") {
  const struct {
    FieldType type;
    double amount;
  } cases[] = {{FieldType::Int8s, -5},     {FieldType::Int8u, 251}, {FieldType::Int16s, -5},
               {FieldType::Int16u, 65531}, {FieldType::Int32s, -5}, {FieldType::Int32u, 4294967291}};
  for (auto [type, amount] : cases) {
    TestHost host;
    host.addField("f", type).values[TestField::Current] = {makeRef<TestValue>(ValueBytes::Of(int32_t{-5}))};
    CHECK(resultOf(host, "{f}").amount() == amount);
  }
}

TEST_CASE("The records before and behind can be read") {
  TestHost host;
  TestField& field = host.addField("f", number(5));
  field.set(number(3), TestField::Previous);
  CHECK(resultOf(host, "{f} - Previous({f})").amount() == 2);
  CHECK(resultOf(host, "NextIsNull({f}) and not PreviousIsNull({f})").boolean());
  // No next value was set, so the result is null, which tests as false.
  CHECK(!resultOf(host, "Next({f})"));
}

TEST_CASE("The host says where the reader stands") {
  struct Host : TestHost {
    bool IsOnLastRecord() override { return true; }
  } host;
  CHECK(resultOf(host, "OnLastRecord and not OnFirstRecord and not InRepeatedGroupHeader").boolean());
}

TEST_CASE("A condition is true without code, and false for a field without a value") {
  TestHost host;
  host.addField("none", FieldType::Number);
  host.addField("name", FLRunValue::String("Ana"));
  CHECK(selects(host, ""));
  // The null spreads through the comparison and the not, and a null condition selects nothing.
  CHECK(!selects(host, "not ({none} > 0)"));
  CHECK(selects(host, "{name} uda 'east'"));
  CHECK(selects(host, "not ({name} uda ['east', 'west'])"));
}

// Each text matches only if case is ignored, Ä and ä included, so the outcome must be the opposite
// of the flag. The range from 'änne' to 'änne' holds a single word.
TEST_CASE("Letter case counts only when the evaluation says so") {
  for (const char* text : {"{name} = 'ÄNNE'", "{name} like 'ä*E'", "{name} startsWith 'äN'", "'NN' in {name}",
                           "{name} in ['x', 'änne']", "{name} in 'änne' to 'änne'"})
    for (bool caseSensitive : {false, true}) {
      CAPTURE(text);
      TestHost host;
      host.caseSensitive = caseSensitive;
      host.addField("name", FLRunValue::String("Änne"));
      CHECK(selects(host, text) == !caseSensitive);
    }
}

TEST_CASE("Global variables last from record to record, local ones do not") {
  TestHost host;
  TestFormula& formula =
      compiled(host, "global numberVar g; local numberVar l; g := g + 10; l := l + 1; g + l");
  // The first run gives g = 10 and l = 1. The second gives g = 20, but l starts over and is 1
  // again, hence 21.
  CHECK(resultOf(formula).amount() == 11);
  CHECK(resultOf(formula).amount() == 21);
  // Another formula on the same host sees the g that the first one left.
  CHECK(resultOf(host, "numberVar g").amount() == 20);
}

TEST_CASE("A text result is cut to the length of its field, between characters") {
  TestHost host;
  TestField& field = host.addField("f", FLRunValue::String(repeated("ä", 20)));
  field.length = 11;
  TestFormula& formula = compiled(host, "{f}");
  // The 10 letters left take 20 bytes in UTF-8, so the length of 11 is not a count of those bytes.
  CHECK(resultOf(formula).text() == repeated("ä", 10));
  CHECK(valueText(formula.GetResultData()) == repeated("ä", 10));
}

TEST_CASE("An error keeps the last result; a null, or a failure without a message, does not") {
  TestHost host;
  TestField& field = host.addField("f", number(4));
  TestFormula& formula = host.addFormula("DefaultAttribute / {f}", FLSyntax::Vantrel, FLFormulaKind::Format);
  formula.type = FieldType::Number;
  REQUIRE(!formula.Compile());
  const FLSources eight{number(8)};

  // DefaultAttribute is the 8 handed in, so the result is 8 / 4 = 2, which has to survive the
  // failed division below.
  CHECK(!formula.evaluate(eight));
  field.set(number(0));
  CHECK(formula.evaluate(eight) == error::divisionByZero);
  CHECK(formula.GetResult().amount() == 2);
  // Without a source for DefaultAttribute no error is returned, although {f} is still 0, and the
  // old 2 gives way to null.
  CHECK(!formula.evaluate());
  CHECK(!formula.GetResult());
}

// doctest runs the case from the top for each SUBCASE, so each change meets a freshly compiled
// formula. The changes come after compiling, and the running code has to notice them.
TEST_CASE("A field that cannot be read fails the formula that names it") {
  TestHost host;
  TestField& field = host.addField("f", number(4));
  TestFormula& formula = compiled(host, "{f} + 1");
  ErrorCode expected = error::badFormulaInstruction;
  SUBCASE("its bytes cannot be had") {
    static_cast<TestValue&>(*field.values[TestField::Current][0]).failure = expected = error::endOfFile;
  }
  SUBCASE("it has another type by now") {
    field.type = FieldType::String;
  }
  SUBCASE("it was deleted") {
    host.fields.erase(host.fields.begin());
  }
  CHECK(formula.evaluate() == expected);
  CHECK(FLFormulaErrorInfo::FindInChain(QMGetCurrentError())->formula() == &formula);
}

TEST_CASE("Code holds its fields for as long as it lives") {
  TestHost host;
  TestField& field = host.addField("f", number(4));
  TestFormula& formula = compiled(host, "{f} + {f}");
  // The code holds a field once however often the text names it, and the uses counted by the tree
  // have ended with the tree.
  CHECK((field.holds == 1 && field.uses == 0));
  formula.MarkStale();
  CHECK(field.holds == 0);
}

TEST_CASE("Alerts are evaluated inside the formula that asks for them") {
  TestHost host;
  TestField& stock = host.addField("stock", number(3));
  TestAlert& alert = host.addAlert("low");
  alert.defaultMessage = "Order more";
  TestFormula& formula =
      compiled(host, "'<' + (if IsAlertTriggered('low') then '!') + AlertMessage('low') + '>'");
  // The alert has no condition yet, so it is not triggered and both parts give empty text.
  CHECK(resultOf(formula).text() == "<>");

  // Both compile on first use, and folding 2 + 3 runs code of its own.
  alert.condition =
      &host.addFormula("12 / {stock} < 2 + 3", FLSyntax::Vantrel, FLFormulaKind::AlertCondition);
  // 12 / 3 = 4 is less than 5, so the alert is triggered and its default message used.
  CHECK(resultOf(formula).text() == "<!Order more>");
  alert.message =
      &host.addFormula("DefaultAttribute + ' now'", FLSyntax::Vantrel, FLFormulaKind::AlertMessage);
  alert.message->length = kFLAnyTextLength;
  CHECK(resultOf(formula).text() == "<!Order more now>");

  stock.set(number(1));
  CHECK(resultOf(formula).text() == "<>");
  stock.set(number(0));
  CHECK(formula.evaluate() == error::divisionByZero);
  // The error names the condition that failed, not the formula that asked.
  CHECK(FLFormulaErrorInfo::FindInChain(QMGetCurrentError())->formula() == alert.condition);
  // Switched off, the alert no longer evaluates its condition, so the stock of 0 does no harm.
  alert.enabled = false;
  CHECK(resultOf(formula).text() == "<>");
  CHECK(!resultOf(host, "IsAlertEnabled('low')").boolean());
}

TEST_CASE("Formulas may lie 500 deep in each other") {
  TestHost host;
  host.addField("@0", number(0));
  std::vector<TestFormula*> chain;
  for (int i = 1; i <= 501; ++i) {
    chain.push_back(&host.addNamedFormula("@" + std::to_string(i), "1 + {@" + std::to_string(i - 1) + "}"));
    REQUIRE(!chain.back()->Compile());
  }
  // chain[500] is @501, one level too many. It compiles like the others, as depth counts only when
  // formulas run. @500 is evaluated afterwards to show that the failure left no levels behind.
  CHECK(chain[500]->evaluate() == error::formulaTooComplex);
  CHECK(resultOf(*chain[499]).amount() == 500);
}

TEST_CASE("The stack holds 1010 values") {
  TestHost host;
  host.addField("f", number(1));
  const auto list = [](int items) {
    return repeated("{f},", items - 1) + "{f}";
  };
  // The 999 outer values wait on the stack while the inner list is built, so 999 + 11 = 1010 fit
  // and one more does not. Every value is 1, so the sum equals the count.
  const auto nested = [&](int inner) {
    return "Sum([" + list(999) + ", Sum([" + list(inner) + "])])";
  };
  CHECK(resultOf(host, nested(11)).amount() == 1010);
  CHECK(compiled(host, nested(12)).evaluate() == error::formulaTooComplex);
}

TEST_CASE("A parameter may have more values than the stack holds") {
  TestHost host;
  std::vector<FLRunValue> numbers, ranges;
  for (int i = 1; i <= 5000; ++i) {
    numbers.push_back(number(i));
    // The ranges leave gaps: the last is 50000 to 50005, so 50003 is inside and 50006 in none.
    ranges.push_back(FLMakeRange(number(10 * i), number(10 * i + 5), RangeBothIncluded));
  }
  host.addField("?Numbers", FLRunValue::Array(numbers));
  host.addField("?Ranges", FLRunValue::Array(ranges));
  CHECK(resultOf(host, "5000 in {?Numbers} and not (5001 in {?Numbers})").boolean());
  CHECK(resultOf(host, "50003 in {?Ranges} and not (50006 in {?Ranges})").boolean());
}

TEST_CASE("An exit drops more values than one instruction can") {
  TestHost host;
  // The exit happens with 600 array items on the stack. They must go, but the 5 pushed before the
  // loop must stay for 5 + 2.
  CHECK(resultOf(host, "5 + (while true do [" + repeated("1,", 600) + "(exit while; 1)]; 2)").amount() == 7);
}

TEST_CASE("Chains as long as a text can be are encoded and run") {
  TestHost host;
  host.addField("f", number(1));
  CHECK(resultOf(host, repeated("{f}+", 16000) + "0").amount() == 16000);
  CHECK(resultOf(host, "numberVar a;" + repeated("a:=a+1;", 9000) + "a").amount() == 9000);
  // {f} is 1, so each of the 3000 conditions fails and control runs through the whole chain to the
  // last else.
  CHECK(resultOf(host, repeated("if {f}=0 then 1 else ", 3000) + "2").amount() == 2);
}
