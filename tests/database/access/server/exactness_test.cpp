// Values at which a database's own arithmetic and texts would part from the report's.
#include "database/access/server/pushed_read.h"

namespace vr::pushed {

TEST_CASE("A bound that 15 digits cannot say loses no record") {
  for (const BackEnd backEnd : kBackEnds) {
    // The card has 16 digits, one more than a bound can say exactly. The table holds a single
    // record, so a lost one shows as an empty result.
    const SampleDatabase database(backEnd,
                                  "CREATE TABLE t(card bigint, share double precision);"
                                  "INSERT INTO t VALUES (1234567890123456, 0.3333333333333333)");
    Report report;
    report.add(database, "t");
    // isExact tells whether the database may do the selection. 1234567890123450 needs only 15
    // digits before its zero and may; 1234567890123456 may not, yet the read still finds the
    // record. For the double column 16 digits are no obstacle.
    const struct {
      const char *name, *pair;
      bool isExact;
    } cases[] = {{"t.card", "1234567890123456", false},
                 {"t.card", "1234567890123450..", true},
                 {"t.share", "..0.3333333333333333", true},
                 {"t.share", "0.333333333333333..", true}};
    for (const auto& c : cases) {
      INFO(std::string(c.pair));
      report.describe({.ranges = {rangesOn(report, c.name, {c.pair})}});
      CHECK(report.can(SQLCapability::Selects) == c.isExact);
      CHECK(report.read(fields(c.name)).size() == 1);
    }
  }
}

// Formulas take 0.1 + 0.2 for 0.3, though its last bit differs.
TEST_CASE("A computed number is selected by the decimal that it means") {
  for (const BackEnd backEnd : kBackEnds) {
    // 0.30000000000000004 is the double next to 0.3 and counts as equal. 0.3000000000000002 is
    // four steps away and does not, though it too would be 0.3 if rounded to 15 digits.
    const SampleDatabase database(
        backEnd,
        "CREATE TABLE t(id int, sum double precision);"
        "INSERT INTO t VALUES (1, 0.3), (2, 0.30000000000000004), (3, 0.3000000000000002);"
        "CREATE VIEW v AS SELECT id, sum + 0 AS sum FROM t");  // SQLite tells no type of this one
    for (const std::string table : {"t", "v"}) {
      Report report;
      report.add(database, table.c_str());
      const auto ids = fields(table + ".id");
      // Each pair must select records 1 and 2, so ..0.3 takes in a number slightly above its
      // bound.
      for (const char* pair : {"0.3", "0.30000000000000004", "..0.3"}) {
        CAPTURE(table);
        CAPTURE(pair);
        report.describe(
            {.fields = ids, .sorts = {{ids[0]}}, .ranges = {rangesOn(report, table + ".sum", {pair})}});
        CHECK(report.can(SQLCapability::Selects));
        CHECK(report.readTexts(ids) == TextRows{{"1"}, {"2"}});
      }
    }
  }
}

TEST_CASE("A decimal is selected by the number that formulas take for it") {
  const SampleDatabase database(BackEnd::Postgres,
                                "CREATE TABLE t(rate numeric(8, 3)); INSERT INTO t VALUES (0.021), (0.022)");
  Report report;
  report.add(database, "t");
  // Amounts are kept in hundredths, so 0.021 goes through 2.1 and comes back as a double with
  // another last bit. The column holds exact decimals, and this bound must still find 0.021 there.
  const ValueBytes rate = ValueBytes::Of(amountInFormulas(toHundredths(0.021)));
  NamedFieldRanges isRate = rangesOn(report, "t.rate", {"0.021"});
  // Makes sure that the two numbers do differ; otherwise the test would prove nothing.
  CHECK(isRate.entries[0].lower != rate);
  isRate.entries = {{rate, rate, true, true}};
  report.describe({.ranges = {isRate}});
  CHECK(report.can(SQLCapability::Selects));
  CHECK(report.read(fields("t.rate")).size() == 1);
}

// Else "Bonn" would come twice within one price, each time with some of its records.
TEST_CASE("Computed numbers that a report holds alike are one group, sorted by what follows them") {
  for (const BackEnd backEnd : kBackEnds) {
    // The two prices are neighbouring doubles, and both are held as 28.94. Sorted as stored, the
    // records would come as 1, 4, 2, 3; taken as one price, the id decides and gives 1, 2, 3, 4.
    const SampleDatabase database(backEnd,
                                  "CREATE TABLE t(id int, price double precision);"
                                  "INSERT INTO t VALUES (1, 28.939999999999998), (2, 28.94), "
                                  "(3, 28.94), (4, 28.939999999999998)");
    Report report;
    report.add(database, "t");
    const auto ids = fields("t.id"), price = fields("t.price");
    for (const bool isDistinct : {false, true}) {
      report.database.options.selectDistinct = isDistinct;
      report.describe({.fields = ids, .sorts = {{price[0]}, {ids[0]}}});
      CHECK(report.can(SQLCapability::Sorts));
      CHECK(report.readTexts(ids) == TextRows{{"1"}, {"2"}, {"3"}, {"4"}});
    }
    for (const bool isSorted : {false, true}) {
      // Adding the bool takes none or one sort from price. selectDistinct is still true from the
      // loop before, so one row is due either way.
      report.describe({.fields = price, .sorts = {price.begin(), price.begin() + isSorted}});
      CHECK(report.readTexts(price) == TextRows{{"28.94"}});
    }
    report.database.options.selectDistinct = false;
    report.describe({.groups = price, .summaries = {{ids[0], vrSTCount}}, .sorts = {{price[0]}}});
    CHECK(report.read({}).size() == 1);
  }
}

// Formulas and links tell 0.009 from the number next to it. A database may say that its texts have 15 digits.
TEST_CASE("Distinct numbers are those that the column holds") {
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd,
                                  "CREATE TABLE t(rate double precision);"
                                  "INSERT INTO t VALUES (0.009), (0.037), (73.966), (2.1449), (-0.009), "
                                  "(0.6666666666666666)");
    // With extra_float_digits at 0 Postgres writes doubles with 15 significant digits, which would
    // turn 0.6666666666666666 into another number. A setting of the database counts for sessions
    // opened later, so it precedes report.add. ALTER DATABASE takes no expression for the name,
    // hence the format within EXECUTE.
    if (!database.isSqlite())
      database.execute(
          "DO $$BEGIN EXECUTE format('ALTER DATABASE %I SET extra_float_digits = 0', current_database()); "
          "END$$");
    Report report;
    report.add(database, "t");
    const auto rate = fields("t.rate");
    const auto read = [&](bool isDistinct) {
      report.database.options.selectDistinct = isDistinct;
      report.describe({.fields = rate});
      return report.read(rate);
    };
    // The six numbers differ, so DISTINCT must drop and alter none; only the order may change.
    CHECK(std::ranges::is_permutation(read(true), read(false)));
  }
}

