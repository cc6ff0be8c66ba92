// Drags and arrow keys on the designer's surface.
#include "client/BoxObject.h"
#include "client/LineObject.h"
#include "examples/designer/surface/cross_tab_design.h"
#include "framework/options/options_store.h"

namespace {

// As if the user had switched the grid off, or on with lines at every 200 twips.
struct Grid {
  // Initialised before the constructor's body runs, so it holds the options as they were, and the
  // destructor can put them back. Tests declare their Grid before their ShownDesign where the
  // surface has to start out with these options.
  const NewReportOptions before = GetNewReportOptions();
  explicit Grid(bool snaps) {
    GetNewReportOptions().SnapToGrid = snaps;
    GetNewReportOptions().GridSize = 200;
  }
  ~Grid() { GetNewReportOptions() = before; }
};

// A drag of 20 pixels at normal zoom is 20 * 15 = 300 twips, which is how the expected places
// below are reckoned.
constexpr int kPixel = 15;  // twips

// The mouse is pressed at the start, passes a point halfway and is released at the end. Halves are
// cut to whole pixels, so for {1, 1} the middle point is still the start.
void dragBy(ShownDesign& design, Point from, Point by) {
  dragMouse(design.surface, {from, from + Point{by.x / 2, by.y / 2}, from + by});
}

}  // namespace

TEST_CASE("A drag moves the selected objects, also into another section, as one step") {
  const Grid off(false);
  ShownDesign design;
  const auto one = design.addText("RH", "One", 300, 100), two = design.addText("RH", "Two", 3000, 50),
             other = design.addText("D", "Other", 300, 0);
  // Taken after the objects were added, so the undos at the end must lead back to here and not to
  // an empty report.
  const std::string before = design.placeOf(one), next = design.nextUndo();
  const Bitmap picture = design.freshPicture();

  dragBy(design, design.middleOf("One"), {20, 2});
  // 300 + 20 * 15 = 600 and 100 + 2 * 15 = 130. The press also selected the object, which a drag
  // needs no click for.
  CHECK(design.placeOf(one) == "RH 600,130");
  CHECK(design.selected() == "One ");
  CHECK(design.nextUndo() == "Move Objects");

  clickMouse(design.surface, design.middleOf("Two"), MK_SHIFT);
  const Rect details = *design.surface.find("Details"), header = *design.surface.find("Report Header");
  // The vertical way is the distance between the tops of the two sections, so each object keeps
  // its height within its section. One goes along because it is still selected: 600 - 10 * 15 =
  // 450.
  dragBy(design, design.middleOf("Two"), {-10, details.top - header.top});
  CHECK(design.placeOf(one) == "D 450,130");
  CHECK(design.placeOf(two) == "D 2850,50");
  CHECK(design.selected() == "One Two ");
  const Bitmap kept = design.picture();
  writeLook(kept, "surface-dragged");
  CHECK(areEqual(kept, design.freshPicture()));

  // One undo for each drag, although the second drag moved two objects.
  design.surface.design().performUndo();
  design.surface.design().performUndo();
  CHECK(design.placeOf(one) == before);
  CHECK(design.nextUndo() == next);
  // The first picture was taken before any drag had selected something, so the frames must go
  // before the two can be equal.
  design.surface.selection.set({});
  CHECK(areEqual(design.picture(), picture));
}

TEST_CASE("A click moves nothing, and Escape ends a drag without a change") {
  ShownDesign design;
  const auto one = design.addText("RH", "One", 310, 110), two = design.addText("RH", "Two", 3000, 50);
  const std::string before = design.placeOf(one), next = design.nextUndo();
  design.surface.selection.set({one.as<ReportObject>(), two.as<ReportObject>()});
  const Point middle = design.middleOf("One");
  // The function runs while the button is still down, so Escape arrives in the middle of the drag
  // and the release after it must do nothing.
  dragMouse({{&design.surface, middle}, {&design.surface, middle + Point{80, 40}}}, 0, [&] {
    writeLook(design.picture(), "surface-drag");
    design.surface.SendMessage(WM_KEYDOWN, VK_ESCAPE);
  });
  CHECK(design.selected() == "One Two ");
  // One pixel each way is too little for a drag and counts as a click. That leaves One alone
  // selected, while the drag that was given up kept both.
  dragBy(design, middle, {1, 1});  // The hand trembles.
  CHECK(design.selected() == "One ");
  CHECK(design.placeOf(one) == before);
  CHECK(design.nextUndo() == next);
}

