// Times our code against a peer's and prints the line of a benchmark.
#pragma once
#include <malloc.h>

#include <algorithm>
#include <chrono>
#include <climits>
#include <cstdio>
#include <cstdlib>

#include "platform/base/error.h"

// Memory stays with the process, or the kernel's work on new pages would hide everything else.
inline void keepFreedMemory() {
  mallopt(M_TRIM_THRESHOLD, INT_MAX);
  mallopt(M_MMAP_MAX, 0);
}

inline void must(bool works) {
  if (!works) abort();
}
inline void must(vr::ErrorCode e) {
  must(!e);
}

template <class F>
double seconds(F&& run) {
  void* volatile large = malloc(1 << 20);  // the heap now joins what the last run freed, at nobody's cost
  free(large);
  auto start = std::chrono::steady_clock::now();
  run();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The two take turns, and the best round of each counts.
template <class Ours, class Peer>
void compare(const char* bench, const char* peerName, Ours&& runOurs, Peer&& runPeer) {
  constexpr int kRounds = 5;
  double ours = 1e9, peer = 1e9;
  for (int round = 0; round < kRounds; ++round) {
    ours = std::min(ours, seconds(runOurs));
    peer = std::min(peer, seconds(runPeer));
  }
  printf("bench %s ratio %.2f (ours %.3f s, %s %.3f s)\n", bench, peer / ours, ours, peerName, peer);
}
