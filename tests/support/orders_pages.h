// The orders report over generated rows, and its pages one by one.
#pragma once
#include <stdexcept>

#include "framework/print/printer.h"
#include "output/print/output_target.h"
#include "report/definition/report_definition.h"
#include "report/sources/data_source_manager.h"
#include "support/orders_database.h"
#include "support/orders_report.h"

namespace vr {

inline OpenReport ordersReport(const std::string& name, int orders) {
  SqliteDatabase database(name + ".db");
  generateOrders(database, orders);
  saveOrdersReport({name + ".db"}, name + ".rpt");
  return OpenReport(name + ".rpt");
}

// Formats all pages, in order.
template <class Visit>
void forEachPage(OpenReport& report, Visit visit) {
  DSReportParameters* parameters = nullptr;
  DSDataSourceBase* source = nullptr;
  if (report.job().PrepareDataSource(parameters, source) ||
      report.document().GetDataSourceManager()->PrepareDataSources(source, {.parameters = parameters}))
    throw std::runtime_error("no records");
  PageOutputTarget target(report.document(), *source, *parameters);
  QMDrawContext& measuring = report.document().GetReportDefinition()->GetPrinter()->GetDrawContext();
  Ref<PFFormattedPage> page;
  for (uint32_t number = 1; !page || !page->lastPage; ++number) {
    if (target.FormatPage(number, measuring, page) || !page) throw std::runtime_error("no page");
    visit(*page);
  }
}

}  // namespace vr
