// Whose records are shown after the selection was changed: those of the database.
#include <array>
#include <filesystem>
#include <span>

#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/PrintingStatus.h"
#include "client/ReportAlert.h"
#include "client/ReportAlerts.h"
#include "designer_user.h"
#include "dialogs/export.h"
#include "dialogs/parameters.h"
#include "dialogs/sql-log-on.h"
#include "dialogs/sql-servers.h"
#include "support/sqlite_rows.h"
#include "varied_report.h"

using namespace vr;

namespace {

// This is how the question begins that a changed selection brings up over saved records. No
// filters the records at hand, and Yes reads the database.
constexpr char kQuestion[] = "The selection has changed.";

// The formula is kept as a pointer until the step runs, so it has to be a literal or live as long
// as the script.
auto selectBy(DesignWindow& window, const char* formula) {
  return doing([&window, formula] { window.report().setRecordSelectionFormula(formula); });
}
// The expected number is fixed when the script is put together, before its first step. Rows that a
// step adds later have to be added to it by the caller.
auto showsRecords(DesignWindow& window, int32_t records) {
  return [&window, records](CDialog&) {
    // A CHECK prints both numbers when they differ, which a plain false would not.
    CHECK(window.file().report().PrintingStatus().NumberOfRecordSelected() == records);
    return true;
  };
}

}  // namespace

TEST_CASE("A wider selection shows all of its records, and leaves what can be undone") {
  const TestFolder folder;
  saveVariedReport(folder.path);
  SqliteDatabase database(folder / "orders.db");
  // The condition on the quantity repeats in SQL what the formula asks with {?Least}, for which 2
  // is entered below.
  const auto count = [&](const std::string& condition) {
    return std::stoi(
        database.query("SELECT count(*) FROM orders WHERE quantity >= 2 AND " + condition)[0][0]);
  };
  DesignWindow window(folder / "varied.rpt");
  // The same command leads into the preview and back, which is why the steps called "design" use
  // it too.
  const auto preview = chooseInMenu("View|Preview");
  // This only queues the entry. It has to stand before the preview that asks for the value,
  // because the dialog opens within that command.
  const auto value = doing([] {
    DialogScript(enterValuesDialog::kTemplate).setText(enterValuesDialog::kDiscrete, "2").press(IDOK).queue();
  });
  // The narrow selection is read first, and then the wide one. If the preview only filtered the
  // records of the first, the orders up to 30 would be missing. The section is inserted before the
  // second reading, so that there is something to undo after it.
  sit(window,
      steps()
          .step("parameter", doing([&] { window.report().ParameterFields().Add("Least", vrNumberField); }))
          .step("few", selectBy(window, "{Orders.quantity} >= {?Least} and {Orders.id} > 30"))
          .step("value", value)
          .step("preview", preview)
          .expect(showsRecords(window, count("id > 30")))
          .step("design", preview)
          .step("all", selectBy(window, "{Orders.quantity} >= {?Least}"))
          .step("a section", chooseInMenu("Format|Section|Insert Below"))
          .step("value", value)
          .step("preview", preview)
          .expect(showsRecords(window, count("true")))
          .expect([&](CDialog&) {
            // Both variables are filled by the call. Only the first matters: reading the records
            // must leave the inserted section undoable.
            bool can = false;
            std::string name;
            window.file().report().as<client::DReport>().canUndo(can, name);
            return can;
          })
          .step("save", chooseInMenu("File|Save"))
          .step("close", closeWindow));

  // The report's file has the records now, and may be all that is left of them.
  DesignWindow again(folder / "varied.rpt");
  const auto answer = [](int id) {
    return doing([id] { DialogScript::answer(kQuestion, id); });
  };
  // First, No keeps the file's records, and the narrower selection filters them. Then the database
  // is moved away and the log-on cancelled: the failed reading must not cost the saved records.
  // Once the database is back, the reading succeeds and also finds the added order, hence the 1
  // above the count made beforehand.
  sit(again,
      steps()
          .step("few", selectBy(again, "{Orders.quantity} >= {?Least} and {Orders.id} > 30"))
          .step("keep", answer(IDNO))
          .step("preview", preview)
          .expect(showsRecords(again, count("id > 30")))
          .step("design", preview)
          .step("another order", doing([&] {
                  // With a quantity of 9 the new order meets the selection, so it tells a fresh
                  // reading from the records saved earlier.
                  database.execute(
                      "INSERT INTO orders SELECT 1000, customer, day, product, 9, price FROM orders LIMIT 1");
                }))
          .step("all", selectBy(again, "{Orders.quantity} >= {?Least}"))
          .step("away", doing([&] { std::filesystem::rename(folder / "orders.db", folder / "away.db"); }))
          .step("read", answer(IDYES))
          .step("no database", doing([] { DialogScript(logOnDialog::kTemplate).press(IDCANCEL).queue(); }))
          .step("preview", preview)
          .expect([&](CDialog&) { return again.report().HasSavedData(); })
          .step("back", doing([&] { std::filesystem::rename(folder / "away.db", folder / "orders.db"); }))
          .step("read again", answer(IDYES))
          .step("value", value)
          .step("preview again", preview)
          .expect(showsRecords(again, count("true") + 1))
          .step("leave", leave()));
}

