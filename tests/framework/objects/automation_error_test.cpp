/*
 * Follows a failure from the thread's error to what an automation client receives: a status, and
 * error information with a text, a source and an interface. The conversion is tried first with
 * pairs of code and cause, then the wrapper that turns exceptions into statuses, and last whole
 * calls by name on the model document. Both the thread's error and the error information outlive a
 * call, so several tests plant stale ones on purpose.
 */
#include "client_objects.h"
#include "framework/app/module_app.h"
#include "platform/com/dispatch.h"
#include "platform/com/error_info.h"

using namespace client_objects;

TEST_CASE("Automation errors: the innermost error that has a text is told") {
  constexpr uint32_t kMute = 60000, kAlsoMute = 60001;
  const struct {
    // A status is 0x80040200 plus the code that is told: 14531 is 0x38C3 and gives 0x80043AC3. A
    // cause without a text leaves the choice to the outer code. 14594 and 14593 become system
    // statuses and raise no information, even when the cause has a text.
    uint32_t code, cause, status;
    const char* description;  // null: no information
  } cases[] = {
      {31493, 14531, 0x80043AC3, "File not found."},
      {31493, 0, 0x80047D05, "Error in loading SQL Expression."},
      {31493, kMute, 0x80047D05, "Error in loading SQL Expression."},
      {kMute, kAlsoMute, 0x8004EC60, ""},
      {14594, 14531, 0x8007000E, nullptr},
      {14593, 0, 0x80004001, nullptr},
  };
  QMModuleApp app;
  app.applicationName = "Designer";
  for (auto& c : cases) {
    CAPTURE(c.code);
    QMClearError();  // else what an earlier failure left would be the innermost
    // Leaves an old description behind, which the cases without information must not show.
    static_cast<void>(SetAutomationError(IUnknown::iid, 1, "of an earlier call"));
    CHECK(ErrorCodeToHResult(INamed::iid, QMSetError(c.code, c.cause)) == hresult(c.status));
    CHECK(QMGetCurrentError().code() == c.code);
    ErrorInfo info = takeErrorInfo();
    CHECK(info.iid == (c.description ? INamed::iid : GUID()));
    CHECK(info.description == (c.description ? c.description : ""));
    CHECK(info.source == (c.description ? "Designer" : ""));
    QMClearError();
  }
}

TEST_CASE("Automation errors: a text is raised without the thread's error, and without an application") {
  static_cast<void>(QMSetError(error::fileNotFound));
  CHECK(RaiseAutomationErrorFromString(INamed::iid, 31410) == hresult(0x80047CB2));
  ErrorInfo info = takeErrorInfo();
  CHECK(info.description == "Invalid Name.");
  CHECK(info.source == "");
  CHECK(QMGetCurrentError().code() == error::fileNotFound);
}

TEST_CASE("Automation errors: no exception reaches a client") {
  CHECK(automationCall<INamed>([] { throw std::bad_alloc(); }) == E_OUTOFMEMORY);
  CHECK(automationCall<INamed>([] { throw 5; }) == automationStatus(error::notSupported));
  CHECK(automationCall<INamed>([] { QMThrowError(error::invalidName); }) ==
        automationStatus(error::invalidName));
  CHECK(automationCall<INamed>([] {}) == S_OK);
  // The success just before must not leave the text of an earlier failure.
  CHECK(takeErrorInfo().description == "");
}

TEST_CASE("Automation errors: a client fails twice by name, and reads the right reason each time") {
  std::string ends;
  auto document = makeKept<Document>(ends);
  auto client = document->add().dispatch();
  Variant result;
  for (int round = 0; round < 2; ++round) {
    // This stale error must not become the innermost cause of the call that follows.
    static_cast<void>(QMSetError(error::userCancelled));  // left by whatever ran before
    CHECK(getProperty(client.get(), "ParameterValues", result) == hresult(0x80043AC3));
    CHECK(takeErrorInfo().description == "File not found.");
    CHECK(putProperty(client.get(), "parameterName", "1st") == hresult(0x80047CB2));
    CHECK(takeErrorInfo().description == "Invalid Name.");
    CHECK(putProperty(client.get(), "parameterName", "First") == S_OK);
  }
}

TEST_CASE("Automation errors: a call from an event leaves the outer call its error") {
  struct Sink : Parts<CCmdTarget, IPropertyNotifySink> {
    IDispatch* source = nullptr;
    std::string heard;
    HRESULT OnRequestEdit(int32_t) override { return S_OK; }
    HRESULT OnChanged(int32_t) override {
      // Fails on purpose inside the notification, so that an inner call sets and reads an error
      // while the outer one still has its own pending.
      static_cast<void>(putProperty(source, "parameterName", "?"));
      heard += takeErrorInfo().description;
      return S_OK;
    }
  } sink;
  sink.Keep();
  std::string ends;
  auto document = makeKept<Document>(ends);
  auto client = document->add().dispatch();
  sink.source = client.get();
  uint32_t cookie = 0;
  REQUIRE(AdvisePropertyNotifySink(client.get(), &sink, &cookie) == S_OK);

  HRESULT status = automationCall<INamed>([&] {
    // Set before the nested call and returned after it, so the final status depends on this error
    // and its cause surviving in between.
    ErrorCode e = QMSetError(error::sqlExpressionNotLoaded, error::fileNotFound);
    CHECK(putProperty(client.get(), "parameterName", "First") == S_OK);
    return e;
  });
  CHECK(status == automationStatus(error::fileNotFound));
  CHECK(sink.heard == "Invalid Name.");

  CHECK(UnadvisePropertyNotifySink(client.get(), cookie) == S_OK);
  CHECK(UnadvisePropertyNotifySink(client.get(), cookie) == CONNECT_E_NOCONNECTION);
  // The sink has no connection points, so it cannot serve as a source.
  CHECK(AdvisePropertyNotifySink(&sink, &sink, &cookie) == E_NOINTERFACE);
  // The hold taken by Keep is not part of this count; zero shows that the connection gave its
  // reference back.
  CHECK(sink.RefCount() == 0);
}
