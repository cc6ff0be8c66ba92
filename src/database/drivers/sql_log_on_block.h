// The log-on block of a session, lent to an SQL driver for one call.
#pragma once
#include "database/drivers/sql_driver.h"

namespace vr {

// While it lives, the block points to fresh open options. A driver below 1.3 gets a copy in the old layout,
// and what it changes there returns to the block. Three entries are newer than that layout and take no open
// options, so they get the block itself: those for capabilities, for tables with their descriptions, and for
// cancelling.
class PhysSQLDriver::LentLogOn {
 public:
  LentLogOn(const PhysSQLDriver&, SQLServerLogOnBlock&);
  ~LentLogOn();
  LentLogOn(const LentLogOn&) = delete;

  SQLServerLogOnBlock* get() { return old_ ? reinterpret_cast<SQLServerLogOnBlock*>(&*old_) : &block_; }

 private:
  SQLServerLogOnBlock& block_;
  SQLOpenOptions options_;
  // The options of an outer call: it waits, and meanwhile serves windows, which lend the same block again.
  SQLOpenOptions* const outerOptions_;
  std::optional<SQLServerLogOnBlockV1> old_, oldAsLent_;
};

}  // namespace vr
