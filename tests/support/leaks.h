// What the leak checker of sanitized builds needs of a test program.
#pragma once

namespace vr {

// At the end of a program, the checker stops all threads and reads their memory. One that is just ending
// would bring it down, so this waits until their number stays the same. Other builds don't wait.
void letThreadsEnd();

}  // namespace vr
