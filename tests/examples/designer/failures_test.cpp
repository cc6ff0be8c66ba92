// What goes wrong outside: one message says what, and the work in the window is still there.
#include <filesystem>

#include "client/Database.h"
#include "client/DatabaseTables.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SubreportObject.h"
#include "designer_user.h"
#include "dialogs/parameters.h"
#include "dialogs/sql-log-on.h"
#include "output/print/viewed.h"
#include "support/accidents.h"
#include "support/dictionary_maker.h"
#include "support/sample_database.h"
#include "support/sqlite_rows.h"
#include "viewer/log_on.h"

using namespace vr;

namespace {

// A window with a title as its work. Each step is checked to leave that, and to say just what it should,
// after a question that the user answers with No.
struct Work {
  // Members are destroyed from last to first, so the folder outlives the window that may still
  // have files of it open. Keep that order when adding members.
  TestFolder folder;
  DesignWindow window;
  // The step holds this and runs only when the script does, so a Work must stay where it was made
  // and must not be copied or moved. Setting the title is also what makes the report count as
  // changed, which the expectation in fails() relies on.
  DialogScript script = steps().step("work", doing([this] { window.report().setReportTitle("Work"); }));

  // Adds two things to the script: a step that queues the answers and then runs the given step,
  // and an expectation that the work survived it. Nothing happens at the call itself. The message
  // may be a mere part of the text, as callers pass "day" or "above" where the rest of the wording
  // is not theirs to fix.
  void fails(const std::string& name, const std::string& message, std::function<bool(CDialog&)> step,
             const std::string& question = {}) {
    script
        .step(name,
              [=](CDialog& d) {
                // The answers are queued when the step runs, not when the script is built, so that
                // they meet the dialogs of this step and not those of an earlier one. The question
                // goes first, because the window asks about the changes before it tries the file.
                // The No allows the work to be dropped, and still it must stay, since nothing
                // could be opened in its place.
                if (!question.empty()) DialogScript::answer(question, IDNO);
                DialogScript::answer(message, IDOK);
                return step(d);
              })
        .expect([this](CDialog&) {
          // All three must hold: the title is still there, the file still counts as changed, so
          // that closing would ask, and the design surface is shown. In the preview, surface() is
          // null, so this also proves that a failed preview did not leave the design.
          return window.report().ReportTitle() == "Work" && window.file().isChanged() && window.surface();
        });
  }
  // Until this call the steps are only collected. A test that forgets it checks nothing. Locals
  // that steps hold by reference must still be alive here.
  void end() { sit(window, script.step("leave", leave())); }
};

}  // namespace

TEST_CASE("A damaged file is told, at Open and in the gallery") {
  Work work;
  // This other window is only there to make a sound report to cut up, so that the window under
  // test has nothing to do with the files.
  DesignWindow().newFile()->report().Save(work.folder / "whole.rpt");
  const std::string whole = readFile(work.folder / "whole.rpt");
  writeFile(work.folder / "text.rpt", "this is no report");
  // The three files are broken in different ways: one never was a report, one begins like a real
  // one and breaks off in the middle, and one has no bytes at all. Each must lead to the same
  // message.
  writeFile(work.folder / "half.rpt", whole.substr(0, whole.size() / 2));
  writeFile(work.folder / "empty.rpt", "");
  for (const std::string name : {"text.rpt", "half.rpt", "empty.rpt"}) {
    // Open is expected to fail without a question about the changed work, so none is passed. The
    // gallery below does ask first and gets a No.
    work.fails("open " + name, name + " cannot be opened. The file is damaged, or no report.",
               chooseFile("File|Open", work.folder / name));
    work.fails("new from " + name, name + " cannot be opened. The file is damaged, or no report.",
               startFrom(work.folder / name), "Save the changes");
  }
  work.end();
}

