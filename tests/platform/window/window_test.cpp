// Windows of a program's own: painting, scrolling, timers, mouse, and those that nobody can see.
#include "platform/window/window.h"

#include <filesystem>

#include "platform/draw/dc.h"
#include "platform/system/thread.h"
#include "platform/window/application.h"
#include "platform/window/client_dc.h"
#include "platform/window/controls.h"
#include "platform/window/dialogs.h"
#include "platform/window/picture.h"
#include "platform/window/scroll.h"
#include "support/folder.h"
#include "support/test_pch.h"

using namespace vr;

namespace {
// Drives live windows through their messages and checks the results by pixels, recorded paint
// areas and recorded messages. Several tests share a window that notes what it was asked to paint
// and which timer and capture messages it heard. Since messages arrive only while somebody serves
// them, tests pump until a condition holds, update the window directly, or run a message loop. The
// last test starts this program again, to see how dialogs answer where there is no display.
constexpr Color kRed = rgb(255, 0, 0), kBlue = rgb(0, 0, 255);

struct Painted : CWnd {
  std::vector<Rect> painted;
  std::string heard;
  Painted() {
    REQUIRE(CreateEx(0, "", "Painted", WS_OVERLAPPEDWINDOW | WS_VSCROLL, {10, 10, 310, 210}, nullptr, 0));
    ShowWindow();
    // Waits for the first paint, so that a test starts with the red square in place and no paint
    // still due from opening.
    serveUntil([&] { return !painted.empty(); });
  }
  void OnPaint(CDC& dc) override {
    // The clip box is the invalid area, which lets a test see how much was asked for. The fill
    // below covers its full square each time and relies on clipping to leave the rest alone.
    painted.push_back(dc.GetClipBox());
    dc.FillSolidRect({0, 0, 50, 50}, kRed);
  }
  intptr_t OnMessage(const Msg& m) override {
    if (m.id == WM_TIMER) heard += "timer" + std::to_string(m.wParam) + " ";
    if (m.id == WM_CAPTURECHANGED) heard += "released ";
    return CWnd::OnMessage(m);
  }
  template <class F>
  static void serveUntil(F done) {
    // Gives up after 1000 rounds, so a condition that stays false ends in a failed check of the
    // caller and not in an endless wait.
    for (int i = 0; i < 1000 && !done(); ++i) {
      PumpMessages();
      CEvent().Lock(1);
    }
  }
};
}  // namespace

TEST_CASE("a window paints what is invalid, and keeps the rest") {
  Painted w;
  CHECK(CClientDC(w).GetPixel({20, 20}) == kRed);
  CHECK(CClientDC(w).GetPixel({60, 60}) == GetSysColor(COLOR_WINDOW));
  CClientDC(w).FillSolidRect({0, 0, 200, 30}, kBlue);  // over the painted content
  w.painted.clear();
  // Only these 10 x 10 units are painted again. That is why (5, 5) turns red while (20, 20) keeps
  // the blue drawn over it.
  w.InvalidateRect({0, 0, 10, 10});
  w.UpdateWindow();
  REQUIRE(w.painted.size() == 1);
  CHECK(w.painted[0] == Rect{0, 0, 10, 10});
  CHECK(CClientDC(w).GetPixel({5, 5}) == kRed);
  CHECK(CClientDC(w).GetPixel({20, 20}) == kBlue);

  w.painted.clear();
  // The content moves up by 25: row 2 now shows old row 27, inside the blue that ends at 30, and
  // row 10 shows old row 35, which is red.
  w.ScrollWindow(0, -25);
  w.UpdateWindow();
  CHECK(CClientDC(w).GetPixel({20, 2}) == kBlue);
  CHECK(CClientDC(w).GetPixel({20, 10}) == kRed);
  REQUIRE(w.painted.size() == 1);
  Rect client = w.GetClientRect();
  // The moved pixels are kept, so just the strip of 25 rows uncovered at the bottom has to be
  // painted.
  CHECK(w.painted[0] == Rect{0, client.bottom - 25, client.right, client.bottom});
}

TEST_CASE("a window's scroll bar, timer and mouse") {
  Painted w;
  // Range 0 to 99, page 10, position 200. The last position that still shows a full page is 99 -
  // 10 + 1 = 90.
  w.SetScrollInfo(SB_VERT, {0, 99, 10, 200});
  CHECK(w.GetScrollInfo(SB_VERT).pos == 90);  // as far as a page lets it
  CHECK(w.GetScrollInfo(SB_VERT).max == 99);

  w.SetTimer(1, 1);
  w.SetTimer(2, 1);
  // Stopped before messages are served again, so not one tick of timer 2 may be heard.
  w.KillTimer(2);
  Painted::serveUntil([&] { return !w.heard.empty(); });
  // Stopped before the capture is tested, where the text heard must be exactly "released ".
  w.KillTimer(1);
  CHECK(w.heard.starts_with("timer1 "));
  CHECK(w.heard.find("timer2") == std::string::npos);

  w.heard = "";
  w.SetCapture();
  CHECK(CWnd::GetCapture() == &w);
  CWnd::ReleaseCapture();
  CHECK(!CWnd::GetCapture());
  CHECK(w.heard == "released ");
}

TEST_CASE("a thread that waits goes on serving its windows") {
  Painted w;
  CEvent done;
  w.SetTimer(1, 5);
  // Declared after the window and the event that it uses, so it is destroyed before them. The
  // length it waits for is that of the title "Painted", 7.
  Thread worker("worker", [&] {
    while (w.SendMessage(WM_GETTEXTLENGTH) != 7) continue;  // answered by the waiting thread
    done.SetEvent();
  });
  // The result is the index of the event that was set, here the first. Without serving messages
  // meanwhile, this thread and the worker would wait for each other until the 5 seconds are over.
  CHECK(waitServingWindows({&done}, 5000) == 0);
}

