/*
 * Checks the order in which DBLevelStepper combines the records of tables that hang on each other,
 * with letters for records and '-' for a table that has none. LetterJoin builds the tables and
 * their stepper, and records() steps through them to the end. A second, simpler computation,
 * recordsOf, puts the same records together level by level from whole lists, without the stepper.
 * Fixed cases state their records outright, and random trees compare the two ways.
 */
#include "database/access/read/level_stepper.h"

#include <doctest/doctest.h>

#include <algorithm>
#include <deque>
#include <random>
#include <string>

#include "support/seeds.h"

using namespace vr;

namespace {

// Capital letters match every other record of their parent, and all others every one.
bool matches(char row, char parent) {
  // A parent that shows '-' has no record, so nothing matches it. For a capital the parent's
  // character code decides: '1' is 49 and odd, so 'A' matches it, but '2' is 50 and does not get
  // it.
  return parent != '-' && (row < 'A' || row > 'Z' || parent % 2);
}

// A table whose rows are letters; "!" fails.
struct LetterTable final : DBJoinNode {
  std::string rows;
  const LetterTable* parent = nullptr;
  size_t next = 0;
  char value = '-';

  // Filters by the letter that the parent shows at this moment, so the parent must stand on its
  // record before this table is read. At the end of the rows got stays as it came in, and the
  // caller must have set it to false.
  ErrorCode ReadRecord(bool first, bool& got) override {
    if (first) next = 0;
    while (next < rows.size() && parent && !matches(rows[next], parent->value)) ++next;
    if (next == rows.size()) return 0;
    // next stays on the "!", so reading on fails again instead of reaching the end.
    if (rows[next] == '!') return error::sqlServerError;
    value = rows[next++];
    got = true;
    return 0;
  }
  // The '-' also keeps the tables below from finding a match.
  void Clear() override { value = '-'; }
};

struct LetterJoin {
  struct Table {
    int16_t level;
    const char* rows;
    DBLookupType lookupType = DBLookupType::Parallel;
    int parent = 0;
  };
  explicit LetterJoin(const std::vector<Table>& described) {
    std::vector<DBJoinNode*> nodes;
    for (const Table& from : described) {
      LetterTable& table = tables.emplace_back();
      table.level = from.level;
      table.rows = from.rows;
      table.lookupType = from.lookupType;
      // The index must be that of a table already made, so parents are described before their
      // children. Tables of level 1 have no parent and deliver all their rows.
      if (from.level > 1) table.parent = &tables[from.parent];
      nodes.push_back(&table);
    }
    stepper = DBLevelStepper(nodes);
  }
  // The records up to the end of the data or a failure.
  std::string records() {
    std::string text;
    for (bool got = false; stepper.ReadNext(got) == 0 && got;) {
      if (!text.empty()) text += ' ';
      for (const LetterTable& table : tables) text += table.value;
    }
    return text;
  }

  // A deque, because the stepper and the children hold pointers to these tables, and adding at the
  // end does not move them.
  std::deque<LetterTable> tables;
  DBLevelStepper stepper;
};

// ---- The same records, put together from whole lists

using Records = std::vector<std::string>;

// The record with each row of the table that matches it.
Records withMatches(const Records& records, const std::vector<LetterJoin::Table>& tables, size_t table) {
  Records all;
  for (const std::string& record : records)
    for (const char row : std::string(tables[table].rows))
      if (matches(row, record[size_t(tables[table].parent)])) (all.emplace_back(record))[table] = row;
  return all;
}

// Extends one record by the tables of one level. The rows of Series tables follow one another,
// each in a record of its own. Parallel tables become columns that stand side by side, and the
// product of all Product tables is one more such column.
Records recordsOfLevel(const std::string& above, const std::vector<LetterJoin::Table>& tables,
                       int16_t level) {
  Records all, products = {above};
  std::vector<Records> columns;
  size_t groupAt = std::string::npos;
  for (size_t i = 0; i < tables.size(); ++i) {
    if (tables[i].level != level) continue;
    const Records own = withMatches({above}, tables, i);
    if (tables[i].lookupType == DBLookupType::Series) {
      all.insert(all.end(), own.begin(), own.end());
      continue;
    }
    // Series rows may already be in the list, so this keeps the place of the first table that is
    // not Series. With s, ab, t and xy the place is 1: the group goes behind s and before t.
    groupAt = std::min(groupAt, all.size());
    if (tables[i].lookupType == DBLookupType::Parallel)
      columns.push_back(own);
    else if (!own.empty())
      products = withMatches(products, tables, i);
  }
  // Still the bare record if no Product table had a match; an empty table leaves the product as it
  // is instead of emptying it.
  if (products[0] != above) columns.push_back(products);

  Records group;
  for (const Records& column : columns) group.resize(std::max(group.size(), column.size()), above);
  // Lays the columns over copies of the record, as many as the longest column has lines. A column
  // with one line is repeated in all of them, others leave '-' after their end: abcd, x and the
  // product kq, lq give axkq, bxlq, cx-- and dx--.
  for (const Records& column : columns)
    for (size_t line = 0; line < group.size(); ++line)
      if (line < column.size() || column.size() == 1)
        for (size_t i = 0; i < above.size(); ++i)
          if (const char shown = column[column.size() == 1 ? 0 : line][i]; shown != '-')
            group[line][i] = shown;
  if (!group.empty()) all.insert(all.begin() + ptrdiff_t(groupAt), group.begin(), group.end());
  // A record without any match is kept once, with '-' for this level.
  return all.empty() ? Records{above} : all;
}

// Expects the tables in order of their levels, since the last one tells how deep to go, and only
// the first one drives.
std::string recordsOf(const std::vector<LetterJoin::Table>& tables) {
  Records records;
  for (const char row : std::string(tables[0].rows)) (records.emplace_back(tables.size(), '-'))[0] = row;
  for (int16_t level = 2; level <= tables.back().level; ++level) {
    Records deeper;
    for (const std::string& record : records)
      for (std::string& each : recordsOfLevel(record, tables, level)) deeper.push_back(std::move(each));
    records = std::move(deeper);
  }
  std::string text;
  for (const std::string& record : records) text += (text.empty() ? "" : " ") + record;
  return text;
}

}  // namespace

