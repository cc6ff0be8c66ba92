#include "designer/format/values/style_text.h"

#include "support/test_pch.h"

namespace vr::style_texts {
namespace {

struct Parts {
  int32_t digit = 7, number = 7;
  std::string text = "old";
};
struct Style {
  Parts parts;
};
constexpr StyleKey<Style> kKeys[] = {
    digitKey<&Style::parts, &Parts::digit>("DI", "2-0"),
    {"NU",
     {},
     [](Style& style, int32_t number) {
       style.parts.number = number;
     }},
    textKey<&Style::parts, &Parts::text>("TE"),
};

}  // namespace

TEST_CASE("what makes no sense in a style's text is passed over") {
  const struct {
    std::string_view text;
    std::string read;  // digit|number|text
  } cases[] = {
      {"DI0 NU12 TE\"a b\"", "2|12|a b"},
      {"  TE\"\"DI2", "0|7|"},
      {"DI1 DI9 DIx NU1 TE\"x\"", "7|7|x"},  // "1 " is no number of two digits
      {"XX5 DI2", "0|7|old"},
      {"DI\"\" NU12 DI2", "0|7|old"},  // the quotes take the next key with them
      {"DI20 NU12 DI0", "2|7|old"},    // and so does a digit too many
      {"DI2 TE\"never ends", "0|7|old"},
      {"DI2 NU1", "0|7|old"},
      {"DI", "7|7|old"},
      {"", "7|7|old"},
  };
  for (const auto& one : cases) {
    Style style;
    readStyle(one.text, kKeys, style);
    const Parts& read = style.parts;
    CHECK(std::to_string(read.digit) + "|" + std::to_string(read.number) + "|" + read.text == one.read);
  }
}

}  // namespace vr::style_texts
