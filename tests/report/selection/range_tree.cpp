// What a database is asked for by a selection.
#include "conditions.h"
#include "database/definition/read_request.h"
#include "report/fields/field_manager.h"
#include "report/fields/special_fields.h"

using namespace vr;

namespace {

// A Range node holds just an index into the request's ranges, so the tree cannot be read without
// its request; at() throws if the two do not belong together.
std::string textOf(const SQLSelection& selection, const ReadRequest& request) {
  if (selection.kind == SQLSelectionNode::True) return "true";
  if (selection.kind == SQLSelectionNode::Range) return request.ranges.at(selection.range).field;
  std::string all;
  for (const SQLSelection& child : selection.children)
    all += (all.empty()                               ? ""
            : selection.kind == SQLSelectionNode::And ? " and "
                                                      : " or ") +
           textOf(child, request);
  return "(" + all + ")";
}

}  // namespace

TEST_CASE("The database is asked for the ranges of fields, joined as the selection joins them") {
  const struct {
    const char *formula, *selection;
  } cases[] = {
      {"{T.I} > 3", "I"},
      {"{T.I} > 3 and ({T.S} = 'a' or {T.N} = 1) and {T.Y}", "(I and (S or N) and Y)"},
      {"{T.I} > 3 and {T.S} = 'a' and {T.I} < 7", "(I and S)"},
      {"{T.I} = 3 or {T.S} = 'a' or {T.I} = 7", "(I or S)"},
      {"{T.I} > 3 and Length({T.S}) = 2", "I"},
      {"{T.I} > 3 or Length({T.S}) = 2", ""},
      {"{%Double} > 3 and {%Double} < 5 or {T.I} = 1", "(Double or I)"},
      {"{T.I} = 1 and {T.I} = 2 and {T.Y}", "(true and Y)"},  // no range says "none"
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.formula));
    SelectionReport report;
    // The expression exists in every one of these reports, but the request must carry it only
    // where the selection names it, which the "%" in the formula tells.
    RDSQLExpressionFieldDefinition* expression = nullptr;
    must(report.fields().GetSQLExpressionField("Double", expression));
    expression->SetExpressionText("T.I * 2");
    expression->SetValueType(FieldType::Int32s);

    ReadRequest request;
    Analysed(report, c.formula).tree.DescribeTo(request);
    CHECK((request.selection ? textOf(*request.selection, request) : "") == c.selection);
    const bool namesExpression = std::string_view(c.formula).find('%') != std::string_view::npos;
    REQUIRE(request.expressions.size() == size_t(namesExpression));
    if (namesExpression) CHECK(request.expressions[0].text == "T.I * 2");
  }
}

