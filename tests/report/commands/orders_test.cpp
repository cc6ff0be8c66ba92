// The orders report, designed by commands alone and printed over SQLite.
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "model/IReport.h"
#include "output/print/pdf_pages.h"
#include "report/bands/areas.h"
#include "report/commands/fields/formula_commands.h"
#include "report/commands/fields/sort_records.h"
#include "report/commands/formats/font_commands.h"
#include "report/commands/formats/insert_field.h"
#include "report/commands/formats/look_commands.h"
#include "report/commands/groups/insert_summary.h"
#include "report/commands/objects/insert_text.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/document/report_template.h"
#include "report/fields/field_manager.h"
#include "support/orders_database.h"
#include "support/orders_report.h"
#include "support/test_report.h"
#include "text_ids.h"

namespace vr {
namespace {

using PrintedLines = std::vector<std::vector<std::string>>;

// Holds a report that is built through submitted commands alone, apart from its tables. So the
// history of the document covers the whole design, and undoing everything must leave an empty
// report.
class CommandedOrders {
 public:
  explicit CommandedOrders(const std::string& database)
      : document_(RDReportDocTemplate::GetInstance().CreateNewDocument()) {
    // The new document has to be set up before the tables go into its definition.
    REQUIRE(document_->OnNewDocument());
    addOrdersTables(definition().GetDatabaseDefinition(), {database}, {"Orders", "Customers"});
  }

  RDReportDocument& document() const { return *document_; }
  RDReportDefinition& definition() const { return *document_->GetReportDefinition(); }

  // The order counts: the formula must exist before @Amount is looked up, and the groups before
  // their totals. Any command that fails ends the test at once.
  void design() {
    submit<NewFormulaCommand>("Amount", FormulaText{"{Orders.Quantity} * {Orders.Price}"});
    const RDSortField byId(&field("Orders.Id"));
    const RDSortField* const sorts[] = {&byId};
    submit<SortRecordsCommand>(sorts);
    for (const char* name : {"Customers.Name", "Customers.Country"}) {
      const RDGroupOptions options(&field(name));
      submit<InsertGroupCommand>(NewGroup{.options = options, .insertNameField = true});
    }
    // The groups were inserted with the customer first. This lists the second pair before the
    // first, which makes the country the outer group at level 1 and the customer the inner one at
    // level 2.
    RDGroupAreaPair* const order[] = {definition().GetGroupAreaPair(1), definition().GetGroupAreaPair(0)};
    submit<ReorderGroupCommand>(order);

    // The fields are 2000 wide with 200 between them, so they begin at 200, 2400 and 4600. The
    // totals in addTotals() use the same positions and stand below their columns.
    int32_t left = 200;
    for (const char* name : {"Orders.Id", "Orders.Product", "@Amount"}) {
      submit<InsertFieldCommand>(field(name),
                                 FieldInsertion{.section = *definition().GetSection(AreaKind::Detail),
                                                .rect = {left, 0, left + 2000, 240},
                                                .font = font(),
                                                .withHeading = true});
      left += 2200;
    }
    // Level 0 is the whole report. This comes after the reordering, as the labels are chosen by
    // level and would otherwise name the wrong group.
    for (uint16_t level : {0, 1, 2}) addTotals(level);
  }

  // Prints to the given file and reads the lines back from it, so the comparison is with what is
  // on the pages and not with the report's own values.
  PrintedLines print(const std::string& pdf) const {
    choosePdf(definition(), pdf);
    PrintExportJob* job = nullptr;
    must(document_->GetPrintExportJob(job));
    const Variant missing;
    REQUIRE(job->PrintOut(Variant(false), missing, missing, missing, missing, IReport::iid) == S_OK);
    return linesOfPdf(pdf);
  }

 private:
  template <class Command, class... Arguments>
  void submit(Arguments&&... arguments) {
    must(document_->SubmitCommand(
        std::make_unique<Command>(*document_, std::forward<Arguments>(arguments)...)));
  }

  // Puts a label, a count of the orders and the total amount into the footer of one level, then
  // makes the amount bold and draws a line above it.
  void addTotals(uint16_t level) {
    static constexpr const char* kLabels[] = {"All", "Country", "Customer"};
    const RDSection& footer = *definition().GetAreaPairForLevel(level)->GetFooterArea().GetSections()[0];
    submit<InsertTextObjectCommand>(footer, Rect{200, 0, 2200, 240}, kLabels[level]);
    submit<InsertSummaryCommand>(textId::insertSummaryCaption,
                                 NewSummary{.field = field("Orders.Id"),
                                            .choice = {.operation = vrSTCount},
                                            .font = font(),
                                            .rect = {2400, 0, 4400, 240}},
                                 level);
    submit<InsertSummaryCommand>(
        textId::insertSummaryCaption,
        NewSummary{.field = field("@Amount"), .choice = {}, .font = font(), .rect = {4600, 0, 6600, 240}},
        level);
    // The summary just inserted is the last object of the footer, so nothing may be inserted
    // between that command and this line.
    const RDReportObject& sum = *footer.GetObjects()[footer.GetObjects().GetSize() - 1];
    // The mask names the bold bit alone; the rest of the font stays as it is.
    submit<ChangeFontCommand>(sum, FontCharFormat{.mask = CFM_BOLD, .weight = kBoldFontWeight});
    BorderValues border;
    border.topLineStyle = vrLSSingleLine;
    submit<ChangeAdornmentCommand>(sum, border);
  }

