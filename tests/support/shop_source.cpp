/*
 * Registers a SQLite file as the ODBC source Shop of the current user for as long as an object
 * lives, and scripts the data explorer down to its tables.
 */
#include "support/shop_source.h"

#include "automation/needs/designer.h"
#include "database/access/registry/opened_list.h"
#include "dialogs/data-explorer.h"
#include "platform/system/registry.h"

namespace vr {

static constexpr char kSources[] = "Software\\ODBC\\ODBC.INI";

ShopSource::ShopSource(const std::string& file) {
  const std::string shop = std::string(kSources) + "\\Shop";
  setRegistryValue(HKEY_CURRENT_USER, shop, "Driver", std::string("SQLite"));
  setRegistryValue(HKEY_CURRENT_USER, shop, "Database", file);
}

// The key removed is kSources itself, one level above the Shop entry that the constructor wrote.
ShopSource::~ShopSource() {
  removeRegistryKey(HKEY_CURRENT_USER, kSources);
  ReleaseDataExplorerSession();
  static_cast<void>(DBReleaseThreadSessions({.kept = true}));
}

DialogScript ShopSource::explorer() {
  return DialogScript(dataExplorer::kTemplate).expand(kTree, "ODBC").expand(kTree, "Shop");
}

// The steps are queued as one script that ends by closing the explorer, even if no table is named.
void ShopSource::queueTables(const std::vector<std::string>& tables) {
  DialogScript script = explorer();
  for (const std::string& table : tables) script.doubleClick(kTree, table);
  script.press(kClose).queue();
}

}  // namespace vr
