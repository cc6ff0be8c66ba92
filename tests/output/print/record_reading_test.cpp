// What clients read of a report without its pages: rows, and the query that brings them.
#include "database/access/database_dialogs.h"
#include "database/definition/database_definition.h"
#include "engine/servers/server_report.h"
#include "framework/app/module_app.h"
#include "framework/base/variant.h"
#include "framework/objects/automation_error.h"
#include "model/IReport.h"
#include "output/formatting/book.h"
#include "output/print/print_export_job.h"
#include "output/print/viewed.h"
#include "platform/com/safe_array.h"
#include "platform/window/script.h"
#include "report/fields/field_names.h"
#include "report/fields/running_total.h"
#include "report/objects/drawing_object.h"
#include "report/sources/parameters.h"
#include "report/sources/prompting_value.h"
#include "support/folder.h"
#include "support/orders_pages.h"
#include "support/postgres_server.h"

using namespace vr;

namespace {

const GUID& kReader = IReport::iid;

// The tests call this again for each use and then read the state that an earlier call's run has
// left. They rely on the document handing out the same job each time.
PrintExportJob& jobOf(const TestReport& report) {
  PrintExportJob* job = nullptr;
  must(report.document().GetPrintExportJob(job));
  return *job;
}

// Reads a portion of rows as it is constructed. The number wanted goes in as count and comes back
// as the number of rows found, so a test can compare the two. Rows are numbered from 1.
struct Rowset {
  Rowset(PrintExportJob& job, int32_t start, int32_t wanted, std::vector<RDFieldDefinition*> fields)
      : count(wanted) {
    status = job.GetNextRows(start, count, &rows, fields, kReader);
  }
  // Dimensions are numbered from 1, rows first and columns second. The indexes within them start
  // at 0, so the length is the upper bound plus one.
  int32_t length(uint32_t dimension) const {
    int32_t last = 0;
    REQUIRE(SafeArrayGetUBound(rows.parray, dimension, &last) == S_OK);
    return last + 1;
  }
  Variant at(int32_t row, int32_t column) const {
    const int32_t place[] = {row, column};
    Variant item;
    REQUIRE(SafeArrayGetElement(rows.parray, place, &item) == S_OK);
    return item;
  }
  // Goes up to count, not to the length of the array, which may have unfilled rows at its end.
  std::string column(int32_t index) const {
    std::string words;
    for (int32_t row = 0; row < count; ++row) words += (row ? " " : "") + VariantToString(at(row, index));
    return words;
  }

  HRESULT status;
  int32_t count;
  Variant rows;
};

}  // namespace

TEST_CASE("A client gets as many rows as there are") {
  Book book;
  book.fillTables();
  RDFieldDefinition& item = book.report.field("T.Item");
  // The book has eight records: a1 to a3, b1 to b4 and c1. A start of 0 counts as 1, and a start
  // beyond the end gives no rows but no error either. Without group B, c1 is row 4, so two rows
  // from 3 are a3 and c1, and nothing is left from row 5.
  const struct {
    int32_t start, wanted;
    const char* items;
    const char* groupSelection = "";
  } cases[] = {
      {1, 3, "a1 a2 a3"},
      {0, 2, "a1 a2"},
      {4, 2, "b1 b2"},
      {7, 10, "b4 c1"},
      {9, 10, ""},
      {100, 1, ""},
      {1, 0, ""},
      {3, 2, "a3 c1", "{T.Group} <> 'B'"},  // They count as they are shown.
      {5, 2, "", "{T.Group} <> 'B'"},
  };
  for (auto& c : cases) {
    CAPTURE(c.start);
    RDReportDefinition& report = book.report.definition();
    must(report.SetSelectionFormula(*report.GetGroupSelectionFormula(), c.groupSelection, FLSyntax::Vantrel));
    const Rowset rowset(jobOf(book.report), c.start, c.wanted, {&item});
    REQUIRE(rowset.status == S_OK);
    CHECK(rowset.column(0) == c.items);
    // The array has room for all the rows that were asked for, even when fewer are found: from row
    // 7, ten are wanted and two are filled.
    CHECK(rowset.length(1) == c.wanted);
    CHECK(jobOf(book.report).GetState() == vrPrintingCompleted);
    CHECK_FALSE(book.report.document().IsPrintFormatting());
  }
  CHECK(Rowset(jobOf(book.report), 1, -1, {&item}).status == E_INVALIDARG);
}

TEST_CASE("A report without records has no rows") {
  Book book(std::vector<std::string>{});
  book.fillTables();
  const Rowset rowset(jobOf(book.report), 1, 10, {&book.report.field("T.Item")});
  CHECK(rowset.status == S_OK);
  CHECK(rowset.count == 0);
}

