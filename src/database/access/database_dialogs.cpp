/*
 * Holds the dialogs in force in one atomic pointer, with a built-in set that answers while the
 * pointer is null.
 */
#include "database/access/database_dialogs.h"

#include <atomic>

namespace vr {
namespace {

std::atomic<DatabaseDialogs*> hostDialogs = nullptr;

}  // namespace

DatabaseDialogs& GetDatabaseDialogs() {
  static DatabaseDialogs own;
  DatabaseDialogs* set = hostDialogs;
  return set ? *set : own;
}

DatabaseDialogs* SetDatabaseDialogs(DatabaseDialogs* dialogs) {
  return hostDialogs.exchange(dialogs);
}

}  // namespace vr
