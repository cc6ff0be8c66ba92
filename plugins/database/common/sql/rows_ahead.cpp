#include "plugins/database/common/sql/rows_ahead.h"

#include <algorithm>
#include <chrono>

#include "platform/system/start_thread.h"

namespace vr::sql {

using namespace std::chrono_literals;

namespace {

constexpr size_t kBytesOfTexts = 64 << 10, kMostCells = 4 << 10;

}  // namespace

bool RowBatch::add(std::span<const Cell> row) {
  const auto hasBytes = [](const Cell& cell) {
    return cell.kind == CellKind::Text || cell.kind == CellKind::Bytes;
  };
  size_t size = 0;
  for (const Cell& cell : row)
    if (hasBytes(cell)) size += cell.bytes.size();
  if (isEmpty()) {
    cells_.reserve(std::max(row.size(), kMostCells));
    bytes_.reserve(std::max(size, kBytesOfTexts));
    cellsInRow_ = row.size();
  } else if (cells_.size() + row.size() > kMostCells || bytes_.size() + size > kBytesOfTexts) {
    return false;
  }
  const size_t first = cells_.size();
  cells_.insert(cells_.end(), row.begin(), row.end());
  for (Cell& copy : std::span(cells_).subspan(first)) {
    if (!hasBytes(copy)) continue;
    const size_t begin = bytes_.size();
    bytes_.append(copy.bytes);
    copy.bytes = {bytes_.data() + begin, copy.bytes.size()};
  }
  count_.store(count_.load(std::memory_order_relaxed) + 1, std::memory_order_release);
  return true;
}

const Cell* RowBatch::row(size_t number) const {
  return number < count_.load(std::memory_order_acquire) ? cells_.data() + number * cellsInRow_ : nullptr;
}

const Cell* RowBatch::next() {
  const Cell* const next = row(nextRow_);
  if (next) ++nextRow_;
  return next;
}

void RowBatch::clear() {
  cells_.clear();
  bytes_.clear();
  nextRow_ = 0;
  count_ = 0;
}

RowsAhead::~RowsAhead() {
  if (!thread_.joinable()) return;
  std::unique_lock lock(mutex_);
  isUnwanted_ = true;
  changed_.notify_all();
  // An interruption that comes between two rows is lost, so it is repeated.
  while (state_ == Thread::Working) {
    connection_.interrupt();
    changed_.wait_for(lock, 10ms);
  }
  lock.unlock();
  thread_.join();
}

void RowsAhead::beginAtOnce() {
  rowsAlone_ = 0;
  const std::lock_guard lock(mutex_);
  askThread();
}

const Cell* RowsAhead::next() {
  if (rowsAlone_ == 0) {
    if (const Cell* row = batch(present_).next()) return row;
    const Cell* const row = waitForRow();
    if (rowsAlone_ == 0) return row;
  }
  --rowsAlone_;
  return row_ ? std::exchange(row_, nullptr) : rows_->next();
}

// ---- The caller's side

// Where the system has no more threads, nobody answers.
void RowsAhead::askThread() {
  state_ = Thread::Asked;
  startThread(thread_, &RowsAhead::run, this);
  changed_.notify_all();
}

// Answers null at the end, and when the caller has to go on by itself.
const Cell* RowsAhead::waitForRow() {
  const auto isFilled = [&] {
    return present_ < filled_;
  };
  std::unique_lock lock(mutex_);
  for (;;) {
    if (isFilled()) {
      if (const Cell* row = batch(present_).next()) return row;
      batch(present_++).clear();
    }
    if (state_ == Thread::Idle && filled_ - present_ <= kBatchesWorthWaking && !hasEnded_ && !failure_)
      askThread();
    if (isFilled()) continue;
    if (state_ == Thread::Idle) {
      if (failure_) std::rethrow_exception(failure_);
      return nullptr;
    }
    if (!changed_.wait_for(lock, 1ms, [&] { return state_ != Thread::Asked; })) {
      state_ = Thread::Idle;
      rowsAlone_ = nextRowsAlone_;
      nextRowsAlone_ = std::min(2 * nextRowsAlone_, kMostRowsAlone);
      return nullptr;
    }
    // The rows of a slow query are taken as they come.
    if (!changed_.wait_for(lock, 5ms, [&] { return isWorthWaking() || state_ == Thread::Idle; }))
      if (const Cell* row = batch(present_).next()) return row;
  }
}

// ---- The thread's side

void RowsAhead::run() {
  std::unique_lock lock(mutex_);
  for (;;) {
    changed_.wait(lock, [&] { return isUnwanted_ || state_ == Thread::Asked; });
    if (isUnwanted_) return;
    state_ = Thread::Working;
    changed_.notify_all();
    while (!isUnwanted_ && !hasEnded_ && !failure_ && filled_ - present_ < kBatches) {
      RowBatch& next = batch(filled_);
      std::exception_ptr failure;
      bool hasMore = true;
      lock.unlock();
      try {
        hasMore = fill(next);
      } catch (...) {
        failure = std::current_exception();
      }
      lock.lock();
      failure_ = failure;
      hasEnded_ = !hasMore;
      if (!next.isEmpty()) ++filled_;
      if (isWorthWaking()) changed_.notify_all();
    }
    state_ = Thread::Idle;
    changed_.notify_all();
  }
}

// Answers false when all rows have come.
bool RowsAhead::fill(RowBatch& batch) {
  while (!isUnwanted_) {
    if (!row_) row_ = rows_->next();
    if (!row_) return false;
    if (!batch.add({row_, rows_->cellCount()})) break;
    row_ = nullptr;
  }
  return true;
}

}  // namespace vr::sql
