/*
 * Checks how a report orders, names, merges and cuts its groups. The first test runs the same 600
 * records through the report and through SQLite, where each case gives a record's group as an SQL
 * expression; the others use a few rows with results written out. Groups and totals are set up on
 * a Totalled report first, in the order of their levels, and whereverKept then runs the checks on
 * the groups that come out.
 */
#include <random>

#include "framework/base/date.h"
#include "framework/base/text.h"
#include "totalled.h"

using namespace vr;
using enum FieldType;

namespace {

// Some have no country, some no amount. Each country has the same twelve customers.
SqliteDatabase orders() {
  // The entries are SQL literals with their own quotes, so that NULL can stand among them. The
  // lower-case and the accented name show whether the collation is in use: by plain bytes both
  // would come after Sweden.
  const Texts countries = {"'Chile'", "'Österreich'", "'Peru'", "'Sweden'", "'Oman'", "'chad'", "NULL"};
  SqliteDatabase db;
  // Gives SQLite the comparison from QMStrCmp under the name that the country column asks for
  // below, so ORDER BY and GROUP BY follow it as well.
  db.setReportCollation(QMStrCmp);
  db.execute(
      "CREATE TABLE t (id INTEGER, country TEXT COLLATE report, customer INTEGER, day TEXT, cents INTEGER)");
  // The seed is fixed, but the order in which one expression runs its random() calls is up to the
  // compiler, so the records may differ between builds. Expected totals must therefore be queried
  // from this table and not written down as numbers.
  std::mt19937 random(7);
  for (int id = 0; id < 600; ++id)
    db.execute("INSERT INTO t VALUES (" + std::to_string(id) + ", " + countries[random() % countries.size()] +
               ", " + std::to_string(random() % 12) + ", date('2000-11-01', '+" +
               std::to_string(random() % 500) + " days'), " +
               (random() % 9 ? std::to_string(random() % 100000) : "NULL") + ")");
  return db;
}

// The order of the list is the order of the groups, North before Andes. No name is set for the
// others, so the case that puts them together expects "Others" by default.
void nameGroups(RDGroupOptions& options, OthersMode mode) {
  const RDValueRangeList named{
      {{"North", "{T.Country} = \"Sweden\""}, {"Andes", "{T.Country} in [\"Chile\", \"Peru\"]"}}, mode};
  options.SetSortDirection(vrSpecifiedOrder);
  options.SetSpecifiedGroups(&named);
}

// A missing country meets neither condition, as a comparison with NULL is not true, and so falls
// to the others, at place 3.
const std::string kNamed =
    "CASE WHEN country = 'Sweden' THEN 1 WHEN country IN ('Chile', 'Peru') THEN 2 ELSE 3 END";
// Gives the place of the current record's country when countries are sorted by the given
// expression. The country itself breaks ties, as the report keeps equal groups in their order. The
// comparison uses IS because NULL = NULL is not true, and records without a country would
// otherwise get no place and drop out.
std::string ranked(const std::string& by) {
  return "(SELECT n FROM (SELECT country c, row_number() OVER (ORDER BY " + by +
         ", country) n FROM t GROUP BY country) WHERE c IS t.country)";
}

}  // namespace

