#include "database/access/registry/corrected_log_on.h"

#include <mutex>

#include "database/access/registry/driver_names.h"

namespace vr {
namespace {

struct KnownCorrections {
  std::mutex lock;
  std::vector<std::weak_ptr<const DBCorrectedLogOn>> all;
};

// The list of corrected log-ons is never destroyed, because threads may log on as late as the process ends.
KnownCorrections& knownCorrections() {
  static auto* known = new KnownCorrections;
  return *known;
}

}  // namespace

void DBNoteCorrectedLogOn(const std::shared_ptr<const DBCorrectedLogOn>& correction) {
  const std::lock_guard guard(knownCorrections().lock);
  auto& all = knownCorrections().all;
  std::erase_if(all, [](const auto& known) { return known.expired(); });
  all.insert(all.begin(), correction);
}

std::shared_ptr<const DBCorrectedLogOn> DBFindCorrectedLogOn(std::string_view driverName,
                                                             const DBServerLogOn& logOn,
                                                             const DBGlobalBuffer* connectBuffer) {
  const DBConnectionTexts wanted = {logOn, connectBuffer};
  const std::lock_guard guard(knownCorrections().lock);
  for (const auto& known : knownCorrections().all) {
    const std::shared_ptr<const DBCorrectedLogOn> correction = known.lock();
    if (correction && correction->givenPasswordMark == DBPasswordMark(logOn.password) &&
        DBDriverNamesMatch(correction->driverName, driverName) &&
        DBSameConnection({correction->given, correction->givenConnectBuffer.get()}, wanted,
                         DBLogOnMatch::User))
      return correction;
  }
  return nullptr;
}

}  // namespace vr
