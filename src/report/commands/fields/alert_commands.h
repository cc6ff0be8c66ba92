// Commands on the report's alerts, which they find by their names.
#pragma once
#include "report/commands/fields/formula_commands.h"
#include "report/commands/value_command.h"

namespace vr {

class RDReportAlert;

struct AlertFormula : FormulaText {
  std::string name = {};  // empty: made from the alert's name
};

struct AlertDefinition {
  std::string name, defaultMessage;
  bool enabled = true;
  std::optional<AlertFormula> condition, message;  // One with an empty text is none.
  std::string raisedMessage = {};                  // Editing the alert empties it.
};

// To change an alert, change its description and hand it to a ModifyAlertCommand.
AlertDefinition describeAlert(const RDReportAlert&);

// After a change of alerts: the next run watches the records that the report has already, too.
void watchRecordsAgain(RDReportDocument&);

// With each change of an alert, the report's document and the main report's hear of it.
struct AlertNotice : QMChangeData {
  explicit AlertNotice(RDReportAlert& alert) : alert(alert) {}
  RDReportAlert& alert;
};

// error::memoryFull stands for a name that is taken or missing. No reason is known; a test holds it.
class AlertCommand : public ReportCommand {
 public:
  using ReportCommand::ReportCommand;
  bool CanUndo() const override { return true; }

 protected:
  // Answers error::memoryFull for a name that is taken.
  ErrorCode addAlert(const AlertDefinition&);
  // Answers error::memoryFull if there is none, and error::userCancelled while a client holds it.
  ErrorCode removeAlert(const std::string& name);
  // Alerts are sorted by their level whenever one changes.
  void keepOrder();
  void restoreOrder();

 private:
  std::vector<std::pair<std::string, uint16_t>> order_;  // names and levels
};

class AddAlertCommand : public AlertCommand {
 public:
  AddAlertCommand(RDReportDocument&, AlertDefinition);
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  AlertDefinition alert_;
};

class DeleteAlertCommand : public AlertCommand {
 public:
  DeleteAlertCommand(RDReportDocument&, const RDReportAlert&);
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  AlertDefinition alert_;
};

class ModifyAlertCommand : public AlertCommand {
 public:
  ModifyAlertCommand(RDReportDocument&, const RDReportAlert&, AlertDefinition);
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  // Answers error::memoryFull if there is none of that name, or if another one has the new name.
  ErrorCode findAlert(const std::string& name, const std::string& newName, RDReportAlert*&) const;
  ErrorCode rename(RDReportAlert&, const std::string& name);
  ErrorCode change(RDReportAlert&, const AlertDefinition&);

  AlertDefinition before_, after_;
  FormulaTexts texts_;  // of the formulas that name the alert
};

}  // namespace vr
