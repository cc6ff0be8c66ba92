/*
 * Checks which file a report reads when its tables come from data files, SQLite databases, lists
 * of tables or dictionaries, after the report was moved, copied, hosted or imported, or a client
 * led a table elsewhere. Most tests make several folders with files of the same names, whose
 * record tells the place where it was written. The text of the pages, or the rows from rowsOf,
 * thus shows which file was read. A rename of a folder leaves the records as they were. Tests that
 * change the program's folder put it back, since the whole process shares it.
 */
#include <filesystem>

#include "client/Application.h"
#include "client/Database.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/ReportObjects.h"
#include "client/SQLExpressionFieldDefinitions.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SubreportObject.h"
#include "client/TableLinks.h"
#include "client_shop.h"
#include "platform/storage/storage.h"
#include "report/document/replace_report.h"
#include "support/dictionary_maker.h"
#include "support/exported_file.h"
#include "support/folder.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/xbase_tables.h"

using namespace vr;
namespace fs = std::filesystem;

// Each folder has files of these names.
TEST_CASE("A relative path of a new report's table counts from the program's folder, wherever both go then") {
  // Taken before the first change, because the folder belongs to the process and later tests start
  // from it.
  const fs::path before = fs::current_path();
  const TestFolder folder;
  // May run on a folder that has its files already, as it does for "copy" below: create_directory
  // then does nothing, the SQL table is dropped and made again, and the other files are written
  // anew.
  const auto fill = [&](const std::string& name) {
    fs::create_directory(folder / name);
    const std::string database = folder / (name + "/shop.db");
    outputOf({"sqlite3", database, "DROP TABLE IF EXISTS t; CREATE TABLE t(k CHAR(8))"});
    outputOf({"sqlite3", database, "INSERT INTO t VALUES ('" + name + "')"});
    writeXBaseTable(folder / (name + "/t.dbf"), {"K C(8)", {name}});
    writeFile(folder / (name + "/tables.ddf"), "[xBase tables]\nt = t.dbf\n");
  };
  for (const char* name : {"here", "there"}) fill(name);
  const client::Application application = client::Application::create();
  const auto shown = [&](const std::string& path) {
    return pagesOf(documentOf(application.OpenReport(folder / path).get()));
  };

  // Each way has to end at the record "here". T.DBF and SHOP.db differ in case from the files on
  // the disk, so they must be found also where the file system tells cases apart.
  const std::function<void(const client::Report&)> ways[] = {
      [](const client::Report& report) { report.Database().Tables().Add("t.dbf"); },
      [](const client::Report& report) { report.Database().Tables().Add(".\\T.DBF"); },
      [](const client::Report& report) { report.Database().Tables().Add("tables.ddf"); },
      [](const client::Report& report) { report.Database().Tables().Add("tables.ddf", "T"); },
      [](const client::Report& report) {
        report.Database().Tables().Add("t", {}, {}, {}, "XQSODBC.DLL", "shop.db");
      },
      [](const client::Report& report) {
        report.Database().Tables().Add("t", {}, {}, {}, "XQSODBC.DLL", "SHOP.db");
      },
      [](const client::Report& report) {
        report.Database().Tables().Add("t", {}, Variant("Driver=SQLite;Database=shop.db"), {}, "XQSODBC.DLL");
      },
      [](const client::Report& report) {
        report.Database().AddADOCommand(Variant("Data Source=shop.db;User ID=ann"),
                                        Variant("SELECT k FROM t"));
      },
      [](const client::Report& report) {
        report.Database().AddADOCommand(Variant("Database=shop.db;Driver=SQLite"),
                                        Variant("SELECT k FROM t"));
      },
      [&](const client::Report& report) {
        // This table starts at the full path of the wrong database. Only the name given to
        // SetLogOnInfo is relative, and it must lead to the one in "here".
        report.Database().Tables().Add("t", {}, {}, {}, "XQSODBC.DLL", folder / "there/shop.db");
        report.Database().Tables()[1].SetLogOnInfo("shop.db");
      },
  };
  for (const auto& addTable : ways) {
    // The difference of the addresses is the index of the way. It needs the loop variable to be a
    // reference, since a copy would lie outside the array.
    CAPTURE(&addTable - ways);
    // The program's folder is "here" only while the table is added. The pages are made after the
    // change to "there", where a path that was still relative would find the record "there".
    fs::current_path(folder / "here");
    const client::Report report = application.NewReport();
    addTable(report);
    // The name is read back from the table, because the ADO commands are added without one.
    const std::string column = "{" + report.Database().Tables()[1].Name() + ".k}";
    report.Sections()["D"].AddFieldObject(column, 0, 0);
    fs::current_path(folder / "there");
    CHECK(pagesOf(documentOf(report.get())) == "here");
    // The copy in "here" is written after one in another folder, and the last copy in "there"
    // after one that lies beside the files. No save may carry the folder of the one before it into
    // the next.
    for (const char* copy : {"there/elsewhere.rpt", "here/beside.rpt", "there/elsewhere.rpt"})
      report.Save(folder / copy);
    CHECK(shown("here/beside.rpt") == "here");
    CHECK(shown("there/elsewhere.rpt") == "here");

    // fs::copy fails on files that exist already, so the copy of the previous way has to go first.
    // The new one brings beside.rpt along, and fill then gives the data files around it the record
    // "copy".
    fs::remove_all(folder / "copy");
    fs::copy(folder / "here", folder / "copy");
    fill("copy");
    // The files in "here" still exist, and yet the report must take those that lie beside it now.
    CHECK(shown("copy/beside.rpt") == "copy");
  }
  fs::current_path(before);
}