TEST_CASE("Groups have the order, the totals and the records that SQL gives them") {
  // The place serves both as the key of the group and as its rank. An empty list of names skips
  // that check. The flag totalHasAll says that the grand total keeps the amounts of groups that
  // were cut off.
  struct Case {
    const char* setting;
    std::string place;  // The place of an order's group. Orders without one are left out
    std::function<void(Totalled&)> design;
    std::string names = "";
    bool totalHasAll = false;
  };
  // Ranks the countries by a total of level 1, so the group has to exist before the total is made.
  // With n = 0 all groups stay and are only sorted.
  auto byCountry = [](VRSortDirection direction, uint16_t n, bool discard,
                      VRSummaryType operation = vrSTSum) {
    return [=](Totalled& r) {
      r.groupBy("Country");
      r.rankBy(r.total(1, {&r.column("Amount"), operation}), direction, n, discard);
    };
  };
  auto byDay = [](DatePeriod period, VRSortDirection direction = vrAscendingOrder) {
    return [=](Totalled& r) {
      r.groupBy("Day", direction, int(period));
    };
  };
  auto named = [](OthersMode mode) {
    return [=](Totalled& r) {
      nameGroups(r.groupBy("Country"), mode);
    };
  };
  // The weekday modifier moves a day on to Saturday, so a week runs from Sunday to Saturday.
  // Months are negated, as in -200105, to put the latest first. For a top 3, min(4, rank) gives
  // ranks 4 to 7 the one place 4, and nullif turns that into NULL where the others are dropped.
  // Others on their own get 3 plus their rank, which puts them after the two named groups.
  const Case cases[] = {
      {"ascending", ranked("country"), [](Totalled& r) { r.groupBy("Country"); },
       ",chad,Chile,Oman,Österreich,Peru,Sweden"},
      {"descending", ranked("country DESC"),
       [](Totalled& r) {
         // SQLite takes NULL as smaller than any value, so the group without a country comes last
         // here and first in the ascending case.
         r.groupBy("Country", vrDescendingOrder);
       }},
      {"original order",
       "(SELECT count(*) FROM t a JOIN t b ON b.id = a.id - 1 WHERE a.id <= t.id AND a.country IS NOT "
       "b.country)",
       [](Totalled& r) {
         // A country has a new group each time it comes up again after another one. The SQL counts
         // the changes up to a record's id, so the first run has 0 and the next 1, and IS NOT also
         // sees changes to and from NULL. It relies on ids without gaps, because it joins each
         // record to the one with id - 1.
         r.groupBy("Country", vrOriginalOrder);
       }},
      {"by day", "day", byDay(DatePeriod::Day)},
      {"by week", "date(day, 'weekday 6')", byDay(DatePeriod::Week)},
      {"by month, the latest first", "-strftime('%Y%m', day)", byDay(DatePeriod::Month, vrDescendingOrder)},
      {"by year", "strftime('%Y', day)", byDay(DatePeriod::Year), "2000,2001,2002"},
      {"named, others together", kNamed, named(OthersMode::Together), "North,Andes,Others"},
      {"named, others discarded", "nullif(" + kNamed + ", 3)", named(OthersMode::Discarded), "North,Andes"},
      {"named, others on their own", "coalesce(nullif(" + kNamed + ", 3), 3 + " + ranked("country") + ")",
       named(OthersMode::OwnGroups), "North,Andes,,chad,Oman,Österreich"},
      {"all by their sums", ranked("sum(cents)"), byCountry(vrAscendingOrder, 0, false)},
      {"top 3 with others", "min(4, " + ranked("sum(cents) DESC") + ")",
       byCountry(vrDescendingOrder, 3, false)},
      {"top 3 alone", "nullif(min(4, " + ranked("sum(cents) DESC") + "), 4)",
       byCountry(vrDescendingOrder, 3, true), "", true},
      {"bottom 2 by average", "min(3, " + ranked("avg(cents)") + ")",
       byCountry(vrAscendingOrder, 2, false, vrSTAverage)},
      {"top 7 of 7: no others", ranked("sum(cents) DESC"), byCountry(vrDescendingOrder, 7, false)},
  };
  SqliteDatabase db = orders();
  // The place in original order joins the table to itself for each record, and finds the neighbour
  // by its id.
  db.execute("CREATE INDEX by_id ON t (id)");
  for (const Case& c : cases) {
    INFO(std::string(c.setting));
    // The records must be read by id, since the case in original order defines its groups by that.
    Totalled report(db.rows("SELECT * FROM t ORDER BY id", Totalled::describe({{"Id", Int32s},
                                                                               {"Country", String},
                                                                               {"Customer", Int32s},
                                                                               {"Day", Date},
                                                                               {"Amount", Currency}})));
    c.design(report);
    // Comes after the design, so that customers are level 2 and the ranking stays with the group
    // outside them.
    report.groupBy("Customer");
    RDFieldDefinition &id = report.column("Id"), &amount = report.column("Amount");
    RDFieldDefinition* sums[] = {&report.total(0, {&amount}), &report.total(1, {&amount}),
                                 &report.total(2, {&amount})};
    // p has the records that should be in some group, each with its place. Those without a place
    // are the discarded ones, and every expected result but the grand total of a top N is taken
    // from what remains.
    db.execute("DROP TABLE IF EXISTS p; CREATE TABLE p AS SELECT *, " + c.place +
               " place FROM t; DELETE FROM p WHERE place IS NULL");

    report.whereverKept([&] {
      std::vector<Texts> outer, inner, ids;
      auto line = [&](const SubtotalHandle& group) {
        return Texts{std::to_string(group->GetRecordCount()), report.shown(group, *sums[group->GetLevel()])};
      };
      for (auto& group : report.children(*report.group())) {
        outer.push_back(line(group));
        for (auto& customer : report.children(*group)) {
          inner.push_back(line(customer));
          // The order of records within a customer is not under test, so both sides are sorted by
          // id. The texts are compared as numbers, because "10" would otherwise come before "9".
          Texts own = report.valuesIn(customer, id);
          std::ranges::sort(own, {}, [](auto& text) { return std::stoi(text); });
          for (auto& text : own) ids.push_back({text});
        }
      }
      // SQL's sum over nothing but nulls is NULL, which the report shows as "null".
      const std::string totals = "SELECT count(*), coalesce(sum(cents), 'null') FROM p ";
      CHECK(outer == db.query(totals + "GROUP BY place ORDER BY place"));
      // Where countries are merged into one place, their customers merge too: a customer appears
      // once among the others, with the records from all of those countries.
      CHECK(inner == db.query(totals + "GROUP BY place, customer ORDER BY place, customer"));
      CHECK(ids == db.query("SELECT id FROM p ORDER BY place, customer, id"));
      CHECK(report.totaller().GetRecordCount() == ids.size());
      CHECK(report.totaller().GetGroupCount(1) == outer.size());
      // The 1 is the group of the whole report.
      CHECK(report.totaller().GetSubtotalCount() == 1 + outer.size() + inner.size());
      // A top N that drops its others leaves their amounts in the grand total, whereas named
      // groups that drop theirs do not. The record count above leaves them out in both cases.
      CHECK(report.shown(report.group(), *sums[0]) ==
            db.query(std::string("SELECT sum(cents) FROM ") + (c.totalHasAll ? "t" : "p"))[0][0]);
      if (!c.names.empty()) CHECK(joined(report.names(report.group()), ",") == c.names);
    });
  }
}

