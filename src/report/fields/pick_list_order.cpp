/*
 * Merges new values into the list a parameter offers and puts the result in the order asked for.
 * Merge joins both lists, writes each value as text, keeps the last entry of each text, and stops
 * there if the method does not suit the type. Otherwise it makes a key for each entry and works
 * out in one pass where inserting the values one by one would have put them, sorting indexes
 * before it moves the entries. The list, the texts and the keys share their indexes, so duplicates
 * must be dropped before the keys are made.
 */
#include "report/fields/pick_list_order.h"

#include <algorithm>
#include <numeric>
#include <unordered_set>

#include "values/literal.h"
#include "values/typed_text.h"

namespace vr {
namespace {

// What an entry is compared by, made once.
struct PickListKey {
  std::string text;
  uint64_t beginning = 0;  // of the text, by QMStrSortPrefix
  ValueBytes value;
};

// Written texts and descriptions read back both go through this, so a currency amount has the form
// of a number in either direction, and the numeric methods suit both types.
FieldType typeOfTexts(FieldType type) {
  return type == FieldType::Currency ? FieldType::Number : type;
}

bool isAlphabetical(VRParameterPicklistSortMethod method) {
  return method == vrAlphanumericAscending || method == vrAlphanumericDescending;
}

class PickListKeys {
 public:
  PickListKeys(const PickListOrder& order, const std::vector<ParameterDefault>& list,
               std::vector<std::string>& texts)
      : byText_(isAlphabetical(order.method)),
        isDescending_(order.method == vrAlphanumericDescending || order.method == vrNumericDescending ||
                      order.method == kLatestFirst),
        compareTexts_(order.compare),
        compareValues_(ValueOrder::Exact(order.type, order.compare)),
        keys_(list.size()) {
    for (size_t i = 0; i < list.size(); ++i) {
      PickListKey& key = keys_[i];
      if (byText_) {
        // Takes the texts away from the caller, who can't use them after this.
        key.text = order.onDescription ? list[i].description : std::move(texts[i]);
        key.beginning = QMStrSortPrefix(key.text);
      } else if (order.onDescription) {
        bool understood = true;
        key.value = FLValue::FromText(typeOfTexts(order.type), list[i].description, &understood);
        // A null value makes canCompare answer false, and Merge then leaves the entry behind its
        // leader.
        if (!understood) key.value = {};
      } else {
        key.value = list[i].value;
      }
    }
  }

  bool canCompare(uint32_t entry) const { return byText_ || !keys_[entry].value.IsNull(); }
  // Descending swaps the two entries instead of negating the result, so equal ones are still not
  // before each other, as sorting requires.
  bool isBefore(uint32_t a, uint32_t b) const {
    return isDescending_ ? compare(b, a) < 0 : compare(a, b) < 0;
  }

 private:
  // By value, neither entry may be null; Merge compares only entries that passed canCompare. By
  // text, the full comparison runs just when the prefixes are equal, so the prefixes must agree
  // with its order.
  int compare(uint32_t a, uint32_t b) const {
    const PickListKey &x = keys_[a], &y = keys_[b];
    if (!byText_) return compareValues_(x.value.data(), y.value.data());
    if (x.beginning != y.beginning) return x.beginning < y.beginning ? -1 : 1;
    return compareTexts_(x.text, y.text);
  }

