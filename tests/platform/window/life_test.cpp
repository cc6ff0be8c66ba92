// Windows that go at the worst moments.
#include <chrono>
#include <thread>

#include "platform/system/thread.h"
#include "platform/window/application.h"
#include "platform/window/controls.h"
#include "platform/window/dialogs.h"
#include "platform/window/message_box.h"
#include "platform/window/script.h"
#include "platform/window/window_thread.h"
#include "support/test_pch.h"

using namespace vr;

namespace {
// Takes windows and dialogs away while one of their own handlers, a nested dialog or another
// thread is still using them, and checks what the callers get back. A scripted button press makes
// Dialog run a callback, and Window deletes itself when it gets kDoIt, so the destruction happens
// inside message handling. Tests that open a dialog for the script queue it first, because DoModal
// returns only when the dialog is over, and read the script's failures afterwards. Others pump
// messages by hand, to play the host's loop against posts and sends.
constexpr uint16_t kAlertDialog = 16867, kAlertName = 17706, kAlertCondition = 17710;
constexpr uint32_t kDoIt = WM_APP;

struct Dialog : CDialog {
  explicit Dialog(std::function<void(Dialog&)> onCondition, CWnd* parent = nullptr)
      : CDialog(kAlertDialog, parent), act(std::move(onCondition)) {}
  std::function<void(Dialog&)> act;
  intptr_t OnMessage(const Msg& m) override {
    if (m.key() == command(kAlertCondition)) {
      // The callback may delete this dialog, so no member is touched between the call and the
      // return.
      act(*this);
      return 0;
    }
    return CDialog::OnMessage(m);
  }
};

struct Window : CWnd {
  std::vector<uint32_t> heard;
  // Points to a flag outside the window, since the object can't be asked once it has been deleted.
  bool* gone = nullptr;
  ~Window() override {
    if (gone) *gone = true;
  }
  intptr_t OnMessage(const Msg& m) override {
    // Recorded before the test for kDoIt, because the list goes with the object.
    heard.push_back(m.id);
    if (m.id == kDoIt) {
      // Only a window made with new may get kDoIt. The constant returned afterwards needs nothing
      // of the object.
      delete this;
      return 1;
    }
    return CWnd::OnMessage(m);
  }
  int count(uint32_t id) const { return int(std::count(heard.begin(), heard.end(), id)); }
};
}  // namespace

