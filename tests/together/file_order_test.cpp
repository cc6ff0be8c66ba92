// Reports over a data file and over a database, which have an index for each column.
#include "chance.h"
#include "client/Application.h"
#include "client/Area.h"
#include "client/Areas.h"
#include "client/FieldDefinition.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "client/Section.h"
#include "database/access/opened_database.h"
#include "database/definition/database_definition.h"
#include "orders/report_parts.h"
#include "random_parts.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "support/folder.h"
#include "support/hosted_report.h"
#include "support/seeds.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace file_order {

using namespace client;

// The condition is handed to AddGroup when this column is drawn for the group. DAY alone overrides
// the default and groups daily.
struct Column {
  const char* name;
  VRGroupCondition groups = vrGCAnyValue;
};
// The names are looked up as they stand in the table's fields, so they must match the columns that
// statementsFor() and the data file declare.
constexpr Column kColumns[] = {{"PIECES"}, {"PRICE"}, {"DAY", vrGCDaily}, {"REGION"}, {"PAID"}};
// design() joins two of these with "and". Both may be the same one, or may exclude each other, as
// "north" and PIECES conditions can on a small table, so a selection may well leave few records or
// none.
constexpr const char* kConditions[] = {"{t.PIECES} >= 2",
                                       "{t.PIECES} <> 4",
                                       "{t.PIECES} in 2 to 5",
                                       "{t.PRICE} < 5",
                                       "{t.DAY} > Date (2024, 1, 2)",
                                       "{t.DAY} in Date (2024, 1, 2) to Date (2024, 1, 5)",
                                       "{t.REGION} = \"north\"",
                                       "{t.REGION} > \"P\""};
// What they show depends on the records before, or behind.
constexpr const char* kFormulas[] = {"if OnFirstRecord then \"first\"",
                                     "Previous ({t.ID})",
                                     "Next ({t.ID})",
                                     "WhilePrintingRecords; NumberVar shown := shown * 2 mod 97 + {t.ID}",
                                     "WhileReadingRecords; NumberVar read := read * 2 mod 97 + {t.ID}",
                                     "{#Sum}"};

// Gives the fields in column order, parted by "|", such as "7|3|NULL|2024-01-05|north|true". The
// date's prefix ends in a zero, so the number behind it must stay a single digit: below(6) gives 0
// to 5, hence days 1 to 6. With values from so small a range, many of the 30 rows are equal in a
// column, and a sort by it leaves ties.
std::string anyRow(int id, Chance& chance) {
  std::string row = std::to_string(id);
  for (const char* before : {"|", "|", "|2024-01-0"})
    row += chance.oneIn(9) ? "|NULL" : before + std::to_string(1 + chance.below(6));
  return row + (chance.oneIn(2) ? "|north" : "|South") + (chance.oneIn(2) ? "|true" : "|false");
}

// The table "t", with an index for each column.
std::string statementsFor(const std::vector<std::string>& rows) {
  // The names are quoted because PostgreSQL would otherwise fold them to lower case, and the
  // reports ask for them in capitals.
  std::string statements =
      "CREATE TABLE t(\"ID\" INT, \"PIECES\" INT, \"PRICE\" DOUBLE PRECISION, \"DAY\" DATE, \"REGION\" "
      "VARCHAR(6), \"PAID\" "
      "BOOLEAN);";
  for (const char* column : {"ID", "PIECES", "PRICE", "DAY", "REGION", "PAID"})
    statements += std::string("CREATE INDEX by_") + column + " ON t(\"" + column + "\");";
  // A copy, since the row is rewritten: "7|NULL|2" becomes "7','NULL','2", then "7',NULL,'2", and
  // gets its outer quotes in the INSERT.
  for (std::string row : rows) {
    for (size_t at = 0; (at = row.find('|', at)) != row.npos; at += 3) row.replace(at, 1, "','");
    // This runs before the outer quotes are added, so a NULL in the first or last field would
    // remain a text. anyRow() puts none there.
    for (size_t at; (at = row.find("'NULL'")) != row.npos;) row.replace(at, 6, "NULL");
    statements += "INSERT INTO t VALUES('" + row + "');";
  }
  return statements;
}

using AddTable = std::function<void(const Report&)>;