// Both folders get a shop.db with the same table, so the one in "there" could stand in for the
// missing one without any error.
TEST_CASE("A report whose database is missing takes no other one while a copy of it is written") {
  const TestFolder folder;
  for (const char* name : {"here", "there"}) {
    fs::create_directory(folder / name);
    outputOf({"sqlite3", folder / (std::string(name) + "/shop.db"), "CREATE TABLE t(k CHAR(8))"});
  }
  const std::string database = folder / "here/shop.db";
  const client::Application application = client::Application::create();
  const auto tableOf = [&](bool byConnectText) {
    const client::Report report = application.NewReport();
    report.setMorePrintEngineErrorMessages(false);
    const client::DatabaseTables tables = report.Database().Tables();
    if (byConnectText)
      tables.Add("t", {}, Variant("Driver=SQLite;Database=" + database), {}, "XQSODBC.DLL");
    else
      tables.Add("t", {}, {}, {}, "XQSODBC.DLL", database);
    report.Sections()["D"].AddFieldObject("{t.k}", 0, 0);
    return report;
  };
  // Both reports are made while the database exists, one with the path as its server and one with
  // it in the connect text. The file is removed only after that.
  const client::Report reports[] = {tableOf(false), tableOf(true)};
  fs::remove(database);
  for (const client::Report& report : reports) {
    CAPTURE(&report - reports);
    report.Save(folder / "there/copy.rpt");
    // The open report has just written a copy beside the other shop.db. It must still fail, and
    // its message must name the full path of its own database.
    CHECK(failureOf([&] { report.ReadRecords(); }).find(database) != std::string::npos);
    // The copy, opened from its new folder, does read the database that lies beside it.
    CHECK(failureOf([&] { application.OpenReport(folder / "there/copy.rpt").ReadRecords(); }) == "");
  }
}

// The files "own" and "other" are themselves the databases, each with its name as the record.
TEST_CASE("A table comes from its own file, also after a connect text has led another one elsewhere") {
  const TestFolder folder;
  for (const char* name : {"own", "other"})
    outputOf({"sqlite3", folder / name,
              "CREATE TABLE t(k CHAR(8)); INSERT INTO t VALUES ('" + std::string(name) + "')"});
  const client::Application application = client::Application::create();
  // The server is "own" in each call, and only the connect text differs.
  const auto shownWith = [&](const client::Value& connectText) {
    const client::Report report = application.NewReport();
    report.Database().Tables().Add("t", {}, connectText, {}, "XQSODBC.DLL", folder / "own");
    report.Sections()["D"].AddFieldObject("{t.k}", 0, 0);
    return pagesOf(documentOf(report.get()));
  };
  // The path is joined before the text is added, as / binds more tightly than +. The database of
  // the connect text wins over the server here.
  CHECK(shownWith("Database=" + folder / "other") == "other");
  // This has to come second: it names the same server as the call before, and would show "other"
  // if that lead were kept for the server.
  CHECK(shownWith({}) == "own");
}

// Its one record, in a file, in a database and through a dictionary, tells the folder.
static void makeShop(const TestFolder& folder, const std::string& name) {
  // create_directory makes one level only, so a name such as "twin/d/" needs "twin" to exist. The
  // name is also the record and must fit the 8 characters of the column; "twin/d/" has 7. A folder
  // can be filled only once, since CREATE TABLE fails on a table that is there.
  const std::string place = folder / name;
  fs::create_directory(place);
  writeXBaseTable(place + "/t.dbf", {"K C(8)", {name}});
  outputOf(
      {"sqlite3", place + "/shop.db", "CREATE TABLE t(k CHAR(8)); INSERT INTO t VALUES ('" + name + "')"});
  DictionaryMaker dictionary;
  dictionary.path = place + "/shop.dc5";
  // The dictionary gets the path of the data file in its own folder, so its record tells the
  // folder too.
  dictionary.addFile("t", place + "/t.dbf");
  dictionary.addViewOfAll();
  dictionary.write();
}

