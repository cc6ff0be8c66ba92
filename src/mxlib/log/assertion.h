// Consistency tests of the utility library. One that fails is logged, and the program goes on.
#pragma once

namespace vr {

// Answers `holds`. When that is false, it logs the error event 33009 with the caller's file and line, the
// text of the tested expression and the explanation. The text is what the log shows, and need not be that of
// the code. Tests that fail while such an event is delivered are not logged.
bool SAssert(bool holds, const char* expression, const char* explanation = nullptr,
             const char* file = __builtin_FILE(), int line = __builtin_LINE());

}  // namespace vr
