// Values of VARIANTs as text, by regional settings; lcid 0 is the user's.
#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "platform/system/locale.h"

namespace vr {

// Numbers pass through a plain form: "-1234.5", "1.5e+20".
std::string realText(double, int digits);  // plain; so many digits at most
std::optional<double> realFromText(std::string_view plain);
std::string localNumber(std::string plain, LCID);
std::optional<std::string> plainNumber(std::string_view text,
                                       LCID);  // reads signs, groups and currency symbols

std::string dateText(DATE, LCID);  // without a time at midnight, without a date on 1899-12-30
std::optional<DATE> dateFromText(std::string_view, LCID, uint32_t flags = 0);  // or LOCALE_NOUSEROVERRIDE
// Takes "10.11.12" for a time where times are written like that.
std::optional<DATE> timeFromText(std::string_view, LCID, uint32_t flags = 0);

}  // namespace vr
