/*
 * Lets a thread fetch rows ahead of the caller and pack them into batches, of which at most
 * kBatches wait at a time. The caller takes rows from the batches or, while rowsAlone_ is above 0,
 * fetches them itself. Only one side may use rows_ and row_ at a time: the thread while it is
 * Working, the caller while it reads alone. The mutex guards this state and the counts of batches,
 * but the rows of a batch are also read without it.
 */
#include "plugins/database/common/sql/rows_ahead.h"

#include <algorithm>
#include <chrono>
#include <cstring>

#include "platform/system/start_thread.h"

namespace vr::sql {

using namespace std::chrono_literals;

namespace {

constexpr size_t kBytesOfBatch = 64 << 10;

bool hasBytes(CellKind kind) {
  return kind == CellKind::Text || kind == CellKind::Bytes;
}

// Calls `value` for each member that a cell of this kind uses, except its bytes.
template <typename AnyCell, typename Value>
void forValuesOf(AnyCell& cell, const Value& value) {
  // Both pack and unpack go through here, so they agree on the members and their order.
  switch (cell.kind) {
    case CellKind::Null:
    case CellKind::Text:
    case CellKind::Bytes: break;
    case CellKind::Real: value(cell.real); break;
    case CellKind::Date:  // The date's time is 0, and is used.
    case CellKind::Timestamp:
      value(cell.day);
      value(cell.integer);
      break;
    case CellKind::Decimal: value(cell.scale); [[fallthrough]];
    case CellKind::Boolean:
    case CellKind::Time: value(cell.integer); break;
  }
}

size_t mostBytesToPack(std::span<const Cell> row) {
  size_t bytes = row.size() * sizeof(Cell);
  for (const Cell& cell : row)
    if (hasBytes(cell.kind)) bytes += cell.bytes.size();
  return bytes;
}

char* pack(const Cell& cell, char* to) {
  const auto put = [&](const auto& value) {
    std::memcpy(to, &value, sizeof value);
    to += sizeof value;
  };
  put(cell.kind);
  forValuesOf(cell, put);
  if (!hasBytes(cell.kind)) return to;
  put(cell.bytes.size());
  return std::ranges::copy(cell.bytes, to).out;
}

const char* unpack(Cell& cell, const char* from) {
  const auto take = [&](auto& value) {
    std::memcpy(&value, from, sizeof value);
    from += sizeof value;
  };
  take(cell.kind);
  // The cell still holds the row before, and only a Decimal brings a scale.
  cell.scale = 0;
  forValuesOf(cell, take);
  if (!hasBytes(cell.kind)) return from;
  size_t size = 0;
  take(size);
  // The bytes are not copied, so the row lasts only until its batch is cleared and filled again.
  cell.bytes = {from, size};
  return from + size;
}

}  // namespace

bool RowBatch::add(std::span<const Cell> row) {
  const size_t bytes = mostBytesToPack(row);
  // Only an empty batch may replace its buffer, as rows point into it. It takes a row of any size:
  // a text of 100,000 bytes gets a buffer large enough, and the next row is refused, since the end
  // lies beyond 65,536.
  if (isEmpty()) {
    if (packed_.size() < bytes) packed_ = std::vector<char>(std::max(bytes, kBytesOfBatch));
    row_.resize(row.size());
  } else if (packedEnd_ + bytes > kBytesOfBatch) {
    return false;
  }
  char* end = packed_.data() + packedEnd_;
  for (const Cell& cell : row) end = pack(cell, end);
  packedEnd_ = size_t(end - packed_.data());
  // Stored after the bytes are written, and acquired in next, so the caller can read a batch that
  // is still being filled.
  count_.store(count_.load(std::memory_order_relaxed) + 1, std::memory_order_release);
  return true;
}

const Cell* RowBatch::next() {
  if (nextRow_ == count_.load(std::memory_order_acquire)) return nullptr;
  if (nextRow_++ == 0) nextPacked_ = packed_.data();
  for (Cell& cell : row_) nextPacked_ = unpack(cell, nextPacked_);
  return row_.data();
}

void RowBatch::clear() {
  packedEnd_ = 0;
  nextRow_ = 0;
  count_ = 0;
}

RowsAhead::~RowsAhead() {
  if (!thread_.joinable()) return;
  std::unique_lock lock(mutex_);
  isUnwanted_ = true;
  // A thread that is merely Asked sees isUnwanted_ and returns by itself; one that is Working may
  // be held up in a fetch.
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
  if (nextRow_) return *std::exchange(nextRow_, std::nullopt);
  if (rowsAlone_ == 0) {
    if (const Cell* row = batch(present_).next()) return row;
    const Cell* const row = *waitForRow(Clock::time_point::max());
    if (rowsAlone_ == 0) return row;
  }
  --rowsAlone_;
  // The thread may have left a row that did not fit its batch; it comes before any further fetch.
  const Cell* const row = row_ ? std::exchange(row_, nullptr) : rows_->next();
  if (!row) connection_.checkRows();
  return row;
}

bool RowsAhead::isThereWithin(std::chrono::milliseconds time) {
  if (isNeverAlone_ && rowsAlone_ > 0) beginAtOnce();
  if (nextRow_ || rowsAlone_ > 0) return true;
  if (const Cell* row = batch(present_).next())
    nextRow_ = row;
  else
    nextRow_ = waitForRow(Clock::now() + time);
  // This null is not the end: the caller is to fetch the row itself.
  if (rowsAlone_ > 0) nextRow_.reset();
  return nextRow_ || rowsAlone_ > 0;
}

// ---- The caller's side

// Where the system has no more threads, nobody answers.
void RowsAhead::askThread() {
  state_ = Thread::Asked;
  startThread(thread_, &RowsAhead::run, this);
  changed_.notify_all();
}

// Answers null at the end, and when the caller has to go on by itself; nothing when the time is over.
std::optional<const Cell*> RowsAhead::waitForRow(Clock::time_point end) {
  const auto isFilled = [&] {
    return present_ < filled_;
  };
  std::unique_lock lock(mutex_);
  for (;;) {
    // A batch that counts as filled gets no more rows, so once it yields none it can be cleared
    // for the thread.
    if (isFilled()) {
      if (const Cell* row = batch(present_).next()) return row;
      batch(present_++).clear();
    }
    if (state_ == Thread::Idle && filled_ - present_ <= kBatchesWorthWaking && !hasEnded_ && !failure_)
      askThread();
    if (isFilled()) continue;
    // A thread that is idle here has ended or failed, and the rows before that have all been read.
    if (state_ == Thread::Idle) {
      if (failure_) std::rethrow_exception(failure_);
      return nullptr;
    }
    // A thread that has not begun within this time is not waited for: the caller goes on by itself.
    const bool isWorking = changed_.wait_for(lock, 1ms, [&] { return state_ != Thread::Asked; });
    if (!isWorking && !(isNeverAlone_ && thread_.joinable())) {
      // Withdraws the request, so that a late thread goes on sleeping while the caller uses rows_.
      // Each such turn is twice as long as the last, up to kMostRowsAlone.
      state_ = Thread::Idle;
      isNeverAlone_ = false;
      rowsAlone_ = nextRowsAlone_;
      nextRowsAlone_ = std::min(2 * nextRowsAlone_, kMostRowsAlone);
      return nullptr;
    }
    // The rows of a slow query are taken as they come.
    if (!changed_.wait_for(lock, 5ms, [&] { return isWorthWaking() || state_ == Thread::Idle; }))
      if (const Cell* row = batch(present_).next()) return row;
    if (Clock::now() >= end) return {};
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
      // Rows that came before a failure still count, and the caller gets them before it is thrown.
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
    if (!row_) {
      connection_.checkRows();
      return false;
    }
    // The refused row stays in row_ and opens the next batch, or goes to the caller if that reads
    // alone by then.
    if (!batch.add({row_, rows_->cellCount()})) break;
    row_ = nullptr;
  }
  return true;
}

}  // namespace vr::sql