TEST_CASE("The records of the other parts stay without a question when a subreport is deleted") {
  const TestFolder folder;
  saveVariedReport(folder.path);
  const auto preview = chooseInMenu("View|Preview");
  DesignWindow window(folder / "varied.rpt");
  // The preview reads the records and the save puts them into the file, so the second window
  // starts with saved data.
  sit(window,
      steps().step("read", preview).step("save", chooseInMenu("File|Save")).step("close", closeWindow));

  DesignWindow again(folder / "varied.rpt");
  const auto selectSubreport = doing([&] {
    // The cast gives an empty object for whatever is no subreport, so only a subreport gets
    // selected.
    for (const client::Object& object : again.report().Sections()["RF"].ReportObjects())
      if (object.as<client::SubreportObject>())
        again.surface()->selection.set({object.as<client::ReportObject>()});
  });
  const auto hasRecords = [&](CDialog&) {
    return again.report().HasSavedData();
  };
  // Only the warning about undo has an answer ready. The question about a changed selection has
  // none, and would be reported as unanswered if it came up.
  sit(again, steps()
                 .step("select", selectSubreport)
                 .step("confirm", doing([] { DialogScript::answer("It is not possible to undo", IDYES); }))
                 .step("delete", chooseInMenu("Edit|Delete"))
                 .expect(hasRecords)
                 .step("preview", preview)
                 .expect(hasRecords)
                 .step("leave", leave()));
}

TEST_CASE("A period shows the records of another date of printing as soon as that is set") {
  const TestFolder folder;
  saveVariedReport(folder.path);
  SqliteDatabase database(folder / "orders.db");
  DesignWindow window(folder / "varied.rpt");
  const auto preview = chooseInMenu("View|Preview");
  // The script is begun here and grows by four steps for each date. Nothing runs before the sit()
  // at the end.
  DialogScript script = steps().step("period", selectBy(window, "{Orders.day} in YearToDate"));
  for (const std::string day : {"2023-12-31", "2024-02-29"}) {
    // Date numbers count days from 30 December 1899, whose midnight is the Julian day 2415018.5.
    // The last day of 2023 becomes 45291, and 29 February 2024 becomes 45351.
    const int dateNumber = std::stoi(database.query("SELECT julianday('" + day + "') - 2415018.5")[0][0]);
    // The expected period begins on 1 January of the date's own year: for 2024-02-29 it runs from
    // 2024-01-01 to that day. The two dates lie in different years, so both ends of the period
    // move.
    const int32_t records = std::stoi(database.query("SELECT count(*) FROM orders WHERE day BETWEEN '" +
                                                     day.substr(0, 4) + "-01-01' AND '" + day + "'")[0][0]);
    // Without a record in the period, an empty preview would pass as well.
    CHECK(records > 0);
    // The number is captured by value, because the loop has moved on when the step runs.
    script.step("date", doing([&window, dateNumber] { window.report().setPrintDate(dateNumber); }))
        .step("preview", preview)
        .expect(showsRecords(window, records))
        .step("design", preview);
  }
  sit(window, script.step("leave", leave()));
}

