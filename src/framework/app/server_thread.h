// The thread that alone enters libraries which are not thread-safe. It works on the data of the thread that
// it serves, so errors reach the caller's chain. The caller's windows go on working meanwhile; what they do
// then has data of its own.
#pragma once
#include <functional>

#include "errors.h"

namespace vr {

// Starts the thread; from now on calls go through it. The engine has none unless its host calls this. Also
// called StartDLLServerThread.
ErrorCode EnableDLLServerThread();
// Runs what has been posted, then ends the thread. Does nothing when called on that thread. Also called
// StopDLLServerThread.
void DisableDLLServerThread();
bool IsDLLServerThreadEnabled();
bool IsDLLServerThread();  // Whether the calling thread is the server thread.
// Runs the call there and waits for it, in the order of posting. Without such a thread it answers
// error::systemResourcesLow, and the call does not run. An exception of the call is thrown to the caller.
ErrorCode CallOnDLLServerThread(const std::function<void()>& call);

}  // namespace vr
