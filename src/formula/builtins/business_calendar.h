// The days on which a report's owner does business: a set of integers, one bit for each from the first on. No
// report here has such a calendar. Without one IsBusinessDay and NextNBusinessDays fail in formulas.
//
//   archive   version, a value that is only stored, the first day (4 bytes each), the bits
//             (framework/objects/bits.h)
#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "platform/base/error.h"

namespace vr {

class QMArchive;

class RDBusinessCalendar {  // also: IntegerBitSet, whose Create is a copy
 public:
  RDBusinessCalendar() = default;
  RDBusinessCalendar(int32_t firstDay, std::vector<bool> businessDays)
      : firstDay_(firstDay), businessDays_(std::move(businessDays)) {}

  // The answer is nothing for a day outside the calendar.
  std::optional<bool> IsBusinessDay(int32_t day) const;
  // The business days from the start on, which counts itself; backwards for a negative count. Fewer where the
  // calendar ends.
  std::optional<std::vector<int32_t>> GetBusinessDays(int32_t start, int32_t count) const;

  ErrorCode SerializeEx(QMArchive&);  // Writes or reads, as the archive does.

 private:
  int32_t storedValue_ = 0;
  int32_t firstDay_ = -1;
  std::vector<bool> businessDays_;
};

}  // namespace vr
