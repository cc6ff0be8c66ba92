#include "designer/read_records.h"

#include <vector>

#include "client/Database.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/FormulaFieldDefinition.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/ReportObject.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SubreportObject.h"
#include "platform/window/message_box.h"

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

// Discards the records, but not what the user has answered.
static void discardRecords(const Report& report) {
  struct Range {
    client::Value first, last;
    VRRangeInfo info{};
  };
  struct Answer {
    client::ParameterFieldDefinition parameter;
    std::vector<client::Value> values;
    std::vector<Range> ranges;
  };
  std::vector<Answer> answers;
  for (const client::ParameterFieldDefinition& parameter : report.ParameterFields()) {
    Answer& answer = answers.emplace_back(parameter);
    for (int16_t i = 1; i <= parameter.NumberOfCurrentValues(); ++i)
      answer.values.push_back(parameter.GetNthCurrentValue(i));
    for (int16_t i = 1; i <= parameter.NumberOfCurrentRanges(); ++i) {
      Range& range = answer.ranges.emplace_back();
      parameter.GetNthCurrentRange(i, range.first, range.last, range.info);
    }
  }
  report.DiscardSavedData();
  for (const Answer& answer : answers) {
    for (const client::Value& value : answer.values) answer.parameter.AddCurrentValue(value);
    for (const Range& range : answer.ranges)
      answer.parameter.AddCurrentRange(range.first, range.last, range.info);
  }
}

ReadRecords::ReadRecords(const Report& report)
    : report_(report), cameWithFile_(report.HasSavedData()), selection_(selectionOf(report)) {}

void ReadRecords::follow(CWnd& window) {
  std::string now = selectionOf(report_);
  if (now == std::exchange(selection_, now)) return;
  const bool keeps =
      cameWithFile_ && report_.HasSavedData() &&
      MessageBox(&window,
                 "The selection has changed. Read the database again?\n\nElse it chooses among the "
                 "records that the report has.",
                 "Designer", MB_YESNO | MB_ICONQUESTION) != IDYES;
  if (keeps) return;
  discardRecords(report_);
  cameWithFile_ = false;
}