TEST_CASE("styles and family") {
  Painted w;
  CEdit e;
  REQUIRE(e.CreateEx(0, "Edit", "x", WS_CHILD | WS_VISIBLE | WS_DISABLED, {0, 0, 20, 20}, &w, 7));
  CHECK(w.GetDlgItem(7) == &e);
  CHECK(e.GetParent() == &w);
  CHECK(w.IsChild(&e));
  CHECK(e.GetTopLevelParent() == &w);
  CHECK(!e.IsWindowEnabled());
  // The result tells whether a style changed. Taking the same style away a second time, below,
  // therefore gives false.
  CHECK(e.ModifyStyle(WS_DISABLED | WS_VISIBLE, 0));
  CHECK(e.IsWindowEnabled());
  CHECK(!e.IsWindowVisible());
  CHECK(!e.ModifyStyle(WS_DISABLED, 0));
  e.MoveWindow({5, 6, 25, 36});
  CHECK(e.GetWindowRectInParent() == Rect{5, 6, 25, 36});
  // The child's corner is at (5, 6) in its parent, so its point (1, 1) is the parent's (6, 7).
  CHECK(w.ScreenToClient(e.ClientToScreen({1, 1})) == Point{6, 7});
  CHECK(!CWnd().CreateEx(0, "NoSuchClass", "", WS_CHILD, {}, &w, 8));
}

TEST_CASE("a template's custom control, and colours that the dialog gives") {
  struct Sample : CWnd {
    void OnPaint(CDC& dc) override { dc.FillSolidRect(GetClientRect(), kRed); }
  };
  // Has to come before the dialog is created, because the template refers to the class by its
  // name.
  RegisterWindowClass("SampleBox", []() -> std::unique_ptr<CWnd> { return std::make_unique<Sample>(); });
  useDialogs("dialog 100 \"Sample\" 100x80\n  custom 101 SampleBox 40x30\n  edit 102\n  button 1 \"OK\"\n");
  struct D : CDialog {
    D() : CDialog(100) {}
    intptr_t OnMessage(const Msg& m) override {
      // The message carries a pointer to the colours in lParam, and the handler changes them in
      // place before the base class sees the message.
      if (m.id == WM_CTLCOLOR && m.wParam == CTLCOLOR_EDIT)
        reinterpret_cast<ControlColors*>(m.lParam)->background = kBlue;
      return CDialog::OnMessage(m);
    }
  } d;
  REQUIRE(d.Create(nullptr));
  CHECK(d.item<Sample>(101));
  auto colorAt = [&](uint16_t id) {
    pictureOf(d);  // the colours are asked for while it is painted
    Bitmap seen = pictureOf(d);
    Rect box = d.GetDlgItem(id)->GetWindowRectInParent();
    // Looks at the middle of the control, away from its border, and drops the top byte, which is
    // not part of the colour.
    return seen.row((box.top + box.bottom) / 2)[(box.left + box.right) / 2] & 0xFFFFFF;
  };
  CHECK(colorAt(101) == 0xFF0000);
  CHECK(colorAt(102) == 0x0000FF);
}

TEST_CASE("a program's own loop ends by WM_QUIT and tells when it is idle") {
  Painted w;
  // Static, so that the idle function, which captures nothing, and the local class below can both
  // use it.
  static int idle = 0;
  // True for the first two calls and false for the third, when the count reaches 3.
  onIdle([] { return ++idle < 3; });
  w.SetTimer(1, 20);
  Msg m;
  PostThreadMessage(currentThreadId(), WM_APP, 5);
  CHECK(GetMessage(m));
  CHECK(m.wParam == 5);
  struct Quitter : CWnd {
    intptr_t OnMessage(const Msg& t) override {
      // Quits only once the idle function has been called three times. If it were not called, the
      // loop below would not end.
      if (t.id == WM_TIMER && idle >= 3) PostQuitMessage(3);
      return CWnd::OnMessage(t);
    }
  } quitter;
  REQUIRE(quitter.Create(&w, {}, 1));
  quitter.SetTimer(1, 5);
  // One call has to get through the timers of both windows and return only for the quit message,
  // whose wParam is the exit code 3.
  CHECK(!GetMessage(m));
  CHECK(m.wParam == 3);
}

// Runs by itself, without a display: see below.
TEST_CASE("nobody to ask" * doctest::skip()) {
  // Skipped in a normal run. The test below starts it in a process of its own, with -ns to lift
  // the skip.
  useTestDialogs();
  CHECK(!hasDisplay());
  CHECK(CDialog(16867).DoModal() == IDCANCEL);
  CWnd w;  // windows work, though nobody sees them
  CHECK(w.Create(nullptr, {0, 0, 10, 10}, 0));
  // Asked again, because having created a window must not make the program believe that there is a
  // display.
  CHECK(!hasDisplay());
  CHECK(CDialog(16867).DoModal() == IDCANCEL);
}
TEST_CASE("without a display questions count as Cancel") {
  // The link is resolved here, since within env the path /proc/self/exe would mean env itself.
  for (const char* display : {"DISPLAY=", "DISPLAY=:4711"})  // none, and one that is gone
    CHECK_NOTHROW(outputOf({"/usr/bin/env", "QT_QPA_PLATFORM=", "WAYLAND_DISPLAY=", display,
                            std::filesystem::read_symlink("/proc/self/exe"), "-ns", "-tc=nobody to ask"}));
}
