/*
 * Checks what the analysis of a record selection reads out of a formula: ranges for its fields,
 * and whether these say all that the formula says. Tables pair formulas with the expected text,
 * written by the helpers in conditions.h, where "?" means that the report has to test records
 * itself. Parameters, formulas kept as fields, runaway nesting and nulls read as defaults follow.
 * The last case makes up formulas and records and compares the tree with the formula's own
 * evaluation. Throughout, ranges may admit too much but must not refuse a record that the formula
 * selects.
 */
#include <random>

#include "conditions.h"
#include "database/access/server/pushed_selection.h"

using namespace vr;

TEST_CASE("What selections say about their fields") {
  // The leading number is the kind of range. A negation often keeps the interval and changes the
  // kind: = 3 is "7 [3 3]" and <> 3 is "8 [3 3]". Conditions on one field are merged, so >= 3, <=
  // 7 and <> 5 become [3 5) and (5 7], and > 10 or < 5 becomes the gap [5 10]. Constants that the
  // column cannot hold, such as 300 for a byte or five characters for T.S, give "?".
  const struct {
    const char *formula, *condition;
  } cases[] = {
      {"{T.I} = 3", "7 [3 3]"},
      {"{T.I} <> 3", "8 [3 3]"},
      {"{T.I} < 3", "3 3!"},
      {"not ({T.I} < 3)", "6 3"},
      {"{T.I} <= 3", "5 3"},
      {"10 < {T.N}", "4 10!"},
      {"{T.N} in 2 _to 5", "7 (2 5]"},
      {"{T.N} in 10 to_ 5", "7 (5 10]"},
      {"{T.N} in upFrom 4", "6 4"},
      {"{T.N} < (2 to 5)", "3 2!"},
      {"{T.N} < (2 _to 5)", "5 2"},  // 2 lies below that range
      {"{T.N} > (2 to_ 5)", "6 5"},
      {"{T.I} in [1, 4]", "11 [1 1] [4 4]"},
      {"not ({T.I} in [1 to 2, upFrom 7])", "12 [1 2] [7 *)"},
      {"{T.Y}", "7 [1 1]"},
      {"not {T.Y}", "7 [0 0]"},
      {"IsNull({T.S})", "30"},
      {"not IsNull({T.S})", "31"},
      {"{T.S} like 'a*'", "17 [a* a*]"},
      {"not ({T.S} like ['a*', 'b?'])", "20 [a* a*] [b? b?]"},
      {"{T.S} startsWith 'a' or {T.S} startsWith 'b'", "23 [a a] [b b]"},
      {"{T.S} = 'ääää'", "7 [ääää ääää]"},
      {"{T.I} >= 3 and {T.I} <= 7 and {T.I} <> 5", "11 [3 5) (5 7]"},
      {"{T.I} > 10 or {T.I} < 5", "8 [5 10]"},
      {"not ({T.I} = 1 or {T.Y})", "{8 [1 1] and 7 [0 0]}"},
      {"{T.Y} and ({T.I} = 1 or {T.N} = 2)", "{7 [1 1] and {7 [1 1] or 7 [2 2]}}"},
      {"{Orders.Amount} > 5", "4 5!"},
      {"{@Large} and {T.Y}", "{4 100! and 7 [1 1]}"},
      // A null stops a formula also where a constant has the last word: 31 asks for all but nulls.
      {"{T.I} = 3 or true", "31"},
      {"not ({T.I} = 3 and false)", "31"},
      {"{T.N} > 1 and ({T.S} like 'a*' or true)", "{4 1! and 31}"},
      {"({T.I} = 3 and false) or {T.N} > 1", "4 1! and ?"},
      {"if {T.I} = 3 and false then {T.Y} else {T.N} > 1", "?"},
      {"({T.I} = 3 or {T.Y}) or true", "?"},
      {"Length({T.S}) = 2 or true", "?"},
      {"{T.I} = 3 and false", "?"},
      {"true or {T.I} = 3", ""},
      {"IsNull({T.I}) or true", ""},
      {"{T.I} = 3 or false", "7 [3 3]"},
      {"{T.N} > 1 and Length({T.S}) = 2", "4 1! and ?"},
      {"{T.N} > 1 and ({T.Y} xor {T.I} = 2)", "4 1! and ?"},
      {"{T.I} = 2.5", "?"},
      {"{T.B} < 300", "?"},
      {"{T.B} in [1, -1]", "?"},
      {"{T.S} < 'abcde'", "?"},  // cut to the field's length, it would keep "abcd" out
      {"{T.S}[1] = 'a'", "?"},
      {"IsNull({@Large})", "?"},
      {"not ({T.N} in upFrom 4)", "?"},
      {"{T.N} = {T.I}", "?"},
      {"{T.N} + 1 > 2", "?"},
      {"{T.I} in [1, {T.N}]", "?"},
      {"if {T.Y} then {T.I} = 1 else {T.I} = 2", "?"},
      {"local numberVar i; while i < {T.I} do i := i + 1; {T.N} > 1", "?"},
      // A null also stops a statement whose value nobody takes.
      {"{T.I} = 3; {T.N} > 1", "4 1! and ?"},
      {"{T.I} = 3; true", "?"},
      {"numberVar x := {T.I}; x > 2 and {T.N} > 1", "4 1! and ?"},
      // Variables that tell of former records: the report must see them all.
      {"numberVar n; n := n + 1; n mod 3 = 0 and {T.N} > 1", "?"},
      {"{@Counted} mod 3 = 0 and {T.N} > 1", "?"},
      {"numberVar read; read mod 3 = 0 and {T.N} > 1", "?"},
      {"numberVar m := {@First} + m; m mod 3 = 0 and {T.N} > 1", "?"},
      {"{@Later} > 1 and {@Earlier} > 1 and {T.N} > 1", "?"},        // evaluated as they lie in the report
      {"numberVar most; {T.I} < most and {T.N} > 1", "4 1! and ?"},  // whatever others count
      {"numberVar n; if {T.Y} then n := 1; n < 5 and {T.N} > 1", "?"},
      {"numberVar n; if {T.Y} then n := 1 else n := 2; n < 5 and {T.N} > 1", "4 1! and ?"},
      {"local numberVar n; n := n + 1; n < 5 and {T.N} > 1", "4 1! and ?"},
  };
  for (auto& c : cases) {
    const std::string formula = c.formula, expected = c.condition;
    CAPTURE(formula);
    SelectionReport report;
    // These formulas are in each report, whether or not the selection names them, because a shared
    // variable can be changed by a formula that the selection never mentions.
    report.addFormula("Large", "{T.N} > 100");
    report.addFormula("First", "BeforeReadingRecords; numberVar m := 1");
    const FieldReference counted(nullptr,
                                 &report.addFormula("Counted", "WhileReadingRecords; numberVar n := n + 1"));
    // No selection in the table names this formula. It counts in the shared variable "read", and
    // that is why a selection on that variable gives "?", while one on "most", which no formula
    // here counts, still yields its range for T.N.
    const FieldReference read(nullptr,
                              &report.addFormula("Read", "WhileReadingRecords; numberVar read := read + 1"));
    report.addFormula("Earlier", "WhileReadingRecords; numberVar v");
    const FieldReference later(nullptr,
                               &report.addFormula("Later", "WhileReadingRecords; numberVar v := {T.I}"));
    const Analysed analysed(report, formula);
    CHECK(analysed.text() == expected);
    // A "?" in the expected text normally means not analysable. The formulas with "like" are
    // excepted, as theirs can be the wildcard of a pattern: [b? b?].
    CHECK(analysed.analysable ==
          (expected.find('?') == expected.npos || formula.find("like") != formula.npos));
  }
}

