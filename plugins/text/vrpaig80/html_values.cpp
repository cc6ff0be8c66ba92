/*
 * Turns what HTML writes as text into values: the encoding of a file, colours and lengths. For a
 * file, the name behind "charset" goes through a table to a code page, from which the bytes are
 * then converted. A colour is told apart by its beginning, then looked up by name, and read as
 * hexadecimal digits if no name matches. Lengths and the parts of a colour go through takeNumber,
 * which shortens the view it is given, so that the unit or the next part comes to its front.
 */
#include "plugins/text/vrpaig80/html_values.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "platform/base/text.h"
#include "platform/draw/pixel.h"
#include "platform/system/names.h"

namespace vr::textEngine {
namespace {

// The colour is 0xRRGGBB. htmlColour finds names by binary search, so a new one must be in lower
// case and in its sorted place, or lookups can miss it and others.
struct NamedColour {
  std::string_view name;
  uint32_t rgb;
};
// clang-format off
constexpr NamedColour kNamedColours[] = {  // by name
    {"aliceblue", 0xF0F8FF}, {"antiquewhite", 0xFAEBD7}, {"aqua", 0x00FFFF}, {"aquamarine", 0x7FFFD4},
    {"azure", 0xF0FFFF}, {"beige", 0xF5F5DC}, {"bisque", 0xFFE4C4}, {"black", 0x000000},
    {"blanchedalmond", 0xFFEBCD}, {"blue", 0x0000FF}, {"blueviolet", 0x8A2BE2}, {"brown", 0xA52A2A},
    {"burlywood", 0xDEB887}, {"cadetblue", 0x5F9EA0}, {"chartreuse", 0x7FFF00}, {"chocolate", 0xD2691E},
    {"coral", 0xFF7F50}, {"cornflowerblue", 0x6495ED}, {"cornsilk", 0xFFF8DC}, {"crimson", 0xDC143C},
    {"cyan", 0x00FFFF}, {"darkblue", 0x00008B}, {"darkcyan", 0x008B8B}, {"darkgoldenrod", 0xB8860B},
    {"darkgray", 0xA9A9A9}, {"darkgreen", 0x006400}, {"darkgrey", 0xA9A9A9}, {"darkkhaki", 0xBDB76B},
    {"darkmagenta", 0x8B008B}, {"darkolivegreen", 0x556B2F}, {"darkorange", 0xFF8C00}, {"darkorchid", 0x9932CC},
    {"darkred", 0x8B0000}, {"darksalmon", 0xE9967A}, {"darkseagreen", 0x8FBC8F}, {"darkslateblue", 0x483D8B},
    {"darkslategray", 0x2F4F4F}, {"darkslategrey", 0x2F4F4F}, {"darkturquoise", 0x00CED1},
    {"darkviolet", 0x9400D3}, {"deeppink", 0xFF1493}, {"deepskyblue", 0x00BFFF}, {"dimgray", 0x696969},
    {"dimgrey", 0x696969}, {"dodgerblue", 0x1E90FF}, {"firebrick", 0xB22222}, {"floralwhite", 0xFFFAF0},
    {"forestgreen", 0x228B22}, {"fuchsia", 0xFF00FF}, {"gainsboro", 0xDCDCDC}, {"ghostwhite", 0xF8F8FF},
    {"gold", 0xFFD700}, {"goldenrod", 0xDAA520}, {"gray", 0x808080}, {"green", 0x008000},
    {"greenyellow", 0xADFF2F}, {"grey", 0x808080}, {"honeydew", 0xF0FFF0}, {"hotpink", 0xFF69B4},
    {"indianred", 0xCD5C5C}, {"indigo", 0x4B0082}, {"ivory", 0xFFFFF0}, {"khaki", 0xF0E68C},
    {"lavender", 0xE6E6FA}, {"lavenderblush", 0xFFF0F5}, {"lawngreen", 0x7CFC00}, {"lemonchiffon", 0xFFFACD},
    {"lightblue", 0xADD8E6}, {"lightcoral", 0xF08080}, {"lightcyan", 0xE0FFFF},
    {"lightgoldenrodyellow", 0xFAFAD2}, {"lightgray", 0xD3D3D3}, {"lightgreen", 0x90EE90},
    {"lightgrey", 0xD3D3D3}, {"lightpink", 0xFFB6C1}, {"lightsalmon", 0xFFA07A}, {"lightseagreen", 0x20B2AA},
    {"lightskyblue", 0x87CEFA}, {"lightslategray", 0x778899}, {"lightslategrey", 0x778899},
    {"lightsteelblue", 0xB0C4DE}, {"lightyellow", 0xFFFFE0}, {"lime", 0x00FF00}, {"limegreen", 0x32CD32},
    {"linen", 0xFAF0E6}, {"magenta", 0xFF00FF}, {"maroon", 0x800000}, {"mediumaquamarine", 0x66CDAA},
    {"mediumblue", 0x0000CD}, {"mediumorchid", 0xBA55D3}, {"mediumpurple", 0x9370DB},
    {"mediumseagreen", 0x3CB371}, {"mediumslateblue", 0x7B68EE}, {"mediumspringgreen", 0x00FA9A},
    {"mediumturquoise", 0x48D1CC}, {"mediumvioletred", 0xC71585}, {"midnightblue", 0x191970},
    {"mintcream", 0xF5FFFA}, {"mistyrose", 0xFFE4E1}, {"moccasin", 0xFFE4B5}, {"navajowhite", 0xFFDEAD},
    {"navy", 0x000080}, {"oldlace", 0xFDF5E6}, {"olive", 0x808000}, {"olivedrab", 0x6B8E23},
    {"orange", 0xFFA500}, {"orangered", 0xFF4500}, {"orchid", 0xDA70D6}, {"palegoldenrod", 0xEEE8AA},
    {"palegreen", 0x98FB98}, {"paleturquoise", 0xAFEEEE}, {"palevioletred", 0xDB7093}, {"papayawhip", 0xFFEFD5},
    {"peachpuff", 0xFFDAB9}, {"peru", 0xCD853F}, {"pink", 0xFFC0CB}, {"plum", 0xDDA0DD},
    {"powderblue", 0xB0E0E6}, {"purple", 0x800080}, {"rebeccapurple", 0x663399}, {"red", 0xFF0000},
    {"rosybrown", 0xBC8F8F}, {"royalblue", 0x4169E1}, {"saddlebrown", 0x8B4513}, {"salmon", 0xFA8072},
    {"sandybrown", 0xF4A460}, {"seagreen", 0x2E8B57}, {"seashell", 0xFFF5EE}, {"sienna", 0xA0522D},
    {"silver", 0xC0C0C0}, {"skyblue", 0x87CEEB}, {"slateblue", 0x6A5ACD}, {"slategray", 0x708090},
    {"slategrey", 0x708090}, {"snow", 0xFFFAFA}, {"springgreen", 0x00FF7F}, {"steelblue", 0x4682B4},
    {"tan", 0xD2B48C}, {"teal", 0x008080}, {"thistle", 0xD8BFD8}, {"tomato", 0xFF6347}, {"turquoise", 0x40E0D0},
    {"violet", 0xEE82EE}, {"wheat", 0xF5DEB3}, {"white", 0xFFFFFF}, {"whitesmoke", 0xF5F5F5},
    {"yellow", 0xFFFF00}, {"yellowgreen", 0x9ACD32},
};
// clang-format on

struct LengthUnit {
  std::string_view name;
  double twips;  // 0: it is relative
  // Used where twips is 0, as a share of the length given to htmlLength: 0.5 makes an "ex" half of
  // it.
  double part = 0;
};
// An inch has 1440 twips and 96 pixels, so a pixel has 15. The empty name is that of a bare
// number.
constexpr LengthUnit kLengthUnits[] = {
    {"", 15},           {"px", 15},   {"pt", 20},    {"pc", 240},    {"in", 1440},   {"cm", 1440 / 2.54},
    {"mm", 144 / 2.54}, {"em", 0, 1}, {"rem", 0, 1}, {"ex", 0, 0.5}, {"%", 0, 0.01},
};

struct NamedEncoding {
  std::string_view name;
  uint32_t codePage;
  bool addsNumber = false;  // The number behind the name is added to the code page.
};
// The first match counts, so "iso-8859-1" must stand before "iso-8859-", which would make it 28591
// instead of 1252.
constexpr NamedEncoding kNamedEncodings[] = {
    {"utf-8", 65001},      {"iso-8859-1", 1252}, {"iso-8859-", 28590, true},
    {"windows-", 0, true}, {"cp", 0, true},      {"gb18030", 54936},
    {"gb2312", 936},       {"gbk", 936},         {"big5", 950},
    {"shift_jis", 932},    {"euc-jp", 51932},    {"euc-kr", 949},
    {"koi8-r", 20866},     {"koi8-u", 21866},    {"tis-620", 874},
};

// Expects the name in lower case. A full match gives the code page of its entry, while a matching
// beginning adds the number behind it: "iso-8859-15" gives 28590 + 15 = 28605, and "windows-1251"
// gives 0 + 1251. An unknown name gives 0.
uint32_t codePageNamed(std::string_view name) {
  for (const auto& [known, codePage, addsNumber] : kNamedEncodings) {
    uint32_t number = 0;
    if (name == known) return codePage;
    if (!addsNumber || !name.starts_with(known)) continue;
    std::from_chars(name.data() + known.size(), name.data() + name.size(), number);
    return codePage + number;
  }
  return 0;
}

// Takes the number off the text.
std::optional<double> takeNumber(std::string_view& text) {
  text = withoutBlanks(text);
  // from_chars takes a minus, but no plus.
  if (text.starts_with('+')) text.remove_prefix(1);
  double number = 0;
  // An "e" counts as an exponent only if digits follow, so "1.5em" gives 1.5 and leaves "em".
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // from_chars also reads "inf" and "nan", which are of no use as a length or a colour.
  if (error != std::errc() || !std::isfinite(number)) return {};
  text.remove_prefix(size_t(end - text.data()));
  return number;
}

// Expects what lies behind the opening bracket. A fourth part, as in "rgba(255, 136, 0, 0.5)", is
// not read, and a closing bracket is not required.
std::optional<Color> colourOfParts(std::string_view parts) {
  uint8_t values[3];
  for (uint8_t& value : values) {
    const auto number = takeNumber(parts);
    if (!number) return {};
    const bool isPart = parts.starts_with('%');
    // The limits come before the cast, since casting a double that the byte cannot hold is
    // undefined: 300 gives 255, and -5 gives 0.
    value = uint8_t(std::clamp(isPart ? *number * 2.55 : *number, 0.0, 255.0));
    // At the end of the text the search answers npos, and min turns it into the size, beyond which
    // remove_prefix must not go.
    parts.remove_prefix(std::min(parts.find_first_not_of("%, "), parts.size()));
  }
  return rgb(values[0], values[1], values[2]);
}

// The text must be hexadecimal up to its end and have three or six digits, else there is no
// colour.
std::optional<Color> colourOfDigits(std::string_view digits) {
  uint32_t value = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value, 16);
  if (error != std::errc() || end != digits.data() + digits.size()) return {};
  // Gives each digit a byte of its own, and the factor 0x11 then doubles it: "f80" becomes
  // 0x0F0800, then 0xFF8800.
  if (digits.size() == 3)
    return colorOfPixel(((value & 0xF00) << 8 | (value & 0xF0) << 4 | (value & 0xF)) * 0x11);
  return digits.size() == 6 ? std::optional(colorOfPixel(value)) : std::nullopt;
}

}  // namespace