  // The error code and the result are checked separately, so a name that finds nothing stops the
  // test before the pointer is used.
  RDFieldDefinition& field(std::string_view name) const {
    RDFieldDefinition* found = nullptr;
    must(definition().GetFieldManager().FindFieldByName(name, found));
    REQUIRE(found);
    return *found;
  }
  FontKey font() const {
    return GetNewObjectFont(*definition().GetFontManager(), NewObjectFontSlot::Field)->GetKey();
  }

  Kept<RDReportDocument> document_;
};

// All lines but the headings and the orders themselves, which begin with their number.
std::vector<std::string> groupLines(const PrintedLines& pages) {
  std::vector<std::string> lines;
  for (const std::vector<std::string>& page : pages)
    for (std::string line : page) {
      // The cast matters, as isdigit must not get a negative value, which a char beyond ASCII can
      // have. The skipped heading line is the one that the fields brought with them.
      if (std::isdigit(uint8_t(line[0])) || line == "id product Amount") continue;
      // Brings the printed amounts into the form that the query writes: "$1,234.50" becomes
      // "1234.50".
      std::erase_if(line, [](char c) { return c == ',' || c == '$'; });
      lines.push_back(std::move(line));
    }
  return lines;
}

// Works out the expected lines with SQLite alone. The collation named report must be set on the
// database before the call, and the view is created here, so a second call on the same connection
// would fail.
std::vector<std::string> groupLinesOf(SqliteDatabase& database) {
  // Each price is rounded to whole cents before it is multiplied, so the sums are of integers and
  // exact.
  database.execute(
      "CREATE TEMP VIEW sold AS SELECT country, name, quantity * CAST(round(price * 100) AS INTEGER) AS "
      "cents "
      "  FROM orders JOIN customers ON customers.id = customer");
  // Splits the cents for printing: 123405 gives 1234 and 5, and the two digits of the format make
  // it 1234.05.
  const std::string totals = " || ' ' || count(*) || printf(' %d.%02d', sum(cents) / 100, sum(cents) % 100)";
  std::vector<std::string> lines;
  // The columns a, b and c exist for sorting. The grand total has a = 1 and comes last. Within a
  // country, b puts its name first (0), then the customers (1), then its total (2), and c puts a
  // customer's name before its total. The outer query leaves these columns out, so that row[0] is
  // the line.
  for (auto& row :
       database.query("SELECT line FROM ("
                      "            SELECT 0 AS a, country, 0 AS b, '' AS name, 0 AS c, country AS line FROM "
                      "sold GROUP BY country"
                      "  UNION ALL SELECT 0, country, 1, name, 0, name FROM sold GROUP BY country, name"
                      "  UNION ALL SELECT 0, country, 1, name, 1, 'Customer'" +
                      totals +
                      " FROM sold GROUP BY country, name"
                      "  UNION ALL SELECT 0, country, 2, '', 0, 'Country'" +
                      totals +
                      " FROM sold GROUP BY country"
                      "  UNION ALL SELECT 1, '', 0, '', 0, 'All'" +
                      totals +
                      " FROM sold"
                      ") ORDER BY a, country COLLATE report, b, name COLLATE report, c"))
    lines.push_back(row[0]);
  return lines;
}

}  // namespace

// Compares three printings: the fresh design with the totals of SQLite, then the report after
// everything was undone and redone, and at last the one saved and opened again, both with the
// first printing.
TEST_CASE(
    "a report that commands have designed prints the totals of SQLite, also when it was undone and redone") {
  TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, 300);
  CommandedOrders report(folder / "orders.db");
  report.design();
  const PrintedLines printed = report.print(folder / "first.pdf");
  // Takes the string comparison from the report itself, so both sides sort the names alike. It has
  // to be set before groupLinesOf() uses it.
  database.setReportCollation(report.definition().GetStringCompare());
  const std::vector<std::string> lines = groupLines(printed), expected = groupLinesOf(database);
  // The lines are compared before their number, so a failure shows the first line that differs and
  // not just two counts.
  for (size_t i = 0; i < std::min(lines.size(), expected.size()); ++i) REQUIRE(lines[i] == expected[i]);
  CHECK(lines.size() == expected.size());

  std::string name;
  while (report.document().GetUndoName(name)) must(report.document().Undo());
  CHECK(report.definition().GetNumberOfGroups() == 0);
  // No object may remain in any section, which also covers the headings that came with the fields.
  for (const RDSection* section : report.definition().GetSections()) CHECK(section->GetObjects().IsEmpty());
  while (report.document().GetRedoName(name)) must(report.document().Redo());
  CHECK(report.print(folder / "again.pdf") == printed);

  must(report.document().SaveToFile(folder / "orders.rpt", false));
  OpenReport(folder / "orders.rpt").printTo(folder / "opened.pdf");
  CHECK(linesOfPdf(folder / "opened.pdf") == printed);
}

}  // namespace vr