TEST_CASE("Whether one selection includes another is told only where it is true for all values") {
  constexpr const char* kSelections[] = {"{T.I} > 3",
                                         "{T.I} >= 3",
                                         "{T.I} < 6",
                                         "{T.I} in 3 to 5",
                                         "{T.I} in [1, 4, 5 to 7]",
                                         "not ({T.I} in 2 to 6)",
                                         "{T.I} <> 4",
                                         "{T.I} = 4",
                                         "IsNull({T.I})",
                                         "not IsNull({T.I})",
                                         "{T.S} = 'b'",
                                         "{T.S} in ['a', 'B']",
                                         "{T.S} startswith 'b'",
                                         "{T.I} > 3 and {T.S} = 'b'",
                                         "{T.I} > 4 or {T.S} = 'b'",
                                         "{T.I} = 5 or {T.S} = 'B' and {T.I} = 2"};
  // Returns what Includes says, and where that is yes, tests it against 40 records: ten numbers
  // with four texts. No record that the narrower selection admits may be refused by the wider one.
  // A no promises nothing, so the loop is then skipped.
  const auto told = [&](const std::string& wider, const std::string& narrower) {
    SelectionReport report;
    const Analysed one(report, wider), other(report, narrower);
    const bool includes = one.tree.GetRoot().Includes(other.tree.GetRoot());
    for (int32_t number = 0; number < 10 && includes; ++number)
      for (const char* text : {"a", "b", "B", "c"}) {
        const auto valueOf = [&](RDFieldDefinition& field) -> const void* {
          // The number 0 stands for a null here, which is passed as a null pointer; 1 to 9 are
          // passed as they are.
          return field.IsNumeric() ? number ? &number : nullptr : static_cast<const void*>(text);
        };
        CAPTURE(number);
        CAPTURE(std::string(text));
        CHECK((!other.tree.GetRoot().Admits(valueOf) || one.tree.GetRoot().Admits(valueOf)));
      }
    return includes;
  };
  // All 256 pairs are tried for the check inside told; its answer is not used, as a cautious no is
  // allowed.
  for (const std::string wider : kSelections)
    for (const std::string narrower : kSelections) {
      CAPTURE(wider);
      CAPTURE(narrower);
      told(wider, narrower);
    }
  // Always saying no would pass the pairs above, so these inclusions must be found. They hold in
  // one direction only: 3 satisfies {T.I} >= 3 but not {T.I} > 3.
  constexpr std::pair<const char*, const char*> kTold[] = {
      {"{T.I} >= 3", "{T.I} > 3"},
      {"{T.I} > 3", "{T.I} = 4"},
      {"{T.I} > 3", "{T.I} > 3 and {T.S} = 'b'"},
      {"{T.I} <> 4", "{T.I} in [1, 5 to 7]"},
      {"{T.I} <> 4", "not ({T.I} in 2 to 6)"},
      {"not IsNull({T.I})", "{T.I} < 6"},
      {"{T.S} in ['a', 'B']", "{T.S} = 'b'"},
      {"{T.I} > 4 or {T.S} = 'b'", "{T.I} = 5"},
      {"{T.I} > 4 or {T.S} = 'b'", "{T.S} = 'b' and {T.I} < 3"},
      {"IsNull({T.I}) or {T.I} > 3", "{T.I} > 4"}};
  for (const auto& [wider, narrower] : kTold) {
    CAPTURE(std::string(wider));
    CHECK(told(wider, narrower));
    CHECK_FALSE(told(narrower, wider));
  }
  // The first selects nothing where it meets a null before the alternative that the second is about.
  constexpr std::pair<const char*, const char*> kStopping[] = {
      {"{T.I} > 4 or {T.S} = 'b'", "{T.S} = 'b'"},
      {"{T.I} > 4 or IsNull({T.I})", "IsNull({T.I})"},
      {"{T.I} = 1 or {T.S} = 'b' or {T.I} = 3", "{T.I} = 3"},
      {"not ({T.I} = 1 and {T.S} = 'b')", "{T.S} <> 'b'"},
      {"{T.Y} and ({T.I} > 4 or {T.S} = 'b')", "{T.Y} and {T.S} = 'b'"}};
  // Take the first pair with a null in T.I and 'b' in T.S: the first formula stops at the null and
  // selects nothing, the second selects the record. As bare sets the one would include the other,
  // so the order of the conditions has to be considered.
  for (const auto& [first, second] : kStopping) {
    CAPTURE(std::string(first));
    CHECK_FALSE(told(first, second));
  }
}

// Each of these would take hours if all ways through the nodes were tried, or each value compared with each.
TEST_CASE("Deeply nested selections and long lists are soon compared") {
  SelectionReport report;
  // The result is a copy of the root, because the Analysed it comes from ends with the call. The
  // fields it points to belong to the report, which stays.
  const auto nested = [&](std::string text) {
    for (int depth = 0; depth < 20; ++depth) text = "({T.I} in [1, 2] or {T.I} <> 7 and " + text + ")";
    return Analysed(report, text).tree.GetRoot();
  };
  // The two differ at the innermost level alone, where 6 satisfies the one and not the other, so
  // the comparison has to get through all 20 levels.
  const SelectionRangeNode some = nested("{T.I} > 5"), less = nested("{T.I} > 6");
  CHECK(some.Includes(some));
  CHECK(some.Includes(less));
  CHECK_FALSE(less.Includes(some));

  const auto listUpTo = [&](int32_t last) {
    SelectionRangeSet list(&report.field("T.I"), RangeKind::OneOf);
    // The values are added in falling order, from last down to 1.
    for (int32_t i = last; i; --i)
      list.values.push_back(MakeFieldValue(*list.field, ValueBytes::Of(i), true));
    return list;
  };
  SelectionRangeSet all = listUpTo(60'000), fewer = listUpTo(59'999);
  CHECK(all.Includes(fewer));
  CHECK_FALSE(fewer.Includes(all));
  // Negated, the shorter list admits all but 1 to 59999. What it shares with the longer one is
  // 60000, which is then told as a single closed interval and no longer as a list.
  fewer.Negate();
  REQUIRE(all.Intersect(fewer, {}));
  CHECK(textOf(all) == "7 [60000 60000]");
}
