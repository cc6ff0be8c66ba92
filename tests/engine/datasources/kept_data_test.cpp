/*
 * Saves reports together with the records they have read, opens them again and demands the same
 * pages, mostly after the database has been emptied or refuses to answer. A KeptReport is designed
 * through its helpers, run with pages(), saved to a file or a host's storage, and opened as a
 * second KeptReport whose pages are compared as text. The run has to come before the save, since
 * it is what gives the report records to store. Later cases edit the report between these steps,
 * or act while a query still waits. There a fresh report that was never saved often supplies the
 * expected pages, and server answers and scripted dialogs tell whether the database was asked.
 */
#include <filesystem>
#include <random>

#include "charts/commands/chart_commands.h"
#include "charts/data/cross_tab_value_grid.h"
#include "client/Application.h"
#include "client/Area.h"
#include "client/Areas.h"
#include "client/Report.h"
#include "client/ReportAlerts.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/viewer/page_source.h"
#include "engine/analysis/report_analysis.h"
#include "engine/datasources/data_source.h"
#include "framework/app/module_app.h"
#include "framework/base/date.h"
#include "framework/base/variant.h"
#include "framework/document/summary_info.h"
#include "model/IReport.h"
#include "output/print/print_export_job.h"
#include "output/print/view_context.h"
#include "output/print/viewed.h"
#include "platform/window/script.h"
#include "platform/window/window.h"
#include "report/bands/layout_edits.h"
#include "report/commands/fields/formula_commands.h"
#include "report/definition/report_alert.h"
#include "report/definition/sort_field.h"
#include "report/fields/special_fields.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/prompting_value.h"
#include "support/charted_report.h"
#include "support/cross_tab.h"
#include "support/damaged_report.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/kept_report.h"
#include "support/read_report.h"
#include "support/region.h"
#include "support/sample_database.h"
#include "support/seeds.h"
#include "support/timed_work.h"

using namespace vr;

namespace {

// One way to lay out a report: the number of orders its database starts with, and a function that
// adds to the plain KeptReport. The functions capture nothing, so they convert to plain pointers
// and the table can be constexpr. The same type also serves for edits of a finished report; there
// orders is 0 and is not read.
struct Design {
  std::string_view name;
  int orders;
  void (*make)(KeptReport&);
};
// Tests pick entries of this table by position: index 4 is the one with formulas of all times and
// variables, whose names @Before, @While and @Print are edited later, and index 1 is the one with
// groups, totals and memos. An entry put in front of these would shift them, so add new designs at
// the end. Tests that loop over the table run each entry several times, so a slow design costs
// time in many places.
constexpr Design kDesigns[] = {
    {"plain", 7,
     [](KeptReport&) {
     }},
    {"groups, totals and memos", 20,
     [](KeptReport& r) {
       r.addGroup(r.field("O.Country"));
       r.addGroup(r.field("O.City"));
       for (const char* name : {"O.Id", "O.Note"}) r.show(name);
       // Level 0 stands for the whole report and levels 1 and 2 for the two groups added above, so
       // both groups have to exist before their totals are asked for.
       for (uint16_t level : {0, 1, 2}) r.showTotal(level);
     }},
    {"groups in original order", 20,
     [](KeptReport& r) {
       r.addGroup(r.field("O.Country"), 0, vrOriginalOrder);
       r.show("O.Id");
       r.showTotal(1);
     }},
    {"a selection and a sort over several pages of records", 2500,
     [](KeptReport& r) {
       r.select("{O.Amount} > 85");
       r.sortBy("O.City", vrDescendingOrder);
       r.sortBy("O.Amount");
       for (const char* name : {"O.Id", "O.Note"}) r.show(name);
     }},
    {"formulas of all times, and variables", 20,
     [](KeptReport& r) {
       r.sortBy("O.City");
       // The three formulas run at different times and share variables: start is set before the
       // first record, read grows by the Id of each record whose Amount is above 15, and the
       // printing formula adds read, start and its own counter n. A file that lost the variables
       // would therefore show other numbers in @Print, even if its records were complete.
       const std::pair<const char*, const char*> formulas[] = {
           {"Before", "BeforeReadingRecords; NumberVar start := 100"},
           {"While",
            "WhileReadingRecords; NumberVar read; If {O.Amount} > 15 Then read := read + {O.Id}; read"},
           {"Print",
            "WhilePrintingRecords; NumberVar read; NumberVar start; NumberVar n := n + 1; read + start + n"}};
       for (auto& [name, text] : formulas) r.show(r.details(), r.addFormula(name, text));
     }},
    {"more text formulas than a record has room for, if all were full", 20,
     [](KeptReport& r) {
       std::string all;
       // The names run from Name0 to Name99, and each formula joins the city with its own name.
       // The sort formula takes two letters of each: for a city p every part is "pN", so the whole
       // is 200 characters long and orders the records by city. Only @Name99 is shown, so the
       // other formulas are needed just for the sort.
       for (int i = 0; i < 100; ++i) {
         const std::string name = "Name" + std::to_string(i);
         r.addFormula(name, "{O.City} + '" + name + "'");
         all += (i ? " + Left ({@" : "Left ({@") + name + "}, 2)";
       }
       r.addFormula("All", all);
       r.sortBy("@All", vrDescendingOrder);
       r.show("@Name99");
     }},
    {"a cross-tab for the report, and one for each country", 20,
     [](KeptReport& r) {
       r.addGroup(r.field("O.Country"));
       // Level 0 puts the cross-tab into the footer of the report, level 1 into the footer of the
       // country group. The same grid is thus totalled once over all records and once for the
       // records of each country, and both sets of totals must come back from a file.
       for (uint16_t level : {0, 1})
         addCrossTab(*r.definition().GetAreaPairForLevel(level)->GetArea(false).GetSections()[0],
                     {{"O.City"}, {"O.Country"}, {"O.Amount"}});
     }},
    {"a table with a single record", 7,
     [](KeptReport& r) {
       // The two columns hold one value each, which gives the table its single record. The text
       // with an apostrophe and the memo column make the values less plain than those of the
       // orders. The changed tables are verified at the end, before a field of theirs is shown.
       r.database().add("Shop", "Name", FieldType::String, {ValueBytes::OfText("Ana's")}, 10);
       r.database().add("Shop", "Motto", FieldType::PersistentMemo, {ValueBytes::OfText("Cheap")}, 255);
       r.database().table("Shop").kind = TableKind::Flat;
       r.database().verifyUnnoticed();
       for (const char* name : {"Shop.Name", "Shop.Motto"}) r.show(name);
       // This formula is evaluated before the first record is read, yet it uses a database field.
       // The value of Shop.Name must therefore be at hand ahead of the orders, in an opened file
       // as well.
       r.show(r.details(), r.addFormula("Title", "BeforeReadingRecords; 'At ' + {Shop.Name}"));
     }},
    {"groups in original order, and a sort within them", 20,
     [](KeptReport& r) {
       r.addGroup(r.field("O.Country"), 0, vrOriginalOrder);
       r.sortBy("O.Id", vrDescendingOrder);
       r.show("O.Id");
       r.showTotal(1);
     }},
};

// What a host does, once, while the server has no first record yet for the report.
class WorkWhileWaiting {
 public:
  // Makes the query asynchronous and the server busy, so the next run of the report has to wait
  // for its first record. The server stays busy until look() finds such a wait and begins the
  // work, so create this object just before the call that starts the query and after the runs that
  // should end undisturbed.
  WorkWhileWaiting(KeptReport& report, std::function<void()> work) : report_(report), work_(std::move(work)) {
    report.database().options().asyncQuery = report.database().server().isBusy = true;
  }

 private:
  void look() {
    // The timer also ticks before the query begins and after the work has been done. Both cases
    // end here: work_ is empty once it has been taken, and without a waiting query there is
    // nothing to act upon.
    if (!work_ || !report_.database().definition().IsWaitingForQuery()) return;
    // The work is taken out before it is called, because it may itself run long enough for the
    // timer to tick again. That inner tick then finds work_ empty, and the work happens once.
    const std::function<void()> work = std::exchange(work_, nullptr);
    // The server must be free before the work starts. Otherwise a work that reads from the
    // database itself, as some tests do with a second data source, would wait for a server that
    // nobody releases.
    report_.database().server().isBusy = false;
    work();
  }

  KeptReport& report_;
  std::function<void()> work_;
  // Declared last because members are constructed in the order of their declaration and destroyed
  // in reverse. The timer thus starts when report_ and work_ are ready, and stops before they go.
  const TimedWork looks_{1, [this] {
                           look();
                         }};
};

// Narrows the present selection instead of replacing it: "{O.Amount} > 85" with the condition
// "{O.Amount} <> 19" becomes "{O.Amount} > 85 and {O.Amount} <> 19". An empty selection takes the
// condition alone. The parts are joined without brackets, so the present formula must be one that
// an added "and" extends as a whole, such as a single comparison.
void selectFewer(KeptReport& report, const std::string& condition) {
  const std::string now = report.definition().GetRecordSelectionFormula()->GetFormulaText();
  report.select(now.empty() ? condition : now + " and " + condition);
}

// The data source for a value of the report's parameter.
void prepareForRate(KeptReport& report, double rate, DataSourceUse& use) {
  DSDataSourceManager& sources = *report.document().GetDataSourceManager();
  DSDataSourceParameters parameters(&report.document());
  // A numeric parameter value is handed over multiplied by kNumberScale, so callers pass the plain
  // rate, such as 2, which pages show as 2.00.
  const double value = rate * kNumberScale;
  parameters.SetValue(
      std::make_unique<DSPromptingVarValue>(*report.fields().GetParameterField(0, true), &value));
  DSDataSourceBase* found = nullptr;
  must(sources.GetDataSource(parameters, found));
  // The use takes the source before it is prepared, so the caller's DataSourceUse names it from
  // then on. Preparing is not reading: callers still ask for the records, which lets a test begin
  // to wait at a point of its choice.
  use.Set(found);
  must(sources.PrepareDataSources(found, {}));
}

}  // namespace

TEST_CASE("A report saved with its data needs no database") {
  // Each design is saved in both formats, with and without its totals, which makes 36 runs for the
  // nine designs. Without stored totals the opened report has to add up the records itself, and
  // the pages must not tell the difference.
  for (const Design& design : kDesigns)
    for (FileFormat format : {FileFormat::Current, FileFormat::Older})
      for (bool withTotals : {false, true}) {
        CAPTURE(design.name);
        CAPTURE(int(format));
        CAPTURE(withTotals);
        KeptReport report(design.orders);
        design.make(report);
        // The order within this declaration matters: pages() reads the records first, and save()
        // then stores them. The database is emptied after both, so the opened report and the
        // report in memory can show these pages only from records they kept.
        const std::string pages = report.pages(), path = report.save(format, withTotals);
        report.emptyDatabase();
        KeptReport opened(path);
        CHECK(opened.document().HasSavedData(true));
        CHECK(opened.pages() == pages);
        CHECK(report.pages() == pages);
      }
}

TEST_CASE("A report that was opened with its data and not shown keeps them in a file of either format") {
  for (const Design& design : kDesigns)
    for (FileFormat first : {FileFormat::Current, FileFormat::Older})
      for (FileFormat second : {FileFormat::Current, FileFormat::Older}) {
        CAPTURE(design.name);
        CAPTURE(int(first));
        CAPTURE(int(second));
        KeptReport report(design.orders);
        design.make(report);
        const std::string pages = report.pages();
        KeptReport opened(report.save(first));
        // The opened report is saved before anybody has looked at it, so its records go from the
        // first file to the second without a run in between. Four pairs of formats are tried, and
        // the middle report must still show its pages after that save.
        KeptReport again(opened.save(second));
        CHECK(again.pages() == pages);
        CHECK(opened.pages() == pages);
      }
}

TEST_CASE("A report keeps its data however often it is saved over its own file, in whatever format") {
  for (const Design& design : kDesigns)
    for (const FileFormat first : {FileFormat::Current, FileFormat::Older}) {
      CAPTURE(design.name);
      CAPTURE(int(first));
      KeptReport report(design.orders);
      design.make(report);
      const std::string pages = report.pages();
      // The report is opened from a file and then written over that same file, so the place its
      // records came from is replaced during each save. Going from the older format to the current
      // one and back covers a change of format in both directions. SaveToFile gives an error code,
      // and the negation asks that there is none.
      KeptReport opened(report.save(first));
      opened.emptyDatabase();
      for (const FileFormat format : {FileFormat::Older, FileFormat::Current, FileFormat::Older})
        CHECK(!opened.document().SaveToFile(opened.document().GetPathName(), false, format));
      CHECK(opened.pages() == pages);
    }
}