TEST_CASE(
    "A relative path of a dictionary counts from the report's folder, or from the program's for a new one") {
  const fs::path before = fs::current_path();
  const TestFolder folder;
  for (const char* name : {"here", "there"}) makeShop(folder, name);
  const client::Application application = client::Application::create();
  for (const bool isNew : {true, false}) {
    CAPTURE(isNew);
    client::Report report = application.NewReport();
    // The report begins with the dictionary in "there", so a change of location that had no effect
    // would show in the record.
    report.Database().Tables().Add(folder / "there/shop.dc5");
    // Once saved and opened again, the report has a folder of its own, "here". A new one has none.
    if (!isNew) {
      report.Save(folder / "here/report.rpt");
      report = application.OpenReport(folder / "here/report.rpt");
    }
    // For the new report the program's folder is the right one. For the saved one it is "there",
    // so a path counted from the program would end at there/shop.dc5 and not at here/shop.dc5.
    fs::current_path(folder / (isNew ? "here" : "there"));
    report.Database().setDictionaryLocation("shop.dc5");
    // Back before the checks: the location must have become a full path when it was set, not when
    // it is read.
    fs::current_path(before);
    CHECK(report.Database().DictionaryLocation() == folder / "here/shop.dc5");
    CHECK(rowsOf(documentOf(report.get()), {"t.k"}) == TextRows{{"here"}});
  }
}

// A report over the shop that makeShop has made in this folder, or over a data file there.
static void saveListIn(const std::string& folder, bool isServer, const std::string& dataFile) {
  // The folder must end with its separator, because the file names are simply appended. The name
  // of the data file counts only if isServer is false.
  const client::Report report = client::Application::create().NewReport();
  if (isServer)
    report.Database().Tables().Add("t", {}, {}, {}, "XQSODBC.DLL", folder + "shop.db");
  else
    report.Database().Tables().Add(folder + dataFile);
  report.Sections()["D"].AddFieldObject("{t.k}", 0, 0);
  report.Save(folder + "list.rpt");
}

static void leadTable(const client::Report& report, bool isServer, const std::string& folder) {
  // Unlike in saveListIn, the folder comes without its last separator. It may be relative:
  // "../june" leads to "../june/t.dbf".
  const client::DatabaseTable table = report.Database().Tables()[1];
  if (isServer)
    table.SetLogOnInfo(folder + "/shop.db");
  else
    table.setLocation(folder + "/t.dbf");
  // Records read from the earlier file would otherwise still be there, and the next reading would
  // not have to go to the new one.
  report.DiscardSavedData();
}

// The report lies beside a file of the same name, which is the one that it was designed over.
TEST_CASE("A table that a program leads to a missing file reads no other one in its place") {
  const client::Application application = client::Application::create();
  for (const char* source : {"t.dbf", "tables.ddf", "shop.db"}) {
    CAPTURE(std::string(source));
    // The string_view makes this a comparison of text. Two plain pointers would be compared by
    // address.
    const bool isServer = source == std::string_view("shop.db");
    const TestFolder folder;
    for (const char* name : {"first", "june"}) makeShop(folder, name);
    writeFile(folder / "first/tables.ddf", "[xBase tables]\nt = t.dbf\n");
    saveListIn(folder / "first/", isServer, source);
    // The report and its files go from "first" to "now", and "june" goes out of the way. Until it
    // comes back below, both old paths lead to nothing, while now/ has a file of the wanted name
    // that must not be taken for june's.
    fs::rename(folder / "first", folder / "now");
    fs::rename(folder / "june", folder / "away");
    const client::Report report = application.OpenReport(folder / "now/list.rpt");
    report.setMorePrintEngineErrorMessages(false);
    const auto lead = [&](const std::string& place) {
      leadTable(report, isServer, place);
    };
    // Holds only if the message names the place that was asked for, so a failure over another file
    // does not count.
    const auto failsAt = [&](const std::string& place) {
      return failureOf([&] { report.ReadRecords(); }).find(place) != std::string::npos;
    };
    lead(folder / "first");  // The report knows the file so, and has moved with it.
    CHECK(pagesOf(documentOf(report.get())) == "first");
    // The report is saved while its file is missing, first over its own file and then into the
    // folder above. The second pass shows that the first save did not swap the missing path for
    // the file beside the report.
    for (const char* copy : {"now/list.rpt", "copy.rpt"}) {
      lead("../june");  // from the report's folder
      CHECK(failsAt("june/"));
      lead(folder / "june");
      CHECK(failsAt(folder / "june/"));
      report.Save(folder / copy);
    }
    CHECK(failsAt(folder / "june/"));
    // The report has just been saved as copy.rpt, one folder higher. The path must still count
    // from now/, since from the place of the copy it would lead out of the test's folder.
    lead("../june");
    CHECK(failsAt("june/"));
    // The file appears where the table was led to, and the report must find it without being led
    // again.
    fs::rename(folder / "away", folder / "june");
    CHECK(pagesOf(documentOf(report.get())) == "june");
    report.Save(folder / "copy.rpt");
    // The copy lies in another folder than the report and drops its saved records, so it has to
    // find june by the path that was saved with it.
    const client::Report copy = application.OpenReport(folder / "copy.rpt");
    copy.DiscardSavedData();
    CHECK(pagesOf(documentOf(copy.get())) == "june");
  }
}

