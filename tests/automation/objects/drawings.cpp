/*
 * Drives lines and boxes in a report's details section through their automation clients and checks
 * where their ends stand after accepted and refused puts. Drawn builds the object, then checkEdges
 * or a local table works through puts in order. The object is kept between rows, so a row starts
 * from what the one before it left, and rows can't be reordered freely. A refused put is listed
 * with the ends unchanged, which proves that a refusal leaves nothing half done. Later cases turn
 * to style rules, printing and access through IReportObject.
 */
#include "client/ReportObject.h"
#include "report/definition/change.h"
#include "shown_objects.h"
#include "support/handles.h"

using namespace vr;

namespace {

// Positions as a client reads them back. Comparing the four edges together also catches an edge
// that moved along unasked.
struct Ends {
  int32_t left, top, right, bottom;
  bool operator==(const Ends&) const = default;
};

// Places a T between two points of the details section. The base class depends on T, which is why
// its members need this-> in ends().
template <class T>
struct Drawn : ShownObject<T> {
  Drawn(Point from, Point to)
      : ShownObject<T>(
            [&](TestReport& report) {
              RDSection* section = &report.details();
              const DrawingSpan span{section, from, section, to};
              // The box constructor takes a colour after the pen and the line constructor does
              // not, so the choice has to be made while compiling.
              if constexpr (std::is_same_v<T, RDBoxObject>)
                return std::make_unique<T>(span, DrawingPen{}, kNoColour);
              else
                return std::make_unique<T>(span, DrawingPen{});
            },
            {from.x, from.y, to.x, to.y}) {}
  Ends ends() const {
    return {this->number("Left"), this->number("Top"), this->number("Right"), this->number("Bottom")};
  }
};
// The ends in after are expected whether the put succeeds or is refused.
struct EdgePut {
  const char* edge;
  int32_t value;
  HRESULT status;
  Ends after;
};

// CHECK goes on after a failure, so one wrong row can make later rows fail too. Look at the first
// one reported.
void checkEdges(const auto& drawn, std::initializer_list<EdgePut> puts) {
  for (auto& put : puts) {
    CAPTURE(std::string(put.edge));
    CAPTURE(put.value);
    CHECK(drawn.client.put(put.edge, put.value) == put.status);
    CHECK(drawn.ends() == put.after);
  }
}

}  // namespace

TEST_CASE("A line stays horizontal or vertical, and is never too short to see") {
  Drawn<RDLineObject> across({1000, 100}, {3000, 100}), down({500, 0}, {500, 300});
  // The shortest length taken is 60: with Left at 1000, Right 1059 is refused and 1060 accepted.
  // Right changes the length, while Left moves the whole line: 1000 to 2000 becomes 200 to 1200.
  // Top and Bottom are the same height here, so putting either sets both.
  checkEdges(across, {
                         {"Left", 2941, E_INVALIDARG, {1000, 100, 3000, 100}},
                         {"Right", 1059, E_INVALIDARG, {1000, 100, 3000, 100}},
                         {"Right", 1060, S_OK, {1000, 100, 1060, 100}},
                         {"Right", 2000, S_OK, {1000, 100, 2000, 100}},
                         {"Right", 1000000, E_INVALIDARG, {1000, 100, 2000, 100}},
                         {"Left", 200, S_OK, {200, 100, 1200, 100}},
                         {"Top", 150, S_OK, {200, 150, 1200, 150}},
                         {"Bottom", 9000, S_OK, {200, 9000, 1200, 9000}},
                         {"Top", INT32_MAX, E_INVALIDARG, {200, 9000, 1200, 9000}},
                     });
  // The line was moved down to 9000, and the section has to grow to hold it.
  CHECK(across.report.details().GetHeight() >= 9000);
  // The roles are swapped for a vertical line: Left or Right shifts both x values, while Top and
  // Bottom alter the length. With Bottom at 300, Top 241 leaves 59 and is refused, 240 leaves 60.
  checkEdges(down, {
                       {"Left", 700, S_OK, {700, 0, 700, 300}},
                       {"Right", 800, S_OK, {800, 0, 800, 300}},
                       {"Top", 241, E_INVALIDARG, {800, 0, 800, 300}},
                       {"Top", 240, S_OK, {800, 240, 800, 300}},
                       {"Bottom", 299, E_INVALIDARG, {800, 240, 800, 300}},
                       {"Bottom", -1, E_INVALIDARG, {800, 240, 800, 300}},
                       {"Left", INT32_MAX, E_INVALIDARG, {800, 240, 800, 300}},
                   });
}

