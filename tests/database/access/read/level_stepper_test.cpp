#include "database/access/read/level_stepper.h"

#include <doctest/doctest.h>

#include <deque>
#include <string>

using namespace vr;

namespace {

// A table whose rows are letters. It matches every record of its parent; "!" fails.
struct LetterTable final : DBJoinNode {
  std::string rows;
  const LetterTable* parent = nullptr;
  size_t next = 0;
  char value = '-';

  ErrorCode ReadRecord(bool first, bool& got) override {
    if (first) next = 0;
    if (next == rows.size() || (parent && parent->value == '-')) return 0;
    if (rows[next] == '!') return error::sqlServerError;
    value = rows[next++];
    got = true;
    return 0;
  }
  void Clear() override { value = '-'; }
};

struct LetterJoin {
  struct Table {
    int16_t level;
    const char* rows;
    DBLookupType lookupType = DBLookupType::Parallel;
    int parent = 0;
    bool unique = false;
  };
  explicit LetterJoin(const std::vector<Table>& described) {
    std::vector<DBJoinNode*> nodes;
    for (const Table& from : described) {
      LetterTable& table = tables.emplace_back();
      table.level = from.level;
      table.rows = from.rows;
      table.lookupType = from.lookupType;
      table.uniqueLookup = from.unique;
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

  std::deque<LetterTable> tables;
  DBLevelStepper stepper;
};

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
      {"a unique key is asked once", {{1, "12"}, {2, "a!", Parallel, 0, true}}, "1a 2a"},
      {"parallel", {{1, "12"}, {2, "abc"}, {2, "xy"}}, "1ax 1by 1c- 2ax 2by 2c-"},
      {"parallel keeps a single match", {{1, "1"}, {2, "a"}, {2, "xyz"}}, "1ax 1ay 1az"},
      {"and what hangs on it", {{1, "1"}, {2, "a"}, {2, "xy"}, {3, "k", Parallel, 1}}, "1axk 1ayk"},
      {"product", {{1, "1"}, {2, "ab", Product}, {2, "xyz", Product}}, "1ax 1ay 1az 1bx 1by 1bz"},
      {"product with an empty table", {{1, "1"}, {2, "", Product}, {2, "xy", Product}}, "1-x 1-y"},
      {"series", {{1, "12"}, {2, "ab", Series}, {2, "x", Series}}, "1a- 1b- 1-x 2a- 2b- 2-x"},
      {"series around a parallel pair",
       {{1, "1"}, {2, "s", Series}, {2, "ab"}, {2, "t", Series}, {2, "xy"}},
       "1s--- 1-a-x 1-b-y 1--t-"},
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
  bool got = true;
  CHECK(join.stepper.ReadNext(got) == error::sqlServerError);
  CHECK(!got);
}