TEST_CASE("A full disk at Save leaves the file and the work as they were, and the next Save succeeds") {
  Work work;
  // Steps refer to these two by reference: before is filled while the script runs and compared by
  // later steps, so both must outlive sit().
  const std::string path = work.folder / "work.rpt";
  std::string before;
  // The file has to exist and the window has to differ from it again, or there would be nothing to
  // lose. The comments are changed and not the title, because fails() looks for the title "Work".
  work.script.step("save", chooseFile("File|Save", path)).step("change", doing([&] {
                                                                 before = readFile(path);
                                                                 work.window.report().setReportComments(
                                                                     "More work");
                                                               }));
  // Wraps a step so that the disk is full only while that step runs. The object is made inside the
  // step and goes when it returns. Made outside, it would be in force while the script is built,
  // not while it runs.
  const auto onFullDisk = [](std::function<bool(CDialog&)> save) {
    return [=](CDialog& d) {
      const FullDisk full(0);
      return save(d);
    };
  };
  work.fails("save", "work.rpt cannot be saved. Disk full.", onFullDisk(chooseInMenu("File|Save")));
  // After this failure the window must still belong to work.rpt: the expectation below looks for
  // "*work.rpt - Designer", where the star stands for unsaved changes.
  work.fails("save as", "other.rpt cannot be saved. Disk full.",
             onFullDisk(chooseFile("File|Save As", work.folder / "other.rpt")));
  // Comparing all bytes shows that the failed saves did not cut the old file short. The Save that
  // follows has no full disk, and must both clear the change and alter the file, which shows that
  // the failures left nothing behind that blocks saving.
  work.script
      .expect(
          [&](CDialog& d) { return readFile(path) == before && d.GetWindowText() == "*work.rpt - Designer"; })
      .step("save", chooseInMenu("File|Save"))
      .expect([&](CDialog&) { return !work.window.file().isChanged() && readFile(path) != before; })
      .step("close", closeWindow);
  // The script ends with closeWindow and not through end(), since the last Save leaves no changes
  // to ask about.
  sit(work.window, work.script);
  // A failed Save As must not leave an empty or partial file under the new name either.
  CHECK(!std::filesystem::exists(work.folder / "other.rpt"));
}

TEST_CASE("A database that has vanished is told at the preview, and comes back") {
  Work work;
  // Renaming the file away and back keeps its contents, so the second preview finds the very table
  // that the report was made with.
  const std::string path = work.folder / "shop.db", away = work.folder / "away.db";
  SqliteDatabase(path).execute("CREATE TABLE Orders (id INTEGER, day DATE)");
  work.script.step("a table", doing([&] {
                     // The table and its field are added while the file is still there, and only
                     // then is it renamed, because the field is taken from the columns found in
                     // it. Both collections count from 1, so [1] of the tables is Orders and [1]
                     // of its fields is id.
                     work.window.report().Database().Tables().Add("Orders", {}, {}, {}, "XQSODBC.DLL", path);
                     const auto field =
                         work.window.report().Database().Tables()[1].as<client::DatabaseTable>().Fields()[1];
                     work.window.report().Sections()["D"].AddFieldObject(field, 0, 0);
                     std::filesystem::rename(path, away);
                   }));
  // Queues the log-on dialog's script before it chooses the command, as the command does not
  // return before the dialog is done. The reason in the dialog has to name the full path that was
  // looked for.
  const auto cancelled = [&](CDialog& d) {
    DialogScript(logOnDialog::kTemplate)
        .expect([&](CDialog& logOn) {
          return logOn.GetDlgItem(logOnDialog::kReason)->GetWindowText() ==
                 "There is no data source and no database file \"" + path + "\".";
        })
        .press(IDCANCEL)
        .queue();
    return chooseInMenu("View|Preview")(d);
  };
  // Cancelling leaves the user in the design, so surface() is not null. Once the file is back, the
  // same command gets no script for a log-on dialog and must reach the preview, where surface() is
  // null. The failed attempt must not be remembered.
  work.script.step("preview", cancelled)
      .expect([&](CDialog&) { return work.window.surface() != nullptr; })
      .step("it is back", doing([&] { std::filesystem::rename(away, path); }))
      .step("preview", chooseInMenu("View|Preview"))
      .expect([&](CDialog&) { return !work.window.surface(); });
  work.end();
}

TEST_CASE("A column that has vanished is told once at the preview") {
  Work work;
  const std::string path = work.folder / "shop.db";
  // Kept as a named object because a later step alters the table through it, while the report
  // already uses the column.
  SqliteDatabase shop(path);
  shop.execute("CREATE TABLE Orders (id INTEGER, day DATE)");
  work.script.step("a table", doing([&] {
                     work.window.report().Database().Tables().Add("Orders", {}, {}, {}, "XQSODBC.DLL", path);
                     work.window.report().Sections()["D"].AddFieldObject("{Orders.day}", 0, 0);
                     // Comes last in the step: the field can only be put into the section while
                     // the column exists.
                     shop.execute("ALTER TABLE Orders DROP COLUMN day");
                   }));
  // fails() queues one answer for each attempt, so a second message in either would find none. The
  // repeat shows that the first failure is told again and does not spoil the state.
  for (const char* attempt : {"preview", "preview again"})
    work.fails(attempt, "day", chooseInMenu("View|Preview"));
  work.end();
}

