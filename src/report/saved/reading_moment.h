#pragma once
#include <cstdint>
#include <string>

namespace vr {

// When saved data were read, as "12/29/2026, 9:46 PM" in the user's form. Its body lies in
// stream_descriptor.cpp.
std::string FormatReadingMoment(int32_t date, int32_t time);

}  // namespace vr
