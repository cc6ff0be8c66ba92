#include "report/document/kept_tables.h"

#include "database/access/opened_database.h"
#include "database/access/server_files.h"
#include "database/access/table_locations.h"
#include "database/definition/database_definition.h"
#include "framework/base/path.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/document/report_tree.h"

namespace vr {

std::string FileOfTables(const RDReportDocument& report) {
  const std::string own = report.GetPathName();
  return own.empty() ? report.GetMainReport().GetPathName() : own;
}

void KeepTablesElsewhere(RDReportDocument& report, const std::string& newPath, DBRelativePaths relative) {
  forEachReport(report, [&](RDReportDocument& each) {
    if (RDReportDefinition* definition = each.GetReportDefinition())
      DBKeepFoundFiles(definition->GetDatabaseDefinition().GetOpenedDatabase().Connection(),
                       folderOf(newPath), relative);
  });
}

std::function<void()> WayBackForTables(RDReportDocument& report) {
  std::vector<std::function<void()>> ways;
  forEachReport(report, [&](RDReportDocument& each) {
    if (RDReportDefinition* definition = each.GetReportDefinition())
      ways.push_back(
          DBWayBackToServerFiles(definition->GetDatabaseDefinition().GetOpenedDatabase().Connection()));
  });
  return [ways = std::move(ways)] {
    for (const auto& goBack : ways) goBack();
  };
}

ErrorCode SaveForHost(RDReportDocument& report, IStorage& storage, bool sameAsLoad) {
  const std::function<void()> takeTablesBack = WayBackForTables(report);
  KeepTablesElsewhere(report, /*newPath=*/{}, DBRelativePaths::Stay);
  const ErrorCode result = report.SaveEmbedding(storage, sameAsLoad);
  takeTablesBack();
  return result;
}

}  // namespace vr