TEST_CASE("A box may be as narrow as a line, but not as flat") {
  Drawn<RDBoxObject> box({100, 50}, {1100, 250});
  // Here an edge moves alone. The width may shrink to 0, as with Left and Right both at 100, but
  // the height must keep 60, so Bottom 109 under Top 50 fails by one. A negative Top has a status
  // of its own.
  checkEdges(box, {
                      {"Right", 100, S_OK, {100, 50, 100, 250}},
                      {"Right", 99, E_INVALIDARG, {100, 50, 100, 250}},
                      {"Left", 0, S_OK, {0, 50, 100, 250}},
                      {"Left", 101, E_INVALIDARG, {0, 50, 100, 250}},
                      {"Top", -1, automationStatus(error::invalidNegativeValue), {0, 50, 100, 250}},
                      {"Top", 251, E_INVALIDARG, {0, 50, 100, 250}},
                      {"Bottom", 109, E_INVALIDARG, {0, 50, 100, 250}},
                      {"Bottom", 5000, S_OK, {0, 50, 100, 5000}},
                      {"Bottom", INT32_MAX, E_INVALIDARG, {0, 50, 100, 5000}},
                  });
  CHECK(box.report.details().GetHeight() >= 5000);
  CHECK(box.report.sent(ChangeSectionHeight));
}

TEST_CASE("Ends in other sections stay where they are") {
  Drawn<RDBoxObject> box({100, 50}, {1100, 250});
  RDSection& footer = *box.report.definition().GetSection(AreaKind::Report, 0, 0, false);
  // Once the box ends in the footer, endPoint counts from the top of that section, so a Bottom of
  // 10 with a Top of 50 is not upside down.
  box.object.SetEndSection(&footer);
  box.object.endPoint = {1100, 10};
  // Top 60 and Bottom 20 are both accepted although Top is the larger number, because the two are
  // measured in different sections.
  checkEdges(box, {
                      {"Top", 60, S_OK, {100, 60, 1100, 10}},
                      {"Bottom", 20, S_OK, {100, 60, 1100, 20}},
                      {"Right", 900, S_OK, {100, 60, 900, 20}},
                  });
  CHECK(box.object.GetEndSection() == &footer);
  // Compares pointers, so the property must give the same client as the footer itself, not an
  // equal one.
  CHECK(NamedClient(box.client("BottomRightSection")).get() == NamedClient(footer).get());
}

TEST_CASE("Dashes have no thickness, and rounded corners no shadow") {
  Drawn<RDBoxObject> box({100, 50}, {1100, 250});
  // The last column is what reads back, with true as -1. Under dashes the thickness reads 0 and
  // can't be put until the style is single again. A corner width alone still allows a shadow; once
  // the corner height is 100 too, the shadow reads 0, closing reads -1, and puts against either
  // are refused.
  checkPuts(box, {
                     {"LineThickness", 40, S_OK, 40},
                     {"LineThickness", INT32_MAX, E_INVALIDARG, 40},
                     {"LineStyle", vrLSDoubleLine, E_INVALIDARG, vrLSSingleLine},
                     {"LineStyle", 7, automationStatus(error::invalidLineStyle), vrLSSingleLine},
                     {"LineStyle", vrLSDashLine, S_OK, vrLSDashLine},
                     {"LineThickness", 20, E_INVALIDARG, 0},
                     {"LineStyle", vrLSSingleLine, S_OK, vrLSSingleLine},
                     {"LineThickness", 20, S_OK, 20},
                     {"HasDropShadow", 1, S_OK, -1},
                     {"CloseAtPageBreak", 0, S_OK, 0},
                     {"CornerEllipseWidth", 100, S_OK, 100},
                     {"HasDropShadow", 1, S_OK, -1},
                     {"CornerEllipseHeight", 100, S_OK, 100},
                     {"HasDropShadow", 1, automationStatus(error::roundedBoxDropShadow), 0},
                     {"CloseAtPageBreak", 0, automationStatus(error::roundedBoxMustClose), -1},
                     {"CornerEllipseHeight", -1, E_INVALIDARG, 100},
                 });

  Drawn<RDLineObject> line({100, 0}, {1100, 0});
  CHECK(line.client.put("LineColor", 0x0000FF) == S_OK);
  CHECK(line.ends() == Ends{100, 0, 1100, 0});
  CHECK(line.client.put("LineStyle", vrLSDotLine) == S_OK);
  CHECK(line.object.GetLineStyle() == vrLSDotLine);
  CHECK(line.number("LineThickness") == 0);
  CHECK(line.client.put("LineStyle", vrLSNoLine) == E_INVALIDARG);
  // A field accepts Suppress in this first callback, as field_formats.cpp shows, but a line
  // refuses it.
  line.print([&] { CHECK(line.client.put("Suppress", true) == E_ACCESSDENIED); }, [] {});
}

