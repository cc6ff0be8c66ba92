// Encodings, colours and lengths, as HTML and its styles write them.
#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "platform/base/types.h"

namespace vr::textEngine {

// For a file that is not UTF-8. It says itself how its bytes are meant, or they are from code page 1252.
std::string textOfHtmlFile(std::string_view bytes);

// A name, "#f80", "#ff8800", "rgb(255, 136, 0)"; also "ff8800". Others answer none.
std::optional<Color> htmlColour(std::string_view);
// "12pt", "1.5em", "80%": twips. Relative ones are parts of the given length; a bare number is pixels.
std::optional<double> htmlLength(std::string_view, double relativeTo);

std::string_view withoutBlanks(std::string_view);  // at both ends

}  // namespace vr::textEngine
