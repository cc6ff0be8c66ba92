/*
 * Tests the functions that turn selection text into conditions and back. A formula is parsed and
 * simplified, its terms are split by field, a field's terms become one SelectionRangeSet, and that
 * is written as text again. Tables fix the exact kinds and texts; after them, random selections
 * are tried on random records, where only the selected records have to agree. ConditionsReport has
 * a single record selection formula that each select() overwrites, so a selection must be stored
 * again before it is evaluated.
 */
#include "report/definition/selection_text.h"

#include <doctest/doctest.h>

#include <random>

#include "report/definition/selection_editor.h"
#include "report/definition/selection_operators.h"
#include "support/test_report.h"
#include "values/literal.h"

using namespace vr;

namespace {

// {T.N} a number, {T.I} a long, {T.S} a text, {T.D} a date, {T.W} a date-time, {T.T} a time, {T.Y} a boolean.
struct ConditionsReport : TestReport {
  ConditionsReport() {
    using enum FieldType;
    for (auto [name, type] :
         {std::pair{"N", Number}, {"I", Int32s}, {"D", Date}, {"W", DateTime}, {"T", Time}, {"Y", Boolean}})
      database().add("T", name, type, {});
    // Added apart from the loop because a text field also needs a length.
    database().add("T", "S", String, {}, 21);
    // Random records hold 0 to 550 in {T.N}, in steps of 50, so a default of 300 lets some pass
    // and stops others.
    addParameter("Least", Number, {.defaults = {{ValueBytes::Of(300.0)}}});
    addParameter("Several", String, {.defaults = {{ValueBytes::OfText("ab")}}, .multipleValues = true});
  }

  // Replaces the record selection of the report and returns that same formula, so an earlier
  // result is the new selection too. The text is shown if it does not compile.
  RDFormulaFieldDefinition& select(const std::string& text) const {
    RDFormulaFieldDefinition& formula = *definition().GetRecordSelectionFormula();
    INFO(text);
    REQUIRE(definition().SetSelectionFormula(formula, text, FLSyntax::Vantrel) == 0);
    return formula;
  }
  // Gives the simplified tree that the splitting functions expect. Pass the same text along
  // wherever the source of the tree is asked for.
  FLNodePtr parse(const std::string& text) const {
    RDFormulaFieldDefinition& formula = select(text);
    FLNodePtr tree = ParseSelectionFormula(formula);
    SimplifySelectionTree(tree, formula);
    return tree;
  }
};

// Given its source, a condition can keep the constants as they were typed, such as 1.2345; with an
// empty source they are written anew. keepAny makes a condition that admits any value visible as
// the field compared with itself.
std::string written(const SelectionRangeSet& condition, std::string_view source) {
  std::string text;
  AppendConditionText(text, condition, {.formulaText = source, .keepAny = true});
  return text;
}

}  // namespace