// The report has moved with its file, whose old path it keeps.
TEST_CASE(
    "A program leads a table back to the moved file of its report, by its old path or from its own folder") {
  const fs::path before = fs::current_path();
  const client::Application application = client::Application::create();
  for (const char* file : {"t.dbf", "shop.db"}) {
    CAPTURE(std::string(file));
    const bool isServer = file == std::string_view("shop.db");
    const TestFolder folder;
    for (const char* name : {"first", "june"}) makeShop(folder, name);
    // The data file named here plays no part in the pass for shop.db, where saveListIn takes the
    // database.
    saveListIn(folder / "first/", isServer, "t.dbf");
    fs::rename(folder / "first", folder / "now");
    // From here on the program's folder is the test's own, so "now/list.rpt" and the later "now"
    // count from it.
    fs::current_path(folder / "");
    const client::Report report = application.OpenReport("now/list.rpt");
    report.setMorePrintEngineErrorMessages(false);
    const auto lead = [&](const std::string& place) {
      leadTable(report, isServer, place);
    };
    const auto shownAt = [&](const std::string& place) {
      lead(place);
      return pagesOf(documentOf(report.get()));
    };
    CHECK(shownAt(folder / "june") == "june");
    // There is no folder "first" any more. Its path must stand for the file that has moved to
    // now/, whose record still says "first".
    CHECK(shownAt(folder / "first") == "first");
    // No folder had this name at any time, so the reading must fail rather than fall back on the
    // file beside the report. After the failure the old path must work again.
    lead(folder / "july");
    CHECK(failureOf([&] { report.ReadRecords(); }).find("july") != std::string::npos);
    CHECK(shownAt(folder / "first") == "first");
    // Counted from the report's folder this would be now/now, which does not exist.
    CHECK(shownAt("now") == "first");  // from the program's folder
    fs::current_path(before);
  }
}

// The other report lies beside files of the same names.
TEST_CASE("A report that becomes part of another one, or takes its place, goes on with its own files") {
  const fs::path before = fs::current_path();
  const TestFolder folder;
  for (const char* name : {"here", "there"}) makeShop(folder, name);
  const client::Application application = client::Application::create();
  // The first two ways use paths relative to the program's folder, which is "here" when they run.
  // The dictionary is given by its full path.
  const std::function<void(const client::DatabaseTables&)> ways[] = {
      [](const auto& tables) { tables.Add("t.dbf"); },
      [](const auto& tables) { tables.Add("t", {}, {}, {}, "XQSODBC.DLL", "shop.db"); },
      [&](const auto& tables) { tables.Add(folder / "here/shop.dc5"); },
  };
  for (const auto& addTable : ways) {
    CAPTURE(&addTable - ways);
    fs::current_path(folder / "here");
    const client::Report part = application.NewReport();
    addTable(part.Database().Tables());
    // The name of a field comes in braces: from "{t.k}", 5 characters long, substr takes the 3
    // after the first, "t.k". It is asked for because the ways differ in the names that they give.
    const std::string reference = part.Database().Tables()[1].Fields()[1].Name(),
                      column = reference.substr(1, reference.size() - 2);  // without the braces
    part.Save(folder / "here/part.rpt");
    application.NewReport().Save(folder / "there/main.rpt");
    // From now on the program's folder does not lead to "here" either, so only what part.rpt has
    // kept can do so.
    fs::current_path(before);

    const client::Report main = application.OpenReport(folder / "there/main.rpt"),
                         unsaved = application.NewReport();
    // One outer report has a folder with files of the same names, and the other has no folder at
    // all. Neither may change where the part reads.
    for (const client::Report& outer : {main, unsaved}) {
      const client::Report inner =
          outer.Sections()["RF"].ImportSubreport(folder / "here/part.rpt", 0, 0).OpenSubreport();
      CHECK(rowsOf(documentOf(inner.get()), {column}) == TextRows{{"here"}});
      // The outer report itself now takes on the content of part.rpt, though it was opened from
      // "there" or from no file. It is then saved beside the wrong files and must read "here" both
      // as it is and when opened from that copy.
      must(ReplaceReport(documentOf(outer.get()), folder / "here/part.rpt"));
      outer.Save(folder / "there/copy.rpt");
      for (const client::Report& shown : {outer, application.OpenReport(folder / "there/copy.rpt")})
        CHECK(rowsOf(documentOf(shown.get()), {column}) == TextRows{{"here"}});
    }
  }
}

