// The questions to a server when a report reads through a document.
#include "database/access/registry/physical_manager.h"
#include "database/access/server/pushed_read.h"
#include "database/access/server/server_services.h"
#include "database/access/server/table_log_on.h"
#include "database/access/tables/table_parameters.h"
#include "designer/fields/dictionary_tables.h"
#include "platform/window/script.h"
#include "support/dictionary_maker.h"
#include "support/test_catalog.h"
#include "support/xbase_tables.h"

namespace vr::pushed {
namespace {

DBServerLogOn logOnTo(const SampleDatabase& sample) {
  return sample.isSqlite() ? sqliteLogOn(sample.server()) : postgresLogOn(sample.server());
}

// A failed log-on ends the test at REQUIRE, so no caller goes on with kNoSession.
DBSessionHandle logOnToSample(const SampleDatabase& sample) {
  DBSessionHandle session = kNoSession;
  REQUIRE(DBPhysicalManager::LogOnServer({"xqsodbc", logOnTo(sample)}, session) == 0);
  return session;
}

}  // namespace

TEST_CASE("A document's first table is asked, and an expression knows only the tables beside it") {
  // far lies on a server of its own, so a document that includes it spans two.
  const SampleDatabase elsewhere(BackEnd::Sqlite, "CREATE TABLE far(distance int)");
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase sample(
        backEnd, "CREATE TABLE a(n int); CREATE TABLE b(m int); INSERT INTO a VALUES (1), (2)");
    for (const bool hasFarTable : {false, true}) {
      DictionaryMaker file;
      file.addServerTable("a", logOnTo(sample));
      // Expressions must use the name other; b is the table's name on the server.
      file.addServerTable("other", logOnTo(sample), "b");
      if (hasFarTable) file.addServerTable("far", logOnTo(elsewhere));
      file.addViewOfAll();
      const auto catalog = file.writeAndOpen();
      Report report;
      REQUIRE(report.database.SetDocument(catalog->GetDocument()) == 0);

      // The first table's server answers here. With far in the document one statement cannot reach
      // all tables, so conditions with OR are not left to the server and the report processes
      // locally.
      CHECK(report.can(SQLCapability::OrdersTextsLikeReport) == sample.isSqlite());
      CHECK(DBTableLogOnInfo(report.database).GetTexts().serverName == sample.server());
      CHECK(report.can(SQLCapability::OrConditions) == !hasFarTable);
      CHECK(report.database.localProcessing == hasFarTable);

      FieldType type{};
      uint16_t length = 0;
      CHECK(DBDefCheckSQLExpression(report.database, "a.n + other.m", type, length));
      // distance is unknown in both passes: far is either absent or on the other server.
      CHECK_FALSE(DBDefCheckSQLExpression(report.database, "distance", type, length));
      report.describe({.expressions = {{"seven", "7", FieldType::Number, 8}}});
      // The two rows come from a alone. b has no records, and joining it in would leave none.
      CHECK(report.readTexts(fields("seven")) == TextRows{{"7"}, {"7"}});
    }
  }
}

TEST_CASE("A dictionary's procedure that finds nothing tells which of its parameters has no value") {
  // upto(2) gives 1 and 2. As long as most has no value it gives nothing, which is the case to be
  // explained to the user.
  const SampleDatabase sample(BackEnd::Postgres,
                              "CREATE FUNCTION upto(most integer) RETURNS TABLE(n integer) LANGUAGE sql AS "
                              "'SELECT generate_series(1, most)'");
  const auto catalog = emptyCatalog();
  DBAddedSources added;
  REQUIRE(catalog->GetPhysicalTables().DBPromptAndOpenDataFile(
              {.path = "public.upto", .session = logOnToSample(sample)}, added) == 0);
  DBTableSource& upTo = *added.tables.at(0);
  // The report reads through the master view, so the opened procedure has to be put into it.
  addSourcesToView(nullptr, *catalog, catalog->GetMasterView(), added);
  Report report;
  REQUIRE(report.database.SetDocument(&catalog->GetMasterView().AsDocument()) == 0);
  report.database.options.morePrintEngineErrorMessages = true;
  report.describe({.expressions = {{"tenfold", "10 * n", FieldType::Number, 8}}});
  const std::vector<ReadRequest::Field> columns = fields("tenfold");

  // The answer is set up before the read, because the message appears while that runs.
  DialogScript::answer("The parameter \"most\" has no value.", IDOK);
  CHECK(report.readTexts(columns).empty());
  CHECK(DialogScript::failures() == "");
  REQUIRE(DBDefSetParamValueText(report.database, 0, 0, "2") == 0);
  CHECK(report.readTexts(columns) == TextRows{{"10"}, {"20"}});
  // With 0 the series from 1 is empty as well, but the parameter has a value now, so no message is
  // expected.
  REQUIRE(DBDefSetParamValueText(report.database, 0, 0, "0") == 0);
  CHECK(report.readTexts(columns).empty());
  CHECK(upTo.IsStoredProcedure());
}

TEST_CASE("A document over files has no server, and brings its own parameters") {
  const TestFolder folder;
  writeXBaseTable(folder / "t.dbf", {"ID N(4,0)", {"1"}});
  DictionaryMaker file;
  file.addFile("t", folder / "t.dbf");
  file.addViewOfAll();
  const auto catalog = file.writeAndOpen();
  // The parameter is made in the catalog itself, so the report can find it only through the
  // document.
  catalog->GetFieldManager().GetOrCreateParameterField("from", FieldType::Date, {.prompt = "Since when?"});
  Report report;
  REQUIRE(report.database.SetDocument(catalog->GetDocument()) == 0);

  DBQuoteChars quotes;
  // There is no server whose quotes could be told, hence an error and not some default.
  CHECK(DBDefGetQuoteChars(report.database, quotes) == error::notImplemented);
  CHECK_FALSE(report.can(SQLCapability::Groups));

  CHECK(DBDefCountAllItems(report.database) == 1);
  DBParameterInfo parameter;
  REQUIRE(DBDefFindItem(report.database, 0, parameter) == 0);
  CHECK(parameter.name == "from");
  CHECK(parameter.kind == vrQueryParameter);
  CHECK(parameter.type == FieldType::Date);
  CHECK(parameter.prompt == "Since when?");
}

}  // namespace vr::pushed
