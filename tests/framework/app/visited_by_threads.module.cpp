// A library that several threads visit at once, each of which has to introduce itself.
#include <atomic>

static thread_local bool isKnown = false;
static std::atomic<int> inits{0}, uninits{0};
static std::atomic<bool> refuses{false};

extern "C" {
int IsThreadSafe() {
  return 1;
}
int InitPerThread() {
  if (refuses) return 0;
  isKnown = true;
  ++inits;
  return 1;
}
void UninitPerThread() {
  isKnown = false;
  ++uninits;
}
int Visit(int (*visitor)(void*), void* context) {
  return isKnown ? visitor(context) : -100;
}

int Inits() {
  return inits;
}
int Uninits() {
  return uninits;
}
void RefuseThreads(int on) {
  refuses = on;
}
}
