// Windows in a process that has none yet.
#include "platform/window/application.h"

#include <thread>

#include "platform/window/message_box.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("a thread that reads does not become the one that has the windows") {
  std::thread([] {
    // Even after this thread has pumped messages first, it has no display: the question is
    // answered IDNO unasked, Create fails, and the main thread can still make windows.
    PumpMessages();
    CHECK(!hasDisplay());
    CHECK(MessageBox(nullptr, "Go on?", "", MB_YESNO) == IDNO);
    CHECK(!CWnd().Create(nullptr, {0, 0, 10, 10}, 0));
  }).join();
  CWnd window;
  CHECK(window.Create(nullptr, {0, 0, 10, 10}, 0));
}
