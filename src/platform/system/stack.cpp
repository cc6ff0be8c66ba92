/*
 * Compares the address of the current stack frame with a reserve at the lowest addresses of the
 * thread's stack, which each thread looks up once.
 */
#include "platform/system/stack.h"

#include <pthread.h>

#include <algorithm>
#include <cstdint>

namespace vr {
namespace {

constexpr size_t kLargestStackReserve = 256 * 1024;

// The stack grows downwards, so its reserve lies at its lowest addresses.
struct StackReserve {
  uintptr_t begin = 0;
  size_t size = 0;
};

StackReserve findStackReserve() {
  pthread_attr_t attributes;
  if (pthread_getattr_np(pthread_self(), &attributes)) return {};
  void* lowest = nullptr;
  size_t size = 0;
  pthread_attr_getstack(&attributes, &lowest, &size);
  pthread_attr_destroy(&attributes);
  // An 8 MiB stack reserves the full 256 KiB, one of 512 KiB only 128 KiB.
  return {reinterpret_cast<uintptr_t>(lowest), std::min(size / 4, kLargestStackReserve)};
}

}  // namespace

bool isStackNearlyFull() {
  thread_local const StackReserve reserve = findStackReserve();
  return reinterpret_cast<uintptr_t>(__builtin_frame_address(0)) - reserve.begin < reserve.size;
}

}  // namespace vr
