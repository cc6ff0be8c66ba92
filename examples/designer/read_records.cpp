#include "designer/read_records.h"

#include "client/FormulaFieldDefinition.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/ReportObject.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SubreportObject.h"
#include "client/viewer/page_source.h"
#include "platform/window/message_box.h"
#include "viewer/log_on.h"

using namespace vr;
using client::Report;

// With the formulas that it may use, and those of subreports.
static std::string selectionOf(const Report& report) {
  std::string text = report.RecordSelectionFormula();
  if (text.find("{@") != text.npos)
    for (const client::FormulaFieldDefinition& formula : report.FormulaFields())
      text += formula.Text() + '\n';
  for (const client::Section& section : report.Sections())
    for (const client::Object& object : section.ReportObjects())
      if (const auto subreport = object.as<client::SubreportObject>())
        text += '\n' + selectionOf(subreport.OpenSubreport());
  return text;
}

ReadRecords::ReadRecords(const Report& report)
    : report_(report), cameWithFile_(report.HasSavedData()), selection_(selectionOf(report)) {}

void ReadRecords::follow(CWnd& window) {
  const std::string now = selectionOf(report_);
  if (now == selection_) return;
  if (!cameWithFile_ || !report_.HasSavedData()) {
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
  selection_ = now;  // Whoever has failed is asked again.
}