TEST_CASE("Rows hold the used fields, then the used formulas") {
  Book book;
  book.fillTables();
  TestReport& report = book.report;
  report.addFormula("Unused", "1");
  book.show(book.details(), report.addFormula("Twice", "{T.Amount} * 2"));
  // The two fields come first in the order given, here Notes before Item. The three formulas of
  // the book and Twice follow, which makes six columns with Twice at index 5. The formula that is
  // not shown gets no column.
  const Rowset rowset(jobOf(report), 2, 2, {&report.field("T.Notes"), &report.field("T.Item")});
  REQUIRE(rowset.status == S_OK);
  CHECK(rowset.length(2) == 6);  // The book shows three formulas of its own.
  // A field without a value arrives as an empty Variant.
  CHECK(rowset.at(0, 0).vt == VT_EMPTY);
  CHECK(rowset.column(1) == "a2 a3");
  CHECK(rowset.at(0, 5).vt == VT_R8);
  // The second row is a3 with the amount 3, doubled to 6.
  CHECK(VariantToDouble(rowset.at(1, 5)) == 6);
}

TEST_CASE("Rows that are read in portions have the numbers of their groups, also behind a change") {
  Book book;
  book.fillTables();
  TestReport& report = book.report;
  RDFormulaFieldDefinition& number = report.addFormula("WhichGroup", "ToText (GroupNumber, 0)");
  book.show(book.details(), number);
  // The first three cases go forward, each from where the last one ended, and the fourth goes
  // back. Without group B, group C becomes the second, so c1 must change its number from 3 to 2.
  const struct {
    int32_t start, wanted;
    std::string items, groups;
    const char* groupSelection = "";
  } cases[] = {
      {4, 1, "b1", "2"},
      {5, 2, "b2 b3", "2 2"},
      {7, 9, "b4 c1", "2 3"},
      {2, 2, "a2 a3", "1 1"},
      {4, 2, "c1", "2", "{T.Group} <> 'B'"},
      {1, 3, "a1 a2 a3", "1 1 1", "{T.Group} <> 'B'"},
      {4, 2, "c1", "2", "{T.Group} <> 'B'"},
  };
  for (auto& c : cases) {
    CAPTURE(c.items);
    RDReportDefinition& design = report.definition();
    // The selection is set only when it differs. Setting it and discarding the pages and states
    // for each case would make each portion start afresh, and nothing would be tested about going
    // on from the one before.
    if (design.GetGroupSelectionFormula()->GetFormulaText() != c.groupSelection) {
      must(design.SetSelectionFormula(*design.GetGroupSelectionFormula(), c.groupSelection,
                                      FLSyntax::Vantrel));
      report.document().DiscardFormattedPages({.alsoStates = true});
    }
    const Rowset rowset(jobOf(report), c.start, c.wanted, {&report.field("T.Item"), &number});
    CHECK(rowset.column(0) == c.items);
    CHECK(rowset.column(1) == c.groups);
  }
}

TEST_CASE("Rows have the running totals that the report shows beside them") {
  Book book;
  book.fillTables();
  RDRunningTotalFieldDefinition* total = nullptr;
  must(book.report.fields().GetRunningTotalField({&book.report.field("T.Amount")}, "So far",
                                                 makeRef<RDRunningTotalCondition>(),
                                                 makeRef<RDRunningTotalCondition>(), total));
  book.show(book.details(), *total);
  // The amounts run from 1 to 8. The third row has 1 + 2 + 3 = 6, and the fifth, read in the next
  // portion, has 15, so the rows of the first portion are still counted in it.
  CHECK(VariantToDouble(Rowset(jobOf(book.report), 1, 3, {total}).at(2, 0)) == 6);
  CHECK(VariantToDouble(Rowset(jobOf(book.report), 4, 2, {total}).at(1, 0)) == 15);
}

TEST_CASE("Formulas that count go on from portion to portion, and see the rows that are passed over") {
  Book book;
  book.fillTables();
  RDFormulaFieldDefinition& count = book.report.addFormula(
      "Counted", "WhilePrintingRecords; NumberVar seen; seen := seen + 1; ToText (seen, 0)");
  book.show(book.details(), count);
  // The variable must grow by one for each record, wanted or not. Going from row 5 to row 8 passes
  // over two rows, and the count there is still 8. Going back to row 2 must start the count again,
  // or it would go on from 8.
  const struct {
    int32_t start, wanted;
    const char* counts;
  } cases[] = {{1, 2, "1 2"}, {3, 3, "3 4 5"}, {8, 1, "8"}, {2, 2, "2 3"}, {4, 1, "4"}};
  for (auto& c : cases) {
    CAPTURE(c.start);
    CHECK(Rowset(jobOf(book.report), c.start, c.wanted, {&count}).column(0) == c.counts);
  }
}