TEST_CASE("Files of either format keep what formulas have counted, and the records that are selected by it") {
  constexpr FileFormat kFormats[] = {FileFormat::Current, FileFormat::Older};
  const struct {
    const char* name;
    void (*arrange)(KeptReport&);
  } orders[] = {
      {"as read",
       [](KeptReport&) {
       }},
      {"sorted",
       [](KeptReport& r) {
         r.sortBy("O.City", vrDescendingOrder);
       }},
      {"grouped",
       [](KeptReport& r) {
         r.addGroup(r.field("O.City"));
       }},
  };
  for (const std::string first : {"BeforeReadingRecords; Global NumberVar n := 10", "10"})
    for (const auto& order : orders) {
      CAPTURE(first);
      CAPTURE(std::string(order.name));
      KeptReport report;
      // With the first text n starts at 10, so the 20 records count from 11 to 30 and the
      // selection lets 12, 16, 20, 24 and 28 pass. With the plain "10" nothing is assigned, n
      // starts at 0, and 4, 8, 12, 16 and 20 pass. Counting again among the five kept records
      // would give other numbers, so the file has to hold the counted values.
      report.addFormula("First", first);
      report.addFormula("Number", "WhileReadingRecords; Global NumberVar n := n + 1");
      report.addFormula("Last", "WhilePrintingRecords; Global NumberVar n");
      report.select("{@Number} mod 4 = 0");
      report.addFormula("Double", "{O.Id} * 2");
      order.arrange(report);
      for (const char* name : {"@First", "@Number", "@Last", "@Double"}) report.show(name);
      const std::string pages = report.pages();
      for (const FileFormat format : kFormats)
        for (const FileFormat next : kFormats) {
          CAPTURE(int(format));
          CAPTURE(int(next));
          KeptReport opened(report.save(format));
          opened.emptyDatabase();
          // This check comes before the next one on purpose: opened has not been run when it is
          // saved here, while the next line runs it. Swapping the two would leave the save of an
          // unseen report untested.
          CHECK(KeptReport(opened.save(next)).pages() == pages);  // Nobody has seen the opened one yet.
          CHECK(opened.pages() == pages);
          CHECK(report.pages() == pages);
        }
    }
}

TEST_CASE("What formulas have counted stays where a report with its data is opened in another region") {
  for (const char* group : {"{O.City} + '.'", "If {O.City} = 'q' Then 1 Else 2"}) {
    CAPTURE(std::string(group));
    KeptReport report;
    std::string pages, path;
    {
      // The region holds for the block in which its object lives. The run and the save happen as
      // American, and the British region begins after the first one has ended, so just the opening
      // and its pages fall under it.
      const UserRegion american("en_US");
      report.addGroup(report.addFormula("Group", group));
      report.show(report.details(), report.addFormula("Number", "WhileReadingRecords; NumberVar n := n + 1"));
      // Of 20 records those counted 3, 6, 9, 12, 15 and 18 are selected. The count depends on the
      // order of reading, so counting anew among these six in the other region would select just
      // two of them.
      report.select("{@Number} mod 3 = 0");
      pages = report.pages();
      // No totals are stored, so the opened report has to form its groups again from the kept
      // records. That is where another region could lead to a new sort, which must not turn into a
      // new count.
      path = report.save(FileFormat::Current, /*withTotals=*/false);
    }
    const UserRegion british("en_GB");
    CHECK(KeptReport(path).pages() == pages);
  }
}

TEST_CASE(
    "What formulas count for a selection is read anew, also once a file was saved without the database") {
  KeptReport report;
  report.addGroup(report.addFormula("Is q", "{O.City} = 'q'"));
  report.show(report.details(), report.addFormula("Number", "WhileReadingRecords; NumberVar n := n + 1"));
  report.select("{@Number} mod 3 = 0");
  const std::string pages = report.pages();
  // Switching how texts are compared after the run makes the records that were read unfit for the
  // group formula, which compares a city with 'q'. The saved report then has to ask the database:
  // the first look throws while the log-on is cancelled, and the second shows the expected pages
  // once the server answers.
  report.definition().SetCaseInsensitiveCompare(!report.definition().IsCaseInsensitiveCompare());
  TestServer& server = report.database().server();
  server.openAnswer = DriverCode::UserCancelled;
  KeptReport opened(report.save());
  CHECK_THROWS(opened.pages());
  server.openAnswer = DriverCode::Ok;
  CHECK(opened.pages() == pages);
  CHECK(report.pages() == pages);
}

TEST_CASE("Formulas of an opened report count from what its other formulas set now") {
  // Builds the two formulas and returns the pages. With n set to 10 or 20 the 20 records are
  // numbered 11 to 30 or 21 to 40; with the plain "10" no variable is set and they are numbered 1
  // to 20. The nine pairs therefore include changes from a set variable to none and back, which an
  // opened report must follow by counting again.
  const auto design = [](KeptReport& report, const char* first) {
    report.addFormula("First", first);
    report.addFormula("Number", "WhileReadingRecords; NumberVar n := n + 1");
    for (const char* name : {"@First", "@Number"}) report.show(name);
    return report.pages();
  };
  constexpr const char* kFirst[] = {"BeforeReadingRecords; NumberVar n := 10",
                                    "BeforeReadingRecords; NumberVar n := 20", "10"};
  for (const char* before : kFirst)
    for (const char* now : kFirst) {
      CAPTURE(std::string(before));
      CAPTURE(std::string(now));
      KeptReport report, fresh;
      design(report, before);
      const std::string pages = design(fresh, now);
      report.forEachSavedForm([&](KeptReport& opened, const std::string& form) {
        CAPTURE(form);
        opened.setFormula("@First", now);
        CHECK(opened.pages() == pages);
      });
    }
}

TEST_CASE("Files keep the records of a second selection that counts, also where it is the only one") {
  for (const char* first : {"", "{O.Id} > 4"}) {
    CAPTURE(std::string(first));
    KeptReport report;
    report.select(first);
    // The supplementary selection is set directly on the definition, since select() deals with the
    // main formula. An empty main selection makes it the only one, and the third, sixth and later
    // multiples of three are kept out of the counted records.
    must(report.definition().SetSelectionFormula(*report.definition().GetSupplementarySelectionFormula(),
                                                 "NumberVar n := n + 1; n mod 3 = 0", FLSyntax::Vantrel));
    const std::string pages = report.pages();
    report.forEachSavedForm([&](KeptReport& opened, const std::string& form) {
      CAPTURE(form);
      CHECK(opened.pages() == pages);
    });
  }
}

TEST_CASE("A selection that counts begins with the first record, whatever was selected and saved before") {
  // Over 20 records the first selection takes six, those counted 3, 6, 9, 12, 15 and 18; the
  // second takes the first nine; the third takes the last five, 16 to 20. Had the second counted
  // just among the six left by the first, it would have found six instead of nine. A fresh report
  // per selection gives the right answer to compare with.
  constexpr const char* kSelections[] = {"NumberVar n; n := n + 1; n mod 3 = 0",
                                         "NumberVar n; n := n + 1; n <= 9",
                                         "NumberVar n; n := n + 1; n > 15"};
  for (const FileFormat format : {FileFormat::Current, FileFormat::Older}) {
    CAPTURE(int(format));
    KeptReport report;
    report.pages();  // So it has all records.
    for (const char* selection : kSelections) {
      CAPTURE(std::string(selection));
      KeptReport fresh;
      fresh.select(selection);
      const std::string pages = fresh.pages();
      report.select(selection);
      CHECK(KeptReport(report.save(format)).pages() == pages);
      CHECK(report.pages() == pages);
    }
  }
}

TEST_CASE("A copy of a report leaves it the records that are not selected now") {
  for (FileFormat format : {FileFormat::Current, FileFormat::Older}) {
    CAPTURE(int(format));
    KeptReport report;
    const std::string all = report.pages();
    report.select("{O.Amount} > 15");
    // Guards the test itself: unless the selection changes the pages, the comparison with all
    // records after the save would prove nothing.
    CHECK(report.pages() != all);
    report.save(format);
    report.select("");
    CHECK(report.pages() == all);
  }
}

TEST_CASE("A selection that comes while the records are being read holds for all of them") {
  KeptReport report(2500), other(2500);
  DSDataSourceManager& sources = *report.document().GetDataSourceManager();
  DataSourceUse use;
  DSDataSourceBase* source = nullptr;
  bool done = true;
  must(sources.GetDataSource(DSDataSourceParameters(&report.document()), source));
  use.Set(source);
  must(sources.PrepareDataSources(source, {}));
  // One call reads a part of the 2500 records, and REQUIRE stops the test if it has read them all.
  // The selection thus arrives in the middle of a read and must hold for the records already there
  // as well as for those to come. The other report selects before its first read and shows what is
  // expected.
  must(static_cast<DSDataSource*>(source)->ReadMoreRecords(done, nullptr));
  REQUIRE(!done);  // as after the first page of a viewer
  for (KeptReport* each : {&report, &other}) each->select("{O.Amount} > 85");
  CHECK(report.pages() == other.pages());
}

TEST_CASE("What a file holds stays until other columns have been read, and serves again without them") {
  // Takes out the first object in the details that shows the field, and returns at once. The loop
  // must not go on after the removal, since the collection it walks has changed.
  const auto remove = [](KeptReport& report, const char* name) {
    for (auto& object : report.details().GetObjects())
      if (object->GetFieldDefinition() == &report.field(name))
        return must(RemoveObject(report.definition(), *object));
  };
  // A run that cannot get its data must throw and leave the stored records in place. The driver
  // also raises a dialog; reading the failures here takes that message away, so it does not count
  // against a later step.
  const auto fails = [](KeptReport& report) {
    CHECK_THROWS(report.pages());
    DialogScript::failures();  // The driver's own message.
    CHECK(report.document().HasSavedData(true));
  };
  const struct {
    std::string name;
    void (*refuse)(TestServer&);
  } losses[] = {
      {"no table opens",
       [](TestServer& s) {
         s.openAnswer = DriverCode::Failed;
       }},
      {"the log-on is cancelled",
       [](TestServer& s) {
         s.openAnswer = DriverCode::UserCancelled;
       }},
      {"the third record fails",
       [](TestServer& s) {
         // The row is counted from what the server has already delivered. With 20 rows read so far
         // the failure comes at 23, the third row of the next query, so some records arrive before
         // the read breaks off.
         s.failsAtRow = s.rowsRead + 3;
       }},
  };
  for (const Design& design : kDesigns)
    for (const auto& loss : losses)
      for (const bool isSaved : {false, true}) {
        CAPTURE(design.name);
        CAPTURE(loss.name);
        CAPTURE(isSaved);
        KeptReport report(design.orders);
        // The column holds the same number for every order and is part of the table from the
        // start, but no design shows it. The saved records therefore lack it, and showing it later
        // is what forces a new read.
        report.database().add("O", "Extra", FieldType::Number,
                              std::vector<ValueBytes>(size_t(design.orders), ValueBytes::Of(33300.0)), 8);
        report.database().verifyUnnoticed();
        design.make(report);
        report.pages();
        KeptReport opened(report.save());
        TestServer& server = opened.database().server();
        // The narrower selection comes after the save and is applied to both reports. The opened
        // report must still serve it from its records once Extra has been removed, which shows
        // that the failed read has damaged neither the records nor the way they are selected.
        for (KeptReport* each : {&report, &opened}) selectFewer(*each, "{O.Amount} <> 19");
        const std::string pages = report.pages();
        opened.show("O.Extra");
        loss.refuse(server);
        fails(opened);
        if (isSaved) {
          // The other losses need not repeat themselves for the report opened from the second
          // file, so a cancelled log-on takes their place here. What was saved after the failure
          // must hold the former records: it fails while Extra is shown and serves again without
          // it.
          server.openAnswer = DriverCode::UserCancelled;
          KeptReport again(opened.save());
          fails(again);
          remove(again, "O.Extra");
          CHECK(again.pages() == pages);
        }
        remove(opened, "O.Extra");
        CHECK(opened.pages() == pages);

        // Both obstacles are cleared, and the same column now has to be read. The comparison with
        // the report in memory would also hold if neither showed it, so the last check looks for
        // the digits of the column's value.
        server.openAnswer = DriverCode::Ok;
        server.failsAtRow = 0;
        for (KeptReport* each : {&report, &opened}) {
          each->show("O.Extra");
          each->document().SetModified(true);
        }
        CHECK(opened.pages() == report.pages());
        CHECK(opened.pages().find("333") != std::string::npos);
      }
}

