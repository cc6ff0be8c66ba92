// While one lives, each table takes only the log-on of its own user: otherwise one without a password takes
// that of any user to its database. Afterwards this is as it was before.
#pragma once

namespace vr::client {

class MatchingLogOns {
 public:
  MatchingLogOns();
  ~MatchingLogOns();
  MatchingLogOns(const MatchingLogOns&) = delete;

 private:
  const bool before_;
};

}  // namespace vr::client
