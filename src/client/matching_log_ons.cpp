/*
 * Turns the setting on for its lifetime and then restores the value it found.
 */
#include "client/matching_log_ons.h"

#include "database/access/registry/log_on.h"

namespace vr::client {

MatchingLogOns::MatchingLogOns() : before_(DBSetMatchLogOnInfo(true)) {}
MatchingLogOns::~MatchingLogOns() {
  DBSetMatchLogOnInfo(before_);
}

}  // namespace vr::client