// Every choice comes from a Chance that starts anew from the seed, so two calls with one seed give
// the same design. checkOrder() relies on that.
Report design(const Application& application, const AddTable& addTable, uint32_t seed) {
  const Report report = newReport(application, "List");
  addTable(report);
  Chance chance(seed);
  const auto fieldOf = [&](const Column& column) {
    // The client's collections count from 1, so this is the table that addTable has just added.
    return report.Database().Tables()[1].Fields().GetItemByName(column.name);
  };
  if (!chance.oneIn(4))
    report.setRecordSelectionFormula(std::string(chance.any(kConditions)) + " and " +
                                     chance.any(kConditions));
  // The original order stands twice, so that half of the groups are drawn with it. It is the order
  // in which the records' arrival shows most directly.
  constexpr VRSortDirection kOrders[] = {vrOriginalOrder, vrOriginalOrder, vrAscendingOrder,
                                         vrDescendingOrder};
  if (chance.oneIn(2)) {
    const Column& column = chance.any(kColumns);
    report.AddGroup(0, fieldOf(column), column.groups, chance.any(kOrders));
    band(report, "GH1", 240).AddFieldObject(report.GroupNameFields()[1], 0, 0);
  }
  // The number is drawn once, before the loop: 0, 1 or 2 sort fields. With none, the records have
  // nothing but their source to order them.
  for (uint32_t left = chance.below(3); left; --left)
    report.RecordSortFields().Add(fieldOf(chance.any(kColumns)),
                                  chance.oneIn(2) ? vrAscendingOrder : vrDescendingOrder);

  // Stands before the formula, because one of the texts in kFormulas refers to it as {#Sum}. As it
  // adds up the IDs record by record, its value at a record tells which ones came before.
  const RunningTotalFieldDefinition sum = report.RunningTotalFields().Add("Sum");
  sum.SetSummarizedField("{t.ID}");
  sum.setSummaryType(vrSTSum);
  report.FormulaFields().Add("Told", chance.any(kFormulas));
  const Section details = band(report, "D", 240);
  details.AddFieldObject("{t.ID}", 0, 0);
  if (chance.oneIn(2)) details.AddFieldObject("{@Told}", 2000, 0);
  // Whether such a field shows its value depends on the record before it, so a changed order also
  // changes which values are blank.
  if (chance.oneIn(3))
    details.AddFieldObject(fieldOf(chance.any(kColumns)), 4000, 0).setSuppressIfDuplicated(true);
  return report;
}

// Runs each seed's report twice, with a new design each time and no difference but the index
// setting, and compares the text of the pages. The report without the index is the measure; no
// expected text is written down.
void checkOrder(const AddTable& addTable) {
  const Application application = Application::create();
  forEachSeed(seedsUpTo(60), [&](uint32_t seed) {
    std::string words[2];
    for (const bool usesIndex : {false, true}) {
      const Report report = design(application, addTable, seed);
      report.setUseIndexForSpeed(usesIndex);
      words[usesIndex] = pagesOf(documentOf(report.get()));
    }
    CHECK(words[true] == words[false]);
  });
}

}  // namespace file_order

