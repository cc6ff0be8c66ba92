#include "charts/chart_library.h"

namespace vr {

QMCriticalSection& chartCallLock() {
  static QMCriticalSection lock;
  return lock;
}

QMCriticalSection& chartDialogLock() {
  static QMCriticalSection lock;
  return lock;
}

std::unique_ptr<QMLibrary>& chartHelperLibrary() {
  static auto& library = *new std::unique_ptr<QMLibrary>;  // at exit the application has unloaded it
  return library;
}

void QMReleaseChartHelperLibrary() {
  std::lock_guard lock(chartDialogLock());
  if (auto library = std::move(chartHelperLibrary())) static_cast<void>(library->Unload());
}

}  // namespace vr