TEST_CASE("A refresh is no change of a report that keeps its records") {
  const TestFolder folder;
  saveVariedReport(folder.path);
  DesignWindow window(folder / "varied.rpt");
  // The save comes after the preview, so the file holds the records and has no changes left. The
  // missing surface shows that the refresh stays in the preview.
  sit(window, steps()
                  .step("preview", chooseInMenu("View|Preview"))
                  .step("save", chooseInMenu("File|Save"))
                  .step("refresh", chooseInMenu("View|Refresh Data"))
                  .expect([&](CDialog&) { return !window.surface() && !window.file().isChanged(); })
                  .step("close", closeWindow));
}

TEST_CASE("A refresh reads the database anew also where no page shows the subreport") {
  const TestFolder folder;
  saveVariedReport(folder.path);
  SqliteDatabase database(folder / "orders.db");
  const auto addOrder = doing([&] {
    // With max(id) the query gives one row, and SQLite takes the other columns from the row with
    // that id. The step can therefore run twice and make a new id each time.
    database.execute("INSERT INTO orders SELECT max(id) + 1, customer, day, product, 9, price FROM orders");
  });
  // The orders are counted before the script runs, so the checks expect one and two more after the
  // two inserts.
  const int32_t orders = std::stoi(database.query("SELECT count(*) FROM orders")[0][0]);
  DesignWindow window(folder / "varied.rpt");
  const auto preview = chooseInMenu("View|Preview"), refresh = chooseInMenu("View|Refresh Data");
  // The suppressed section holds the subreport, so no page asks for its records. The refresh is
  // tried from the preview and from the design, with a new order before each, so that old records
  // cannot pass for new ones.
  sit(window, steps()
                  .step("hide", doing([&] { window.report().Sections()["RF"].setSuppress(true); }))
                  .step("preview", preview)
                  .expect(showsRecords(window, orders))
                  .step("another order", addOrder)
                  .step("refresh the preview", refresh)
                  .expect(showsRecords(window, orders + 1))
                  .step("design", preview)
                  .step("another order", addOrder)
                  .step("refresh from the design", refresh)
                  .expect(showsRecords(window, orders + 2))
                  .step("leave", leave()));
}

TEST_CASE("A file's records serve without the database also where no page shows the subreport") {
  const TestFolder folder;
  saveVariedReport(folder.path);
  const std::string path = folder / "varied.rpt";
  {
    // The report is prepared without a window, and the block lets go of it before the window opens
    // the same file.
    const client::Report report = client::Application::create().OpenReport(path);
    const client::Section hidden = report.Sections()["RF"];
    for (const client::Object& object : hidden.ReportObjects())
      if (const auto subreport = object.as<client::SubreportObject>())
        subreport.OpenSubreport().Database().Tables().Add("Orders", {}, {}, {}, "XQSODBC.DLL",
                                                          folder / "orders.db");
    // The section is suppressed before the records are read, so the saved file has to get the
    // subreport's records although no page shows it.
    hidden.setSuppress(true);
    report.ReadRecords();
    report.Save(path);
  }
  // The large orders are counted while the database still exists. The temporary connection is
  // closed at the end of the statement, which lets the file be removed next.
  const int32_t large = std::stoi(
      SqliteDatabase(folder / "orders.db").query("SELECT count(*) FROM orders WHERE quantity > 5")[0][0]);
  std::filesystem::remove(folder / "orders.db");
  DesignWindow window(path);
  const auto preview = chooseInMenu("View|Preview");
  // With the database gone, both previews can draw only on the file. The first shows its 40
  // orders. After the new selection, No keeps the records, and the filter has to find as many
  // large ones as the database had.
  sit(window, steps()
                  .step("preview", preview)
                  .expect(showsRecords(window, 40))
                  .step("design", preview)
                  .step("large ones", selectBy(window, "{Orders.quantity} > 5"))
                  .step("keep", doing([] { DialogScript::answer(kQuestion, IDNO); }))
                  .step("preview", preview)
                  .expect(showsRecords(window, large))
                  .step("leave", leave()));
}