TEST_CASE("A selection that meets a value of another type names its column") {
  // SQLite keeps a text that it cannot convert, even in a numeric column, so such a row can exist.
  const SampleDatabase database(BackEnd::Sqlite,
                                "CREATE TABLE t(price numeric, day date);"
                                "INSERT INTO t VALUES ('cheap', 'never')");
  const struct {
    const char *name, *pair, *message;
  } cases[] = {
      {"t.price", "5..", "The value \"cheap\" does not fit the type of the column \"price\"."},
      {"t.day", "2024-02-29..", "The value \"never\" does not fit the type of the column \"day\"."},
  };
  for (const auto& c : cases) {
    Report report;
    report.add(database, "t");
    report.describe({.fields = fields(c.name), .ranges = {rangesOn(report, c.name, {c.pair})}});
    REQUIRE(DBDefPrepareRead(report.database) == 0);
    report.record.resize(DBDefGetRecordSize(report.database));
    bool got = false;
    CHECK(DBDefReadNextRecord(report.database, report.record, got) != 0);
    CHECK(rootMessage() == c.message);
  }
}

TEST_CASE("Cents add up exactly, also in a column of binary fractions") {
  for (const BackEnd backEnd : kBackEnds) {
    // In binary neither fraction is exact: as doubles 0.1 + 0.2 gives 0.30000000000000004, and
    // real is coarser still. The totals are in hundredths, so the sum must be exactly 30 and the
    // average 15.
    const SampleDatabase database(backEnd,
                                  "CREATE TABLE t(a numeric(8, 2), b double precision, c real);"
                                  "INSERT INTO t VALUES (0.1, 0.1, 0.1), (0.2, 0.2, 0.2)");
    Report report;
    report.add(database, "t");
    for (const auto& column : fields("t.a t.b t.c")) {
      report.describe({.summaries = {{column, vrSTSum}, {column, vrSTAverage}}});
      const Record totals = report.read({}).at(0);
      CHECK(valueAs<double>(totals.at(0).data()) == 30);
      CHECK(valueAs<double>(totals.at(1).data()) == 15);
    }
  }
}

