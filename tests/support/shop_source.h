// The user's data source "Shop", which leads to a SQLite file. It lies below "ODBC" in the explorer.
//
//   const ShopSource source(folder / "shop.db");
//   ShopSource::queueTables({"orders"});  // The user adds them in the explorer that opens next.
#pragma once
#include <string>
#include <vector>

#include "dialogs/data-explorer.h"
#include "platform/window/script.h"

namespace vr {

class ShopSource {
 public:
  explicit ShopSource(const std::string& file);
  ~ShopSource();  // Logs off, and forgets what the explorer has listed.
  ShopSource(const ShopSource&) = delete;

  enum : uint16_t {
    kTree = dataExplorer::kTree,
    kRemove = dataExplorer::kRemove,
    kClose = dataExplorer::kClose
  };
  static DialogScript explorer();  // It shows the tables.
  static void queueTables(const std::vector<std::string>&);
};

}  // namespace vr