TEST_CASE("A table that has vanished is told before anybody answers the report's questions") {
  for (const BackEnd backEnd : kBackEnds) {
    // Shown with a failed check, so that one can tell which round of the loop it came from.
    CAPTURE(int(backEnd));
    const SampleDatabase shop(backEnd,
                              "CREATE TABLE orders (id integer); CREATE TABLE buyers (id integer);"
                              "CREATE TABLE old (id integer)");
    const std::string user = shop.isSqlite() ? "" : kPostgresUser,
                      password = shop.isSqlite() ? "" : kPostgresPassword;
    Work work;
    work.script.step(
        "tables", doing([&] {
          const client::Report report = work.window.report();
          // The three tables play different parts: orders is shown, buyers appears only in the
          // selection formula, and old is used nowhere. The loss of old must therefore not be
          // mentioned, while that of buyers must, though no field shows it.
          for (const char* table : {"orders", "buyers", "old"})
            report.Database().Tables().Add(table, {}, {}, {}, "XQSODBC.DLL", shop.server(), {}, {}, user,
                                           password);
          report.Sections()["D"].AddFieldObject("{orders.id}", 0, 0);
          // This parameter has no value, so a preview has to ask for it. That makes the order of
          // message and question visible.
          report.ParameterFields().Add("From", vrNumberField);
          report.setRecordSelectionFormula("{orders.id} = {buyers.id} and {orders.id} > {?From}");
          shop.execute("DROP TABLE old; ALTER TABLE buyers RENAME TO customers");
        }));
    // No script for the dialog of values is queued here. If the question came before the message,
    // the step would meet a dialog that nobody answers.
    for (const char* command : {"View|Preview", "File|Print..."})
      work.fails(command, "The table \"buyers\" does not exist.", chooseInMenu(command));
    // With buyers back, the question for From comes up, and cancelling it is enough to show that
    // the tables passed. The table old is still gone and still must not matter.
    work.script.step("it is back", doing([&] { shop.execute("ALTER TABLE customers RENAME TO buyers"); }))
        .step("preview", [](CDialog& d) {
          DialogScript(enterValuesDialog::kTemplate).press(IDCANCEL).queue();
          return chooseInMenu("View|Preview")(d);
        });
    work.end();
  }
}

TEST_CASE("A table or a procedure that has vanished is told before anybody answers a procedure's questions") {
  using enum enterValuesDialog::Id;
  constexpr int32_t kProcedure = 2;
  const SampleDatabase shop(BackEnd::Postgres,
                            "CREATE TABLE orders (id integer); CREATE TABLE buyers (id integer);"
                            "CREATE FUNCTION above(lowest integer) RETURNS SETOF orders LANGUAGE sql AS "
                            "$$ SELECT * FROM orders WHERE id > $1 $$");
  Work work;
  work.script.step(
      "tables", doing([&] {
        const client::Report report = work.window.report();
        const client::DatabaseTables tables = report.Database().Tables();
        for (const char* table : {"orders", "buyers"})
          tables.Add(table, {}, {}, {}, "XQSODBC.DLL", shop.server(), {}, {}, kPostgresUser,
                     kPostgresPassword);
        // Adding the procedure asks at once for its argument lowest, so the dialog's script has to
        // be queued before the call. The null box is cleared so that the 1 counts as the value.
        DialogScript(kTemplate).check(kIsNull, false).setText(kDiscrete, "1").press(IDOK).queue();
        tables.AddStoredProcedure("above", {}, {}, kProcedure, "XQSODBC.DLL", shop.server(), {}, {},
                                  kPostgresUser, kPostgresPassword);
        // Each of the three is used by a field, so that the preview needs them all and cannot
        // leave out the one that is gone.
        for (const char* field : {"{orders.id}", "{buyers.id}", "{above.id}"})
          report.Sections()["D"].AddFieldObject(field, 0, 0);
      }));
  // Reaching the question for the procedure's argument is the sign that nothing was found missing.
  // Cancelling it then keeps the window in the design.
  const auto preview = [](CDialog& d) {
    DialogScript(kTemplate).press(IDCANCEL).queue();
    return chooseInMenu("View|Preview")(d);
  };
  work.script
      .step("open it again", doing([&] {
              // The report is saved and read back, with a new one in the window in between, so
              // that what follows works on a stored report. The title is set after that, because
              // fails() expects a changed report named "Work".
              const std::string path = work.folder / "above.rpt";
              work.window.report().Save(path);
              work.window.open(work.window.newFile());
              work.window.open(work.window.newFile(path));
              work.window.report().setReportTitle("Work");
            }))
      .step("all is there", preview)
      .step("the table goes", doing([&] { shop.execute("ALTER TABLE buyers RENAME TO customers"); }));
  // Only the message is queued, not the dialog of values: the missing table has to be told first,
  // although the procedure itself is still there.
  work.fails("preview", "The table \"buyers\" does not exist.", chooseInMenu("View|Preview"));
  work.script.step("the procedure goes", doing([&] {
                     // The table comes back in the same step, so that the procedure alone is
                     // missing and the next message can only be about it.
                     shop.execute("ALTER TABLE customers RENAME TO buyers; DROP FUNCTION above");
                   }));
  work.fails("preview", "above", chooseInMenu("View|Preview"));
  work.end();
}