TEST_CASE("A top N keeps ties in their order, and its others are one group of several ranges") {
  Totalled report("VALUES ('a', 5), ('b', 9), ('c', 1), ('d', 4), ('d', 5), ('e', 3), ('f', 2)",
                  {{"Name", String}, {"Amount", Currency}});
  RDGroupOptions& options = report.groupBy("Name");
  auto& sum = report.total(1, {&report.column("Amount")});
  // The two amounts of d make 9, the same as b, so both are kept, b first by name. The others are
  // a, c, e and f, with 5 + 1 + 3 + 2 = 11.
  report.rankBy(sum, vrDescendingOrder, 2);
  options.SetTopNOthersName("The rest");
  report.whereverKept([&] {
    CHECK(report.names(report.group()) == Texts{"b", "d", "The rest"});

    const SubtotalHandle others = report.group({2});
    CHECK(others->GetMergeKind() == MergeKind::Others);
    CHECK(report.shown(others, sum) == "11");
    CHECK(joined(report.valuesIn(others, report.column("Name"))) == "a c e f");
    REQUIRE(others->GetRangeCount() == 3);
    // Sorted by name the records are a, b, c, d, d, e, f. The others take positions 0, 2, and 5 to
    // 6, and as e and f are neighbours they form one range that starts at 5 and has 2 records.
    CHECK(others->GetRange(2) == RecordRange{5, 2});
    CHECK(report.valuesIn(others, *options.GetSpecifiedOrderFormula()) == Texts(4, "-100"));

    Texts byReadingPosition;
    // Positions here are those in which the records were read, and here the rows were already in
    // the order of their names.
    for (uint32_t position = 0; position < 7; ++position) {
      SubtotalHandle group;
      must(report.totaller().GetSubtotalForRecord(1, position, group, IndexKind::ReadingPosition));
      byReadingPosition.push_back(report.name(group));
    }
    CHECK(joined(byReadingPosition, ",") == "The rest,b,The rest,d,d,The rest,The rest");
  });
}

