// The report's margins, date and experts; random edits test the rest.
#include "report/commands/fields/report_settings.h"

#include "platform/window/script.h"
#include "report/commands/fields/experts.h"
#include "report/commands/objects/commands_report.h"

namespace vr {

// Submits commands for margins, dates and the report expert, and checks what an undo or a refusal
// leaves. A command may be given to a subreport and still change and be undone in its main report.
TEST_CASE("margins that follow the printer do so again after an undo") {
  CommandsReport report;
  must(report.submit<SetPageMarginsCommand>(PageMargins{720, 720, 360, 360}));
  CHECK(report.definition().GetOwnPageMargins().top == 360);
  must(report.document().Undo());
  // Undo restores the unset margins, not the printer's current figures, which would no longer
  // follow the printer.
  CHECK(report.definition().GetOwnPageMargins() == PageMargins());
}

TEST_CASE("a subreport's date is that of its main report") {
  CommandsReport report;
  RDReportDocument& subreport = *addSubreport(report.document()).GetDocument();
  must(subreport.SubmitCommand(
      std::make_unique<SetReportDateCommand>(subreport, ReportDate{2451545, 60, true})));
  // The subreport took the command, but the main report has the date; its own undo sets it back to
  // -1.
  CHECK(report.document().GetPrintDate() == 2451545);
  CHECK(subreport.GetPrintTime() == 60);
  must(report.document().Undo());
  CHECK(report.document().GetPrintDate() == -1);
}

TEST_CASE("the report expert begins only after a Yes") {
  CommandsReport report;
  must(report.submit<SetPageMarginsCommand>(PageMargins{1, 2, 3, 4}));
  // The answer is laid ready first, because submitting the command asks the question.
  DialogScript::answer("replace your existing report definition", IDNO);
  CHECK(report.submit<ReportExpertCommand>(nullptr, ComPtr<IDispatch>()) == error::userCancelled);
  CHECK(report.undoNames() == Names{"Set Page Margins"});
}

}  // namespace vr
