/*
 * Checks texts whose declared width, length or encoding is hard on a report: the room that new
 * fields get, long texts from servers, records with very many long columns, and links between
 * databases with different encodings. The cases fill small tables, build reports over them through
 * the client and compare widths, rows or pages with what was put in. The encoding cases share two
 * helpers: otherEncoding creates a PostgreSQL database and gives the connection text for it, and
 * linkedRows joins that database with a SQLite table.
 */
#include "client/Application.h"
#include "client/Database.h"
#include "client/DatabaseFieldDefinition.h"
#include "client/DatabaseFieldDefinitions.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/FieldObject.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/SQLExpressionFieldDefinition.h"
#include "client/SQLExpressionFieldDefinitions.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/TableLink.h"
#include "client/TableLinks.h"
#include "client_shop.h"
#include "engine/analysis/report_analysis.h"
#include "framework/draw/logical_font.h"
#include "report/commands/formats/new_field_object.h"
#include "report/sources/data_source_base.h"
#include "report/sources/data_source_manager.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/report_over_table.h"

using namespace vr;

TEST_CASE("A new object has room for the characters that its column declares") {
  const struct {
    const char* field;
    // Four bytes for each declared character and one more: varchar(10) gives 41 and varchar(100)
    // gives 401. The text column, which declares no length, gives 256.
    int32_t bytes;  // what programs read as its length
    // Room stops at 40 letters, so varchar(100) and the text column come out equally wide.
    size_t letters;
  } kColumns[] = {
      {"t.code", 41, 10},
      {"t.town", 81, 20},  // "Zürich"
      {"t.name", 401, 40},
      {"t.note", 256, 40},
  };
  for (const BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    const SampleDatabase database(backEnd, R"(
      CREATE TABLE t(code varchar(10), town varchar(20), name varchar(100), note text, loose varchar(10));
      INSERT INTO t VALUES('A-1', 'Zürich', 'Ana', 'new', 'short'))");
    // SQLite takes this text of 20 characters into varchar(10), where PostgreSQL would refuse it.
    // The field for it then gets the room of the text column, as the last check of the loop asks.
    if (database.isSqlite()) database.execute("UPDATE t SET loose = 'longer than declared'");
    const TestReport report;
    const ClientTables shop(report.document());
    REQUIRE(shop.add("t", database) == S_OK);
    const auto widthOf = [&](const char* name) {
      return sizeOfNewField(report.definition(), report.field(name)).cx;
    };
    for (const auto& [name, bytes, letters] : kColumns) {
      CAPTURE(name);
      const LogicalFont* font = fontOfNewField(report.definition(), report.field(name));
      CHECK(widthOf(name) == font->GetAdvances().width(std::string(letters, 'X')));
      CHECK(int32_t(report.field(name).GetLength()) == bytes);
    }
    // SQLite stores longer texts than a column declares.
    CHECK(widthOf("t.loose") == widthOf(database.isSqlite() ? "t.note" : "t.code"));
  }
}

// A database that is not in UTF-8, with a table "t" of texts.
static Variant otherEncoding(const PostgresDatabase& server, const std::string& name, const char* encoding,
                             const std::string& text) {
  // template0 is needed, since PostgreSQL refuses to copy template1 with another encoding than its
  // own, and locale C goes with each encoding. The name is quoted to keep its capital letters.
  server.execute("CREATE DATABASE \"" + name + "\" ENCODING '" + encoding +
                 "' TEMPLATE template0 LC_COLLATE 'C' LC_CTYPE 'C'");
  // The table is made over another connection, since one to PostgreSQL stays in its own database.
  // The text is put between the parentheses as SQL, so a caller can pass an expression or, with
  // "), (" inside, several rows.
  outputOf({"psql", server.connectionText() + " dbname=" + name, "--command",
            "CREATE TABLE t(k text); INSERT INTO t VALUES (" + text + ")"});
  return Variant("Driver=PostgreSQL;Server=" + std::string(kPostgresHost) +
                 ";Port=" + std::to_string(postgresPort()) + ";Database=" + name);
}

