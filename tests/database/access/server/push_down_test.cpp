// Selections, orders and groups on both back ends. The witness is the engine's own way of comparing values,
// applied to the records of a read to which nothing was handed.
#include <cmath>
#include <numeric>
#include <set>

#include "database/access/server/pushed_read.h"
#include "formula/values/compare.h"
#include "framework/base/text.h"
#include "support/region.h"
#include "support/xbase_tables.h"
#include "values/value_order.h"

namespace vr::pushed::selections {

using enum SQLCapability;

namespace {

// The records are chosen for their differences: names that differ in case, accent or a trailing
// space, texts with the wildcards of SQL and of the report, moments with fractions of a second, a
// null in most columns, and a team 9 that teams does not have.
constexpr char kPeople[] = R"(
  CREATE TABLE t(id int PRIMARY KEY, name varchar(30), city varchar(10), amount numeric(10, 2), ratio real,
                 born date, seen timestamp, wakes time, active boolean, team int);
  INSERT INTO t VALUES
    (1, 'Abel',    'Köln', 0.29,  0.29, '1990-02-28', '2024-02-29 13:05:00',      '06:30:00',     true,  1),
    (2, 'abel ',   'KÖLN', 10,    0.5,  '1990-03-01', '2024-02-29 13:05:00.75',   '06:30:00.5',   false, 1),
    (3, 'Émile',   'Bonn', -5.5,  1.25, '2000-02-29', '2024-02-29 13:05:01',      '23:59:59.9',   true,  2),
    (4, 'émile',   'bonn', 1000,  NULL, NULL,         '2024-02-29 23:59:59.999',  '00:00:00',     NULL,  2),
    (5, 'O''Brien', 'Cork', NULL, 2,    '9999-12-31', '2024-03-01 00:00:00',      NULL,           false, 3),
    (6, '50%',     NULL,   10,    0.5,  '1990-02-28', NULL,                       '12:00:00',     true,  NULL),
    (7, '500',     NULL,   20.01, 0.75, '1970-01-01', '1999-12-31 23:59:59',      '12:00:01',     true,  9),
    (8, '''); DROP TABLE t; --', 'Köln', 3, 3, '1985-05-05', '2024-02-28 00:00:00', '07:00:00',   false, 1),
    (9, NULL,      'Zug',  7,     4,    '1985-05-06', '2024-03-02 10:00:00',      '08:00:00',     true,  2),
    (10, 'a_b\c*', 'Bonn', 8,     5,    '1985-05-07', '2024-03-02 10:00:00',      '09:00:00',     true,  3);
  CREATE TABLE teams(id int PRIMARY KEY, title varchar(10));
  INSERT INTO teams VALUES (1, 'Red'), (2, 'Green'), (3, NULL);)";

// SQLite keeps whatever it is given.
constexpr char kLooseValues[] = R"(
  UPDATE t SET amount = '', active = 'no' WHERE id = 5;
  UPDATE t SET born = '', active = '' WHERE id = 4;
  UPDATE t SET seen = '2024-02-29T13:05', active = 'yes', wakes = '06:30' WHERE id = 1;)";

// Both databases are built at the first call, whichever back end is asked for, and are then shared
// by all tests, so no test may change their records. The loose values go to SQLite only. They must
// read like the proper ones in PostgreSQL: an empty amount or day as null, "no" as false and "yes"
// as true.
const SampleDatabase& people(BackEnd backEnd) {
  static const SampleDatabase sqlite(BackEnd::Sqlite, std::string(kPeople) + kLooseValues);
  static const SampleDatabase postgres(BackEnd::Postgres, kPeople);
  if (backEnd == BackEnd::Sqlite) return sqlite;
  postgres.postgres().registerDataSource(postgres.server());
  return postgres;
}

struct PeopleReport : Report {
  // The option for letter case is set before the table is added, and orderOf reads it again later,
  // so the order used as witness follows the same rule as the report.
  PeopleReport(BackEnd backEnd, bool caseCounts = false) : isSqlite(backEnd == BackEnd::Sqlite) {
    database.options.sqlDataCaseSensitive = caseCounts;
    add(people(backEnd), "t");
  }
  ValueOrder orderOf(FieldType type) const {
    return ValueOrder::Exact(type, database.options.sqlDataCaseSensitive ? QMStrCmp : QMStrCmpI);
  }
  const bool isSqlite;
};

// The first column must be the integer id. The ids are sorted as numbers unless the order itself
// is under test, so 10 comes after 9.
std::string idsOf(std::vector<Record> records, bool inTheirOrder = false) {
  std::vector<int32_t> ids;
  for (const Record& record : records) ids.push_back(valueAs<int32_t>(record[0].data()));
  if (!inTheirOrder) std::ranges::sort(ids);
  std::string text;
  for (const int32_t id : ids) text += (text.empty() ? "" : " ") + std::to_string(id);
  return text;
}

// What a selection formula would answer.
bool formulaSelects(const NamedFieldRanges& ranges, const ValueBytes& value, bool caseCounts) {
  // A first entry without bounds asks for nulls. With "positive" only null values pass, without it
  // only the others do.
  if (ranges.entries[0].lower.IsNull() && ranges.entries[0].upper.IsNull())
    return value.IsNull() == ranges.positive;
  // A null never passes any other selection, not even a negated one. So the record 5, which has no
  // amount, is absent from "not up to 0 or 1000".
  if (value.IsNull()) return false;
  const auto holds = [&](FLComparison how, const ValueBytes& bound) {
    // Texts go through the comparison of formulas, which knows letter case and patterns. A
    // pattern's bound starts with a keyword, and that is cut off before comparing.
    if (ranges.type == FieldType::String)
      return FLCompareStrings(valueText(value.data()), how,
                              valueText(bound.data()).substr(patternKeyword(ranges.pattern).size()),
                              caseCounts);
    const int order = ValueOrder::Exact(ranges.type, nullptr)(value.data(), bound.data());
    return how == FLComparison::Equal ? order == 0 : how == FLComparison::Less ? order < 0 : order > 0;
  };
  // A null bound leaves its side open. Otherwise the value must lie beyond the bound, or equal it
  // where the bound is inclusive.
  const auto keepsTo = [&](const ValueBytes& bound, FLComparison side, bool inclusive) {
    return bound.IsNull() || holds(side, bound) || (inclusive && holds(FLComparison::Equal, bound));
  };
  // The negation applies to the whole list: the entries are alternatives, and a negated selection
  // takes what lies in none of them.
  return ranges.positive == std::ranges::any_of(ranges.entries, [&](const RangeElement& entry) {
           if (ranges.pattern != PatternKind::None)
             return holds(ranges.pattern == PatternKind::Like ? FLComparison::Like : FLComparison::StartsWith,
                          entry.lower);
           return keepsTo(entry.lower, FLComparison::Greater, entry.lowerInclusive) &&
                  keepsTo(entry.upper, FLComparison::Less, entry.upperInclusive);
         });
}

struct SelectionCase {
  const char* name;
  std::vector<std::string> pairs;
  const char* ids;  // where letter case does not count
  bool positive = true;
  PatternKind pattern = PatternKind::None;
};

// Reads the records twice, once without a selection and once with it. The first read is filtered
// by formulaSelects and becomes the witness for the second.
void checkSelection(PeopleReport& report, const SelectionCase& c) {
  const bool caseCounts = report.database.options.sqlDataCaseSensitive;
  const NamedFieldRanges ranges = rangesOn(report, c.name, c.pairs, c.positive, c.pattern);
  const auto columns = fields("t.id " + std::string(c.name));
  const auto selectedOf = [&](std::vector<Record> records) {
    // The id is the first column and the value to be judged is the second.
    std::erase_if(records, [&](const Record& one) { return !formulaSelects(ranges, one[1], caseCounts); });
    return idsOf(records);
  };
  report.describe({.fields = columns});
  const std::string expected = selectedOf(report.read(columns));

  report.describe({.fields = columns, .ranges = {ranges}});
  const std::string statement = report.statement();
  INFO(statement);
  const std::vector<Record> delivered = report.read(columns);
  // A range of texts with two different bounds depends on the order of letters, which PostgreSQL's
  // collation settles in its own way. There the answer to Selects has to be no.
  const bool ordersTexts =
      ranges.type == FieldType::String && ranges.entries[0].lower != ranges.entries[0].upper;
  const bool isExact = report.can(Selects);
  CHECK(isExact == (report.isSqlite || !ordersTexts));
  // Where the server claims to select exactly, its records are compared as they are. Otherwise
  // they may be too many but never too few, so the report's own filter is applied first.
  CHECK((isExact ? idsOf(delivered) : selectedOf(delivered)) == expected);
  // The ids in the table hold where case does not count. With case the witness alone decides.
  if (caseCounts) return;
  CHECK(expected == c.ids);
  // The statement run by another client gives as many rows as the report got, so no record was
  // dropped or doubled on the way.
  if (!report.isSqlite) CHECK(people(BackEnd::Postgres).query(statement).size() == delivered.size());
}

// The number is an index into the ranges of the request.
SQLSelection leaf(uint16_t range) {
  return {SQLSelectionNode::Range, {}, range};
}

}  // namespace

TEST_CASE("A selection gives the same records on the server as in the engine") {
  constexpr bool kNot = false;
  // Several cases turn on what the report reads and not on what is stored. Fractions of seconds
  // are cut: 4, seen at 23:59:59.999, lies within "..23:59:59" of that day, so the negated range
  // gives only 5, 9 and 10. Trailing spaces do not count, so "ABEL" finds 2 as well. The
  // underscore and the percent sign are plain characters, and the star is a wildcard for Like but
  // not for StartsWith, where "a*" finds nothing.
  const SelectionCase cases[] = {
      {"t.id", {"3..5"}, "3 4 5"},
      {"t.id", {"2", "9", "4<.<7"}, "2 5 6 9"},
      {"t.amount", {"0.29"}, "1"},
      {"t.amount", {"10<.<"}, "4 7"},
      {"t.amount", {"..0", "1000"}, "1 2 6 7 8 9 10", kNot},
      {"t.amount", {""}, "5"},
      {"t.amount", {""}, "1 2 3 4 6 7 8 9 10", kNot},
      {"t.ratio", {"0.29"}, "1"},  // A float of 32 bits holds a little less.
      {"t.born", {"1990-02-28"}, "1 6"},
      {"t.born", {"1990-02-28<.<9999-12-31"}, "2 3"},
      {"t.born", {"2000-01-01..9999-12-31"}, "3 5"},
      {"t.born", {"..9999-12-31"}, "", kNot},
      {"t.born", {"1985-01-01..1995-01-01"}, "3 5 7", kNot},
      {"t.seen", {"2024-02-29 13:05:00"}, "1 2"},
      {"t.seen", {"2024-02-29 13:05:00<.<2024-03-01 00:00:00"}, "3 4"},
      {"t.seen", {"..2024-02-29 23:59:59"}, "5 9 10", kNot},
      {"t.wakes", {"06:30:00"}, "1 2"},
      {"t.wakes", {"12:00:01..23:59:59"}, "3 7"},
      {"t.active", {"true"}, "1 3 6 7 9 10"},
      {"t.active", {"true"}, "2 5 8", kNot},
      {"t.name", {"ABEL"}, "1 2"},
      {"t.name", {"Émile ", "O'Brien"}, "3 4 5"},
      {"t.name", {"Emile"}, ""},
      {"t.name", {"E\u0301mile"}, "3 4"},  // the accent is a character of its own
      {"t.name", {"'); DROP TABLE t; --"}, "8"},
      {"t.name", {"abel", "50%"}, "3 4 5 7 8 10", kNot},
      {"t.name", {""}, "9"},
      {"t.name", {"b..f"}, "3 4"},
      {"t.name", {"50%"}, "6", true, PatternKind::Like},
      {"t.name", {"50?", "É*"}, "3 4 6 7", true, PatternKind::Like},
      {"t.name", {"a_*"}, "10", true, PatternKind::Like},
      {"t.name", {R"(*\\c\*)"}, "10", true, PatternKind::Like},
      {"t.name", {"*e*"}, "6 7 10", kNot, PatternKind::Like},
      {"t.name", {"éM", "o'", R"(a_b\)"}, "3 4 5 10", true, PatternKind::StartsWith},
      {"t.name", {"a*"}, "", true, PatternKind::StartsWith},
  };
  // Each report serves all cases one after the other, so a new description must leave nothing of
  // the former selection behind.
  for (const BackEnd backEnd : kBackEnds) {
    for (const bool caseCounts : {false, true}) {
      PeopleReport report(backEnd, caseCounts);
      for (const SelectionCase& c : cases) checkSelection(report, c);
    }
  }
}

TEST_CASE("The server takes for one letter what the user's region does") {
  const UserRegion turkey("tr_TR");  // where "İ" is the capital of "i"
  for (const BackEnd backEnd : kBackEnds) {
    PeopleReport report(backEnd);
    // In Turkish the capital of "i" has a dot and "I" belongs to the dotless letter. So "O'BRİEN"
    // finds the name, and "O'BRIEN" does not.
    checkSelection(report, {"t.name", {"O'BRİEN"}, "5"});
    checkSelection(report, {"t.name", {"O'BRIEN"}, ""});
    checkSelection(report, {"t.name", {"o'brİ"}, "5", true, PatternKind::StartsWith});
    checkSelection(report, {"t.name", {"*IEN"}, "5", true, PatternKind::Like});  // the same in all regions
  }
}

TEST_CASE("A timestamp that is read as a date is selected by its whole day") {
  for (const BackEnd backEnd : kBackEnds) {
    PeopleReport report(backEnd);
    // The report keeps its own type for the column while the database goes on storing a timestamp.
    // The length has to change together with the type.
    DBFieldRecord& seen = report.table("t").fields[*DBFindField(report.table("t"), "seen")];
    seen.type = FieldType::Date;
    seen.length = FixedSizeOf(FieldType::Date);
    // The day must cover all its moments up to 23:59:59.999, which is record 4. A comparison with
    // midnight alone would find none of the four.
    checkSelection(report, {"t.seen", {"2024-02-29"}, "1 2 3 4"});
    // "After the day" starts at the next midnight, the very moment of record 5, and takes nothing
    // from later on the day itself.
    checkSelection(report, {"t.seen", {"2024-02-29<.<"}, "5 9 10"});
  }
}

TEST_CASE("A list of thousands of days is no problem for the parser") {
  PeopleReport report(BackEnd::Sqlite);
  NamedFieldRanges days = rangesOn(report, "t.born", {});
  // Every second day makes 2000 entries that cannot be merged into one range. Counted from 5 May
  // 1985, record 8 is day 0, 10 is day 2, and 1 and 6 are day 1760. Records 9 and 2 fall on the
  // odd days 1 and 1761 and are left out. A chain of so many ORs would exceed the depth that
  // SQLite allows by default.
  for (int32_t day = 0, first = QMDateToDayNumber(1985, 5, 5); day < 4000; day += 2)
    days.entries.push_back({ValueBytes::Of(first + day), ValueBytes::Of(first + day), true, true});
  report.describe({.fields = fields("t.id"), .ranges = {days}});
  CHECK(idsOf(report.read(fields("t.id"))) == "1 6 8 10");
}

TEST_CASE("Alternatives within conditions are no problem for the parser, however deep") {
  for (const BackEnd backEnd : kBackEnds) {
    PeopleReport report(backEnd);
    // The first range is the one that counts, the second is true for all records from 1 to 9, and
    // the third matches none.
    const std::vector<NamedFieldRanges> ranges = {
        rangesOn(report, "t.id", {"7"}), rangesOn(report, "t.id", {"..9"}), rangesOn(report, "t.id", {"99"})};
    for (const int depth : {11, 40, 400}) {
      CAPTURE(depth);
      // Each step wraps the selection in one more node, AND with "up to 9" or OR with "99" by
      // turns. Logically the result remains record 7 at any depth.
      SQLSelection selection = leaf(0);
      for (int i = 0; i < depth; ++i)
        selection = i % 2 ? SQLSelection{SQLSelectionNode::Or, {leaf(2), selection}}
                          : SQLSelection{SQLSelectionNode::And, {leaf(1), selection}};
      report.describe({.fields = fields("t.id"), .ranges = ranges, .selection = selection});
      // At 11 the whole selection goes to the server. Deeper ones are cut, and a part that is cut
      // out of an AND leaves a wider condition: "99 or up to 9" gives the records 1 to 9. It may
      // only ever grow wider, since the report can drop records but cannot bring them back.
      const bool isWhole = depth == 11;  // Otherwise the report selects among more.
      CHECK(report.can(Selects) == isWhole);
      CHECK(idsOf(report.read(fields("t.id"))) == (isWhole ? "7" : "1 2 3 4 5 6 7 8 9"));
    }
  }
}

TEST_CASE("Alternatives go to the server, which has the last word only when no null can tell them apart") {
  for (const BackEnd backEnd : kBackEnds) {
    PeopleReport report(backEnd);
    // The cases refer to these by index: 0 is the amount 1000, 1 the city, 2 the null amount, 3
    // the ids from 5, and 4 a pattern that has no counterpart in SQL.
    const std::vector<NamedFieldRanges> ranges = {
        rangesOn(report, "t.amount", {"1000"}), rangesOn(report, "t.city", {"cork"}),
        rangesOn(report, "t.amount", {""}), rangesOn(report, "t.id", {"5.."}),
        rangesOn(report, "t.name", {"x"}, true, PatternKind::Attribute)};
    using Node = SQLSelectionNode;
    // The order of alternatives matters. With the null test first, a null amount is settled before
    // it is compared, and the server's answer is exact. The other way round, the formula stops at
    // the null while SQL goes on to the second alternative, so the same records arrive but the
    // answer is no. A part that cannot be translated may be left out of an AND, but it spoils the
    // whole OR around it, and then only "from 5" remains.
    const struct {
      SQLSelection selection;
      const char* ids;
      bool isExact;
    } cases[] = {
        {{Node::Or, {leaf(0), leaf(1)}}, "4 5", false},  // The formula stops at the null amount of 5.
        {{Node::Or, {leaf(2), leaf(0)}}, "4 5", true},
        {{Node::Or, {leaf(0), leaf(2)}}, "4 5", false},
        {{Node::And, {leaf(3), {Node::Or, {leaf(2), leaf(0)}}}}, "5", true},
        {{Node::And, {leaf(0), leaf(4)}}, "4", false},  // No server knows attributes.
        {{Node::And, {leaf(3), {Node::Or, {leaf(0), leaf(4)}}}}, "5 6 7 8 9 10", false},
        {{Node::And, {leaf(0), {Node::True}}}, "4", false},
    };
    for (const auto& c : cases) {
      report.describe({.fields = fields("t.id"), .ranges = ranges, .selection = c.selection});
      INFO(report.statement());
      CHECK(report.can(Selects) == c.isExact);
      CHECK(idsOf(report.read(fields("t.id"))) == c.ids);
    }
    // There are five ranges, so the index 5 lies beyond the last one. The request is refused, and
    // nothing may be claimed for it afterwards.
    CHECK(DBDefDescribeRead(report.database, {.ranges = ranges, .selection = leaf(5)}) ==
          error::notSupported);
    CHECK_FALSE(report.can(Selects));
  }
}

TEST_CASE("A condition on a joined table is the server's, and one on a table elsewhere is not") {
  // The people always lie in SQLite, and the teams either beside them or in PostgreSQL.
  for (const BackEnd place : kBackEnds) {
    PeopleReport report(BackEnd::Sqlite);
    report.add(people(place), "teams");
    // The outer join keeps people without a team, and their title is then null as well.
    report.link({"t.team", "teams.id", SQLJoinType::LeftOuter});
    report.describe({.fields = fields("t.id"),
                     .sorts = {{field("teams.id")}},
                     .ranges = {rangesOn(report, "teams.title", {""}), rangesOn(report, "t.id", {"6.."})}});
    const bool isJoined = place == BackEnd::Sqlite;
    // Joined, the title is null for 6 without a team, for 7 whose team 9 does not exist, and for
    // 10 whose team has no title. Otherwise only the condition on the id can go along, and 8 and 9
    // come too, for the report to drop.
    CHECK(idsOf(report.read(fields("t.id"))) == (isJoined ? "6 7 10" : "6 7 8 9 10"));
    // These answers hold for the statement as a whole, so one table elsewhere turns all of them to
    // no.
    for (const SQLCapability capability : {Sorts, Selects, NullTests, OrConditions, Distinct})
      CHECK(report.can(capability) == isJoined);
    CHECK(report.database.localProcessing == !isJoined);
    CHECK(report.can(Groups));
  }
}

TEST_CASE("What the options or a column's type rule out is left to the report") {
  PeopleReport report(BackEnd::Postgres);
  const auto ids = fields("t.id");
  ReadRequest request{
      .fields = ids, .sorts = {{field("t.amount")}}, .ranges = {rangesOn(report, "t.amount", {"..0"})}};
  // The expectation for the two cases in which the condition is not handed over at all.
  std::string expected = "1 2 3 4 5 6 7 8 9 10";
  // As a default the null amount of 5 is 0, which lies within "up to 0" beside the -5.5 of 3. In
  // SQL a plain comparison would lose that record.
  SUBCASE("nulls become defaults") {
    report.database.options.convertNullFieldToDefault = true;
    expected = "3 5";
    CHECK_FALSE(report.can(NullTests));
  }
  SUBCASE("no indexes") {
    report.database.options.useIndexForSpeed = false;
  }
  // The stored type no longer fits what the server holds, so neither the comparison nor the order
  // can be left to it.
  SUBCASE("a column of numbers that the report has stored as booleans") {
    report.table("t").fields[*DBFindField(report.table("t"), "amount")].type = FieldType::Boolean;
    request.ranges = {rangesOn(report, "t.amount", {"true"})};
  }
  report.describe(request);
  CHECK_FALSE(report.can(Selects));
  CHECK_FALSE(report.can(Sorts));
  CHECK(idsOf(report.read(ids)) == expected);

  // What prevents selecting also prevents grouping, since the server would form other groups than
  // the report.
  request.groups = ids;
  request.sorts.clear();
  report.describe(request);
  CHECK_FALSE(DBDefDeliversGroups(report.database));
}

TEST_CASE("After a yes the records come in the engine's order") {
  for (const BackEnd backEnd : kBackEnds) {
    for (const bool caseCounts : {false, true}) {
      PeopleReport report(backEnd, caseCounts);
      for (const auto& by : fields("t.name t.city t.amount t.ratio t.born t.seen t.wakes t.active")) {
        for (const bool descending : {false, true}) {
          const std::vector columns = {field("t.id"), by};
          // The id as second key makes the order complete. It runs downwards in both rounds, so
          // that ties such as the ratio 0.5 of 2 and 6 show whether each key keeps its own
          // direction.
          report.describe({.fields = columns, .sorts = {{by, descending}, {field("t.id"), true}}});
          INFO(report.statement());
          const bool isSorted = report.can(Sorts);
          // PostgreSQL sorts texts by its collation and not by the report's rules, so there the
          // answer must be no.
          CHECK(isSorted == (report.isSqlite || report.typeOf(by) != FieldType::String));
          if (!isSorted) continue;

          const std::vector<Record> delivered = report.read(columns);
          // The delivered records are sorted again with the engine's comparison. If the server was
          // right, nothing moves.
          std::vector<Record> expected = delivered;
          ValueOrder order = report.orderOf(report.typeOf(by));
          order.descending = descending;
          std::ranges::sort(expected, [&](const Record& a, const Record& b) {
            const int first = order(a[1].data(), b[1].data());
            return first ? first < 0 : valueAs<int32_t>(a[0].data()) > valueAs<int32_t>(b[0].data());
          });
          // Records lost from the delivery would be lost from its copy too, so the number is
          // checked apart.
          CHECK(delivered.size() == 10);
          CHECK(idsOf(delivered, true) == idsOf(expected, true));
        }
      }
    }
  }
}

namespace {

// The ten summaries by their definitions, in the order of their codes.
TextRow summariesOf(const std::vector<double>& values) {
  // The values are held in hundredths, and textOfValue expects them like that.
  const auto amount = [](double hundredths) {
    return textOfValue(FieldType::Number, ValueBytes::Of(hundredths));
  };
  const double n = double(values.size()), sum = std::accumulate(values.begin(), values.end(), 0.0);
  // Without any value the two counts are 0 and the other summaries null.
  if (values.empty()) return {"NULL", "NULL", "NULL", "NULL", "NULL", "NULL", "0", "NULL", "NULL", "0"};
  double squares = 0;
  for (const double value : values) squares += std::pow(value - sum / n, 2);
  // For a single value the sample's variance is taken as 0, where SQL's own function gives null.
  // That also avoids a division by zero.
  const double ofSample = n > 1 ? squares / (n - 1) : 0, ofAll = squares / n;
  // A variance of hundredths is in hundredths squared, so it is divided by the scale once, while
  // its root is in hundredths already. For 10 and 30, held as 1000 and 3000, the sample's variance
  // is 2000000 / 100 = 20000, which reads as 200, and its root 1414 reads as 14.14.
  return {amount(sum),
          amount(sum / n),
          amount(ofSample / kNumberScale),
          amount(std::sqrt(ofSample)),
          amount(std::ranges::max(values)),
          amount(std::ranges::min(values)),
          std::to_string(values.size()),
          amount(ofAll / kNumberScale),
          amount(std::sqrt(ofAll)),
          std::to_string(std::set(values.begin(), values.end()).size())};
}

ReadRequest::Summary summaryOf(std::string_view name, VRSummaryType operation,
                               FieldType type = FieldType::Number) {
  // A count is an integer whatever it counts, so the type passed in is overruled.
  if (operation == vrSTCount || operation == vrSTDistinctCount) type = FieldType::Int32s;
  return {field(name), operation, type, type == FieldType::String ? uint16_t(121) : FixedSizeOf(type)};
}

}  // namespace

TEST_CASE("Groups have the ten summaries that the engine would compute of their details") {
  for (const BackEnd backEnd : kBackEnds) {
    for (const bool caseCounts : {false, true}) {
      PeopleReport report(backEnd, caseCounts);
      // The keys include texts that differ only in case, moments that differ only in fractions,
      // and nulls, which form a group of their own.
      for (const auto& by : fields("t.city t.team t.seen t.wakes t.active t.born")) {
        const std::vector columns = {by, field("t.amount")};
        // The details are read first, ungrouped, and the summaries are computed from them
        // independently.
        report.describe({.fields = columns});
        const std::vector<Record> details = report.read(columns);

        ReadRequest request{.groups = {by}};
        // The codes from the sum to the distinct count must follow one another without a gap, in
        // the order that summariesOf uses.
        for (int operation = vrSTSum; operation <= vrSTDistinctCount; operation++)
          request.summaries.push_back(summaryOf("t.amount", VRSummaryType(operation)));
        report.describe(request);
        const std::string statement = report.statement();
        INFO(statement);
        REQUIRE(report.can(Selects));
        const std::vector<Record> groups = report.read({by});
        // The server itself must return each group once, without the report having to merge rows.
        if (!report.isSqlite) CHECK(people(backEnd).query(statement).size() == groups.size());

        size_t detailsInGroups = 0;
        for (const Record& group : groups) {
          std::vector<double> amounts;
          for (const Record& detail : details) {
            // Whether a detail belongs to the group is judged by the engine's comparison, under
            // which two nulls have to be equal.
            if (report.orderOf(report.typeOf(by))(detail[0].data(), group[0].data()) != 0) continue;
            detailsInGroups++;
            // A null amount belongs to its group but does not enter the summaries.
            if (!detail[1].IsNull()) amounts.push_back(valueAs<double>(detail[1].data()));
          }
          TextRow computed;
          // The key is at 0 and the summaries follow from 1, in the order of the request.
          for (size_t i = 1; i < group.size(); i++)
            computed.push_back(textOfValue(request.summaries[i - 1].type, group[i]));
          CHECK(computed == summariesOf(amounts));
        }
        // A detail that fits no group, or more than one, would upset this sum.
        CHECK(detailsInGroups == details.size());
      }
    }
  }
}

TEST_CASE("Texts are grouped as the report compares them, however the database stores and compares them") {
  // These are 200 texts, each of them twice, and as many in capitals.
  const std::string rows = R"(
    WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 799)
    INSERT INTO t SELECT CASE WHEN i < 400 THEN 'ωé' ELSE 'ΩÉ' END || (i % 200) FROM n;)";
  // Each table has its own trap. SQLite's NOCASE folds only ASCII, so it treats ω and Ω as
  // different. The UTF-16 encodings change the bytes of each text. The last collation holds texts
  // equal that differ in case alone, which is wrong as soon as case counts.
  const std::pair<BackEnd, const char*> tables[] = {
      {BackEnd::Sqlite, "CREATE TABLE t(name varchar(10) COLLATE NOCASE);"},
      {BackEnd::Sqlite, "PRAGMA encoding = 'UTF-16le'; CREATE TABLE t(name varchar(10));"},
      {BackEnd::Sqlite, "PRAGMA encoding = 'UTF-16be'; CREATE TABLE t(name varchar(10));"},
      {BackEnd::Postgres, "CREATE TABLE t(name varchar(10) COLLATE \"und-x-icu\");"},
      {BackEnd::Postgres,
       "CREATE COLLATION any_case (provider = icu, locale = 'und-u-ks-level2', deterministic = false);"
       "CREATE TABLE t(name varchar(10) COLLATE any_case);"},
  };
  for (const auto& [backEnd, table] : tables) {
    const std::string statements = table + rows;
    INFO(statements);
    const SampleDatabase sample(backEnd, statements);
    for (const bool caseCounts : {false, true}) {
      Report report;
      report.database.options.sqlDataCaseSensitive = caseCounts;
      report.add(sample, "t");
      const auto name = fields("t.name");
      report.describe({.groups = name, .summaries = {summaryOf("t.name", vrSTCount)}});
      const TextRows groups = report.readTexts(name);
      CHECK(groups.size() == (caseCounts ? 400 : 200));
      CHECK(std::ranges::all_of(groups,
                                [&](const TextRow& one) { return one[1] == (caseCounts ? "2" : "4"); }));
    }
  }
}

TEST_CASE("Summaries of other types, grand totals, and groups that must stay details") {
  for (const BackEnd backEnd : kBackEnds) {
    PeopleReport report(backEnd);
    report.use("t.id");  // A field that the report uses elsewhere does not stand in the way.
    // Summaries without groups make one row for all records.
    ReadRequest totals{.summaries = {summaryOf("t.city", vrSTDistinctCount), summaryOf("t.name", vrSTCount),
                                     summaryOf("t.seen", vrSTMaximum, FieldType::DateTime),
                                     summaryOf("t.active", vrSTMinimum, FieldType::Boolean)}};
    report.describe(totals);
    // The id is not part of such a query and reads as null. The cities are four, because "Köln"
    // and "KÖLN" are one and the null is not counted. One name of ten is null, which leaves 9.
    CHECK(report.readTexts(fields("t.id")) == TextRows{{"NULL", "4", "9", "2024-03-02 10:00:00", "false"}});
    totals.ranges = {rangesOn(report, "t.id", {"99"})};
    report.describe(totals);
    // SQL returns a row for an aggregate even without records, but the report must get none.
    CHECK(report.readTexts({}).empty());

    const auto team = fields("t.team");
    // The greatest text depends on the collation, so only SQLite can group here. It gives "500"
    // for team 9 and "O'Brien" for team 3, while PostgreSQL delivers the three details, still
    // sorted by team.
    report.describe({.groups = team,
                     .summaries = {summaryOf("t.name", vrSTMaximum, FieldType::String)},
                     .sorts = {{team[0], true}},
                     .ranges = {rangesOn(report, "t.team", {"3.."})}});
    CHECK(report.can(Selects) == report.isSqlite);
    CHECK(report.can(Sorts));
    CHECK(report.readTexts(team) ==
          (report.isSqlite ? TextRows{{"9", "500"}, {"3", "O'Brien"}} : TextRows{{"9"}, {"3"}, {"3"}}));

    // Three reasons for details: a field is read that is not grouped by, the median is not among
    // the summaries the server computes, and a text has no sum. All ten records must then arrive.
    for (const ReadRequest& request :
         {ReadRequest{.fields = fields("t.name"), .groups = team},
          ReadRequest{.groups = team, .summaries = {summaryOf("t.amount", vrSTDMedian)}},
          ReadRequest{.groups = team, .summaries = {summaryOf("t.name", vrSTSum)}}}) {
      report.describe(request);
      CHECK_FALSE(report.can(Selects));
      CHECK(report.read(team).size() == 10);
    }
  }
}

TEST_CASE("Distinct records are those that the report reads differently, and never have memos") {
  for (const BackEnd backEnd : kBackEnds) {
    PeopleReport report(backEnd);
    report.database.options.selectDistinct = true;
    const auto seen = fields("t.seen");
    report.describe({.fields = seen, .sorts = {{seen[0]}}});
    // Records 1 and 2 differ only in a fraction of a second and 9 and 10 not at all, so ten
    // records make eight. The null of 6 is one of them.
    CHECK(report.read(seen).size() == 8);

    // With a memo in the read the duplicates stay, and all ten records come. An expression that
    // yields a memo has the same effect, as the last check shows.
    report.table("t").fields[*DBFindField(report.table("t"), "city")].type = FieldType::PersistentMemo;
    report.describe({.fields = fields("t.seen t.city")});
    CHECK_FALSE(report.can(Distinct));
    CHECK(report.read(seen).size() == 10);

    report.describe({.fields = seen, .expressions = {{"e", "name", FieldType::PersistentMemo, 4}}});
    CHECK_FALSE(report.can(Distinct));
  }
}

TEST_CASE("PostgreSQL's padded texts, zones and money mean what the report reads") {
  // The texts in code are padded to four characters, so "ab" is stored with two spaces. The first
  // moment is 01:30 on 1 March in UTC, which is how the report reads it.
  const SampleDatabase database(BackEnd::Postgres, R"(
    CREATE TABLE t(id int, code char(4), word bpchar, seen timestamptz, price money);
    INSERT INTO t VALUES (1, 'ab', 'ab ', '2024-02-29 23:30:00-02', 1.5),
                         (2, 'abcd', 'ab', '2024-02-29 12:00:00+00', 2.5))");
  Report report;
  report.add(database, "t");
  const std::pair<NamedFieldRanges, const char*> cases[] = {
      {rangesOn(report, "t.code", {"AB"}), "1"},
      {rangesOn(report, "t.code", {"ab??"}, true, PatternKind::Like), "1 2"},
      {rangesOn(report, "t.word", {"ab?"}, true, PatternKind::Like), "1"},
      {rangesOn(report, "t.seen", {"2024-03-01 01:30:00"}), "1"},
      {rangesOn(report, "t.price", {"2.."}), "2"},
  };
  for (const auto& [ranges, ids] : cases) {
    report.describe({.fields = fields("t.id"), .ranges = {ranges}});
    CHECK(report.can(Selects));
    CHECK(idsOf(report.read(fields("t.id"))) == ids);
  }
}

TEST_CASE("Conditions on numbers and moments are served by an index") {
  // With 20000 records an index is much cheaper than reading the whole table, and ANALYZE gives
  // the planner the statistics to know it.
  const SampleDatabase database(BackEnd::Postgres, R"(
    CREATE TABLE t AS SELECT i AS id, i / 4.0 AS amount, DATE '2000-01-01' + i AS born,
                             TIMESTAMPTZ '2000-01-01' + i * interval '1 day' AS seen FROM generate_series(1, 20000) i;
    CREATE INDEX ON t(id); CREATE INDEX ON t(amount); CREATE INDEX ON t(born); CREATE INDEX ON t(seen); ANALYZE)");
  Report report;
  report.add(database, "t");
  for (const NamedFieldRanges& ranges :
       {rangesOn(report, "t.id", {"5", "7..9"}), rangesOn(report, "t.amount", {"1.25..2"}),
        rangesOn(report, "t.born", {"2001-01-01"}), rangesOn(report, "t.seen", {"2001-01-01 00:00:00"})}) {
    report.describe({.fields = fields("t.id"), .ranges = {ranges}});
    // A cast or a function around the column would make its index useless, and the first line of
    // the plan would then name a sequential scan.
    CHECK(database.query("EXPLAIN " + report.statement())[0][0].find("Seq Scan") == std::string::npos);
  }
}

TEST_CASE("A data file selects and sorts all but texts, and never groups") {
  const TestFolder folder;
  writeXBaseTable(folder / "t.dbf",
                  {"ID N(4,0); NAME C(10); SIZE N(4,0)", {"1|b|30", "2|A|NULL", "3|c|10", "4|d|20"}});
  Report report;
  report.addFile("t", folder / "t.dbf");
  const auto ids = fields("t.ID");

  report.describe({.fields = ids, .sorts = {{field("t.SIZE")}}});
  CHECK(report.can(Sorts));
  // The null size of 2 comes first, then 10, 20 and 30.
  CHECK(report.readTexts(ids) == TextRows{{"2"}, {"3"}, {"4"}, {"1"}});

  report.describe({.fields = ids, .ranges = {rangesOn(report, "t.SIZE", {"..20"})}});
  CHECK(report.can(Selects));
  // Record 2 has no size and is not within "up to 20".
  CHECK(report.readTexts(ids) == TextRows{{"3"}, {"4"}});
  // Starts as true, so that the call has to write its no.
  bool groups = true;
  REQUIRE(DBDefCanGroupOnServer(report.database, groups) == 0);
  CHECK_FALSE(groups);

  report.describe(
      {.fields = ids, .sorts = {{field("t.NAME")}}, .ranges = {rangesOn(report, "t.NAME", {"a"})}});
  CHECK_FALSE(report.can(Sorts));
  CHECK_FALSE(report.can(Selects));
  // Neither the order nor the condition on a text is taken over, and all four records come for the
  // report to handle.
  CHECK(report.read(ids).size() == 4);
  CHECK(DBDefDescribeRead(report.database, {.fields = ids, .expressions = {{"e", "1"}}}) ==
        error::notSupported);
}

TEST_CASE("Without tables every answer is no, and only a question about a request logs on") {
  Report empty;
  CHECK_FALSE(empty.can(Selects));

  PeopleReport report(BackEnd::Postgres);
  report.describe({.fields = fields("t.id"), .sorts = {{field("t.id")}}});
  // Without a session and with a database that does not exist, any attempt to log on must fail. An
  // answer without an error therefore proves that nobody tried.
  report.table("t").session = kNoSession;
  report.table("t").logOn->database = "no such database";
  bool can = false;
  CHECK(DBDefCanGroupOnServer(report.database, can) == 0);
  CHECK(can);
  CHECK(report.can(Distinct));
  // Whether this request can be sorted depends on the server, so this question does log on. The
  // failure must also turn the former yes into a no.
  CHECK(DBDefServerCan(report.database, Sorts, can) == error::serverNotOpened);
  CHECK_FALSE(can);

  // A driver that is not known is no error, it just has no capabilities.
  CHECK(DBServerDriverSupportsCapability15("XQSNONE.DLL", can) == 0);
  CHECK_FALSE(can);
  report.table("t").logOn.reset();
  CHECK_FALSE(DBDefNeedsLocalProcessing(report.database));  // One table lies on one server.
}

}  // namespace vr::pushed::selections
