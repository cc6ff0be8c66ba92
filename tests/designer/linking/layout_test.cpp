// Where boxes and lines are.
#include "designer/linking/diagram.h"

using namespace vr;

TEST_CASE("each tree of links goes from the left to the right, below the one before") {
  Diagram diagram({"a: x y", "b: x", "c: x", "d: x"});
  for (const char* link : {"a.y b.x", "a.x c.x"}) REQUIRE(diagram.link(link));
  diagram.set.look = {.frame = {4, 4}, .titleHeight = 20, .rowHeight = 10};
  for (const auto& box : diagram.set.GetBoxes()) box->place = {0, 0, 100, 50};
  diagram.box("c").place.bottom = 90;
  diagram.set.Rearrange();
  CHECK(diagram.box("a").place.topLeft() == Point{10, 10});
  CHECK(diagram.box("c").place.topLeft() == Point{140, 10});  // It is linked from the upper row.
  CHECK(diagram.box("b").place.topLeft() == Point{140, 110});
  CHECK(diagram.box("d").place.topLeft() == Point{10, 170});
  CHECK(diagram.set.GetExtents() == Rect{10, 10, 240, 220});
}

TEST_CASE("a line is hit near its stubs and its middle") {
  struct Case {
    Point start, end, at;
    bool hit;
  };
  for (const Case& c : {
           Case{{0, 0}, {100, 80}, {5, 3}, true},     // at the from-box
           Case{{0, 0}, {100, 80}, {95, 77}, true},   // at the to-box
           Case{{0, 0}, {100, 80}, {50, 41}, true},   // half the way
           Case{{0, 0}, {100, 80}, {50, 50}, false},  //
           Case{{0, 0}, {100, 0}, {50, 2}, true},     //
           Case{{0, 0}, {100, 0}, {50, 3}, false},    //
           Case{{0, 0}, {40, 400}, {20, 200}, true},  // steeper than wide
           Case{{200, 0}, {0, 50}, {100, 25}, true},  // The to-box stands on the left.
           Case{{0, 0}, {20, 0}, {10, 9}, false},     // no middle at all
       }) {
    CAPTURE(c.at.x);
    CHECK(LinkLine{{c.start}, {c.end}}.HitTest(c.at) == c.hit);
  }
}

TEST_CASE("the line of a row that is scrolled away ends at the list's edge") {
  Diagram diagram({"a: p q r s t u v w x y z end", "b: x"});
  REQUIRE(diagram.link("a.p b.x"));
  diagram.set.look = {.frame = {0, 0}, .titleHeight = 20, .rowHeight = 10};
  LinkBox& a = diagram.box("a");
  a.place = {100, 100, 200, 220};
  CHECK(a.GetPreferredSize(diagram.set.look) == Size{102, 124});  // 10 rows at most
  CHECK(a.GetLineStart(0, diagram.set.look) == LinkLineEnd{{201, 125}, true});
  CHECK(a.GetLineEnd(11, diagram.set.look) == LinkLineEnd{{99, 220}, false});
  a.firstRow = 2;
  CHECK(a.GetLineStart(0, diagram.set.look) == LinkLineEnd{{201, 120}, false});
  diagram.box("b").place = {300, 100, 400, 140};
  CHECK(diagram.set.HitTest({205, 121}) == LinkPairPosition{0, 0});
  CHECK_FALSE(diagram.set.HitTest({205, 180}));
}