TEST_CASE("Who cancels the log-on for a changed report keeps its records") {
  const SampleDatabase shop(BackEnd::Postgres,
                            "CREATE TABLE orders (id integer, n integer); INSERT INTO orders VALUES (77, 5)");
  const TestFolder folder;
  const client::Application application = client::Application::create();
  {
    const client::Report report = application.NewReport();
    report.Database().Tables().Add("orders", {}, {}, {}, "XQSODBC.DLL", shop.server(), {}, {}, kPostgresUser,
                                   kPostgresPassword);
    report.Sections()["D"].AddFieldObject("{orders.id}", 0, 0);
    // The records are read before saving, so that the file carries them and the window can later
    // show them without the database.
    report.ReadRecords();
    report.Save(folder / "orders.rpt");
  }
  // Ends the connection used for making the report, so that the window has to ask for a log-on
  // when it needs the database.
  application.LogOffServer("XQSODBC.DLL", shop.server(), {}, kPostgresUser);
  DesignWindow window(folder / "orders.rpt");
  // Cancels the log-on that the command brings up. The command is copied into the step, which runs
  // long after this call.
  const auto cancelling = [](const std::string& command) {
    return [=](CDialog& d) {
      DialogScript(logOnDialog::kTemplate).press(IDCANCEL).queue();
      return chooseInMenu(command)(d);
    };
  };
  const auto hasRecords = [&](CDialog&) {
    return window.report().HasSavedData();
  };
  // The stored records know only the column id, so the added n sends the preview to the database.
  // After the cancel the design stays, and the old records must survive both that and a Save. Once
  // n is removed, the records fit the report again, and the preview opens on them although the
  // log-on is cancelled once more.
  sit(window,
      steps()
          .step("another column",
                doing([&] { window.report().Sections()["D"].AddFieldObject("{orders.n}", 2000, 0); }))
          .step("preview", cancelling("View|Preview"))
          .expect([&](CDialog&) { return window.surface() != nullptr; })
          .expect(hasRecords)
          .step("save", chooseInMenu("File|Save"))
          .expect(hasRecords)
          .step("without it", doing([&] { window.report().Sections()["D"].DeleteObject(Variant(2)); }))
          .step("preview", cancelling("View|Preview"))
          .expect([&](CDialog&) { return !window.surface(); })
          .expect(hasRecords)
          .step("leave", leave()));
}