TEST_CASE("No selection is analysable, and restricts nothing") {
  SelectionReport report;
  Analysed analysed(report, "");
  CHECK(analysed.text() == "");
  // Set to false first, so that the next check proves that the call without a formula sets it.
  analysed.analysable = false;
  CHECK(AnalyseSelectionFormula(nullptr, {}, analysed.tree, analysed.analysable, false) == 0);
  CHECK(analysed.analysable);
}

TEST_CASE("Parameters stand for their values") {
  SelectionReport report;
  report.addParameter("Least", FieldType::Number, {});
  report.addParameter("Some", FieldType::Number,
                      {.multipleValues = true, .discreteValues = false, .rangeValues = true});
  // Numbers are given in hundredths, so 100 to 300 is 1 to 3 and 900 is 9. The first range
  // includes just its lower end, giving [1 3); the second has no upper end and leaves out 9,
  // giving (9 *). The parameter without ranges gets an empty value, which is a null.
  auto answers = [](const RDPromptingVarFieldDefinition& parameter) {
    FLRunValue ranges[] = {
        FLRunValue::Range(FLRunValue::Number(100), FLRunValue::Number(300), RangeLowerIncluded),
        FLMakeRange(FLRunValue::Number(900), {}, RangeNoUpper)};
    return parameter.AllowsRangeValues() ? FLRunValue::Array(ranges) : FLRunValue();
  };
  CHECK(Analysed(report, "{T.N} = {?Some}", answers).text() == "11 [1 3) (9 *)");
  CHECK(!Analysed(report, "{T.N} > {?Least}", answers).analysable);  // it is null
}

