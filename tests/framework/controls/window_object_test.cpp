#include "framework/controls/balloon_help.h"
#include "framework/controls/main_window.h"
#include "framework/dialogs/private_messages.h"
#include "platform/draw/dc.h"
#include "platform/draw/pixel.h"
#include "platform/system/thread.h"
#include "platform/window/picture.h"
#include "platform/window/scroll.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {
constexpr Color kMarkColour = rgb(255, 0, 0);

// Shows 21 x 21 units of 10 pixels, and scrolls over 100 x 100 more. It has a mark at (150, 150).
struct Diagram : TWindowObject {
  explicit Diagram(CWnd* parent = nullptr) : TWindowObject(parent, "Links") {
    const int side = 210 + GetSystemMetrics(SM_CXVSCROLL);
    attributes_.style |= WS_HSCROLL | WS_VSCROLL;
    attributes_.place = {0, 0, side + 5, side + 5};
    scroller_ = std::make_unique<WindowScroller>(*this, Size{10, 10}, Size{100, 100});
  }
  void SetupWindow() override { status_ = fails; }
  bool CanClose() override { return mayClose; }
  void Paint(CDC& dc, Rect) override { dc.FillSolidRect({150, 150, 152, 152}, kMarkColour); }
  bool fails = false, mayClose = true;
};
}  // namespace

TEST_CASE("a window object is made from its attributes, and may refuse to be made or closed") {
  Diagram failing, window;
  failing.fails = true;
  CHECK(failing.Create() == nullptr);
  REQUIRE(window.Create() == &window);
  CHECK(window.GetWindowText() == "Links");
  CHECK(window.CWnd::GetClassName() == "VRW::DEFAULT");
  CHECK(window.IsWindowVisible());
  window.MoveWindow({0, 0, 300, 200});
  PumpMessages();
  CHECK(window.GetAttributes().place.size() == Size{300, 200});

  window.mayClose = false;
  CHECK_FALSE(window.SendMessage(WM_QUERYENDSESSION));
  window.SendMessage(WM_CLOSE);
  CHECK(window.handle());
  window.mayClose = true;
  SetMainWindow(&window);
  window.SendMessage(WM_CLOSE);
  CHECK(GetMainWindow() == nullptr);
  Msg quit;
  CHECK((PeekMessage(quit, true) && quit.id == WM_QUIT));
}

TEST_CASE("the scroll bars move the picture") {
  Stage stage("edit 100 200x200");
  stage.open();
  Diagram window(&stage);
  REQUIRE(window.Create());
  WindowScroller& scroller = *window.GetScroller();
  REQUIRE(scroller.y.page == 20);
  const struct {
    uint16_t code, thumb;
    int position;
  } steps[] = {{SB_LINEUP, 0, 0},       {SB_LINEDOWN, 0, 1},   {SB_PAGEDOWN, 0, 21},
               {SB_BOTTOM, 0, 100},     {SB_PAGEDOWN, 0, 100}, {SB_PAGEUP, 0, 80},
               {SB_THUMBTRACK, 40, 40}, {SB_TOP, 0, 0},        {SB_THUMBPOSITION, 7, 7}};
  for (auto& step : steps) {
    window.SendMessage(WM_VSCROLL, step.code | uintptr_t(step.thumb) << 16);
    PumpMessages();
    CHECK(scroller.y.position == step.position);
    CHECK(window.GetScrollInfo(SB_VERT).pos == step.position);
  }
  window.SendMessage(WM_HSCROLL, SB_LINEDOWN);
  CHECK(colorOfPixel(pictureOf(window).row(80)[140]) == kMarkColour);
  window.Invalidate();
  CHECK(colorOfPixel(pictureOf(window).row(80)[140]) == kMarkColour);

  scroller.trackMode = false;
  window.SendMessage(WM_VSCROLL, SB_THUMBTRACK | 50 << 16);
  CHECK(scroller.y.position == 7);
  CHECK(window.GetScrollInfo(SB_VERT).pos == 50);

  scroller.y.line = 3;
  const int bottom = window.GetClientRect().bottom;
  for (auto [mouse, step] : {std::pair{-5, -3}, {-25, -6}, {-250, -20}, {bottom, 0}, {bottom + 31, 9}}) {
    scroller.ScrollTo(0, 50);
    scroller.AutoScroll({10, mouse});
    CHECK(scroller.y.position - 50 == step);
  }
}

TEST_CASE("it scrolls by itself for as long as the button is held outside") {
  Diagram window;
  REQUIRE(window.Create());
  auto at = [](int x, int y) {
    return intptr_t(x | y << 16);
  };
  window.SendMessage(WM_LBUTTONDOWN, MK_LBUTTON, at(10, 10));
  window.SendMessage(WM_MOUSEMOVE, MK_LBUTTON, at(10, 300));
  CHECK(CWnd::GetCapture() == &window);
  CHECK(pumpUntil([&] { return window.GetScroller()->y.position > 20; }));
  window.SendMessage(WM_LBUTTONUP, 0, at(10, 300));
  CHECK(CWnd::GetCapture() == nullptr);
}

TEST_CASE("a balloon fits its text, and goes with the first key or move") {
  Stage stage("edit 100");
  std::unique_ptr<BalloonHelpWnd> balloon;
  stage.describe = [&](const Msg& m) {
    return m.id == QM_DISMISS_BALLOON && BalloonHelpWnd::Dismiss(balloon) ? "dismiss" : "";
  };
  stage.open();
  const Point cursor = GetCursorPos();
  balloon = BalloonHelpWnd::Show(stage, "Word");
  CHECK(balloon->GetWindowRect().width() < 50);
  CHECK(balloon->GetWindowRect().topLeft() == cursor - Point{1, 1});
  hoverMouse(*balloon, balloon->ScreenToClient(cursor + Point{1, 0}));
  REQUIRE(balloon);
  hoverMouse(*balloon, balloon->ScreenToClient(cursor + Point{1, 1}));
  CHECK(stage.takeHeard() == "dismiss");
  balloon = BalloonHelpWnd::Show(stage, "Word");
  hoverMouse(*balloon, balloon->ScreenToClient(cursor - Point{20, 0}));  // It begins at the pointer.
  CHECK(stage.takeHeard() == "dismiss");

  stage.MoveWindow(Rect{-200, -100, 20, 5}.moved(cursor));
  SetMainWindow(&stage);
  std::string text;
  for (int i = 0; i < 40; ++i) addWord(text, "wrapped");
  balloon = BalloonHelpWnd::Show(stage, text);
  PumpMessages();
  const Rect place = balloon->GetWindowRect();
  CHECK((place.width() > 250 && place.width() <= 306));
  CHECK(Point{place.right, place.bottom} == cursor + Point{1, 1});
  writeLook(pictureOf(*balloon), "balloon");
  stage.play(userSteps("{Space}"));
  CHECK(stage.takeHeard() == "dismiss");
  CHECK(CWnd::GetCapture() == nullptr);
}
