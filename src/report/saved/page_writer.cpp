/*
 * Moves pages from pending_ through the worker to done_, from where the owner's thread completes
 * them in finish. The mutex guards the lists that both threads use, while the writing itself runs
 * without it. A page that could not be written goes to unwritten_ and is tried again once too many
 * bytes are held there.
 */
#include "report/saved/page_writer.h"

#include "platform/system/start_thread.h"
#include "report/saved/record_array.h"

namespace vr {
namespace {

constexpr size_t kWorthAThread = 0x2000;  // bytes; less is written before a thread has begun

}  // namespace

void PageWriter::SubmitPage(RecordArray& array, RecordIndexPage& page) {
  const size_t size = page.GetSize(false);
  if (!worker_.joinable() && size < kWorthAThread) {
    // No thread runs at this point, so done_ needs no lock.
    Item& item = done_.emplace_back(Item{&array, &page});
    write(item);
    attention_ = true;
    return;
  }
  if (!start()) {
    unwritten_.push_back({&array, &page});
    attention_ = true;
    return;
  }
  std::unique_lock lock(mutex_);
  pending_.push_back({&array, &page});
  pendingBytes_ += size;
  changed_.notify_all();
  // Either limit is enough to go on. Three pages of 100000 bytes do not wait, but three of 400000
  // do until one is written.
  changed_.wait(lock, [&] { return pending_.size() <= kFreePages || pendingBytes_ <= kPendingBudget; });
}

void PageWriter::write(Item& item) {
  // Set beforehand, so that an exception leaves the item marked as failed.
  item.failed = true;
  try {
    item.failed = bool(item.page->Write(*item.array->store_, item.array->layout_, item.written));
  } catch (const std::bad_alloc&) {  // A full memory may have no room for the failure either.
  }
}

bool PageWriter::start() {
  // An earlier join leaves the flag set, and a new thread would end at once.
  if (!worker_.joinable()) stopping_ = false;
  return startThread(worker_, &PageWriter::work, this);
}

void PageWriter::work() {
  std::unique_lock lock(mutex_);
  for (;;) {
    changed_.wait(lock, [&] { return stopping_ || !pending_.empty(); });
    if (stopping_) return;
    Item& item = pending_.front();  // stays where it is while others are added
    lock.unlock();
    write(item);
    lock.lock();
    pendingBytes_ -= item.page->GetSize(false);
    // Splicing moves the node without allocating, so the item reaches done_ even when memory is
    // short.
    done_.splice(done_.end(), pending_, pending_.begin());
    attention_ = true;
    changed_.notify_all();
  }
}

ErrorCode PageWriter::finish() {
  std::list<Item> done;
  {
    std::lock_guard lock(mutex_);
    done.swap(done_);
    attention_ = false;
  }
  for (Item& item : done)
    if (item.failed)
      unwritten_.push_back(item);
    else
      item.array->finishWrittenPage(*item.page, std::move(item.written));

  size_t held = 0;
  std::erase_if(unwritten_, [](const Item& item) { return !item.page->IsInMemory(); });  // flushed meanwhile
  for (const Item& item : unwritten_) held += item.page->GetSize(false);
  if (held <= kUnwrittenBudget) return 0;
  // A page leaves the list only after it was written, so those behind a failure remain for later.
  for (; !unwritten_.empty(); unwritten_.pop_back()) {
    if (auto e = unwritten_.back().array->writePage(*unwritten_.back().page)) {
      attention_ = true;  // the next call tries again
      return e;
    }
  }
  return 0;
}

void PageWriter::WaitForWriter() {
  {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [&] { return pending_.empty(); });
  }
  join();
}

void PageWriter::join() {
  if (!worker_.joinable()) return;
  {
    std::lock_guard lock(mutex_);
    stopping_ = true;
  }
  changed_.notify_all();
  worker_.join();
}

void PageWriter::StopWriter() {
  join();
  pending_.clear();
  done_.clear();
  unwritten_.clear();
  pendingBytes_ = 0;
  attention_ = false;
}

}  // namespace vr
