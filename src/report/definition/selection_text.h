#pragma once
#include <string>

namespace vr {

// The formula's text in parentheses. If it ends in a comment, the last one stands on a line of its own.
std::string parenthesized(const std::string& text);

}  // namespace vr
