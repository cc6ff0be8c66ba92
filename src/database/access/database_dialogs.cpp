#include "database/access/database_dialogs.h"

#include <atomic>

#include "framework/app/message.h"
#include "framework/options/options_store.h"
#include "text_ids.h"

namespace vr {
namespace {

std::atomic<DatabaseDialogs*> hostDialogs = nullptr;

}  // namespace

std::vector<DBFileFilter> DBDatabaseFileFilters() {
  constexpr uint32_t kBehindLastFilterText = 21002;
  std::vector<DBFileFilter> filters = {
      {resourceText(textId::userDefaultFiles), GetDatabaseOptions().DatabaseSelector}};
  for (uint32_t id = textId::databaseFileFilters; id + 1 < kBehindLastFilterText; id += 2) {
    const auto description = QMLoadString(id), pattern = QMLoadString(id + 1);
    if (!description || !pattern) break;
    filters.push_back({*description, *pattern});
  }
  return filters;
}

DatabaseDialogs& GetDatabaseDialogs() {
  static DatabaseDialogs own;
  DatabaseDialogs* set = hostDialogs;
  return set ? *set : own;
}

DatabaseDialogs* SetDatabaseDialogs(DatabaseDialogs* dialogs) {
  return hostDialogs.exchange(dialogs);
}

}  // namespace vr
