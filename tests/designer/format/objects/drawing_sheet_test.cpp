/*
 * Plays scripted input through the format pages for drawn boxes and lines, then compares the
 * object's format with the expected one. Each case builds a new report holding one drawing, with
 * its starting format already applied. The edit helper opens the sheet, plays one script per page
 * visit and calls Apply only after OK, so a cancelled sheet must leave the object alone. Boxes are
 * compared as a whole DrawingFormat and lines by their BorderValues, so a side effect on another
 * property fails too.
 */
#include "designer/format/objects/drawing_sheet.h"

#include "designer/format/text/played_sheet.h"
#include "dialogs/format-pages.h"
#include "dialogs/line-format.h"
#include "platform/window/range_controls.h"
#include "report/objects/drawing_object.h"
#include "report/objects/object_format.h"

using namespace vr;

namespace {

// clang-format off
// clang-format on

DialogScript page() {
  return DialogScript(drawingPage::kTemplate);
}
DialogScript rounding() {
  return DialogScript(roundingPage::kTemplate);
}

// Both ends of a drawing lie in the details section, and each starts at {100, 0}. The box is
// therefore 1900 wide and 200 high.
struct Drawings : FormatReport {
  RDBoxObject& addBox(const DrawingFormat& format = {}) {
    auto& box = add(std::make_unique<RDBoxObject>(DrawingSpan{&details(), {100, 0}, &details(), {2000, 200}},
                                                  DrawingPen{}, kNoColour));
    // The format is applied as the difference between what the box has now and what is wanted.
    // Zero is the result for success.
    CHECK(ApplyDrawingChanges(box, GetDrawingFormat(box), format) == 0);
    return box;
  }
  // The direction follows from the end point: {2000, 0} keeps y at 0 and lies flat, while {100,
  // 200} keeps x at 100 and stands upright.
  RDLineObject& addLine(Point end) {
    return add(
        std::make_unique<RDLineObject>(DrawingSpan{&details(), {100, 0}, &details(), end}, DrawingPen{}));
  }
};

template <class Object>
void edit(Object& object, const std::vector<DialogScript>& pages, int button = IDOK) {
  VFormatBoxSheet sheet(nullptr, object);
  playSheet(sheet, pages, button);
  // The sheet must still exist here, because Apply takes the choices from it. After Cancel the
  // call is left out, so any change found then was made by the pages themselves.
  if (button == IDOK) CHECK(sheet.Apply() == 0);
}

}  // namespace

TEST_CASE("boxes get what the user chooses") {
  using enum drawingPage::Id;
  const DrawingFormat plain{.lineWidth = 20, .closeAtPageBreak = true};
  const struct {
    DrawingFormat before;
    std::vector<DialogScript> steps;
    std::function<void(DrawingFormat&)> expect;
  } cases[] = {
      {plain,
       {page().select(kStyle, "Dashed")},
       [](DrawingFormat& f) {
         f.lineStyle = vrLSDashLine;
         f.lineWidth = 0;  // Broken lines are thin.
       }},
      {plain,
       {page().press(kWidest).select(kLineColour, "Red")},
       [](DrawingFormat& f) {
         f.lineWidth = 70;
         // The low byte of a colour is red and the high byte is blue. Red is 0x0000FF, and yellow,
         // which is red with green, is 0x00FFFF.
         f.lineColour = Color(0x0000FF);
       }},
      {plain,
       {page().check(kHasFill)},
       [](DrawingFormat& f) {
         // Ticking the fill without choosing a colour gives light grey, so the box does not stay
         // unfilled.
         f.fillColour = Color(0xC0C0C0);
       }},
      {plain,
       {page().check(kHasFill).select(kFill, "Yellow").check(kExtend).check(kSuppressed)},
       [](DrawingFormat& f) {
         f.fillColour = Color(0x00FFFF);
         f.extendToBottomOfSection = f.suppressed = true;
       }},
      {plain,
       {page().check(kDropShadow).check(kCloseAtPageBreak, false)},
       [](DrawingFormat& f) {
         f.dropShadow = true;
         f.closeAtPageBreak = false;
       }},
      // Round corners take the shadow and close the box. Square ones give back what was chosen.
      {plain,
       {page().check(kDropShadow).check(kCloseAtPageBreak, false),
        rounding().select(roundingPage::kRounding, 20), page()},
       [](DrawingFormat& f) {
         // Expected values start from plain, so the shadow is off and the box closes at page
         // breaks again, although the script had set both the other way. A rounding of 20 gives
         // corners of 300 by 300.
         f.corner = {300, 300};
       }},
      {plain,
       {page().check(kDropShadow).check(kCloseAtPageBreak, false),
        rounding().select(roundingPage::kRounding, 20), page(), rounding().select(roundingPage::kRounding, 0),
        page()},
       [](DrawingFormat& f) {
         // Going back to a rounding of 0 within the same sheet returns the corner to its default
         // and brings back both earlier choices.
         f.dropShadow = true;
         f.closeAtPageBreak = false;
       }},
  };
  for (const auto& one : cases) {
    Drawings report;
    RDBoxObject& box = report.addBox(one.before);
    DrawingFormat expected = one.before;
    one.expect(expected);
    edit(box, one.steps);
    CHECK(GetDrawingFormat(box) == expected);
  }
}