// The first is short enough for a string. The others are so only as the server counts their bytes.
TEST_CASE("Texts of any length are read from a database that is not in UTF-8") {
  const PostgresDatabase server;
  const struct {
    const char *encoding, *letter;
  } cases[] = {{"LATIN1", "'é'"},
               {"WIN1252", "'é'"},
               {"SQL_ASCII", "'é'"},
               {"SQL_ASCII", "E'\\xE9'"}};  // as programs with another encoding write it there
  // In UTF-8 the letter é takes two bytes, so 130 letters are 130 bytes in LATIN1 but 260 once
  // converted.
  for (const auto& [encoding, letter] : cases)
    for (const int letters : {100, 130, 250, 300}) {
      CAPTURE(letter);
      CAPTURE(encoding);
      CAPTURE(letters);
      const std::string count = std::to_string(letters);
      // The length of the letter keeps the two SQL_ASCII cases apart: 'é' with its quotes is 4
      // bytes and the escaped form 7, so 100 letters give SQL_ASCII1004 and SQL_ASCII1007.
      const Variant place = otherEncoding(server, encoding + count + std::to_string(strlen(letter)), encoding,
                                          "repeat(" + std::string(letter) + ", " + count + ")");
      const client::Report report = client::Application::create().NewReport();
      report.setMorePrintEngineErrorMessages(false);
      report.Database().Tables().Add("t", {}, place, {}, "XQSODBC.DLL", "", {}, {}, kPostgresUser,
                                     kPostgresPassword);
      report.Sections()["D"].AddFieldObject("{t.k}", 0, 0);
      REQUIRE(failureOf([&] { report.ReadRecords(); }) == "");
      if (letters > 100) continue;  // a memo
      std::string text;
      while (text.size() < size_t(letters) * 2) text += "é";
      // Both SQL_ASCII cases must give the same é, whether the server keeps two bytes for it or
      // the single byte E9.
      CHECK(rowsOf(documentOf(report.get()), {"t.k"})[0][0] == text);
    }
}

TEST_CASE("A report may have more long SQL expressions than its record has room for in their full length") {
  std::string declared, values;
  for (int i = 0; i < 140; ++i) {
    declared += ", c" + std::to_string(i) + " varchar(254)";
    values += ", 'c" + std::to_string(i) + "'";
  }
  const SampleDatabase shop(BackEnd::Sqlite, "CREATE TABLE t(k varchar(254)" + declared +
                                                 "); INSERT INTO t VALUES ('k'" + values + ")");
  // Expressions and plain columns. The last pair puts 140 columns of 254 characters in front of 60
  // expressions, so 200 long texts share a record.
  const std::pair<int, int> cases[] = {{38, 0}, {60, 0}, {100, 0}, {60, 140}};
  for (const auto& [count, columns] : cases) {
    CAPTURE(count);
    CAPTURE(columns);
    const client::Report report = newReportOver(shop, "t");
    report.setMorePrintEngineErrorMessages(false);
    std::vector<std::string> names;
    TextRow expected;
    const auto show = [&](const std::string& name, const std::string& text) {
      report.Sections()["D"].AddFieldObject("{" + name + "}", 0, 0);
      names.push_back(name);
      expected.push_back(text);
    };
    for (int i = 0; i < columns; ++i) show("t.c" + std::to_string(i), "c" + std::to_string(i));
    for (int i = 0; i < count; ++i) {
      const std::string number = std::to_string(i);
      // The column k holds 'k', so expression E7 gives "k7". Fields name it with a percent sign,
      // as {%E7}.
      report.SQLExpressionFields().Add("E" + number, "k || '" + number + "'");
      show("%E" + number, "k" + number);
    }
    REQUIRE(failureOf([&] { report.ReadRecords(); }) == "");
    CHECK(rowsOf(documentOf(report.get()), names) == TextRows{expected});
  }
}

// As in the files of an earlier release, which gave such expressions their full length.
TEST_CASE("Long SQL expressions are read into records that were laid out with other room for them") {
  const SampleDatabase shop(BackEnd::Sqlite, "CREATE TABLE t(k varchar(254)); INSERT INTO t VALUES ('k')");
  const TestFolder folder;
  const client::Application application = client::Application::create();
  client::Report report = newReportOver(shop, "t", application);
  std::vector<std::string> names;
  TextRow expected;
  for (int i = 0; i < 60; ++i) {
    const std::string number = std::to_string(i);
    report.SQLExpressionFields().Add("E" + number, "k || '" + number + "'");
    report.Sections()["D"].AddFieldObject("{%E" + number + "}", 0, 0);
    names.push_back("%E" + number);
    expected.push_back("k" + number);
  }
  report.ParameterFields().Add("Other", vrStringField);
  // This makes the selection depend on an expression too. E0 gives "k0", which differs from both
  // "x" and "y", so the row is kept in both readings.
  report.setRecordSelectionFormula("{%E0} <> {?Other}");
  // The report is captured by reference, so after OpenReport the same function reads the reopened
  // one.
  const auto rowsWithout = [&](const char* text) {
    report.ParameterFields()[1].SetCurrentValue(text);
    return rowsOf(documentOf(report.get()), names);
  };
  CHECK(rowsWithout("x") == TextRows{expected});

  // The offsets are changed after the first reading and before saving. Expressions other than E0
  // move by the same 100, so the distances among them stay and only the one from E0 changes.
  const DSDataSourceBase& source = *documentOf(report.get()).GetDataSourceManager()->GetDataSourceAt(0);
  for (const auto& item : dynamic_cast<const DSReportAnalysis&>(*source.GetAnalysis()).GetSQLExpressions())
    if (item->GetTarget()->GetName() != "E0") item->recordOffset -= 100;  // The last gets more room.
  documentOf(report.get()).SetSaveDataWithReport(true);
  report.Save(folder / "laid out.rpt");
  report = application.OpenReport(folder / "laid out.rpt");
  CHECK(rowsWithout("y") == TextRows{expected});
}