TEST_CASE("Parameters are the ends of ranges") {
  SelectionReport report;
  report.addParameter("From", FieldType::Number, {});
  report.addParameter("To", FieldType::Number, {});
  report.addParameter("Since", FieldType::Date, {});
  report.addParameter("Until", FieldType::Date, {});
  // Ends given the wrong way round are put in order, so 5 to 2 reads as [2 5]. An end taken from a
  // column is no constant and gives "?". Dates set against a date-time cover whole days: the lower
  // end starts at second 0, the upper one lasts to second 86399, the last of its day.
  const struct {
    const char *formula, *condition;
  } cases[] = {
      {"{T.N} in {?From} to {?To}", "7 [2 5]"},
      {"{T.N} in {?To} to {?From}", "7 [2 5]"},
      {"{T.N} in {?From} _to_ 7", "7 (2 7)"},
      {"{T.N} in upFrom {?To}", "6 5"},
      {"not ({T.N} in [1, {?From} to {?To}])", "12 [1 1] [2 5]"},
      {"{T.N} in {?From} to {T.I}", "?"},
      {"{T.D} in {?Since} to {?Until}", "7 [2451911 2451941]"},
      {"{T.W} in {?Since} to {?Until}", "7 [2451911+0 2451941+86399]"},  // whole days
      {"{T.W} >= {?Since}", "6 2451911+0"},
  };
  const ParameterContext answers = [](const RDPromptingVarFieldDefinition& parameter) {
    const std::string name = parameter.GetName();
    // The value type separates dates from numbers, the name the two parameters of one type; 200
    // and 500 are 2 and 5 in hundredths.
    if (parameter.GetValueType() == FieldType::Date)
      return FLRunValue::Date(name == "Since" ? 2451911 : 2451941);
    return FLRunValue::Number(name == "From" ? 200 : 500);
  };
  for (const auto& c : cases) {
    CAPTURE(c.formula);
    CHECK(Analysed(report, c.formula, answers).text() == c.condition);
  }
}

TEST_CASE("The values of parameters decide which conditions count") {
  SelectionReport report;
  report.addParameter("Region", FieldType::String, {});
  report.addParameter("All", FieldType::Boolean, {});
  // Region is 'Nord' and All is false, so conditions on them turn into constants before the fields
  // are looked at. 'Nord' < 'M' is false, which leaves the else branch, {T.I} = 2. The order
  // matters for nulls: {?Region} = 'Nord' in front decides without reading T.I and restricts
  // nothing, but behind {T.S} = 'all' it comes too late for a null in T.S, so 31 remains.
  const struct {
    const char *formula, *condition;
  } cases[] = {
      {"{?Region} = 'Nord' or {T.I} = 1", ""},
      {"{?Region} = 'all' or {T.S} = {?Region}", "7 [Nord Nord]"},
      {"{?All} or {T.I} = 1", "7 [1 1]"},
      {"not {?All} and {T.I} = 1", "7 [1 1]"},
      {"if {?Region} < 'M' then {T.I} = 1 else {T.I} = 2", "7 [2 2]"},
      {"if {?Region} >= 'M' then {T.I} = 1 else Length({T.S}) = 2", "7 [1 1]"},
      {"{?Region} = 'South'", "?"},  // no range says that nothing is selected
      {"{T.S} = 'all' or {?Region} = 'Nord'", "31"},
      {"({T.I} = 1 and {?All}) or {T.N} > 1", "4 1! and ?"},
  };
  const ParameterContext answers = [](const RDPromptingVarFieldDefinition& parameter) {
    return parameter.GetValueType() == FieldType::Boolean ? FLRunValue::Boolean(false)
                                                          : FLRunValue::String("Nord");
  };
  // One report serves all the formulas, since each Analysed replaces the selection of the one
  // before.
  for (const auto& c : cases) CHECK(Analysed(report, c.formula, answers).text() == c.condition);
}

