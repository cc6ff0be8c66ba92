#include "designer/surface/user_unit.h"

#include <cstdlib>

#include "platform/base/types.h"
#include "platform/system/locale.h"

using namespace vr;

UserUnit UserUnit::now() {
  // "0" is the metric system in the regional settings, "1" that of the USA.
  const bool isMetric = GetLocaleInfo(LOCALE_USER_DEFAULT, LOCALE_IMEASURE) == "0";
  return isMetric ? UserUnit{567, 2, "cm"} : UserUnit{1440, 8, "in"};
}

std::string UserUnit::text(int32_t length) const {
  const int32_t hundredths = MulDiv(std::abs(length), 100, twips);
  const std::string digits = std::to_string(100 + hundredths % 100).substr(1);  // two, also for less than 10
  const std::string point = GetLocaleInfo(LOCALE_USER_DEFAULT, LOCALE_SDECIMAL).value_or(".");
  return (length < 0 && hundredths ? "-" : "") + std::to_string(hundredths / 100) + point + digits;
}
