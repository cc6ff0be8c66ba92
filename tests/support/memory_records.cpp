// A packed record:
//
//   twice, for the record and the formula record   presence bits, the values that are present (texts up to 0)
//   for each memo                                  length (4), bytes
#include "support/memory_records.h"

#include <numeric>

#include "engine/totals/arena.h"

namespace vr {
namespace {

constexpr size_t kBlockSize = 1 << 20, kSequenceSize = sizeof(uint32_t);

}  // namespace

MemoryRecords::MemoryRecords(size_t valuesInRecord, size_t valuesInFormulaRecord) {
  // Rounds up to whole bytes: 9 values need (9 + 7) / 8 = 2 bytes, and the first value then lies
  // at offset 2.
  parts_[0].length = parts_[0].presenceBytes = (valuesInRecord + 7) / 8;
  parts_[1].length = parts_[1].presenceBytes = (valuesInFormulaRecord + 7) / 8;
}

// The new value starts at the old end of its part: with 2 presence bytes, a first value of 4 bytes
// gets offset 2 and the length becomes 6. Its presence bit is the number of places before it, so
// no more places may be added than the constructor counted.
std::optional<FieldPlace> MemoryRecords::addPlace(FieldType type, size_t length, bool inFormulaRecord) {
  Part& part = parts_[inFormulaRecord];
  if (FixedSizeOf(type)) length = FixedSizeOf(type);
  // Offsets and lengths are kept in 16 bits, and the sequence number needs room too. A refused
  // value leaves the part as it was.
  if (part.length + length + kSequenceSize > UINT16_MAX) return {};
  const auto offset = uint16_t(std::exchange(part.length, part.length + length));
  return part.layout.fields.emplace_back(
      FieldPlace{offset, uint16_t(part.layout.fields.size()), uint16_t(length), type, inFormulaRecord});
}

// The key added first weighs most. Keys must be there before the first add, since ofRecords is
// indexed by the order in which records came.
void MemoryRecords::addSortKey(const FieldPlace& place, const ValueOrder& order,
                               std::optional<Condition> onlyWhere) {
  keys_.push_back({place, order, onlyWhere});
}

const void* MemoryRecords::valueIn(const DSRecordStore& record, const FieldPlace& place) {
  const std::byte* bytes = (place.inFormulaRecord ? record.formulas : record.record).data();
  return place.isPresent(bytes) ? bytes + place.offset : nullptr;
}

void MemoryRecords::prepare(DSRecordStore& record) const {
  // The extra bytes behind the values are for the sequence number.
  record.record.resize(parts_[0].length + kSequenceSize);
  record.formulas.resize(parts_[1].length);
}

void MemoryRecords::add(const DSRecordStore& record) {
  for (Key& key : keys_) {
    const void* where = key.onlyWhere ? valueIn(record, key.onlyWhere->place) : nullptr;
    const bool counts = !key.onlyWhere || (where && valueAs<double>(where) == key.onlyWhere->number);
    // A record that fails the condition is filed like a null, so this key leaves such records in
    // their order among themselves.
    scratch_ = bytesOfValue(key.place.type, counts ? valueIn(record, key.place) : nullptr);
    // Different values are numbered as they first appear: B, A, B become 0, 1, 0.
    key.ofRecords.push_back(key.numbers.try_emplace(scratch_, uint32_t(key.numbers.size())).first->second);
  }

  scratch_.clear();
  for (const Part& part : parts_) {
    const RecordBytes& bytes = &part == parts_ ? record.record : record.formulas;
    scratch_.append(reinterpret_cast<const char*>(bytes.data()), part.presenceBytes);
    for (const FieldPlace& place : part.layout.fields)
      scratch_ += bytesOfValue(place.type, valueIn(record, place));
  }
  for (const DSMemoValueBuffer& memo : record.memos) {
    const uint32_t length = memo.GetLength();
    scratch_.append(reinterpret_cast<const char*>(&length), sizeof length).append(memo.GetBlock());
  }

  // A block never grows beyond its reserved capacity, so the pointers in records_ stay good. A
  // record larger than kBlockSize gets a block of its own.
  if (blocks_.empty() || blocks_.back().capacity() - blocks_.back().size() < scratch_.size())
    blocks_.emplace_back().reserve(std::max(kBlockSize, scratch_.size()));
  // The address and the number are taken before the bytes are appended and the record is counted.
  records_.push_back({blocks_.back().data() + blocks_.back().size(), size()});
  blocks_.back() += scratch_;
}

// `record` has one memo buffer for each memo.
void MemoryRecords::read(uint32_t position, DSRecordStore& record) const {
  prepare(record);
  const char* from = records_.at(position).bytes;
  auto take = [&](size_t size) {
    return std::string_view(std::exchange(from, from + size), size);
  };
  for (const Part& part : parts_) {
    char* to = reinterpret_cast<char*>((&part == parts_ ? record.record : record.formulas).data());
    // Presence bits come first, because valueIn needs them below to tell which values follow.
    std::ranges::copy(take(part.presenceBytes), to);
    for (const FieldPlace& place : part.layout.fields)
      if (valueIn(record, place))
        std::ranges::copy(take(bytesOfValue(place.type, from).size()), to + place.offset);
  }
  for (DSMemoValueBuffer& memo : record.memos)
    memo.SetBlock(take(valueAs<uint32_t>(take(sizeof(uint32_t)).data())));
  // This is the number in order of arrival, not the position after sorting.
  record.SetSequenceNumber(records_[position].sequence);
  record.BeginRecord();
}

// Turns numbers into ranks, where values that the order holds equal share one. If b, a and A have
// the numbers 0, 1 and 2, and a equals A, the ranks are 1, 0 and 0.
void MemoryRecords::Key::rank() {
  std::vector<std::pair<const void*, uint32_t>> values;
  for (const auto& [bytes, number] : numbers)
    values.emplace_back(bytes.empty() ? nullptr : bytes.data(), number);
  std::ranges::stable_sort(values, [&](auto& a, auto& b) { return order(a.first, b.first) < 0; });
  std::vector<uint32_t> ranks(values.size());
  for (size_t i = 1; i < values.size(); ++i)
    ranks[values[i].second] =
        ranks[values[i - 1].second] + (order(values[i - 1].first, values[i].first) != 0);
  for (uint32_t& number : ofRecords) number = ranks[number];
}

// One stable pass for each key, from the last to the first.
void MemoryRecords::sort() {
  for (; !keys_.empty(); keys_.pop_back()) {
    Key& key = keys_.back();
    key.rank();
    std::vector<uint32_t> starts(key.numbers.size() + 1);
    // Counts go one slot too high, so that the sums become starting positions: ranks 1, 0, 1 give
    // 0, 1, 2, then 0, 1, 3. Rank 0 starts at 0 and rank 1 at 1.
    for (uint32_t rank : key.ofRecords) ++starts[rank + 1];
    std::partial_sum(starts.begin(), starts.end(), starts.begin());
    std::vector<Packed> sorted(records_.size());
    // Ranks are found by sequence, as earlier passes have already moved the records.
    for (const Packed& record : records_) sorted[starts[key.ofRecords[record.sequence]]++] = record;
    records_ = std::move(sorted);
  }
}

}  // namespace vr