TEST_CASE("Rows are the records also where a server forms the groups, and pages look the same then") {
  for (BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    const SampleDatabase shop(backEnd, R"(
      CREATE TABLE goods(id int, shelf int, price int);
      INSERT INTO goods VALUES (1, 20, 5), (2, 10, 6), (3, 20, 7), (4, 30, 8);)");
    LinkedReport report;
    addTable(report.tables, shop, "goods");
    RDFieldDefinition& id = report.show("goods.id");
    report.addGroup(report.field("goods.shelf"));
    report.show(report.summary(report.field("goods.price"), 1), &report.footer(1));
    // The details are hidden, so the page needs no more than the groups and their sums. That the
    // server does deliver groups then is checked after the first page.
    report.details().GetArea()->GetOptions().edit().hideForDrillDown = true;
    report.definition().SetPerformGroupingOnServer(true);
    RDSection& header = *report.definition().GetAreaPairForLevel(1)->GetHeaderArea().GetSections()[0];
    // The line runs from the group header into the details. Its height is part of what page()
    // returns, so a change in the layout shows even if the words stay the same.
    header.AddObject(
        std::make_unique<RDLineObject>(DrawingSpan{&header, {}, &report.details(), {0, 100}}, DrawingPen{}));
    PrintExportJob& job = jobOf(report);
    // Renders the first page and describes it by its words and the heights of its lines, which is
    // enough to compare it before and after rows are read.
    const auto page = [&] {
      Variant bytes;
      CHECK(job.RenderEPF({}, "", 1, &bytes, kReader) == S_OK);
      PageContent content;
      must(readPage(::bytesOf(bytes), content));
      std::string shown = wordsOn(content.sections);
      for (const DrawnShape& line : content.lines) shown += " " + std::to_string(line.rect.height());
      return shown;
    };
    const std::string groups = page();
    REQUIRE(report.definition().GetDatabaseDefinition().DeliversGroups());

    // With the table gone, rows cannot be had, because the groups at hand do not contain them and
    // a new query is needed. The page must still come out as before, so the failed attempt may not
    // have cost the report its groups.
    shop.execute("ALTER TABLE goods RENAME TO gone");
    CHECK(Rowset(job, 1, 10, {&id}).status == E_FAIL);
    DialogScript::failures();  // The driver's own message.
    CHECK(page() == groups);
    shop.execute("ALTER TABLE gone RENAME TO goods");
    const Rowset rowset(job, 2, 10, {&id});
    // The four goods are sorted by shelf: id 2 on 10, ids 1 and 3 on 20, id 4 on 30. From the
    // second row on there are three, and the first of them is id 1.
    CHECK(rowset.count == 3);
    CHECK(VariantToDouble(rowset.at(0, 0)) == 1);
    CHECK(page() == groups);
    // Reading single records must not leave the report's own setting for grouping switched off.
    CHECK(report.definition().GetPerformGroupingOnServer());
  }
}

TEST_CASE("Values arrive in the types of clients") {
  const auto of = [](auto value) {
    return ValueBytes::Of(value);
  };
  const int32_t day = QMDateToDayNumber(2001, 2, 28), noon = 12 * 3600;
  // A value goes into a type that can hold its whole range: unsigned 16 bits need VT_I4, and
  // 3,000,000,000 is too large for that, so unsigned 32 bits arrive as VT_R8. Number and Currency
  // are stored in hundredths, so 1999 arrives as 19.99. True is -1, as is usual in COM. A date is
  // a count of days with the time as a fraction, so noon is 0.5.
  const struct {
    FieldType type;
    ValueBytes value;
    VarType arrives;
    double number = 0;
  } cases[] = {
      {FieldType::Int8u, of(uint8_t(200)), VT_UI1, 200},
      {FieldType::Int8s, of(int8_t(-5)), VT_I2, -5},
      {FieldType::Int16s, of(int16_t(-300)), VT_I2, -300},
      {FieldType::Int16u, of(uint16_t(40000)), VT_I4, 40000},
      {FieldType::Int32s, of(int32_t(70000)), VT_I4, 70000},
      {FieldType::Int32u, of(uint32_t(3000000000)), VT_R8, 3e9},
      {FieldType::Number, of(1999.0), VT_R8, 19.99},
      {FieldType::Currency, of(1234.0), VT_R8, 12.34},
      {FieldType::Boolean, of(int16_t(1)), VT_BOOL, -1},
      {FieldType::Date, of(day), VT_DATE, double(day - 2415018)},
      {FieldType::Time, of(noon), VT_DATE, 0.5},
      {FieldType::DateTime, of(DateTime{day, noon}), VT_DATE, day - 2415018 + 0.5},
      {FieldType::String, ValueBytes::OfText("12"), VT_BSTR, 12},
      {FieldType::Number, {}, VT_EMPTY},
  };
  std::vector<DBColumnInfo> columns;
  std::vector<ValueBytes> row;
  for (auto& c : cases) {
    // The column's name uses the size of row before the value is added, so C0 is the first and
    // names and values stay in step.
    columns.push_back({"T", "C" + std::to_string(row.size()), c.type,
                       uint16_t(c.type == FieldType::String ? 9 : FixedSizeOf(c.type))});
    row.push_back(c.value);
  }
  TestReport report;
  report.database().setColumns(makeRows(columns, {row}));
  // These references keep the fields in use while the rows are set and read. Declared after the
  // report, they are released before it.
  std::vector<FieldReference> uses;
  std::vector<RDFieldDefinition*> fields;
  for (auto& column : columns) {
    fields.push_back(&report.field("T." + column.name));
    uses.emplace_back(nullptr, fields.back());
  }
  report.database().setRows(makeRows(columns, {row}));
  const Rowset rowset(jobOf(report), 1, 1, fields);
  REQUIRE(rowset.count == 1);
  for (int32_t i = 0; i < int32_t(fields.size()); ++i) {
    CAPTURE(i);
    const Variant item = rowset.at(0, i);
    CHECK(item.vt == cases[i].arrives);
    // Each value is converted to a double, so that one comparison serves all types: the text "12"
    // becomes 12, and an empty Variant becomes 0.
    Variant number;
    CHECK(VariantChangeType(&number, &item, 0, VT_R8) == S_OK);
    CHECK(number.dblVal == cases[i].number);
  }
}