TEST_CASE(
    "A report keeps the tables that lie beside it, or the program, when a host takes it into its storage") {
  const TestFolder folder;
  const client::Application application = client::Application::create();
  fs::create_directory(folder / "before");
  writeXBaseTable(folder / "before/t.dbf", {"K C(8)", {"found"}});
  {
    // The block lets go of the report before its folder is renamed.
    const client::Report report = application.NewReport();
    report.Database().Tables().Add(folder / "before/t.dbf");
    report.Save(folder / "before/list.rpt");
  }
  fs::rename(folder / "before", folder / "now");
  const fs::path before = fs::current_path();
  // "now" is the program's folder only while the reports get their tables. The opened one knows
  // its file by the old path in "before" and has to find it beside itself; the made one has a
  // relative path.
  fs::current_path(folder / "now");
  const client::Report opened = application.OpenReport(folder / "now/list.rpt"),
                       made = application.NewReport();
  made.Database().Tables().Add("t.dbf");
  fs::current_path(before);
  for (const client::Report& report : {opened, made}) {
    ComPtr<IStorage> hosts;
    REQUIRE(StgCreateInMemory(hosts) == S_OK);
    // A storage in memory has no folder to count from, so the paths must be able to stand on their
    // own once they are in it. The flag says that this storage is not the one that the report was
    // loaded from.
    REQUIRE(ComPtr<IDispatch>(report.get()).as<IPersistStorage>()->Save(hosts.get(), /*sameAsLoad=*/false) ==
            S_OK);
    const HostedReport hosted;
    REQUIRE(hosted.storage->Load(hosts.get()) == S_OK);
    CHECK(rowsOf(hosted.document(), {"t.K"}) == TextRows{{"found"}});
  }
}

// They have the same names, and the report lies beside one of them.
TEST_CASE("Files that have moved with their report from several folders each stay with their table") {
  const TestFolder folder;
  const client::Application application = client::Application::create();
  const std::function<void(const client::DatabaseTables&, const std::string&)> ways[] = {
      [](const auto& tables, const std::string& place) { tables.Add(place + "t.dbf"); },
      [](const auto& tables, const std::string& place) { tables.Add(place + "tables.ddf"); },
      [](const auto& tables, const std::string& place) {
        tables.Add("t", {}, {}, {}, "XQSODBC.DLL", place + "shop.db");
      },
      [](const auto& tables, const std::string& place) {
        tables.Add("t", {}, Variant("Driver=SQLite;Database=" + place + "shop.db"), {}, "XQSODBC.DLL");
      },
  };
  // The other folder lies once below that of the report, 2024/old/, and once beside it, 2023/. The
  // report is in 2024/ both times, so "near" is the record beside it and "far" the other one.
  for (const auto& addTable : ways)
    for (const char* other : {"2024/old/", "2023/"}) {
      CAPTURE(&addTable - ways);
      CAPTURE(std::string(other));
      for (const std::string& place : {std::string("2024/"), std::string(other)}) {
        const std::string path = folder / ("first/" + place), word = place == other ? "far" : "near";
        fs::create_directories(path);
        writeXBaseTable(path + "t.dbf", {"ID N(2,0); K C(8)", {"1|" + word}});
        writeFile(path + "tables.ddf", "[xBase tables]\nt = t.dbf\n");
        outputOf({"sqlite3", path + "shop.db",
                  "CREATE TABLE t(ID int, K CHAR(8)); INSERT INTO t VALUES (1, '" + word + "')"});
      }
      {
        const client::Report report = application.NewReport();
        const client::DatabaseTables tables = report.Database().Tables();
        for (const std::string& place : {std::string("2024/"), std::string(other)})
          addTable(tables, folder / ("first/" + place));
        const client::Report part = application.NewReport();  // has only the file from the other folder
        addTable(part.Database().Tables(), folder / (std::string("first/") + other));
        part.Save(folder / "part.rpt");
        const client::Report outer = application.NewReport();
        // The outer report reads the near file and its subreport the far one, so that each has to
        // keep its own although the names are equal.
        addTable(outer.Database().Tables(), folder / "first/2024/");
        outer.Sections()["RF"].ImportSubreport(folder / "part.rpt", 0, 0);
        outer.Save(folder / "first/2024/outer.rpt");
        // The second table called t gets the name t_1. Each has one record with the ID 1, so the
        // link gives a single line, "near far".
        report.Database().Links().Add(tables[1], tables[2], "{t.ID}", "{t_1.ID}", vrJTEqual,
                                      vrLTLookupParallel, false, -1);
        for (const char* column : {"{t.K}", "{t_1.K}"}) report.Sections()["D"].AddFieldObject(column, 0, 0);
        report.Save(folder / "first/2024/list.rpt");
      }
      // The folder goes from "first" to "second" to "third". The reports are saved after each
      // check, so the second move starts from what was written after the first, not from the
      // original paths.
      std::string before = "first";
      for (const char* now : {"second", "third"}) {
        CAPTURE(std::string(now));
        fs::rename(folder / before, folder / now);
        before = now;
        const std::string path = folder / (before + "/2024/list.rpt");
        const client::Report moved = application.OpenReport(path);
        CHECK(pagesOf(documentOf(moved.get())) == "near far");
        moved.Save(path);
        const client::Report outer = application.OpenReport(folder / (before + "/2024/outer.rpt"));
        outer.DiscardSavedData();  // They would lack a column that is not on the pages.
        // Objects count from 1, and the imported subreport is the first in its section.
        const client::Report inner =
            outer.Sections()["RF"].ReportObjects()[1].as<client::SubreportObject>().OpenSubreport();
        for (const auto& [report, word] : {std::pair{outer, "near"}, {inner, "far"}})
          CHECK(rowsOf(documentOf(report.get()), {"t.K"}) == TextRows{{word}});
        outer.Save(folder / (before + "/2024/outer.rpt"));
      }
      // By now this is "third". If it stayed, the next pass could not rename its own folder to
      // that name.
      fs::remove_all(folder / before);
    }
}