TEST_CASE("Whoever reads, verifies, prints or exports has changed nothing, and is not asked to save") {
  const TestFolder folder;
  saveVariedReport(folder.path);
  // Two dialogs follow each other here, first the format and then the name of the file. Both are
  // queued before the command, in the order in which they open.
  const auto exportAll = [&](CDialog& d) {
    DialogScript(exportDialog::kTemplate)
        .select(exportDialog::kFormat, "Spreadsheet (XLSX)")
        .press(IDOK)
        .queue();
    DialogScript(kFileDialog).setText(CFileDialog::kName, folder / "all.xlsx").press(IDOK).queue();
    return chooseInMenu("File|Export...")(d);
  };
  const auto verify = [](CDialog& d) {
    DialogScript::answer("up to date", IDOK);
    return chooseInMenu("Database|Verify Database")(d);
  };
  const auto showQuery = [](CDialog& d) {
    DialogScript(showQueryDialog::kTemplate).press(IDCANCEL).queue();
    return chooseInMenu("Database|Show SQL Query...")(d);
  };
  using Work = std::pair<std::string, std::function<bool(CDialog&)>>;
  const Work works[] = {{"preview", chooseInMenu("View|Preview")},
                        {"refresh", chooseInMenu("View|Refresh Data")},
                        {"print", printAll(folder / "all.pdf")},
                        {"export", exportAll},
                        {"verify", verify},
                        {"show the query", showQuery}};
  // For the report with a parameter the preview needs a value, and entering one must not count as
  // a change either.
  const auto answer = [](CDialog& d) {
    DialogScript(enterValuesDialog::kTemplate).setText(enterValuesDialog::kDiscrete, "2").press(IDOK).queue();
    return chooseInMenu("View|Preview")(d);
  };
  const std::string path = folder / "varied.rpt";
  // Each work gets a new window on the same file, so a change made by one cannot be blamed on the
  // next.
  const auto tryAll = [&](const std::string& state, std::span<const Work> tried) {
    for (const auto& [name, work] : tried) {
      CAPTURE(state);
      CAPTURE(name);
      DesignWindow window(path);
      sit(window, steps()
                      .step(name, work)
                      .expect([&](CDialog&) { return !window.file().isChanged(); })
                      .step("close", closeWindow));
    }
  };
  // The printed and exported files of the round before are removed, so that the next one writes to
  // names that are free. A file that is not there is no error for remove().
  const auto change = [&](const std::function<void(const client::Report&)>& work) {
    for (const char* written : {"all.pdf", "all.xlsx"}) std::filesystem::remove(folder / written);
    const client::Report report = client::Application::create().OpenReport(path);
    work(report);
    report.Save(path);
  };
  // The states build on each other in the same file: first as saved, then with records, and at
  // last with a parameter. The records are discarded before the parameter is added, so that the
  // preview has to read and ask for a value.
  tryAll("without data", works);
  change([](const client::Report& report) { report.ReadRecords(); });
  tryAll("with data", works);
  change([&](const client::Report& report) {
    report.DiscardSavedData();
    report.ParameterFields().Add("Least", vrNumberField);
    report.setRecordSelectionFormula("{Orders.quantity} >= {?Least}");
  });
  tryAll("with a parameter", std::array{Work{"answer", answer}});
}

TEST_CASE(
    "Whoever previews or prints a report is told its alerts, and hears nothing twice of the same records") {
  const TestFolder folder;
  saveVariedReport(folder.path);
  // The answer is lined up in a step of its own, directly before the command that should bring up
  // the alert.
  const auto alert = [](const char* text) {
    return doing([text] { DialogScript::answer(text, IDOK); });
  };
  DesignWindow window(folder / "varied.rpt");
  const auto preview = chooseInMenu("View|Preview");
  // One answer is ready for each alert. Printing uses the first, so the preview of the same
  // records after it must stay silent, or its box would go unanswered. When the second alert is
  // added, only that one may be told, since the first has been heard.
  sit(window,
      steps()
          .step("make", doing([&] {
                  window.report().ReportAlerts().Add("First", "Order 1 is there", true, "{Orders.id} = 1");
                }))
          .step("first", alert("First: Order 1 is there"))
          .step("print", printAll(folder / "alerts.pdf"))
          .step("preview", preview)
          .step("design", preview)
          .step("make another",
                doing([&] { window.report().ReportAlerts().Add("Second", "", true, "{Orders.id} = 2"); }))
          .step("second", alert("Second"))
          .step("preview again", preview)
          .step("leave", leave()));
}