TEST_CASE("Many sorted records keep their order in each form of a file") {
  // 2500 records go well beyond a small sample, and many of them share a city. The sort by city
  // alone leaves their order among themselves open, yet each saved form must repeat the order that
  // the first run gave.
  KeptReport report(2500);
  report.sortBy("O.City", vrDescendingOrder);
  const std::string pages = report.pages();
  report.forEachSavedForm([&](KeptReport& opened, const std::string& form) {
    CAPTURE(form);
    CHECK(opened.pages() == pages);
  });
}

TEST_CASE(
    "Who does not want missing data to be read saves a changed report without data, and keeps them open") {
  KeptReport report(7);
  report.database().add("O", "Extra", FieldType::Number, std::vector<ValueBytes>(7, ValueBytes::Of(33300.0)),
                        8);
  report.database().verifyUnnoticed();
  report.pages();
  KeptReport opened(report.save());
  opened.show("O.Extra");
  const TestFolder folder;
  // The scripted answer is for the question that the save asks when shown fields lack data.
  // Answering no means that the file gets no data, while the open report keeps its old records.
  // Both halves are checked, and the empty list of failures shows that the dialogs went as
  // scripted.
  DialogScript::answer("read all the data", IDNO);
  must(opened.document().DoSave(folder / "changed.rpt", true));
  CHECK(DialogScript::failures() == "");
  CHECK(opened.document().HasSavedData(true));
  CHECK_FALSE(KeptReport(folder / "changed.rpt").document().HasSavedData(true));
}

TEST_CASE("A report that was sorted anew but not shown since keeps its data in each form of a file") {
  KeptReport report;
  report.pages();
  for (FileFormat format : {FileFormat::Current, FileFormat::Older}) {
    CAPTURE(int(format));
    KeptReport opened(report.save());
    opened.emptyDatabase();
    // The new sort is set but not run before the save, so the save itself meets records in their
    // old order. The database is empty by then and cannot help. The last check makes sure that the
    // sort does change the pages.
    opened.sortBy("O.City", vrDescendingOrder);
    KeptReport again(opened.save(format));
    CHECK(again.document().HasSavedData(true));
    CHECK(again.pages() == opened.pages());
    CHECK(again.pages() != report.pages());
  }
}

TEST_CASE("A report needs no database either when the last total of a table goes just before the save") {
  const std::string withoutTotal = KeptReport(7).pages();
  for (const FileFormat format : {FileFormat::Current, FileFormat::Older}) {
    CAPTURE(int(format));
    KeptReport report(7);
    // Shop is joined only for the total of its rent in the footer. With the total removed the
    // report no longer needs the table, and its pages must equal those of a plain report with
    // seven orders, even though the last run still read from both tables.
    report.database().add("Shop", "Rent", FieldType::Number,
                          std::vector<ValueBytes>(7, ValueBytes::Of(900.0)));
    report.database().linkTables();
    RDSection& footer = *report.definition().GetReportAreaPair()->GetFooterArea().GetSections()[0];
    report.show(footer, report.summary(report.field("Shop.Rent")));
    CHECK(report.pages() != withoutTotal);
    // No run follows the removal, so the save has to settle by itself which tables are still in
    // use. The file is then opened against an empty database, where a leftover need for Shop.Rent
    // would show.
    must(RemoveObject(report.definition(), *footer.GetObjects()[0]));
    const std::string path = report.save(format);
    report.emptyDatabase();
    CHECK(KeptReport(path).pages() == withoutTotal);
  }
}

// An opened report would go on reading what it adds up, and with that lose the records that have no match
// there.
TEST_CASE("A total that has gone after the last run is not stored with the report") {
  const auto checkAfterRun = [](KeptReport& report) {
    // Counts the summary fields in a copy of the report that was stored and read back, so it tells
    // what a file holds and not what the open report still has in memory.
    const auto countStored = [&] {
      return report.reread()->fields().GetFields(FieldKind::Summary).size();
    };
    RDReportDefinition& definition = report.definition();
    report.pages();
    CHECK(countStored() == 2);
    // The group sort uses the total, so it is removed first, and then the object that shows the
    // total. Of the two stored totals, the one for the report and the one for each city, the first
    // remains. Nothing is run between the removal and the count, as the save must notice on its
    // own that the total is out of use.
    CHECK(definition.RemoveGroupSortField(0, true));
    must(RemoveObject(definition,
                      *definition.GetAreaPairForLevel(1)->GetFooterArea().GetSections()[0]->GetObjects()[0]));
    CHECK(countStored() == 1);
  };
  KeptReport report(7);
  report.addGroup(report.field("O.City"));
  report.showTotal(0);
  RDSummaryFieldDefinition& total = report.summary(report.field("O.Id"), 1);
  report.show(*report.definition().GetAreaPairForLevel(1)->GetFooterArea().GetSections()[0], total);
  report.definition().SetGroupSortField(0, std::make_unique<RDSortField>(&total, vrDescendingOrder));
  report.pages();
  KeptReport opened(report.save());
  checkAfterRun(report);
  checkAfterRun(opened);
}

TEST_CASE("What a file holds can be sorted, selected and totalled otherwise") {
  const Design edits[] = {
      {"nothing", 0,
       [](KeptReport&) {
       }},
      {"another sort", 0,
       [](KeptReport& r) {
         r.sortBy("O.Amount", vrDescendingOrder);
       }},
      {"a narrower selection", 0,
       [](KeptReport& r) {
         selectFewer(r, "{O.Amount} > 15");
       }},
      {"a new group with a total", 0,
       [](KeptReport& r) {
         r.addGroup(r.field("O.City"));
         r.showTotal(1);
       }},
      {"the first total goes", 0,
       [](KeptReport& r) {
         // Removes the first summary found in any section and returns, since the loops run over
         // collections that the removal changes. In designs without a total this does nothing, and
         // the case then equals the one called nothing.
         for (const RDSection* section : r.definition().GetSections())
           for (auto& object : section->GetObjects())
             if (object->GetFieldDefinition() && object->GetFieldDefinition()->IsSummaryField())
               return must(RemoveObject(r.definition(), *object));
       }},
  };
  for (const Design& design : kDesigns)
    for (const Design& edit : edits)
      for (FileFormat format : {FileFormat::Current, FileFormat::Older}) {
        CAPTURE(design.name);
        CAPTURE(edit.name);
        CAPTURE(int(format));
        KeptReport report(design.orders);
        design.make(report);
        report.pages();
        KeptReport opened(report.save(format));
        // The same edit is made to the report that read the records and to the one opened from its
        // file. The first gets its pages while the database still has its rows; the second has to
        // reach them with the rows gone. Its later save checks that the edited state can be stored
        // too.
        edit.make(report);
        edit.make(opened);
        const std::string pages = report.pages();
        report.emptyDatabase();
        CHECK(opened.pages() == pages);
        KeptReport again(opened.save(format));
        CHECK(again.pages() == pages);
      }
}

namespace {

// All others are discarded.
void nameGroups(KeptReport& report, const std::string& field, const std::vector<std::string>& names,
                uint16_t group = 0) {
  // Builds groups in a specified order, one for each name. The name serves as the title of the
  // group and as the text it is compared with: for O.City and p the condition is "{O.City} = 'p'".
  // An apostrophe in a name would end the quoted text, so names must not contain one. Records that
  // fit none of the conditions are left out of the report.
  RDValueRangeList named;
  named.othersMode = OthersMode::Discarded;
  for (const std::string& name : names) named.ranges.push_back({name, "{" + field + "} = '" + name + "'"});
  RDGroupOptions options(&report.field(field), 0, vrSpecifiedOrder);
  options.SetSpecifiedGroups(&named);
  report.definition().GetGroupAreaPair(group)->SetGroupCondition(options);
  report.document().SetModified(true);
}

void nameCities(KeptReport& report, const std::vector<std::string>& cities, uint16_t group = 0) {
  nameGroups(report, "O.City", cities, group);
}

void nameNoCities(KeptReport& report) {
  // Turns the first group back into an ordinary one in ascending order, which takes away the named
  // groups and with them the discarding of other records.
  const RDGroupOptions options(&report.field("O.City"), 0, vrAscendingOrder);
  report.definition().GetGroupAreaPair(0)->SetGroupCondition(options);
  report.document().SetModified(true);
}

}  // namespace

// Where all totals are made anew, for want of stored ones or for an alert, the records are sorted anew too.
TEST_CASE(
    "Groups that are ranked or that a formula forms keep their own records in a region that orders texts "
    "otherwise") {
  // In English order Åland stands with the letter A, in Swedish order after Z. The row with 0
  // pieces is dropped by the selection, which leaves the amounts 1, 20 and 300.
  const SampleDatabase shop(
      BackEnd::Sqlite,
      "CREATE TABLE t(country VARCHAR(9), pieces INT);"
      "INSERT INTO t VALUES ('Åland', 1), ('Brazil', 0), ('Brazil', 20), ('Norway', 300)");
  const client::Application application = client::Application::create();
  const TestFolder folder;
  const auto shownBy = [](const client::Report& report) {
    report.setDisplayProgressDialog(false);
    return wordsOn(client::PageSource(report.get()).GetPage({}, 1).sections);
  };
  const std::string path = folder / "kept.rpt";
  struct Case {
    bool byFormula, savesTotals;
  };
  for (const auto [byFormula, savesTotals] :
       {Case{false, true}, Case{false, false}, Case{true, true}, Case{true, false}}) {
    CAPTURE(byFormula);
    CAPTURE(savesTotals);
    // Grouped by country, the bottom group is Åland with 1 and the sum 1; the others are 20 and
    // 300 with 320. By formula, English puts Åland and Brazil into one half, 1 and 20 with 21,
    // before Norway's 300. In Swedish Åland is past K, so Brazil stands alone with 20 and the
    // other half is 1 and 300 with 301. Grouping by country gives the same words in both regions.
    const std::string there = byFormula ? "1 20 21 300 300" : "1 1 20 300 320",
                      here = byFormula ? "20 20 1 300 301" : there;
    {
      const UserRegion english("en_US");
      const client::Report report = application.NewReport();
      report.Database().Tables().Add("t", {}, {}, {}, "XQSODBC.DLL", shop.server());
      if (byFormula) {
        report.FormulaFields().Add("Is late", "{t.country} > 'K'");
        report.FormulaFields().Add("Half", "if {@Is late} then 2 else 1");
        // Collections of this interface count from 1, so index 2 is the formula Half, which in
        // turn uses the comparison in Is late. The region thus decides indirectly which half a
        // record belongs to.
        report.AddGroup(0, report.FormulaFields()[2], vrGCAnyValue, vrAscendingOrder);
      } else {
        report.AddGroup(0, report.Database().Tables()[1].Fields().GetItemByName("country"), vrGCAnyValue,
                        vrAscendingOrder);
      }
      report.setUseIndexForSpeed(false);  // The report selects by itself.
      report.setRecordSelectionFormula("{t.pieces} > 0");
      report.Sections()["D"].AddFieldObject("{t.pieces}", 0, 0);
      report.Sections()["GF1"].AddSummaryFieldObject("{t.pieces}", vrSTSum, 0, 0);
      const client::Area header = report.Areas()["GH1"];
      // The groups are ranked by their sum and just the lowest one stands by itself; the rest are
      // put together behind it. The ranking rests on totals, so it has to be redone whenever
      // totals are computed again.
      header.setTopOrBottomNGroupSortOrder(vrBottomNGroups);
      header.setNumberOfTopOrBottomNGroups(1);
      CHECK(shownBy(report) == there);
      documentOf(report.get()).SetSaveDataWithReport(true);
      documentOf(report.get()).SetSecondSavedDataFlag(savesTotals);
      report.SaveAs(path, vr80FileFormat);
    }
    const UserRegion swedish("sv_SE");  // Å is one of its last letters.
    const client::Report opened = application.OpenReport(path);
    // With stored totals the groups stay as they were formed in English. Without them the totals
    // are made again, and the formula then splits the countries by Swedish order. The alert added
    // next has the same effect even where totals were stored, so afterwards the Swedish result is
    // expected in each case.
    CHECK(shownBy(opened) == (savesTotals ? there : here));
    opened.ReportAlerts().Add("Many", "Many pieces", true, "{t.pieces} > 100");
    CHECK(shownBy(opened) == here);
  }
}

