// Fetches the next rows of a long result on a thread of its own, while the caller works on the last ones.
#pragma once
#include <atomic>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <optional>
#include <thread>

#include "plugins/database/common/sql/connection.h"

namespace vr::sql {

// Copies of rows that follow each other, in memory that is limited unless a single row needs more. One thread
// may add rows while another one takes those that are there.
//
// The rows are packed: a cell takes its kind and only those of its values that belong to that kind. What one
// processor writes and another one reads has to be brought from the one to the other, which costs more than
// to pack it.
class alignas(64) RowBatch {
 public:
  bool add(std::span<const Cell> row);  // Answers false when the row has no room here any more.
  const Cell* next();  // The rows in their order, then null. The cells hold until the next call.
  bool isEmpty() const { return count_ == 0; }
  size_t size() const { return packedEnd_; }
  void clear();

 private:
  // Members that only the thread that adds rows uses. The memory does not change its place while a row is
  // there.
  std::vector<char> packed_;
  size_t packedEnd_ = 0;

  std::atomic<size_t> count_ = 0;  // of the rows

  // Members that only the thread that takes rows uses.
  const char* nextPacked_ = nullptr;
  size_t nextRow_ = 0;
  std::vector<Cell> row_;
};

// The thread fills some batches while the caller empties another. So neither has to wake the other for each
// batch, which can take as long as to fill one. Where the system does not let the thread run soon, the caller
// fetches rows by itself, so that nothing is slower than without a thread.
class RowsAhead final : public Rows {
 public:
  // The connection must work for these rows only, until they have gone.
  RowsAhead(Connection& connection, std::unique_ptr<CountedRows> rows)
      : connection_(connection), rows_(std::move(rows)) {}
  ~RowsAhead() override;
  void beginAtOnce();  // for a query that works long before its first row; `next` has not been called yet
  const Cell* next() override;
  bool isThereWithin(std::chrono::milliseconds) override;
  void workElsewhere() override { isNeverAlone_ = true; }

 private:
  using Clock = std::chrono::steady_clock;
  enum class Thread { Idle, Asked, Working };
  RowBatch& batch(size_t number) { return batches_[number % kBatches]; }
  bool isWorthWaking() const { return filled_ - present_ >= kBatchesWorthWaking; }
  void askThread();
  std::optional<const Cell*> waitForRow(Clock::time_point end);
  void run();
  bool fill(RowBatch&);

  // For a few rows a thread would cost more than it saves.
  static constexpr size_t kFirstRowsAlone = 1000, kMostRowsAlone = 64'000;
  static constexpr size_t kBatches = 4, kBatchesWorthWaking = 2;

  Connection& connection_;
  size_t rowsAlone_ = kFirstRowsAlone;  // that the caller goes on to fetch by itself
  size_t nextRowsAlone_ = kFirstRowsAlone;
  bool isNeverAlone_ = false;           // unless there are no threads
  std::optional<const Cell*> nextRow_;  // A row that was found there before `next` has asked for it.

  // The source and its current row belong to the thread while it works, and else to the caller. The thread
  // changes the row's pointer all the time, so both lie in a cache line apart from what the caller looks at
  // for each row.
  alignas(64) const std::unique_ptr<CountedRows> rows_;
  const Cell* row_ = nullptr;  // The row that did not fit into the last batch.

  RowBatch batches_[kBatches];
  size_t present_ = 0;  // The caller takes rows from this batch. Only the caller changes the number.
  std::atomic<bool> isUnwanted_ = false;

  std::thread thread_;
  std::mutex mutex_;  // of all that follows
  std::condition_variable changed_;
  Thread state_ = Thread::Idle;
  size_t filled_ = 0;  // The batches before this one get no more rows.
  bool hasEnded_ = false;
  std::exception_ptr failure_;
};

}  // namespace vr::sql