// The first thing that ends the dialog decides what DoModal returns: 9 if EndDialog(9) comes
// before EndDialog(10), and -1 if the window is destroyed, even if EndDialog(9) follows.
TEST_CASE("whatever a button's handler does to its dialog, the dialog ends once") {
  useTestDialogs();
  struct Case {
    const char* what;
    std::function<void(Dialog&)> act;
    int result;
  };
  for (auto& c : {
           Case{"ends it", [](Dialog& d) { d.EndDialog(7); }, 7},
           Case{"destroys its window", [](Dialog& d) { d.DestroyWindow(); }, -1},
           Case{"destroys the button",
                [](Dialog& d) {
                  // The button goes while its own press is still being handled, and the dialog
                  // must still be able to end with 8.
                  d.GetDlgItem(kAlertCondition)->DestroyWindow();
                  d.EndDialog(8);
                },
                8},
           Case{"ends it twice",
                [](Dialog& d) {
                  d.EndDialog(9);
                  d.EndDialog(10);
                },
                9},
           Case{"destroys it and ends it",
                [](Dialog& d) {
                  d.DestroyWindow();
                  d.EndDialog(9);
                },
                -1},
       }) {
    CAPTURE(c.what);
    DialogScript(kAlertDialog).press(kAlertCondition).queue();
    Dialog d(c.act);
    CHECK(d.DoModal() == c.result);
    // The window must be gone although the C++ object still exists.
    CHECK(!d);
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("a dialog may delete its own object") {
  useTestDialogs();
  DialogScript(kAlertDialog).press(kAlertCondition).queue();
  auto* d = new Dialog([](Dialog& self) { delete &self; });
  // The object is deleted while its own DoModal is running, which still has to return -1. After
  // that d dangles, so it can't be checked as in the test above.
  CHECK(d->DoModal() == -1);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a window may delete itself in its own message") {
  bool gone = false;
  auto* w = new Window;
  w->gone = &gone;
  REQUIRE(w->Create(nullptr, {0, 0, 100, 100}, 0));
  // The child is a local object: deleting its parent destroys its window but not the object, whose
  // list can still be read afterwards.
  Window child;
  REQUIRE(child.Create(w, {0, 0, 10, 10}, 5));
  // Taken beforehand, because w can't be asked for its handle after kDoIt.
  HWND handle = w->handle(), childHandle = child.handle();
  // The answer 1 has to reach the sender although the window that gave it no longer exists.
  CHECK(w->SendMessage(kDoIt) == 1);
  CHECK(gone);
  CHECK(!windowFrom(handle));
  CHECK(!windowFrom(childHandle));
  CHECK(child.count(WM_DESTROY) == 1);
  CHECK(!child);
}

TEST_CASE("what a message throws comes out of the dialog, through dialogs above it") {
  useTestDialogs();
  // Two dialogs will open, the inner one while the outer one's press is still being handled, so
  // each needs a script of its own.
  DialogScript(kAlertDialog).press(kAlertCondition).queue();
  DialogScript(kAlertDialog).press(kAlertCondition).queue();
  Dialog outer([](Dialog& self) {
    Dialog inner([](Dialog&) { throw CResourceException("lost"); }, &self);
    inner.DoModal();
  });
  // The exception leaves the inner DoModal, the outer handler and then the outer DoModal, with its
  // type and text unchanged.
  CHECK_THROWS_WITH_AS(outer.DoModal(), "lost", CResourceException);
  CHECK(!outer);
  CHECK(DialogScript::failures() == "");

  // Whoever catches the exception keeps the dialog.
  DialogScript(kAlertDialog).press(kAlertCondition).press(IDOK).queue();
  Dialog brave([](Dialog& self) {
    struct Thrower : CEdit {
      // Changing the text makes the edit control notify, so this throws in the middle of
      // SetWindowText, which has to pass it on to the handler.
      bool OnChildNotify(const Msg&, intptr_t&) override { throw CUserException(); }
    } edit;
    edit.SubclassDlgItem(kAlertName, self);
    CHECK_THROWS_AS(edit.SetWindowText("new"), CUserException);
  });
  // The second press in the script can only end the dialog with IDOK if the caught exception left
  // it working.
  CHECK(brave.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a parent that goes takes its dialog along") {
  useTestDialogs();
  Window parent;
  REQUIRE(parent.Create(nullptr, {0, 0, 100, 100}, 0));
  DialogScript(kAlertDialog).press(kAlertCondition).queue();
  // Nobody calls EndDialog here; the dialog's window goes with its parent's, which counts as -1.
  Dialog d([&](Dialog&) { parent.DestroyWindow(); }, &parent);
  CHECK(d.DoModal() == -1);
  CHECK(DialogScript::failures() == "");

  // A window that was gone before counts as none.
  auto* early = new Window;
  REQUIRE(early->Create(nullptr, {0, 0, 100, 100}, 0));
  Dialog orphan([](Dialog&) {}, early);
  delete early;
  DialogScript(kAlertDialog).press(IDCANCEL).queue();
  // IDCANCEL, and not -1, shows that the dialog really opened and was pressed, though its parent
  // was deleted between the constructor and DoModal.
  CHECK(orphan.DoModal() == IDCANCEL);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("other threads post and send to windows that come and go") {
  // The threads may read 0 here, or the handle of a window that is already gone; posting to either
  // must do no harm.
  std::atomic<HWND> target{0};
  std::atomic<bool> stop{false};
  std::atomic<int> answered{0};
  struct Echo : CWnd {
    int heard = 0;
    intptr_t OnMessage(const Msg& m) override {
      if (m.id != WM_USER + 1) return CWnd::OnMessage(m);
      ++heard;
      return 42;
    }
  };
  std::vector<HWND> handles;
  std::vector<std::thread> threads;
  for (int i = 0; i < 3; ++i)
    threads.emplace_back([&] {
      while (!stop) {
        PostMessage(target, WM_USER + 1);
        // Without a pause, messages can come faster than the window's thread handles them, which never ends.
        std::this_thread::sleep_for(std::chrono::microseconds(20));
      }
    });
  int heard = 0;
  for (int i = 0; i < 200; ++i) {
    Echo w;
    REQUIRE(w.Create(nullptr, {0, 0, 10, 10}, 0));
    target = w.handle();
    handles.push_back(w.handle());
    // The first window is pumped until a post has arrived, so that heard can't stay 0 if the
    // threads start late. The later ones get one round each.
    do PumpMessages();
    while (!i && !w.heard);  // until the threads run
    heard += w.heard;
  }
  Echo last;
  REQUIRE(last.Create(nullptr, {0, 0, 10, 10}, 0));
  // The sender waits for an answer that only this thread can give by pumping, so joining it before
  // the loop below would hang. The loop ends because 42 isn't 0.
  std::thread sender([&] { answered = int(last.SendMessage(WM_USER + 1)); });
  while (!answered) PumpMessages();
  stop = true;
  for (auto& t : threads) t.join();
  sender.join();
  PumpMessages();
  CHECK(answered == 42);
  CHECK(heard > 0);
  // Sorted and without equal neighbours means strictly rising: no handle is used twice, so a late
  // post can't reach a newer window.
  CHECK(std::is_sorted(handles.begin(), handles.end()));
  CHECK(std::adjacent_find(handles.begin(), handles.end()) == handles.end());
}

TEST_CASE("the thread with the windows asks for the one that works for it, and for no other") {
  useTestDialogs();
  Window first;
  REQUIRE(first.Create(nullptr, {0, 0, 100, 100}, 0));
  DialogScript(kAlertDialog).press(kAlertCondition).queue();
  int result = 0;
  const WindowLoan loan;
  Thread worker("worker", [&] {
    // The worker may show its dialog only while it holds a use of the loan that the window thread
    // made.
    const WindowLoan::Use use(loan);
    result = Dialog([](Dialog& d) { d.EndDialog(7); }).DoModal();
  });
  // The window thread has to serve the worker's dialog while it waits. The result is read only
  // after the worker has ended.
  CHECK(waitServingWindows({&worker.ended()}, 10000) == 0);
  CHECK(result == 7);
  CHECK(DialogScript::failures() == "");

  // This thread serves nothing while it waits for the other.
  std::thread([&] {
    // Without a use of the loan, every request here is refused at once: the dialog counts as
    // cancelled, the question as No, and no window is made.
    CHECK(!hasDisplay());
    CHECK(CDialog(kAlertDialog).DoModal() == IDCANCEL);
    CHECK(MessageBox(nullptr, "Go on?", "", MB_YESNO) == IDNO);
    CHECK(!CWnd().Create(nullptr, {0, 0, 10, 10}, 0));
  }).join();
}

TEST_CASE("what a posted message throws is not lost in the host's loop") {
  struct Thrower : CWnd {
    intptr_t OnMessage(const Msg& m) override {
      if (m.id == kDoIt) throw CResourceException("posted");
      return CWnd::OnMessage(m);
    }
  } w;
  REQUIRE(w.Create(nullptr, {0, 0, 10, 10}, 0));
  std::string caught;
  onLostException([&](std::exception_ptr e) {
    try {
      std::rethrow_exception(e);
    } catch (const std::exception& x) {
      caught += x.what();
    }
  });
  // Posting returns at once, so the exception arises later, inside PumpMessages, where no sender
  // is left to catch it.
  w.PostMessage(kDoIt);
  PumpMessages();
  // The handler appends, so an exception reported twice would show as well.
  CHECK(caught == "posted");
  CHECK(w);
  // The handler refers to the local string, so it must be taken out before the test ends.
  onLostException({});
}

TEST_CASE("a dialog that cannot be made leaves nothing behind, and can be tried again") {
  useTestDialogs();
  struct Reluctant : CDialog {
    Reluctant() : CDialog(kAlertDialog) {}
    int tries = 0;
    bool OnInitDialog() override {
      // Throws on the first try only; the second one uses the same object.
      if (!tries++) throw CResourceException("not yet");
      return CDialog::OnInitDialog();
    }
  } d;
  CHECK_THROWS_AS(d.DoModal(), CResourceException);
  CHECK(!d);
  // Queued only now, as the first try never gets as far as being pressed.
  DialogScript(kAlertDialog).press(IDCANCEL).queue();
  CHECK(d.DoModal() == IDCANCEL);
  CHECK(DialogScript::failures() == "");
  CHECK_THROWS_AS(CDialog(1).DoModal(), CResourceException);  // no such template
}
