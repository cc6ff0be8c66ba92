/*
 * Plays mouse and keyboard input to real windows and checks which window gets it, what messages it
 * becomes and what pointer a window shows. Most tests build on one window with two children, so
 * that a point can fall on a child or on bare ground. Windows that listen override OnMessage,
 * write down what they hear and pass the message on, and the test then compares the whole string.
 */
#include "platform/window/pointer.h"

#include "platform/res/resource.h"
#include "platform/window/application.h"
#include "platform/window/controls.h"
#include "platform/window/script_run.h"
#include "platform/window/script_steps.h"
#include "platform/window/style.h"
#include "platform/window/user_break.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// A window with a list at its left and a button at its right.
struct Desk : CWnd {
  CListBox list;
  CButton button;
  std::string heard;
  // The children leave bare ground to the right of x = 100 and below them, which the tests use as
  // a spot that belongs to the window itself. The children are shown before their parent, and the
  // messages that this causes are handled before a test begins.
  Desk() {
    REQUIRE(Create(nullptr, {50, 50, 350, 250}, 0));
    REQUIRE(list.Create(this, {0, 0, 100, 100}, 1));
    for (const char* row : {"Ana", "Bo"}) list.AddString(row);
    REQUIRE(button.Create(this, {150, 0, 250, 50}, 2));
    for (CWnd* window : {static_cast<CWnd*>(&list), static_cast<CWnd*>(&button), static_cast<CWnd*>(this)})
      window->ShowWindow();
    PumpMessages();
  }
};

}  // namespace

TEST_CASE("The window under a point is the innermost one that is enabled") {
  Desk desk;
  const auto under = [&](Point at) {
    return windowFromPoint(desk.ClientToScreen(at));
  };
  CHECK(under({20, 20}) == &desk.list);
  CHECK(under({200, 20}) == &desk.button);
  CHECK(under({120, 150}) == &desk);
  CHECK(under({2000, 20}) == nullptr);
  // A window that is disabled or hidden is passed over, and the point then belongs to the parent
  // beneath it.
  desk.button.EnableWindow(false);
  CHECK(under({200, 20}) == &desk);
  desk.list.ShowWindow(SW_HIDE);
  CHECK(under({20, 20}) == &desk);
}

TEST_CASE("While the mouse is dragged over a list, each row that it selects is told") {
  struct Told : Desk {
    std::string rows;
    intptr_t OnMessage(const Msg& m) override {
      // The list sends its notice to its parent, and the row is read at that moment, so a row that
      // was only passed on the way is recorded too.
      if (m.id == WM_COMMAND && m.code() == LBN_SELCHANGE) rows += std::to_string(list.GetCurSel()) + " ";
      return Desk::OnMessage(m);
    }
  } desk;
  const auto middleOf = [&](int row) {
    return Point{5, (desk.list.GetItemRect(row).top + desk.list.GetItemRect(row).bottom) / 2};
  };
  // The press selects row 0 and the move selects row 1, each with a notice of its own.
  dragMouse(desk.list, {middleOf(0), middleOf(1)});
  CHECK(desk.rows == "0 1 ");
}

TEST_CASE("A played click is what a person's click is") {
  struct Clicked : CWnd {
    std::string heard;
    intptr_t OnMessage(const Msg& m) override {
      constexpr std::pair<uint32_t, const char*> kHeard[] = {{WM_LBUTTONDOWN, "down "},
                                                             {WM_LBUTTONUP, "up "},
                                                             {WM_LBUTTONDBLCLK, "twice "},
                                                             {WM_RBUTTONDOWN, "right "},
                                                             {WM_CONTEXTMENU, "menu "}};
      // WM_CONTEXTMENU is kept out of the Shift test because its wParam names a window and holds
      // no key flags.
      for (auto [id, name] : kHeard)
        if (m.id == id)
          heard += (m.wParam & MK_SHIFT && id != WM_CONTEXTMENU ? "shift+" : "") + std::string(name);
      if (m.id == WM_LBUTTONDOWN) CHECK(m.point() == Point{30, 40});
      return CWnd::OnMessage(m);
    }
  } window;
  REQUIRE(window.Create(nullptr, {50, 50, 350, 250}, 0));
  window.ShowWindow();
  clickMouse(window, {30, 40}, MK_SHIFT);
  clickMouse(window, {30, 40}, 0, true);
  clickMouse(window, {30, 40}, MK_RBUTTON);
  // The second click comes at the same place as the first, yet it must begin with "down" and not
  // "twice". The double click is down, up, twice, up. The release of the right button is not in
  // the table, so only "right" and "menu" are heard of it.
  CHECK(window.heard == "shift+down shift+up down up twice up right menu ");
}