TEST_CASE("A group that takes records in which it had discarded has them read again") {
  for (FileFormat format : {FileFormat::Current, FileFormat::Older}) {
    CAPTURE(int(format));
    KeptReport report;
    report.addGroup(report.field("O.City"));
    nameCities(report, {"p"});
    report.pages();
    KeptReport opened(report.save(format));
    // The first run left out the records of q, so naming q as well asks for records that neither
    // report holds. Both must go back to the database, which is still full here; the search for
    // the letter makes sure that q has really arrived.
    for (KeptReport* each : {&report, &opened}) nameCities(*each, {"p", "q"});
    const std::string pages = report.pages();
    CHECK(pages.find('q') != pages.npos);
    CHECK(opened.pages() == pages);
  }
}

TEST_CASE("Without its database, an opened report renames a group beside which it has discarded the others") {
  const auto design = [](KeptReport& report) {
    report.addGroup(report.field("O.City"));
    nameCities(report, {"p"});
    report.addFormula("Called", "GroupName ({O.City})");
    report.show("@Called");
    return report.pages();
  };
  const auto rename = [](KeptReport& report) {
    RDGroupAreaPair& group = *report.definition().GetGroupAreaPair(0);
    RDGroupOptions options(group.GetGroupOptions());
    // The list of named groups is taken out, changed and set again. Only the title becomes
    // "first", while the condition still selects the city p, so the same records belong to the
    // group. The formula @Called prints the title through GroupName and makes the change visible
    // in the pages.
    RDValueRangeList named = *options.GetSpecifiedGroups();
    named.ranges[0].name = "first";
    options.SetSpecifiedGroups(&named);
    group.SetGroupCondition(options);
    report.document().SetModified(true);
    return report.pages();
  };
  KeptReport report, renamed;
  const std::string before = design(report);
  design(renamed);
  const std::string pages = rename(renamed);
  CHECK(pages != before);
  report.forEachSavedForm([&](KeptReport& opened, const std::string& form) {
    CAPTURE(form);
    CHECK(rename(opened) == pages);
  });
}

TEST_CASE("What was read for named groups serves fewer of them, and stays while others cannot be read") {
  const std::vector<std::string> cities{"p", "q"};
  const struct {
    const char* name;
    // Tells whether the records read for p and q are enough for the edit. Fewer groups, or the
    // same ones in another order, can be served from them. The city r and the ungrouped rest were
    // discarded, so these edits need a new read.
    bool isServed;
    void (*make)(KeptReport&);
  } edits[] = {
      {"fewer groups", true,
       [](KeptReport& r) {
         nameCities(r, {"q"});
       }},
      {"another order of the groups", true,
       [](KeptReport& r) {
         nameCities(r, {"q", "p"});
       }},
      {"another group", false,
       [](KeptReport& r) {
         nameCities(r, {"p", "r"});
       }},
      {"no named groups", false, nameNoCities},
  };
  for (const auto& edit : edits) {
    CAPTURE(edit.name);
    KeptReport report, other;
    for (KeptReport* each : {&report, &other}) {
      each->addGroup(each->field("O.City"));
      nameCities(*each, cities);
      each->showTotal(1);
    }
    const std::string before = report.pages();
    edit.make(other);
    const std::string after = other.pages();
    // Checks an edited report while the log-on is cancelled. A served edit shows its pages anyway;
    // another one throws and must still have the records of p and q, which the lines after each
    // call prove by naming the two cities again.
    const auto look = [&](KeptReport& opened) {
      if (edit.isServed) {
        CHECK(opened.pages() == after);
        return;
      }
      CHECK_THROWS(opened.pages());
      DialogScript::failures();  // The driver's own message.
      CHECK(opened.document().HasSavedData(true));
    };
    report.forEachSavedForm([&](KeptReport& opened, const std::string& form) {
      CAPTURE(form);
      opened.database().server().openAnswer = DriverCode::UserCancelled;
      edit.make(opened);
      look(opened);
      {
        KeptReport again(opened.save());
        again.database().server().openAnswer = DriverCode::UserCancelled;
        look(again);
        // Naming the first two cities again must bring back the first pages without the database,
        // both in the file saved after the failed look and in the report that failed.
        nameCities(again, cities);
        CHECK(again.pages() == before);
      }
      nameCities(opened, cities);
      CHECK(opened.pages() == before);
      edit.make(opened);
      opened.database().server().openAnswer = DriverCode::Ok;
      if (!edit.isServed) opened.emptyDatabase();
      // One check covers both kinds of edit. Where the old records serve, the pages must be the
      // expected ones. Otherwise the server answers again but its tables are empty, so the pages
      // must differ, which shows that the report asked the database and did not patch up the old
      // records.
      CHECK((opened.pages() == after) == edit.isServed);
    });
  }
}

TEST_CASE("Named groups take other records when something else changes on which their formula rests") {
  // Each case lets the group condition rest on something outside the named groups: another
  // formula, the print date, the author in the document's properties, or a variable. The text of
  // the condition stays the same through the test, so comparing texts alone would not reveal that
  // other records are wanted.
  const struct {
    const char* isHigh;  // It may use {@Least}.
    void (*set)(KeptReport&, int least);
  } cases[] = {
      {"{O.Id} > {@Least}",
       [](KeptReport& r, int least) {
         r.setFormula("@Least", std::to_string(least));
       }},
      {"{O.Id} > Day (CurrentDate)",
       [](KeptReport& r, int least) {
         // The limit becomes the day of the month: with 12 the print date is 12 May 2004, and
         // records with an Id above 12 are high.
         r.document().SetPrintDate(QMDateToDayNumber(2004, 5, least), true);
       }},
      {"{O.Id} > Length (FileAuthor)",
       [](KeptReport& r, int least) {
         // An author of that many letters makes the length equal to the limit, so 5 gives "aaaaa".
         r.document().GetSummaryInfo()->SetAuthor(std::string(size_t(least), 'a'));
       }},
      {"WhileReadingRecords; NumberVar least; {O.Id} > least",
       [](KeptReport& r, int least) {
         r.setFormula("@Least", "BeforeReadingRecords; NumberVar least := " + std::to_string(least));
       }},
  };
  for (const auto& one : cases) {
    CAPTURE(std::string(one.isHigh));
    KeptReport report, other;
    for (KeptReport* each : {&report, &other}) {
      // @Least is shown so that it takes part in the run also where the condition does not name
      // it, as with the variable that it sets in the last case.
      each->show(each->details(), each->addFormula("Least", "0"));
      each->addFormula("IsHigh", one.isHigh);
      each->addGroup(each->addFormula("Size", "If {@IsHigh} Then 'high' Else 'low'"));
      nameGroups(*each, "@Size", {"high"});
    }
    // The limit goes from 12 to 5 and back. At 5 the group takes more records than the first run
    // kept, so they have to be read again, and the result is compared with a report that had the
    // limit 5 from its first run. Back at 12 the first pages must return.
    one.set(report, 12);
    const std::string few = report.pages();
    one.set(report, 5);
    one.set(other, 5);
    CHECK(report.pages() == other.pages());
    one.set(report, 12);
    CHECK(report.pages() == few);
  }
}

TEST_CASE("Named groups that come and go cost an opened report none of its records") {
  // {@Count} > 0 holds for each record, so it leaves the pages alone, but it makes the selection
  // depend on a count. Both kinds of selection must survive groups that are named and then taken
  // away.
  for (const char* selection : {"", "{@Count} > 0"}) {
    CAPTURE(std::string(selection));
    KeptReport report;
    report.addFormula("Count", "WhileReadingRecords; NumberVar n := n + 1");
    report.select(selection);
    report.addGroup(report.field("O.City"));
    report.showTotal(1);
    const std::string pages = report.pages();
    KeptReport opened(report.save());
    opened.database().server().openAnswer = DriverCode::UserCancelled;
    nameCities(opened, {"p"});
    // With p as the only named group the pages must be shorter, or nothing would have been left
    // out. The cancelled log-on rules out a new read, so the records of the other cities have to
    // stay in store, in the opened report and in the file saved from it.
    CHECK(opened.pages().size() < pages.size());
    KeptReport again(opened.save());
    again.database().server().openAnswer = DriverCode::UserCancelled;
    for (KeptReport* each : {&opened, &again}) {
      nameNoCities(*each);
      CHECK(each->pages() == pages);
    }
  }
}

TEST_CASE("A selection that counts records counts all of them again when named groups come or go") {
  KeptReport report, named;
  for (KeptReport* each : {&report, &named}) {
    each->addFormula("Count", "WhileReadingRecords; NumberVar n := n + 1");
    each->select("{@Count} > 2");
    each->addGroup(each->field("O.City"));
  }
  // The count lets records pass from the third on, so its result depends on how many came before.
  // The first report runs without named groups, then with p, then without again; the other one
  // names p before its first run and shows what a count from the beginning gives.
  const std::string pages = report.pages();
  for (KeptReport* each : {&report, &named}) nameCities(*each, {"p"});
  CHECK(report.pages() == named.pages());
  nameNoCities(report);
  CHECK(report.pages() == pages);
}

TEST_CASE("What was read stays until a wider selection has its records, and serves each narrower one") {
  KeptReport report;
  TestServer& server = report.database().server();
  report.select("{O.Amount} > 10");
  const std::string more = report.pages();
  // The records above 10 are dropped here so that the next run reads just those above 15. Without
  // this the wider selection would later find its records still in memory and have no reason to
  // ask the server.
  report.document().GetDataSourceManager()->DiscardSavedData(true);
  report.select("{O.Amount} > 15");
  const std::string pages = report.pages();
  server.openAnswer = DriverCode::UserCancelled;
  report.select("{O.Amount} > 10");
  CHECK_THROWS(report.pages());
  CHECK(report.document().HasSavedData(true));
  {
    KeptReport saved(report.save());
    // The report now selects above 10, but its last complete read was above 15. A file saved at
    // this moment opens with the pages of that read, so the failed attempt takes nothing away from
    // the file.
    saved.database().server().openAnswer = DriverCode::UserCancelled;
    CHECK(saved.pages() == pages);
  }
  CHECK_THROWS(report.pages());
  report.select("{O.Amount} > 18");
  // Amounts of 19, 20 and 21 are the only ones above 18, and they are among the records kept for
  // 15. Narrowing works without the server, and going back to 15 proves that the narrower look has
  // not thrown the others away.
  CHECK(report.pages() == "r 19.00 q 20.00 p 21.00");
  report.select("{O.Amount} > 15");
  CHECK(report.pages() == pages);
  server.openAnswer = DriverCode::Ok;
  report.select("{O.Amount} > 10");
  CHECK(report.pages() == more);
}

