/*
 * Checks that formula texts, settings and fields follow when a field, column, table or alert gets
 * a new name. The first case calls the text replacement directly, without a report. The others
 * rename something in a report and then read back the formulas that mention it, both used and
 * unused ones. What they guard most is restraint: quoted texts, longer names and columns of other
 * tables must stay as they are.
 */
#include "manager_tools.h"

using namespace vr;

TEST_CASE("Renaming within a text") {
  using enum FieldKind;
  // The old name matches in any letter case, but just as a whole name behind the prefix of its
  // kind: "{@Sales2}" stays when "Sales" is renamed. A new name equal to the old one changes
  // nothing, even where the text spells it differently. For a database field the table is renamed,
  // so "{orders.Date}" becomes "{Ord.Date}".
  const struct {
    FieldKind kind;
    const char *oldName, *newName, *text, *result;  // no result: nothing changes
  } cases[] = {
      {Formula, "Sales", "Net", "{@sales}{@SALES} + {@Sales2}", "{@Net}{@Net} + {@Sales2}"},
      {Formula, "Sales", "sales", "{@Sales} + {@Sales}", "{@sales} + {@sales}"},
      {Formula, "Sales", "Sales", "{@sales}", nullptr},
      {Formula, "Sales", "Net", "{?Sales} + Sales + {@Sales", nullptr},
      {Formula, "SIX", "6", "\"é\" + {@ſıx} + 1", "\"é\" + {@6} + 1"},
      // Quoted texts stay. A quote without another one on its line stands in a comment, or in a name.
      {Formula, "A", "B", "\"{@A}\" + {@A} + 'is \"{@A}' + {@A}", "\"{@A}\" + {@B} + 'is \"{@A}' + {@B}"},
      {Formula, "A", "B", "\"a \"\"{@A}\"\"\"", nullptr},
      {Formula, "A", "B", "// don't\n{@A} // isn't {@A}", "// don't\n{@B} // isn't {@B}"},
      {Formula, "A", "B", "{T.Men's} + {@A} + {T.Women's}", "{T.Men's} + {@B} + {T.Women's}"},
      {Formula, "Men's", "B", "{@Men's} + {@Men's}", "{@B} + {@B}"},
      {Formula, "A", "B", "{T.{net}'} + {@A} + {T.{'}}", "{T.{net}'} + {@B} + {T.{'}}"},
      {Formula, "A", "B", "{@{'x} + \"}\" + {@A} + \"\"", "{@{'x} + \"}\" + {@B} + \"\""},
      {Parameter, "A", "B", "{?A} + {@A}", "{?B} + {@A}"},
      {Parameter, "&A", "B", "{&a}", "{?B}"},
      {RunningTotal, "A", "B", "{#A}", "{#B}"},
      {SQLExpression, "A", "B", "{%A}", "{%B}"},
      {Database, "Orders", "Ord", "{Orders.Amount} {orders.Date} {@Orders}",
       "{Ord.Amount} {Ord.Date} {@Orders}"},
      {Database, "A", "{A.A", "{A.x}", "{{A.A.x}"},  // what was put in is not searched again
      {Summary, "A", "B", "{A}", nullptr},
  };
  for (auto& c : cases) {
    CAPTURE(c.text);
    std::string text = c.text;
    // The text is changed in place, and the return value says whether it was. A null result in the
    // table therefore demands both false and an untouched text.
    CHECK(RDFieldManager::RenameInFormulaText(text, c.oldName, c.newName, c.kind) == (c.result != nullptr));
    CHECK(text == (c.result ? c.result : c.text));
  }
}

