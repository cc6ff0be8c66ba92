/*
 * Gives access to a report's database options and carries out what follows when one of them has
 * changed.
 */
#include "automation/report/options.h"

#include "database/definition/database_definition.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"

namespace vr {

DBReportOptions& databaseOptions(const RDReportDocument& report) {
  return report.GetReportDefinition()->GetDatabaseDefinition().options();
}

Status databaseOptionsChanged(const ServedBody& body, OptionChange change,
                              const std::string& readingOptionsBefore) {
  RDReportDocument& report = *body.document();
  body.RecordChange();
  // DiscardsData by itself only marks the report as modified; the other two kinds send
  // ChangeDatabaseOptions through the definition.
  if (change == DiscardsData)
    report.SetModified(true);
  else
    report.GetReportDefinition()->Changed(ChangeDatabaseOptions);
  // TellsHosts leaves the reading options out of account.
  if (change != TellsHosts) OnReadingOptionsChanged(report, readingOptionsBefore);
  return {};
}

}  // namespace vr
