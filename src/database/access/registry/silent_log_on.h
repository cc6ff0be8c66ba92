// While a read is being prepared nobody is asked for a log-on. A report's own tables learn that from their
// connection record; the tables and the query of a document have none.
#pragma once

namespace vr {

// For as long as one lives, DBRegistryLogOnSession does not let a driver prompt on this thread. They nest.
class DBSilentLogOn {
 public:
  DBSilentLogOn() { ++depth_; }
  ~DBSilentLogOn() { --depth_; }
  DBSilentLogOn(const DBSilentLogOn&) = delete;

  static bool IsInForce() { return depth_ > 0; }

 private:
  static inline thread_local int depth_ = 0;
};

}  // namespace vr