TEST_CASE("Terms of a selection as conditions, and their text") {
  const ConditionsReport report;
  // Between includes both ends, which decides several rows: >= 3 and <= 7 become 3 to 7, while > 3
  // and < 7 remain a Formula. Likewise < 3 or > 7 is exactly what lies outside 3 to 7. A Formula
  // keeps its source text, and so do rows without a text of their own.
  const struct {
    const char *field, *formula;
    RangeKind kind;
    const char* text = nullptr;  // Null: the formula's own
  } cases[] = {
      {"T.I", "{T.I} = 3", RangeKind::Equal},
      {"T.I", "{T.I} <> -3", RangeKind::NotEqual},
      {"T.I", "{T.I} >= 3", RangeKind::GreaterOrEqual},
      {"T.I", "not ({T.I} > 3)", RangeKind::LessOrEqual, "{T.I} <= 3"},
      {"T.I", "not not ({T.I} < 3)", RangeKind::Less, "{T.I} < 3"},
      {"T.N", "{T.N} > 1.2345", RangeKind::Greater},
      {"T.N", "{T.N} = $5", RangeKind::Equal, "{T.N} = 5.00"},
      {"T.I", "{T.I} = 2.5", RangeKind::Equal, "{T.I} = 2.50"},
      {"T.I", "{T.I} in 3 to 7", RangeKind::Between},
      {"T.I", "{T.I} in 7 to 3", RangeKind::Between, "{T.I} in 3 to 7"},
      {"T.I", "{T.I} >= 3 and {T.I} <= 7", RangeKind::Between, "{T.I} in 3 to 7"},
      {"T.I", "{T.I} > 3 and {T.I} < 7", RangeKind::Formula},
      {"T.I", "{T.I} in 3 _to 7", RangeKind::Formula},
      {"T.I", "{T.I} < 3 or {T.I} > 7", RangeKind::NotBetween, "not ({T.I} in 3 to 7)"},
      {"T.I", "{T.I} in [1, 2]", RangeKind::OneOf},
      {"T.I", "{T.I} = 1 or {T.I} in [2, 3]", RangeKind::OneOf, "{T.I} in [1, 2, 3]"},
      {"T.I", "not ({T.I} in [1, 2])", RangeKind::NotOneOf},
      {"T.I", "{T.I} in [1, 2 to 3]", RangeKind::Formula},
      {"T.I", "3 = {T.I}", RangeKind::Formula},
      {"T.I", "{T.I} + 1 = 3", RangeKind::Formula},
      {"T.I", "{T.I} > {?Least}", RangeKind::Greater},
      {"T.I", "{T.I} in 1 to {?Least}", RangeKind::Between},
      {"T.S", "{T.S} = {?Several}", RangeKind::Equal},
      {"T.S", "{T.S} in {?Several}", RangeKind::Equal, "{T.S} = {?Several}"},
      // A list within a list is none of its values.
      {"T.S", "{T.S} in {?Several} or {T.S} = 'x'", RangeKind::Formula},
      {"T.S", "{T.S} in 'abc'", RangeKind::Formula},  // is a part of it
      {"T.S", "{T.S} = \"a\"", RangeKind::Equal},
      {"T.S", "{T.S} = \"it's\"", RangeKind::Equal},
      {"T.S", "{T.S} = 'a \"word\"'", RangeKind::Equal},
      {"T.S", "{T.S} = 'it''s a \"word\"'", RangeKind::Equal},
      {"T.S", "{T.S} like \"a*\"", RangeKind::Like},
      {"T.S", "{T.S} like [\"a*\", \"b?\"]", RangeKind::Like},
      {"T.S", "{T.S} like 'a*' or {T.S} like 'b*' or {T.S} like 'c*'", RangeKind::Like,
       "{T.S} like [\"a*\", \"b*\", \"c*\"]"},
      {"T.S", "not ({T.S} startswith [\"a\", \"b\"])", RangeKind::NotStartsWith},
      {"T.S", "{T.S} uda \"a\"", RangeKind::Attribute},
      {"T.Y", "{T.Y}", RangeKind::True},
      {"T.Y", "{T.Y} in [True]", RangeKind::Formula},
      {"T.Y", "not {T.Y}", RangeKind::False},
      {"T.Y", "{T.Y} = False", RangeKind::False, "not {T.Y}"},
      {"T.D", "{T.D} in LastFullMonth", RangeKind::InPeriod},
      {"T.D", "not ({T.D} in LastFullMonth)", RangeKind::NotInPeriod},
      {"T.D", "{T.D} = Date (2001, 03, 15)", RangeKind::Equal},
      {"T.D", "{T.D} = DateSerial (2001, 3, 15)", RangeKind::Equal, "{T.D} = Date (2001, 03, 15)"},
      {"T.D", "{T.D} = DateValue ('3/15/2001')", RangeKind::Equal, "{T.D} = Date (2001, 03, 15)"},
      {"T.T", "{T.T} < Time (9, 30, 00)", RangeKind::Less},
      {"T.W", "{T.W} >= DateTime (2001, 03, 15, 09, 30, 00)", RangeKind::GreaterOrEqual},
      {"T.W", "{T.W} = Date (2001, 03, 15)", RangeKind::Equal},  // at any time of that day
      {"T.W", "{T.W} = Date (2001, 3, 15) or {T.W} = DateTime (2001, 3, 16, 0, 0, 0)", RangeKind::Formula},
  };
  for (auto& c : cases) {
    // A row without an expected text demands that the formula comes back unchanged.
    const std::string formula = c.formula, expected = c.text ? c.text : c.formula;
    CAPTURE(formula);
    const FLNodePtr tree = report.parse(formula);
    // The terms point into the tree, so the tree has to live until the condition is built.
    const auto split = SplitTermsByField(tree.get(), report.field(c.field));
    const SelectionRangeSet condition = BuildFieldCondition(split.ofField, report.field(c.field));
    // Compared as numbers so that a failure can print them.
    CHECK(int(condition.kind) == int(c.kind));
    CHECK(written(condition, formula) == expected);
  }
}