TEST_CASE("A renamed column is renamed in its own table only") {
  TestReport report;
  FormulaReference used(nullptr, &report.addFormula("Both", "{orders.id} + {Customers.Id}"));
  auto& unused = report.addFormula("Unused", "{Orders.Id} + {Orders.Quantity}");
  auto& parameter = report.addParameter("Which", FieldType::Number, {.linkedFieldName = "Orders.Id"});
  RDFormulaFieldDefinition& selection = *report.definition().GetRecordSelectionFormula();
  must(report.definition().SetSelectionFormula(selection, "{Orders.Id} > {@Both}", FLSyntax::Vantrel));
  // Taken before the renaming, to show later that the field under the new name is the same object
  // and that pointers to it remain good.
  RDFieldDefinition* id = &report.field("Orders.Id");

  report.database().changeColumn("Orders.Id", [](FieldDescription& c) { c.name = "Number"; });
  report.database().changeColumn("Orders.Quantity",
                                 [](FieldDescription& c) { c.name = "Count"; });  // has no field
  CHECK(used->GetFormulaText() == "{Orders.Number} + {Customers.Id}");
  // Nobody uses this formula, and Orders.Quantity has no field object. The renaming must reach its
  // text all the same.
  CHECK(unused.GetFormulaText() == "{Orders.Number} + {Orders.Count}");
  CHECK(selection.GetFormulaText() == "{Orders.Number} > {@Both}");
  CHECK(parameter.settings().linkedFieldName == "Orders.Number");
  // doctest cannot take apart an expression with &&, so the second pair of parentheses is needed.
  CHECK((used->IsCompiled() && selection.IsCompiled()));
  CHECK(&report.field("Orders.Number") == id);
  CHECK(report.errors.empty());
}

TEST_CASE("A comment follows a column whose new name has a quote") {
  TestReport report;
  const auto& formula = report.addFormula("F", "// don't use {Orders.Id}\n1");
  // The new name brings a second quote onto the line that already has the one in "don't". Taken as
  // a pair, the two would make the column look like part of a quoted text, and it must be renamed
  // regardless.
  report.database().changeColumn("Orders.Id", [](FieldDescription& c) { c.name = "Men's"; });
  CHECK(formula.GetFormulaText() == "// don't use {Orders.Men's}\n1");
}

TEST_CASE("Fields and formulas follow a renamed table") {
  TestReport report;
  FormulaReference net(nullptr, &report.addFormula("Net", "{Orders.Amount} * {Customers.Id}"));
  report.database().renameTable("Orders", "Sales");
  CHECK(net->GetFormulaText() == "{Sales.Amount} * {Customers.Id}");
  CHECK(net->IsCompiled());
  CHECK(namesIn(report.fields(), FieldKind::Database) == "Sales.Amount Customers.Id");
  RDFieldDefinition* old = nullptr;
  CHECK(report.fields().FindFieldByName("Orders.Amount", old) == 28961);
}

TEST_CASE("A renamed table leaves the columns of one whose name begins with its own") {
  TestReport report;
  // Now the text "{Orders.New.Id}" begins just like a column of the table Orders. Renaming Orders
  // must tell the two tables apart and not produce "{Sales.New.Id}".
  report.database().renameTable("Customers", "Orders.New");
  const auto& both = report.addFormula("Both", "{Orders.Id} + {Orders.New.Id}");
  const auto& other = report.addFormula("Other", "{Orders.New.Id}");
  report.database().renameTable("Orders", "Sales");
  CHECK(both.GetFormulaText() == "{Sales.Id} + {Orders.New.Id}");
  CHECK(other.GetFormulaText() == "{Orders.New.Id}");
}

TEST_CASE("Formulas follow a renamed alert") {
  TestReport report;
  RDReportAlert& alert = addAlert(report, "Refund", "{Orders.Amount} < 0");
  // The same word stands here twice, as the argument that names the alert and as a plain result.
  // The first must change and the second must not.
  FormulaReference formula(nullptr, &report.addFormula("F", "if IsAlertEnabled(\"Refund\") then \"Refund\""));
  CHECK(report.fields().RenameReportAlert("Return", alert));
  CHECK(formula->GetFormulaText() == "if IsAlertEnabled(\"Return\") then \"Refund\"");
}
