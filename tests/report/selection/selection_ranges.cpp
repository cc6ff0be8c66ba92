/*
 * Checks how selection range sets are intersected, united and negated, and what they turn into for
 * a driver or a server. A table case gives its operands as a kind with integers; setOf makes sets
 * of them on a report field, the operation changes the first one in place, and textOf puts the
 * result into a string for comparison. That string starts with the number of the resulting kind,
 * followed by its values or intervals. A result of "25" means that the combination or negation has
 * no answer.
 */
#include "conditions.h"
#include "report/fields/special_fields.h"
#include "report/selection/push_down.h"

using namespace vr;
using enum RangeKind;

namespace {

struct Given {
  RangeKind kind;
  std::vector<int32_t> values;
};

// As the select expert makes them.
SelectionRangeSet setOf(RDFieldDefinition& field, const Given& given) {
  SelectionRangeSet set(&field, given.kind);
  // Text fields get the number as digits, so one table serves both types of field. Less and
  // Greater pass false as the last argument because their value does not belong to the set; textOf
  // shows such a value with a mark, so Less 3 reads "3 3!" and GreaterOrEqual 3 reads "6 3".
  for (int32_t value : given.values)
    set.values.push_back(MakeFieldValue(field,
                                        field.GetValueType() == FieldType::String
                                            ? ValueBytes::OfText(std::to_string(value))
                                            : ValueBytes::Of(value),
                                        given.kind != Less && given.kind != Greater));
  return set;
}

struct Combination {
  Given first, second;
  std::string result;  // "25": it cannot be said
  const char* field = "T.I";
};

template <class Combine>
void checkAll(std::initializer_list<Combination> cases, Combine combine) {
  SelectionReport report;
  for (auto& c : cases) {
    // The second set takes its field from the first, since sets of two different fields are never
    // combined.
    const SelectionRangeSet first = setOf(report.field(c.field), c.first),
                            second = setOf(*first.field, c.second);
    INFO(textOf(first), " with ", textOf(second));
    // Combining changes the set in place, so each of the two runs below needs its own copy of the
    // first operand.
    SelectionRangeSet changed = first, kept = first;
    // Success must be reported exactly when a result other than "25" is expected. Without
    // keepOnFailure a failed set itself ends up as "25".
    CHECK(combine(changed, second, false) == (c.result != "25"));
    CHECK(textOf(changed) == c.result);
    // With keepOnFailure a failed combination must leave the set as it was, so that a caller can
    // go on with the old condition.
    if (!combine(kept, second, true)) CHECK(textOf(kept) == textOf(first));
  }
}

}  // namespace

// Excluding kinds merge what they leave out: NotBetween 4 to 8 and NotBetween 1 to 5 give one
// excluded range, 1 to 8. An empty result is still an answer: Less 3 with GreaterOrEqual 3 gives
// "11" without intervals, not "25".
TEST_CASE("Intersections") {
  // OneOf 9, 1, 4, 1 with Less 9 shows the clean-up of lists: 9 falls out, the second 1 is
  // dropped, and the rest is sorted into [1 1] [4 4].
  checkAll(
      {
          {{Any}, {Less, {3}}, "3 3!"},
          {{GreaterOrEqual, {3}}, {LessOrEqual, {7}}, "7 [3 7]"},
          {{Between, {3, 7}}, {NotEqual, {5}}, "11 [3 5) (5 7]"},
          {{NotOneOf, {3, 9}}, {Between, {3, 7}}, "7 (3 7]"},
          {{Greater, {3}}, {GreaterOrEqual, {3}}, "7 (3 *)"},
          {{OneOf, {9, 1, 4, 1}}, {Less, {9}}, "11 [1 1] [4 4]"},
          {{Less, {3}}, {GreaterOrEqual, {3}}, "11"},
          {{NotBetween, {4, 8}}, {NotBetween, {1, 5}}, "8 [1 8]"},
          {{NotEqual, {4}}, {NotEqual, {1}}, "12 [1 1] [4 4]"},
          {{NotLike, {1, 2}}, {NotLike, {3, 3}}, "20 [1 1] [2 2] [3 3]", "T.S"},
          {{StartsWithNone, {1, 1}}, {NotStartsWith, {2}}, "24 [1 1] [2 2]", "T.S"},
          {{Like, {1}}, {Like, {2}}, "25", "T.S"},
          {{Between, {1, 5}}, {Between, {2, 9}}, "25", "T.T"},
          {{IsNotNull}, {Less, {3}}, "25"},
      },
      [](auto& set, auto& other, bool keep) { return set.Intersect(other, {.keepOnFailure = keep}); });
}

