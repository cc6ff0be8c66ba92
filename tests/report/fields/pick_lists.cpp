/*
 * Checks the lists of fields offered to a user by building them from small reports and comparing
 * all item texts, joined into one string. Each test sets up its report first, then runs one or
 * more methods of the list builder under different options. Some checks depend on earlier steps in
 * the same test, as when a listing sorts the report's parameters or added tables change how the
 * next list looks.
 */
#include "report/fields/pick_lists.h"

#include "manager_tools.h"
#include "report/objects/field_object.h"

using namespace vr;

namespace {

// The texts of what `build` appends, each with a bar behind it.
template <class F>
std::string listed(TestReport& report, const FieldListOptions& options, F&& build) {
  // A new list and builder serve each call, so nothing carries over except what the builder
  // changes in the report. std::invoke lets `build` be a member function or a lambda, and the cast
  // drops whatever it returns. An item that is a single blank shows up as " |".
  FieldList list;
  FieldListBuilder builder(report.fields(), list, options);
  static_cast<void>(std::invoke(build, builder));
  std::string texts;
  for (const FieldListItem& item : list) texts += item.text + "|";
  return texts;
}

}  // namespace

TEST_CASE("Which of the report's fields are offered") {
  TestReport report;
  // These references keep the fields in use until the test ends. "Unused" and Orders.Id get none,
  // while Orders.Amount is reached through the formula "reads" and the running total.
  std::vector<FieldReference> uses;
  for (RDFieldDefinition* field : std::initializer_list<RDFieldDefinition*>{
           &report.field("Orders.Notes"), &report.addFormula("reads", "{Orders.Amount}"),
           &report.addFormula("Prints", "PageNumber"), &report.addFormula("early", "1"),
           report.conditional(kFlagAttribute, "true")})
    uses.emplace_back(nullptr, field);
  report.addFormula("Unused", "2");
  report.field("Orders.Id");
  addRunningTotal(report, "So far", report.field("Orders.Amount"))
      .GetResetCondition()
      .SetConditionKind(vrRTEvalNoCondition);
  addExpression(report, "Upper");

  // The formulas differ in when they can be evaluated: "early" is a constant, "reads" needs a
  // record and "Prints" needs a page. They were added in another order, so "early", "Prints",
  // "reads" shows sorting by name without regard to case. The conditional formula appears in no
  // case, and asking for unused fields brings in the formula "Unused" but not Orders.Id.
  const std::pair<FieldListOptions, const char*> cases[] = {
      {{}, "Orders.Amount|@early|@Prints|@reads|#So far|"},
      {{.restrict = true}, "Orders.Amount|@reads|"},
      {{.restrict = true, .allowBeforeReading = true}, "Orders.Amount|@early|@reads|"},
      {{.excludeWhilePrinting = true}, "Orders.Amount|@early|@reads|"},
      {{.memoAndBinary = true, .requireWhileReading = true}, "Orders.Notes|Orders.Amount|@reads|#So far|"},
      {{.indent = true, .bareNames = true, .unused = true, .sqlExpressions = true, .noRunningTotals = true},
       "\tOrders.Amount|\tearly|\tPrints|\treads|\tUnused|\tUpper|"},
  };
  for (auto& [options, texts] : cases)
    CHECK(listed(report, options, &FieldListBuilder::AppendReportFieldItems) ==
          "Report Fields:|" + std::string(texts));
  // The SQL expression is listed here although the default options leave it out of the list above.
  CHECK(listed(report, {}, &FieldListBuilder::BuildRecordFieldList) ==
        "Report Fields:|Orders.Amount|@reads|%Upper|");
}

TEST_CASE("Summaries stand under the pair that shows them") {
  TestReport report;
  RDGroupAreaPair& group = report.addGroup(report.field("Customers.Name"));
  RDSection& footer = *group.GetFooterArea().GetSection(0);
  RDFieldDefinition& amount = report.field("Orders.Amount");
  // Three objects in one footer, yet the list has a single line for the sum under the group's
  // heading.
  for (uint16_t level : {1, 1, 0})  // twice its own, and the report's
    footer.AddObject(std::make_unique<RDFieldObject>(&footer, &report.summary(amount, level), nullptr));
  CHECK(listed(report, {.indent = true}, &FieldListBuilder::AppendSummaryFieldItems) ==
        " |Group #1: Customers.Name - A:|Group #1: Customers.Name - A:\tSum of Orders.Amount|");
}

TEST_CASE("Listing parameters may sort them") {
  TestReport report;
  // Without parameters even the blank line and the heading are left out.
  CHECK(listed(report, {}, &FieldListBuilder::AppendParameterSection) == "");
  for (const char* name : {"b", "C", "A"}) report.addParameter(name, FieldType::Number);
  CHECK(listed(report, {}, &FieldListBuilder::AppendParameterSection) == " |Parameter Fields:|?b|?C|?A|");
  report.fields().sortParameters = true;
  // Sorting ignores case, or "C" would come before "b". It reorders the report's own parameters
  // and not just the list, which the next check relies on.
  CHECK(listed(report, {.bareNames = true}, &FieldListBuilder::AppendParameterFieldItems) == "A|b|C|");
  CHECK(namesIn(report.fields(), FieldKind::Parameter) == "?A ?b ?C");
}

TEST_CASE("Group names come before the special fields") {
  TestReport report;
  report.addGroup(report.field("Customers.Name"));
  const std::string texts =
      listed(report, {}, [](auto& builder) { builder.AppendSpecialFieldsSection(true); });
  // Only both ends are compared, so special fields may be added in between without a change here.
  CHECK(texts.starts_with(" |Group #1 Name: Customers.Name| |PageNumber|Total Page Count|Page N of M|"));
  CHECK(texts.ends_with("|Record Selection Formula|Group Selection Formula|"));
}

TEST_CASE("Tables with their columns") {
  TestReport report;
  auto customers = [](FieldListBuilder& builder) {
    must(builder.BuildFieldListForTable("Customers", false));
  };
  CHECK(listed(report, {.indent = true}, customers) ==
        "Report Fields:| |Database Fields:|-----Customers-----|\tId|\tName|\tCountry|");
  // A table that doesn't exist is no error: `must` accepts the result and only the heading is
  // listed.
  CHECK(listed(report, {}, [](auto& builder) { must(builder.BuildFieldListForTable("None", false)); }) ==
        "Report Fields:|");
  CHECK(listed(report, {}, &FieldListBuilder::BuildFieldListWithDatabase)
            .ends_with("Shipped|-----Customers-----|Id|Name|Country|"));
  // Collapsing is asked for, but with just Orders and Customers the columns are still listed. The
  // three tables added next make five, and then only the table names remain. The test doesn't fix
  // where between two and five this starts.
  CHECK(listed(report, {.memoAndBinary = true, .collapseTables = true}, &FieldListBuilder::BuildFieldList)
            .find("|Notes|Photo|") != std::string::npos);
  for (const char* table : {"A", "B", "C"}) report.database().add(table, "Id", FieldType::Int32s, {});
  CHECK(listed(report, {.collapseTables = true}, &FieldListBuilder::BuildFieldList) ==
        "-----Orders-----|-----Customers-----|-----A-----|-----B-----|-----C-----|");
}
