/*
 * Turns dates on either side of the start of the era into text, once as appendPlain() writes them
 * by default and once with a 'T' as its last argument.
 */
#include "plugins/export/common/plain_text.h"

#include "support/test_pch.h"

using namespace vr;

TEST_CASE("Old dates are written as databases read them, and as XML has them") {
  using enum ExportValueType;
  // The seconds count from midnight, so 61 become 00:01:01.
  const struct {
    ExportValue value;
    const char *text, *xml;
  } kCases[] = {
      {{.type = Date, .year = 44, .month = 3, .day = 15}, "0044-03-15", "0044-03-15"},
      {{.type = Date, .year = -44, .month = 3, .day = 15}, "0044-03-15 BC", "-0044-03-15"},
      {{.type = DateTime, .year = -44, .month = 3, .day = 15, .seconds = 61},
       "0044-03-15 00:01:01 BC",
       "-0044-03-15T00:01:01"},
  };
  for (auto& c : kCases) {
    std::string text, xml;
    appendPlain(text, c.value);
    appendPlain(xml, c.value, 'T');
    CHECK(text == c.text);
    CHECK(xml == c.xml);
  }
}