TEST_CASE("A window takes its pointer from the resources") {
  Resources withPointers = *loadResources(resourceFolder());
  // The pointers come from the resource folder, with the resources in use so far to fall back on,
  // and the result replaces them.
  withPointers.fallBackTo(resources());
  useResources(std::move(withPointers));
  Desk desk;
  for (const char* name : {"DragDropCursor", "DragMultiObjCur", "MoveCursor", "30982"}) {
    setPointer(desk, name);
    CHECK(pointerOf(desk) == name);
  }
  // An unknown name must clear the pointer, not leave the last one of the loop in place.
  setPointer(desk, "NoSuchCursor");
  CHECK(pointerOf(desk) == "");
}

TEST_CASE("A test drags from window to window, with the keys that it holds") {
  struct Source : Desk {
    intptr_t OnMessage(const Msg& m) override {
      // With the capture the window goes on hearing the mouse while it is over the list or the
      // button; without it those children would get the moves and the release.
      if (m.id == WM_LBUTTONDOWN) SetCapture();
      // The move, the press and the release of the left button have consecutive numbers, so this
      // range takes in just these three.
      if (m.id >= WM_MOUSEMOVE && m.id <= WM_LBUTTONUP) {
        CHECK(ClientToScreen(m.point()) == GetCursorPos());
        CHECK((GetKeyState(VK_CONTROL) < 0) == bool(m.wParam & MK_CONTROL));
        const CWnd* under = windowFromPoint(GetCursorPos());
        heard += under == &button ? "b" : under == &list ? "l" : "w";
      }
      if (m.id == WM_LBUTTONUP) ReleaseCapture();
      return Desk::OnMessage(m);
    }
  };
  for (const uintptr_t keys : {uintptr_t(0), MK_CONTROL}) {
    Source desk;
    bool released = true;
    // The flag starts as true and must end as false, which shows both that the function was called
    // and that the button was still down at that time.
    dragMouse({{&desk, {120, 150}}, {&desk.list, {5, 5}}, {&desk.button, {5, 5}}}, keys,
              [&] { released = GetKeyState(VK_LBUTTON) >= 0; });
    // The press is on bare ground, the moves reach the list and then the button, and the release
    // is on the button: w, l, b, b.
    CHECK(desk.heard == "wlbb");
    CHECK_FALSE(released);
  }
  // The drag must let go of the key it held, or later tests would start with Control down.
  CHECK(GetKeyState(VK_CONTROL) >= 0);
}

TEST_CASE("Escape breaks an operation off, and other keys are lost") {
  Desk desk;
  // The list has the focus, so a Down key that got through would select a row.
  desk.list.SetFocus();
  CHECK_FALSE(escapeWasPressed());
  pressKeyLater(VK_DOWN);
  // Asking takes the waiting Down key away without passing it on, which is why the list still has
  // no selection at the end.
  CHECK_FALSE(escapeWasPressed());
  pressKeyLater(VK_ESCAPE);
  CHECK(escapeWasPressed());
  // The Escape was used up by the question before, so one press breaks off one operation only.
  CHECK_FALSE(escapeWasPressed());
  CHECK(desk.list.GetCurSel() == -1);
}
