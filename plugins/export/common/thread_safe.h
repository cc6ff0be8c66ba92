// Tells the engine that any thread may call this library. Exactly one file of a library includes it. The last
// two have nothing to do, but without them the first does not count (framework/app/library.h).
#pragma once

extern "C" int IsThreadSafe() {
  return 1;
}
extern "C" int InitPerThread() {
  return 1;
}
extern "C" void UninitPerThread() {}
