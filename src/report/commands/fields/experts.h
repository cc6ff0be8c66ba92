// Commands that let an expert change the whole report.
#pragma once
#include "platform/com/com_ptr.h"
#include "report/commands/report_command.h"

namespace vr {

class CWnd;
class RDReportObject;

// Asks for a style over the parent window, and applies it. This cannot be undone. Cancelling answers
// error::userCancelled.
class StyleExpertCommand : public ReportCommand {
 public:
  StyleExpertCommand(RDReportDocument& report, CWnd* parent) : ReportCommand(report), parent_(parent) {}
  ErrorCode Do() override;

 private:
  CWnd* parent_;
};

// Runs the report expert. This can be undone only when the expert has left the report as it was, but for one
// step. `cubeGrid` gets its own expert, whichever has made the report.
class ReportExpertCommand : public ReportCommand {
 public:
  ReportExpertCommand(RDReportDocument& report, CWnd* parent, ComPtr<IDispatch> hostData,
                      RDReportObject* cubeGrid = nullptr)
      : ReportCommand(report), parent_(parent), hostData_(std::move(hostData)), cubeGrid_(cubeGrid) {}
  bool BlocksUndo() const override { return false; }
  bool CanUndo() const override { return change_ && change_->CanUndo(); }
  std::string GetName() const override { return change_ ? change_->GetName() : ReportCommand::GetName(); }
  ErrorCode Do() override;
  ErrorCode Undo() override { return change_->Undo(); }
  ErrorCode Redo() override { return change_->Redo(); }

 private:
  CWnd* parent_;
  ComPtr<IDispatch> hostData_;
  RDReportObject* cubeGrid_;
  std::unique_ptr<QMCommand> change_;
};

// ---- The experts. A failure leaves the report as it was.

// `style` is the report's present one, and becomes the chosen one. Nothing is accepted if it is cancelled.
ErrorCode runStyleExpert(CWnd* parent, int32_t& style, bool& accepted);
// Asks whether the report may be replaced, where that is about to happen. A No and cancelling answer
// error::userCancelled. `change` is left for the caller to do; null: the report is as it shall be.
ErrorCode runReportExpert(CWnd* parent, RDReportDocument&, IDispatch* hostData, RDReportObject* cubeGrid,
                          std::unique_ptr<QMCommand>& change);

}  // namespace vr