TEST_CASE("Objects snap to the grid, and stay on the paper") {
  const Grid on(true);
  ShownDesign design;
  const auto text = design.addText("RH", "Text", 310, 110);
  const int32_t width = design.surface.bands().size().cx;
  dragBy(design, design.middleOf("Text"), {20, 2});
  // The new place is snapped, not the distance: 310 + 300 = 610 goes to the line at 600, and 110 +
  // 30 = 140 to the one at 200.
  CHECK(design.placeOf(text) == "RH 600,200");
  dragBy(design, design.middleOf("Text"), {-500, -100});
  // 500 pixels are 7500 twips, far more than the 600 there are to the left, so the object stops at
  // the corner of its section.
  CHECK(design.placeOf(text) == "RH 0,0");
  dragBy(design, design.middleOf("Text"), {740, 0});
  CHECK(text.Left() + text.Width() <= width);
}

TEST_CASE("Each of the eight handles moves its edges") {
  const Grid off(false);
  ShownDesign design;
  const auto text = design.addText("D", "Text", 3000, 450);
  text.setWidth(1500);
  text.setHeight(300);
  design.surface.selection.set({text.as<ReportObject>()});
  // The place and size set above: 3000 + 1500 = 4500 and 450 + 300 = 750.
  const Rect before{3000, 450, 4500, 750};
  const struct {
    int x, y;  // the side of the frame, from -1 to 1
    Rect after;
  } kHandles[] = {
      {-1, -1, {3150, 525, 4500, 750}}, {0, -1, {3000, 525, 4500, 750}}, {1, -1, {3000, 525, 4650, 750}},
      {-1, 0, {3150, 450, 4500, 750}},  {1, 0, {3000, 450, 4650, 750}},  {-1, 1, {3150, 450, 4500, 825}},
      {0, 1, {3000, 450, 4500, 825}},   {1, 1, {3000, 450, 4650, 825}},
  };
  for (const auto& [x, y, after] : kHandles) {
    CAPTURE(x);
    CAPTURE(y);
    // Two pixels further in, the points taken from this rectangle lie on the handles and not on
    // their outermost edge.
    const Rect frame = design.surface.frameOf(text.as<ReportObject>()).GetTrueRect().inflated(-2, -2);
    // The right and bottom of a rectangle are no longer part of it, hence to - 1 for the last
    // pixel.
    const auto at = [](int side, int from, int to) {
      return side < 0 ? from : side > 0 ? to - 1 : (from + to) / 2;
    };
    dragBy(design, {at(x, frame.left, frame.right), at(y, frame.top, frame.bottom)}, {10, 5});
    CHECK(design.contentOf(text) == after);
    CHECK(design.nextUndo() == "Resize Objects");
    // Every row expects to start from the same rectangle, so the resize is taken back before the
    // next handle.
    design.surface.design().performUndo();
    CHECK(design.contentOf(text) == before);
  }
}

TEST_CASE("Lines and boxes are moved and resized across sections") {
  const Grid off(false);
  ShownDesign design;
  const client::BoxObject box = design.section("RH").AddBoxObject(300, 60, 3000, 150, design.section("PH"));
  const client::LineObject line = design.section("D").AddLineObject(300, 300, 3000, 300);
  design.section("D").setHeight(600);
  // The surface has to take in the new objects and the new height before find can tell where they
  // are drawn.
  PumpMessages();
  Surface& surface = design.surface;
  const auto ends = [&] {
    return box.BottomRightSection().as<client::DSection>().getAbbreviation() + " " +
           std::to_string(box.Right()) + "," + std::to_string(box.Bottom());
  };
  REQUIRE(ends() == "PH 3000,150");

  const Rect frame = *surface.find(box.Name());
  const Rect details = *surface.find("Details"), header = *surface.find("Page Header");
  // An empty box is gripped by its edge, here one pixel inside the left one. Both ends move by 150
  // twips, so the right goes from 3000 to 3150.
  dragBy(design, {frame.left + 1, frame.top + 10}, {10, 0});
  CHECK(ends() == "PH 3150,150");
  surface.selection.set({box.as<ReportObject>()});
  // The frame was measured before the box moved 10 pixels to the right, so 12 is 2 pixels beyond
  // its present edge, on the corner handle. Only the lower right end changes its section; the
  // upper left one stays in the report header.
  dragBy(design, {frame.right + 12, frame.bottom + 2}, {0, details.top - header.top});
  CHECK(ends() == "D 3150,150");
  CHECK(design.placeOf(box) == "RH 450,60");
  writeLook(design.picture(), "surface-box");
  CHECK(areEqual(design.picture(), design.freshPicture()));

  const Rect drawn = *surface.find(line.Name());
  surface.selection.set({line.as<ReportObject>()});
  dragBy(design, {drawn.right + 2, drawn.top}, {10, 30});  // It stays level.
  CHECK(line.Right() == 3150);
  CHECK(line.Bottom() == 300);
  // 40 pixels from the left end the line itself is gripped and not a handle, so now it moves up:
  // 300 - 10 * 15 = 150.
  dragBy(design, {drawn.left + 40, drawn.top}, {0, -10});
  CHECK(line.Bottom() == 150);
}