TEST_CASE(
    "A report whose server could sum up more long texts than a record has room for sums them up itself") {
  std::string columns, values;
  for (int i = 0; i < 60; ++i) {
    columns += ", c" + std::to_string(i) + " varchar(254)";
    values += ", 'v" + std::to_string(i) + "'";
  }
  const SampleDatabase shop(BackEnd::Sqlite, "CREATE TABLE t(g int" + columns + ");" +
                                                 "INSERT INTO t VALUES (1" + values + "), (2" + values + ")");
  const auto pagesWith = [&](bool onServer) {
    const client::Report report = newReportOver(shop, "t");
    const client::DatabaseFieldDefinitions fields = report.Database().Tables()[1].Fields();
    report.AddGroup(0, fields.GetItemByName("g"), vrGCAnyValue, vrAscendingOrder);
    for (int i = 0; i < 60; ++i)
      report.Sections()["GF1"]
          .AddSummaryFieldObject(fields.GetItemByName("c" + std::to_string(i)), vrSTMaximum, 0, 0)
          .setWidth(2000);
    report.Sections()["D"].setSuppress(true);
    report.setPerformGroupingOnServer(onServer);
    return pagesOf(documentOf(report.get()));
  };
  const std::string pages = pagesWith(false);
  // This shows that the pages used for comparison hold the summaries; two empty reports would be
  // equal as well.
  CHECK(pages.starts_with("v0 v1 v2 "));
  CHECK(pagesWith(true) == pages);
}

// The texts of "a" with their partners at the other place.
static TextRows linkedRows(const SampleDatabase& asked, const Variant& place) {
  // The tables lie in different databases, so neither server can join them alone. The outer link
  // keeps every row of "a", and one without a partner has an empty second text.
  const client::Report report = client::Application::create().NewReport();
  report.setMorePrintEngineErrorMessages(false);
  const client::DatabaseTables tables = report.Database().Tables();
  tables.Add("a", {}, {}, {}, "XQSODBC.DLL", asked.server());
  tables.Add("t", {}, place, {}, "XQSODBC.DLL", "", {}, {}, kPostgresUser, kPostgresPassword);
  report.Database().Links().Add(tables[1], tables[2], "{a.k}", "{t.k}", vrJTLeftOuter, vrLTLookupParallel,
                                false, -1);
  for (const char* field : {"{a.k}", "{t.k}"}) report.Sections()["D"].AddFieldObject(field, 0, 0);
  REQUIRE(failureOf([&] { report.ReadRecords(); }) == "");
  return rowsOf(documentOf(report.get()), {"a.k", "t.k"});
}

TEST_CASE("Texts are linked with all characters that a database's encoding has") {
  const SampleDatabase asked(BackEnd::Sqlite, "CREATE TABLE a(k varchar(9)); INSERT INTO a VALUES ('㈱－①')");
  const PostgresDatabase server;
  const Variant place = otherEncoding(server, "japanese", "EUC_JP", "'㈱－①'");
  CHECK(linkedRows(asked, place) == TextRows{{"㈱－①", "㈱－①"}});

  // These only look like some that it has.
  const SampleDatabase similar(
      BackEnd::Sqlite, "CREATE TABLE a(k varchar(9)); INSERT INTO a VALUES ('1〜2'), ('㈱−①'), ('£')");
  // The second text differs from the stored one only in its dash, which a loose conversion could
  // make equal.
  CHECK(linkedRows(similar, place) == TextRows{{"1〜2", ""}, {"㈱−①", ""}, {"£", ""}});

  const SampleDatabase names(BackEnd::Sqlite,
                             "CREATE TABLE a(k varchar(9)); INSERT INTO a VALUES ('Hòa'), ('Hà')");
  // The stored text finds its partner here, which shows that the link works, while the other finds
  // none and gives no failure.
  CHECK(linkedRows(names, otherEncoding(server, "vietnamese", "WIN1258", "'Hà'")) ==
        TextRows{{"Hòa", ""}, {"Hà", "Hà"}});
  const SampleDatabase prices(BackEnd::Sqlite,
                              "CREATE TABLE a(k varchar(9)); INSERT INTO a VALUES ('₩5'), ('원')");
  CHECK(linkedRows(prices, otherEncoding(server, "korean", "EUC_KR", "'원'")) ==
        TextRows{{"₩5", ""}, {"원", "원"}});
}

