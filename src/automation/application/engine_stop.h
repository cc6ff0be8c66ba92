#pragma once

namespace vr {

// Lets go of all that the engine keeps for the whole process. Every step is taken, also after one that fails.
// The thread's current error stays as it is.
void StopEngine();

}  // namespace vr
