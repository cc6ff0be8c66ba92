#include "designer/read_records.h"

#include <algorithm>
#include <regex>

#include "client/FormulaFieldDefinition.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/viewer/page_source.h"
#include "platform/window/message_box.h"
#include "viewer/has_records.h"
#include "viewer/log_on.h"
#include "viewer/subreports.h"

using namespace vr;
using client::Report;

// The selection formulas of the report and of each subreport, to be compared with those of another time. Each
// stands with all that can change what it selects: the formulas that it may use, and the date of printing if
// it names a period such as "LastFullMonth".
static std::set<std::string> selectionsOf(const Report& report, const std::string& name = {}) {
  std::string text = name + '\n' + report.RecordSelectionFormula();
  if (text.find("{@") != text.npos)
    for (const client::FormulaFieldDefinition& formula : report.FormulaFields())
      text += formula.Text() + '\n';
  static const std::regex kPeriods("date|day|week|month|year|qtr|half", std::regex::icase);
  if (std::regex_search(text, kPeriods)) text += std::to_string(report.PrintDate());
  std::set<std::string> selections{text};
  for (const client::SubreportObject& subreport : subreportsOf(report))
    selections.merge(selectionsOf(subreport.OpenSubreport(), subreport.SubreportName()));
  return selections;
}

ReadRecords::ReadRecords(const Report& report)
    : report_(report), cameWithFile_(hasRecords(report)), selections_(selectionsOf(report)) {}

void ReadRecords::follow(CWnd& window) {
  std::set<std::string> now = selectionsOf(report_);
  if (std::ranges::includes(selections_, now)) return;  // A subreport may be gone, or have another place.
  if (!cameWithFile_ || !hasRecords(report_)) {
    report_.DiscardSavedData();
  } else if (MessageBox(&window,
                        "The selection has changed. Read the database again?\n\nElse it chooses among the "
                        "records that the report has.",
                        "Designer", MB_YESNO | MB_ICONQUESTION) == IDYES) {
    // Nobody else may have these records: they go only when all others are there.
    logOn(report_);
    client::PageSource(report_.get()).Refresh();
    cameWithFile_ = false;
  }
  selections_ = std::move(now);  // Not after a failure above: then the next run asks again.
}
