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
#include "support/test_report.h"

namespace vr {

struct OrdersShop {
  explicit OrdersShop(int orders = 60);
  ~OrdersShop();

  TestFolder folder;
  SqliteDatabase database{folder / "orders.db"};

  Kept<RDReportDocument> newReport() const;  // with the tables Orders and Customers, which are linked
  std::vector<std::string> print(RDReportDocument&) const;  // the lines of all pages
  std::vector<std::string> column(const std::string& sql);  // the first one

  // For a step before one that opens the explorer: there the user adds these tables.
  static std::function<bool(CDialog&)> addsTables(std::vector<std::string>);

 private:
  const DatabaseOptionsGroup optionsBefore_;  // The diagram keeps how tables are linked.
};

}  // namespace vr
