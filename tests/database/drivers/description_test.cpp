/*
 * Turns the engine's descriptions of tables, indexes and ranges into the blocks that drivers take,
 * and reads such blocks back. Most cases compare what comes back with what went in, after removing
 * from the expectation whatever the chosen layout cannot carry. Other cases fill records by hand,
 * to pin what becomes of null pointers, counts without arrays and lists that are too long. The
 * last case covers texts and memos, which cross as plain character buffers.
 */
#include "database/drivers/description_api.h"
#include "database/drivers/puppet_fixture.h"

using namespace vr;

// The bytes include the terminating zero, so "ab" gives three bytes. Range values are compared as
// whole vectors, so the zero counts.
static std::vector<uint8_t> rangeText(std::string text) {
  return {text.c_str(), text.c_str() + text.size() + 1};
}

TEST_CASE("A table survives a block, as far as the layout has room") {
  TableDescription cube = sampleOrdersTable();
  cube.kind = TableKind::StoredProcedure;
  cube.recordLength = 37;
  cube.fields[1].inKeys = true;
  cube.fields[1].keyOffset = 5;
  // Both smaller expectations are copied before the cube details are added below, so they say that
  // Layout1 and Layout2 drop those details. Layout2 also loses the second name of a field.
  const TableDescription inLayout1 = cube;
  TableDescription inLayout2 = cube;
  inLayout2.fields[0].secondName.clear();
  FieldDescription& dimension = cube.fields[0];
  dimension.leadingWords = {1, 2, 3, 4};
  dimension.trailingWords = {5, 6, 0};
  dimension.secondExtraText = "Default";
  dimension.values = {{"Year", "Q1"}, {"Year", ""}};
  dimension.subFields = {{.name = "Q1", .alias = "Spring", .generation = 2, .shared = true}, {.name = "Q2"}};

  const std::pair<FieldLayout, TableDescription> cases[] = {
      {FieldLayout::Current, cube}, {FieldLayout::Layout1, inLayout1}, {FieldLayout::Layout2, inLayout2}};
  // The block is built from the full cube each time. Only the expectation changes with the layout,
  // so a detail that leaked into a smaller layout would fail the comparison.
  for (const auto& [layout, expected] : cases) {
    CAPTURE(int(layout));
    CHECK(describeTable(TableBlock(cube, layout), layout) == expected);
  }
}

TEST_CASE("Blocks that a driver wrote by hand are read with their null texts and arrays") {
  // A null name has to come back as an empty text, not as a crash or a skipped field.
  FieldRecordLayout2 fields[] = {{.name = "A", .length = 3}, {.name = nullptr, .description = "Nameless"}};
  const TableDescription table = describeTable({.fieldCount = 2, .fields = fields}, FieldLayout::Layout2);
  CHECK(table.fields ==
        std::vector<FieldDescription>{{.name = "A", .length = 3}, {.description = "Nameless"}});
  // Two fields are counted but no array is given. The pointer wins over the count, and the table
  // has no fields.
  CHECK(describeTable({.fieldCount = 2}, FieldLayout::Current).fields.empty());

  // The first index counts three key fields without giving them, and is described with none.
  OldIndexRecord indexes[] = {{.unique = 1, .keyFieldCount = 3}, {.expression = "A+B"}};
  // The count of chosen indexes is far above the limit, so reading stops at kMaxChosenIndexes.
  const IndexInfo info{.indexCount = 2, .indexes = indexes, .chosenCount = 9999};
  const TableIndexes described = describeIndexes(info, IndexLayout::Old);
  CHECK(described.indexes == std::vector<IndexDescription>{{.unique = true}, {.expression = "A+B"}});
  CHECK(described.chosen.size() == kMaxChosenIndexes);
}

TEST_CASE("Indexes survive a block; an old record is ascending") {
  TableIndexes indexes = sampleOrdersIndexes();
  indexes.rangeIndex = 1;
  indexes.chosen = {1, 0};
  CHECK(describeIndexes(IndexBlock(indexes)) == indexes);
  const IndexBlock old(indexes, IndexLayout::Old);
  // The old block was made while this flag was still false. Its layout does not carry the
  // direction, so reading it gives true.
  indexes.indexes[0].ascending = true;
  CHECK(describeIndexes(old, IndexLayout::Old) == indexes);
}

