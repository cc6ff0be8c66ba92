// What has no room ends in "…" on a page.
#pragma once
#include <string>
#include <string_view>

#include "platform/draw/scripts.h"

namespace vr {

inline constexpr char kEllipsis[] = "…";

bool HasLetters(std::string_view);  // anything but blanks and line breaks
// Answers the longest beginning that passes the test together with the "…" behind it.
std::string ShortenText(std::string_view, const FitTest&);

}  // namespace vr
