/*
 * Turns dates and times into the day numbers of spreadsheets, and raises the failures for sheets
 * that are too small.
 */
#include "plugins/export/common/sheet_units.h"

#include "framework/base/date.h"
#include "platform/base/text.h"
#include "plugins/export/common/failure.h"

namespace vr {
namespace {

constexpr uint32_t kTooManyColumns = 50464, kTooLongText = 50465;  // texts

}  // namespace

std::optional<double> daySerialOf(const ExportValue& value) {
  // Day 61 is the first of March 1900.
  constexpr double kSecondsPerDay = 86'400, kFirstCounted = 61;
  const double time = value.seconds / kSecondsPerDay;
  // A time alone is a fraction of a day: noon, 43200 seconds, gives 0.5.
  if (value.type == ExportValueType::Time) return time;
  // Counted from 30 December 1899, so 1 March 1900 is 61, while 28 February is 60 and has no
  // answer.
  const double day = QMDateToDayNumber(value.year, value.month, value.day) - QMDateToDayNumber(1899, 12, 30);
  return day < kFirstCounted ? std::nullopt : std::optional(day + time);
}

void refuseColumnsBeyond(uint32_t most) {
  throw ExportFailure(kTooManyColumns, {most});
}
void refuseLongText(std::string_view text, size_t mostCharacters) {
  constexpr size_t kTold = 40;
  throw ExportFailure(kTooLongText,
                      {mostCharacters, std::string(text.substr(0, characterStart(text, kTold)))});
}

}  // namespace vr