// The test framework enters this body anew for each subcase. The fixed seed gives them all the
// same 30 rows.
TEST_CASE("Records come in the order of their table, whether an index helps to select and sort them or not") {
  std::vector<std::string> rows;
  Chance chance(1);
  for (int id = 1; id <= 30; ++id) rows.push_back(file_order::anyRow(id, chance));
  SUBCASE("A data file") {
    const TestFolder folder;
    writeXBaseTable(folder / "t.dbf",
                    {"ID N(4,0); PIECES N(4,0); PRICE N(8,2); DAY D; REGION C(6); PAID L", rows});
    file_order::checkOrder([&](const client::Report& report) {
      report.Database().Tables().Add(folder / "t.dbf");
      // As if the user had attached an index. The driver leaves the texts to the report.
      DBDatabaseDefinition& database =
          documentOf(report.get()).GetReportDefinition()->GetDatabaseDefinition();
      // Positions in the table's column list, counted from 0: ID 0, PIECES 1, PRICE 2, DAY 3,
      // REGION 4. The index sorts by region first and by pieces within it.
      constexpr uint16_t kPieces = 1, kRegion = 4;
      database.GetOpenedDatabase().Connection().Tables()[0]->indexes.push_back(
          {.keyFields = {kRegion, kPieces}});
    });
  }
  SUBCASE("SQLite") {
    const SampleDatabase database(BackEnd::Sqlite, file_order::statementsFor(rows));
    const auto add = [&](const client::Report& report) {
      addTable(report, database, "t");
    };
    file_order::checkOrder(add);
    // The driver takes the table for a large one now. There it sorts the few rows that an index finds.
    database.execute("UPDATE t SET rowid = 3000 WHERE rowid = 30");
    file_order::checkOrder(add);
    // An empty table is a case of its own: there is no first, previous or next record for the
    // formulas to find.
    database.execute("DELETE FROM t");
    file_order::checkOrder(add);
  }
  SUBCASE("PostgreSQL") {
    // ANALYZE gives the planner statistics on the new rows, so that its choice of a plan does not
    // rest on defaults.
    const SampleDatabase database(BackEnd::Postgres, file_order::statementsFor(rows) + "ANALYZE;");
    const auto add = [&](const client::Report& report) {
      report.Application().LogOnServer("XQSODBC.DLL", database.server(), {}, kPostgresUser,
                                       kPostgresPassword);
      addTable(report, database, "t");
    };
    file_order::checkOrder(add);
    // The server takes an index wherever one helps, as it does in a large table.
    database.execute(
        "DO $$BEGIN EXECUTE format('ALTER DATABASE %I SET enable_seqscan = off', current_database()); END$$");
    // PostgreSQL applies a database's setting to sessions that start after the change. ALTER
    // DATABASE takes a name and no expression, hence the DO block that builds the statement.
    file_order::checkOrder(add);
  }
  SUBCASE("A stored procedure") {
    // As 7 and 31 have no common factor, the IDs 1 to 30 get 30 different sort keys, and the order
    // is fully settled: 9 comes first (63 % 31 = 1), then 18, 27 and 5. It differs from the order
    // of the IDs and from that of the stored rows.
    const SampleDatabase database(BackEnd::Postgres,
                                  file_order::statementsFor(rows) +
                                      "CREATE FUNCTION listed() RETURNS SETOF t LANGUAGE sql AS "
                                      "$$ SELECT * FROM t ORDER BY \"ID\" * 7 % 31 $$;");
    file_order::checkOrder([&](const client::Report& report) {
      constexpr int kStoredProcedure = 2;
      report.Database().Tables().AddStoredProcedure("listed", {}, {}, kStoredProcedure, "XQSODBC.DLL",
                                                    database.server(), {}, {}, kPostgresUser,
                                                    kPostgresPassword);
      // The formulas and conditions say {t.ID} and the like, so the procedure must go by the
      // table's name before design() adds them.
      report.Database().Tables()[1].setName("t");
    });
  }
}

TEST_CASE("Within its groups, a report keeps the order that its command gives the records") {
  using namespace client;
  const Application application = Application::create();
  for (const BackEnd backEnd : kBackEnds) {
    // The IDs are 1 to 50, each once, but stored as 7, 14, 21 and so on, so the stored order
    // cannot pass for the sorted one.
    const SampleDatabase database(backEnd, R"(
      CREATE TABLE t(id INT, region VARCHAR(6));
      WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 50)
        INSERT INTO t SELECT i * 7 % 51, CASE i % 3 WHEN 0 THEN 'north' ELSE 'south' END FROM n;)");
    const Report report = newReport(application, "List");
    // SQL lets any white space part ORDER from BY, here a line break. A search for the two words
    // with a blank between them would not find this clause.
    report.Database().AddADOCommand(
        "Data Source=" + database.server() + ";User ID=" + kPostgresUser + ";Password=" + kPostgresPassword,
        "SELECT id, region FROM t ORDER\nBY id");
    const DatabaseTable table = report.Database().Tables()[1];
    table.setName("t");
    report.AddGroup(0, table.Fields().GetItemByName("region"), vrGCAnyValue, vrAscendingOrder);
    band(report, "D", 240).AddFieldObject("{t.id}", 0, 0);
    std::string expected;
    // Sorting by region and then ID is what the ascending groups make of a command sorted by ID.
    for (const TextRow& row : database.query("SELECT id FROM t ORDER BY region, id"))
      expected += (expected.empty() ? "" : " ") + row[0];
    for (const bool usesServer : {false, true}) {
      report.setUseIndexForSpeed(usesServer);
      // The pages also hold the group names. Each is five letters and a blank, so erasing six
      // characters leaves the IDs parted by single blanks, as in the expected text.
      std::string words = pagesOf(documentOf(report.get()));
      for (const char* region : {"north ", "south "})
        for (size_t at; (at = words.find(region)) != words.npos;) words.erase(at, 6);
      CHECK(words == expected);
    }
  }
}
