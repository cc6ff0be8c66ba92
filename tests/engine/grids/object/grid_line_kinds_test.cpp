/*
 * Compares the built-in table of line kinds with a second one written out here, then checks the
 * helpers that let the same code serve rows and columns.
 */
#include "engine/grids/object/grid_line_kinds.h"

#include "text_ids.h"

using namespace vr;

TEST_CASE("Lines of a grid know their direction, their partners and what they become in a pivot") {
  // Kinds, partners and transposed are numbers of GridLineKind. Both relations go both ways: 1
  // becomes 6 and 6 becomes 1, and 2 and 9 name each other.
  struct Case {
    int kind;
    bool horizontal;
    std::vector<int> partners;
    int transposed;
    uint32_t name;
  };
  const Case cases[] = {
      {0, false, {}, 7, 24314},
      {1, true, {13, 18, 19}, 6, 24313},
      {2, true, {9}, 10, 24315},
      {3, true, {14}, 11, 24316},
      {4, false, {}, 8, 24317},
      {5, false, {10}, 9, 24318},
      {6, false, {12, 16, 17}, 1, 24320},
      {7, true, {}, 0, 24319},
      {8, true, {}, 4, 24321},
      {9, true, {2}, 5, 24322},
      {10, false, {5}, 2, 24323},
      {11, false, {15}, 3, 24324},
      {12, false, {6, 16, 17}, 13, 24326},
      {13, true, {1, 18, 19}, 12, 24325},
      {14, true, {3}, 15, 24327},
      {15, false, {11}, 14, 24328},
      {16, false, {6, 12, 17}, 18, 24326},
      {17, false, {6, 12, 16}, 19, 24320},
      {18, true, {1, 13, 19}, 16, 24325},
      {19, true, {1, 13, 18}, 17, 24313},
  };
  for (const Case& c : cases) {
    CAPTURE(c.kind);
    const GridLineKind kind{uint8_t(c.kind)};
    std::vector<int> partners;
    // Asking in rising order gives a sorted list, so the expected partners must be sorted too.
    for (int i = 0; i < int(kGridLineKindCount); ++i)
      if (arePartners(kind, GridLineKind(i))) partners.push_back(i);
    CHECK(isHorizontal(kind) == c.horizontal);
    CHECK(partners == c.partners);
    CHECK(int(transposed(kind)) == c.transposed);
    CHECK(textId::gridLines + rowOf(kind).name == c.name);
  }
}

TEST_CASE("Lengths along an axis are heights for rows and widths for columns") {
  Rect r{1, 2, 30, 40};
  // For rows, along reaches from top to bottom and across from left to right. Both write through
  // to r, whose bottom becomes 50 and left 5.
  along(Axis::Rows, r).end = 50;
  across(Axis::Rows, r).begin = 5;
  CHECK(r == Rect{5, 2, 30, 50});
  for (Axis axis : kAxes) {
    CHECK(sizeOf(axis, along(axis, r).length(), across(axis, r).length()) == r.size());
    const Point p{7, 8};
    CHECK(pointOf(axis, along(axis, p), across(axis, p)) == p);
  }
}
