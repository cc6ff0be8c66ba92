// The rows of field lists, over the tables Orders and Customers.
#include "designer/fields/database_items.h"
#include "designer/fields/report_field_item.h"
#include "framework/options/database_options.h"
#include "framework/options/options_store.h"
#include "support/test_report.h"

using namespace vr;

namespace {

std::string textsOf(const FieldItems& rows) {
  std::string texts;
  for (const auto& row : rows) texts += row->GetText() + "|";
  return texts;
}

}  // namespace

TEST_CASE("Listing a field counts a use, unless its kind stays without one") {
  TestReport report;
  RDFieldDefinition& amount = report.field("Orders.Amount");
  RDFieldDefinition& net = report.addFormula("Net", "{Orders.Amount} * 2");
  RDFieldDefinition& since = report.addParameter("Since", FieldType::Date);
  {
    const VReportFieldListItem column("Amount", &amount), formula("@Net", &net), parameter("?Since", &since);
    CHECK(amount.GetUseCount() == 1);
    const VReportFieldListItem copy(column);
    CHECK(amount.GetUseCount() == 2);
    CHECK(net.GetUseCount() + since.GetUseCount() == 0);
  }
  CHECK(amount.GetUseCount() == 0);

  VReportFieldListItem row("@Net", &net);
  report.fields().RemoveField(net);
  CHECK(!row.GetField());
  CHECK(row.GetValueType() == FieldType::Unknown);
}

TEST_CASE("A table's columns stand behind it, and go again") {
  TestReport report;
  FieldList list;
  REQUIRE(FieldListBuilder(report.fields(), list, {.collapseTables = true}).BuildFieldList() == 0);
  FieldItems rows;
  addFieldItems(rows, report.fields(), list);
  const std::string all = textsOf(rows);
  CHECK(all.ends_with("-----Customers-----|Id|Name|Country|"));

  // A column that the report uses is no exception.
  const int32_t customers = rows.GetSize() - 4;
  const FieldReference use(nullptr, rows[customers + 2]->GetField());
  int32_t change = 0;
  CHECK(rows[customers]->ToggleChildren(rows, customers, false, change) == 0);
  CHECK(change == -3);
  CHECK(textsOf(rows).ends_with("|-----Customers-----|"));
  CHECK(rows[0]->ToggleChildren(rows, 0, false, change) == 0);
  CHECK(textsOf(rows) == "-----Orders-----|-----Customers-----|");
  CHECK(ExpandAllTableItems(rows) == 0);
  CHECK(textsOf(rows).ends_with("-----Customers-----|\tId|\tName|\tCountry|"));
}