TEST_CASE("A box closes at page breaks as a client says, whichever of its interfaces the client has") {
  Drawn<RDBoxObject> box({100, 50}, {1100, 250});
  // The same object asked for its other interface, so a value put through one must be seen through
  // the other.
  const client::ReportObject object(ComPtr<IDispatch>(box.client.get()).as<IReportObject>());
  CHECK(box.client.put("CloseAtPageBreak", false) == S_OK);
  CHECK_FALSE(box.object.closeAtPageBreak);
  CHECK_FALSE(object.CloseAtPageBreak());
  object.setCloseAtPageBreak(true);
  CHECK(box.object.closeAtPageBreak);
  CHECK(box.report.sent(ChangeObjectFormat));
  box.print([&] { CHECK(box.client.put("CloseAtPageBreak", false) == E_ACCESSDENIED); }, [] {});

  // Written directly to the object, so that the put of a corner width has to turn closing on again
  // by itself.
  box.object.closeAtPageBreak = false;
  CHECK(box.client.put("CornerEllipseWidth", 100) == S_OK);
  CHECK(box.object.closeAtPageBreak);
}

TEST_CASE("Who knows a drawing only as an object moves both of its ends, and no line gets oblique") {
  Drawn<RDLineObject> across({1000, 100}, {3000, 100}), down({500, 0}, {500, 300});
  Drawn<RDBoxObject> box({100, 50}, {1100, 250}), beyond({100, 50}, {1100, 250});
  // This box starts in the details and ends in the footer. The span is recomputed last, after the
  // end section and end point are in place.
  beyond.object.SetEndSection(beyond.report.definition().GetSection(AreaKind::Report, 0, 0, false));
  beyond.object.endPoint = {1100, 10};
  beyond.object.RecomputeSpan(&beyond.report.details(), {100, 50});
  using client::ReportObject;
  // The expected outcome follows from the ends: if they equal those before the put, it must fail
  // with E_INVALIDARG, otherwise it must succeed. An accepted put that moves nothing can't be
  // listed here.
  const auto check = [](const auto& drawn,
                        std::initializer_list<std::pair<void (*)(const ReportObject&), Ends>> puts) {
    const ReportObject object(ComPtr<IDispatch>(drawn.client.get()).template as<IReportObject>());
    for (const auto& [put, after] : puts) {
      const Ends before = drawn.ends();
      CAPTURE(before.left);
      CAPTURE(before.top);
      CHECK(failureOf([&] { put(object); }) == (before == after ? "E_INVALIDARG" : ""));
      CHECK(drawn.ends() == after);
    }
  };
  // Moving Left keeps the width of 2000, and a width of 500 puts the right end at 700. A height
  // would slant the line, so it is refused.
  check(across, {{[](const ReportObject& o) { o.setLeft(200); }, {200, 100, 2200, 100}},
                 {[](const ReportObject& o) { o.setWidth(500); }, {200, 100, 700, 100}},
                 {[](const ReportObject& o) { o.setHeight(300); }, {200, 100, 700, 100}}});
  check(down, {{[](const ReportObject& o) { o.setHeight(900); }, {500, 0, 500, 900}},
               {[](const ReportObject& o) { o.setWidth(500); }, {500, 0, 500, 900}},
               {[](const ReportObject& o) { o.setTop(700); }, {500, 700, 500, 1600}}});
  // Top 60 carries Bottom from 250 to 260. A height of 20 is below the least height of 60.
  check(box, {{[](const ReportObject& o) { o.setTop(60); }, {100, 60, 1100, 260}},
              {[](const ReportObject& o) { o.setHeight(20); }, {100, 60, 1100, 260}},
              {[](const ReportObject& o) { o.setWidth(400); }, {100, 60, 500, 260}}});
  // Top goes from 50 to 150, so the end also moves down 100 within the footer, from 10 to 110. Top
  // 0 would take it to 110 - 150 = -40, above the footer, and the whole move is refused.
  check(beyond, {{[](const ReportObject& o) { o.setTop(150); }, {100, 150, 1100, 110}},
                 {[](const ReportObject& o) { o.setTop(0); }, {100, 150, 1100, 110}}});
}