TEST_CASE("Records are read once, until their data are discarded") {
  Book book;
  book.fillTables();
  PrintExportJob& job = jobOf(book.report);
  const auto firstItem = [&] {
    return Rowset(job, 1, 1, {&book.report.field("T.Item")}).column(0);
  };
  CHECK(job.ReadRecords(kReader) == S_OK);
  CHECK(job.GetState() == vrPrintingCompleted);
  // Reading alone counts the records as read and selected, but none as printed.
  CHECK((job.GetRecordsRead() == 8 && job.GetRecordsSelected() == 8 && job.GetRecordsPrinted() == 0));

  // The table now has a single other row. A plain ReadRecords keeps the data it has and still
  // gives a1. Only the call with true as its second argument discards them and finds z1.
  book.report.database().setRows(makeRows({{"T", "Group", FieldType::String, 2},
                                           {"T", "Item", FieldType::String, 9},
                                           {"T", "Amount", FieldType::Int32s, 4},
                                           {"T", "Notes", FieldType::PersistentMemo, 255}},
                                          {{ValueBytes::OfText("Z"), ValueBytes::OfText("z1"), {}, {}}}));
  CHECK(job.ReadRecords(kReader) == S_OK);
  CHECK(firstItem() == "a1");
  CHECK(job.ReadRecords(kReader, true) == S_OK);
  CHECK(job.GetRecordsRead() == 1);
  CHECK(firstItem() == "z1");
}

TEST_CASE("Values of parameters are asked for once, until the data are discarded") {
  // Stands in for the dialogs of the database while the test runs. It counts how often values are
  // asked for and returns whatever answer the test has set, without entering a value.
  struct Asked : Book, DatabaseDialogs {
    ~Asked() override { SetDatabaseDialogs(before); }
    ErrorCode EnterParameterValues(const std::vector<DSPromptingVarValue*>&) override {
      ++times;
      return answer;
    }
    int times = 0;
    ErrorCode answer{};
    // Installs this object and keeps the dialogs that were there, which the destructor puts back.
    // As the last member, it is initialised when times and answer are ready.
    DatabaseDialogs* const before = SetDatabaseDialogs(this);
  } book;
  // The parameter has to be shown, since the report then needs its value.
  book.show(book.details(), book.report.addParameter("Least", FieldType::Number));
  book.fillTables();
  PrintExportJob& job = jobOf(book.report);
  // Counts from 0 for each reading. The status is left aside, because the tests look at the state
  // of the job instead.
  const auto timesAsked = [&] {
    book.times = 0;
    static_cast<void>(job.ReadRecords(kReader));
    return book.times;
  };
  // A reading with the prompting switched off does not count as having asked: the user is still
  // asked once when it is switched on.
  job.parameterPrompting = false;
  CHECK(timesAsked() == 0);
  job.parameterPrompting = true;
  CHECK(timesAsked() == 1);
  CHECK(timesAsked() == 0);
  job.DiscardSavedData();
  // After a cancel the user is not asked a second time for the same data. The first run ends as
  // cancelled, the next as failed.
  book.answer = QMSetError(error::userCancelled);
  CHECK(timesAsked() == 1);
  CHECK(job.GetState() == vrPrintingCancelled);
  CHECK(timesAsked() == 0);
  CHECK(job.GetState() == vrPrintingFailed);  // The value is still missing.
  job.DiscardSavedData();
  DSReportParameters* given = nullptr;
  // Fetching the values creates them before any run. That must not pass for an answer, so the next
  // run still asks once.
  must(job.GetCurrentParameters(given));  // A client looks at the values before the run.
  CHECK(timesAsked() == 1);
  CHECK(timesAsked() == 0);
  CHECK(job.GetState() == vrPrintingFailed);
  job.DiscardSavedData();
  book.answer = 0;
  CHECK(timesAsked() == 1);
  CHECK(job.GetState() == vrPrintingCompleted);

  // The main report's values have been dealt with by now. A subreport that is added later brings a
  // parameter of its own, for which the user is asked once more, and again only once.
  RDReportDefinition& later = addSubreport(book.report.document());
  RDPromptingVarFieldDefinition* parameter = nullptr;
  must(later.GetFieldManager().AddParameterField("Most", FieldType::Number, {}, parameter));
  book.show(*later.GetSection(AreaKind::Detail), *parameter);
  book.answer = QMSetError(error::userCancelled);
  CHECK(timesAsked() == 1);
  CHECK(timesAsked() == 0);
  CHECK(job.GetState() == vrPrintingFailed);
}

