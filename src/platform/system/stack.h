// The stack of the calling thread, whose size is the host's choice.
#pragma once

namespace vr {

// True when so little is left that a recursion should end with an error. What is left then still suffices
// for one more level, and for reporting that error.
bool isStackNearlyFull();

}  // namespace vr
