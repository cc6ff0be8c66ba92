// Pictures that a formula gives to ToText, as "dd/MM/yyyy" or "#,##0.00".
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "framework/base/date.h"

namespace vr {

struct FLDesignators {
  std::string_view morning, afternoon;
};

// Each appends to the text, and answers false if the picture is invalid. Letters of the other kind stand for
// themselves. A null value adds nothing.
bool FLFormatDatePicture(int32_t day, std::string_view picture, std::string& text);
bool FLFormatTimePicture(int32_t seconds, std::string_view picture, FLDesignators, std::string& text);
bool FLFormatDateTimePicture(vr::DateTime, std::string_view picture, FLDesignators, std::string& text);

// The number comes as digits, perhaps with a "." and an exponent. Its sign and symbol take the place of the
// last blanks that the picture leaves before it.
bool FLFormatNumberPicture(std::string_view picture, std::string_view thousandSymbol,
                           std::string_view decimalSymbol, std::string& number, std::string_view before = {});

// The most characters that a date or time picture gives; 255 for one that is invalid.
uint32_t FLEstimatePictureLength(std::string_view picture, uint32_t designatorLength, bool dates, bool times);
// Of the longest full name that a month or a weekday has in the user's region.
uint32_t FLLongestCalendarName();

}  // namespace vr
