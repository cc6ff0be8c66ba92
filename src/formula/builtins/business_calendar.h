// The days on which a report's owner does business.
#pragma once
#include <cstdint>
#include <optional>
#include <vector>

namespace vr {

class RDBusinessCalendar {
 public:
  RDBusinessCalendar(int32_t firstDay, std::vector<bool> businessDays)
      : firstDay_(firstDay), businessDays_(std::move(businessDays)) {}

  // Both answer nothing for a day outside the calendar.
  std::optional<bool> IsBusinessDay(int32_t day) const;
  // From the start on, which counts itself; backwards for a negative count. Fewer where the calendar ends.
  std::optional<std::vector<int32_t>> GetBusinessDays(int32_t start, int32_t count) const;

 private:
  int32_t firstDay_;
  std::vector<bool> businessDays_;
};

}  // namespace vr
