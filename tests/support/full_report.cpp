#include "support/full_report.h"

namespace vr {

RDReportAlert& addAlert(TestReport& report, std::string name, std::string condition, std::string message) {
  auto alert = makeRef<RDReportAlert>(&report.definition());
  alert->SetName(name);
  alert->SetEnabled(true);
  if (!condition.empty())
    alert->SetConditionFormula(
        &report.addFormula(name, std::move(condition), {FLFormulaKind::AlertCondition}));
  if (!message.empty())
    alert->SetMessageFormula(&report.addFormula(name, std::move(message), {FLFormulaKind::AlertMessage}));
  alert->ComputeEvaluationLevel();
  report.definition().AddReportAlert(alert);
  return *alert;
}

RDRunningTotalFieldDefinition& addRunningTotal(TestReport& report, std::string name, RDFieldDefinition& of) {
  auto reset = makeRef<RDRunningTotalCondition>(vrRTEvalOnChangeOfField);
  reset->SetConditionField(&report.field("Customers.Id"));
  RDRunningTotalFieldDefinition* total = nullptr;
  must(report.fields().GetRunningTotalField({&of}, std::move(name), makeRef<RDRunningTotalCondition>(), reset,
                                            total));
  return *total;
}

void fillReport(TestReport& report) {
  RDReportDefinition& definition = report.definition();
  definition.settings = {.kind = ReportKind::MultipleColumns,
                         .layout = {"Address", "2 by 4", 2880, 1440, 100, 50, 0, true},
                         .dataKind = 3,
                         .formatStyle = 2,
                         .alwaysSortLocally = true,
                         .displayAlertsOnRefresh = false,
                         .olderTextLayout = true,
                         .fontSizePercent = 90,
                         .xmlNamesFromObjects = true,
                         .xmlOption = 4,
                         .xmlValue = 300,
                         .xmlText = "schéma"};
  definition.SetPageMargins({.left = 720, .bottom = 0});
  definition.SetSuppressPrintingIfNoRecords(true);
  definition.SetShowAllHeadersOnDrillDown(true);
  definition.SetPerformGroupingOnServer(true);
  definition.GetXmlTag().name = "Orders";
  definition.GetXmlTag().AddAttribute({.name = "kind", .text = "monthly"});

  report.addGroup(report.field("Customers.Country"));
  report.addGroup(report.field("Customers.Name"), 0, vrDescendingOrder).repeatGroupHeader = true;
  report.addGroup(report.field("Orders.Date"), 4);
  report.addParameter("Least", FieldType::Number,
                      {.prompt = "From?", .defaults = {{ValueBytes::Of(500.0), "five"}}});
  RDFieldDefinition& net = report.addFormula("Net", "{Orders.Amount} * (1 - {Orders.Discount})");
  report.addFormula("Unused", "{Orders.Quantity} + 1");
  addRunningTotal(report, "So far", net);
  RDSQLExpressionFieldDefinition* expression = nullptr;
  must(report.fields().GetSQLExpressionField("Upper", expression));
  expression->SetExpressionText("UPPER(Name)");

  auto select = [&](RDFormulaFieldDefinition* formula, std::string text) {
    must(definition.SetSelectionFormula(*formula, std::move(text), FLSyntax::Vantrel));
  };
  select(definition.GetRecordSelectionFormula(), "{@Net} > {?Least}");
  select(definition.GetGroupSelectionFormula(), "Sum({@Net}, {Customers.Country}) > 0");
  report.details().GetDesignOptions().SetFormula(
      SectionOption::Suppress,
      &report.addFormula(std::string(kUnnamedFormula), "{#So far} > 100 and PageNumber > 1",
                         {FLFormulaKind::Format, kFlagAttribute, FormulaName::SectionVisibility}));

  definition.SetRecordSortField(0,
                                std::make_unique<RDSortField>(&report.field("Orders.Id"), vrDescendingOrder));
  definition.SetGroupSortField(0, std::make_unique<RDSortField>(&report.summary(net, 2)));
  auto bursting = std::make_unique<RDBurstingField>();
  bursting->SetField(&report.field("Customers.Country"));
  definition.AddBurstingField(std::move(bursting));
  addAlert(report, "Refund", "{Orders.Amount} < 0", "\"Order \" + ToText({Orders.Id})")
      .SetDefaultMessage("Refund");
  addAlert(report, "Large", "Sum({Orders.Amount}, {Customers.Name}) > 1000");
}

}  // namespace vr
