/*
 * Answers from a row of bits that starts at firstDay_ whether a day is open, collects open days in
 * either direction, and moves the whole set through an archive. A day and its index differ by
 * firstDay_.
 */
#include "formula/builtins/business_calendar.h"

#include <cstdlib>

#include "framework/objects/bits.h"
#include "framework/objects/record_form.h"

namespace vr {

std::optional<bool> RDBusinessCalendar::IsBusinessDay(int32_t day) const {
  // In 64 bits the difference cannot overflow, even for the largest day less the default first day
  // of -1.
  const int64_t index = int64_t(day) - firstDay_;
  if (index < 0 || index >= std::ssize(businessDays_)) return {};
  return businessDays_[size_t(index)];
}

std::optional<std::vector<int32_t>> RDBusinessCalendar::GetBusinessDays(int32_t start, int32_t count) const {
  if (!IsBusinessDay(start).has_value()) return {};
  std::vector<int32_t> days;
  const int step = count < 0 ? -1 : 1;
  // A closed start adds nothing. A count of 0 gives an empty list, not nothing.
  for (int64_t index = int64_t(start) - firstDay_;
       index >= 0 && index < std::ssize(businessDays_) && std::ssize(days) < std::abs(int64_t(count));
       index += step)
    if (businessDays_[size_t(index)]) days.push_back(int32_t(firstDay_ + index));
  return days;
}

ErrorCode RDBusinessCalendar::SerializeEx(QMArchive& archive) {
  constexpr uint16_t kArchiveVersion = 0x600;
  if (auto e = archive.TransferVersion(kArchiveVersion)) return e;
  FieldSink sink(archive);
  for (int32_t* value : {&storedValue_, &firstDay_})
    if (auto e = TransferValue(sink, *value, As::Long)) return e;
  return guarded([&]() -> ErrorCode {
    QMBitArray bits;
    bits.SetBitCount(int32_t(businessDays_.size()));
    // One path serves both directions: the bits are filled, written or replaced by Transfer, then
    // copied back.
    for (int32_t i = 0; i < bits.GetBitCount(); ++i) bits.SetBit(i, businessDays_[size_t(i)]);
    if (auto e = bits.Transfer(archive)) return e;
    businessDays_.clear();
    for (int32_t i = 0; i < bits.GetBitCount(); ++i) businessDays_.push_back(bits.GetBit(i));
    return 0;
  });
}

}  // namespace vr