TEST_CASE("A report selects by the present value of a server's variable") {
  Book book;
  RDPromptingVarFieldDefinition& item =
      book.report.addParameter("Item", FieldType::String, {.defaults = {{ValueBytes::OfText("a1")}}});
  must(book.report.definition().SetSelectionFormula(*book.report.definition().GetRecordSelectionFormula(),
                                                    "{T.Item} = {?Item}", FLSyntax::Vantrel));
  book.fillTables();
  PrintExportJob& job = jobOf(book.report);
  const auto selected = [&] {
    return Rowset(job, 1, 9, {&book.report.field("T.Item")}).column(0);
  };
  DSReportParameters* given = nullptr;
  // A client gives the parameter the value b2, which takes precedence over the default a1.
  must(job.GetCurrentParameters(given));
  given->Find(book.report.document())
      ->SetValue(std::make_unique<DSPromptingVarValue>(item, ValueBytes::OfText("b2").data()));
  CHECK(selected() == "b2");
  RenameParameterField(book.report.definition(), item, "&Item");  // That makes it a variable.
  // As a variable, it no longer uses the value that the client gave, but its first default value.
  CHECK(selected() == "a1");
  // Nothing is discarded by hand here: a changed variable alone must lead to a new selection.
  item.SetNthDefaultValue(0, ValueBytes::OfText("c1"));
  CHECK(selected() == "c1");
}

TEST_CASE("A report whose records cannot be read gives no rows, and is ready again") {
  Book book;
  book.fillTables();
  PrintExportJob& job = jobOf(book.report);
  // The result is left aside, as the tests judge by what the next reading does.
  const auto selection = [&](const char* text) {
    RDReportDefinition& report = book.report.definition();
    static_cast<void>(
        report.SetSelectionFormula(*report.GetRecordSelectionFormula(), text, FLSyntax::Vantrel));
  };
  // The amount of a3 is 3, so the formula divides by zero there and the reading fails partway.
  selection("1 / ({T.Amount} - 3) > 0");
  const Rowset none(job, 1, 1, {&book.report.field("T.Item")});
  CHECK(none.status == E_FAIL);
  // On failure the count that went in as 1 comes back as 0, and no array is made.
  CHECK((none.count == 0 && none.rows.vt == VT_EMPTY));
  CHECK(job.ReadRecords(kReader) != S_OK);
  CHECK(job.GetState() == vrPrintingFailed);
  CHECK_FALSE(book.report.document().IsPrintFormatting());
  // Taking the faulty formula away is enough; the same job reads again without being reset.
  selection("");
  CHECK(Rowset(job, 1, 1, {&book.report.field("T.Item")}).column(0) == "a1");
}

TEST_CASE("Who cancels a run that needs all records is asked nothing, and the next one reads all") {
  struct App : QMModuleApp {
    std::function<void()> idle;
    bool OnIdle(int32_t) override {
      if (idle) idle();
      return false;
    }
  } app;
  Book book;
  book.fillTables();
  TestFolder folder;
  choosePdf(book.report.definition(), folder / "book.pdf");
  PrintExportJob& job = jobOf(book.report);
  RDFieldDefinition& item = book.report.field("T.Item");
  // Cancels each time a run gives up idle time, thus also in the middle of reading.
  app.idle = [&] {
    job.CancelPrinting();
  };
  // The three calls report the same cancel differently: ReadRecords by its own error status, the
  // rows by E_FAIL with a failed job, and PrintOut by the state of a cancelled one.
  CHECK(job.ReadRecords(kReader) == automationStatus(30511));
  CHECK(Rowset(job, 1, 10, {&item}).status == E_FAIL);
  CHECK(job.GetState() == vrPrintingFailed);
  const Variant none;
  static_cast<void>(job.PrintOut(Variant(false), none, none, none, none, kReader));
  CHECK(job.GetState() == vrPrintingCancelled);
  CHECK(DialogScript::failures() == "");
  CHECK_FALSE(book.report.document().IsPrintFormatting());
  app.idle = nullptr;
  // The records that were read before the cancel must not pass for the whole: the next run finds
  // all eight, and rows 7 and 8 are b4 and c1.
  CHECK(Rowset(job, 7, 10, {&item}).column(0) == "b4 c1");
  CHECK(job.GetRecordsRead() == 8);
}

