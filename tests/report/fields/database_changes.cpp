/*
 * Changes a test database under a report and checks what becomes of the fields, formulas,
 * summaries and parameters that rest on it. Column changes reach the report when the database is
 * verified, and handles taken beforehand show whether a field was kept, renamed or removed.
 * Parameters come in through the field manager, from a list, from links to columns or from the
 * variables of a cube's server. Handles must be taken before the change, since they also count as
 * uses of a field.
 */
#include "manager_tools.h"
#include "report/definition/change.h"

using namespace vr;

TEST_CASE("What rests on a column follows its new type") {
  TestReport report;
  // Text cannot be added up, so the summary has to change to a count once its column becomes a
  // string. The formula is compiled again and takes the new type.
  FieldReferenceTo<RDSummaryFieldDefinition> sum(nullptr, &report.summary(report.field("Orders.Amount")));
  FormulaReference same(nullptr, &report.addFormula("Same", "{Orders.Amount}"));
  report.database().changeColumn("Orders.Amount", [](FieldDescription& c) {
    c.name = "Text";
    c.type = FieldType::String;
    c.length = 12;
  });
  CHECK(sum->GetSummaryOperation() == vrSTCount);
  CHECK(same->IsCompiled());
  CHECK(same->GetValueType() == FieldType::String);
}

TEST_CASE("Columns may take each other's names") {
  TestReport report;
  const TestDatabase database = report.database();
  const FieldReference id(nullptr, &report.field("Orders.Id")),
      amount(nullptr, &report.field("Orders.Amount")), discount(nullptr, &report.field("Orders.Discount"));
  const FormulaReference formula(
      nullptr, &report.addFormula("Mixed", "{Orders.Id} * 1 + {Orders.Amount} * 2 + {Orders.Discount} * 3"));
  RDPromptingVarFieldDefinition& limit =
      report.addParameter("Limit", FieldType::Currency, {.linkedFieldName = "Orders.Amount"});

  // The three names change before Verify runs, and they must be replaced together. One after the
  // other, Id would become Amount and then, with the second step, Id again.
  FieldDescription &first = database.column("Orders.Id"), &second = database.column("Orders.Amount"),
                   &third = database.column("Orders.Discount");
  first.name = "Amount";
  second.name = "Id";
  third.name = "Rebate";
  const MappedColumns mapping = {{"Id", "Amount"}, {"Amount", "Id"}, {"Discount", "Rebate"}};
  must(database.definition().Verify({.silently = true, .withoutAsking = true}));
  CHECK(formula->GetFormulaText() == "{Orders.Amount} * 1 + {Orders.Id} * 2 + {Orders.Rebate} * 3");
  CHECK(formula->IsCompiled());
  // A handle follows its column and not the name: `id` is now called Orders.Amount, while `amount`
  // keeps its currency type under the name Orders.Id.
  CHECK(id->GetFormulaName() == "Orders.Amount");
  CHECK(amount->GetFormulaName() == "Orders.Id");
  CHECK(amount->GetValueType() == FieldType::Currency);
  CHECK(limit.settings().linkedFieldName == "Orders.Id");
}

TEST_CASE("A column that is gone takes its field along") {
  TestReport report;
  FormulaReference twice(nullptr, &report.addFormula("Twice", "{Orders.Amount} * 2"));
  const FieldReference amount(nullptr, &report.field("Orders.Amount")),
      id(nullptr, &report.field("Orders.Id"));
  // Takes a handle and gives it up at once, so the field is left without a user before its column
  // goes.
  auto loseHandle = [&](const char* name) {
    FieldReference(nullptr, &report.field(name)).Set(nullptr);
  };
  report.database().dropColumn("Orders.Amount");
  CHECK(!amount);
  CHECK(!twice->IsCompiled());

  FieldReference time(nullptr, &report.field("Orders.Time"));
  loseHandle("Orders.Date");
  report.database().dropColumn("Orders.Date");
  CHECK(namesIn(report.fields(), FieldKind::Database) == "Orders.Id Orders.Time");

  // Nobody has a handle of this one when it goes.
  time.Set(nullptr);
  report.database().removeColumn("Orders.Time");
  must(report.database().definition().Verify({.silently = true}));
  CHECK(namesIn(report.fields(), FieldKind::Database) == "Orders.Id");
  CHECK(report.errors.empty());
}