TEST_CASE("lines and boxes that the pages cannot show stay as they are") {
  // No control offers these values: the widest button gives 70, not 250; choosing a dotted line
  // sets its width to 0, not 15; and the rounding page gives equal corner sides, not 7000 and 33.
  const DrawingFormat cases[] = {
      {.lineStyle = vrLSDoubleLine, .lineWidth = 250, .lineColour = Color(0x123456)},
      {.lineStyle = vrLSDotLine, .lineWidth = 15, .fillColour = Color(0x654321), .dropShadow = true},
      {.lineWidth = 20, .closeAtPageBreak = true, .corner = {7000, 33}},
  };
  for (const DrawingFormat& format : cases) {
    Drawings report;
    RDBoxObject& box = report.addBox(format);
    // Visiting both pages and returning, without touching a control, must not move a value to the
    // nearest one that a control can show.
    edit(box, {page(), rounding(), page()});
    CHECK(GetDrawingFormat(box) == format);
    edit(box,
         {page()
              .select(drawingPage::kStyle, "None")
              .check(drawingPage::kHasFill)
              .check(drawingPage::kSuppressed),
          rounding().select(roundingPage::kRounding, 9)},
         IDCANCEL);
    CHECK(GetDrawingFormat(box) == format);
  }
}

TEST_CASE("only unbroken lines can be wide") {
  using enum drawingPage::Id;
  Drawings report;
  edit(report.addBox(), {page()
                             .press(kTwoPoints)
                             .expect([](CDialog& shown) {
                               // The step itself returns true, because CHECK already reports a
                               // wrong label. The same goes for the step after the style changes.
                               CHECK(shown.GetDlgItem(kWidthName)->GetWindowText() == "2 pt");
                               return true;
                             })
                             .select(kStyle, "Dotted")
                             .expect([](CDialog& shown) {
                               // Choosing a broken style drops the width picked before, from 2
                               // points to a hairline, and disables the widest button while the
                               // hairline button stays usable.
                               CHECK(shown.GetDlgItem(kWidthName)->GetWindowText() == "Hairline");
                               CHECK(shown.GetDlgItem(kHairline)->IsWindowEnabled());
                               CHECK_FALSE(shown.GetDlgItem(kWidest)->IsWindowEnabled());
                               return true;
                             })});
}

TEST_CASE("lines take the style of their direction, and nothing of a box") {
  for (const Point end : {Point{2000, 0}, Point{100, 200}}) {
    Drawings report;
    RDLineObject& line = report.addLine(end);
    // This is a copy, taken before the sheet opens, so later changes to the line do not reach it.
    const BorderValues before = **line.GetAdornment();
    edit(line, {page()
                    .select(drawingPage::kStyle, "Dotted")
                    .expect([&](CDialog& shown) {
                      CHECK_FALSE(shown.GetDlgItem(drawingPage::kHasFill)->IsWindowVisible());
                      CHECK(shown.GetDlgItem(drawingPage::kExtend)->GetWindowText() ==
                            (line.IsHorizontal() ? "&Move to Bottom of Section when Printing"
                                                 : "&Extend to Bottom of Section when Printing"));
                      return true;
                    })
                    .step("look", looksRight(line.IsHorizontal() ? "line-across" : "line-upright"))});
    // A flat line keeps its style as the bottom border and an upright one as the left border. The
    // other sides must stay as they were, and the width falls to 0 because the line is now dotted.
    BorderValues expected = before;
    expected.lineWidth = 0;
    (line.IsHorizontal() ? expected.bottomLineStyle : expected.leftLineStyle) = vrLSDotLine;
    CHECK(**line.GetAdornment() == expected);

    // As it does when it was selected with a box.
    CHECK(ApplyDrawingChanges(line, {}, {.fillColour = Color{}, .dropShadow = true, .corner = {90, 90}}) ==
          0);
    CHECK(**line.GetAdornment() == expected);
  }
}

TEST_CASE("the pages of a box look right") {
  Drawings report;
  // Width, line colour and fill are set beforehand so that the page has choices to show. 0x800000
  // is a dark blue, as blue is the high byte.
  edit(report.addBox({.lineWidth = 40, .lineColour = Color(0x800000), .fillColour = Color(0xC0FFFF)}),
       {page().step("look", looksRight()),
        rounding().select(roundingPage::kRounding, 40).step("look", looksRight())});
}
