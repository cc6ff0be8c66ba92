// Windows that are moved to a screen with two pixels for each unit, and back.
#include <cstdlib>

#include "platform/res/resource.h"
#include "platform/system/thread.h"
#include "platform/window/application.h"
#include "platform/window/controls.h"
#include "platform/window/frame.h"
#include "platform/window/picture.h"
#include "platform/window/screen_pixels.h"
#include "platform/window/script.h"
#include "support/folder.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// Moves windows between two simulated screens and checks that their size in units survives the
// trip. The environment for the windowing library is set up while the program's static objects are
// built, so each window made by a test already finds both screens. Tests go through one helper
// that drags a window, lets its messages settle and returns its client size. Shrinking on the fine
// screen is allowed, but the old size has to come back on the coarse one.
const TestFolder kFolder;

// Before the first window. The second screen has room for 500 x 400 units.
[[maybe_unused]] const bool kHasScreens = [] {
  // Uses kFolder, which is therefore defined above it: static objects of one file are built in the
  // order of their definitions.
  const std::string path = kFolder / "screens.json";
  writeFile(path, R"({"synchronousWindowSystemEvents": false, "windowFrameMargins": false, "screens": [
    {"name": "coarse", "x": 0, "y": 0, "width": 1000, "height": 800, "logicalDpi": 96, "dpr": 1},
    {"name": "fine", "x": 1000, "y": 0, "width": 1000, "height": 800, "logicalDpi": 96, "dpr": 1}]})");
  setenv("QT_QPA_PLATFORM", ("offscreen:configfile=" + path).c_str(), 1);
  // One factor for each screen, in the order of the list above. The fine screen's 1000 x 800
  // pixels divided by 2 give the 500 x 400 units.
  setenv("QT_SCREEN_SCALE_FACTORS", "1;2", 1);
  return true;
}();

// Until it has rested there.
Size sizeOn(CWnd& window, size_t screen) {
  DragToScreen(window, screen);
  // Nobody sets this event, so each Lock just waits for its timeout. Late window system events get
  // 500 rounds to arrive, because the size may still change after the move itself.
  for (int i = 0; i < 500; ++i) {
    PumpMessages();
    CEvent().Lock(1);
  }
  // Screen 0 has 1 pixel for each unit and screen 1 has 2, so the index plus one is the expected
  // scale.
  CHECK(PixelsPerUnit(window) == screen + 1.0);
  return window.GetClientRect().size();
}

}  // namespace

TEST_CASE("a window keeps its size in units on every screen, as far as there is room") {
  constexpr Size kFine{500, 400};
  CFrameWnd frame(100);
  REQUIRE(frame.Create(nullptr));
  frame.ShowWindow();
  for (const Size size : {Size{300, 200}, Size{700, 300}}) {
    CAPTURE(size.cx);
    frame.MoveWindow({0, 0, size.cx, size.cy});
    // 300 x 200 fits and stays, while 700 x 300 becomes 500 x 300. The next check wants 700 again,
    // so the cut size must not replace the wanted one.
    CHECK(sizeOn(frame, 1) == Size{std::min(size.cx, kFine.cx), std::min(size.cy, kFine.cy)});
    CHECK(sizeOn(frame, 0) == size);
  }
}

TEST_CASE("a window that was left where no screen is any more opens on one") {
  constexpr Size kSize{300, 200};
  // The coarse screen is 1000 wide, so a window 300 wide that was left at 3000 opens at 1000 - 300
  // = 700. At -290 or -190 just 10 units would show, and that coordinate becomes 0.
  const struct {
    Point left, opens;
  } cases[] = {
      {{100, 50}, {100, 50}},  {{1150, 50}, {1150, 50}}, {{850, 700}, {850, 700}},  // They can be taken.
      {{3000, 50}, {700, 50}}, {{-290, 50}, {0, 50}},    {{100, -190}, {100, 0}},
  };
  for (const auto& [left, opens] : cases) {
    CFrameWnd frame(100);
    REQUIRE(frame.Create(nullptr));
    frame.MoveWindow(Rect{0, 0, kSize.cx, kSize.cy}.moved(left));
    frame.ShowWindow();
    PumpMessages();
    CHECK(frame.GetWindowRect().topLeft() == opens);
  }
}

TEST_CASE("a dialog has its size again after a screen without room for it") {
  struct {
    const char* script;
    bool hasRoom, isSeen;  // on the fine screen
  } cases[] = {{R"(dialog 100 "Small"
  edit 101 w100
  right button 1 "OK")",
                true, true},
               {R"(dialog 100 "High"
  list 101 h300
  right button 1 "OK")",
                false, false},
               {R"(dialog 100 "High and Resizable" 150x300 resizable
  list 101
  right button 1 "OK")",
                false, true}};
  for (const auto& c : cases) {
    CAPTURE(c.script);
    Resources resources;
    resources.add(c.script, "test.res");
    useResources(std::move(resources));
    CDialog dialog(100);
    // Queued before DoModal, which does not return until the dialog is closed.
    DialogScript(100)
        .expect([&](CDialog& d) {
          const auto isSeen = [&] {
            return d.GetDlgItem(IDOK)->GetWindowRectInParent().bottom <= d.GetClientRect().height();
          };
          const Size size = d.GetClientRect().size();
          const auto lastColumns = [&] {  // where a scroll bar would be
            const Bitmap picture = pictureOf(d);
            std::vector<uint32_t> found;
            // Takes the last 8 pixels of each row: with a width of 200 these are columns 192 to
            // 199.
            for (int y = 0; y < picture.height(); ++y)
              found.insert(found.end(), picture.row(y) + picture.width() - 8,
                           picture.row(y) + picture.width());
            return found;
          };
          const auto edge = lastColumns();
          // The second round starts from what the first one left behind, so a size that shrinks a
          // little with each trip is noticed.
          for (int times = 0; times < 2; ++times) {
            CHECK((sizeOn(d, 1) == size) == c.hasRoom);
            CHECK(isSeen() == c.isSeen);
            CHECK(sizeOn(d, 0) == size);
            CHECK(isSeen());
            // Equal pixels at the right edge show that no scroll bar from the fine screen is left
            // over.
            CHECK((lastColumns() == edge));
          }
          return true;
        })
        .press(IDOK)
        .queue();
    CHECK(dialog.DoModal() == IDOK);
  }
  CHECK(DialogScript::failures() == "");
}
