#include "plugins/export/common/sheet_units.h"

#include "framework/base/date.h"

namespace vr {

std::optional<double> daySerialOf(const ExportValue& value) {
  constexpr double kSecondsPerDay = 86'400, kFirstCounted = 61;
  const double time = value.seconds / kSecondsPerDay;
  if (value.type == ExportValueType::Time) return time;
  const double day = QMDateToDayNumber(value.year, value.month, value.day) - QMDateToDayNumber(1899, 12, 30);
  return day < kFirstCounted ? std::nullopt : std::optional(day + time);
}

}  // namespace vr