std::string textOfHtmlFile(std::string_view bytes) {
  // Comes first, as the search for "charset" below needs letters of one byte.
  if (isUtf16File(bytes)) return textOfFile(bytes);
  constexpr size_t kHead = 2048;
  constexpr std::string_view kMark = "charset", kLetters = "abcdefghijklmnopqrstuvwxyz0123456789-_";
  // Lower case lets "Charset=UTF-8" match the mark and the table. A mark behind the first 2048
  // bytes is not seen.
  const std::string head = lowerName(bytes.substr(0, kHead));
  const size_t mark = head.find(kMark);
  if (mark == head.npos) return fromCodePage(bytes);
  // Skips the equals sign and quotes before the name. If no name follows, this is the end of the
  // head, where substr gives an empty string instead of throwing.
  const size_t name = std::min(head.find_first_of(kLetters, mark + kMark.size()), head.size());
  return fromCodePage(bytes, codePageNamed(head.substr(name, head.find_first_not_of(kLetters, name) - name)));
}

// The answer is a view into the same text and must not outlive it. If all is blank, the first step
// removes everything, and npos + 1 is 0, so the view is empty.
std::string_view withoutBlanks(std::string_view text) {
  constexpr std::string_view kBlanks = " \t\r\n\f";
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  return text.substr(0, text.find_last_not_of(kBlanks) + 1);
}