TEST_CASE("A program's save keeps the former records without the database, but not if somebody cancels it") {
  // An application whose idle handler runs whatever the test has put into idle. Returning false
  // ends the idle work until the next time.
  struct : QMModuleApp {
    std::function<void()> idle;
    bool OnIdle(int32_t) override {
      if (idle) idle();
      return false;
    }
  } app;
  constexpr std::string_view kCancels[] = {"while the query waits", "else", "a read before the save"};
  for (const std::string_view cancel : kCancels) {
    CAPTURE(cancel);
    KeptReport report(300);
    TestServer& server = report.database().server();
    report.select("{O.Amount} = 2");
    const client::Report program = handleOf<client::Report>(report.document());
    program.ReadRecords();
    report.document().SetSaveDataWithReport(true);
    report.select("{O.Amount} <= 3");
    // Saves through the program's interface, opens the file and returns the length of its pages,
    // or 0 if it holds no data. Lengths are enough here: the selection of amounts up to 3 gives
    // more text than the amount 2 alone.
    const auto pagesOfFile = [&] {
      const std::string path = report.folder / "saved.rpt";
      program.SaveAs(path, vr80FileFormat);
      KeptReport opened(path);
      return opened.document().HasSavedData(true) ? opened.pages().size() : 0;
    };
    const auto cancelled = [&](const std::function<void()>& work) {
      // Cancels either when the query waits for its first record or, in the other cases, as soon
      // as the application is idle. The first way needs a busy server and so gets its helper,
      // which lives until the work has returned. The idle handler is taken away afterwards, so
      // later saves are not cancelled.
      if (cancel == kCancels[0]) {
        const WorkWhileWaiting cancels(report, [&] { program.CancelPrinting(); });
        return work();
      }
      app.idle = [&] {
        program.CancelPrinting();
      };
      work();
      app.idle = nullptr;
    };
    // In the last case the cancelled read stands by itself and throws. In the others the save is
    // what gets cancelled, and its file must have no data.
    if (cancel == kCancels[2])
      cancelled([&] { CHECK_THROWS(program.ReadRecords()); });
    else
      cancelled([&] { CHECK(pagesOfFile() == 0); });
    // Now the database refuses instead of a person cancelling. The save then falls back on the
    // records read for the amount 2, so the file has some pages. When the server answers again,
    // the same save must find more, those of the new selection.
    server.openAnswer = DriverCode::UserCancelled;
    const size_t former = pagesOfFile();
    CHECK(former > 0);
    server.openAnswer = DriverCode::Ok;
    CHECK(pagesOfFile() > former);
  }
}

TEST_CASE("An alternative that is selected alone finds the records that a null before it had kept out") {
  // A record with a null Amount fails the first selection at its first comparison, even if its
  // city is q, so it is not among the kept records. The second selection looks narrower, since it
  // is one side of the "or", but it finds that record. Serving it from the kept ones would lose
  // it; the fresh report shows the right pages.
  for (const auto& [both, alone] :
       {std::pair{"{O.Amount} > 15 or {O.City} = 'q'", "{O.City} = 'q'"},
        {"{O.Amount} > 15 or IsNull ({O.Amount})", "IsNull ({O.Amount})"},
        {"{O.City} = 'r' or {O.Amount} = 3 or {O.City} = 'q'", "{O.City} = 'q'"}}) {
    CAPTURE(std::string(alone));
    KeptReport report, fresh;
    report.select(both);
    report.pages();
    for (KeptReport* each : {&report, &fresh}) each->select(alone);
    CHECK(report.pages() == fresh.pages());
  }
}

TEST_CASE("A selection that is narrowed before the first page is shown holds among the saved records") {
  for (FileFormat format : {FileFormat::Current, FileFormat::Older}) {
    CAPTURE(int(format));
    KeptReport report;
    report.select("{O.Amount} > 5");
    report.pages();
    KeptReport opened(report.save(format));
    // The selection changes before the opened report is first shown, so nothing has been laid out
    // from the stored records yet. Of those above 5 just the three amounts above 18 may appear.
    opened.select("{O.Amount} > 18");
    CHECK(opened.pages() == "r 19.00 q 20.00 p 21.00");
  }
}

TEST_CASE("Formulas that are edited later compute from what the file holds") {
  const std::pair<const char*, const char*> edits[] = {
      {"@Before", "BeforeReadingRecords; NumberVar start := 200"},
      {"@While", "WhileReadingRecords; NumberVar read := read + 2 * {O.Id}; read"},
      {"@Print", "WhilePrintingRecords; NumberVar read; NumberVar start; read - start"},
  };
  // The nine pairs include the same edit twice and both orders of two different ones. After each
  // edit the opened report, which has no database, must agree with the one that can still read.
  for (const auto& first : edits)
    for (const auto& second : edits) {
      CAPTURE(std::string(first.first));
      CAPTURE(std::string(second.first));
      KeptReport report;
      kDesigns[4].make(report);
      const std::string before = report.pages();
      KeptReport opened(report.save());
      opened.emptyDatabase();
      for (const auto& [name, text] : {first, second}) {
        report.setFormula(name, text);
        opened.setFormula(name, text);
        const std::string pages = report.pages();
        CHECK(opened.pages() == pages);
        // Each edit has to change the pages compared with the first run. An edit that was ignored
        // by both reports would otherwise pass the comparison above.
        CHECK(pages != before);
      }
      // A report that got both edits before its first run shows the final state without any
      // history. It catches the case where the two edited reports agree with each other but have
      // kept a variable from an earlier text.
      KeptReport fresh;
      kDesigns[4].make(fresh);
      for (const auto& [name, text] : {first, second}) fresh.setFormula(name, text);
      CHECK(opened.pages() == fresh.pages());
    }
}

TEST_CASE("Records keep their order when another formula takes the place of the one that orders them") {
  const auto design = [](KeptReport& report) {
    report.addFormula("Letter", "Left ({O.Country}, 1)");
    // The outer group keeps the order in which its cities were first met, and the inner one names
    // just q and discards the rest. Both use the same field, so the order of the records is not
    // something that can be found again by sorting on the city.
    report.addGroup(report.field("O.City"), 0, vrOriginalOrder);
    report.addGroup(report.field("O.City"));
    nameCities(report, {"q"}, 1);
    report.show("O.Country");
    report.show("O.Id");
  };
  KeptReport report, fresh;
  design(report);
  design(fresh);
  report.pages();
  KeptReport opened(report.save());
  for (KeptReport* each : {&fresh, &report, &opened}) {
    // The new cross-tab brings in @Letter, which no object used before. It is added to the fresh
    // report before its first run, but to the others after theirs, and the order of the records
    // must come out the same.
    addCrossTab(*each->definition().GetSection(AreaKind::Group, 0, 0, false),
                {{"@Letter"}, {}, {"O.Amount"}});
    each->document().SetModified(true);
  }
  const std::string pages = fresh.pages();
  CHECK(report.pages() == pages);
  CHECK(opened.pages() == pages);
}

TEST_CASE("A count of the records goes on from page to page, and formulas that come later know it") {
  const std::string counting = "WhileReadingRecords; NumberVar n; n := n + 1; 'n' + ToText(n, 0, '')";
  for (const bool editedMeanwhile : {false, true}) {
    KeptReport report(250);
    RDFormulaFieldDefinition& count = report.addFormula("Count", counting);
    report.show("@Count");
    DataSourceUse source;
    must(prepareSource(report.document(), source));
    // 250 records have been counted when the pages reach their end, so the last text is n250. Here
    // the words are taken from a prepared source and not through pages(), because the report is
    // changed while that source exists.
    CHECK(report.words.ofSource(*source).ends_with("n250"));
    if (editedMeanwhile)
      for (const std::string& text : {std::string("'none'"), counting}) {
        count.SetFormulaText(text);
        must(count.Compile());
      }
    // This formula comes after the read and just looks at n. It must find 250, the value the
    // reading left behind, and not start from 0 as a new variable would.
    report.addFormula("All", "WhilePrintingRecords; NumberVar n; '=' + ToText(n, 0, '')");
    report.show("@All");
    report.document().SetModified(true);
    CHECK(report.pages().ends_with("n250 =250"));
  }
}

TEST_CASE("A formula with a variable has a value for each record that another selection brings back") {
  // Record 2 is left out by the second selection and comes back with the third; record 3 is left
  // out by the fourth and comes back with the last. A record that returns needs its own value
  // again, such as 4 for the Id 2. After each step the pages must equal those of a report that has
  // known just that selection.
  constexpr const char* kSelections[] = {"", "{O.Id} <> 2", "NumberVar n := n + 1; n > 0", "{O.Id} <> 3", ""};
  const auto design = [](KeptReport& report) {
    report.addFormula("Twice", "WhileReadingRecords; NumberVar twice := {O.Id} * 2");
    report.show("@Twice");
  };
  KeptReport changed(4);
  design(changed);
  for (const char* selection : kSelections) {
    CAPTURE(selection);
    KeptReport fresh(4);
    design(fresh);
    for (KeptReport* each : {&changed, &fresh}) each->select(selection);
    CHECK(changed.pages() == fresh.pages());
  }
}

TEST_CASE("A variable that goes and comes back costs the others nothing") {
  const std::string counting = "WhileReadingRecords; NumberVar n; n := n + 1; ToText(n, 0)";
  KeptReport report(3);
  // This formula shows an empty text and exists to set factor to 7 before the records are read.
  // @Shown prints it later, so the last of three records ends with the count 3 and with =7.
  report.addFormula("Rate", "BeforeReadingRecords; NumberVar factor := 7; ''");
  report.addFormula("Count", counting);
  report.addFormula("Shown", "WhilePrintingRecords; NumberVar factor; '=' + ToText(factor, 0)");
  for (const char* name : {"@Rate", "@Count", "@Shown"}) report.show(name);
  const std::string pages = report.pages();
  CHECK(pages.ends_with("3 =7"));
  KeptReport opened(report.save());
  for (KeptReport* each : {&report, &opened}) {
    // With 'none' the variable n disappears from the report, and with the old text it comes back.
    // Variables whose places were handed out anew must not lose their values: factor still has to
    // be 7, although its own formula was not touched.
    for (const std::string& text : {std::string("'none'"), counting}) {
      each->setFormula("@Count", text);
      must(static_cast<RDFormulaFieldDefinition&>(each->field("@Count")).Compile());
    }
    CHECK(each->pages() == pages);
  }
}

TEST_CASE("Trying another text for a formula costs none of its totals") {
  KeptReport report(8);
  RDFormulaFieldDefinition& twice = report.addFormula("Twice", "{O.Id} * 2");
  report.addFormula("Total", "Sum ({@Twice})");
  report.show("@Total");
  const std::string pages = report.pages();
  // Checks a text that would turn the formula from a number into a string, which Sum could not add
  // up. It is a trial only, so @Twice keeps its text and the total that rests on it must remain.
  must(CheckFormulaText(twice, {"'a'", FLSyntax::Vantrel}));
  CHECK(report.pages() == pages);
}

TEST_CASE("Totals are computed again where a file has also some that the report does not need") {
  KeptReport report;
  report.addGroup(report.field("O.Country"));
  // Refers to a second total without an object that shows it. The report thus has one total that
  // the pages need and one that they do not, and the totals in the file need not be the same set
  // as those of the next run.
  const FieldReference unshown(nullptr, &report.summary(report.field("O.Id"), 1));
  report.show(report.details(), report.summary(report.field("O.Amount"), 1));
  const std::string pages = report.pages();
  report.forEachSavedForm([&](KeptReport& opened, const std::string& form) {
    CAPTURE(form);
    CHECK(opened.pages() == pages);
  });
  // A viewer may ask for the group tree, or for a group, before any page.
  const Variant none = Variant::missing();
  for (const bool asksForTree : {true, false})
    report.forEachSavedForm([&](KeptReport& opened, const std::string& form) {
      CAPTURE(form);
      CAPTURE(asksForTree);
      PrintExportJob* job = nullptr;
      must(opened.document().GetPrintExportJob(job));
      Variant tree;
      uint32_t page = 1;
      // The first request of a freshly opened report is either for the group tree or for a page
      // within the group at path 1, and no whole run goes before it. Whichever comes first, the
      // pages shown afterwards must be complete.
      CHECK((asksForTree
                 ? job->RenderTotallerETF({}, "", {.root = none, .mostGroups = none}, &tree, IReport::iid)
                 : job->GetPage({.groupPath = {1, {1}}}, page, IReport::iid)) == S_OK);
      CHECK(opened.pages() == pages);
    });
}