TEST_CASE("Within the others of one level, the next is ranked and cut anew") {
  Totalled report(
      "VALUES ('A', 'x', 100), ('A', 'y', 200), ('B', 'x', 5), ('B', 'y', 6), ('B', 'z', 1), "
      "('C', 'x', 4), ('C', 'y', 2), ('C', 'w', 7)",
      {{"Outer", String}, {"Inner", String}, {"Amount", Currency}});
  report.groupBy("Outer");
  report.groupBy("Inner");
  RDFieldDefinition& amount = report.column("Amount");
  // A has 300, so B and C become the others. Within these x has 5 + 4 = 9, y 8, w 7 and z 1, so x
  // stays. On its own B would have kept y and C would have kept w, which shows that the ranking is
  // made over the merged group.
  report.rankBy(report.total(1, {&amount}), vrDescendingOrder, 1);
  report.rankBy(report.total(2, {&amount}), vrDescendingOrder, 1, true);
  report.whereverKept([&] {
    CHECK(report.names(report.group({0})) == Texts{"y"});
    CHECK(report.names(report.group({1})) == Texts{"x"});
    CHECK(joined(report.valuesIn(report.group(), amount)) == "200 5 4");
    // Only the two records of x count, not all six of B and C, as the second ranking discards the
    // rest.
    CHECK(report.group({1})->GetRecordCount() == 2);
  });
}

TEST_CASE("A hierarchy lists each group once, below its parent, with the totals of all below it") {
  struct Case {
    const char *people, *tree;  // ID and parent; then ID/depth/children/total, where each has 1 << ID
  };
  // Each amount is a bit of its own, so a total tells who is below: 30 is 2 + 4 + 8 + 16, that is
  // 3 with 1, 2 and 4. A group whose parent does not exist, as 5 with parent 9, stands at the top.
  // Of a cycle one group is put at the top and the rest hang below it. Where ID 3 has three
  // records, its total of 24 counts each of them.
  const Case cases[] = {
      {"(1, 3), (2, 1), (3, NULL), (4, 3), (5, 9)", "3/0/2/30 1/1/1/6 2/2/0/4 4/1/0/16 5/0/0/32"},
      {"(1, 1), (2, 1)", "1/0/1/6 2/1/0/4"},                         // its own parent
      {"(1, 2), (2, 1), (3, NULL)", "3/0/0/8 2/0/1/6 1/1/0/2"},      // a cycle
      {"(1, 2), (2, 3), (3, 2)", "2/0/2/14 1/1/0/2 3/1/0/8"},        // one that hangs from a cycle
      {"(1, NULL), (1, NULL), (2, 1), (2, 1)", "1/0/1/12 2/1/0/8"},  // several records in a group
      // Several parents: the lowest counts, in whichever order the records come.
      {"(1, NULL), (2, NULL), (3, NULL), (3, 2), (3, 1)", "1/0/1/26 3/1/0/24 2/0/0/4"},
      {"(3, 1), (3, 2), (3, NULL), (2, NULL), (1, NULL)", "1/0/1/26 3/1/0/24 2/0/0/4"},
  };
  for (const Case& c : cases) {
    INFO(std::string(c.people));
    // Boss is a narrower integer than Id, so parents have to be found by value across two types.
    Totalled report(std::string("SELECT *, 1 << column1 FROM (VALUES ") + c.people + ")",
                    {{"Id", Int32s}, {"Boss", Int16s}, {"Amount", Currency}});
    RDGroupOptions& options = report.groupBy("Id");
    options.hierarchical = true;
    options.SetInstanceIdField(&report.column("Id"));
    options.SetParentIdField(&report.column("Boss"));
    RDFieldDefinition& amount = report.column("Amount");
    // Adds up the group and everything below it, while the next total has the group's own records
    // alone.
    auto& across = report.total(1, {.field = &amount, .hierarchical = vrSummaryAcrossHierarchy});
    auto &own = report.total(1, {&amount}), &all = report.total(0, {&amount});

    report.whereverKept([&] {
      Texts tree;
      int sum = 0;
      for (auto& group : report.children(*report.group())) {
        tree.push_back(joined(
            {report.valuesIn(group, report.column("Id"))[0], std::to_string(group->GetHierarchyDepth()),
             std::to_string(group->GetHierarchyChildCount()), report.shown(group, across)},
            "/"));
        sum += std::stoi(report.shown(group, own));
      }
      CHECK(joined(tree) == c.tree);
      // The groups' own totals must add up to the grand total, which fails if a group is listed
      // twice or lost. The totals across the hierarchy would not do, because they count a record
      // again at each level above it.
      CHECK(report.shown(report.group(), all) == std::to_string(sum));
    });
  }
}