TEST_CASE("Who corrects a password that a program gave to all reports is asked once") {
  const SampleDatabase shop(BackEnd::Postgres, "CREATE TABLE orders (id integer)");
  const TestFolder folder;
  const client::Application application = client::Application::create();
  const auto readsOrders = [&](const client::Report& report) {
    report.Database().Tables().Add("orders", {}, {}, {}, "XQSODBC.DLL", shop.server(), {}, {}, kPostgresUser,
                                   kPostgresPassword);
    report.Sections()["D"].AddFieldObject("{orders.id}", 0, 0);
  };
  {
    const client::Report report = application.NewReport();
    readsOrders(report);
    // Three reports now read the same table with the same log-on: the main one and two subreports
    // in its footer.
    for (const char* name : {"One", "Two"})
      readsOrders(report.Sections()["RF"].AddSubreportObject(name, 0, 0).OpenSubreport());
    report.Save(folder / "orders.rpt");
  }
  application.LogOffServer("XQSODBC.DLL", shop.server(), {}, kPostgresUser);

  const client::Report report = application.OpenReport(folder / "orders.rpt");
  // Puts a wrong password into one report. It is called for the main report and both subreports,
  // so that each of them would fail on its own.
  const auto guess = [&](const client::Report& each) {
    each.Database().Tables()[1].as<client::DatabaseTable>().SetLogOnInfo(shop.server(), {}, kPostgresUser,
                                                                         "guess");
  };
  guess(report);
  for (const char* name : {"One", "Two"}) guess(report.OpenSubreport(name));
  // A single dialog is queued for three wrong passwords. The corrected one has to serve the
  // subreports too, since a second dialog would find no script.
  DialogScript(logOnDialog::kTemplate).setText(logOnDialog::kPassword, kPostgresPassword).press(IDOK).queue();
  logOn(report);
  report.ReadRecords();
  // Tells of dialogs that did not go as scripted. Here no window runs a script, so the test has to
  // ask for it itself.
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A subreport that names another user is read with that one's rights") {
  // Roles belong to the Postgres server and not to one database, so they may be left from an
  // earlier run, and CREATE ROLE would fail without the DROP. The view gives the name of whoever
  // reads it, which makes the user of each connection visible on the page.
  const SampleDatabase shop(
      BackEnd::Postgres,
      "DROP ROLE IF EXISTS ann, bob; CREATE ROLE ann LOGIN PASSWORD 'ann';"
      "CREATE ROLE bob LOGIN PASSWORD 'bob';"
      "CREATE VIEW me AS SELECT current_user::varchar(9) AS name; GRANT SELECT ON me TO PUBLIC");
  const TestFolder folder;
  const client::Application application = client::Application::create();
  const auto showsUser = [&](const client::Report& report, const char* user) {
    // The user is passed twice, as name and as password, because the roles were made with
    // passwords equal to their names.
    report.Database().Tables().Add("me", {}, {}, {}, "XQSODBC.DLL", shop.server(), {}, {}, user, user);
    report.Sections()["D"].AddFieldObject("{me.name}", 0, 0);
  };
  {
    const client::Report report = application.NewReport();
    showsUser(report, "ann");
    showsUser(report.Sections()["RF"].AddSubreportObject("Other", 0, 0).OpenSubreport(), "bob");
    report.Save(folder / "users.rpt");
  }
  // The scripts are used in the order in which they are queued: the first serves the main report's
  // user ann, the second bob of the subreport.
  for (const char* user : {"ann", "bob"}) {
    application.LogOffServer("XQSODBC.DLL", shop.server(), {}, user);
    DialogScript(logOnDialog::kTemplate).setText(logOnDialog::kPassword, user).press(IDOK).queue();
  }
  const client::Report report = application.OpenReport(folder / "users.rpt");
  logOn(report);
  // The main report prints its row first, the subreport in the report footer after it. Had the
  // subreport been read over the main report's connection, the page would say "ann ann".
  CHECK(wordsOn(client::PageSource(report.get()).GetPage({}, 1).sections) == "ann bob");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A table of a dictionary that has vanished does not keep the others from being read") {
  const SampleDatabase shop(BackEnd::Postgres,
                            "CREATE TABLE old (id integer); CREATE TABLE orders (id integer);"
                            "INSERT INTO orders VALUES (77)");
  DictionaryMaker dictionary;
  for (const char* table : {"old", "orders"}) dictionary.addServerTable(table, postgresLogOn(shop.server()));
  dictionary.addViewOfAll();
  dictionary.write();
  // Dropped after the dictionary is written, so that the dictionary still lists a table which the
  // server no longer has.
  shop.execute("DROP TABLE old");

  const client::Application application = client::Application::create();
  const client::Report report = application.NewReport();
  report.Database().Tables().Add(dictionary.path);
  report.Sections()["D"].AddFieldObject("{orders.id}", 0, 0);
  // One log-on has to do for the dictionary's tables. The report uses only orders, so the missing
  // old must bring neither a message nor a second dialog.
  DialogScript(logOnDialog::kTemplate).setText(logOnDialog::kPassword, kPostgresPassword).press(IDOK).queue();
  logOn(report);
  report.ReadRecords();
  CHECK(DialogScript::failures() == "");
}