TEST_CASE("What a block cannot count is refused") {
  // 65536 is the first count that does not fit 16 bits. Without the exception it would wrap to 0
  // and the block would look empty.
  CHECK_THROWS_AS(TableBlock({.fields = std::vector<FieldDescription>(65536)}, FieldLayout::Layout2),
                  std::length_error);
  CHECK_THROWS_AS(IndexBlock({.chosen = std::vector<uint16_t>(256)}), std::length_error);
}

TEST_CASE("Only the kind of a range makes its value a pattern") {
  struct {
    PatternKind pattern;
    const char *value, *handedOver;
  } cases[] = {
      {PatternKind::Like, "ab*", "VANTREL_LIKEab*"},
      {PatternKind::StartsWith, "ab", "VANTREL_STARTWITHab"},
      {PatternKind::Attribute, "", "VANTREL_UDA"},
      {PatternKind::None, "VANTREL_LIKEab*", "VANTREL_LIKEab*"},
  };
  for (auto& c : cases) {
    const RangeDescription range{.fieldName = "Name",
                                 .length = 40,
                                 .pattern = c.pattern,
                                 .pairs = {{.lower = rangeText(c.value), .upperInclusive = false}}};
    // The last row holds a plain value that merely looks like a pattern. It crosses unchanged, and
    // must come back with the kind None and its prefix still in place, while the other rows lose
    // the prefix on the way back.
    const RangeBlock block(range);
    CHECK(valueText(block.pairs[0].lower) == c.handedOver);
    CHECK(block.pairs[0].upper == nullptr);
    CHECK(describeRange(block) == range);
  }
}

TEST_CASE("An old driver gets a range only when it can be said with one pair") {
  // A default pair has neither a lower nor an upper value, and stands for null here.
  const RangeDescription::Pair fromA{.lower = rangeText("a"), .lowerInclusive = false}, isNull;
  struct {
    std::vector<RangeDescription::Pair> pairs;
    const char* lower;
    bool positive;
  } cases[] = {
      {{fromA}, "a", false},
      {{fromA, fromA}, "", true},  // Excluding an open range would exclude every record.
      {{isNull}, "", true},
      {{{.lower = rangeText("VANTREL_LIKE*")}}, "", true},  // It would be taken for a pattern.
      {{}, "", true},
  };
  for (auto& c : cases) {
    // Each range goes in as an excluding one. A result that is positive with an empty lower value
    // therefore shows that the range was replaced by an open one, which lets every record through.
    const RangeBlock block({.fieldName = "Name", .positive = false, .pairs = c.pairs});
    const OldRangeBounds bounds = oldRangeOf(block).bounds;
    CHECK(valueText(bounds.pair.lower) == c.lower);
    CHECK(bool(bounds.positive) == c.positive);
  }
}

TEST_CASE("A field keeps the one value list that it has") {
  const char* names[] = {"East", "West"};
  // Only the first of the two lists is set, so each value is paired with an empty second text.
  DriverFieldRecord record;
  record.valueCount = 2;
  record.firstValues = names;
  const TableDescription table = describeTable({.fieldCount = 1, .fields = &record}, FieldLayout::Current);
  CHECK(table.fields[0].values == decltype(FieldDescription::values){{"East", ""}, {"West", ""}});
}

TEST_CASE("A text is cut between characters, and a blob keeps its zeros") {
  // Five bytes and the zero fit. In UTF-8 "abcdé" takes six bytes, so the two-byte é is dropped
  // whole, and of the two three-byte characters only the first fits.
  char buffer[6];
  for (auto [text, fitting] :
       {std::pair{"abcde", "abcde"}, {"abcdef", "abcde"}, {"abcdé", "abcd"}, {"日本", "日"}}) {
    putDriverText(buffer, sizeof buffer, text);
    CHECK(std::string(buffer) == fitting);
  }
  const std::string bytes("a\0b", 3);
  // A blob keeps its three bytes by their count, but a persistent memo ends at the first zero,
  // which leaves "a".
  for (auto [type, contents] : {std::pair{FieldType::Blob, bytes}, {FieldType::PersistentMemo, "a"}}) {
    char* memo = newDriverMemo(bytes, type);
    CHECK(memoContents(memo, type) == contents);
    freeDriverText(&memo);
  }
}
