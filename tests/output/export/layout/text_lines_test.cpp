/*
 * Checks how CutIntoLines sorts items into a given number of lines.
 */
#include "output/export/layout/text_lines.h"

using namespace vr;

TEST_CASE("A section is cut into lines") {
  const struct {
    const char* what;
    std::vector<LineItem> items;
    int32_t pitch;
    uint32_t count;
    std::vector<std::vector<size_t>> lines;
  } kCases[] = {
      {"one below the other", {{0, 240}, {240, 240}}, 240, 2, {{0}, {1}}},
      {"the lower comes first", {{240, 240}, {0, 240}}, 240, 2, {{1}, {0}}},
      {"overlapping ones share a line", {{0, 240}, {200, 240}, {480, 240}}, 240, 3, {{0, 1}, {2}, {}}},
      {"touching ones don't", {{0, 200}, {200, 200}}, 200, 2, {{0}, {1}}},
      {"a gap takes from the upper half of the next line", {{0, 200}, {500, 200}}, 200, 3, {{0}, {1}, {}}},
      {"but not from its lower half", {{0, 200}, {501, 200}}, 200, 3, {{0}, {}, {1}}},
      {"no lines", {{0, 240}}, 240, 0, {}},
  };
  for (auto& one : kCases) {
    CAPTURE(one.what);
    CHECK(CutIntoLines(one.items, one.pitch, one.count) == one.lines);
  }
}
