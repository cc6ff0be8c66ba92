#pragma once
#include "database/access/report_options.h"

namespace vr {

// While this lives within a DBOptionsScope, the user's own options are in force again, and what somebody
// changes in them stays: for windows that go on working while a report reads.
class DBUsersOptionsScope {
 public:
  DBUsersOptionsScope();
  ~DBUsersOptionsScope();
  DBUsersOptionsScope(const DBUsersOptionsScope&) = delete;

 private:
  const DBReportOptions reports_;
  const DBOptionsScope* const keeper_;
};

}  // namespace vr