TEST_CASE("Parameters come and go with those of the database") {
  TestReport report;
  RDFieldManager& fields = report.fields();
  // The recorded changes are cleared first, so a later look at them tells of this one call.
  auto sync = [&](std::vector<DBParameterInfo> parameters) {
    report.changes.clear();
    must(fields.TakeDatabaseParameters(parameters));
    return namesIn(fields, FieldKind::Parameter);
  };
  // The second entry of the pick list is empty and gives no default value, so From ends up with
  // one.
  CHECK(sync({{.name = "From", .pickList = {{ValueBytes::OfText("a"), "first"}, {}}}, {"To"}}) ==
        "?From ?To");
  CHECK(report.sent(ChangeParameterAdded));
  RDPromptingVarFieldDefinition& from = *fields.FindParameterFieldByName("From");
  CHECK(from.settings().defaults == std::vector<ParameterDefault>{{ValueBytes::OfText("a"), "first"}});

  // It keeps the name that the user gave it, and the report's own parameters come first.
  from.SetName("Since");
  report.addParameter("Own", FieldType::Date);
  // From is found again by its name in the database although the user calls it Since, and takes
  // the new type and settings without a message of adding or deleting.
  CHECK(sync({{"To"}, {.name = "From", .type = FieldType::Date, .nullAllowed = false, .optionWord = 4}}) ==
        "?Own ?To ?Since");
  CHECK(report.changes.empty());
  CHECK(from.GetValueType() == FieldType::Date);
  CHECK((!from.settings().nullAllowed && from.settings().optionWord == 4));
  CHECK(from.GetUseCount() == 1);

  // From is no longer in the list and is deleted, so the reference `from` must not be used after
  // this.
  CHECK(sync({{"To"}}) == "?Own ?To");
  CHECK(report.sent(ChangeParameterDeleted));

  // Names that are taken get a number; the parameter of the other kind is not lost.
  const std::string names = sync({{"To", vrQueryParameter}, {"Own"}});
  auto number = [&](size_t i) {
    return std::to_string(fields.GetParameterField(i)->GetSequenceNumber());
  };
  // The new To and Own get their sequence numbers as a suffix: with number 5, To would be ?To5.
  // The old ?To moves to the end.
  CHECK(names == "?Own ?To" + number(1) + " ?Own" + number(2) + " ?To");
  CHECK(sync({{"To", vrQueryParameter}, {"Own"}}) == names);
}

TEST_CASE("A linked column is stored although nothing else uses it") {
  TestReport report;
  auto& linked = report.addParameter("Country", FieldType::String, {.linkedFieldName = "Customers.Country"});
  auto& broken = report.addParameter("Town", FieldType::String, {.linkedFieldName = "Customers.Town"});
  must(report.fields().SyncDatabaseParameters(true));
  CHECK(broken.settings().linkedFieldName == "");

  // Applying the links counts as a use of the column, which is why it is still there after the
  // report is reread. With the link emptied, the second call gives that use back.
  report.fields().ApplyParameterLinks(true);
  CHECK(report.reread()->fields().GetParameterField(0)->settings().linkedFieldName == "Customers.Country");
  linked.SetLinkedFieldName({});
  report.fields().ApplyParameterLinks(false);
  CHECK(!report.field("Customers.Country").IsUsed());
}

TEST_CASE("The variables of a cube's server become parameters") {
  TestReport plain, report;
  CHECK(!plain.fields().ImportOlapServerVariables(nullptr));
  report.database().addCube("Market", 80);
  report.database().server().cubeVariables = {{"Year", "2001"}, {"Latest", "March"}};
  // The second round finds the parameters of the first and adds none; the server's value becomes
  // the default as text.
  for (int round = 0; round < 2; ++round) CHECK(report.fields().ImportOlapServerVariables(nullptr));
  CHECK(namesIn(report.fields(), FieldKind::Parameter) == "&Year &Latest");
  CHECK(report.fields().GetParameterField(0)->settings().defaults ==
        std::vector<ParameterDefault>{{ValueBytes::OfText("2001")}});
}
