// Alerts and subreport links.
#include "report/commands/fields/alert_commands.h"
#include "report/commands/fields/parameter_commands.h"
#include "report/commands/fields/subreport_links.h"
#include "report/commands/objects/commands_report.h"
#include "report/definition/report_alert.h"

namespace vr {

TEST_CASE("an alert is made with the formulas that it has a text for") {
  // The names of the formulas are the alert's name with _ac for the condition and _mf for the
  // message. An empty text makes no formula at all.
  const struct {
    std::string condition, message;
    std::vector<std::string> names;
  } kCases[] = {
      {"", "", {}},
      {"1 = 2", "", {"Late_ac"}},
      {"", "\"m\"", {"Late_mf"}},
      {"1 = 2", "\"m\"", {"Late_ac", "Late_mf"}},
  };
  for (const auto& one : kCases) {
    CommandsReport report;
    must(report.submit<AddAlertCommand>(AlertDefinition{
        .name = "Late", .condition = AlertFormula{{one.condition}}, .message = AlertFormula{{one.message}}}));
    std::vector<std::string> names;
    for (const RDFieldDefinition* field : report.fields().GetFields(FieldKind::Formula))
      names.push_back(field->GetName());
    CHECK(names == one.names);
    must(report.document().Undo());
    // The formulas belong to the same step as the alert, so a single undo takes them away too.
    CHECK(report.fields().GetFields(FieldKind::Formula).empty());
  }
}

TEST_CASE("an alert's formulas follow its name, and none is made for that") {
  CommandsReport report;
  must(report.submit<AddAlertCommand>(AlertDefinition{.name = "Late", .condition = AlertFormula{{"1 = 2"}}}));
  const RDReportAlert& alert = *report.definition().FindReportAlert("late");
  // Starts from the present state, so that the name is the only thing that changes.
  AlertDefinition wanted = describeAlert(alert);
  wanted.name = "Early";
  must(report.submit<ModifyAlertCommand>(alert, wanted));
  CHECK(alert.GetConditionFormula()->GetName() == "Early_ac");
  // The alert had no message, and following the new name must not create one.
  CHECK(!alert.GetMessageFormula());
  CHECK(report.sent(ChangeAlertName));
  CHECK(report.sent(ChangeAlerts));
  must(report.document().Undo());
  CHECK(alert.GetName() == "Late");
  CHECK(alert.GetConditionFormula()->GetName() == "Late_ac");
}

TEST_CASE("undo of an alert's change leaves another alert with the same condition alone") {
  CommandsReport report;
  for (auto [name, condition] : {std::pair("Late", "1 = 2"), {"Large", "2 = 3"}})
    must(report.submit<AddAlertCommand>(
        AlertDefinition{.name = name, .condition = AlertFormula{{condition}}}));
  const RDReportAlert& changed = *report.definition().FindReportAlert("Large");
  // The alert now has the same condition text as Late, but it must have a formula of its own. If
  // the two were matched by text, the undo below would write "2 = 3" into Late's condition.
  must(report.submit<ModifyAlertCommand>(
      changed, AlertDefinition{.name = "Huge", .condition = AlertFormula{{"1 = 2"}}}));
  // Without a condition in the definition, the alert loses the one it had.
  must(report.submit<ModifyAlertCommand>(changed, AlertDefinition{.name = "Huge"}));
  report.definition().PurgeUnusedFields();  // Undo makes the condition anew.
  // The first undo brings back "1 = 2", whose formula was purged, and the second turns it into "2
  // = 3" again.
  for (int step = 0; step < 2; ++step) must(report.document().Undo());
  CHECK(changed.GetConditionFormula()->GetFormulaText() == "2 = 3");
  CHECK(report.definition().FindReportAlert("Late")->GetConditionFormula()->GetFormulaText() == "1 = 2");
}

TEST_CASE("alerts that cannot be added or deleted") {
  CommandsReport report;
  must(report.submit<AddAlertCommand>(AlertDefinition{.name = "Late"}));
  // Names that differ only in case are the same name, so the second alert is refused.
  CHECK(report.submit<AddAlertCommand>(AlertDefinition{.name = "LATE"}) == error::memoryFull);
  // A reference held elsewhere keeps the alert from being deleted, and the command gives up
  // without a change.
  const Ref<RDReportAlert> heldByClient(report.definition().FindReportAlert("Late"));
  CHECK(report.submit<DeleteAlertCommand>(*heldByClient) == error::userCancelled);
  CHECK(report.definition().GetReportAlerts().size() == 1);
}

TEST_CASE("a link is made together with its parameter, changed and removed") {
  CommandsReport report;
  const RDSubreportObject& object = report.addLinkedSubreport();
  RDReportDocument& subreport = *object.GetSubreportDocument();
  // Writes each link as parameter=main field in the order of the list, so the checks also cover
  // the order.
  auto links = [&] {
    std::string text;
    for (auto& link : object.GetPromptingVarLinks()->GetLinks())
      text += link->GetParameterField()->GetName() + "=" + link->GetMainReportField()->GetFormulaName() + " ";
    return text;
  };
  std::vector<std::unique_ptr<QMCommand>> steps;
  // The parameter does not exist yet when the link is asked for. Passing its command along makes
  // both one step, so one undo removes the link together with the parameter.
  steps.push_back(
      std::make_unique<NewParameterCommand>(subreport, "Order", FieldType::Number, ParameterSettings()));
  const SubreportLinkRequest order{"Order", &report.field("Orders.Id")},
      customer{"Customer", &report.field("Orders.Amount")};
  must(report.submit<ChangeSubreportLinkCommand>(object, order, std::move(steps)));
  // Customer is linked already, so this points its link to another field instead of adding a
  // second one.
  must(report.submit<ChangeSubreportLinkCommand>(object, customer));
  must(report.submit<RemoveSubreportLinkCommand>(object, "Customer"));
  CHECK(report.undoNames() ==
        Names{"Change Subreport Link", "Change Subreport Link", "Change Subreport Link"});
  CHECK(links() == "Order=Orders.Id ");
  // The removed link returns to its old place before Order, not to the end.
  must(report.document().Undo());
  CHECK(links() == "Customer=Orders.Amount Order=Orders.Id ");
  must(report.document().Undo());
  must(report.document().Undo());
  CHECK(links() == "Customer=Customers.Id ");
  // Only Customer is left: the parameter Order went with the undo of its link.
  CHECK(subreport.GetReportDefinition()->GetFieldManager().GetParameterFieldCount() == 1);
  must(report.document().Redo());
  CHECK(links() == "Customer=Customers.Id Order=Orders.Id ");

  // A parameter that goes by itself comes back with its link.
  must(subreport.SubmitCommand(std::make_unique<DeleteParameterCommand>(subreport, "Customer")));
  CHECK(links() == "Order=Orders.Id ");
  // The command was submitted to the subreport but is undone through the main report, so the two
  // share one history.
  must(report.document().Undo());
  CHECK(links() == "Customer=Customers.Id Order=Orders.Id ");

  // So does the formula that a link compares.
  RDFieldManager& fields = subreport.GetReportDefinition()->GetFieldManager();
  RDFormulaFieldDefinition* key = nullptr;
  must(fields.AddFormulaField("Key", {}, key));
  key->SetFormulaText("{Orders.Id}");
  // The third member names the subreport's field that is compared with the parameter, here a
  // formula. Deleting that formula therefore takes the link along.
  must(report.submit<ChangeSubreportLinkCommand>(
      object, SubreportLinkRequest{"Order", &report.field("Orders.Id"), key}));
  must(subreport.SubmitCommand(std::make_unique<DeleteFormulaCommand>(subreport, "Key")));
  CHECK(links() == "Customer=Customers.Id ");
  must(report.document().Undo());
  CHECK(links() == "Customer=Customers.Id Order=Orders.Id ");
  // The formula is looked up by name rather than through `key`, since undo may have made a new
  // one. The link must refer to the one that is there now.
  CHECK(object.GetPromptingVarLinks()->GetLinks()[1]->GetSubreportField() ==
        fields.FindFormulaFieldByName("Key"));

  // A name without a link is an error, not a removal that does nothing.
  CHECK(report.submit<RemoveSubreportLinkCommand>(object, "None") == error::notSupported);
}

}  // namespace vr
