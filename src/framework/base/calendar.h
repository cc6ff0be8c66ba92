// The calendars that the user's region offers: 1 Gregorian, 3 Japanese eras, 4 Taiwan, ... 12.
#pragma once
#include <cstdint>
#include <string>

namespace vr {

int GetCalendarCount();
uint32_t GetCalendarId(int index);
std::string GetCalendarName(int index);
bool IsCalendarInstalled(uint32_t id);
constexpr bool IsEraCalendar(uint32_t id) {  // An era calendar counts its years anew with each era.
  return id == 3 || id == 4;
}

}  // namespace vr