// With preferNarrower one operand may stand for the whole result, even where that is not the exact
// intersection. Between 3 and 7 stays [3 7] although NotEqual 5 would cut it, and Equal 3 with
// Equal 4 stays at 3. Two open ranges are still joined exactly, as (2 9).
TEST_CASE("Intersections that prefer the narrower set") {
  checkAll(
      {
          {{Between, {3, 7}}, {NotEqual, {5}}, "7 [3 7]"},
          {{Between, {3, 7}}, {OneOf, {1, 2}}, "9 1 2"},
          {{Equal, {3}}, {Equal, {4}}, "1 3"},
          {{Like, {1}}, {StartsWith, {2}}, "17 1", "T.S"},
          {{Like, {1}}, {InIntervals, {2, 3}}, "11 [2 3]", "T.S"},
          {{Less, {9}}, {Like, {2}}, "17 2", "T.S"},
          {{Less, {9}}, {Greater, {2}}, "7 (2 9)"},
      },
      [](auto& set, auto& other, bool keep) {
        return set.Intersect(other, {.preferNarrower = true, .keepOnFailure = keep});
      });
}

// A union of two open ranges is expressed by the gap between them. Greater 10 with Less 5 leaves
// out [5 10], and with LessOrEqual 5 the gap begins after 5. Where no gap is left, as with
// LessOrEqual 5 and Greater 5, there is no answer. Lists and intervals are only appended, so Equal
// 3 with OneOf 1, 3 keeps both threes.
TEST_CASE("Unions") {
  checkAll(
      {
          {{Any}, {Equal, {3}}, "1 3"},
          {{Equal, {3}}, {OneOf, {1, 3}}, "9 3 1 3"},
          {{Equal, {3}}, {Between, {1, 5}}, "11 [3 3] [1 5]"},
          {{Greater, {10}}, {Less, {5}}, "8 [5 10]"},
          {{LessOrEqual, {5}}, {Greater, {10}}, "8 (5 10]"},
          {{Less, {5}}, {Greater, {5}}, "8 [5 5]"},
          {{LessOrEqual, {5}}, {Greater, {5}}, "25"},
          {{Greater, {5}}, {Less, {10}}, "25"},
          {{Less, {5}}, {Less, {10}}, "25"},
          {{RangeKind::Attribute, {1}}, {RangeKind::Attribute, {2}}, "28 [1 1] [2 2]", "T.S"},
          {{Like, {1}}, {LikeAny, {2, 2}}, "25", "T.S"},
      },
      [](auto& set, auto& other, bool keep) { return set.Union(other, keep); });
}

TEST_CASE("Sets of two fields, and bounds that are formula text, are not combined") {
  SelectionReport report;
  SelectionRangeSet set = setOf(report.field("T.S"), {Less, {3}}), open(set.field, Greater);
  // No keepOnFailure is given here, yet the last check finds the set unchanged: a different field
  // is refused before anything is touched.
  CHECK(!set.Intersect(setOf(report.field("T.I"), {Less, {2}}), {}));
  open.values = {MakeParameterReferenceValue("{?Least}")};
  CHECK(!set.Intersect(open, {.keepOnFailure = true}));
  CHECK(textOf(set) == "3 3!");
}