TEST_CASE("Formulas may be kept as fields") {
  SelectionReport report;
  RDFieldDefinition& twice = report.addFormula("Twice", "{T.N} * 2");
  // Expanded, the formula becomes {T.N} * 2 > 4, which is no range of a column. Kept as a field,
  // it carries the range itself, and the tree points to the formula's own definition.
  CHECK(!Analysed(report, "{@Twice} > 4").analysable);
  CHECK(Analysed(report, "{@Twice} > 4", {}, true).tree.GetRoot().ranges.field == &twice);
}

TEST_CASE("Formulas that name each other over and over are not expanded for ever") {
  SelectionReport report;
  report.addFormula("F0", "{T.N} > 1");
  // Each formula names the one before it twice, so writing F40 out in full would take 2 to the
  // 40th copies of F0, about a million million. The analysis has to give up instead.
  for (int i = 1; i <= 40; ++i) {
    const std::string before = "{@F" + std::to_string(i - 1) + "}";
    report.addFormula("F" + std::to_string(i), before + " = " + before);
  }
  CHECK(!Analysed(report, "{@F40}").analysable);
}

TEST_CASE("Where nulls are read as defaults, what admits the default is not handed to the database") {
  SelectionReport report;
  // A null number is now read as 0, so {T.N} < 5 selects it, while a comparison in the database
  // would drop the row. {T.N} > 5 refuses 0 as well, so both agree and it stays analysable.
  report.database().options().convertNullFieldToDefault = true;
  CHECK(Analysed(report, "{T.N} > 5").analysable);
  for (auto formula :
       {"{T.N} < 5", "{T.S} <> 'a'", "not {T.Y}", "not IsNull({T.I})", "{T.D} < Date(2001, 1, 1)"})
    CHECK(!Analysed(report, formula).analysable);
}

// Whether a server that understands all conditions would select exactly as the formula does, also by nulls.
static bool saysAll(const Analysed& analysed) {
  ReadRequest request;
  analysed.tree.DescribeTo(request);
  // All abilities are switched on and each range is accepted, so whatever is still left out is due
  // to the tree and not to the server.
  const DBSelectionLimits everything{
      .nullTests = true, .alternatives = true, .ordersTexts = true, .takes = [](const NamedFieldRanges&) {
        return true;
      }};
  DBPushedSelection pushed;
  // The order matters: isWhole is looked at only after the push has run and returned no error.
  return analysed.analysable && !DBPushSelection(request, everything, pushed) && pushed.isWhole;
}

