// What the process has once for the outside chart library, which only one thread at a time may enter.
#pragma once
#include <memory>

#include "framework/app/library.h"
#include "framework/app/lock.h"

namespace vr {

QMCriticalSection& chartCallLock();    // held during every call of the chart library
QMCriticalSection& chartDialogLock();  // held by its dialogs, and while their library is loaded or unloaded

// The library with the dialogs of charts; null until the charts first need it. Used under chartDialogLock.
std::unique_ptr<QMLibrary>& chartHelperLibrary();
void QMReleaseChartHelperLibrary();  // unloads it, if there is one

}  // namespace vr
