#include "plugins/database/common/sql/rows_ahead.h"

#include <algorithm>
#include <chrono>

#include "platform/system/start_thread.h"

namespace vr::sql {

using namespace std::chrono_literals;

namespace {

constexpr size_t kBytesOfTexts = 128 << 10, kMostCells = 8 << 10;

}  // namespace

bool RowBatch::add(std::span<const Cell> row) {
  const auto hasBytes = [](const Cell& cell) {
    return cell.kind == CellKind::Text || cell.kind == CellKind::Bytes;
  };
  size_t size = 0;
  for (const Cell& cell : row)
    if (hasBytes(cell)) size += cell.bytes.size();
  if (cells_.empty())
    bytes_.reserve(std::max(size, kBytesOfTexts));
  else if (cells_.size() + row.size() > kMostCells || bytes_.size() + size > kBytesOfTexts)
    return false;

  cellsInRow_ = row.size();
  for (const Cell& cell : row) {
    Cell& copy = cells_.emplace_back(cell);
    if (!hasBytes(cell)) continue;
    copy.bytes = {bytes_.data() + bytes_.size(), cell.bytes.size()};
    bytes_.append(cell.bytes);
  }
  return true;
}

const Cell* RowBatch::row(size_t number) const {
  const size_t start = number * cellsInRow_;
  return start < cells_.size() ? &cells_[start] : nullptr;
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
    if (const Cell* row = present_.next()) return row;
    takeBatch();
    if (rowsAlone_ == 0) return present_.next();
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

void RowsAhead::takeBatch() {
  std::unique_lock lock(mutex_);
  if (state_ == Thread::Idle && following_.isEmpty() && !hasEnded_ && !failure_) askThread();
  if (!changed_.wait_for(lock, 1ms, [&] { return state_ != Thread::Asked; })) {
    state_ = Thread::Idle;
    rowsAlone_ = nextRowsAlone_;
    nextRowsAlone_ = std::min(2 * nextRowsAlone_, kMostRowsAlone);
    return;
  }
  // The rows of a slow query are taken as they come.
  while (!changed_.wait_for(lock, 5ms, [&] { return state_ == Thread::Idle; }))
    if (!following_.isEmpty()) break;
  present_.clear();
  std::swap(present_, following_);
  if (state_ != Thread::Idle) return;
  if (failure_ && present_.isEmpty()) std::rethrow_exception(failure_);
  if (!hasEnded_ && !failure_) askThread();
}

// ---- The thread's side

void RowsAhead::run() {
  std::unique_lock lock(mutex_);
  for (;;) {
    changed_.wait(lock, [&] { return isUnwanted_ || state_ == Thread::Asked; });
    if (isUnwanted_) return;
    state_ = Thread::Working;
    changed_.notify_all();
    fill(lock);
    state_ = Thread::Idle;
    changed_.notify_all();
  }
}

void RowsAhead::fill(std::unique_lock<std::mutex>& lock) {
  while (!isUnwanted_) {
    if (!row_) {
      lock.unlock();
      std::exception_ptr failure;
      try {
        row_ = rows_->next();
      } catch (...) {
        failure = std::current_exception();
      }
      lock.lock();
      failure_ = failure;
      hasEnded_ = !row_;
    }
    if (!row_ || !following_.add({row_, rows_->cellCount()})) return;
    row_ = nullptr;
  }
}

}  // namespace vr::sql
