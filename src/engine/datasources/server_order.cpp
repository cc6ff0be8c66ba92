#include "engine/datasources/server_order.h"

#include <algorithm>
#include <vector>

#include "report/saved/saved_records.h"

namespace vr {
namespace {

// The keys that count for all records. The one behind a named group's number counts only among the others.
SortFieldList keysOfAll(const SortFieldList& keys) {
  SortFieldList ofAll;
  for (size_t i = 0; i < keys.size(); ++i)
    if (!i || !keys[i - 1].namesGroup) ofAll.push_back(keys[i]);
  return ofAll;
}

// Whether records that are equal by the one list are equal by the other, too. The direction does not matter.
bool tellsApartAsMuch(const SortFieldList& keys, const SortFieldList& others) {
  return std::ranges::all_of(others, [&](const SortField& other) {
    return std::ranges::any_of(keys, [&](const SortField& key) {
      return key.place == other.place && key.condition == other.condition && key.text == other.text;
    });
  });
}

// Two records with equal numbers may still differ, as long texts do. To read them anew is no mistake then.
bool hasEqual(std::vector<uint64_t>& numbers) {
  std::ranges::sort(numbers);
  return std::ranges::adjacent_find(numbers) != numbers.end();
}

// Mostly the first few hundred records tell. Where all differ, each costs eight bytes while this looks.
ErrorCode findEqualRecords(SRSavedRecords& records, DSDataSourceBase& source, const SortFieldList& keys,
                           bool& areThere) {
  std::vector<RecordOrder> orders;
  for (const SortField& key : keys)
    if (!key.place.inFormulaRecord) orders.emplace_back(source).SetFields({key});
  if (auto e = records.Load()) return e;
  RecordBytes record(records.GetShape().recordLength);
  std::vector<uint64_t> numbers;
  size_t nextLook = 250;
  for (uint16_t page = 0; page < records.GetPageCount(); ++page)
    for (uint32_t slot = 0; slot < records.GetPageRecordCount(page); ++slot) {
      if (auto e = records.ReadRecordPair({page, uint16_t(slot)}, record, {})) return e;
      uint64_t number = 0;
      for (const RecordOrder& order : orders)
        number = (number ^ order.GetKey({record, {}})) * 0x9E37'79B9'7F4A'7C15 + (number >> 32);
      numbers.push_back(number);
      if (numbers.size() < nextLook) continue;
      areThere = hasEqual(numbers);
      if (areThere) return 0;
      nextLook *= 2;
    }
  areThere = hasEqual(numbers);
  return 0;
}

}  // namespace

bool ShowsServerOrder(ServerOrder& order, SRSavedRecords& records, DSDataSourceBase& source,
                      const SortFieldList& now) {
  const SortFieldList keys = keysOfAll(now);
  if (tellsApartAsMuch(keys, order.keys)) return false;
  if (!order.distinctKeys.empty() && tellsApartAsMuch(keys, order.distinctKeys)) return false;
  bool areSomeEqual = true;
  if (findEqualRecords(records, source, keys, areSomeEqual)) {
    QMClearError();  // Whoever shows the records meets the same damage.
    return false;
  }
  if (!areSomeEqual) order.distinctKeys = keys;
  return areSomeEqual;
}

}  // namespace vr
