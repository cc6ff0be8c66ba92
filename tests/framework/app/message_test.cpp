/*
 * Checks how message texts are filled in, cut to a buffer and shown in boxes, and which records of
 * an error chain reach the user. A format with numbered placeholders yields a text, or nothing if
 * it is malformed. Boxes are answered by a script, which has to be set up before the box opens.
 */
#include "framework/app/message.h"

#include "framework/base/error.h"
#include "platform/window/message_box.h"
#include "platform/window/script.h"

using namespace vr;

TEST_CASE("Placeholders take their arguments") {
  // A placeholder is a percent sign, the argument's number and a type letter. `d` reads 16 bits
  // and `l` 32, both signed, so 65535 gives -1 and 0xFFFFFFFE gives -2. An argument that was not
  // passed leaves its place empty, and an unknown message id gives no text at all.
  struct {
    std::optional<std::string> got, expected;
  } cases[] = {
      {QMFormatPercentArgs("Generating Page %1l", {12}), "Generating Page 12"},
      {QMFormatPercentArgs("%2s %1s", {"a", "b"}), "b a"},
      {QMFormatPercentArgs("%1d %2l", {65535, 0xFFFFFFFEu}), "-1 -2"},
      {QMFormatPercentArgs("%1c%2c", {'x', U'é'}), "xé"},
      {QMFormatPercentArgs("100%% %%1s", {}), "100% %1s"},
      {QMFormatPercentArgs("%1s", {"%1s"}), "%1s"},  // arguments are no formats
      {QMFormatPercentArgs("%1s-%2s", {"a"}), "a-"},
      {QMFormatPercentArgs("%10d%9d%8d%7d%6d%5d%4d%3d%2d%1d", {0, 1, 2, 3, 4, 5, 6, 7, 8, 9}), "9876543210"},
      {QMFormatMessage(error::fontInternalError.value, "a", "b"), "Internal error - a b."},
      {QMFormatMessage(3, "a"), {}},
  };
  for (auto& c : cases) CHECK(c.got == c.expected);
  // Numbers run from 1 to 10, without repeats or gaps, and the very long one must be refused
  // rather than overflow. Three arguments are passed, so the format alone is at fault.
  for (const char* invalid : {"% ", "a%", "%1", "%s", "%0s", "%11s", "%1x", "%1s%1s", "%2s", "%1s%3s",
                              "%99999999999999999999999s"}) {
    CAPTURE(invalid);
    CHECK_FALSE(QMFormatPercentArgs(invalid, {"a", "b", "c"}));
  }
}

TEST_CASE("What does not fit its buffer is cut between characters") {
  // The size is in bytes and includes the terminating zero. With 8, seven letters fit, while eight
  // become four and the dots. With 9, "日..." takes 6 bytes and another 3-byte character would
  // leave no room for the zero. An argument with too little room for a character and dots drops
  // out, and fixed text is cut without dots.
  struct {
    const char *format, *argument;
    size_t size;
    const char* text;
  } cases[] = {
      {"%1s", "abcdefg", 8, "abcdefg"}, {"%1s", "abcdefgh", 8, "abcd..."}, {"%1s", "日本語", 9, "日..."},
      {"a%1s.", "日本語", 7, "a."},     {"日本%1s", "", 6, "日"},          {"a%1s", "b", 0, ""},
  };
  for (auto& c : cases) CHECK(QMFormatPercentArgs(c.format, {c.argument}, c.size) == c.text);
}

TEST_CASE("Boxes show texts of the resources") {
  DialogScript::answer("Internal error - a b.", IDNO);
  CHECK(QMMessageBoxIds(error::errorCaption.value, error::fontInternalError.value, MB_YESNO, "a", "b") ==
        IDNO);
  // An id without a text, for the caption or the message, gives -1.
  CHECK(QMMessageBoxIds(3, error::diskFull.value, MB_OK) == -1);
  CHECK(QMMessageBoxIds(error::errorCaption.value, 3, MB_OK) == -1);
  for (const char* text : {"Disk full.", "Error code 14560", "Memory full."})
    DialogScript::answer(text, IDOK);
  CHECK(QMShowErrorCode(error::diskFull) == IDOK);
  CHECK(QMShowErrorCode(14560) == IDOK);
  CHECK(QMPreloadLowMemoryMessage());
  CHECK(QMShowLowMemoryMessage() == IDOK);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Clients are told the innermost record that has a text") {
  constexpr ErrorCode kSilent = 14560;
  // Listed from the innermost record outwards; the loop below makes each one the cause of the
  // next. If no record has a text, the code is that of the outermost one.
  struct {
    std::vector<ErrorCode> fromRoot;
    ErrorCode code;
    const char* message;
  } cases[] = {
      {{error::diskFull, error::libraryLoadFailed}, error::diskFull, "x: Disk full."},
      {{error::fileError, error::libraryLoadFailed, kSilent},
       error::libraryLoadFailed,
       "The library \"x\" could not be loaded."},
      {{error::fileError, kSilent}, kSilent, ""},
      {{}, 0, ""},
  };
  for (auto& c : cases) {
    QMErrorInfoPtr chain;
    for (ErrorCode code : c.fromRoot) chain = QMErrorInfo::Create(code, chain, "x");
    // Must be replaced even when there is nothing to tell.
    std::string message = "old";
    CHECK(chain.GetDescribedMessage(message) == c.code);
    CHECK(message == c.message);
  }
}

TEST_CASE("A reported error shows a box for each record that has a text, and is over") {
  // The arguments are evaluated first, so memoryFull becomes the root. The record with 14560 has
  // no text, so two boxes are expected, the outer one first.
  ErrorCode e = QMSetError(error::libraryLoadFailed, QMSetError(14560, QMSetError(error::memoryFull)), "x");
  CHECK(QMGetCurrentError()->GetRootMessage() == "Memory full.");
  DialogScript::answer("\"x\" could not be loaded", IDOK);
  DialogScript::answer("Memory full.", IDOK);
  QMReportError(e);
  CHECK(DialogScript::failures() == "");
  CHECK_FALSE(bool(QMGetCurrentError()));

  // The record alone could not name the missing function.
  e = QMSetError(error::missingDriverFunction, QMSetError(error::driverMessage, 0, "x lacks the function f"));
  DialogScript::answer("x lacks the function f", IDOK);
  QMReportError(e);
  CHECK(DialogScript::failures() == "");
}