TEST_CASE("A report keeps its data after a save, also when the file does not") {
  for (const Design& design : kDesigns) {
    CAPTURE(design.name);
    KeptReport report(design.orders);
    design.make(report);
    const std::string pages = report.pages(), path = report.folder / "own.rpt";
    report.emptyDatabase();
    report.document().SetSaveDataWithReport(true);
    // Repeated saves to the same file make the report use the file it has just written as its own.
    // With the database empty, the second and third save can take the records only from what the
    // one before has left.
    for (int save = 0; save < 3; ++save) {
      must(report.document().DoSave(path, true));
      CHECK(report.pages() == pages);
      CHECK(KeptReport(path).pages() == pages);
    }
    // Saving without data over the file that held them must not take the records from the open
    // report. It still shows its pages, and it can store them again in the next file.
    report.document().SetSaveDataWithReport(false);
    must(report.document().DoSave(path, true));
    CHECK(report.pages() == pages);
    CHECK_FALSE(KeptReport(path).document().HasSavedData(true));
    CHECK(KeptReport(report.save()).pages() == pages);
  }
}
TEST_CASE("A host gets no data that an edit has made wrong") {
  const Design edits[] = {
      {"nothing", 0,
       [](KeptReport&) {
       }},
      {"a selection", 0,
       [](KeptReport& r) {
         r.select("{O.Amount} > 15");
       }},
      {"a formula", 0,
       [](KeptReport& r) {
         r.setFormula("@While", "WhileReadingRecords; NumberVar read := read + 1; read");
       }},
  };
  for (const Design& edit : edits) {
    CAPTURE(edit.name);
    KeptReport report;
    kDesigns[4].make(report);
    report.pages();
    // The edit is not run before the host's save, so the records that go into the storage must be
    // brought up to date or chosen in such a way that the opened report shows what the edited one
    // does. The case without an edit gives the ordinary result to start from.
    edit.make(report);
    KeptReport opened(report.saveForHost());
    CHECK(opened.document().HasSavedData(true));
    CHECK(opened.pages() == report.pages());
  }
}

TEST_CASE("What a host does while a changed report waits for its first record") {
  // Each case is something the host does from within the wait. endsRun tells whether the waiting
  // run can still finish: after a save it goes on, while a run whose data source has been taken
  // away has to throw.
  const struct {
    std::string_view what;
    void (*act)(KeptReport&);
    bool endsRun;
  } cases[] = {
      {"it saves",
       [](KeptReport& r) { CHECK_FALSE(KeptReport(r.saveForHost()).document().HasSavedData(true)); }, false},
      {"it takes the data source away",
       [](KeptReport& r) { r.document().GetDataSourceManager()->DropSourcesFromLevel(0); }, true},
  };
  KeptReport fresh;
  fresh.show("O.Country");
  const std::string pages = fresh.pages();
  for (const auto& c : cases) {
    CAPTURE(c.what);
    KeptReport report;
    report.document().SetSaveDataWithReport(true);
    report.pages();
    report.show("O.Country");
    {
      const WorkWhileWaiting host(report, [&] { c.act(report); });
      if (c.endsRun)
        CHECK_THROWS(report.pages());
      else
        CHECK(report.pages() == pages);
    }
    // This run comes after the helper has gone and must succeed in both cases, also where the one
    // before was broken off.
    CHECK(report.pages() == pages);
  }
}

TEST_CASE(
    "Who saves while a changed report waits for its first record learns why its data cannot be read now") {
  for (const bool wantsData : {true, false}) {
    CAPTURE(wantsData);
    KeptReport report;
    report.document().SetSaveDataWithReport(true);
    report.pages();
    report.show("O.Country");
    const std::string path = report.folder / "own.rpt";
    // A save from within the wait asks whether to read the missing data. Yes leads to a second
    // message, because a read is already going on, and the save ends as cancelled. No saves the
    // report without them. The expectations on the dialogs are set before the call that shows
    // them.
    const WorkWhileWaiting user(report, [&] {
      DialogScript::answer("read all the data", wantsData ? IDYES : IDNO);
      if (wantsData) DialogScript::answer("The database is already being read.", IDOK);
      CHECK(report.document().DoSave(path, true) == (wantsData ? error::userCancelled : ErrorCode()));
      CHECK(DialogScript::failures() == "");
    });
    const std::string pages = report.pages();
    CHECK(pages == report.pages());
    // The file exists just where the answer was no; a cancelled save must not leave one behind.
    // The two runs above show that the waiting query went on to its end either way.
    CHECK(std::filesystem::exists(path) == !wantsData);
  }
}

TEST_CASE("Who cancels the query that a save has begun cancels the save") {
  KeptReport report;
  report.document().SetSaveDataWithReport(true);
  report.select("{O.Amount} = 2");
  const client::Report program = handleOf<client::Report>(report.document());
  program.ReadRecords();
  report.select("{O.Amount} <= 3");
  const std::string path = report.folder / "own.rpt";
  // The save itself begins the query here, after the question has been answered with yes. The
  // cancelling comes while that query waits and so has to reach the save: it returns
  // userCancelled, and no file is written.
  const WorkWhileWaiting user(report, [&] { program.CancelPrinting(); });
  DialogScript::answer("read all the data", IDYES);
  CHECK(report.document().DoSave(path, true) == error::userCancelled);
  CHECK(DialogScript::failures() == "");
  CHECK_FALSE(std::filesystem::exists(path));
}

TEST_CASE("A host saves the data that are whole while a query for other parameter values waits") {
  KeptReport report;
  report.show(report.details(), report.addParameter("Rate", FieldType::Number));
  const std::string pages = report.pages();
  DataSourceUse other;
  prepareForRate(report, 2, other);
  ComPtr<IStorage> saved;
  // The data source for the rate 2 has no records yet when the host saves, but the one shown
  // before is complete. The storage must hold that one, and the waiting query goes on afterwards
  // and delivers its 20 records.
  const WorkWhileWaiting host(report, [&] { saved = report.saveForHost(); });
  must(other->ReadAllRecords(nullptr));
  CHECK(other->GetRecordCount() == 20);
  REQUIRE(saved);
  KeptReport opened(saved);
  opened.emptyDatabase();
  CHECK(opened.pages() == pages);
}

TEST_CASE("Another data source may read while one waits for its first record") {
  for (const bool readsAll : {false, true}) {
    CAPTURE(readsAll);
    KeptReport report(3000);
    report.show(report.details(), report.addParameter("Rate", FieldType::Number));
    DataSourceUse one, two;
    prepareForRate(report, 1, one);
    // The second source is made and read inside the wait of the first, either wholly or for one
    // portion. The helper frees the server before this, or the inner read would wait as well.
    const WorkWhileWaiting host(report, [&] {
      prepareForRate(report, 2, two);
      bool done = false;
      must(readsAll ? two->ReadAllRecords(nullptr) : static_cast<DSDataSource&>(*two).ReadMoreRecords(done));
    });
    // The first source has to come first in this list: reading it causes the wait in which the
    // second one is created. When the loop reaches the second, its use is set, and a partial read
    // is completed. Both must end with the full 3000.
    for (const DataSourceUse* use : {&one, &two}) {
      must((*use)->ReadAllRecords(nullptr));
      CHECK((*use)->GetRecordCount() == 3000);
    }
  }
}

TEST_CASE("What is taken away while its cross-tabs are totalled ends with the reading") {
  const QMModuleApp serving;
  const struct {
    std::string_view what;
    void (*takeAway)(RDReportDocument&);
  } cases[] = {
      {"the data source",
       [](RDReportDocument& d) {
         d.GetDataSourceManager()->DropSourcesFromLevel(0);
       }},
      {"its records",
       [](RDReportDocument& d) {
         d.GetDataSourceManager()->DiscardSavedData(true);
       }},
      {"all records",
       [](RDReportDocument& d) {
         must(d.DiscardAllSavedData());
       }},
  };
  for (const auto& c : cases) {
    CAPTURE(c.what);
    KeptReport report(5000);
    addCrossTab(*report.definition().GetAreaPairForLevel(0)->GetArea(false).GetSections()[0],
                {{"O.Id"}, {"O.City", "O.Country"}, {"O.Amount"}});
    bool done = false;
    const TimedWork host(0, [&] {
      auto* source = static_cast<DSDataSource*>(report.document().GetDataSourceManager()->GetDataSourceAt(0));
      // Ticks come before there is a source and after the work is done, and neither may act. The
      // check of done also lets the second reading below run undisturbed.
      if (done || !source) return;
      source->SetPumpInterval(0);
      const ReadingState& state = source->GetReadingState();
      // Waits for the moment at which the records are there but the totals of the cross-tab are
      // not. An interval of 0 and a grid with one row for each of 5000 orders give the timer a
      // chance to come in between.
      if (!state.holdsRecords || state.totalsComplete) return;
      done = true;
      c.takeAway(report.document());
    });
    DataSourceUse source;
    // The reading has to end with an exception and an empty use, and must not go on with what was
    // taken away. CHECK(done) makes sure that the moment was really met; the next reading then
    // gets all 5000 records.
    CHECK_THROWS(report.readRecords(source));
    CHECK(done);
    CHECK_FALSE(source);
    report.readRecords(source);
    CHECK(source->GetRecordCount() == 5000);
  }
}

TEST_CASE("A chart of a cross-tab that has lost its values does not cost the report its data") {
  ChartedReport report;
  RDSection& footer = *report.definition().GetAreaPairForLevel(0)->GetArea(false).GetSections()[0];
  RDCrossTabObject& grid = addCrossTab(footer, {{"O.City"}, {"O.Country"}, {"O.Amount"}});
  const Ref<RDChartStyle> style = report.style();
  auto data = std::make_unique<RDCrossTabValueGridDefinition>(report.definition(), grid, 0,
                                                              GridLayout::Columns, false);
  must(report.document().SubmitCommand(std::make_unique<InsertChartCommand>(
      report.document(), std::move(data), style, footer, Rect{0, 0, 3000, 2000})));
  // The summary goes after the chart has been made from it, so the chart refers to a grid without
  // values. The layout is computed again before the report runs, and each saved form must still
  // have its data.
  grid.GetDefinition().RemoveSummary(0);
  grid.Layout();
  const std::string pages = report.pages();
  report.forEachSavedForm([&](KeptReport& opened, const std::string& form) {
    CAPTURE(form);
    CHECK(opened.document().HasSavedData(true));
    CHECK(opened.pages() == pages);
  });
}

TEST_CASE("Records of other parameter values are saved as the report selects them now") {
  KeptReport report;
  report.show(report.details(), report.addParameter("Rate", FieldType::Number));
  const auto pagesFor = [](KeptReport& report, double rate, DataSourceUse& use) {
    prepareForRate(report, rate, use);
    must(use->ReadAllRecords(nullptr));
    return report.words.ofSource(*use);
  };
  // Two sources with different rates have been read when the selection changes, and the save must
  // apply it to both. Each then gives the amounts 20 and 21 with its own rate in the last column.
  DataSourceUse one, two, again;
  pagesFor(report, 1, one);
  pagesFor(report, 2, two);
  report.select("{O.Amount} > 19");
  KeptReport opened(report.save());
  CHECK(pagesFor(opened, 1, again) == "q 20.00 1.00 p 21.00 1.00");
  CHECK(pagesFor(opened, 2, again) == "q 20.00 2.00 p 21.00 2.00");

  // Records on which it fails do not cost the others.
  KeptReport failing;
  failing.show(failing.details(), failing.addParameter("Rate", FieldType::Number));
  pagesFor(failing, 1, one);
  pagesFor(failing, 2, two);
  // For the rate 1 this divides by zero, so its records cannot be selected. For the rate 2 it is
  // 19 / 1, which selects the amounts 20 and 21. The file must keep the second set although the
  // first one fails.
  failing.select("{O.Amount} > 19 / ({?Rate} - 1)");
  KeptReport others(failing.save());
  CHECK(others.document().HasSavedData(true));
  CHECK(pagesFor(others, 2, again) == "q 20.00 2.00 p 21.00 2.00");

  // Nobody has asked for those that lack a column.
  KeptReport changed;
  changed.show(changed.details(), changed.addParameter("Rate", FieldType::Number));
  pagesFor(changed, 1, one);
  changed.show("O.Id");
  changed.document().SetModified(true);
  changed.pages();
  // The count of rows is taken after the run, so it covers the save alone. The records for the
  // rate 1 lack O.Id, but the save must not read them again just to complete them.
  const uint32_t before = changed.database().server().rowsRead;
  changed.save();
  CHECK(changed.database().server().rowsRead == before);
}

