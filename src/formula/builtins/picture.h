// Pictures that a formula gives to ToText, as "dd/MM/yyyy" or "#,##0.00".
#pragma once
#include <cstdint>
#include <string_view>

namespace vr {

// The most characters that a date or time picture gives; 255 for one that is invalid.
uint32_t FLEstimatePictureLength(std::string_view picture, uint32_t designatorLength, bool dates, bool times);

}  // namespace vr