TEST_CASE("A text that is too long for its field is selected as a whole, and ends the read where it is cut") {
  const std::string start(254, 'a');  // One more byte fits, and so the accented letters do not.
  const std::string longOnes = "INSERT INTO t(id, note) VALUES (2, '" + start + "éx'), (3, '" + start +
                               "€'), (4, '" + start + "xy'), (5, '" + start + "x')";
  const auto ids = fields("t.id"), note = fields("t.note");
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, "CREATE TABLE t(id int, note text); INSERT INTO t VALUES (1, '')");
    Report report;
    report.add(database, "t");
    Report others[4];
    for (Report& one : others) one.add(database, "t");
    // The long rows come after the reports have added the table, so their lengths are met only in
    // reading.
    database.execute(longOnes);
    const auto idsWhere = [&](const NamedFieldRanges& ranges) {
      // Only ids are read, since a note that is cut would end the read.
      report.describe({.groups = ids, .sorts = {{ids[0]}}, .ranges = {ranges}});
      CHECK(report.can(SQLCapability::Selects));
      return report.readTexts(ids);
    };
    // Cut to the field, notes 2 and 3 would equal start, but compared whole they do not.
    CHECK(idsWhere(rangesOn(report, "t.note", {start})).empty());
    CHECK(idsWhere(rangesOn(report, "t.note", {start + "x"})) == TextRows{{"5"}});
    // The x of note 2 lies behind the cut and is still found.
    CHECK(idsWhere(rangesOn(report, "t.note", {"*X"}, true, PatternKind::Like)) == TextRows{{"2"}, {"5"}});

    NamedFieldRanges isEmpty = rangesOn(report, "t.note", {});
    isEmpty.entries = {{ValueBytes::OfText(""), ValueBytes::OfText(""), true, true}};
    CHECK(idsWhere(isEmpty) == TextRows{{"1"}});

    others[0].database.options.sqlDataCaseSensitive = true;
    others[2].database.options.selectDistinct = true;
    // Four ways to bring the note into the record: grouping with and without case, distinct rows,
    // and a maximum.
    const ReadRequest requests[] = {{.groups = note},
                                    {.groups = note},
                                    {.fields = note},
                                    {.summaries = {{note[0], vrSTMaximum, FieldType::String, 256}}}};
    for (size_t i = 0; i < std::size(others); ++i) {
      CAPTURE(i);
      others[i].describe(requests[i]);
      REQUIRE(DBDefPrepareRead(others[i].database) == 0);
      others[i].record.resize(DBDefGetRecordSize(others[i].database));
      ErrorCode failure;
      // Stops at the first failure or after the last record; a read that got to its end would
      // leave failure unset and fail the check below.
      for (bool got = true; got && !failure;)
        failure = DBDefReadNextRecord(others[i].database, others[i].record, got);
      CHECK(failure != 0);
      CHECK(rootMessage().find("the report keeps only") != std::string::npos);
    }
  }
}

TEST_CASE("Long texts are cut only where their record has not room for all of them") {
  std::string text;
  // Each text has 200 characters in 600 bytes, so 50 columns come to 30,000 bytes and 100 to
  // 60,000. Only with 100 are the texts cut.
  for (int i = 0; i < 200; ++i) text += "€";
  for (const int columns : {50, 100}) {
    std::string made, row, names;
    for (int i = 0; i < columns; ++i) {
      const std::string name = 'c' + std::to_string(i);
      made += (i ? ", " : "") + name + " varchar(250)";
      row += (i ? ", '" : "'") + text + '\'';
      names += (i ? " t." : "t.") + name;
    }
    const SampleDatabase database(BackEnd::Sqlite,
                                  "CREATE TABLE t(" + made + "); INSERT INTO t VALUES (" + row + ")");
    Report report;
    report.add(database, "t");
    report.describe({.fields = fields(names)});
    const std::string read = report.readTexts(fields(names)).at(0).at(0);
    CHECK(text.starts_with(read));
    CHECK((read == text) == (columns == 50));
  }
}

}  // namespace vr::pushed
