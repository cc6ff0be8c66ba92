// The orders of a SQLite file as a report without groups, for the benchmarks of exports. Each export opens
// the report anew, so that it reads the file.
#pragma once
#include <sys/resource.h>

#include "compare.h"
#include "framework/draw/font_manager.h"
#include "model/IReport.h"
#include "report/bands/layout_edits.h"
#include "report/document/report_template.h"
#include "report/fields/field_manager.h"
#include "report/objects/field_object.h"
#include "support/folder.h"
#include "support/orders_pages.h"

namespace vr {

// Makes NAME.db and NAME.rpt, which shows the columns of the table Orders.
inline void saveOrderLines(const std::string& name, int orders) {
  SqliteDatabase database(name + ".db");
  generateOrders(database, orders);
  Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  must(document->OnNewDocument());
  RDReportDefinition& report = *document->GetReportDefinition();
  addOrdersTables(report.GetDatabaseDefinition(), {name + ".db"}, {"Orders"});
  RDSection& details = *report.GetSection(AreaKind::Detail);
  const FontRef font = report.GetFontManager()->GetFont({.face = "Arial", .size = 180});
  constexpr int32_t kWidth = 1500, kHeight = 240;
  for (int32_t left = 0; const char* column : {"Id", "Customer", "Day", "Product", "Quantity", "Price"}) {
    RDFieldDefinition* field = nullptr;
    checkOrders(report.GetFieldManager().FindFieldByName("Orders." + std::string(column), field));
    InsertObject(report, std::make_unique<RDFieldObject>(&details, field, font), details,
                 {left, 0, left + kWidth, kHeight});
    left += kWidth;
  }
  checkOrders(document->SaveToFile(name + ".rpt", false));
}

inline void exportReport(const std::string& design, VRExportFormatType type, const std::string& path) {
  OpenReport report(design);
  PrintExportJob& job = report.job();
  must(job.exportOptions.SetFormatType(type) == S_OK);
  must(job.exportOptions.SetDestinationType(vrEDTDiskFile) == S_OK);
  job.exportOptions.diskFileName = path;
  if (job.Export(Variant(false), IReport::iid) != S_OK) checkOrders(QMGetCurrentError().code());
  must(job.GetState() == vrPrintingCompleted);
}

inline void tellMemory(int orders) {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  printf("  %d orders, %ld MB\n", orders, usage.ru_maxrss / 1024);
}

}  // namespace vr
