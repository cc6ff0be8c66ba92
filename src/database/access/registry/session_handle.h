// The number of a server session. Numbers count from 0 and are never used again.
#pragma once
#include <atomic>
#include <cstdint>

namespace vr {

using DBSessionHandle = uint32_t;
inline constexpr DBSessionHandle kNoSession = 0xFFFFFFFF;

// Where a table keeps its session. Any thread may ask for it, or make the table forget it.
class DBSessionSlot {
 public:
  DBSessionSlot(DBSessionHandle handle = kNoSession) : handle_(handle) {}
  DBSessionSlot(const DBSessionSlot& other) : handle_(other.handle_.load()) {}
  DBSessionSlot& operator=(const DBSessionSlot& other) {
    handle_ = other.handle_.load();
    return *this;
  }
  operator DBSessionHandle() const { return handle_; }
  // Empties the slot if it holds this session.
  void Forget(DBSessionHandle handle) { handle_.compare_exchange_strong(handle, kNoSession); }

 private:
  std::atomic<DBSessionHandle> handle_;
};

}  // namespace vr