TEST_CASE("Ranges never exclude a record that the formula selects") {
  // The conditions aim at the edges: ends in the wrong order, empty and half-open ranges,
  // fractions against a long, other case or a trailing blank, texts longer than the column, nulls,
  // a parameter and a formula.
  const char* const conditions[] = {
      "{T.I} = 3",
      "{T.I} <> 4",
      "{T.I} < 3",
      "{T.I} >= 3",
      "5 >= {T.I}",
      "{T.I} > 5",
      "{T.I} > 2.5",
      "{T.I} in 2 _to 5",
      "{T.I} in 6 to_ 1",
      "{T.I} in 3 _to_ 3",
      "{T.I} in [1, 3, 7]",
      "{T.I} in [upTo_ 2, 4 to 5]",
      "{T.I} < (3 _to 6)",
      "{T.I} >= (3 _to 6)",
      "{T.I} > (6 _to 3)",
      "{T.I} <= (3 to_ 6)",
      "IsNull({T.I})",
      "{T.N} > 1.5",
      "{T.N} <= 1.5",
      "{T.N} in 0.5 to_ 3",
      "{T.Y}",
      "{T.Y} = false",
      "{T.S} = 'ab'",
      "{T.S} = 'AB '",
      "{T.S} < 'B'",
      "{T.S} > 'a'",
      "{T.S} in 'b' to 'A'",
      "{T.S} in ['a', 'Ab']",
      "{T.S} < 'ababa'",
      "{T.S} <> 'ababa'",
      "{T.S} like 'a*'",
      "{T.S} like ['?b', 'B*']",
      "{T.S} startsWith 'A'",
      "{T.S}[1] = 'a'",
      "{T.D} > Date(2001, 1, 3)",
      "{T.D} in Date(2001, 1, 5) to Date(2001, 1, 2)",
      "{T.T} < Time(0, 0, 4)",
      "{T.T} > Time(0, 0, 1)",
      "{@Small}",
      "IsNull({@Small})",
      "{T.I} > {?Least}",
      "{?Least} > 1",
      "{?Least} < 2",
      "true",
      "false",
  };
  // At most four characters, so each fits T.S; they differ in case, a trailing blank or an accent,
  // where comparing texts is most likely to go wrong.
  const char* const texts[] = {"", "a", "A", "ab", "AB", "ab ", "Ab", "abab", "b", "B", "ä", "c"};
  // The fixed seed lets a failing run be repeated.
  std::mt19937 random(7);
  // Gives 0 to count - 1, so count must not be 0.
  auto below = [&](size_t count) {
    return int32_t(random() % count);
  };
  // A std::function, because the lambda calls itself. At depth 0 it picks one condition; above
  // that it joins two smaller formulas in three cases of four. One result in four is negated. With
  // depths up to 3 a formula has at most eight conditions.
  std::function<std::string(int)> formula = [&](int depth) -> std::string {
    const std::string text = depth && below(4)
                                 ? formula(depth - 1) + (below(2) ? " and " : " or ") + formula(depth - 1)
                                 : conditions[below(std::size(conditions))];
    return (below(4) ? "(" : "not (") + text + ")";
  };

  int refused = 0, exact = 0;
  for (bool ignoreCase : {false, true}) {
    SelectionReport report;
    report.definition().SetCaseInsensitiveCompare(ignoreCase);
    report.addFormula("Small", "{T.I} < 4");
    // The default of 200, which is 2, must equal what the context below answers, or the analysis
    // and the evaluation would judge two different selections.
    report.addParameter("Least", FieldType::Number, {.defaults = {{ValueBytes::Of(200.0)}}});
    std::vector<FieldReference> held;
    // The order of these names must match that of the values made for each record, as the two are
    // paired by position.
    for (auto name : {"T.I", "T.N", "T.Y", "T.S", "T.D", "T.T"})
      held.emplace_back(nullptr, &report.field(name));

    // Both ways of comparing texts get 2000 formulas with 30 records each, 120000 records in all.
    for (int round = 0; round < 2000; ++round) {
      const std::string text = formula(round % 4);
      const ParameterContext least = [](auto&) {
        return FLRunValue::Number(200);
      };
      const Analysed analysed(report, text, least);
      const bool isExact = saysAll(analysed);
      exact += isExact;
      for (int i = 0; i < 30; ++i) {
        // The values lie close around the constants in the conditions, so that hitting an end
        // exactly is common: T.I runs from 0 to 8, and T.N from 0 to 3.5 in halves, with 150 being
        // the 1.5 of the conditions.
        const ValueBytes values[] = {ValueBytes::Of(below(9)),
                                     ValueBytes::Of(below(8) * 50.0),
                                     ValueBytes::Of(int16_t(below(2))),
                                     ValueBytes::OfText(texts[below(std::size(texts))]),
                                     ValueBytes::Of(QMDateToDayNumber(2001, 1, 1 + below(6))),
                                     ValueBytes::Of(below(6))};
        const auto record = report.reader();
        for (size_t n = 0; n < held.size(); ++n) {
          // Each field is null in about one record of twenty, independently of the others; empty
          // bytes stand for the null.
          const bool null = below(20) == 0;
          record->values[held[n].get()] = null ? ValueBytes() : values[n];
        }
        bool selected = false;
        // The formula's own evaluation is the measure. Refusing a record that it selects is wrong
        // for any tree; admitting one that it refuses is wrong only where saysAll held.
        must(report.definition().GetRecordSelectionFormula()->EvaluateCondition(record.get(), selected));
        const bool admitted = analysed.tree.GetRoot().Admits(
            [&](RDFieldDefinition& field) { return record->values.at(&field).data(); });
        refused += !admitted;
        if (selected && !admitted) FAIL("excluded: ", text, " as ", analysed.text());
        if (isExact && admitted != selected) FAIL("not exact: ", text, " as ", analysed.text());
      }
    }
  }
  // An analysis that restricts nothing and claims nothing would pass everything above. These
  // counts make sure that many records were refused and that many of the 4000 formulas were held
  // to an exact match.
  CHECK(refused > 20000);
  CHECK(exact > 1000);
}