TEST_CASE("A text that a database's encoding lacks links to none of its records") {
  const SampleDatabase asked(BackEnd::Sqlite,
                             "CREATE TABLE a(k varchar(9)); INSERT INTO a VALUES ('日本'), ('é'), ('x')");
  const PostgresDatabase server;
  for (const char* encoding : {"LATIN1", "WIN1252", "ISO_8859_5"}) {
    CAPTURE(encoding);
    const Variant place = otherEncoding(server, std::string("linked_") + encoding, encoding, "'x'");
    // The databases hold only 'x', whose row shows that the others come out empty for lack of a
    // partner and not because the link fails.
    CHECK(linkedRows(asked, place) == TextRows{{"日本", ""}, {"é", ""}, {"x", "x"}});
  }
}

TEST_CASE("A database without an encoding has texts of programs with different ones") {
  const SampleDatabase asked(BackEnd::Sqlite,
                             "CREATE TABLE a(k varchar(9)); INSERT INTO a VALUES ('Ω?'), ('€é'), ('x')");
  const PostgresDatabase server;
  // Four records: x, €é in UTF-8, two question marks, and the bytes 80 E9, which are €é in
  // Windows-1252. The backslash between the question marks keeps them from forming a trigraph with
  // the quote.
  const Variant place = otherEncoding(server, "mixed", "SQL_ASCII", "'x'), ('€é'), ('?\?'), (E'\\x80\\xE9'");
  // With this setting PostgreSQL reads a backslash in a plain quoted text as an escape. It holds
  // for connections opened afterwards, so it comes before the report's first one.
  server.execute("ALTER DATABASE mixed SET standard_conforming_strings = off");  // as old ones have it
  const client::Report report = client::Application::create().NewReport();
  report.setMorePrintEngineErrorMessages(false);
  const client::DatabaseTables tables = report.Database().Tables();
  tables.Add("t", {}, place, {}, "XQSODBC.DLL", "", {}, {}, kPostgresUser, kPostgresPassword);
  report.Sections()["D"].AddFieldObject("{t.k}", 0, 0);
  const auto texts = [&](const char* selection) {
    report.setRecordSelectionFormula(selection);
    REQUIRE(failureOf([&] { report.ReadRecords(); }) == "");
    return rowsOf(documentOf(report.get()), {"t.k"});
  };
  CHECK(texts("") == TextRows{{"x"}, {"€é"}, {"?\?"}, {"€é"}});
  // One text has to be found in both its stored forms; a query for the UTF-8 bytes alone would
  // miss the last record. The next check asks the same of a capital É.
  CHECK(texts("{t.k} = '€é'") == TextRows{{"€é"}, {"€é"}});
  CHECK(texts("{t.k} startswith '€É'") == TextRows{{"€é"}, {"€é"}});

  const client::Report linked = client::Application::create().NewReport();
  linked.setMorePrintEngineErrorMessages(false);
  const client::DatabaseTables both = linked.Database().Tables();
  both.Add("a", {}, {}, {}, "XQSODBC.DLL", asked.server());
  both.Add("t", {}, place, {}, "XQSODBC.DLL", "", {}, {}, kPostgresUser, kPostgresPassword);
  linked.Database().Links().Add(both[1], both[2], "{a.k}", "{t.k}", vrJTLeftOuter, vrLTLookupParallel, false,
                                -1);
  for (const char* field : {"{a.k}", "{t.k}"}) linked.Sections()["D"].AddFieldObject(field, 0, 0);
  REQUIRE(failureOf([&] { linked.ReadRecords(); }) == "");
  // Were Ω turned into a question mark for the query, the first text would find the stored pair of
  // question marks. €é comes twice, once for each stored form.
  CHECK(rowsOf(documentOf(linked.get()), {"a.k", "t.k"}) ==
        TextRows{{"Ω?", ""}, {"€é", "€é"}, {"€é", "€é"}, {"x", "x"}});
}