// Leaves the report with its first record only. The listener cancels the source as soon as a count
// of records is reported. It gets the source after prepareSource, which sets that up, and before
// the reading starts. The cancelled reading itself is no failure.
static void readFirstRecord(GoodsReport& report) {  // as a viewer who cancels then
  struct : DSReadProgressListener {
    void OnRecordCount(uint32_t) override { source->SetCancelled(true, CancelScope::WithChildren); }
    DSDataSourceBase* source = nullptr;
  } cancelling;
  must(prepareSource(report.document(), report.source));
  cancelling.source = report.source.get();
  must(report.source->ReadAllRecords(&cancelling));
}

// Returns the words on the first page, which show how many records the report has at that moment.
static std::string firstPageOf(PrintExportJob& job) {
  Variant page;
  REQUIRE(job.RenderEPF({}, "", 1, &page, kReader) == S_OK);
  return wordsOfStream(page);
}

TEST_CASE("After a viewer's reading was cancelled, a program reads all records, and pages show them") {
  // Each way of asking for everything gets a report of its own, since the first one would already
  // complete the data for the others.
  for (const std::string wanted : {"records", "rows", "pages"}) {
    CAPTURE(wanted);
    GoodsReport report(BackEnd::Sqlite);
    readFirstRecord(report);
    PrintExportJob& job = jobOf(report);
    CHECK(firstPageOf(job) == "1.00");
    // Showing a page makes do with the one record and does not fetch the rest.
    CHECK_FALSE(job.HasAllRecords());
    uint32_t pages = 0;
    if (wanted == "records") CHECK(job.ReadRecords(kReader) == S_OK);
    if (wanted == "rows") CHECK(Rowset(job, 1, 20, {&report.field("goods.id")}).count == 10);
    if (wanted == "pages") CHECK(job.GetNumberOfPages(pages, kReader) == S_OK);
    CHECK(job.HasAllRecords());
    CHECK(job.GetRecordsRead() == 10);
    CHECK(firstPageOf(job) == "1.00 2.00 3.00 4.00 5.00 6.00 7.00 8.00 9.00 10.00");
  }
}

TEST_CASE("After a viewer's reading was cancelled, a file has all that another selection finds, or nothing") {
  const SampleDatabase& database = goodsOn(BackEnd::Sqlite);
  // In the first round the table can be read again, and the file gets the data. In the second it
  // has been renamed, so the reading fails and the file must be saved without data rather than
  // with a part of them.
  for (const bool isAway : {false, true}) {
    CAPTURE(isAway);
    const TestFolder folder;
    GoodsReport report(BackEnd::Sqlite);
    const auto select = [&](const char* text) {
      RDReportDefinition& design = report.definition();
      must(design.SetSelectionFormula(*design.GetRecordSelectionFormula(), text, FLSyntax::Vantrel));
    };
    select("{goods.id} < 5");
    readFirstRecord(report);
    CHECK(firstPageOf(jobOf(report)) == "1.00");
    // The data at hand come from the old selection and are also incomplete, so they cannot serve
    // the new one.
    select("{goods.id} < 9");
    if (isAway) database.execute("ALTER TABLE goods RENAME TO away");
    report.document().SetSaveDataWithReport(true);
    // The answers are queued before the saving, which asks its questions while it runs. The
    // message about the missing table is expected only in the second round.
    DialogScript::answer(
        "The saved data of this report are not complete. Do you want to read all the data before the report "
        "is saved?",
        IDYES);
    if (isAway) DialogScript::answer("The table \"goods\" does not exist.", IDOK);
    const ErrorCode failure = report.document().SaveDocumentFile(folder / "goods.rpt");
    // The table gets its name back before the outcome is checked, so that a failure here does not
    // leave the database without it.
    if (isAway) database.execute("ALTER TABLE away RENAME TO goods");
    must(failure);
    // After a failed reading the file is still written, but it must not claim to have data. The
    // open report then reads all eight records from the restored table.
    CHECK(OpenReport(folder / "goods.rpt").document().HasSavedData(true) == !isAway);
    CHECK(firstPageOf(jobOf(report)) == "1.00 2.00 3.00 4.00 5.00 6.00 7.00 8.00");
  }
}

