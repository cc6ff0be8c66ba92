/*
 * Answers questions about the user's calendars from one list, which is read at the first call and
 * then kept until the program ends.
 */
#include "framework/base/calendar.h"

#include <algorithm>

#include "platform/system/locale.h"

namespace vr {

static const std::vector<Calendar>& installed() {
  static const auto calendars = calendarsOf(LOCALE_USER_DEFAULT);  // once: dialogs keep their indexes
  return calendars;
}

int GetCalendarCount() {
  return int(installed().size());
}

uint32_t GetCalendarId(int index) {
  // An index outside the list, negative ones included, throws std::out_of_range.
  return installed().at(size_t(index)).id;
}

std::string GetCalendarName(int index) {
  return installed().at(size_t(index)).name;
}

bool IsCalendarInstalled(uint32_t id) {
  return std::ranges::any_of(installed(), [&](const Calendar& calendar) { return calendar.id == id; });
}

}  // namespace vr