TEST_CASE("Several files of one name that have moved with a report are told apart by where it was") {
  const client::Application application = client::Application::create();
  // The places of the main report's files, then those of each subreport.
  const std::vector<std::vector<std::string>> cases[] = {
      {{"2022/", "2023/", "2024/"}, {"2023/"}},
      {{"2023/", "2024/", "2022/"}, {"2022/", "2023/"}},
      {{"2024/"}, {"2022/", "2023/"}},
      {{"2024/old/", "2024/"}, {"2024/old/"}},  // One that the report does not use lies above.
      {{"2022/", "2023/"}},                     // Or beside it.
      {{"2023/"}, {"2022/", "2023/"}},
      {{}, {"2022/"}, {"2023/"}},
  };
  for (const bool isServer : {false, true})
    for (const auto& places : cases) {
      CAPTURE(isServer);
      CAPTURE(&places - cases);
      const TestFolder folder;
      for (const std::string place : {"", "2022/", "2023/", "2024/", "2024/old/"}) {
        const std::string path = folder / ("first/" + place);
        fs::create_directories(path);
        // The record is the place itself. The longest one, "2024/old/", has 9 characters, which
        // sets the width of the column.
        writeXBaseTable(path + "t.dbf", {"K C(9)", {place}});
        outputOf({"sqlite3", path + "shop.db",
                  "CREATE TABLE t(K CHAR(9)); INSERT INTO t VALUES ('" + place + "')"});
      }
      const auto reportOver = [&](const std::vector<std::string>& from) {
        const client::Report report = application.NewReport();
        for (const std::string& place : from)
          if (isServer)
            report.Database().Tables().Add("t", {}, {}, {}, "XQSODBC.DLL",
                                           folder / ("first/" + place + "shop.db"));
          else
            report.Database().Tables().Add(folder / ("first/" + place + "t.dbf"));
        return report;
      };
      {
        const client::Report report = reportOver(places[0]);
        for (size_t i = 1; i < places.size(); ++i) {
          // One file serves for all the subreports. It is written over for each, so it must be
          // imported before the next one is saved.
          reportOver(places[i]).Save(folder / "part.rpt");
          report.Sections()["RF"].ImportSubreport(folder / "part.rpt", 0, 0);
        }
        report.Save(folder / "first/2024/list.rpt");
      }
      // The whole tree moves at once, so each file keeps its place relative to the report in
      // 2024/, which is what can tell one t.dbf from another.
      fs::rename(folder / "first", folder / "second");
      const client::Report moved = application.OpenReport(folder / "second/2024/list.rpt");
      for (size_t place = 0; place < places.size(); ++place) {
        CAPTURE(place);
        client::Report report = moved;
        if (place > 0) {
          const client::ReportObjects objects = moved.Sections()["RF"].ReportObjects();
          // The subreports were imported in the order of their places and objects count from 1, so
          // places[2] belongs to object 2. Index 0 is the main report.
          report = objects[int32_t(place)].as<client::SubreportObject>().OpenSubreport();
        }
        std::vector<std::string> columns;
        // Tables that share a name get different ones in the report, so the names are read back by
        // position.
        for (int32_t i = 1; i <= report.Database().Tables().Count(); ++i)
          columns.push_back(report.Database().Tables()[i].Name() + ".K");
        // Each table has one record, so together they make one row with a value for each table, in
        // the order in which they were added: 2022/, 2023/, 2024/ for the main report of the first
        // case. A report without tables has no columns to ask for.
        if (!columns.empty()) CHECK(rowsOf(documentOf(report.get()), columns) == TextRows{places[place]});
      }
    }
}

