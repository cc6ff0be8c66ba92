// Small objects of one size, cut from blocks. The engine makes and drops them by the million.
//
//   class RDParagraph : public QMObject, public Pooled<RDParagraph> { ... };   // new and delete use the pool
//
// A pool serves one thread at a time. Only through FreeAnywhere may what it handed out come back on other
// threads meanwhile, and after the pool is gone. Owners that share a pool hold it by std::shared_ptr.
#pragma once
#include <cstddef>
#include <memory>
#include <new>

#include "framework/base/thread_data.h"

namespace vr {

class PoolCore;

class QMFixedAlloc {
 public:
  QMFixedAlloc(size_t elementSize, uint32_t countPerBlock);
  ~QMFixedAlloc();  // blocks with live elements stay until the last of them comes back
  QMFixedAlloc(const QMFixedAlloc&) = delete;

  // Filled with 0; null when the memory is full. One that is larger than the slots gets a block to itself.
  void* Alloc(size_t size);
  void Free(void*);                 // ignores null and what is not the pool's
  void FreeIfUnused();              // gives the last block back
  void FreeAll();                   // Also frees elements that are still in use.
  static void FreeAnywhere(void*);  // Frees an element of any pool, on any thread.

  size_t GetBlockCount() const;

  // The number of elements that fill a block of 4096 or 8192 bytes, less a few bytes that nothing needs.
  static constexpr uint32_t CountFor(size_t elementSize, size_t blockBytes = 4096) {
    return uint32_t((blockBytes - 20) / elementSize);
  }
  // For records of a width that is known only at run time. Below 2 the heap serves them better.
  static constexpr uint32_t CountForRecords(size_t width) {
    return CountFor(width, 8192) < 8 ? CountFor(width, 65535) : CountFor(width, 8192);
  }

 private:
  std::shared_ptr<PoolCore> core_;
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