std::optional<Color> htmlColour(std::string_view text) {
  text = withoutBlanks(text);
  if (text.starts_with('#')) return colourOfDigits(text.substr(1));
  const std::string name = lowerName(text);
  // Takes "rgba(" too.
  if (name.starts_with("rgb")) {
    const size_t parts = name.find('(');
    return parts == name.npos ? std::nullopt : colourOfParts(std::string_view(name).substr(parts + 1));
  }
  const auto named = std::ranges::lower_bound(kNamedColours, name, {}, &NamedColour::name);
  // The search answers the first name not less than this one, so it can be a different name.
  // "ff8800" gets here as well.
  if (named == std::end(kNamedColours) || named->name != name) return colourOfDigits(name);
  return colorOfPixel(named->rgb);
}

// "12pt" gives 12 * 20 = 240, and "80%" of 240 gives 192. A unit that is not in the table, such as
// "vw", gives none.
std::optional<double> htmlLength(std::string_view text, double relativeTo) {
  const auto number = takeNumber(text);
  if (!number) return {};
  const std::string_view name = withoutBlanks(text);
  for (const LengthUnit& unit : kLengthUnits)
    if (equalNames(unit.name, name)) return *number * (unit.twips ? unit.twips : unit.part * relativeTo);
  return {};
}

}  // namespace vr::textEngine
