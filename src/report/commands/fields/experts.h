// Commands that let an expert change the whole report. None of them can be undone.
#pragma once
#include "platform/com/com_ptr.h"
#include "report/commands/report_command.h"

namespace vr {

class CWnd;

// Asks for a style over the parent window, and applies it.
class StyleExpertCommand : public ReportCommand {
 public:
  StyleExpertCommand(RDReportDocument& report, CWnd* parent) : ReportCommand(report), parent_(parent) {}
  ErrorCode Do() override;

 private:
  CWnd* parent_;
};

// Asks by itself whether the report may be replaced; a No answers error::userCancelled.
class ReportExpertCommand : public ReportCommand {
 public:
  ReportExpertCommand(RDReportDocument& report, CWnd* parent, ComPtr<IDispatch> hostData)
      : ReportCommand(report), parent_(parent), hostData_(std::move(hostData)) {}
  bool BlocksUndo() const override { return false; }
  ErrorCode Do() override;

 private:
  CWnd* parent_;
  ComPtr<IDispatch> hostData_;
};

// ---- The experts. Cancelling them is no failure, and a failure leaves the report as it was.

// `style` is the report's present one, and becomes the chosen one. Nothing is accepted if it is cancelled.
ErrorCode runStyleExpert(CWnd* parent, int32_t& style, bool& accepted);
ErrorCode runReportExpert(CWnd* parent, RDReportDocument&, IDispatch* hostData);

}  // namespace vr
