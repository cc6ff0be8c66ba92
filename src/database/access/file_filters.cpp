/*
 * Builds the filter list of a dialog for database files. The caller's filters come first, then the
 * kinds from the table below for which a driver is registered. Last, a summary filter is put in
 * front and one for all files at the end.
 */
#include "database/access/file_filters.h"

#include <algorithm>
#include <array>

#include "database/access/registry/driver_registry.h"
#include "framework/app/message.h"
#include "framework/options/options_store.h"
#include "text_ids.h"

namespace vr {
namespace {

struct DatabaseFileKind {
  uint32_t name, pattern;                   // texts
  std::array<std::string_view, 4> drivers;  // any of them opens such files
};
// From kFilters on, each kind has its name and then its pattern. Catalogues of tables have only a name of
// their own, and share a pattern.
constexpr uint32_t kFilters = textId::databaseFileFilters, kTableCatalogs = 50108;
// The order here is the order in the dialog. One driver may serve several kinds: "XQBBDE.DLL"
// alone brings in two of them.
constexpr DatabaseFileKind kDatabaseFileKinds[] = {
    {kFilters, kFilters + 1, {"XQBXBSE.DLL", "XQBBDE.DLL", "XQBIDAPI.DLL"}},
    {kTableCatalogs, kFilters + 5, {"XQCTXBSE.DLL"}},
    {kFilters + 2, kFilters + 3, {"XQBPDX.DLL", "XQBBDE.DLL", "XQBIDAPI.DLL"}},
    {kFilters + 4, kFilters + 5, {"XQCTBTRV.DLL"}},
    {kFilters + 6, kFilters + 7, {"XQBJET.DLL", "XQBDAO.DLL", "XQIRJET.DLL", "XQIRDAO.DLL"}},
};

}  // namespace

std::vector<DBFileFilter> DBDatabaseFileFilters() {
  return DBFiltersForDatabases({});
}

std::vector<DBFileFilter> DBFiltersForDatabases(std::vector<DBFileFilter> others) {
  std::vector<DBFileFilter> filters = std::move(others);
  const std::vector<std::string> drivers = DBRegistry().ListDrivers();
  const auto isThere = [&](std::string_view driver) {
    // Names are compared exactly, so those in the table must be spelled as the registry lists
    // them.
    return std::ranges::find(drivers, driver) != drivers.end();
  };
  for (const DatabaseFileKind& kind : kDatabaseFileKinds)
    if (std::ranges::any_of(kind.drivers, isThere))
      filters.push_back({resourceText(kind.name), resourceText(kind.pattern)});

  DBFileFilter first = {resourceText(textId::userDefaultFiles), GetDatabaseOptions().DatabaseSelector};
  if (!DBHasOwnFilePattern()) {
    // Joined before the summary and "*.*" are in the list, so neither becomes part of it. Patterns
    // "*.a" and "*.b" give "*.a;*.b"; without any filters the pattern stays empty.
    first = {resourceText(textId::databaseFilesFolder), ""};
    for (const DBFileFilter& filter : filters)
      first.pattern += (first.pattern.empty() ? "" : ";") + filter.pattern;
  }
  filters.insert(filters.begin(), std::move(first));
  filters.push_back({resourceText(textId::allFiles), "*.*"});
  return filters;
}

bool DBHasOwnFilePattern() {
  // A freshly constructed options group supplies the default. A user who enters just that default
  // counts as having no pattern.
  return GetDatabaseOptions().DatabaseSelector != DatabaseOptionsGroup().DatabaseSelector;
}

}  // namespace vr