// They add the table of a file that makeShop has made, in this folder with its last separator.
static const std::function<void(const client::Report&, const std::string&)> kWaysToAddTable[] = {
    [](const auto& report, const std::string& folder) { report.Database().Tables().Add(folder + "t.dbf"); },
    [](const auto& report, const std::string& folder) {
      report.Database().Tables().Add("t", {}, {}, {}, "XQSODBC.DLL", folder + "shop.db");
    },
};

// Moves just the two years and leaves whatever else lies in the old folder. The new folder may
// exist already, as create_directory then does nothing, but it must not have these years yet.
static void moveYears(const std::string& from, const std::string& to) {
  fs::create_directory(to);
  for (const char* year : {"/2023", "/2024"}) fs::rename(from + year, to + year);
}

TEST_CASE("A table that a moved report gets stays apart from one whose file has the same name") {
  const client::Application application = client::Application::create();
  for (const auto& addTable : kWaysToAddTable) {
    CAPTURE(&addTable - kWaysToAddTable);
    const TestFolder folder;
    for (const char* year : {"2023", "2024"}) makeShop(folder, year);
    std::string place = folder.path;
    // std::exchange returns the old place while it sets the new one, so place tells where the
    // years lie after each move.
    const auto moveTo = [&](const std::string& name) {
      const std::string before = std::exchange(place, folder / name);
      moveYears(before, place);
    };
    {
      const client::Report report = application.NewReport();
      addTable(report, place + "/2024/");
      report.Save(place + "/2024/list.rpt");
    }
    moveTo("second");
    {
      const client::Report report = application.OpenReport(place + "/2024/list.rpt");
      // This table is added after the first move, the other one before it. The report thus has
      // paths from two different times, and the next move must lead both to their own files.
      addTable(report, place + "/2023/");
      report.Save(place + "/2024/list.rpt");
    }
    moveTo("third");
    const client::Report report = application.OpenReport(place + "/2024/list.rpt");
    CHECK(rowsOf(documentOf(report.get()), {"t.K", "t_1.K"}) == TextRows{{"2024", "2023"}});
  }
}

TEST_CASE("A file beside a moved report, known by a relative path, is told apart from one of the same name") {
  const fs::path before = fs::current_path();
  const client::Application application = client::Application::create();
  for (const auto& addTable : kWaysToAddTable) {
    CAPTURE(&addTable - kWaysToAddTable);
    const TestFolder folder;
    for (const char* year : {"2023", "2024"}) makeShop(folder, year);
    fs::current_path(folder / "2024");
    {
      const client::Report report = application.NewReport();
      // With an empty folder the path is just the file's name, which counts from 2024. The next
      // table gets the full path of a file with the same name.
      addTable(report, "");
      addTable(report, folder / "2023/");
      report.Save(folder / "2024/list.rpt");
    }
    // Back before the report is opened, so that the relative path cannot be found from the
    // program's folder by chance.
    fs::current_path(before);
    std::string place = folder.path;
    for (const char* name : {"second", "third"}) {
      const std::string from = std::exchange(place, folder / name);
      // This also creates the folder that moveYears moves into. Its files lie directly above the
      // years and have the record "second" or "third", which would show if one of them were taken.
      makeShop(folder, name);  // has files of these names too
      moveYears(from, place);
      const std::string path = place + "/2024/list.rpt";
      const client::Report report = application.OpenReport(path);
      CHECK(rowsOf(documentOf(report.get()), {"t.K", "t_1.K"}) == TextRows{{"2024", "2023"}});
      // Saved in its new place, so that the next move starts from here.
      report.Save(path);
    }
  }
}

