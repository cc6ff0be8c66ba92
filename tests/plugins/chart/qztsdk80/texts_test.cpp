/*
 * Texts are cut to a given room, and the results compared with the expected spelling. The room is
 * the measured width of a text that should just fit, plus a hundredth, so the cases hold whatever
 * the font's real widths are. Labels of a name and a number are tried first, then single names,
 * which are cut with regard to the other names of the graph, and last a wrapped one.
 */
#include "plugins/chart/qztsdk80/texts.h"

#include "charts.h"
#include "plugins/chart/qztsdk80/data.h"
#include "support/test_pch.h"

using namespace vr;
using namespace vr::chartEngine;

TEST_CASE("a label that is too wide loses letters of its name, then its name, but no digits") {
  const FontSpec font{.face = "Arial"};
  const LabelText label{"Trinidad and Tobago", "12,345"};
  // A graph without names has nothing to tell apart, so names are simply cut at their end.
  const ChartGraph none;
  const ShownData names(none);
  struct Case {
    const char* room;  // as wide as this text
    const char* text;
  };
  // Name and number are joined by two spaces. When not even a letter with its ellipsis fits, the
  // number stands alone, and with room for only "12,34" nothing is left, because a number with a
  // digit missing would be a wrong one.
  for (auto [room, text] : {Case{"Trinidad and Tobago  12,345", "Trinidad and Tobago  12,345"},
                            {"Trinidad and…  12,345", "Trinidad and…  12,345"},
                            {"Tr…  12,345", "Tr…  12,345"},
                            {" 12,345", "12,345"},
                            {"12,34", ""}})
    CHECK(shorten(label, font, measure(room, font).width + .01, names) == text);
  // Without a number the name is cut like any other text.
  CHECK(shorten(LabelText{"Tobago", ""}, font, measure("Tob…", font).width + .01, names) == "Tob…");
}

TEST_CASE("names that are too wide still differ from others that begin alike") {
  const FontSpec font{.face = "Arial"};
  const ChartGraph graph = graphOf({}, {{1, 2, 3, 4, 5, 6}},
                                   {"Sales Department North-East", "Sales Department North-West",
                                    "Sales Department South-East", "Cameroon", "Cameroun", "Côte d’Ivoire"});
  const ShownData names(graph);
  struct Case {
    const char *name, *text;  // which has just enough room
  };
  // The cut moves into the middle where the beginning is shared: "Cameroun" keeps "un" because
  // "Cameroon" ends otherwise. "Côte d’Ivoire" has no such neighbour and "A title" is not among
  // the names, so both lose their end.
  for (auto [name, text] : {Case{"Sales Department North-East", "Sales Department North-East"},
                            {"Sales Department North-East", "Sales Dep…North-East"},
                            {"Sales Department North-East", "…North-East"},
                            {"Sales Department North-East", "N…East"},
                            {"Sales Department South-East", "Sales Department Sou…"},  // tells enough
                            {"Cameroun", "C…un"},
                            {"Côte d’Ivoire", "Côte d’I…"},
                            {"A title", "A t…"}})
    CHECK(shorten(name, font, measure(text, font).width + .01, names) == text);
  // The second line keeps the ending that differs from "North-West", at the cost of "Department".
  CHECK(wrap("Sales Department North-East", font, measure("…North-East", font).width + .01, 2, &names) ==
        std::vector<std::string>{"Sales", "…North-East"});
}