TEST_CASE(
    "Below each parent, groups that are ranked by totals across the hierarchy have the order of these") {
  // The records have 1, 100, 50, 7 and 300, and 5 hangs below 4, which hangs below 1 together with
  // 2. So 4 has 307 and 1 has 408 in all. In the last case 2 and 5 go to the others with 400,
  // which leaves 1 with only 1 + 7 = 8.
  const struct {
    VRSortDirection direction;
    uint16_t n;
    const char* tree;  // name/depth/total
  } cases[] = {
      {vrDescendingOrder, 0, "1/0/408 4/1/307 5/2/300 2/1/100 3/0/50"},
      {vrAscendingOrder, 0, "3/0/50 1/0/408 2/1/100 4/1/307 5/2/300"},
      {vrAscendingOrder, 3, "1/0/8 4/1/7 3/0/50 Others/0/400"},  // Those with the lowest of their own stay.
  };
  for (const auto& c : cases) {
    INFO(std::string(c.tree));
    Totalled report("VALUES ('1', NULL, 1), ('2', '1', 100), ('3', NULL, 50), ('4', '1', 7), ('5', '4', 300)",
                    {{"Id", String}, {"Boss", String}, {"Amount", Currency}});
    RDGroupOptions& options = report.groupBy("Id");
    options.hierarchical = true;
    options.SetInstanceIdField(&report.column("Id"));
    options.SetParentIdField(&report.column("Boss"));
    auto& across =
        report.total(1, {.field = &report.column("Amount"), .hierarchical = vrSummaryAcrossHierarchy});
    report.rankBy(across, c.direction, c.n);
    report.whereverKept([&] {
      Texts tree;
      for (auto& group : report.children(*report.group()))
        tree.push_back(joined(
            {report.name(group), std::to_string(group->GetHierarchyDepth()), report.shown(group, across)},
            "/"));
      CHECK(joined(tree) == c.tree);
    });
  }
}

TEST_CASE("A hierarchy may be very deep, and a level may have very many groups") {
  // 7919 and 70000 have no common factor, so each ID from 0 to 69999 comes once, in scattered
  // order. The parent of each is the ID before it, which makes one single chain, with 0 at the top
  // because -1 does not exist. A group's position is therefore its ID.
  Totalled report(
      "WITH RECURSIVE n(i) AS (VALUES (0) UNION ALL SELECT i + 1 FROM n WHERE i < 69999) "
      "SELECT i * 7919 % 70000, i * 7919 % 70000 - 1 FROM n",
      {{"Id", Int32s}, {"Boss", Int32s}});
  RDGroupOptions& options = report.groupBy("Id");
  options.hierarchical = true;
  options.SetInstanceIdField(&report.column("Id"));
  options.SetParentIdField(&report.column("Boss"));
  auto& count = report.total(1, {&report.column("Id"), vrSTCount, nullptr, 0, vrSummaryAcrossHierarchy});
  report.whereverKept([&] {
    CHECK(report.shown(report.group({0}), count) == "70000");
    CHECK(report.valuesIn(report.group({54321}), report.column("Id")) == Texts{"54321"});
    // Group 69999 lies 69999 levels deep, but the depth given stops at 65535.
    CHECK(report.group({69999})->GetHierarchyDepth() == 65535);
  });
}

