/*
 * Sorts the live rows within the filter's ranges by their key fields, and finds the rows that
 * match a key. The fields of a row become one string of bytes, made so that comparing bytes gives
 * the order of the values; the strings lie one behind another in keys_, divided by keyStarts_.
 * After sort, equal keys are neighbours, so a look-up answers with a range of positions. find uses
 * a table of serials for a suitable single number, otherwise buckets for whole keys, which are
 * made at the first such search, and a binary search for beginnings of keys.
 */
#include "plugins/database/common/xbase/key_order.h"

#include <endian.h>

#include <algorithm>
#include <bit>
#include <cstring>

#include "framework/base/search.h"

namespace vr::xbase {
namespace {

constexpr uint64_t kSignBit = uint64_t(1) << 63;

// Zeros put null before every text, as those begin with 1. A number keeps its eight bytes even
// when null, and fillSerials knows null keys by their zeros.
void appendNullKeyPart(std::string& key, const FieldReader& field) {
  key.append(isOrderedAsNumber(field.type()) ? sizeof(double) : 1, '\0');
}

// A table cannot tell a text from the same text with blanks behind it.
void appendKeyPart(std::string& key, const FieldReader& field, const char* slot, bool isPrefix) {
  if (isOrderedAsNumber(field.type())) {
    // The bits of a negative number are inverted, and others get the sign bit: so they compare as whole
    // numbers.
    const auto bits = std::bit_cast<uint64_t>(orderedValue(field.type(), slot) + 0.0);  // -0 becomes 0.
    // 1.0 has the bits 3FF0000000000000 and becomes BFF0000000000000, while -1.0 becomes
    // 400FFFFFFFFFFFFF and so comes first. The highest byte has to lead, since keys are compared
    // from their first byte on.
    const uint64_t ordered = htobe64(bits & kSignBit ? ~bits : bits | kSignBit);
    key.append(reinterpret_cast<const char*>(&ordered), sizeof ordered);
    return;
  }
  // A text that fills its slot may have no closing zero, so the search for one ends with the slot.
  std::string_view text(slot, strnlen(slot, field.length()));
  while (text.ends_with(' ')) text.remove_suffix(1);
  // This byte keeps an empty text apart from null.
  key += '\1';
  key += text;
  // The zero keeps the parts of a key apart: "AB" and "C" differ from "A" and "BC". A prefix goes
  // without it, so that "AB" also finds "ABC".
  if (!isPrefix) key += '\0';
}

// The first eight bytes as a number; zeros stand for those that a shorter key lacks.
uint64_t headOfKey(std::string_view key) {
  uint64_t head = 0;
  if (key.size() >= sizeof head)
    std::memcpy(&head, key.data(), sizeof head);
  else
    std::memcpy(&head, key.data(), key.size());
  // As a big-endian number the head compares like the bytes themselves. Keys with equal heads may
  // still differ further on.
  return be64toh(head);
}

double numberOfKey(std::string_view key) {
  const uint64_t ordered = headOfKey(key);
  // Undoes what appendKeyPart does to a number, so it is only meant for keys that begin with one
  // that is not null.
  return std::bit_cast<double>(ordered & kSignBit ? ordered & ~kSignBit : ~ordered);
}

// Most keys are no longer than their head. Numbers differ in its first bytes, which are therefore folded in.
size_t hashOfKey(std::string_view key, uint64_t head) {
  if (key.size() > sizeof head) return std::hash<std::string_view>()(key);
  constexpr uint64_t kGoldenRatio = 0x9E3779B97F4A7C15;
  const uint64_t mixed = (head ^ head >> 32) * kGoldenRatio;
  // Buckets are chosen by the lowest bits of the hash, but the upper half of the product is the
  // better mixed one.
  return mixed >> 32;
}

}  // namespace

KeyOrder::KeyOrder(Table& table, std::vector<FieldReader> fields, const RowFilter& filter)
    : fields_(std::move(fields)) {
  // Each field has one buffer, which serves for all rows.
  std::vector<std::string> slots;
  for (const FieldReader& field : fields_) slots.emplace_back(field.length(), '\0');
  for (uint32_t number = 0; number < table.rowCount(); ++number) {
    const char* row = table.row(number);
    if (!Table::isLive(row) || !filter.isInRanges(row)) continue;
    for (size_t i = 0; i < fields_.size(); ++i) {
      if (fields_[i].write(row, slots[i].data()))
        appendKeyPart(keys_, fields_[i], slots[i].data(), /*isPrefix=*/false);
      else
        appendNullKeyPart(keys_, fields_[i]);
    }
    rows_.push_back(number);
    keyStarts_.push_back(keys_.size());
  }
  // The serials are positions in the sorted order, so they can only be filled afterwards.
  sort();
  if (fields_.size() == 1 && isOrderedAsNumber(fields_[0].type())) fillSerials();
}

void KeyOrder::sort() {
  std::vector<std::pair<uint64_t, uint32_t>> order;  // The head of a key, and its entry.
  order.reserve(size());
  for (uint32_t entry = 0; entry < size(); ++entry) order.emplace_back(headOfKey(keyOf(entry)), entry);
  // Most pairs are decided by comparing two integers, and only equal heads need the keys. The
  // entry comes last, which keeps rows with equal keys in the order of the file.
  std::ranges::sort(order, [&](const auto& a, const auto& b) {
    if (a.first != b.first) return a.first < b.first;
    return std::pair(keyOf(a.second), a.second) < std::pair(keyOf(b.second), b.second);
  });

  std::vector<uint32_t> rows;
  std::string keys;
  std::vector<size_t> keyStarts{0};
  keys.reserve(keys_.size());
  // keyOf still reads the old keys_ in this loop, so the members are replaced only after it.
  for (const auto& [head, entry] : order) {
    rows.push_back(rows_[entry]);
    keys += keyOf(entry);
    keyStarts.push_back(keys.size());
  }
  rows_ = std::move(rows);
  keys_ = std::move(keys);
  keyStarts_ = std::move(keyStarts);
}

std::vector<uint32_t> KeyOrder::rowsDescending() const {
  std::vector<uint32_t> rows;
  rows.reserve(size());
  // The runs of equal keys are taken from the back, but each keeps its inner order. Keys A, B, B
  // of the rows 5, 2, 7 give 2, 7, 5, where a plain reversal would give 7, 2, 5.
  for (uint32_t first, end = size(); end > 0; end = first) {
    for (first = end - 1; first > 0 && keyOf(first - 1) == keyOf(end - 1);) --first;
    rows.insert(rows.end(), rows_.begin() + first, rows_.begin() + end);
  }
  return rows;
}

KeyOrder::Matches KeyOrder::find(const char* key, const DriverFlag* partNulls, size_t partCount,
                                 bool partial) {
  // Serials exist only for a key of one number, so there is one part to look at, and `partial`
  // changes nothing.
  if (!serialStarts_.empty())
    return partNulls && partNulls[0] ? Matches() : findSerial(orderedValue(fields_[0].type(), key));

  sought_.clear();
  for (size_t part = 0; part < partCount; ++part) {
    // A null part matches no row, not even one where the field is null.
    if (partNulls && partNulls[part]) return {};
    appendKeyPart(sought_, fields_[part], key, partial && part + 1 == partCount);
    key += fields_[part].length();
  }

  // A number is always eight whole bytes in a key, so it has no prefix. Fewer parts than the key
  // has still make a beginning, which the buckets cannot find.
  const bool endsInPrefix = partial && !isOrderedAsNumber(fields_[partCount - 1].type());
  return partCount == fields_.size() && !endsInPrefix ? findWhole(sought_) : findBeginning(sought_);
}

// Makes a table that leads from a value straight to its rows. The whole numbers 10, 10, 12 give
// the starts 0, 2, 2, 3: 10 has the positions from 0 up to 2, 11 has none, and 12 has position 2.
void KeyOrder::fillSerials() {
  constexpr double kMostSerialsOfRow = 4, kHundredths = 100;
  const uint32_t first = firstFailing(0, size(), [&](uint32_t at) { return headOfKey(keyOf(at)) == 0; });
  if (first == size()) return;  // All keys are null.
  const FieldType type = fields_[0].type();
  serialStep_ = type == FieldType::Number || type == FieldType::Currency ? kHundredths : 1;
  leastSerial_ = numberOfKey(keyOf(first));
  // A wider range would need too large a table. Written so, the test also refuses infinite numbers.
  if (!((numberOfKey(keyOf(size() - 1)) - leastSerial_) / serialStep_ < kMostSerialsOfRow * size())) return;

  std::vector<uint32_t> starts;
  for (uint32_t position = first; position < size(); ++position) {
    const double value = numberOfKey(keyOf(position));
    const auto serial = size_t((value - leastSerial_) / serialStep_);
    // With a step of 100 from 300 on, 500 has serial 2, but 350 would fall on serial 0, which
    // stands for 300. One such value gives up the table, and find goes by buckets instead.
    if (leastSerial_ + double(serial) * serialStep_ != value) return;
    starts.resize(serial + 1, position);
  }
  starts.push_back(size());
  serialStarts_ = std::move(starts);
}

KeyOrder::Matches KeyOrder::findSerial(double value) const {
  const double steps = (value - leastSerial_) / serialStep_;
  // Written so, the test also refuses a value that is not a number. The last start only ends the
  // last serial, hence the size less one.
  if (!(steps >= 0 && steps < double(serialStarts_.size() - 1))) return {};
  const auto serial = size_t(steps);
  if (leastSerial_ + double(serial) * serialStep_ != value) return {};
  return {serialStarts_[serial], serialStarts_[serial + 1]};
}

void KeyOrder::fillBuckets() {
  std::vector<Matches> runs;
  for (uint32_t position = 0; position < size(); ++position) {
    if (runs.empty() || keyOf(position) != keyOf(runs.back().first)) runs.push_back({position});
    runs.back().end = position + 1;
  }
  // At least half of the buckets stay empty, so that every search soon meets one.
  buckets_.resize(std::bit_ceil(2 * runs.size() + 1));
  // The end of a run is at least 1, so an end of 0 marks a free bucket. A taken one sends the run
  // to the next, and the mask leads from the last back to the first. That needs a power of two: 3
  // runs get bit_ceil(7) = 8 buckets.
  for (const Matches& run : runs) {
    const uint64_t head = headOfKey(keyOf(run.first));
    size_t at = hashOfKey(keyOf(run.first), head);
    while (buckets_[at & (buckets_.size() - 1)].matches.end) ++at;
    buckets_[at & (buckets_.size() - 1)] = {head, run};
  }
}

KeyOrder::Matches KeyOrder::findWhole(std::string_view key) {
  if (buckets_.empty()) fillBuckets();
  const uint64_t head = headOfKey(key);
  for (size_t at = hashOfKey(key, head);; ++at) {
    const Bucket& bucket = buckets_[at & (buckets_.size() - 1)];
    if (!bucket.matches.end) return {};
    // For up to eight bytes the head decides. Longer keys are compared in full, since texts with
    // the same first seven letters share a head.
    if (bucket.head == head && (key.size() <= sizeof head || keyOf(bucket.matches.first) == key))
      return bucket.matches;
  }
}

KeyOrder::Matches KeyOrder::findBeginning(std::string_view beginning) const {
  // Keys with the same beginning are neighbours, and none of them sorts before the beginning
  // itself. Of the texts A, AB, ABC, B, the prefix "AB" gets the positions from 1 up to 3. If
  // nothing matches, both ends are equal.
  const uint32_t first = firstFailing(0, size(), [&](uint32_t at) { return keyOf(at) < beginning; });
  return {first, firstFailing(first, size(), [&](uint32_t at) { return keyOf(at).starts_with(beginning); })};
}

}  // namespace vr::xbase
