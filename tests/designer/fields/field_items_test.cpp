// The rows of field lists, over the tables Orders and Customers.
#include "designer/fields/database_items.h"
#include "designer/fields/document_items.h"
#include "designer/fields/report_field_item.h"
#include "framework/options/database_options.h"
#include "framework/options/options_store.h"
#include "support/dictionary_maker.h"
#include "support/test_report.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

// Ends each text with a bar, so that tabs and blanks within a row show in the comparison.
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
    // The database column counts its row as a use, while the formula and the parameter stay at
    // zero.
    CHECK(amount.GetUseCount() == 1);
    // A copy holds a use of its own. Both are given back when the rows go out of scope, which
    // brings the count to zero again.
    const VReportFieldListItem copy(column);
    CHECK(amount.GetUseCount() == 2);
    CHECK(net.GetUseCount() + since.GetUseCount() == 0);
  }
  CHECK(amount.GetUseCount() == 0);

  VReportFieldListItem row("@Net", &net);
  // The row outlives its field, so it has to let go of the pointer: afterwards it has no field and
  // an unknown type, instead of a pointer to a removed one.
  report.fields().RemoveField(net);
  CHECK(!row.GetField());
  CHECK(row.GetValueType() == FieldType::Unknown);
}

TEST_CASE("A table's columns stand behind it, and go again") {
  TestReport report;
  FieldList list;
  // Although the option to collapse tables is set, the columns are in the list at first, as the
  // text below shows.
  REQUIRE(FieldListBuilder(report.fields(), list, {.collapseTables = true}).BuildFieldList() == 0);
  FieldItems rows;
  addFieldItems(rows, report.fields(), list);
  const std::string all = textsOf(rows);
  CHECK(all.ends_with("-----Customers-----|Id|Name|Country|"));

  // A column that the report uses is no exception.
  const int32_t customers = rows.GetSize() - 4;
  // The heading of Customers is the fourth row from the end, so two rows further stands Name,
  // which counts as used from here on.
  const FieldReference use(nullptr, rows[customers + 2]->GetField());
  int32_t change = 0;
  CHECK(rows[customers]->ToggleChildren(rows, customers, false, change) == 0);
  // Three rows went, the used one among them. The caller gets the change as a signed number, with
  // which it can correct its own row positions.
  CHECK(change == -3);
  CHECK(textsOf(rows).ends_with("|-----Customers-----|"));
  CHECK(rows[0]->ToggleChildren(rows, 0, false, change) == 0);
  CHECK(textsOf(rows) == "-----Orders-----|-----Customers-----|");
  // Opening puts a tab before the columns, which the rows of the original list did not have.
  CHECK(ExpandAllTableItems(rows) == 0);
  CHECK(textsOf(rows).ends_with("-----Customers-----|\tId|\tName|\tCountry|"));
}

TEST_CASE("A dictionary's table shows its fields, and is kept open meanwhile") {
  DictionaryMaker file;
  writeXBaseTable(file.folder / "people.dbf", {"ID N(4,0); NAME C(10)", {"1|Ann"}});
  file.addFile("people", file.folder / "people.dbf");
  file.addFormula("twice", "{people.ID} * 2");
  const auto catalog = file.writeAndOpen();
  DictDocument& document = catalog->GetMasterView().AsDocument();
  DictTable &people = document.GetTable(0), &formulas = document.GetFieldManager().GetFormulaTable();
  FieldItems rows;
  // The two rows stand for tables of different sorts: one of a physical file, and the one that
  // gathers the dictionary's formulas.
  for (DictTable* table : {&people, &formulas})
    rows.Add(std::make_unique<VDatabaseTableListItem>(document, table, table->GetName()));
  CHECK(rows[0]->IsChoosable());
  CHECK(!rows[1]->IsChoosable());

  // An open table keeps the fields of its physical one.
  const auto isOpen = [&] {
    // Loads the fields once more and releases them at once. What is left in the count afterwards
    // is held by someone else, namely the opened row, so the probe itself does not alter the
    // state.
    DBTableSource& physical = *people.GetPhysicalTable();
    REQUIRE(physical.LoadFieldsAndIndexes() == 0);
    return physical.ReleaseFieldsAndIndexes() > 0;
  };
  CHECK(!isOpen());
  int32_t change = 0;
  // Opening inserts the fields directly behind their table, in front of Formulas, and holds the
  // physical table's fields until the row is closed again.
  CHECK(rows[0]->ToggleChildren(rows, 0, true, change) == 0);
  CHECK(textsOf(rows) == "people|\tID|\tNAME|Formulas|");
  CHECK(isOpen());
  // Row 2 is the second field, as row 0 is the table. Its formula name carries the table, unlike
  // its text.
  CHECK(rows[2]->GetField()->GetFormulaName() == "people.NAME");
  CHECK(rows[2]->Clone()->GetField() == rows[2]->GetField());
  CHECK(rows[0]->ToggleChildren(rows, 0, true, change) == 0);
  CHECK(textsOf(rows) == "people|Formulas|");
  CHECK(!isOpen());
}

TEST_CASE("Which rows a group can be made of") {
  TestReport report;
  RDFormulaFieldDefinition& idle = report.addFormula("Idle", "1");
  RDFormulaFieldDefinition& used = report.addFormula("Used", "1");
  // The two formulas differ in this use alone, which is what makes one of them fit for a group.
  const FieldReference use(nullptr, &used);
  const std::pair<RDFieldDefinition*, bool> cases[] = {
      {&report.field("Orders.Amount"), true},
      {&report.field("Orders.Notes"), false},
      {&idle, false},
      {&used, true},
      {&report.addParameter("Since", FieldType::Date), false},
  };
  for (auto& [field, groupable] : cases)
    CHECK(VReportFieldListItem(field->GetFormulaName(), field).IsGroupable() == groupable);

  VDBFieldItem column(report.fields(), "Shipped",
                      {.tableAlias = "Orders", .name = "Shipped", .type = FieldType::Date});
  // Counted before the question, because a row for a column could make the report take that column
  // in. Asking whether it is groupable must not do so.
  const size_t known = report.fields().GetFields(FieldKind::Database).size();
  CHECK(column.IsGroupable());
  CHECK(report.fields().GetFields(FieldKind::Database).size() == known);
}

TEST_CASE("A column goes by its name, its description or both, as the user has chosen") {
  TestReport report;
  const DBColumnInfo info = {.tableAlias = "Orders", .name = "CustName", .description = "Customer name"};
  // The second column has no description, so it shows its name under every setting, without empty
  // brackets.
  VDBFieldItem described(report.fields(), "CustName", info), plain(report.fields(), "Id", {.name = "Id"});
  for (const auto& [shown, text] :
       {std::pair{0, "CustName"}, {1, "Customer name"}, {2, "CustName [Customer name]"}}) {
    GetDatabaseOptions().DisplayDBFieldBy = int16_t(shown);
    CHECK(described.GetDisplayText(false) == text);
    CHECK(plain.GetDisplayText(false) == "Id");
  }
  // The loop has left the setting at 2, yet a chosen field still goes by its table and name.
  CHECK(VChosenFieldItem(report.field("Orders.Id")).GetDisplayText(false) == "Orders.Id");
  // Discards the options, so that the setting changed here does not reach later tests.
  FreeOptions();
}
