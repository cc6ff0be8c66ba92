// A report's records in a table of a database, read back by the database's own program.
#include "library_export.h"
#include "output/export/options_api.h"
#include "support/kept_report.h"
#include "support/test_pch.h"
#include "whole_report.h"

using namespace vr;

// The quotes in the table's name check that it is quoted properly: within a quoted SQL name each
// one is doubled.
TEST_CASE("A new table has what the query answers, and an existing one stays as it is") {
  WholeReport report;
  LibraryExport table("k7modbc");
  for (const BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    SampleDatabase target(backEnd, "CREATE TABLE Other (A INTEGER)");
    ExportTableOptions options{.dataSource = target.server().c_str(),
                               .userId = kPostgresUser,
                               .password = kPostgresPassword,
                               .tableName = "Sales \"2026\""};
    REQUIRE(table.tryRun(report.document(), 0, &options) == 0);
    // The records go to the database, so the receiver gets no file.
    CHECK(table.delivered.empty());
    // Sorted because a table promises no order of its rows. The running total of the report is
    // worked out anew by a window function, rounded to three digits.
    CHECK(target.query("SELECT * FROM \"Sales \"\"2026\"\"\" ORDER BY 2") ==
          report.sales.query(std::string("SELECT Region, ") + SalesReport::kShown +
                             ", round(sum(Amount) OVER (ORDER BY Id), 3), Id FROM Sales"));

    // The same options again now meet the table of the first run. The export has to fail and say
    // why without telling the password, and the four records must be neither doubled nor replaced.
    CHECK(table.tryRun(report.document(), 0, &options) != 0);
    std::string message;
    CHECK(QMGetCurrentError().GetDescribedMessage(message) != 0);
    CHECK(message.find("already exists") != message.npos);
    CHECK(message.find(kPostgresPassword) == message.npos);
    CHECK(target.query("SELECT count(*) FROM \"Sales \"\"2026\"\"\"") == TextRows{{"4"}});

    if (target.isSqlite()) continue;  // which knows no users
    // Copies, so that each attempt has just one thing wrong: the user in one, the password in the
    // other.
    ExportTableOptions stranger = options, guess = options;
    stranger.userId = "nobody";
    guess.password = "not this one";
    for (ExportTableOptions* refused : {&stranger, &guess}) {
      refused->tableName = "Refused";
      CHECK(table.tryRun(report.document(), 0, refused) != 0);
    }
    // A refused log-on must not leave a table behind, not even an empty one.
    CHECK(target.query("SELECT count(*) FROM pg_tables WHERE tablename = 'Refused'") == TextRows{{"0"}});
  }
}

TEST_CASE("Columns keep their values where the server cuts their names, or has such columns itself") {
  // PostgreSQL keeps 63 bytes of a name. Both names are 71 long and differ only in the last
  // character, so cut they would be the same. xmin is a column that PostgreSQL itself has in each
  // table.
  const std::string same(70, 'x');
  KeptReport report(1);
  for (const auto& [name, value] : {std::pair{same + "1", "1"}, {same + "2", "2"}, {"xmin", "3"}})
    report.show(report.details(), report.addFormula(name, value));
  LibraryExport table("k7modbc");
  const SampleDatabase target(BackEnd::Postgres, "CREATE TABLE Other (A INTEGER)");
  ExportTableOptions options{.dataSource = target.server().c_str(),
                             .userId = kPostgresUser,
                             .password = kPostgresPassword,
                             .tableName = "Named"};
  REQUIRE(table.tryRun(report.document(), 0, &options) == 0);
  // The first name is cut to 63. The second is cut to 61 so that " 2" still fits, as 61 + 2 = 63.
  // The name xmin is taken from the start, so even its first use gets a number.
  CHECK(target.query("SELECT \"" + same.substr(0, 63) + "\", \"" + same.substr(0, 61) +
                     " 2\", \"xmin 2\" FROM \"Named\"") == TextRows{{"1", "2", "3"}});
}

TEST_CASE("A new table takes the groups of a number, also one without a value and those with other names") {
  LibraryExport table("k7modbc");
  for (const BackEnd backEnd : kBackEnds)
    for (const bool named : {false, true}) {
      CAPTURE(int(backEnd));
      CAPTURE(named);
      KeptReport report(7);  // The last order has no amount.
      RDGroupAreaPair& group = report.addGroup(report.field("O.Amount"));
      if (named) {
        // The name is now a text such as 'of ' and a city, though the group itself is still made
        // by a number, so its column has to take texts.
        group.GetGroupOptions().SetGroupNameFormula(&report.addFormula("Name", "'of ' + {O.City}"));
        group.GetGroupOptions().groupNameSource = RDGroupOptions::kNameFromFormula;
      }
      report.show(*group.GetHeaderArea().GetSections()[0], *group.GetGroupOptions().GetGroupNameField());
      const SampleDatabase target(backEnd, "CREATE TABLE Other (A INTEGER)");
      ExportTableOptions options{.dataSource = target.server().c_str(),
                                 .userId = kPostgresUser,
                                 .password = kPostgresPassword,
                                 .tableName = "Groups"};
      REQUIRE(table.tryRun(report.document(), 0, &options) == 0);
      // count of a column skips nulls: six of the seven orders have an amount. The group of the
      // last one has a name only if a formula makes it, hence 7 or 6 in the second column.
      CHECK(target.query("SELECT count(*), count(\"Amount\"), count(\"Amount 2\") FROM \"Groups\"") ==
            TextRows{{"7", "6", named ? "7" : "6"}});
    }
}