TEST_CASE("A drill-down is kept too") {
  KeptReport report;
  report.addGroup(report.field("O.Country"));
  report.addGroup(report.field("O.City"));
  report.showTotal(1);
  report.pages();
  auto drillInto = [](KeptReport& report, const GroupPath& path, DataSourceUse& use) {
    DSDataSourceManager& sources = *report.document().GetDataSourceManager();
    DSDataSourceBase::DrillDown group;
    DSDataSourceBase* found = nullptr;
    // The first source knows the groups and turns a path into the node to drill into. Positions in
    // a path begin at 0: {1, {1}} is the second country, and {2, {1, 2}} is the third city in it.
    // That country lists p, q, r and s, so the third one is r with 19.00.
    must(sources.GetDataSourceAt(0)->AskGroupNodeByPath(path, group));
    must(sources.GetDataSource(DSDataSourceParameters(&report.document(), std::move(group)), found));
    use.Set(found);
    return report.words.ofSource(*found);
  };
  DataSourceUse group, city;
  const std::string pages = "p 9.00 q 4.00 r 19.00 s 14.00 46.00", ofCity = "r 19.00";
  CHECK(drillInto(report, {1, {1}}, group) == pages);
  CHECK(drillInto(report, {2, {1, 2}}, city) == ofCity);
  KeptReport opened(report.save());
  report.emptyDatabase();
  // The report itself, the country and the city make three sources. After both drill-downs have
  // been asked for again there are still three, so the stored ones were found and no new ones were
  // made. The total 46.00 is 9 + 4 + 19 + 14.
  CHECK(opened.document().GetDataSourceManager()->GetDataSourceCount() == 3);
  DataSourceUse again;
  CHECK(drillInto(opened, {1, {1}}, again) == pages);
  CHECK(drillInto(opened, {2, {1, 2}}, again) == ofCity);
  CHECK(opened.document().GetDataSourceManager()->GetDataSourceCount() == 3);
}

namespace {

void addAlert(KeptReport& report, std::string condition) {
  const auto alert = makeRef<RDReportAlert>(&report.definition());
  alert->SetName("Many");
  alert->SetEnabled(true);
  // The condition is a formula of its own kind, added under an empty name. The alert is complete
  // before it goes into the definition, and the levels of the alerts are computed after that, as
  // the condition has to be known by then.
  alert->SetConditionFormula(&report.addFormula("", std::move(condition), {FLFormulaKind::AlertCondition}));
  REQUIRE(report.definition().AddReportAlert(alert));
  report.definition().RecomputeAlertLevels();
}

// The records that raise it.
void prepareAlert(KeptReport& report, DataSourceUse& use) {
  DSDataSourceParameters parameters(&report.document());
  DSDataSourceBase* found = nullptr;
  // The alert is part of the parameters, so the records that raise it form a data source of their
  // own beside that of the report. The name must be the one that addAlert gives, "Many".
  parameters.AddAlert(*report.definition().FindReportAlert("Many"));
  must(report.document().GetDataSourceManager()->GetDataSource(parameters, found));
  must(report.document().GetDataSourceManager()->PrepareDataSources(found, {}));
  use.Set(found);
}

std::string withAlert(KeptReport& report, DataSourceUse& use) {
  prepareAlert(report, use);
  must(use->ReadAllRecords(nullptr));
  report.document().ResetFormatters(false);
  return report.words.ofSource(*use);
}

}  // namespace

TEST_CASE("The records that raise an alert are shown from those of the report, also after both were kept") {
  const struct {
    VRSortDirection direction;
    const char *pages, *fewer;
  } orders[] = {
      {vrDescendingOrder, "p 21.00 q 20.00 r 19.00 60.00", "q 20.00 r 19.00 39.00"},
      {vrAscendingOrder, "r 19.00 q 20.00 p 21.00 60.00", "r 19.00 q 20.00 39.00"},
  };
  for (const auto& order : orders) {
    KeptReport report;
    report.sortBy("O.Amount", order.direction);
    report.showTotal(0);
    addAlert(report, "{O.Amount} > 18");
    report.pages();

    DataSourceUse use, again;
    CHECK(withAlert(report, use) == order.pages);
    KeptReport opened(report.save());
    report.emptyDatabase();
    CHECK(opened.document().GetDataSourceManager()->GetDataSourceCount() == 2);
    CHECK(withAlert(opened, again) == order.pages);
    for (KeptReport* each : {&report, &opened}) {
      each->select("{O.Amount} < 21");
      CHECK(withAlert(*each, use) == order.fewer);
    }
  }
}

TEST_CASE("Reading the records of an alert again after a formula has changed leaves the pages alone") {
  KeptReport report;
  report.addGroup(report.field("O.City"));
  report.show(report.details(), report.addFormula("Number", "0"));
  addAlert(report, "{O.Amount} > 18");
  DataSourceUse use;
  for (const char* step : {"1", "2"}) {
    report.setFormula("@Number", std::string("WhileReadingRecords; NumberVar n := n + ") + step);
    // The report is run, then the records of the alert are read, then the report is shown once
    // more. Reading for the alert may evaluate @Number again, but its counting must not leak into
    // the pages. The second step changes the text, so values from the first must not turn up
    // either.
    const std::string pages = report.pages();
    prepareAlert(report, use);
    must(use->ReadAllRecords(nullptr));
    CHECK(report.pages() == pages);
  }
}

TEST_CASE("Showing the records of an alert leaves the report's variables alone") {
  for (const bool showsAlert : {false, true}) {
    KeptReport report(2100);
    addAlert(report, "{O.Id} > 0");
    // For each record the selection adds 2 and the formula adds 1 to the same n, so 2100 records
    // bring it to 6300. The last record starts from 2099 * 3 = 6297; the formula makes it 6298,
    // which is what the pages show, and the selection then 6300.
    report.select("NumberVar n; n := n + 2; {O.Id} > 0");
    report.addFormula("Count", "WhileReadingRecords; NumberVar n; n := n + 1; 'n' + ToText(n, 0, '')");
    report.show("@Count");
    DataSourceUse whole, ofAlert;
    report.readRecords(whole);
    if (showsAlert) {
      prepareAlert(report, ofAlert);
      for (bool done = false; !done;) must(static_cast<DSDataSource&>(*ofAlert).ReadMoreRecords(done));
    }
    // The details are suppressed while n is below 6300, a value that is reached just at the end of
    // the reading. If showing the alert's records had changed n to something smaller, the details
    // would vanish and the last text would be missing.
    report.details().GetDesignOptions().SetFormula(
        SectionOption::Suppress,
        &report.addFormula(std::string(kUnnamedFormula), "WhilePrintingRecords; NumberVar n; n < 6300",
                           {FLFormulaKind::Format, kFlagAttribute, FormulaName::SectionVisibility}));
    report.document().SetModified(true);
    CHECK(report.pages().ends_with("n6298"));
  }
}

TEST_CASE("Damage in saved data costs one run at most") {
  KeptReport report;
  // Two designs are laid over each other so that one report has memos, totals, formulas and
  // variables, which gives the named streams something to hold.
  for (const Design& design : {kDesigns[1], kDesigns[4]}) design.make(report);
  const std::string pages = report.pages();
  const ComPtr<IStorage> whole = report.saveForHost();
  // A fixed seed makes the damage the same in each run, so a failure can be repeated by its stream
  // and number.
  std::mt19937 random(1);
  for (std::string_view stream : {"DataSourceManager", "SavedRecordsStream", "FormulaRecordsStream",
                                  "MemoValuesStream", "TotallerStream", "ConstantRecordsStream"})
    for (int i = 0; i < 40; ++i) {
      CAPTURE(std::string(stream));
      CAPTURE(i);
      const ComPtr<IStorage> damaged = newStorage();
      REQUIRE(whole->CopyTo(*damaged) == S_OK);
      std::string bytes = bytesOfStream(*whole, stream);
      // The value lies between 1 and 255, so the exclusive or changes the byte in each case; a 0
      // would leave the copy undamaged.
      bytes[random() % bytes.size()] ^= char(1 + random() % 255);
      replaceStream(*damaged, streamNamed(*whole, stream), bytes);

      KeptReport opened(damaged);
      try {
        // Damage may go unnoticed or make this run throw a runtime_error, and both are accepted.
        // After a throw the next run must read the database, which is still full, and show the
        // right pages, so the damaged records must not be tried again.
        opened.pages();
      } catch (const std::runtime_error&) {
        CHECK(opened.pages() == pages);
      }
    }
}

TEST_CASE("Damaged records do not keep a report from being saved without them") {
  KeptReport report;
  const std::string pages = report.pages();
  const ComPtr<IStorage> storage = report.saveForHost();
  std::string bytes = bytesOfStream(*storage, "SavedRecordsStream");
  bytes[bytes.size() / 2] ^= 1;
  replaceStream(*storage, streamNamed(*storage, "SavedRecordsStream"), bytes);
  KeptReport opened(storage);
  // The save is asked to leave the data out, so it has no need of the damaged records and must not
  // fail on them. The pages afterwards can come from the database, which was not emptied.
  opened.document().SetSaveDataWithReport(false);
  must(opened.document().SaveEmbedding(*newStorage(), false));
  must(opened.document().SaveCompleted(nullptr));
  CHECK(opened.pages() == pages);
}

TEST_CASE("A host's storage keeps its data when the host never completes a save") {
  KeptReport report;
  const std::string pages = report.pages();
  for (const bool sameAsLoad : {true, false}) {
    CAPTURE(sameAsLoad);
    const ComPtr<IStorage> storage = report.saveForHost();
    {
      KeptReport opened(storage);
      CHECK(opened.pages() == pages);
      // A host's save has two steps, SaveEmbedding and SaveCompleted, and the second is left out
      // here. Saving into the storage the report was loaded from replaces what it reads from,
      // while a new storage leaves the old one alone. Either way the first storage must serve a
      // later report with the database empty.
      must(opened.document().SaveEmbedding(sameAsLoad ? *storage : *newStorage(), sameAsLoad));
      CHECK(opened.pages() == pages);
    }
    KeptReport again(storage);
    again.emptyDatabase();
    CHECK(again.pages() == pages);
  }
}

TEST_CASE("A host completes its save after another one to a file, and the new storage keeps the data") {
  KeptReport report;
  const std::string pages = report.pages();
  const ComPtr<IStorage> storage = newStorage();
  {
    KeptReport opened(report.saveForHost());
    CHECK(opened.pages() == pages);
    must(opened.document().SaveEmbedding(*storage, false));
    // A save to a file comes between the two steps of the host's save. SaveCompleted must then
    // still make the report use the host's new storage, so that the next save with true writes
    // into it.
    opened.save();
    must(opened.document().SaveCompleted(storage));
    CHECK(opened.pages() == pages);
    must(opened.document().SaveEmbedding(*storage, true));
    must(opened.document().SaveCompleted(nullptr));
  }
  KeptReport again(storage);
  again.emptyDatabase();
  CHECK(again.pages() == pages);
}

TEST_CASE("A host's storages keep their data in whatever order it saves, looks and completes") {
  KeptReport report;
  const std::string pages = report.pages();
  forEachSeed(seedsUpTo(40), [&](uint32_t seed) {
    std::mt19937 random(seed);
    const ComPtr<IStorage> storages[] = {report.saveForHost(), newStorage()};
    // own is the index of the storage the report works with, and the other one is 1 - own. It
    // changes when the host completes a save to the other storage. That cannot happen before such
    // a save was made, so storages[1] is the first to be written as the other one.
    size_t own = 0;
    bool isOtherWritten = false;
    {
      KeptReport opened(storages[own]);
      RDReportDocument& document = opened.document();
      bool isAwaited = false;  // The host may still complete its save to the other storage.
      for (int call = 0; call < 8; ++call) {
        // The calls are 0 to look, 1 to save to a file, 2 to save into the report's own storage, 3
        // to save into the other one, 4 to complete without changing the storage, and 5 to
        // complete with the other one. The last does nothing unless a save to that storage is
        // still awaited.
        const uint32_t kind = random() % 6;
        if (kind == 0) CHECK(opened.pages() == pages);
        if (kind == 1) opened.save();
        if (kind == 2) must(document.SaveEmbedding(*storages[own], true));
        if (kind == 3) must(document.SaveEmbedding(*storages[1 - own], false));
        if (kind == 4) must(document.SaveCompleted(nullptr));
        if (kind == 5 && isAwaited) {
          own = 1 - own;
          // About half of the time the host takes the old storage away before it hands over the
          // new one, so both ways of changing over are tried.
          if (random() % 2) document.ReleaseStorage();
          must(document.SaveCompleted(storages[own]));
        }
        isOtherWritten |= kind == 3;
        // A save to the other storage may still be completed after looks and saves to files, but
        // no longer after another host call. With 3, 0, 5 the report changes over; with 3, 4, 5
        // the 4 has ended the wait and the 5 is passed over.
        isAwaited = kind == 3 || (isAwaited && kind < 2);
      }
    }
    for (const ComPtr<IStorage>& storage : storages) {
      // The second storage starts empty and is skipped if no save went there. Each one that was
      // written must serve without the database, also the one the report has left.
      if (storage == storages[1] && !isOtherWritten) continue;
      KeptReport again(storage);
      again.emptyDatabase();
      CHECK(again.pages() == pages);
    }
  });
}

