// Writes the full pages of one record set on a thread of its own, so that reading the database goes on
// meanwhile. All calls come from the thread that owns the set, and only that thread changes a page.
#pragma once
#include <atomic>
#include <condition_variable>
#include <list>
#include <mutex>
#include <thread>

#include "report/saved/record_page.h"

namespace vr {

class RecordArray;

class PageWriter {
 public:
  static constexpr size_t kFreePages = 2, kPendingBudget = 0x100000;  // beyond both, SubmitPage waits
  // The most bytes of pages that may stay in memory after a failure.
  static constexpr size_t kUnwrittenBudget = 16 << 20;

  ~PageWriter() { StopWriter(); }
  void SubmitPage(RecordArray&, RecordIndexPage&);  // The array must have its store.
  // Frees what is written. Fails when too much could not be written, and cannot be now.
  ErrorCode FinishWrittenPages() {
    return attention_.load(std::memory_order_relaxed) ? finish() : ErrorCode();
  }
  void WaitForWriter();  // Waits until nothing is pending; then the thread ends.
  void StopWriter();     // forgets all pages; those that are not finished stay in memory

 private:
  struct Item {
    RecordArray* array;
    RecordIndexPage* page;
    RecordIndexPage::Written written = {};
    bool failed = false;
  };
  static void write(Item&);
  bool start();
  void work();
  void join();
  ErrorCode finish();

  std::thread worker_;
  std::mutex mutex_;
  std::condition_variable changed_;
  std::list<Item> pending_, done_;  // the first that is pending is being written
  size_t pendingBytes_ = 0;
  bool stopping_ = false;
  std::atomic<bool> attention_ = false;  // there is something to finish
  // Pages that could not be written. Only the owner's thread touches them.
  std::vector<Item> unwritten_;
};

}  // namespace vr