TEST_CASE("levels are stepped as nested loops, and the tables of one level by their lookup type") {
  using enum DBLookupType;
  const struct {
    const char* name;
    std::vector<LetterJoin::Table> tables;
    const char* records;
  } cases[] = {
      {"an empty driving table", {{1, ""}, {2, "a"}}, ""},
      {"no match", {{1, "12"}, {2, ""}, {3, "x", Parallel, 1}}, "1-- 2--"},
      {"three levels", {{1, "12"}, {2, "ab"}, {3, "xy", Parallel, 1}}, "1ax 1ay 1bx 1by 2ax 2ay 2bx 2by"},
      {"parallel", {{1, "12"}, {2, "abc"}, {2, "xy"}}, "1ax 1by 1c- 2ax 2by 2c-"},
      {"parallel keeps a single match", {{1, "1"}, {2, "a"}, {2, "xyz"}}, "1ax 1ay 1az"},
      {"and what hangs on it", {{1, "1"}, {2, "a"}, {2, "xy"}, {3, "k", Parallel, 1}}, "1axk 1ayk"},
      {"product", {{1, "1"}, {2, "ab", Product}, {2, "xyz", Product}}, "1ax 1ay 1az 1bx 1by 1bz"},
      {"product with an empty table", {{1, "1"}, {2, "", Product}, {2, "xy", Product}}, "1-x 1-y"},
      {"series", {{1, "12"}, {2, "ab", Series}, {2, "x", Series}}, "1a- 1b- 1-x 2a- 2b- 2-x"},
      {"series around a parallel pair",
       {{1, "1"}, {2, "s", Series}, {2, "ab"}, {2, "t", Series}, {2, "xy"}},
       "1s--- 1-a-x 1-b-y 1--t-"},
      {"a product beside a longer table",
       {{1, "1"}, {2, "abcd"}, {2, "x"}, {2, "kl", Product}, {2, "q", Product}},
       "1axkq 1bxlq 1cx-- 1dx--"},
      {"a single combination stays",
       {{1, "1"}, {2, "ab"}, {2, "k", Product}, {2, "q", Product}},
       "1akq 1bkq"},
      // The first two tables are one query, so the last one's parent is two levels above it.
      {"a level that ends begins no deeper one",
       {{1, "1"}, {1, "q"}, {2, "ab"}, {3, "x", Parallel, 1}},
       "1qax 1qbx"},
  };
  for (const auto& c : cases) {
    CAPTURE(c.name);
    CHECK(LetterJoin(c.tables).records() == c.records);
  }
}

TEST_CASE("a failed read never turns into the end of the data") {
  LetterJoin join({{1, "12"}, {2, "a!"}});
  CHECK(join.records() == "1a");
  // Starts as true to show that a failing read resets it.
  bool got = true;
  CHECK(join.stepper.ReadNext(got) == error::sqlServerError);
  CHECK(!got);
}

TEST_CASE("random trees of tables, whose lookup types are mixed, give the records of whole lists") {
  // The capitals make the number of matches depend on the parent: "aB" has two under an odd letter
  // but a single one, which is then repeated, under an even letter.
  constexpr const char* kRows[] = {"", "a", "ab", "Abc", "aB", "A", "abcd"};
  forEachSeed(seedsUpTo(2000), [&](uint32_t seed) {
    std::mt19937 random(seed);
    std::vector<LetterJoin::Table> tables = {{1, "123"}};
    std::string described;
    for (size_t left = 1 + random() % 5; left; --left) {
      // The first table added is always on level 2. After that a level is kept or raised by one,
      // up to 4, so the tables stay in order and there is a parent to choose for each.
      const bool deeper = tables.back().level == 1 || (tables.back().level < 4 && random() % 3 == 0);
      const int16_t level = int16_t(tables.back().level + deeper);
      std::vector<int> parents;
      for (size_t i = 0; i < tables.size(); ++i)
        if (tables[i].level == level - 1) parents.push_back(int(i));
      const LetterJoin::Table& made = tables.emplace_back(
          LetterJoin::Table{level, kRows[random() % std::size(kRows)], DBLookupType(random() % 3),
                            parents[random() % parents.size()]});
      // Names a failing tree: "2ab1<0" is a table of level 2 with the rows a and b, lookup type 1
      // and table 0 as its parent.
      described += std::to_string(level) + made.rows + std::to_string(int(made.lookupType)) + "<" +
                   std::to_string(made.parent) + " ";
    }
    CAPTURE(described);
    REQUIRE(LetterJoin(tables).records() == recordsOf(tables));
  });
}
