// The printed report of a SQLite file's orders, by country and customer, whose order a test changes.
#pragma once
#include "output/print/pdf_pages.h"
#include "platform/window/script.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "support/dialog_look.h"
#include "support/field_uses.h"
#include "support/folder.h"
#include "support/orders_database.h"
#include "support/orders_report.h"
#include "support/test_report.h"

namespace vr {

class SortedOrders {
 public:
  SortedOrders() {
    generateOrders(database, 300);
    // No two of them are of the same day, so that their order is never left open.
    database.execute("DELETE FROM orders WHERE id NOT IN (SELECT min(id) FROM orders GROUP BY day)");
    saveOrdersReport({folder_ / "orders.db"}, folder_ / "orders.rpt");
    report_.emplace(folder_ / "orders.rpt");
    database.setReportCollation(definition().GetStringCompare());
  }

  RDReportDocument& document() const { return report_->document(); }
  RDReportDefinition& definition() const { return *document().GetReportDefinition(); }
  RDFieldDefinition& field(std::string_view name) const {
    RDFieldDefinition* field = nullptr;
    must(definition().GetFieldManager().FindFieldByName(name, field));
    return *field;
  }
  template <class Command, class... Arguments>
  void submit(Arguments&&... arguments) {
    must(document().SubmitCommand(
        std::make_unique<Command>(document(), std::forward<Arguments>(arguments)...)));
  }

  // The numbers of the orders, as they are printed.
  std::vector<std::string> printed() {
    report_->printTo(folder_ / "orders.pdf");
    std::vector<std::string> ids;
    for (const std::string& line : lines())
      if (std::isdigit(uint8_t(line.front()))) ids.push_back(line.substr(0, line.find(' ')));
    return ids;
  }
  std::vector<std::string> lines() const {  // of all pages that were printed
    std::vector<std::string> all;
    for (const auto& page : linesOfPdf(folder_ / "orders.pdf"))
      all.insert(all.end(), page.begin(), page.end());
    return all;
  }
  bool isPrinted(const std::string& line) const { return std::ranges::count(lines(), line) > 0; }
  // The same numbers, from the database.
  std::vector<std::string> ordered(const std::string& by, const std::string& selection = "true") {
    std::vector<std::string> ids;
    for (const auto& row :
         database.query("SELECT o.id FROM orders o JOIN customers c ON c.id = o.customer WHERE " + selection +
                        " ORDER BY " + by))
      ids.push_back(row[0]);
    return ids;
  }

 private:
  TestFolder folder_;

 public:
  SqliteDatabase database{folder_ / "orders.db"};

 private:
  std::optional<OpenReport> report_;
};

}  // namespace vr
