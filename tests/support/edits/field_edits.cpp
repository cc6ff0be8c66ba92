/*
 * Makes random commands for margins, the print date, sorting, formulas, parameters, running
 * totals, SQL expressions, alerts and subreport links. Each maker draws its arguments from Choices
 * and returns a command for the caller to submit, or null where it has nothing to offer. Names
 * come from one small pool or from the fields that exist, so that edits meet each other's results
 * as well as unknown and taken names. Several makers hold back changes that would leave formulas
 * faulty.
 */
#include "report/commands/fields/alert_commands.h"
#include "report/commands/fields/formula_commands.h"
#include "report/commands/fields/parameter_commands.h"
#include "report/commands/fields/report_settings.h"
#include "report/commands/fields/running_total_commands.h"
#include "report/commands/fields/sort_records.h"
#include "report/commands/fields/sql_expression_commands.h"
#include "report/commands/fields/subreport_links.h"
#include "report/definition/report_alert.h"
#include "report/definition/sort_field.h"
#include "report/fields/field_names.h"
#include "support/edits/edits.h"

namespace vr {
namespace {

using FieldCommand = std::unique_ptr<QMCommand>;

// Sorting, the conditions of running totals and the main field of subreport links all draw from
// this list, so a column added here reaches all three.
RDFieldDefinition& anyColumn(const EditedReport& report, Choices& choices) {
  static constexpr const char* kColumns[] = {"Orders.Id", "Orders.Amount", "Customers.Name", "Orders.Date"};
  return report.field(choices.from(kColumns));
}

FieldCommand setMargins(EditedReport& report, Choices& choices) {
  // Each margin is drawn on its own, one in three as not set. The braces below fix the order of
  // the four calls, so a seed keeps its margins.
  auto margin = [&] {
    return choices.oneIn(3) ? PageMargins::kNotSet : choices.between(0, 2000);
  };
  return std::make_unique<SetPageMarginsCommand>(report.document(),
                                                 PageMargins{margin(), margin(), margin(), margin()});
}

FieldCommand setDate(EditedReport& report, Choices& choices) {
  return std::make_unique<SetReportDateCommand>(
      report.document(),
      ReportDate{choices.between(2451545, 2460000), choices.between(0, 86399), choices.oneIn(2)});
}

// Zero to three sort fields, and the same column may come twice. With zero the command gets an
// empty list.
FieldCommand sortRecords(EditedReport& report, Choices& choices) {
  QMOwnerArray<RDSortField> sorts;
  for (int32_t left = choices.between(0, 3); left > 0; --left)
    sorts.Add(std::make_unique<RDSortField>(&anyColumn(report, choices),
                                            choices.oneIn(2) ? vrAscendingOrder : vrDescendingOrder));
  std::vector<const RDSortField*> all;
  // The pointers lead into sorts, which is destroyed on return. The command must have taken what
  // it needs by the end of its constructor.
  for (auto& sort : sorts) all.push_back(sort.get());
  return std::make_unique<SortRecordsCommand>(report.document(), all);
}

// Some of these exist, and some texts name them.
std::string anyName(Choices& choices) {
  // The pool is kept small so that names recur. Net and net differ in case alone, and one name is
  // not ASCII.
  static constexpr const char* kNames[] = {"Net",   "net", "Unused", "Least", "So far",
                                           "Größe", "&x",  "A",      "B"};
  return choices.from(kNames);
}

// Nine times in ten this names a field that exists, otherwise one from the pool, which may name
// nothing. The test for an empty list comes first, because from must not get one.
std::string nameOfAny(const EditedReport& report, Choices& choices, FieldKind kind) {
  const std::vector<RDFieldDefinition*>& fields = report.fields().GetFields(kind);
  return fields.empty() || choices.oneIn(10) ? anyName(choices) : choices.from(fields)->GetName();
}

// None compiles over a column alone: whether a formula without a use knows its columns depends on how its
// last use went, and it finds them again with the next one.
FormulaText anyText(Choices& choices) {
  // Includes an empty and an unfinished text. The others name fields from the pool of anyName, so
  // a formula called Net can get a text that refers to itself, and {@b} looks for B in another
  // case.
  static constexpr const char* kTexts[] = {"",
                                           "1 +",
                                           "{@Net} * 2",
                                           "{@A} & {@b}",
                                           "{Orders.Amount} > {?Least}",
                                           "{#So far} + 1",
                                           "Date(2026, 1, 2)",
                                           "\"é\" + {@Größe}"};
  return {choices.from(kTexts), choices.oneIn(5) ? FLSyntax::Basic : FLSyntax::Vantrel};
}

template <class Delete, FieldKind kind>
FieldCommand deleteField(EditedReport& report, Choices& choices) {
  const std::string name = nameOfAny(report, choices, kind);
  // Null if the name is unknown. The command is then made all the same, so that it also has to
  // deal with a name that does not exist.
  const RDFieldDefinition* field = findNamedField(report.definition(), kind, name);
  if (field && field->IsUsed()) return nullptr;  // Formulas that name it would be faulty.
  return std::make_unique<Delete>(report.document(), name);
}

// The new name comes from the pool whatever the old one is, so it may be taken already or equal
// the old name.
template <class Rename, FieldKind kind>
FieldCommand renameField(EditedReport& report, Choices& choices) {
  return std::make_unique<Rename>(report.document(), nameOfAny(report, choices, kind), anyName(choices));
}

FieldCommand newFormula(EditedReport& report, Choices& choices) {
  return std::make_unique<NewFormulaCommand>(report.document(), anyName(choices), anyText(choices));
}

FieldCommand editFormula(EditedReport& report, Choices& choices) {
  RDFormulaFieldDefinition* formula = report.fields().FindFormulaFieldByName(anyName(choices));
  // The selection formulas step in when the pool's name finds no formula, and in one of four other
  // cases too. So this edit has a formula to work on even in a report without named ones, and it
  // does not answer null.
  if (!formula || choices.oneIn(4))
    formula = choices.oneIn(2) ? report.definition().GetRecordSelectionFormula()
                               : report.definition().GetGroupSelectionFormula();
  return std::make_unique<EditFormulaCommand>(report.document(), *formula, anyText(choices));
}

// The type must be the final one, because the default values depend on it.
ParameterSettings anySettings(Choices& choices, FieldType type) {
  ParameterSettings settings{.prompt = "Which?",
                             .multipleValues = choices.oneIn(2),
                             .discreteValues = choices.oneIn(2),
                             .placeInGroup = choices.oneIn(2),
                             .groupNumber = uint16_t(choices.between(0, 1)),
                             .exclusiveGroup = choices.oneIn(2)};
  // Both defaults are numbers, so parameters of the other types go without. The second has an
  // empty description.
  if (type == FieldType::Number)
    settings.defaults = {{ValueBytes::Of(1.0), "one"}, {ValueBytes::Of(2.0), ""}};
  if (choices.oneIn(4)) settings.editMask = "Password";
  if (choices.oneIn(4)) settings.linkedFieldName = "Customers.Country";
  return settings;
}

// Serves both the adding and the editing command. So adding can meet a name that is taken, and
// editing one that is unknown.
template <class Command>
FieldCommand setParameter(EditedReport& report, Choices& choices) {
  static constexpr FieldType kTypes[] = {FieldType::String, FieldType::Number, FieldType::Boolean};
  FieldType type = choices.from(kTypes);
  const std::string name =
      choices.oneIn(2) ? anyName(choices) : nameOfAny(report, choices, FieldKind::Parameter);
  const RDFieldDefinition* known = report.fields().FindParameterFieldByName(name);
  // This must come before anySettings: if a used String parameter was drawn as Number, it goes
  // back to String here and gets no numeric defaults.
  if (known && known->IsUsed()) type = known->GetValueType();  // or formulas would be faulty
  return std::make_unique<Command>(report.document(), name, type, anySettings(choices, type));
}

template <class Command>
FieldCommand setExpression(EditedReport& report, Choices& choices) {
  static constexpr const char* kTexts[] = {"Orders.Amount * 2", "'x'", "Customers.Name",
                                           "Orders.Id + Orders.Amount"};
  // Half of the names come straight from the pool. The other half mostly name an existing
  // expression, which gives the editing command something to change.
  const std::string name =
      choices.oneIn(2) ? anyName(choices) : nameOfAny(report, choices, FieldKind::SQLExpression);
  return std::make_unique<Command>(report.document(), name, choices.from(kTexts));
}

void chooseCondition(const EditedReport& report, Choices& choices, RDFormulaFieldDefinition& formula,
                     RDRunningTotalCondition& condition) {
  // The kind is set first, because it decides which operand is needed: a column, the first group
  // or the given formula. For a kind that is none of these three, nothing more is set.
  condition.SetConditionKind(VRRunningTotalCondition(choices.between(0, 3)));
  if (condition.GetConditionKind() == vrRTEvalOnChangeOfField)
    condition.SetConditionField(&anyColumn(report, choices));
  if (condition.GetConditionKind() == vrRTEvalOnChangeOfGroup)
    condition.SetGroupArea(report.definition().GetGroupAreaPair(0));
  if (condition.GetConditionKind() == vrRTEvalOnFormula) condition.SetConditionFormula(&formula);
}

template <class Command>
FieldCommand setRunningTotal(EditedReport& report, Choices& choices) {
  const std::string name =
      choices.oneIn(2) ? anyName(choices) : nameOfAny(report, choices, FieldKind::RunningTotal);
  // It stands in no list, so the report does not have it.
  RDFormulaFieldDefinition formula(&report.fields(), "", {FLFormulaKind::RunningTotalCondition});
  formula.SetFormulaText("{Orders.Shipped}");
  // When to add and when to reset are drawn apart from each other, so they can be of different
  // kinds or both rest on the one formula.
  const auto evaluate = makeRef<RDRunningTotalCondition>(), reset = makeRef<RDRunningTotalCondition>();
  chooseCondition(report, choices, formula, *evaluate);
  chooseCondition(report, choices, formula, *reset);
  // With another type, the formulas that name the running total would be faulty.
  SummaryOperands operands{&report.field(choices.oneIn(2) ? "Orders.Id" : "Orders.Amount"),
                           choices.oneIn(2) ? vrSTCount : vrSTMaximum};
  return std::make_unique<Command>(report.document(), name, RunningTotalRequest{operands, *evaluate, *reset});
}

AlertDefinition anyAlert(Choices& choices) {
  // Any message goes with these conditions, so none becomes faulty.
  static constexpr const char* kConditions[] = {"", "{Orders.Amount} < 0", "{Orders.Id} > 2"};
  static constexpr const char* kMessages[] = {"", "\"é\""};
  return {.name = anyName(choices),
          .defaultMessage = "Look",
          .enabled = choices.oneIn(2),
          .condition = AlertFormula{{choices.from(kConditions)}},
          .message = AlertFormula{{choices.from(kMessages)}}};
}

FieldCommand addAlert(EditedReport& report, Choices& choices) {
  return std::make_unique<AddAlertCommand>(report.document(), anyAlert(choices));
}

// Deleting and modifying choose their alert in the same way. The two branches are told apart at
// compile time, because the constructors take different arguments.
template <class Command>
FieldCommand changeAlert(EditedReport& report, Choices& choices) {
  const auto& alerts = report.definition().GetReportAlerts();
  if (alerts.empty()) return nullptr;
  const RDReportAlert& alert = *choices.from(alerts);
  if constexpr (std::is_same_v<Command, DeleteAlertCommand>) {
    return std::make_unique<Command>(report.document(), alert);
  } else {
    const AlertDefinition other = anyAlert(choices);
    // Starts from what the alert is now and replaces three parts, each with a chance of one half.
    // So about one request in eight replaces nothing, and the command has to cope with that as
    // well.
    AlertDefinition wanted = describeAlert(alert);
    if (choices.oneIn(2)) wanted.name = other.name;
    if (choices.oneIn(2)) wanted.condition = other.condition;
    if (choices.oneIn(2)) wanted.message = other.message;
    return std::make_unique<Command>(report.document(), alert, wanted);
  }
}

// What shows the field goes, and the history ends.
FieldCommand releaseField(EditedReport& report, Choices& choices) {
  RDFormulaFieldDefinition* formula = report.fields().FindFormulaFieldByName(anyName(choices));
  // Kept rare, one in ten of the names that are found, because each use throws away the history
  // that later undo steps would go through.
  if (!formula || !choices.oneIn(10)) return nullptr;
  return std::make_unique<FieldDefinitionCommand>(report.document(), *formula);
}

// Now and then with a new parameter, as a dialog does it. A link also goes with the parameter that it feeds.
FieldCommand linkSubreport(EditedReport& report, Choices& choices) {
  const std::vector<RDSubreportObject*>& subreports = report.definition().GetSubreportObjects();
  if (subreports.empty()) return nullptr;
  const RDSubreportObject& object = *choices.from(subreports);
  // The parameter and the compared field belong to the subreport, so they are looked up here and
  // not among the fields of the main report. Just the main field comes from there.
  RDFieldManager& fields = object.GetSubreportDefinition()->GetFieldManager();
  SubreportLinkRequest request{.parameter = choices.oneIn(2) ? "Customer" : anyName(choices)};
  // One in four deletes the parameter instead. That command goes to the subreport's own document,
  // while the link command below goes to the main one.
  if (choices.oneIn(4))
    return std::make_unique<DeleteParameterCommand>(*object.GetSubreportDocument(), request.parameter);
  std::vector<std::unique_ptr<QMCommand>> steps;
  // A missing parameter is made by a step that travels inside the link command, so that both form
  // one entry of the history. One time in four the step is left out, and the link then names a
  // parameter that does not exist.
  if (!fields.FindParameterFieldByName(request.parameter) && !choices.oneIn(4))
    steps.push_back(std::make_unique<NewParameterCommand>(*object.GetSubreportDocument(), request.parameter,
                                                          FieldType::Number, ParameterSettings()));
  // One time in three no main field is given, so requests without one are tried too.
  if (!choices.oneIn(3)) request.mainField = &anyColumn(report, choices);
  RDFieldDefinition* compared = nullptr;
  // The lookup must succeed, so each subreport that gets here needs the column Orders.Id. The
  // result is used in half of the cases.
  must(fields.FindFieldByName("Orders.Id", compared));
  if (choices.oneIn(2)) request.comparedField = compared;
  return std::make_unique<ChangeSubreportLinkCommand>(report.document(), object, request, std::move(steps));
}

// The names turn up in the texts of runEdits and explainFailure. The templates are spelled out
// with their command and field kind, as each row needs a plain function pointer.
constexpr EditRow kRows[] = {
    {"set margins", setMargins},
    {"set the print date", setDate},
    {"sort records", sortRecords},
    {"add a formula", newFormula},
    {"edit a formula", editFormula},
    {"rename a formula", renameField<RenameFormulaCommand, FieldKind::Formula>},
    {"delete a formula", deleteField<DeleteFormulaCommand, FieldKind::Formula>},
    {"add a parameter", setParameter<NewParameterCommand>},
    {"edit a parameter", setParameter<EditParameterCommand>},
    {"rename a parameter", renameField<RenameParameterCommand, FieldKind::Parameter>},
    {"delete a parameter", deleteField<DeleteParameterCommand, FieldKind::Parameter>},
    {"add a running total", setRunningTotal<NewRunningTotalCommand>},
    {"edit a running total", setRunningTotal<EditRunningTotalCommand>},
    {"rename a running total", renameField<RenameRunningTotalCommand, FieldKind::RunningTotal>},
    {"delete a running total", deleteField<DeleteRunningTotalCommand, FieldKind::RunningTotal>},
    {"add an SQL expression", setExpression<NewSQLExpressionCommand>},
    {"edit an SQL expression", setExpression<EditSQLExpressionCommand>},
    {"rename an SQL expression", renameField<RenameSQLExpressionCommand, FieldKind::SQLExpression>},
    {"delete an SQL expression", deleteField<DeleteSQLExpressionCommand, FieldKind::SQLExpression>},
    {"add an alert", addAlert},
    {"change an alert", changeAlert<ModifyAlertCommand>},
    {"delete an alert", changeAlert<DeleteAlertCommand>},
    {"let a formula's users go", releaseField},
    {"link a subreport", linkSubreport},
};

}  // namespace

std::span<const EditRow> fieldEdits() {
  return kRows;
}

}  // namespace vr