  const bool byText_, isDescending_;
  const StringCompare compareTexts_;
  const ValueOrder compareValues_;
  std::vector<PickListKey> keys_;
};

// Of entries with the same text only the last one stays. Answers how many of the first ones are left.
size_t dropReplaced(std::vector<ParameterDefault>& list, std::vector<std::string>& texts, size_t first) {
  std::unordered_set<std::string_view> found;
  found.reserve(list.size());
  std::vector<bool> stays(list.size());
  // Going backwards, the first one met is the last in the list. Texts A, B, A with first = 2 leave
  // B, A, and the answer is 1.
  for (size_t i = list.size(); i-- > 0;) stays[i] = found.insert(texts[i]).second;
  if (found.size() == list.size()) return first;
  // The set holds views into the texts, which are about to be moved.
  found.clear();

  const size_t firstLeft = size_t(std::count(stays.begin(), stays.begin() + ptrdiff_t(first), true));
  size_t left = 0;
  for (size_t i = 0; i < list.size(); ++i) {
    if (!stays[i]) continue;
    if (left != i) {
      list[left] = std::move(list[i]);
      texts[left] = std::move(texts[i]);
    }
    ++left;
  }
  list.resize(left);
  texts.resize(left);
  return firstLeft;
}

}  // namespace

std::string ParameterValueText(FieldType type, const ValueBytes& value) {
  if (type == FieldType::String) return std::string(valueText(value.data()));
  return FLValue::WriteFormulaLiteral(typeOfTexts(type), value.data(), FLLiteralStyle::Entry);
}

// With vrNoSort this is false, so Merge keeps the order of arrival.
bool PickListOrder::appliesToType() const {
  if (method == vrNumericAscending || method == vrNumericDescending)
    return typeOfTexts(type) == FieldType::Number;
  if (method == kEarliestFirst || method == kLatestFirst) return IsMomentType(type);
  return isAlphabetical(method);
}

void PickListOrder::Merge(std::vector<ParameterDefault>& list, std::vector<ParameterDefault> added) const {
  size_t present = list.size();
  std::ranges::move(added, std::back_inserter(list));
  std::vector<std::string> texts;
  texts.reserve(list.size());
  for (const ParameterDefault& entry : list) texts.push_back(ParameterValueText(type, entry.value));
  present = dropReplaced(list, texts, present);
  if (!appliesToType()) return;

  // Among equal ones the newer entry comes first by these methods.
  const bool newestFirst = isAlphabetical(method) || method == kLatestFirst;
  // Indexes below `present` are entries that were there before; the others are new.
  const PickListKeys keys(*this, list, texts);
  const auto goesBefore = [&](uint32_t entry, uint32_t other) {
    return newestFirst ? !keys.isBefore(other, entry) : keys.isBefore(entry, other);
  };

  // Nothing is ever put right before an entry that a greater one precedes, or that cannot be compared. Such
  // an entry follows the one that was last when it came, its leader; only leaders are sorted.
  constexpr uint32_t kNone = UINT32_MAX;
  std::vector<uint32_t> leaders, leaderOf(list.size());
  uint32_t last = kNone;
  for (uint32_t i = 0; i < list.size(); ++i) {
    // Ascending, with 10, 5, 20 present and 7 added: 5 follows 10, while 10, 20 and 7 are leaders.
    // Sorted, they are 7, 10, 20, and the list becomes 7, 10, 5, 20.
    const bool follows = !keys.canCompare(i) || (i < present && last != kNone && goesBefore(i, last));
    leaderOf[i] = follows ? last : i;
    if (follows) continue;
    leaders.push_back(i);
    if (last == kNone || !goesBefore(i, last)) last = i;
  }
  // The stable sort then has the newer of equal leaders first. If 3 and 4 are both described as
  // "Small" and 4 came later, 4 is offered first.
  if (newestFirst) std::ranges::reverse(leaders);
  std::ranges::stable_sort(leaders, [&](uint32_t a, uint32_t b) { return keys.isBefore(a, b); });

  std::vector<uint32_t> place(list.size()), order(list.size());  // place: of a leader, from 1
  for (uint32_t i = 0; i < leaders.size(); ++i) place[leaders[i]] = i + 1;
  const auto placeOf = [&](uint32_t entry) {
    // Place 0 is for entries that came before any leader; they stay at the head of the list.
    return leaderOf[entry] == kNone ? 0 : place[leaderOf[entry]];
  };
  std::iota(order.begin(), order.end(), 0);
  // A leader has a lower index than its followers, so the stable sort keeps it in front of them
  // and them in order of arrival.
  std::ranges::stable_sort(order, {}, placeOf);
  std::vector<ParameterDefault> sorted;
  sorted.reserve(list.size());
  for (const uint32_t entry : order) sorted.push_back(std::move(list[entry]));
  list = std::move(sorted);
}

}  // namespace vr
