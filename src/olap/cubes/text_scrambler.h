// Makes texts unreadable at first sight. Whoever has this program can read them: it protects no secret, and
// nothing is ever stored with it. Older settings of the OLAP expert may hold such texts.
//
//   text    [z: newer variant] group with the count of bytes, a group for each 3 bytes, padded with 0
//   group   4 characters from '0' to 'o', 6 bits each
//
// Any other text is taken as bytes of the older variant.
#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace vr {

std::string ScrambleToText(std::string_view bytes);  // the newer variant; empty for no bytes
std::string UnscrambleText(std::string_view text);

enum class ScrambleVariant { Older, Newer };
// Scrambles bytes, and unscrambles them again. Also called UnscrambleBytes.
std::string ScrambleBytes(std::string_view, ScrambleVariant);

// The groups alone. 16 MB and more throw std::length_error.
std::string ScrambleTextEncode(std::string_view bytes);
// Nothing unless the text is made of groups, as many as it says. Also called DecodeScrambleText.
std::optional<std::string> ScrambleTextDecode(std::string_view text);

}  // namespace vr
