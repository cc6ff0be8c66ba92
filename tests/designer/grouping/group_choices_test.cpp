/*
 * Checks with tables how a group's choices fit together: which condition texts a field type has,
 * what an order and a condition become when they clash, and which name and formula a single
 * value's group gets. Each table row holds input and expected result, so a new case needs just
 * another row.
 */
#include "designer/grouping/group_choices.h"

#include "framework/app/message.h"
#include "support/test_report.h"

using namespace vr;

TEST_CASE("the conditions of each type") {
  const struct {
    FieldType type;
    size_t count;
    const char *first, *last;
  } cases[] = {{FieldType::Boolean, 7, "on any change.", "on next is no."},
               {FieldType::Date, 8, "for each day.", "for each year."},
               {FieldType::Time, 4, "for each second.", "for AM/PM."},
               {FieldType::DateTime, 12, "for each day.", "for AM/PM."}};
  for (auto& c : cases) {
    const std::vector<uint16_t> texts = groupConditionTexts(c.type);
    // Stops the case on a wrong count, since front() and back() below are undefined for an empty
    // vector.
    REQUIRE(texts.size() == c.count);
    CHECK(resourceText(texts.front()) == c.first);
    CHECK(resourceText(texts.back()) == c.last);
  }
  CHECK(groupConditionTexts(FieldType::String).empty());
}

TEST_CASE("an order and a condition that exclude each other: what was chosen last holds") {
  const struct {
    FieldType type;
    // Each clash is resolved in two ways. For the Boolean pair of ascending order and condition 1,
    // choosing the order last resets the condition to 0, while choosing the condition last keeps 1
    // and switches to the original order. Pairs that agree come back unchanged.
    GroupForming chosen, afterOrder, afterCondition;
  } cases[] = {
      {FieldType::Date, {vrDescendingOrder, 4}, {vrDescendingOrder, 4}, {vrDescendingOrder, 4}},
      {FieldType::Date, {vrSpecifiedOrder, 0}, {vrSpecifiedOrder, 0}, {vrSpecifiedOrder, 0}},
      {FieldType::Date, {vrSpecifiedOrder, 4}, {vrSpecifiedOrder, 0}, {vrAscendingOrder, 0}},
      {FieldType::Boolean, {vrAscendingOrder, 1}, {vrAscendingOrder, 0}, {vrOriginalOrder, 1}},
      {FieldType::Boolean, {vrOriginalOrder, 1}, {vrOriginalOrder, 1}, {vrOriginalOrder, 1}},
      {FieldType::Boolean, {vrDescendingOrder, 0}, {vrDescendingOrder, 0}, {vrDescendingOrder, 0}},
  };
  for (auto& c : cases) {
    CHECK(afterChoosingOrder(c.type, c.chosen) == c.afterOrder);
    CHECK(afterChoosingCondition(c.type, c.chosen) == c.afterCondition);
  }
}

TEST_CASE("a value's group, whatever the value holds") {
  TestReport report;
  const struct {
    const char *field, *literal, *name;
    RDValueRange group;
  } cases[] = {
      {"Customers.Country", "Peru", "Peru", {"Peru", "{Customers.Country} = \"Peru\""}},
      {"Customers.Country", "O'Neil \"Jr\"", "", {"O'Neil \"Jr\"", "{Customers.Country} = 'O''Neil \"Jr\"'"}},
      {"Orders.Id", "12", "12", {"12", "{Orders.Id} = 12"}},
      {"Orders.Id", "", "Any", {"Any", "{Orders.Id} = {Orders.Id}"}},
  };
  for (auto& c : cases) {
    // An empty name falls back to the literal. A text with double quotes is put in single quotes
    // with its apostrophe doubled, a number stays bare, and an empty literal compares the field
    // with itself.
    const RDValueRange group = namedGroupOf(report.field(c.field), c.literal, c.name);
    CHECK(group.name == c.group.name);
    CHECK(group.condition == c.group.condition);
  }
}
