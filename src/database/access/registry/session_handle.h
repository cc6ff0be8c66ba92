// The number of a server session. Numbers count from 0 and are never used again, but that a log-on which
// takes the place of a lost one gets its number.
#pragma once
#include <atomic>
#include <cstdint>

namespace vr {

using DBSessionHandle = uint32_t;
inline constexpr DBSessionHandle kNoSession = 0xFFFFFFFF;

// Where a table keeps its session. Any thread may ask for it, or make the table forget it.
//
// A forgotten session may only be set aside while its server is away. So the slot still knows it, by its
// number with the highest bit set, until the table gets another one.
class DBSessionSlot {
 public:
  DBSessionSlot(DBSessionHandle handle = kNoSession) : handle_(handle) {}
  DBSessionSlot(const DBSessionSlot& other) : handle_(other.handle_.load()) {}
  DBSessionSlot& operator=(const DBSessionSlot& other) {
    handle_ = other.handle_.load();
    return *this;
  }
  operator DBSessionHandle() const {
    const DBSessionHandle handle = handle_;
    return handle & kForgotten ? kNoSession : handle;
  }
  // Empties the slot if it holds this session.
  void Forget(DBSessionHandle handle) { handle_.compare_exchange_strong(handle, handle | kForgotten); }
  // Whether it holds this session, or has forgotten it last.
  bool Needs(DBSessionHandle handle) const { return (handle_ | kForgotten) == (handle | kForgotten); }

 private:
  static constexpr DBSessionHandle kForgotten = 0x80000000;
  std::atomic<DBSessionHandle> handle_;
};

}  // namespace vr
