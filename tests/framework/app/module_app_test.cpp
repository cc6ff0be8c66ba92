/*
 * Drives the application object through its thread's message queue, the unloading of libraries at
 * exit, and its lookups of values and texts. A small subclass writes the messages and idle calls
 * that reach it into one string, so a check compares a whole sequence at once; taking the string
 * empties it for the next step. The queue belongs to the thread and not to the object, so what one
 * step leaves there is met by the next.
 */
#include "framework/app/module_app.h"

#include "platform/system/thread.h"
#include "platform/window/message.h"

using namespace vr;

namespace {

struct App : QMModuleApp {
  std::string heard;
  int32_t idleWork = 0;
  bool PreTranslateMessage(const Msg& m) override {
    heard += std::to_string(m.id - WM_USER) + " ";
    return true;
  }
  bool OnIdle(int32_t count) override {
    heard += "idle" + std::to_string(count) + " ";
    // With idleWork 2, count 0 gives 1 < 2 and asks for another call, count 1 gives 2 < 2 and ends
    // the idling.
    return count + 1 < idleWork;
  }
  std::string take() { return std::exchange(heard, {}); }
};
void post(uint32_t id) {
  REQUIRE(PostThreadMessage(currentThreadId(), WM_USER + id));
}

}  // namespace

TEST_CASE("What a thread has to do is served in order, and the message to quit is left to the main loop") {
  App app;
  CHECK(QMGetModuleApp() == &app);
  app.idleWork = 2;
  post(1);
  post(2);
  CHECK(QMRunIdleUntilMessage());
  CHECK_FALSE(QMRunIdleUntilMessage());
  CHECK_FALSE(QMRunIdleUntilMessage());
  CHECK(app.take() == "1 2 idle0 idle1 ");

  post(3);
  // This message leaves no trace in the text, so it is taken without being offered to
  // PreTranslateMessage.
  REQUIRE(PostThreadMessage(currentThreadId(), WM_KICKIDLE));
  post(4);
  PostQuitMessage(0);
  app.PumpMessages();
  CHECK(app.take() == "3 4 ");
  CHECK_FALSE(QMRunIdleUntilMessage());
  app.take();
  // PumpMessages left the quit message waiting; this call takes it and answers false, after which
  // message 5 is served as usual.
  CHECK_FALSE(app.PumpMessage());
  post(5);
  CHECK(app.PumpMessage());
  CHECK(app.take() == "5 ");
}

TEST_CASE("What is loaded at the end is unloaded, the last first") {
  // Static because a local class cannot reach the automatic variables of the function around it.
  static std::string order;
  struct Named : QMLibrary {
    using QMLibrary::QMLibrary;
    ErrorCode UnbindEntries() override {
      order += GetFileName() + " ";
      return 0;
    }
  };
  App app;
  Named first("vrdsgnrt.dll"), second("VRDSGNRT.DLL"), third("vrdsgnrt");
  for (auto* library : {&first, &second, &third}) REQUIRE(library->Load() == 0);
  CHECK(second.Unload() == 0);
  static_cast<void>(QMSetError(error::notSupported));
  CHECK(app.ExitInstance() == 0);
  CHECK(order == "VRDSGNRT.DLL vrdsgnrt vrdsgnrt.dll ");
  CHECK_FALSE(first.IsLoaded());
  CHECK_FALSE(bool(QMGetCurrentError()));  // gone with the thread's data
}

TEST_CASE("Values of the process and texts of modules have usual answers") {
  App app;
  int value = 0;
  app.SetProcessValue(3, &value);
  CHECK(app.GetProcessValue(3) == &value);
  CHECK(app.RemoveProcessValue(3));
  CHECK_FALSE(app.RemoveProcessValue(3));
  CHECK(app.GetProcessValue(3) == nullptr);
  CHECK(app.LoadModuleString(error::notImplemented.value, 99) == "Not implemented.");
}