TEST_CASE("Saved records that a formula of the date chose stay as time passes, but not when it is edited") {
  const struct {
    const char* formula;
    uint32_t records;
  } cases[] = {{"Day (CurrentDate)", 5}, {"Day (CurrentDate) - 1", 2}};
  // On 5 May the formula selects five records, and the file is opened as if on 3 May. With its
  // text unchanged the five must stay, although the day alone would now allow three. With "- 1"
  // the formula is a new one and is evaluated for the third: 3 - 1 leaves two.
  KeptReport report;
  report.addFormula("Today", cases[0].formula);
  report.select("{O.Id} <= {@Today}");
  report.document().SetPrintDate(QMDateToDayNumber(2004, 5, 5), false);
  DataSourceUse read;
  report.readRecords(read);
  for (const auto& [formula, records] : cases)
    report.forEachSavedForm([&](KeptReport& opened, const std::string& form) {
      CAPTURE(form);
      opened.setFormula("@Today", formula);
      opened.document().SetPrintDate(QMDateToDayNumber(2004, 5, 3), false);
      DataSourceUse kept;
      opened.readRecords(kept);
      CHECK(kept->GetSelectedRecordCount() == records);
    });
}

// Lets a formula of the date choose the report's records, and opens each form in which they are saved on an
// earlier day, when the formula would choose fewer.
static void forEachOpenedEarlier(KeptReport& report,
                                 const std::function<void(KeptReport& opened, uint32_t records)>& use) {
  report.document().SetPrintDate(QMDateToDayNumber(2004, 5, 5), false);
  DataSourceUse read;
  // The second one chooses among the records of the first.
  for (const auto& [selection, records] :
       {std::pair("{O.Id} <= Day (CurrentDate)", 5u), {"{O.Id} <= Day (CurrentDate) and {O.Id} <> 3", 4u}}) {
    CAPTURE(std::string(selection));
    report.select(selection);
    report.readRecords(read);
    report.forEachSavedForm([&, records = records](KeptReport& opened, const std::string& form) {
      CAPTURE(form);
      opened.document().SetPrintDate(QMDateToDayNumber(2004, 5, 3), false);
      use(opened, records);
    });
  }
}

TEST_CASE("Saved records that a formula of the date chose are all there for a file of the older format") {
  KeptReport report;
  forEachOpenedEarlier(report, [](KeptReport& opened, uint32_t records) {
    opened.sortBy("O.City", vrDescendingOrder);
    DataSourceUse kept;
    opened.readRecords(kept);
    // The first round analyses the reports once and the second twice, with a new sort before each.
    // Analysing again prepares the records for the older format, and at that point the date
    // formula could be applied with the new date; the number of selected records shows that it was
    // not.
    for (int analyses : {1, 2}) {  // A save that asks the user has two.
      while (analyses--) must(opened.document().AnalyseAllReports({.direct = true}));
      must(kept->ReadAllRecords(nullptr));
      CHECK(kept->GetSelectedRecordCount() == records);
      opened.sortBy("O.Id");
    }
  });
}

// Pages evaluate the formula themselves, as long as nobody needs it before.
TEST_CASE(
    "Records for a file of the older format have the values of all formulas, however soon it is saved") {
  for (const int days : {0, 1}) {
    CAPTURE(days);
    KeptReport report;
    report.addFormula("Twice", "{O.Amount} * 2");
    report.show("@Twice");
    report.document().SetPrintDate(QMDateToDayNumber(2004, 5, 5), false);
    DataSourceUse read;
    report.readRecords(read);
    const auto isInRecords = [&] {
      const auto& analysis = dynamic_cast<const DSReportAnalysis&>(*read->GetAnalysis());
      // Tells whether the value of @Twice is computed while reading and so stored with the
      // records, or left to the pages. It looks at the analysis of the source that was read first,
      // so it sees whether that same source has been changed.
      return analysis.GetLevelOf(report.field("@Twice")) == EvaluationLevel::WhileReading;
    };
    CHECK_FALSE(isInRecords());
    report.document().SetPrintDate(QMDateToDayNumber(2004, 5, 5 + days), false);
    // The older format needs the value in the records, so the direct analysis has to move the
    // formula there. It is tried on the day of the read and on the next day, since a changed date
    // must not keep the move from happening.
    must(report.document().AnalyseAllReports({.direct = true}));
    CHECK(isInRecords());
  }
}

TEST_CASE("A report that the older format has no room for goes on after such a save has failed") {
  KeptReport report;
  report.document().SetPrintDate(QMDateToDayNumber(2004, 5, 5), true);
  std::string lengths = "0";
  // Each of the 300 formulas gives more than 240 characters, so a record that stored them all
  // would need over 72,000. The formula for the lengths uses each one, which makes them necessary
  // without showing them.
  for (int i = 0; i < 300; ++i) {
    const std::string name = "Long" + std::to_string(i);
    report.addFormula(name, "{O.City} + Space(240)");
    lengths += " + Length({@" + name + "})";
  }
  report.show(report.details(), report.addFormula("Lengths", lengths));
  report.show(report.details(), report.addParameter("Rate", FieldType::Number));
  const auto rowsFor = [&](double rate, DataSourceUse& use) {
    prepareForRate(report, rate, use);
    must(use->ReadAllRecords(nullptr));
    return report.words.ofSource(*use);
  };
  DataSourceUse one, two;
  const std::string rows = rowsFor(1, one);
  // The analysis is expected to give an error here, and clearing it keeps it from being taken for
  // that of a later step. The rows of the rate 1 must then come out as before.
  CHECK(report.document().AnalyseAllReports({.direct = true}));
  QMClearError();
  CHECK(rowsFor(1, one) == rows);
  rowsFor(2, two);
  const auto& analysis = dynamic_cast<const DSReportAnalysis&>(*two->GetAnalysis());
  // A source made after the failure must still leave the formula to the pages. Were the demand of
  // the older format to remain in force, the formula would be at the level of reading and this
  // source would run out of room as well.
  CHECK(analysis.GetLevelOf(report.field("@Lengths")) == EvaluationLevel::WhilePrinting);
}

TEST_CASE("A save in the older format leaves the date of the data, and the count of those that were read") {
  KeptReport report;
  // Asks for the date of the data through a read of its own, so it works for the open report and
  // for one opened from a file.
  const auto dateOf = [](KeptReport& of) {
    DataSourceUse use;
    of.readRecords(use);
    return static_cast<DSDataSource&>(*use).GetDataDate();
  };
  report.addFormula("Count", "WhileReadingRecords; NumberVar n; n := n + 1; 'n' + ToText (n, 0, '')");
  for (const char* name : {"O.Id", "@Count"}) report.show(name);
  report.pages();
  const int32_t date = dateOf(report);
  report.select("{O.Id} <> 2");
  const std::string pages = report.pages();
  CHECK(pages.find("n3") != std::string::npos);
  KeptReport opened(report.save(FileFormat::Older));
  for (KeptReport* each : {&report, &opened}) {
    // The selection is changed after the first read and before the save. The date must stay that
    // of the first read, and the pages with their counts must be the same before and after the
    // older format has been written.
    CHECK(each->pages() == pages);
    CHECK(dateOf(*each) == date);
  }
}

TEST_CASE("Saved records that a formula of the date chose still raise their alerts, and are shown for them") {
  KeptReport report;
  addAlert(report, "{O.Id} > 2");
  forEachOpenedEarlier(report, [](KeptReport& opened, uint32_t records) {
    DataSourceUse whole, ofAlert;
    opened.readRecords(whole);
    CHECK(whole->GetSelectedRecordCount() == records);
    prepareAlert(opened, ofAlert);
    must(ofAlert->ReadAllRecords(nullptr));
    // The alert wants an Id above 2. From the Ids 1 to 5 that leaves three, and from 1, 2, 4 and 5
    // it leaves two, in both cases two fewer than the report has. Applying the date again for the
    // alert would leave fewer still.
    CHECK(ofAlert->GetSelectedRecordCount() == records - 2);
  });
}

TEST_CASE("What was read stays, also in the file, while a formula is wrong and after a group was inserted") {
  const struct {
    const char* what;
    // spoil brings the report into a state that cannot run, and repair undoes or corrects it. The
    // texts are set without compiling them here, so the save has to cope with them as they are.
    void (*spoil)(KeptReport&);
    void (*repair)(KeptReport&);
  } faults[] = {
      {"an SQL expression",
       [](KeptReport& r) {
         RDSQLExpressionFieldDefinition* expression = nullptr;
         must(r.fields().GetSQLExpressionField("Upper", expression));
         expression->SetExpressionText("UPPER(Name)");
         r.show(r.details(), *expression);
       },
       [](KeptReport& r) {
         const auto& objects = r.details().GetObjects();
         // The expression was shown last and is therefore the last object of the details, so
         // repair has to come before anything else is added there.
         must(RemoveObject(r.definition(), *objects[objects.GetSize() - 1]));
       }},
      {"the selection of records",
       [](KeptReport& r) { r.definition().GetRecordSelectionFormula()->SetFormulaText("{O.Amount} >"); },
       [](KeptReport& r) {
         r.select("{O.Amount} > 9");
       }},
      {"the selection of groups",
       [](KeptReport& r) {
         r.definition().GetGroupSelectionFormula()->SetFormulaText("Sum({O.Amount}, {O.Id}) > 0");
       },
       [](KeptReport& r) {
         r.definition().GetGroupSelectionFormula()->SetFormulaText("");
       }},
      {"a formula that is shown", [](KeptReport& r) { r.show(r.details(), r.addFormula("Faulty", "1 +")); },
       [](KeptReport& r) {
         r.setFormula("@Faulty", "1 + {O.Amount}");
       }},
  };
  for (auto& fault : faults)
    for (const bool inserted : {false, true}) {
      CAPTURE(std::string(fault.what));
      CAPTURE(inserted);
      KeptReport report;
      RDFieldDefinition& net = report.addFormula("Net", "{O.Amount} * 2");
      const auto group = [&](uint16_t level, std::string_view by) {
        report.addGroup(report.field(by));
        report.show(*report.definition().GetAreaPairForLevel(level)->GetFooterArea().GetSections()[0],
                    report.summary(net, level));
      };
      group(1, "O.Country");
      report.pages();
      // The second group is added after the run, so the stored records have neither its order nor
      // its totals when the report is saved. Both have to be made later from what was read for the
      // first group.
      if (inserted) group(2, "O.City");
      fault.spoil(report);
      KeptReport opened(report.save());
      CHECK(opened.document().HasSavedData(true));
      for (KeptReport* each : {&report, &opened}) {
        // The database is emptied before the repair, so once the formula is right again both
        // reports can draw just on the records read before the fault. The lower limit for the
        // length rules out that they agree merely by being nearly empty.
        each->emptyDatabase();
        fault.repair(*each);
      }
      const std::string pages = report.pages();
      CHECK(pages.size() > 100);
      CHECK(opened.pages() == pages);
    }
}

TEST_CASE("A report's saved records serve on when a table gets another name") {
  KeptReport report;
  const std::string pages = report.pages();
  KeptReport opened(report.save());
  opened.emptyDatabase();
  // The new alias changes the name by which the report calls the table, not the records that were
  // read from it. The database is empty, so taking the renamed table for another one would show in
  // the pages.
  must(opened.definition().GetDatabaseDefinition().SetTableAlias(0, "Bills"));
  CHECK(opened.pages() == pages);
}
