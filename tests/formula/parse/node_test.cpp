/*
 * Exercises what is done with a tree after parsing: counting field uses, splitting lists and
 * folding constants in place. Date texts are read under different regions, because folding a date
 * call has to give what the running formula would. The last case builds a chain of error records
 * by hand and checks which formula and position are found in it.
 */
#include "support/region.h"
#include "tree_text.h"
#include "values/date_text.h"

using namespace vr;
using namespace vr::trees;

TEST_CASE("A tree uses a field once for each node that names it") {
  // The second text is refused at its end, yet the two uses remain until parsed.tree is dropped,
  // so a failed Parse can leave a partial tree that holds fields.
  for (const char* text : {"{a.b} + {a.b}", "{a.b} + {a.b} + ("}) {
    Parsed parsed(text);
    const TestField& field = *parsed.host.fields[0];
    CHECK(field.uses == 2);
    parsed.tree = nullptr;
    CHECK(field.uses == 0);
  }
}

TEST_CASE("Lists have no item, one, or cells") {
  for (const Case& c :
       {Case{"Rnd", ""}, {"Rnd(1 + 2)", "(+ 1 2) "}, {"Rnd(1, [2, 3], 4)", "1 (array (, 2 3)) 4 "}}) {
    Parsed parsed(c.text);
    // Taken by reference, because FLSplitList returns pointers to the owning pointers, and a
    // single item has no list cell to own it.
    FLNodePtr& list = parsed.tree->right;
    std::string items, slots;
    for (const FLParseNode* item : FLListItems(list.get())) items += textOf(item) + " ";
    for (FLNodePtr* slot : FLSplitList(list)) slots += textOf(slot->get()) + " ";
    CHECK(items == c.expected);
    CHECK(slots == c.expected);
    CHECK(FLCountList(list.get()) == FLSplitList(list).size());
  }
}

// An empty expectation means that nothing folds and the node stays unchanged. Whole numbers fold
// up to 2147483647, and ranges only with both bounds whole and included. In 36965.75 the whole
// part is the day 2001-03-15 and .75 is 18:00; CDate drops the fraction, CTime the day. CDateTime
// takes one, three or six arguments here, not five.
TEST_CASE("Literals fold into whole numbers, dates and times, or stay as they are") {
  const Case cases[] = {
      {"3", "3i"},
      {"2147483647", "2147483647i"},
      {"2147483648", ""},
      {"2.5", ""},
      {"1 to 5", "1i..5i"},
      {"1 to 5.5", ""},
      {"1 _to 5", ""},
      {"CDate(2000, 2, 29)", "#2000-02-29#"},
      {"CDate(2000, 2, 30)", ""},
      {"CDate(2000, 13, 1)", ""},
      {"CDate(10000, 1, 1)", ""},
      {"CDate(0, 0, 0)", "#-#"},
      {"CDate(36965.75)", "#2001-03-15#"},
      {"CDate(3000000)", ""},
      {"CDate('3/15/2001')", "#2001-03-15#"},
      {"CDate('14:05')", "#-#"},
      {"CDate(#3/15/2001 14:05#)", "#2001-03-15#"},
      {"CDate({a.b})", ""},
      {"CTime(3000000.5)", "#12:00:00#"},
      {"CTime('2:05 PM')", "#14:05:00#"},
      {"CTime(23, 59, 59)", "#23:59:59#"},
      {"CTime(24, 0, 0)", ""},
      {"CDateTime(36965.75)", "#2001-03-15 18:00:00#"},
      {"CDateTime(2001, 3, 15)", "#2001-03-15 0:00:00#"},
      {"CDateTime(2001, 3, 15, 14, 5, 30)", "#2001-03-15 14:05:30#"},
      {"CDateTime(2001, 3, 15, 14, 5)", ""},
      {"CDateTime", ""},
      {"Abs(1)", ""},
  };
  for (const auto& c : cases) {
    CAPTURE(c.text);
    Parsed parsed(c.text);
    FLParseNode& node = *parsed.tree;
    // Folding rewrites the node itself, so the text is taken beforehand.
    const std::string before = parsed.text();
    CHECK((node.FoldInteger() || node.FoldIntegerRange() || node.FoldDateCall()) == !c.expected.empty());
    CHECK(parsed.text() == (c.expected.empty() ? before : c.expected));
  }

  const UserRegion german("de_DE");  // as the function reads the text when the formula runs
  Parsed inGermany("CDate('3.4.2001')");
  CHECK(inGermany.tree->FoldDateCall());
  CHECK(inGermany.text() == "#2001-04-03#");

  Parsed joined("CDateTime(CDate(2001, 3, 15), CTime(14, 5, 30))");
  // Arguments must fold before the call around them, so the work is done in the second function,
  // after the children. It returns true even when nothing folds, to let the walk go on.
  FLWalkTree(
      joined.tree, [](FLNodePtr&) { return FLWalk::Children; },
      [](FLNodePtr& node) { return node->FoldDateCall() || true; });
  CHECK(joined.text() == "#2001-03-15 14:05:30#");
  CHECK(joined.tree->type == FLValueType::DateTime);
}

