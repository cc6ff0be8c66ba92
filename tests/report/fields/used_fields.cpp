/*
 * Builds a run's field manager on a report's fields, adds fields to it under different options,
 * and compares the names it lists for each kind with the expected ones. The run follows the report
 * it was built on: a field that leaves the report leaves the run too. FieldReference objects let
 * the tests look at fields after such removals. OrderLikeSource comes after the fields are added
 * and before names are compared, as the expected order is the report's and not that of the adding.
 */
#include "report/fields/used_fields.h"

#include "manager_tools.h"

using namespace vr;

TEST_CASE("A run gets the fields that its formulas rest on") {
  TestReport report;
  for (const char* name : {"Orders.Amount", "Orders.Discount", "Orders.Id"}) report.field(name);
  report.addFormula("Net", "{Orders.Amount} - {Orders.Discount}");
  report.addFormula("Unused", "1");
  RDFormulaFieldDefinition& selection = *report.definition().GetGroupSelectionFormula();
  must(report.definition().SetSelectionFormula(selection, "Sum({@Net}) > {Orders.Id}", FLSyntax::Vantrel));

  // The selection sums @Net and compares with Orders.Id. Without withDependencies nothing is
  // added. With it, Orders.Id and the summary come in. Only throughSummaries also reaches what is
  // summed: @Net, then Amount and Discount.
  const struct {
    bool withDependencies, throughSummaries;
    const char *database, *formulas, *summaries;
  } cases[] = {
      {false, true, "", "", ""},  // a selection itself is never a member
      {true, false, "Orders.Id", "", "Sum of @Net"},
      {true, true, "Orders.Amount Orders.Discount Orders.Id", "@Net", "Sum of @Net"},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    DSFieldManagerInterface run(report.fields());
    run.AddUsedField(&selection,
                     {.withDependencies = c.withDependencies, .throughSummaries = c.throughSummaries});
    // @Unused is added in each case, yet its constant text rests on no field and it is expected in
    // none of the lists.
    run.AddUsedField(&report.field("@Unused"), {.withDependencies = true, .throughSummaries = true});
    run.OrderLikeSource();
    CHECK(namesIn(run, FieldKind::Database) == c.database);
    CHECK(namesIn(run, FieldKind::Formula) == c.formulas);
    CHECK(namesIn(run, FieldKind::Summary) == c.summaries);
  }
}

TEST_CASE("A run's fields are ordered like the report's, and leave when they are removed or deleted") {
  TestReport report;
  const FieldReference id(nullptr, &report.field("Orders.Id")), notes(nullptr, &report.field("Orders.Notes"));
  const FieldReference net(nullptr, &report.addFormula("Net", "{Orders.Amount} * 2"));
  RDFieldDefinition& least = report.addParameter("Least", FieldType::Number);
  DSFieldManagerInterface run(report.fields());
  // Notes is added twice but listed once, and Amount comes in only through Net.
  for (const FieldReference* field : {&net, &notes, &id, &notes})
    run.AddUsedField(field->get(), {.withDependencies = true, .throughSummaries = true});
  run.CopySpecialAndParameterFields();
  run.OrderLikeSource();
  CHECK(namesIn(run, FieldKind::Database) == "Orders.Id Orders.Notes Orders.Amount");
  // Lookup by name ignores case for formulas and parameters alike.
  CHECK(run.FindFormulaFieldByName("NET") == net.get());
  CHECK(run.FindParameterFieldByName("least") == &least);
  CHECK(run.GetUsedBinaryField(0) == notes.get());
  CHECK(!run.GetUsedBinaryField(1));

  // Three ways out of the run: Net is removed with its dependency Amount, Orders.Id goes with its
  // column, and Least with its removal from the report.
  run.RemoveUsedField(net.get(), {.withDependencies = true, .throughSummaries = true});
  report.database().dropColumn("Orders.Id");
  report.fields().RemoveField(least);
  CHECK(namesIn(run, FieldKind::Database) == "Orders.Notes");
  CHECK(run.ContainsDatabaseField(notes.get()));
  CHECK(run.GetFormulaFieldCount() + run.GetParameterFieldCount() == 0);
  // The one use left is the reference held by this test.
  CHECK(net->GetUseCount() == 1);
}

TEST_CASE("The formula that orders a plain group is not needed") {
  TestReport report;
  RDGroupAreaPair& group = report.addGroup(report.field("Customers.Name"));
  DSFieldManagerInterface run(report.fields());
  run.AddUsedField(group.GetGroupOptions().GetSpecifiedOrderFormula(),
                   {.withDependencies = true, .throughSummaries = true});
  REQUIRE(run.GetFormulaFieldCount() == 1);
  run.RemoveGroupOrderAndGridFields();
  CHECK(run.GetFormulaFieldCount() == 0);
  CHECK(namesIn(run, FieldKind::Database) == "Customers.Name");
}

TEST_CASE("Extra summaries stand behind the others, and end with the run") {
  TestReport report;
  RDFieldDefinition& amount = report.field("Orders.Amount");
  const FieldReference sum(nullptr, &report.summary(amount));
  RDSummaryFieldDefinition& count = report.summary(amount, 0, vrSTCount);
  const FieldReference extra = watch(count);
  {
    DSFieldManagerInterface run(report.fields());
    // The extra summary is added first, yet stands at index 1 behind the ordinary one. Passing
    // true leaves extras out, and an index past the end gives null.
    run.AddExtraSummary(count);
    run.AddUsedField(sum.get());
    CHECK(run.GetAllSummaryFieldCount() == 2);
    CHECK(run.GetAllSummaryFieldAt(1) == &count);
    CHECK(!run.GetAllSummaryFieldAt(1, true));
    CHECK(!run.GetAllSummaryFieldAt(2));
  }
  // The watching reference is empty once the run has gone, so the run took the extra summary with
  // it.
  CHECK(!extra);
  CHECK(!report.document().IsClosing());
}
