// The one thread that enters libraries which are not thread-safe. It works on the data of the thread that it
// serves, so errors reach the caller's chain. The caller's windows go on working meanwhile; what they do then
// has data of its own.
#pragma once
#include <functional>

#include "errors.h"

namespace vr {

// Starts it; from now on calls go through it. Also: StartDLLServerThread.
ErrorCode EnableDLLServerThread();
// Runs what has been posted, then ends it. Nothing happens on the thread itself. Also: StopDLLServerThread.
void DisableDLLServerThread();
bool IsDLLServerThreadEnabled();
bool IsDLLServerThread();  // whether this is it
// Runs the call there and waits for it, in the order of posting. error::systemResourcesLow: there is no such
// thread, and the call did not run. An exception of the call is thrown to the caller.
ErrorCode CallOnDLLServerThread(const std::function<void()>& call);

}  // namespace vr
