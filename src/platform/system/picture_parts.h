// The parts of a regional picture: "H 'h' mm" is a run of H, the text " h " and a run of m. Both functions
// take from the front of the picture.
#pragma once
#include <string>
#include <string_view>

namespace vr {

// How often the picture, which is not empty, repeats its first letter; at most so much is taken.
size_t takeRun(std::string_view& picture, size_t most = std::string_view::npos);
// The text up to the next of these letters, without its quotes. Letters in quotes are text.
std::string takeLiteral(std::string_view& picture, std::string_view letters);

}  // namespace vr
