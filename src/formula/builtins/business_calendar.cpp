#include "formula/builtins/business_calendar.h"

#include <cstdlib>

namespace vr {

std::optional<bool> RDBusinessCalendar::IsBusinessDay(int32_t day) const {
  const int64_t index = int64_t(day) - firstDay_;
  if (index < 0 || index >= std::ssize(businessDays_)) return {};
  return businessDays_[size_t(index)];
}

std::optional<std::vector<int32_t>> RDBusinessCalendar::GetBusinessDays(int32_t start, int32_t count) const {
  if (!IsBusinessDay(start).has_value()) return {};
  std::vector<int32_t> days;
  const int step = count < 0 ? -1 : 1;
  for (int64_t index = int64_t(start) - firstDay_;
       index >= 0 && index < std::ssize(businessDays_) && std::ssize(days) < std::abs(int64_t(count));
       index += step)
    if (businessDays_[size_t(index)]) days.push_back(int32_t(firstDay_ + index));
  return days;
}

}  // namespace vr