TEST_CASE("A client reads the query, and changes it") {
  TestFolder folder;
  OpenReport report = ordersReport(folder / "orders", 50);
  PrintExportJob& job = report.job();
  RDReportDefinition& design = *report.document().GetReportDefinition();
  must(design.SetSelectionFormula(*design.GetRecordSelectionFormula(), "{orders.quantity} > 1",
                                  FLSyntax::Vantrel));
  REQUIRE(job.ReadRecords(kReader) == S_OK);
  const uint32_t before = job.GetRecordsSelected();
  // Some records must fall to the selection, or the query's condition would show no effect. There
  // must also be more than 3, so that the edited query at the end gives a different number.
  CHECK((before > 3 && before < 50));

  report.document().SetModified(false);
  std::string text;
  // With an empty text the call fetches the query; with any other it sets it. Fetching must not
  // mark the document as modified.
  REQUIRE(job.GetSQLQueryString(kReader, text) == S_OK);
  CAPTURE(text);
  const size_t where = text.find(R"("Orders"."quantity" > 1)"), order = text.find(" ORDER BY");
  REQUIRE((where < order && order != text.npos));
  CHECK_FALSE(report.document().IsModified());
  CHECK(job.ReadRecords(kReader) == S_OK);
  CHECK(job.GetRecordsSelected() == before);

  // Works on a copy, so that text keeps the valid query. The extra condition goes before ORDER BY
  // and names a column that does not exist, so the database refuses it. The report must then keep
  // the query it had.
  std::string refused = std::string(text).insert(order, " AND nothing = 1");
  DialogScript::answer("near \"nothing\": syntax error", IDOK);
  CHECK(job.GetSQLQueryString(kReader, refused) != S_OK);
  CHECK(DialogScript::failures() == "");
  CHECK(job.GetState() == vrPrintingFailed);
  CHECK(job.ReadRecords(kReader) == S_OK);
  CHECK(job.GetRecordsSelected() == before);

  // Replaces everything between the start of the condition and ORDER BY. The selection formula had
  // been sent as that condition, so it must become empty, or the report would go on filtering by
  // the quantity as well.
  text.replace(where, order - where, R"("Orders"."id" <= 3)");
  CHECK(job.GetSQLQueryString(kReader, text) == S_OK);
  CHECK(report.document().IsModified());
  CHECK(design.GetRecordSelectionFormula()->GetFormulaText() == "");
  CHECK(job.ReadRecords(kReader) == S_OK);
  CHECK(job.GetRecordsSelected() == 3);
}

TEST_CASE("An edited query replaces only those conditions of the selection that it held") {
  TestFolder folder;
  OpenReport report = ordersReport(folder / "orders", 50);
  PrintExportJob& job = report.job();
  RDReportDefinition& design = *report.document().GetReportDefinition();
  must(design.SetSelectionFormula(*design.GetRecordSelectionFormula(),
                                  "{orders.id} > 3 and Remainder ({orders.id}, 2) = 0 and {orders.id} < 40",
                                  FLSyntax::Vantrel));
  std::string text;
  REQUIRE(job.GetSQLQueryString(kReader, text) == S_OK);
  const size_t where = text.find(" WHERE "), order = text.find(" ORDER BY");
  CAPTURE(text);
  REQUIRE(where != text.npos);
  text.replace(where, order - where, R"( WHERE "Orders"."id" <= 10)");
  CHECK(job.GetSQLQueryString(kReader, text) == S_OK);
  // The two comparisons of ids were part of the query and give way to the edited text. Remainder
  // was not, so it stays in the formula and is applied by the report. Of the ids up to 10, the
  // even ones 2, 4, 6, 8 and 10 are left.
  CHECK(design.GetRecordSelectionFormula()->GetFormulaText() == "Remainder ({orders.id}, 2) = 0");
  CHECK(job.ReadRecords(kReader) == S_OK);
  CHECK(job.GetRecordsSelected() == 5);
}

