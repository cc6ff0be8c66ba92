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

// Runs the report expert. Building the report anew cannot be undone. But the expert of cube grids may leave a
// single command to be done (`change_`), and that can be. With a `cubeGrid` this expert runs, whichever one
// has made the report.
class ReportExpertCommand : public ReportCommand {
 public:
  ReportExpertCommand(RDReportDocument& report, CWnd* parent, ComPtr<IDispatch> hostData,
                      RDReportObject* cubeGrid = nullptr)
      : ReportCommand(report), parent_(parent), hostData_(std::move(hostData)), cubeGrid_(cubeGrid) {}
  bool BlocksUndo() const override { return false; }  // The expert itself asks before it replaces a report.
  bool CanUndo() const override { return change_ && change_->CanUndo(); }
  std::string GetName() const override { return change_ ? change_->GetName() : ReportCommand::GetName(); }
  ErrorCode Do() override;
  ErrorCode Undo() override { return change_->Undo(); }
  ErrorCode Redo() override { return change_->Redo(); }

 private:
  CWnd* parent_;
  ComPtr<IDispatch> hostData_;  // the collection of components in the host's project, or null
  RDReportObject* cubeGrid_;
  std::unique_ptr<QMCommand> change_;
};

// ---- The experts. A failure leaves the report as it was.

// `style` is the report's present one, and becomes the chosen one. `accepted` tells whether the user has
// confirmed the choice.
ErrorCode runStyleExpert(CWnd* parent, int32_t& style, bool& accepted);
// Asks whether the report may be replaced, where that is about to happen. A No and cancelling answer
// error::userCancelled. `change` is left for the caller to do; null: the report is as it shall be.
ErrorCode runReportExpert(CWnd* parent, RDReportDocument&, IDispatch* hostData, RDReportObject* cubeGrid,
                          std::unique_ptr<QMCommand>& change);

}  // namespace vr
