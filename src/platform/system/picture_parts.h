// The parts of a date's or a time's picture (GetDateFormat): "H 'h' mm" is a run of H, the text " h " and a
// run of m. Both functions take from the front of the picture.
#pragma once
#include <string>
#include <string_view>

namespace vr {

// Takes the letters that are like the first one, and answers how many. The picture must not be empty.
size_t takeRun(std::string_view& picture, size_t most = std::string_view::npos);
// The text up to the next of these letters, without its quotes. Letters in quotes are text.
std::string takeLiteral(std::string_view& picture, std::string_view letters);

}  // namespace vr
