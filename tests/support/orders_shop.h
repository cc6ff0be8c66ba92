// A data source of orders for whole runs of the report expert, and what their reports print.
#pragma once
#include <string>
#include <vector>

#include "designer/experts/dialog/run_expert.h"
#include "framework/options/database_options.h"
#include "platform/window/script_steps.h"
#include "support/expert_ids.h"
#include "support/folder.h"
#include "support/orders_database.h"
#include "support/shop_source.h"
#include "support/test_report.h"

namespace vr {

struct OrdersShop {
  explicit OrdersShop(int orders = 60);
  ~OrdersShop();

  TestFolder folder;
  SqliteDatabase database{folder / "orders.db"};
  const ShopSource source{folder / "orders.db"};

  Kept<RDReportDocument> newReport() const;  // with the tables Orders and Customers, which are linked
  std::vector<std::string> print(RDReportDocument&) const;  // the lines of all pages
  void lookAtFirstPage(const std::string& name) const;      // of what was printed last: looks/NAME.png
  std::vector<std::string> column(const std::string& sql);  // the first one

  // The user adds them in the explorer that opens next.
  static void queueTables(const std::vector<std::string>& tables) { ShopSource::queueTables(tables); }
  // The same, as a step before the one that opens it.
  static std::function<bool(CDialog&)> addsTables(std::vector<std::string>);
  // For a step before one that asks for a file.
  static std::function<bool(CDialog&)> choosesFile(std::string path);

  static std::string storedOf(RDReportDocument&);  // the report with its tables and its title

 private:
  const DatabaseOptionsGroup optionsBefore_;  // The diagram keeps how tables are linked.
};

}  // namespace vr
