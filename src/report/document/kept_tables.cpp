/*
 * Keeps the tables of a report and its subreports tied to the files where they were found while
 * the report is written elsewhere. Each operation walks the connections of the whole report tree
 * and leaves the work on a single one to the database functions. A caller that wants to return
 * must get the way back before it calls KeepTablesElsewhere, and use it after writing.
 */
#include "report/document/kept_tables.h"

#include "database/access/opened_database.h"
#include "database/access/server_files.h"
#include "database/access/table_locations.h"
#include "database/definition/database_definition.h"
#include "framework/base/path.h"
#include "framework/base/text.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/document/report_tree.h"

namespace vr {
namespace {

// Reports without a definition have no connection and are passed over.
template <class F>
void forEachConnection(RDReportDocument& report, F&& use) {
  forEachReport(report, [&](RDReportDocument& each) {
    if (RDReportDefinition* definition = each.GetReportDefinition())
      use(definition->GetDatabaseDefinition().GetOpenedDatabase().Connection());
  });
}

// In capitals.
std::set<std::string> namesOfSeveralFiles(RDReportDocument& report) {
  // A file met again through another connection is not counted twice. Files a\Orders.dbf and
  // b\orders.dbf differ, but both give ORDERS.DBF, which is therefore shared.
  std::set<std::string> files, names, shared;
  forEachConnection(report, [&](DBConnectionRecord& connection) {
    for (const std::string& file : DBFoundFiles(connection))
      if (files.insert(file).second)
        if (std::string name = upperText(fileNameOf(file)); !names.insert(name).second) shared.insert(name);
  });
  return shared;
}

}  // namespace

std::string FileOfTables(const RDReportDocument& report) {
  const std::string own = report.GetPathName();
  return own.empty() ? report.GetMainReport().GetPathName() : own;
}

void KeepTablesElsewhere(RDReportDocument& report, const std::string& newPath, DBRelativePaths relative) {
  // Collected over all connections first, because two files of one name may belong to different
  // reports.
  const std::set<std::string> sharedNames = namesOfSeveralFiles(report);
  forEachConnection(report, [&](DBConnectionRecord& connection) {
    DBKeepFoundFiles(connection, folderOf(newPath), relative, sharedNames);
  });
}

std::function<void()> WayBackForTables(RDReportDocument& report) {
  std::vector<std::function<void()>> ways;
  forEachConnection(
      report, [&](DBConnectionRecord& connection) { ways.push_back(DBWayBackToServerFiles(connection)); });
  return [ways = std::move(ways)] {
    for (const auto& goBack : ways) goBack();
  };
}

ErrorCode SaveForHost(RDReportDocument& report, IStorage& storage, bool sameAsLoad) {
  const std::function<void()> takeTablesBack = WayBackForTables(report);
  KeepTablesElsewhere(report, /*newPath=*/{}, DBRelativePaths::Stay);
  const ErrorCode result = report.SaveEmbedding(storage, sameAsLoad);
  // Runs whether or not saving succeeded, since the report stays in use with its tables.
  takeTablesBack();
  return result;
}

}  // namespace vr
