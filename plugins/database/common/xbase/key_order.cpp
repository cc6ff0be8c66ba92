#include "plugins/database/common/xbase/key_order.h"

#include <algorithm>
#include <bit>

namespace vr::xbase {
namespace {

constexpr char kNullKeyPart = 0, kKeyPart = 1;

// A table cannot tell a text from the same text with blanks behind it.
void appendKeyPart(std::string& key, const FieldReader& field, const char* slot, bool isPrefix) {
  if (isOrderedAsNumber(field.type())) {
    constexpr uint64_t kSignBit = uint64_t(1) << 63;
    const auto bits = std::bit_cast<uint64_t>(orderedValue(field.type(), slot) + 0.0);  // -0 becomes 0.
    const uint64_t ordered = bits & kSignBit ? ~bits : bits | kSignBit;
    char part[1 + sizeof ordered] = {kKeyPart};
    for (size_t i = 0; i < sizeof ordered; ++i) part[sizeof ordered - i] = char(ordered >> 8 * i);
    key.append(part, sizeof part);
    return;
  }
  std::string_view text(slot, strnlen(slot, field.length()));
  while (text.ends_with(' ')) text.remove_suffix(1);
  key += kKeyPart;
  key += text;
  if (!isPrefix) key += '\0';
}

// The first eight bytes as a number; `filler` stands for those that a shorter key lacks.
uint64_t headOfKey(std::string_view key, char filler = 0) {
  if (key.size() >= sizeof(uint64_t)) return bigEndianAt<uint64_t>(key, 0);
  char bytes[sizeof(uint64_t)];
  std::fill(std::ranges::copy(key, bytes).out, std::end(bytes), filler);
  return bigEndianAt<uint64_t>({bytes, sizeof bytes}, 0);
}

// The first position from `first` on, and before `end`, for which the test fails. It is written so that the
// compiler needs no jump for the test's outcome, which the processor could not foresee.
template <class Test>
uint32_t firstFailing(uint32_t first, uint32_t end, Test test) {
  uint32_t count = end - first;
  for (; count > 1; count -= count / 2) first += test(first + count / 2 - 1) ? count / 2 : 0;
  return first + (count == 1 && test(first));
}

// The same, for a position that is likely to be near the first.
template <class Test>
uint32_t firstFailingNearby(uint32_t first, uint32_t end, Test test) {
  uint64_t step = 1;
  for (; step <= end - first && test(uint32_t(first + step - 1)); step *= 2) first += uint32_t(step);
  return firstFailing(first, uint32_t(std::min<uint64_t>(first + step - 1, end)), test);
}

}  // namespace

KeyOrder::KeyOrder(Table& table, std::vector<FieldReader> fields, const RowFilter& filter)
    : fields_(std::move(fields)) {
  std::vector<std::string> slots;
  for (const FieldReader& field : fields_) slots.emplace_back(field.length(), '\0');
  for (uint32_t number = 0; number < table.rowCount(); ++number) {
    const char* row = table.row(number);
    if (!Table::isLive(row) || !filter.isInRanges(row)) continue;
    for (size_t i = 0; i < fields_.size(); ++i) {
      if (fields_[i].write(row, slots[i].data()))
        appendKeyPart(keys_, fields_[i], slots[i].data(), /*isPrefix=*/false);
      else
        keys_ += kNullKeyPart;
    }
    rows_.push_back(number);
    keyStarts_.push_back(keys_.size());
  }
  sort();
}

void KeyOrder::sort() {
  std::vector<std::pair<uint64_t, uint32_t>> order;  // The head of a key, and its entry.
  order.reserve(size());
  for (uint32_t entry = 0; entry < size(); ++entry) order.emplace_back(headOfKey(keyOf(entry)), entry);
  std::ranges::sort(order, [&](const auto& a, const auto& b) {
    if (a.first != b.first) return a.first < b.first;
    return std::pair(keyOf(a.second), a.second) < std::pair(keyOf(b.second), b.second);
  });

  std::vector<uint32_t> rows;
  std::string keys;
  std::vector<size_t> keyStarts{0};
  keys.reserve(keys_.size());
  for (const auto& [head, entry] : order) {
    heads_.push_back(head);
    rows.push_back(rows_[entry]);
    keys += keyOf(entry);
    keyStarts.push_back(keys.size());
  }
  rows_ = std::move(rows);
  keys_ = std::move(keys);
  keyStarts_ = std::move(keyStarts);
}

KeyOrder::Matches KeyOrder::find(const char* key, const DriverFlag* partNulls, size_t partCount,
                                 bool partial) {
  sought_.clear();
  for (size_t part = 0; part < partCount; ++part) {
    if (partNulls && partNulls[part]) return {};
    appendKeyPart(sought_, fields_[part], key, partial && part + 1 == partCount);
    key += fields_[part].length();
  }

  const uint64_t lowest = headOfKey(sought_), highest = headOfKey(sought_, char(0xFF));
  uint32_t first = firstFailing(0, size(), [&](uint32_t at) { return heads_[at] < lowest; });
  uint32_t end = firstFailingNearby(first, size(), [&](uint32_t at) { return heads_[at] <= highest; });
  if (sought_.size() <= sizeof(uint64_t)) return {first, end};

  first = firstFailing(first, end, [&](uint32_t at) { return keyOf(at) < sought_; });
  end = firstFailingNearby(first, end, [&](uint32_t at) { return keyOf(at).starts_with(sought_); });
  return {first, end};
}

}  // namespace vr::xbase
