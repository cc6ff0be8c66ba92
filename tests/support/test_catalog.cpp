/*
 * Opens real tables for a test and builds a dictionary in memory from hand-made records. File and
 * server tables go through one helper, which opens the source from a request and then gives it its
 * alias; a server table first needs a session, whose handle goes into that request. The host
 * object answers from two maps, or reports a failure for the one name it is told to fail on.
 */
#include "support/test_catalog.h"

#include "database/access/registry/log_on.h"
#include "framework/files/memory_file.h"
#include "platform/ole/byte_reader.h"
#include "support/linked_tables.h"

namespace vr {

// The request has to yield at least one table, otherwise at(0) throws. The list keeps the table,
// so the reference outlives `added`.
static DBTableSource& addSource(DBTableSourceList& tables, const std::string& alias,
                                const DBDataFileRequest& request) {
  DBAddedSources added;
  QMThrowError(tables.DBPromptAndOpenDataFile(request, added));
  added.tables.at(0)->SetTableName(alias);
  return *added.tables[0];
}

DBTableSource& addFileSource(DBTableSourceList& tables, const std::string& alias, const std::string& path) {
  return addSource(tables, alias, {.path = path, .showNotRecognized = false});
}

DBTableSource& addServerSource(DBTableSourceList& tables, const std::string& alias, DBServerLogOn logOn,
                               const std::string& location) {
  DBSessionAnswer answer;
  QMThrowError(DBRegistryLogOnSession(kSqlDriver, logOn, {.mayPrompt = false}, answer));
  DBTableSource& table =
      addSource(tables, alias, {location.empty() ? alias : location, answer.session->handle});
  QMThrowError(table.SetLogOnInfo(logOn));
  return table;
}

std::shared_ptr<DictStoredCatalog> emptyCatalog() {
  std::string records;
  // The data is collected first because its byte count, held in 16 bits, precedes it in the
  // record.
  const auto add = [&](uint16_t tag, auto... values) {
    std::string data;
    (appendNumber(data, values), ...);
    appendNumber(records, tag);
    appendNumber(records, uint16_t(data.size()));
    records += data;
  };
  constexpr uint16_t kNone = 0, kVersion = 1;
  constexpr uint32_t kLastId = 100, kMasterId = 1;
  add(0x5000, kVersion, kVersion, 'B', kLastId, kNone);
  add(0x5001, '\0');
  add(0x5002, '\0');
  add(0x5020, kMasterId, kNone, kNone, kNone, kNone, kNone);
  add(0x5021, '\0');
  add(0x5022, '\0');
  const auto catalog = std::make_shared<DictStoredCatalog>();
  QMTLVDiskFile file(std::make_unique<QMMemFile>(std::move(records)));
  QMThrowError(catalog->LoadFromStream(file, {}, false));
  return catalog;
}

std::shared_ptr<TestHostObject> TestHostObject::add(const std::string& collection, Properties values) {
  auto item = std::make_shared<TestHostObject>(std::move(values));
  collections[collection].push_back(item);
  return item;
}

// An empty optional means that the host failed. An unknown name gives a default Value instead, so
// the caller can tell the two apart.
std::optional<DictHostObject::Value> TestHostObject::GetProperty(std::string_view name) const {
  if (name == failing) return {};
  const auto found = properties.find(name);
  return found != properties.end() ? found->second : Value();
}

std::optional<DictHostObject::Items> TestHostObject::GetItems(std::string_view collection) const {
  if (collection == failing) return {};
  const auto found = collections.find(collection);
  return found != collections.end() ? found->second : Items();
}

}  // namespace vr