// The region decides the order of day and month: 3/4 is March 4 in en_US, 3.4. is April 3 in
// de_DE. Two-digit years turn at 30: 29 is 2029, 30 is 1930.
TEST_CASE("Dates and times as people write them") {
  using enum FLDateTextMode;
  const struct {
    const char *region, *text;
    FLDateTextMode mode;
    const char* expected;
  } cases[] = {
      {"en_US", "3/4/2001 2:05 pm", DateAndTime, "#2001-03-04 14:05:00#"},
      {"de_DE", "3.4.2001 14:05", DateAndTime, "#2001-04-03 14:05:00#"},
      {"de_DE", "2001-03-04", DateAndTime, "#2001-03-04 0:00:00#"},
      {"de_DE", "4. März 2001", DateAndTime, "#2001-03-04 0:00:00#"},
      {"en_US", "1/1/29", DateAndTime, "#2029-01-01 0:00:00#"},
      {"en_US", "1/1/30", DateAndTime, "#1930-01-01 0:00:00#"},
      {"en_US", "12/29/1899 6:00", DateAndTime, "#1899-12-29 6:00:00#"},
      {"en_US", "3/4/2001 14:05", DateOnly, "#2001-03-04 0:00:00#"},
      {"en_US", "3/4/2001 14:05", TimeOnly, "#- 14:05:00#"},
      {"en_US", "12:00 am", DateOnly, "#- 0:00:00#"},
      {"en_US", "", DateAndTime, ""},
      {"en_US", "25:00", TimeOnly, ""},
      {"en_US", "soon", DateAndTime, ""},
  };
  for (const auto& c : cases) {
    CAPTURE(c.text);
    const UserRegion region(c.region);
    const auto when = FLParseDateTime(c.text, c.mode, LOCALE_USER_DEFAULT);
    CHECK((when ? textOf(FLRunValue::DateTime(*when)) : "") == c.expected);
  }
  // Only the day is negative: -1 is 1899-12-29, and .25 still counts forward to 6:00.
  CHECK(textOf(FLRunValue::DateTime(FLDateTimeOfDays(-1.25).value())) == "#1899-12-29 6:00:00#");
  CHECK(!FLDateTimeOfDays(1e300));
}

TEST_CASE("An error knows its formula, its place and its cause") {
  TestHost host;
  TestFormula &inner = host.addFormula("While 1\n", FLSyntax::Basic), &outer = host.addFormula(""),
              &other = host.addFormula("");
  FLNodePtr tree;
  const ErrorCode cause = FLFormulaObject(host).Parse(inner, tree);
  CHECK(QMGetCurrentError()->GetMessage() == "The keyword 'Wend' is missing.");
  CHECK(FLFormulaErrorInfo::ReportError(error::notSupported, &outer, 70000, cause) == error::notSupported);
  // This record names no formula, so the searches below have to look past it.
  static_cast<void>(QMSetError(error::notImplemented, error::notSupported));

  const QMErrorInfoPtr chain = QMGetCurrentError();
  CHECK(FLFormulaErrorInfo::FindInChain(chain, &outer)->position() == 70000);
  CHECK(FLFormulaErrorInfo::FindInChain(chain, &inner)->position() == 8);
  // A formula that is not in the chain gets the record of the innermost one, where the trouble
  // began.
  CHECK(FLFormulaErrorInfo::FindInChain(chain, &other)->formula() == &inner);
  CHECK(!FLFormulaErrorInfo::FindInChain(QMErrorInfo::Create(error::notSupported)));

  FLFormulaErrorInfo::Show(chain, nullptr, nullptr);
  CHECK(!QMGetCurrentError());
  static_cast<void>(QMSetCurrentError(chain));
  // Reporting code 0 means success and clears the current error.
  CHECK(!FLFormulaErrorInfo::ReportError(0, &outer, 1));
  CHECK(!QMGetCurrentError());
}