TEST_CASE("A condition that the query held only in part stays when the query is edited") {
  // In the first case the query holds the whole condition, so nothing stays. In the second it
  // holds only the part about the id, and as the two parts are bound together by "not", the
  // condition has to stay whole. In the third they are joined by "and", so the one about the id
  // goes and the other stays alone.
  const struct {
    const char *selection, *stays;
  } cases[] = {
      {"not ({orders.id} <= 3 or {orders.day} < Date (2023, 1, 1))", ""},
      // No database knows this day.
      {"not ({orders.id} <= 3 or {orders.day} < Date (1500, 3, 1) - 1)",
       "not ({orders.id} <= 3 or {orders.day} < Date (1500, 3, 1) - 1)"},
      {"{orders.id} > 3 and {orders.day} >= Date (1500, 3, 1) - 1", "{orders.day} >= Date (1500, 3, 1) - 1"},
  };
  TestFolder folder;
  for (auto& c : cases) {
    CAPTURE(std::string(c.selection));
    // The index of the case is added to the name, so that each report has files of its own in the
    // shared folder.
    OpenReport report = ordersReport(folder / "orders" + std::to_string(&c - cases), 50);
    RDReportDefinition& design = *report.document().GetReportDefinition();
    must(design.SetSelectionFormula(*design.GetRecordSelectionFormula(), c.selection, FLSyntax::Vantrel));
    std::string text;
    REQUIRE(report.job().GetSQLQueryString(kReader, text) == S_OK);
    CAPTURE(text);
    const size_t where = text.find(" WHERE "), order = text.find(" ORDER BY");
    // Even where the day cannot be sent there is a WHERE, which holds the part about the id.
    REQUIRE(where != text.npos);
    text.replace(where, order - where, R"( WHERE "Orders"."id" > 10)");
    CHECK(report.job().GetSQLQueryString(kReader, text) == S_OK);
    CHECK(design.GetRecordSelectionFormula()->GetFormulaText() == c.stays);
  }
}

TEST_CASE("A comparison of texts that PostgreSQL is not asked for stays when the query is edited") {
  const PostgresDatabase postgres;
  postgres.execute(
      "CREATE TABLE customers(id bigint, name varchar(40), country varchar(20));"
      "CREATE TABLE orders(id bigint, customer bigint, day date, product varchar(20), quantity smallint, "
      "price money);"
      "INSERT INTO customers VALUES (1, 'Ana', 'Chile');"
      "INSERT INTO orders SELECT n, 1, '2024-01-01', CASE n % 2 WHEN 0 THEN 'Nut' ELSE 'Bolt' END, 1, '2' "
      "FROM generate_series(1, 20) n");
  postgres.registerDataSource("EditedOrders");
  TestFolder folder;
  saveOrdersReport({"EditedOrders", kPostgresUser, kPostgresPassword}, folder / "orders.rpt");
  OpenReport report(folder / "orders.rpt");
  RDReportDefinition& design = *report.document().GetReportDefinition();
  TableLogOn logOn;
  // The logon is read first, so that only the password changes and the rest stays as saved.
  must(design.GetDatabaseDefinition().GetTableLogOnInfo(0, logOn));
  logOn.password = kPostgresPassword;
  must(design.GetDatabaseDefinition().SetTableLogOnInfo(0, logOn, true));

  // The query gets only the part about the id, turned round by "not" into "> 3". How PostgreSQL
  // orders texts depends on the collation, while the report compares them by its own rules.
  const std::string selection = "not ({orders.id} <= 3 or {orders.product} <= 'M')";
  must(design.SetSelectionFormula(*design.GetRecordSelectionFormula(), selection, FLSyntax::Vantrel));
  std::string text;
  REQUIRE(report.job().GetSQLQueryString(kReader, text) == S_OK);
  CAPTURE(text);
  const size_t end = text.find("> 3");
  REQUIRE(end != text.npos);
  text.replace(end, 3, "> 10");
  CHECK(report.job().GetSQLQueryString(kReader, text) == S_OK);
  CHECK(design.GetRecordSelectionFormula()->GetFormulaText() == selection);
  CHECK(report.job().ReadRecords(kReader) == S_OK);
  // The edited query brings the ids 11 to 20, and the report then applies the whole formula. Odd
  // ids are 'Bolt', which comes before 'M' and drops out; 12, 14, 16, 18 and 20 are 'Nut' and
  // remain.
  CHECK(report.job().GetRecordsSelected() == 5);
}

TEST_CASE("The parent of the job's dialogs is a window that is there") {
  Book book;
  PrintExportJob& job = jobOf(book.report);
  CWnd window;
  REQUIRE(window.Create(nullptr, {0, 0, 10, 10}, 0));
  // Kept for the last checks, when the window itself is gone.
  const HWND handle = window.handle();
  CHECK(job.SetDialogParentWindow(kReader, handle) == S_OK);
  CHECK(job.GetDialogParent() == &window);
  // A handle that belongs to no window is refused, and the parent set before stays in place.
  CHECK(job.SetDialogParentWindow(kReader, 999999) == automationStatus(30466));
  CHECK(job.GetDialogParent() == &window);
  window.DestroyWindow();
  // The job must not hand out a window that has been destroyed in the meantime, even though nobody
  // has told it to forget the parent.
  CHECK(job.GetDialogParent() == nullptr);
  CHECK(job.SetDialogParentWindow(kReader, handle) == automationStatus(30466));
  // Zero is accepted, unlike the handle of a window that is gone.
  CHECK(job.SetDialogParentWindow(kReader, 0) == S_OK);
}
