// Values at which a database's own arithmetic and texts would part from the report's.
#include "database/access/server/pushed_read.h"

namespace vr::pushed {

TEST_CASE("A bound that 15 digits cannot say loses no record") {
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd,
                                  "CREATE TABLE t(card bigint, share double precision);"
                                  "INSERT INTO t VALUES (1234567890123456, 0.3333333333333333)");
    Report report;
    report.add(database, "t");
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
    const SampleDatabase database(
        backEnd,
        "CREATE TABLE t(id int, sum double precision);"
        "INSERT INTO t VALUES (1, 0.3), (2, 0.30000000000000004), (3, 0.3000000000000002)");
    Report report;
    report.add(database, "t");
    const auto ids = fields("t.id");
    for (const char* pair : {"0.3", "0.30000000000000004", "..0.3"}) {
      CAPTURE(pair);
      report.describe({.fields = ids, .sorts = {{ids[0]}}, .ranges = {rangesOn(report, "t.sum", {pair})}});
      CHECK(report.can(SQLCapability::Selects));
      CHECK(report.readTexts(ids) == TextRows{{"1"}, {"2"}});
    }
  }
}

TEST_CASE("A selection that meets a value of another type names its column") {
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

TEST_CASE("A text that is too long for its field is selected and grouped by the part that fits") {
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, "CREATE TABLE t(id int, note text); INSERT INTO t VALUES (1, '')");
    Report report;
    report.add(database, "t");
    const std::string start(254, 'a');  // One more byte fits, and so the accented letters do not.
    database.execute("INSERT INTO t(id, note) VALUES (2, '" + start + "éx'), (3, '" + start + "€'), (4, '" +
                     start + "xy'), (5, '" + start + "x')");
    const auto ids = fields("t.id");
    const auto idsWhere = [&](const NamedFieldRanges& ranges) {
      report.describe({.groups = ids, .sorts = {{ids[0]}}, .ranges = {ranges}});
      CHECK(report.can(SQLCapability::Selects));
      return report.readTexts(ids);
    };
    CHECK(idsWhere(rangesOn(report, "t.note", {start})) == TextRows{{"2"}, {"3"}});
    CHECK(idsWhere(rangesOn(report, "t.note", {"*X"}, true, PatternKind::Like)) == TextRows{{"4"}, {"5"}});

    NamedFieldRanges isEmpty = rangesOn(report, "t.note", {});
    isEmpty.entries = {{ValueBytes::OfText(""), ValueBytes::OfText(""), true, true}};
    CHECK(idsWhere(isEmpty) == TextRows{{"1"}});

    const auto note = fields("t.note");
    for (const bool caseCounts : {false, true}) {
      report.database.options.sqlDataCaseSensitive = caseCounts;
      report.describe({.groups = note});
      CHECK(report.read(note).size() == 3);
    }
    report.database.options.selectDistinct = true;
    report.describe({.fields = note});
    CHECK(report.read(note).size() == 3);
  }
}

}  // namespace vr::pushed