// Negation turns the bound around along with the kind: Less 3 leaves 3 out, so its opposite
// includes it, and LessOrEqual 3 becomes a Greater that excludes 3.
TEST_CASE("Negation") {
  SelectionReport report;
  const std::pair<Given, std::string> cases[] = {
      {{Less, {3}}, "6 3"},
      {{LessOrEqual, {3}}, "4 3!"},
      {{Between, {3, 3}}, "8 [3 3]"},
      {{True}, "16"},
      {{Any}, "25"},
      {{IsNull}, "25"},
      {{RangeKind(77)}, "25"},
  };
  for (auto& [given, negated] : cases) {
    SelectionRangeSet set = setOf(report.field("T.I"), given);
    set.Negate();
    CHECK(textOf(set) == negated);
  }
  // Negating twice must give back each kind from Equal to AttributeNone. The loop relies on these
  // being consecutive numbers, and a set needs neither a field nor values for it.
  for (int kind = int(Equal); kind <= int(AttributeNone); ++kind) {
    SelectionRangeSet set(nullptr, RangeKind(kind));
    set.Negate();
    set.Negate();
    CHECK(int(set.kind) == kind);
  }
}

TEST_CASE("The entries that a driver gets") {
  SelectionReport report;
  FieldReference whole(nullptr, &report.field("T.I"));
  // Writes a record as "not" if it excludes, then the lower and upper end of each entry, with *
  // for an open end, then "null" if it tests for null. Whether an end is included does not show in
  // this text.
  auto entries = [&](const Given& given) {
    const auto record = setOf(*whole, given).FromObjectList();
    if (!record) return std::string("none");
    CHECK(record->column == static_cast<RDDatabaseFieldDefinition&>(*whole).GetFieldHandle());
    std::string text = record->positive ? "" : "not";
    for (const RangeElement& one : record->entries)
      for (const ValueBytes* end : {&one.lower, &one.upper})
        text += end->IsNull() ? " *" : " " + std::to_string(valueAs<int16_t>(end->data()));
    return text + (record->testsNull ? " null" : "");
  };
  const std::pair<Given, std::string> cases[] = {
      {{Equal, {3}}, " 3 3"},
      {{Less, {3}}, " * 3"},
      {{GreaterOrEqual, {3}}, " 3 *"},
      {{NotOneOf, {3, 4}}, "not 3 3 4 4"},
      {{InIntervals, {1, 2, 5, 6}}, " 1 2 5 6"},
      {{False}, " 0 0"},
      {{IsNotNull}, "not * * null"},
      {{InIntervals}, "none"},
      {{InPeriod, {1}}, "none"},
  };
  for (auto& [given, expected] : cases) CHECK(entries(given) == expected);
  // A formula is no database column, so a driver gets no entries for it.
  CHECK(!setOf(report.addFormula("F", "''"), {Equal, {1}}).FromObjectList());
}

TEST_CASE("A server gets names, and patterns behind their operator") {
  SelectionReport report;
  FieldReference text(nullptr, &report.field("T.S"));
  const std::pair<RangeKind, std::string> cases[] = {{Between, "12"},
                                                     {Like, "VANTREL_LIKE12"},
                                                     {StartsWithNone, "VANTREL_STARTWITH12"},
                                                     {RangeKind::Attribute, "VANTREL_UDA12"}};
  for (auto& [kind, value] : cases) {
    // The value is given twice: for Between these are the two bounds, and for the pattern kinds
    // the pair must still come out as a single entry.
    const auto record = setOf(*text, {kind, {12, 12}}).FromFieldList();
    REQUIRE((record && record->entries.size() == 1));
    CHECK(record->table + "." + record->field == "T.S");
    CHECK((record->type == FieldType::String && record->length == 5));
    CHECK(record->entries[0].lower == ValueBytes::OfText(value));
    CHECK(record->entries[0].upper == ValueBytes::OfText(value));
    CHECK(std::string_view(value).starts_with(patternKeyword(record->pattern)));
    CHECK((record->pattern == PatternKind::None) == (kind == Between));
  }

  const auto openBelow = setOf(*text, {Less, {1}}).FromFieldList();
  CHECK((openBelow->entries[0].lower.IsNull() && !openBelow->entries[0].upperInclusive));

  // An SQL expression belongs to no table, so the name that is put together below starts with the
  // dot.
  RDSQLExpressionFieldDefinition* expression = nullptr;
  must(report.fields().GetSQLExpressionField("Upper", expression));
  const auto ofExpression = setOf(*expression, {Equal, {1}}).FromFieldList();
  CHECK(ofExpression->table + "." + ofExpression->field == ".Upper");
}
