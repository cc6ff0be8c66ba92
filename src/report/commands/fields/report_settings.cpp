/*
 * Supplies what the value commands for page margins and for the report date need: get reads the
 * present value from the report and set stores one. The third command only picks the name under
 * which a group of object changes appears.
 */
#include "report/commands/fields/report_settings.h"

#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "text_ids.h"

namespace vr {

SetPageMarginsCommand::SetPageMarginsCommand(RDReportDocument& report, const PageMargins& margins)
    : ValueCommand(margins, report, textId::setPageMargins) {}

// Margins that are not set stay so after an undo, and follow the printer.
ErrorCode SetPageMarginsCommand::get(PageMargins& margins) const {
  margins = GetReportDefinition().GetOwnPageMargins();
  return 0;
}

ErrorCode SetPageMarginsCommand::set(const PageMargins& margins) {
  GetReportDefinition().SetPageMargins(margins);
  return 0;
}

SetReportDateCommand::SetReportDateCommand(RDReportDocument& report, const ReportDate& date)
    : ValueCommand(date, report.GetMainReport(), textId::setReportDate) {}

ErrorCode SetReportDateCommand::get(ReportDate& date) const {
  const RDReportDocument& report = GetDocument();
  date = {report.GetPrintDate(), report.GetPrintTime(), report.IsPrintDateFixed()};
  return 0;
}

ErrorCode SetReportDateCommand::set(const ReportDate& date) {
  // Date and time get the same flag, so they are fixed or released together; get accordingly reads
  // a single flag for both.
  GetDocument().SetPrintDate(date.date, date.fixed);
  GetDocument().SetPrintTime(date.time, date.fixed);
  // The new date is announced as a change of the sections, after both parts are in place.
  GetReportDefinition().Changed(ChangeSections);
  return 0;
}

ChangeObjectsCommand::ChangeObjectsCommand(RDReportDocument& report, Change change)
    : QMStepwiseGroupCommand(report, change == Change::Move ? textId::moveObjects : textId::resizeObjects) {}

}  // namespace vr