TEST_CASE("Summaries are fields of a selection, however they are written") {
  ConditionsReport report;
  auto& sum = report.summary(report.field("Orders.Amount"));
  RDFormulaFieldDefinition& groups = *report.definition().GetGroupSelectionFormula();
  REQUIRE(report.definition().SetSelectionFormula(groups, "Sum ({Orders.Amount}) > 5", {}) == 0);
  FLNodePtr tree = ParseSelectionFormula(groups);
  SimplifySelectionTree(tree, groups);
  // The whole tree is the only term here. As no source is passed, the 5 is written anew in the
  // currency of the summary.
  CHECK(written(BuildFieldCondition({tree.get()}, sum), "") == "Sum ({Orders.Amount}) > $5.00");
}

TEST_CASE("Values that are not there, and texts with line breaks") {
  const ConditionsReport report;
  // Builds a condition without any formula. Values are stored as texts whatever the field is, and
  // too few of them may be given.
  auto conditionOn = [&](const char* field, RangeKind kind, std::vector<std::string> texts) {
    SelectionRangeSet set(&report.field(field), kind);
    for (auto& text : texts) set.values.push_back(FieldValue{FieldType::String, ValueBytes::OfText(text)});
    return written(set, "");
  };
  CHECK(conditionOn("T.S", RangeKind::Any, {}) == "{T.S} = {T.S}");
  // A missing value is written as the zero or empty value of the field's type, and a range gets
  // two of them, so the text stays complete.
  CHECK(conditionOn("T.D", RangeKind::Equal, {}) == "{T.D} = Date (0, 0, 0)");
  CHECK(conditionOn("T.S", RangeKind::Like, {}) == "{T.S} like [\"\"]");
  // Both ends of the range are missing, hence 0 to 0.
  CHECK(conditionOn("T.I", RangeKind::Between, {}) == "{T.I} in 0 to 0");
  // Line breaks can't stand inside a literal, so they become chr(13) and chr(10) between the
  // parts. The last part contains a double quote and is therefore put in single ones.
  CHECK(conditionOn("T.S", RangeKind::Equal, {"a\r\nb\nc\""}) ==
        R"({T.S} = "a"+chr(13)+chr(10)+"b"+chr(10)+'c"')");
}

TEST_CASE("Terms that are joined keep their meaning") {
  const ConditionsReport report;
  // The second selection starts and ends with parentheses that do not belong together, so it needs
  // an outer pair, whereas the third is already enclosed. An "if" needs them because its else
  // branch would take in whatever is joined after it.
  const std::string selections[] = {
      "{T.Y} or {T.I} = 1",
      "({T.Y}) or ({T.I} = 1)",
      "({T.Y} or {T.I} = 1)",
      "if {T.Y} then {T.I} = 1 else {T.I} = 2",
      "not if {T.Y} then {T.I} = 1 else {T.I} = 2",
      "{T.Y} xor {T.I} = 1",
      "not ({T.Y} or {T.I} = 1)",
  };
  std::string texts;
  for (auto& selection : selections) texts += JoinableText(*report.parse(selection), selection) + "\n";
  CHECK(texts ==
        "({T.Y} or {T.I} = 1)\n"
        "(({T.Y}) or ({T.I} = 1))\n"
        "({T.Y} or {T.I} = 1)\n"
        "(if {T.Y} then {T.I} = 1 else {T.I} = 2)\n"
        "(not if {T.Y} then {T.I} = 1 else {T.I} = 2)\n"
        "({T.Y} xor {T.I} = 1)\n"
        "not ({T.Y} or {T.I} = 1)\n");
}

namespace {

// Random selections, and records to try them on.
class Guesser {
 public:
  // The order of these names is also the order of the values in record(); change both together.
  explicit Guesser(const ConditionsReport& report) : report_(report) {
    for (auto name : {"T.N", "T.I", "T.S", "T.D", "T.W", "T.T", "T.Y"})
      fields_.emplace_back(nullptr, &report.field(name));
  }

  // Gives 0 to count - 1. The count must not be zero, as it is the divisor.
  int below(size_t count) { return int(random_() % count); }
  RDFieldDefinition& field() { return *fields_[size_t(below(fields_.size()))]; }

  // Joins two smaller selections until the depth is used up, or stops early one time in four.
  // Depth 0 is a single term, and depth 3 makes at most eight calls of term().
  std::string selection(int depth) {
    if (!depth || !below(4)) return term(field());
    // "and" is listed three times to make it more likely: only terms joined by it can be split by
    // field.
    static constexpr const char* kJoints[] = {" and ", " and ", " and ", " or ", " xor "};
    const std::string both = selection(depth - 1) + kJoints[below(std::size(kJoints))] + selection(depth - 1);
    // Two thirds stay without parentheses, so that the precedence of the joints is tested too. Of
    // the rest, one third is negated as a whole.
    return below(3) ? both : (below(3) ? "(" : "not (") + both + ")";
  }

  // Writes a comparison that is valid for the type of the field. Choices that don't suit the type
  // fall back to another form, so the text always compiles.
  std::string term(RDFieldDefinition& field) {
    const std::string name = field.GetFormulaReference();
    const FieldType type = field.GetValueType();
    // A boolean field is a condition by itself and never reaches literal(), which has no case for
    // it.
    if (type == FieldType::Boolean) return (below(2) ? "" : "not ") + name;
    auto value = [&] {
      return literal(type);
    };
    const bool isText = type == FieldType::String,
               isDate = type == FieldType::Date || type == FieldType::DateTime;
    switch (below(12)) {
      case 0: return name + " = " + value();
      case 1: return name + " <> " + value();
      case 2: return name + (below(2) ? " < " : " >= ") + value();
      case 3: return name + (below(2) ? " > " : " <= ") + value();
      // The ends are drawn independently, so a range may also run backwards.
      case 4: return name + " in " + value() + " to " + value();
      case 5: return "not (" + name + " in [" + value() + ", " + value() + "])";
      case 6: return name + " in [" + value() + ", " + value() + ", " + value() + "]";
      case 7: return isText ? name + " like [\"a*\", '?b*']" : name + " in " + value() + " _to " + value();
      // With the value on the left the term is read as a Formula, which tests that such terms are
      // carried over as they stand.
      case 8: return isText ? name + " startswith " + value() : "(" + value() + " = " + name + ")";
      case 9:
        return isText   ? name + " in {?Several}"
               : isDate ? name + " in LastFullMonth"
                        : name + " = " + value();
      case 10:
        return isText              ? name + " = {?Several}"
               : field.IsNumeric() ? name + " > {?Least}"
                                   : name + " = " + value();
      // Two equalities on one field, which can be read as a list of two values.
      default: return "(" + name + " = " + value() + " or " + name + " = " + value() + ")";
    }
  }

  // As a person could fill it in, with values that are in records.
  ConditionEntry entry(RDFieldDefinition& field) {
    // Only operators offered for this field are drawn, so Save is expected to accept the entry.
    const auto operators = OperatorsFor(field, false);
    ConditionEntry entry{operators[size_t(below(operators.size()))].kind};
    const Operands operands = OperatorOf(entry.kind).operands;
    // Indexed by the number of the Operands value, so the order must follow that enum. Lists get
    // one to three values; periods get none here and are filled in below.
    const int counts[] = {0, 1, 2, 1 + below(3), 1 + below(3), 0, 0};
    for (int i = counts[int(operands)]; i--;) {
      // Each value comes from a record of its own. About one in twenty is empty, which tests
      // entries with a value missing.
      const ValueBytes value = record()->values[&field];
      // Texts are passed bare, as they would be typed, without quotes or chr(); other types take
      // the form they have in a formula.
      entry.values.push_back(field.GetValueType() == FieldType::String
                                 ? std::string(valueText(value.data()))
                                 : FLValue::ToFormulaText(field.GetValueType(), value.data(), true));
    }
    // A period is given by its name. The list must have at least 27 of them.
    if (operands == Operands::Period) entry.values.push_back(SelectionPeriods()[size_t(below(27))]);
    return entry;
  }

  Ref<TestReader> record() {
    static constexpr const char* kTexts[] = {"",   "a",    "A",    "ab",   "abc",
                                             "bb", "it's", "a\"b", "a\rb", "a\r\nb"};
    // Days and hours come from the same small ranges as in literal(), so equal values and range
    // ends are met often. Times count seconds: 0, 3600 or 7200.
    const int day = QMDateToDayNumber(2001, 1, 1 + below(5)), time = below(3) * 3600;
    // In the order of fields_, each in the binary type of its field. The date-time shares its day
    // and time with the date and the time field of the same record.
    const ValueBytes values[] = {ValueBytes::Of(below(12) * 50.0),
                                 ValueBytes::Of(below(7)),
                                 ValueBytes::OfText(kTexts[below(std::size(kTexts))]),
                                 ValueBytes::Of(day),
                                 ValueBytes::Of(DateTime{day, time}),
                                 ValueBytes::Of(time),
                                 ValueBytes::Of(int16_t(below(2)))};
    const auto made = report_.reader();
    // Leaves out about one value in twenty, so that conditions also meet fields without a value.
    for (size_t i = 0; i < fields_.size(); ++i)
      made->values[fields_[i].get()] = below(20) ? values[i] : ValueBytes();
    return made;
  }

 private:
  // Returns formula text, not a value. The texts differ in case, quotes and line breaks, which is
  // where rewriting could change them.
  std::string literal(FieldType type) {
    static constexpr const char* kTexts[] = {"\"\"",
                                             "\"a\"",
                                             "'A'",
                                             "\"ab\"",
                                             "\"it's\"",
                                             "'a\"b'",
                                             "\"a\"+chr(13)+\"b\"",
                                             "\"a\"+chr(13)+chr(10)+\"b\""};
    const std::string day = "2001, 1, " + std::to_string(1 + below(5)),
                      time = std::to_string(below(3)) + ", 0, 0";
    switch (type) {
      case FieldType::Number: return std::to_string(below(6)) + (below(2) ? ".5" : "");
      // One time in nine the whole-number field is compared with a fraction, which must not be
      // rounded when it is written again.
      case FieldType::Int32s: return below(9) ? std::to_string(below(7)) : "2.5";
      case FieldType::String: return kTexts[below(std::size(kTexts))];
      case FieldType::Date: return below(2) ? "Date (" + day + ")" : "DateSerial (" + day + ")";
      case FieldType::DateTime:
        // One time in four a date-time is compared with a plain day, which stands for all moments
        // of that day.
        return below(4) ? "DateTime (" + day + ", " + time + ")" : "Date (" + day + ")";
      default: return "Time (" + time + ")";
    }
  }

  const ConditionsReport& report_;
  std::vector<FieldReference> fields_;
  // The fixed seed gives each Guesser the same sequence of draws, so a failure can be repeated.
  std::mt19937 random_{28};
};

// Stores the selection in the report and tries it on the records, with one result per record in
// their order. Two selections can be compared only if both get the same records.
std::vector<bool> selectedBy(const ConditionsReport& report, const std::string& selection,
                             const std::vector<Ref<TestReader>>& records) {
  RDFormulaFieldDefinition& formula = report.select(selection);
  std::vector<bool> selected;
  for (auto& record : records) {
    bool holds = false;
    must(formula.EvaluateCondition(record.get(), holds));
    selected.push_back(holds);
  }
  return selected;
}

// Writes every condition anew, and keeps only what none can say.
std::string rewritten(const ConditionsReport& report, const std::string& selection) {
  const FLNodePtr tree = report.parse(selection);
  // Points into the tree and starts with all terms; the loop removes those it has written as
  // conditions.
  std::vector<const FLParseNode*> terms = CollectAndTerms(tree.get());
  std::string text;
  for (FLField* named : FieldsNamedIn(*tree)) {
    auto& field = static_cast<RDFieldDefinition&>(*named);
    const SplitTerms split = SplitTermsByField(tree.get(), field);
    // Parameters are named in the tree as well but have no condition of their own. A field that
    // shares a term with another field can't be written separately either.
    if (field.IsPromptingVarField() || !split.independent) continue;
    const SelectionRangeSet condition = BuildFieldCondition(split.ofField, field);
    if (condition.kind == RangeKind::Formula) continue;
    // Without the source text the constants are written anew, which is the conversion under test.
    AppendConditionText(text, condition);
    // Compares nodes by address, so an equal term elsewhere in the selection is not removed by
    // mistake.
    std::erase_if(terms,
                  [&](auto* term) { return std::ranges::find(split.ofField, term) != split.ofField.end(); });
  }
  // What is left goes last, with parentheses where needed: an "or" joined bare by "and" would
  // change its meaning.
  for (const FLParseNode* term : terms) AppendTerm(text, JoinableText(*term, selection));
  return text;
}

}  // namespace

TEST_CASE("Selections that are read and written again select the same records") {
  for (bool ignoreCase : {false, true}) {
    const ConditionsReport report;
    report.definition().SetCaseInsensitiveCompare(ignoreCase);
    // Starts from the same seed for both settings, so the same selections and records are tried
    // with and without regard to case.
    Guesser guess(report);
    for (int round = 0; round < 1500; ++round) {
      // The depth runs from 0 to 3, from single terms to nested ones.
      const std::string selection = guess.selection(round % 4), again = rewritten(report, selection);
      CAPTURE(selection);
      CAPTURE(again);
      std::vector<Ref<TestReader>> records(20);
      for (auto& record : records) record = guess.record();
      // The texts may differ; only the results have to agree. Each call stores its own selection
      // first, so the order of the two does not matter.
      REQUIRE(selectedBy(report, selection, records) == selectedBy(report, again, records));
    }
  }
}

TEST_CASE("A condition that is added selects those of the records that meet it") {
  const ConditionsReport report;
  Guesser guess(report);
  for (int round = 0; round < 600; ++round) {
    const std::string selection = guess.selection(round % 3);
    RDFieldDefinition& field = guess.field();
    // If the selection already named the field, Save would replace that condition instead of
    // adding one, and the expectation below would not hold.
    if (selection.find(field.GetFormulaReference()) != selection.npos) continue;
    const ConditionEntry entry = guess.entry(field);
    std::string texts[2];
    // Saves the same entry twice, into the random selection as texts[0] and into an empty one as
    // texts[1]. The second shows what the condition means by itself.
    for (const bool alone : {false, true}) {
      report.select(alone ? "" : selection);
      SelectionEditor editor(report.definition());
      editor.Select(editor.AddField(field));
      REQUIRE(editor.Save(entry) == 0);
      texts[alone] = editor.GetText(SelectionEditor::Records);
    }
    CAPTURE(selection);
    CAPTURE(texts[0]);
    std::vector<Ref<TestReader>> records(20);
    for (auto& record : records) record = guess.record();
    std::vector<bool> expected = selectedBy(report, selection, records);
    const std::vector<bool> meets = selectedBy(report, texts[1], records);
    // A record should pass only if it meets both the old selection and the condition alone. This
    // fails if an "or" in the old selection is joined without parentheses.
    for (size_t i = 0; i < expected.size(); ++i) expected[i] = expected[i] && meets[i];
    REQUIRE(selectedBy(report, texts[0], records) == expected);
  }
}