TEST_CASE("Conditions on a boolean field end groups between two records") {
  // The nulls form a group of their own under each condition. After them OnEveryYes ends a group
  // behind each yes, which gives 0 0 1, then 1, then 0 1. OnNextIsYes ends it before each yes
  // instead, which gives 0 0, then 1, then 1 0, then 1.
  const std::pair<BooleanCondition, const char*> cases[] = {
      {OnAnyChange, "2 2 2 1 1"}, {OnChangeToYes, "2 2 3 1"}, {OnChangeToNo, "2 4 2"},
      {OnEveryYes, "2 3 1 2"},    {OnNextIsYes, "2 2 1 2 1"},
  };
  for (auto [condition, sizes] : cases) {
    Totalled report("VALUES (NULL), (NULL), (0), (0), (1), (1), (0), (1)", {{"Flag", Boolean}});
    // Original order keeps the records as they were read; the conditions compare neighbours, so
    // sorting by the flag would change the groups.
    report.groupBy("Flag", vrOriginalOrder, condition);
    report.whereverKept([&] {
      Texts counts;
      for (auto& group : report.children(*report.group()))
        counts.push_back(std::to_string(group->GetRecordCount()));
      CHECK(joined(counts) == sizes);
    });
  }
}

TEST_CASE("A group is spelled as in its first record, in whatever order the records came") {
  Totalled report("VALUES ('PERU', 2), ('peru', 1), ('Chile', 3)", {{"Name", String}, {"Place", Int32s}});
  report.definition().SetCaseInsensitiveCompare(true);
  report.groupBy("Name");
  // Sorting by place within the name puts 'peru' with 1 before 'PERU' with 2, so the group is
  // called "peru" although the other was read first.
  report.groupBy("Place");
  report.whereverKept([&] { CHECK(report.names(report.group()) == Texts{"Chile", "peru"}); });
}

// The heading on the page shows that record's value.
TEST_CASE("A group that ends where a boolean changes is called by its first record, however it is sorted") {
  Totalled report("VALUES (1, 'b'), (0, 'a'), (1, 'c'), (0, 'd')", {{"Paid", Boolean}, {"City", String}});
  report.groupBy("Paid", vrOriginalOrder, OnChangeToYes);
  // Both groups begin with a yes as read, but sorting by city puts a, a no, first in the first
  // group. In the second one c comes first and is a yes.
  report.groupBy("City");
  report.whereverKept([&] { CHECK(report.names(report.group()) == Texts{"False", "True"}); });
}

TEST_CASE("Texts that the report takes for equal are one group, and one value") {
  Totalled report("VALUES ('peru'), ('Chile'), ('PERU'), ('Peru'), ('Chile')", {{"Name", String}});
  report.definition().SetCaseInsensitiveCompare(true);
  report.groupBy("Name");
  // The three spellings of peru count as one value, so there are two distinct ones. Together they
  // also outnumber Chile by 3 to 2, and the mode is spelled as in the first record.
  auto& distinct = report.total(0, {&report.column("Name"), vrSTDistinctCount});
  auto& mode = report.total(0, {&report.column("Name"), vrSTDMode});
  report.whereverKept([&] {
    CHECK(report.names(report.group()) == Texts{"Chile", "peru"});
    CHECK(report.shown(report.group(), distinct) == "2");
    CHECK(report.shown(report.group(), mode) == "peru");
  });
}
