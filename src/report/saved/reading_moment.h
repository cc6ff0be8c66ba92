#pragma once
#include <cstdint>
#include <string>

namespace vr {

std::string FormatReadingMoment(int32_t date, int32_t time);  // "12/29/2026, 9:46 PM" in the user's form

}  // namespace vr
