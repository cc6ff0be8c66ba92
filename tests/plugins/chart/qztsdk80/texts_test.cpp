#include "plugins/chart/qztsdk80/texts.h"

#include "support/test_pch.h"

using namespace vr;
using namespace vr::chartEngine;

TEST_CASE("a label that is too wide loses letters of its name, then its name, but no digits") {
  const FontSpec font{.face = "Arial"};
  const LabelText label{"Trinidad and Tobago", "12,345"};
  struct Case {
    const char* room;  // as wide as this text
    const char* text;
  };
  for (auto [room, text] : {Case{"Trinidad and Tobago  12,345", "Trinidad and Tobago  12,345"},
                            {"Trinidad and…  12,345", "Trinidad and…  12,345"},
                            {"Tr…  12,345", "Tr…  12,345"},
                            {" 12,345", "12,345"},
                            {"12,34", ""}})
    CHECK(shorten(label, font, measure(room, font).width + .01) == text);
  CHECK(shorten(LabelText{"Tobago", ""}, font, measure("Tob…", font).width + .01) == "Tob…");
}
