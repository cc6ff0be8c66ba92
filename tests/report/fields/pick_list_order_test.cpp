/*
 * Checks the merging of new values into a pick list against a plain model that inserts them one at
 * a time. Random lists go through both, and the results are compared as text that shows value and
 * description. Since the model defines the expected order, a change to the rules for ties or
 * unreadable keys has to be made there too. Values that are already in the list are left to a
 * second test with fixed results.
 */
#include "report/fields/pick_list_order.h"

#include <random>

#include "support/test_pch.h"
#include "values/typed_text.h"

using namespace vr;

namespace {

// The rounds pick from these by remainder of 7, so a new method needs that divisor raised, or it
// is never tried.
constexpr VRParameterPicklistSortMethod kMethods[] = {
    vrNoSort,           vrAlphanumericAscending, vrAlphanumericDescending,
    vrNumericAscending, vrNumericDescending,     kEarliestFirst,
    kLatestFirst};

// One value after the other, each before the first that it must precede.
void addSingly(const PickListOrder& order, std::vector<ParameterDefault>& list,
               const std::vector<ParameterDefault>& added) {
  const auto key = [&](const ParameterDefault& entry) {
    return order.onDescription ? entry.description : ParameterValueText(order.type, entry.value);
  };
  const bool byText = order.method == vrAlphanumericAscending || order.method == vrAlphanumericDescending;
  // True if `present` has to stand behind `entry`. Ties differ by method: by text, a new entry
  // goes before its equals, while by number it goes behind them.
  const auto mustFollow = [&](const ParameterDefault& present, const ParameterDefault& entry) {
    int difference = 0;
    if (byText) {
      difference = order.compare(key(present), key(entry));
    } else {
      bool understood[2] = {};
      const double values[] = {
          valueAs<double>(FLValue::FromText(order.type, key(present), &understood[0]).data()),
          valueAs<double>(FLValue::FromText(order.type, key(entry), &understood[1]).data())};
      // A key that is no number decides nothing. Adding "2" in ascending order to "a", "10" passes
      // over "a" and lands before "10"; adding "a" finds nothing to precede and goes to the end.
      if (!understood[0] || !understood[1]) return false;
      difference = values[0] < values[1] ? -1 : values[0] > values[1];
    }
    switch (order.method) {
      case vrAlphanumericAscending: return difference >= 0;
      case vrAlphanumericDescending: return difference <= 0;
      case vrNumericAscending: return difference > 0;
      case vrNumericDescending: return difference < 0;
      default: return false;
    }
  };
  for (const ParameterDefault& entry : added) {
    // The old entry must go before the search, because erasing afterwards would invalidate the
    // place found.
    std::erase_if(list, [&](const ParameterDefault& present) { return present.value == entry.value; });
    // The list need not be sorted, so the first match counts. Without a match this is the end, and
    // the entry is appended.
    const auto place = std::ranges::find_if(
        list, [&](const ParameterDefault& present) { return mustFollow(present, entry); });
    list.insert(place, entry);
  }
}

std::string textOf(const std::vector<ParameterDefault>& list) {
  std::string text;
  for (const ParameterDefault& entry : list)
    text += ParameterValueText(FieldType::Number, entry.value) + ":" + entry.description + " ";
  return text;
}

}  // namespace

TEST_CASE("Many values get the places that they would get one after the other") {
  // The fixed seed makes a failing round come back on the next run.
  std::mt19937 random(7);
  for (int round = 0; round < 700; ++round) {
    const PickListOrder order{.type = FieldType::Number,
                              .method = kMethods[round % 7],
                              .onDescription = random() % 2 == 0,
                              .compare = random() % 2 ? QMStrCmp : QMStrCmpI};
    // A list of its own order gets new values, among them descriptions that are no numbers.
    std::vector<ParameterDefault> list, added;
    for (int i = 0; i < 12; ++i) {
      static constexpr const char* kDescriptions[] = {"1", "2", "10", "a", "A", ""};
      // As 7 and 12 have no common factor, the twelve values all differ: 0, 700, 200, 900 and 400
      // go to the list, the other seven are added. Descriptions are drawn from only six, so some
      // repeat and put the rule for ties to work.
      const double value = 100.0 * (i * 7 % 12);
      (i < 5 ? list : added).push_back({ValueBytes::Of(value), kDescriptions[random() % 6]});
    }
    std::ranges::shuffle(list, random);
    std::ranges::shuffle(added, random);
    CAPTURE(textOf(list));
    CAPTURE(textOf(added));
    CAPTURE(order.method);
    std::vector<ParameterDefault> expected = list;
    addSingly(order, expected, added);
    order.Merge(list, added);
    CHECK(textOf(list) == textOf(expected));
  }
}

TEST_CASE("A value that comes again takes a new place") {
  const struct {
    VRParameterPicklistSortMethod method;
    bool onDescription;
    const char* order;
  } cases[] = {{vrNoSort, false, "2.00:x 1.00:new "},
               {vrNumericAscending, false, "1.00:new 2.00:x "},
               {vrAlphanumericDescending, true, "2.00:x 1.00:new "}};
  // The list holds 1 as "old" and gets 2 as "x", then 1 as "new". Unsorted, 1 moves behind 2, as
  // it was added last; by description in descending order, "x" comes before "new".
  for (const auto& c : cases) {
    std::vector<ParameterDefault> list{{ValueBytes::Of(100.0), "old"}};
    PickListOrder{FieldType::Number, c.method, c.onDescription}.Merge(
        list, {{ValueBytes::Of(200.0), "x"}, {ValueBytes::Of(100.0), "new"}});
    CHECK(textOf(list) == c.order);
  }
}