// The other folders have no such file, or one of its name that is another.
TEST_CASE("A copy of a report knows a file by its relative path only where it has one") {
  const fs::path before = fs::current_path();
  const client::Application application = client::Application::create();
  for (const auto& addTable : kWaysToAddTable)
    for (const std::string within : {"", "d/"}) {
      CAPTURE(&addTable - kWaysToAddTable);
      CAPTURE(within);
      const TestFolder folder;
      // These must exist first, as makeShop makes only the last level of "here/d/". "bare" gets no
      // files at all.
      for (const char* name : {"here", "twin", "bare"}) fs::create_directory(folder / name);
      for (const char* name : {"here/", "twin/"}) makeShop(folder, name + within);
      fs::current_path(folder / "here");
      {
        const client::Report report = application.NewReport();
        // The path is relative to "here": "t.dbf" in one pass and "d/t.dbf" in the other.
        addTable(report, within);
        report.Save(folder / "here/list.rpt");
      }
      fs::current_path(before);
      // The copy in "twin" has a file at the same relative path and reads that one. The copy in
      // "bare" has none, so it must go back to the file in "here".
      for (const auto& [name, shown] : {std::pair{"twin/", "twin/"}, {"bare/", "here/"}}) {
        CAPTURE(std::string(name));
        const std::string copy = folder / (std::string(name) + "list.rpt");
        application.OpenReport(folder / "here/list.rpt").Save(copy);
        // makeShop wrote the folder's whole name as the record, so with "d/" the copy in "twin"
        // shows "twin/d/" and the one in "bare" shows "here/d/".
        CHECK(rowsOf(documentOf(application.OpenReport(copy).get()), {"t.K"}) == TextRows{{shown + within}});
      }
    }
}

TEST_CASE("A report file that was exported reads through its dictionary after both have moved together") {
  const TestFolder folder;
  fs::create_directories(folder / "before/data");
  writeXBaseTable(folder / "before/data/t.dbf", {"K C(8)", {"found"}});
  DictionaryMaker dictionary;
  dictionary.path = folder / "before/data/shop.dc5";
  dictionary.addFile("t", folder / "before/data/t.dbf");
  dictionary.addViewOfAll();
  dictionary.write();
  const client::Application application = client::Application::create();
  {
    const client::Report report = application.NewReport();
    report.Database().Tables().Add(dictionary.path);
    report.Sections()["D"].AddFieldObject("{t.k}", 0, 0);
    // The report is written by an export here and not by Save, and this file too must keep what it
    // takes to find the dictionary after the move.
    exportTo(report, vrEFTVantrelReport, folder / "before/copy.rpt");
  }
  // Two paths are out of date after this: the report's path to the dictionary and the dictionary's
  // path to the data file.
  fs::rename(folder / "before", folder / "now");
  const client::Report moved = application.OpenReport(folder / "now/copy.rpt");
  // Records that came with the exported file must not fill the page, which has to be read from
  // t.dbf.
  moved.DiscardSavedData();
  CHECK(pagesOf(documentOf(moved.get())) == "found");
}

TEST_CASE("An SQL expression reads its table also where the dictionary shows that under another name") {
  const SampleDatabase shop(BackEnd::Sqlite,
                            "CREATE TABLE customers(id int, name varchar(9));"
                            "INSERT INTO customers VALUES (1, 'A'), (2, 'B');"
                            "CREATE TABLE orders(customer int, amount int);"
                            "CREATE INDEX byCustomer ON orders(customer);"
                            "INSERT INTO orders VALUES (1, 5), (2, 7)");
  DictionaryMaker dictionary;
  for (const char* table : {"customers", "orders"})
    dictionary.addServerTable(table, sqliteLogOn(shop.server()));
  // The view shows customers as Buyers and orders as Sales, and joins them where customers.id
  // equals orders.customer.
  dictionary.addView("Shop", {{"Buyers", {"Name=customers.name"}}, {"Sales", {"Total=orders.amount"}}},
                     {{"customers.id", "orders.customer"}});
  dictionary.write();
  const client::Report report = client::Application::create().NewReport();
  report.Database().Tables().Add(dictionary.path);
  // The expression uses the server's own name, orders.amount, and not Sales.Total, under which the
  // view shows that column.
  report.SQLExpressionFields().Add("More", "orders.amount + 1");
  // No field of Sales is asked for, so only the expression brings orders into the query, and the
  // join of the view has to come with it. Then A gets 5 + 1 = 6 and B gets 7 + 1 = 8. Without the
  // join each name would meet each amount, which makes four rows.
  CHECK(rowsOf(documentOf(report.get()), {"Buyers.Name", "%More"}) == TextRows{{"A", "6"}, {"B", "8"}});
}