TEST_CASE("A section's lower edge is dragged, but not above its objects") {
  const Grid off(false);
  ShownDesign design;
  const auto text = design.addText("PH", "Text", 300, 100);
  PumpMessages();
  Surface& surface = design.surface;
  const int32_t before = design.section("PH").Height();
  Rect header = *surface.find("Page Header");
  dragBy(design, {20, header.bottom}, {0, 40});  // in the gutter
  CHECK(design.section("PH").Height() == before + 40 * kPixel);
  CHECK(design.nextUndo() == "Section Height");
  // The edge is now 40 pixels lower, so it has to be looked up again before it can be gripped.
  header = *surface.find("Page Header");
  // 400 pixels up would be above the text. The height stops where the text ends, which is its top
  // plus its height.
  dragBy(design, {header.right - 50, header.bottom - 1}, {0, -400});
  CHECK(design.section("PH").Height() == text.Top() + text.Height());
  CHECK(areEqual(design.picture(), design.freshPicture()));
}

TEST_CASE("Arrow keys move the selected objects within their section") {
  ShownDesign design;
  const auto text = design.addText("PH", "Text", 300, 100);
  design.surface.selection.set({text.as<ReportObject>()});
  const auto press = [&](std::initializer_list<int> keys) {
    for (int key : keys) design.surface.SendMessage(WM_KEYDOWN, uintptr_t(key));
    return design.placeOf(text);
  };
  {
    const Grid off(false);
    // This design was made before the Grid, so the surface must be told to read the options again.
    design.surface.readAgain();
    // Without the grid a key moves by one pixel: 300 + 2 * 15 = 330 and 100 + 15 = 115.
    CHECK(press({VK_RIGHT, VK_RIGHT, VK_DOWN}) == "PH 330,115");
    CHECK(press({VK_LEFT, VK_UP}) == "PH 315,100");
  }
  const Grid on(true);
  design.surface.readAgain();
  // The result fits a step of a whole 200 that is then snapped: 315 + 200 = 515, and the nearest
  // line is 600. The key goes sideways, so the 100 is not snapped.
  CHECK(press({VK_RIGHT}) == "PH 600,100");
  // The first key already reaches the top of the section, and the second must not lead into the
  // one above.
  CHECK(press({VK_UP, VK_UP}) == "PH 600,0");
}

TEST_CASE("A cell of a cross-tab is resized, but stays where it is") {
  const Grid off(false);
  CrossTabDesign shown;
  ShownDesign& design = *shown.design;
  Surface& surface = design.surface;
  const ReportObject cell = shown.clickLastCell();
  const Rect before = design.contentOf(cell);
  const Rect frame = surface.frameOf(cell).GetTrueRect();
  // Three pixels inside the frame at half its height is the right handle. 20 pixels make the cell
  // 300 twips wider.
  dragBy(design, {frame.right - 3, (frame.top + frame.bottom) / 2}, {20, 0});
  CHECK(design.host.heard == "");
  CHECK(design.contentOf(cell) == Rect{before.left, before.top, before.right + 300, before.bottom});
  surface.readAgain();
  // Five pixels inside the corner the cell itself is gripped, which would move any ordinary
  // object.
  dragBy(design, surface.pixelsOf(surface.bands().boxOf(cell)).topLeft() + Point{5, 5}, {0, 40});
  CHECK(design.contentOf(cell).topLeft() == before.topLeft());
  const auto text = design.addText("PH", "Text", 300, 100);
  // With both selected the key must still move the text, 300 + 15 = 315, and leave the cell out.
  surface.selection.set({cell, text.as<ReportObject>()});
  surface.SendMessage(WM_KEYDOWN, VK_RIGHT);
  CHECK(design.contentOf(cell).topLeft() == before.topLeft());
  CHECK(design.placeOf(text) == "PH 315,100");
}
