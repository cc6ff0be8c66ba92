/*
 * Owns the tables of a catalog, finds them by name, ID or source, and redirects them in bulk to
 * another folder or session. Searches go through the tables in the order in which they were added
 * and answer plain pointers, while ownership leaves the list only through Remove. The bulk changes
 * first pick the tables by kind with a cast, then by their old location or log-on, and pass over
 * the rest.
 */
#include "database/documents/source_list.h"

#include <algorithm>

#include "database/access/registry/driver_registry.h"
#include "database/dictionary/document.h"
#include "database/sources/file_source.h"
#include "database/sources/server_source.h"

namespace vr {

std::string DBTableSourceList::GetBaseFolder() const {
  return owner_.GetBaseFolder();
}

void DBTableSourceList::MarkOwnerModified() {
  owner_.MarkModified();
}

size_t DBTableSourceList::Add(std::unique_ptr<DBTableSource> table) {
  tables_.push_back(std::move(table));
  // The position holds until a table before it is removed, which moves the later ones down by one.
  return tables_.size() - 1;
}

std::unique_ptr<DBTableSource> DBTableSourceList::Remove(const DBTableSource& table) {
  const auto found = std::ranges::find_if(tables_, [&](const auto& own) { return own.get() == &table; });
  if (found == tables_.end()) return nullptr;
  // Ownership is taken out before the erase, which would otherwise destroy the table along with
  // its entry.
  std::unique_ptr<DBTableSource> removed = std::move(*found);
  tables_.erase(found);
  return removed;
}

// ---- Finding

DBTableSource* DBTableSourceList::FindTable(std::string_view name, By by) const {
  // An alias is compared with the table's name, a file name with that of its location; the
  // comparison is exact.
  for (const auto& table : tables_)
    if ((by == By::Alias ? table->GetTableName() : table->GetLocation().fileName) == name) return table.get();
  return nullptr;
}

DBTableSource* DBTableSourceList::FindTableByID(uint32_t id) const {
  for (const auto& table : tables_)
    if (table->GetID() == id) return table.get();
  return nullptr;
}

DBTableField* DBTableSourceList::FindFieldByID(uint32_t id) const {
  for (const auto& table : tables_) {
    // A table whose fields cannot be loaded is passed over, so that one bad source does not end
    // the search.
    if (table->LoadFieldsAndIndexes()) continue;
    DBTableField* field = table->FindFieldById(id);
    table->ReleaseFieldsAndIndexes();
    if (field) return field;
  }
  return nullptr;
}

size_t DBTableSourceList::CountTablesSharingSource(const DBTableSource& table) const {
  const auto* server = dynamic_cast<const DBServerTableSource*>(&table);
  // The table counts itself when it is in the list. For files in folders A, A and B, a table from
  // A gives 2; servers and files never count for each other.
  return std::ranges::count_if(tables_, [&](const auto& other) {
    const auto* otherServer = dynamic_cast<const DBServerTableSource*>(other.get());
    if (server) return otherServer && server->MatchesSource(*otherServer);
    return !otherServer && other->GetLocation().folder == table.GetLocation().folder;
  });
}

// ---- Moving

// A table on a server has a location, but no folder.
void DBTableSourceList::SetFolderOfTables(std::string_view folder,
                                          std::optional<std::string_view> oldFolder) {
  for (const auto& table : tables_)
    if (table->IsFileSource() && table->HasLocation() &&
        (!oldFolder || table->GetLocation().folder == *oldFolder))
      table->SetFolder(folder);
}

void DBTableSourceList::SetDictionaryFolder(std::string_view folder,
                                            std::optional<std::string_view> oldFolder) {
  for (const auto& table : tables_) {
    auto* described = dynamic_cast<DBDictionaryTableSource*>(table.get());
    if (described && (!oldFolder || described->GetDictLocation().folder == *oldFolder))
      described->SetDictFolder(folder);
  }
}

void DBTableSourceList::SetDirectoryLocation(const DBFileLocation& now, const DBFileLocation& before) {
  const std::string oldPath = before.GetFullPath();  // `before` may be the location of one of the tables.
  for (const auto& table : tables_) {
    auto* inside = dynamic_cast<DBDirectoryTableSource*>(table.get());
    // The whole path must agree, so a directory of the same name in another folder is left alone.
    if (!inside || inside->GetDirLocation().GetFullPath() != oldPath) continue;
    inside->SetDirFolder(now.folder);
    inside->SetDirName(now.fileName);
  }
}

bool DBTableSourceList::SetSessionOfSQLTables(DBSessionHandle session, const DBServerLogOn* filter,
                                              const std::string& password) {
  // Checked before the loop, so that a closed session leaves the tables untouched.
  if (!DBRegistry().LookupSession(session)) return false;
  // The filter may be the log-on of one of the tables, which is about to change.
  const std::optional<DBServerLogOn> wanted = filter ? std::optional(*filter) : std::nullopt;
  // Stops at the first table that fails to refresh: those before it already have the new session,
  // those after it keep the old one.
  return std::ranges::all_of(tables_, [&](const auto& table) {
    auto* server = dynamic_cast<DBServerTableSource*>(table.get());
    if (!server) return true;
    // Without a filter each server table follows. With one whose password is "a", a table of the
    // same connection and user follows if its own password is empty or "a", but not if it is "b".
    const DBServerLogOn& own = server->GetLogOn();
    // Whoever brings another password comes as himself: the session may be another user's.
    const bool follows =
        !wanted || (DBSameConnection({*wanted, nullptr}, {own, nullptr}, DBLogOnMatch::User) &&
                    (own.password.empty() || own.password == wanted->password));
    // A table that does not follow counts as a success, so it does not stop the others.
    return !follows || server->RefreshSession(session, password);
  });
}

// Has to run after the catalog's folder changes, since the relative folders are computed from it.
void DBTableSourceList::RebaseTables() {
  for (const auto& table : tables_)
    if (table->HasLocation()) table->ComputeRelativeFolder(GetBaseFolder());
}

}  // namespace vr
