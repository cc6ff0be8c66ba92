// Small objects of one size, cut from blocks. The engine makes and drops them by the million.
//
//   class RDParagraph : public QMObject, public Pooled<RDParagraph> { ... };   // new and delete use the pool
//
// A pool serves one thread; only what it handed out may come back on any thread, also after the pool is gone.
#pragma once
#include <cstddef>
#include <memory>

#include "framework/thread_data.h"

namespace vr {

class QMFixedAlloc {
 public:
  QMFixedAlloc(size_t elementSize, uint32_t countPerBlock);
  ~QMFixedAlloc();  // blocks with live elements stay until the last of them comes back
  QMFixedAlloc(const QMFixedAlloc&) = delete;

  void* Alloc(size_t size);  // filled with 0; null when the memory is full. A larger one than the pool's:
                             // from the heap
  void Free(void*);          // ignores null and what is not the pool's
  void FreeIfUnused();       // gives the last block back
  void FreeAll();            // also live elements
  static void FreeAnywhere(void*);  // an element of some pool, on any thread

  // So many elements fill a block of 4096 or 8192 bytes.
  static constexpr uint32_t CountFor(size_t elementSize, size_t blockBytes = 4096) {
    return uint32_t((blockBytes - 20) / elementSize);
  }

 private:
  struct Core;
  std::shared_ptr<Core> core_;
};

template <class T, size_t BlockBytes = 4096>
class Pooled {
 public:
  static void* operator new(size_t size) {
    struct Pool : QMFixedAlloc {
      Pool() : QMFixedAlloc(sizeof(T), CountFor(sizeof(T), BlockBytes)) {}
    };
    void* p = size > sizeof(T) ? ::operator new(size) : engineLocal<Pool>().Alloc(size);
    return p ? p : throw std::bad_alloc();
  }
  static void operator delete(void* p, size_t size) {
    size > sizeof(T) ? ::operator delete(p) : QMFixedAlloc::FreeAnywhere(p);
  }
};

}  // namespace vr
