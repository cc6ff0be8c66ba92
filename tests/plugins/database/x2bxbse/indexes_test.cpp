/*
 * Small tables and index files are written into a test folder, opened through the driver, and read
 * back in the order of an index, by a key or within ranges. Each record ends with a note of one
 * letter, so a whole result is compared as a short word such as "dbeac". The tests put the index
 * they need into the opened table before they read, and the reading then follows whichever one is
 * chosen there. Failures come back as text in place of records.
 */
#include "plugins/database/x2bxbse/xbase_fixture.h"

using namespace vr;

namespace {

// The numbers are the places of the columns in the table below, and also those of the indexes that
// each column has by itself. Both must keep the same order.
enum XBasePeopleColumn : uint16_t { kPersonName, kPersonAge, kPersonBorn, kPersonNote };

struct XBasePeopleTest : XBaseTest {
  // Deleted rows count from 0, so it is the second "Anna", aged 99, that is deleted. Five records
  // remain, with the notes a to e.
  XBasePeopleTest() {
    writeXBaseTable(path, {.columns = "NAME C(20); AGE N(5,1); BORN D; NOTE M",
                           .rows = {"Anna Maria Smith|30|1994-05-01|a", "Bob|-2.5|NULL|b",
                                    "Anna|30|1990-01-01|c", "Anna|99|1925-01-01|deleted",
                                    "Anna Maria Jones|NULL|2001-12-31|d", "Anna|0|1990-01-01|e"},
                           .deletedRows = {3}});
  }
};

// The notes of the records, one letter each.
std::string notesOfPeople(const std::string& records) {
  // Takes the letter before each line end, so every record must end with its note and a line end.
  // What follows the last line end is kept whole: nothing after records, but the full message when
  // the reading failed.
  std::string notes;
  for (size_t end = records.find('\n'); end != records.npos; end = records.find('\n', end + 1))
    notes += records[end - 1];
  return notes + records.substr(records.rfind('\n') + 1);
}

template <class Bytes = std::string>
Bytes ageBytes(double age) {
  // Keys hold numbers multiplied by kNumberScale, as the eight bytes of a double. The type of the
  // result is a choice because look-ups take strings and ranges take vectors.
  const auto bytes = std::bit_cast<std::array<uint8_t, 8>>(age * kNumberScale);
  return {bytes.begin(), bytes.end()};
}

// A file of zeros with these bytes at their positions.
std::string indexFileWith(size_t size, const std::map<size_t, std::string>& places) {
  std::string file(size, '\0');
  // Replaces as many bytes as it puts in, so the size stays the same as long as each text ends
  // within the file.
  for (const auto& [position, bytes] : places) file.replace(position, bytes.size(), bytes);
  return file;
}

// The indexes behind those of the columns.
std::vector<IndexDescription> namedIndexesOf(const OpenedXBaseTable& opened) {
  // The indexes of the columns come first, one for each field, and are skipped. The result is a
  // copy, so the opened table may be a temporary one.
  return {opened.indexes.indexes.begin() + ptrdiff_t(opened.table.fields.size()),
          opened.indexes.indexes.end()};
}

}  // namespace

TEST_CASE_FIXTURE(XBasePeopleTest,
                  "The keys in the headers of index files follow the indexes of the columns") {
  writeFile(folder / "T.MDX", indexFileWith(4096, {{0, "\2"},
                                                   {26, " "},
                                                   {28, "\3"},
                                                   {544, "\4"},
                                                   {548, "BY_AGE"},
                                                   {576, "\5"},
                                                   {580, "UPPER"},
                                                   {608, "\6"},
                                                   {612, "BOTH"},
                                                   {4 * 512 + 8, "\x18"},
                                                   {4 * 512 + 24, "AGE"},
                                                   {5 * 512 + 24, "UPPER(NAME)"},
                                                   {6 * 512 + 24, "born + t->Name "}}));
  // UPPER(NAME) is no plain list of columns, so its index is left out. "born + t->Name " counts as
  // two columns in spite of the small letters, the table's name and the space at its end.
  const std::vector<IndexDescription> own = {
      {.keyFields = {kPersonAge}, .defaultTag = false, .tagName = "BY_AGE", .ascending = false},
      {.keyFields = {kPersonBorn, kPersonName}, .defaultTag = false, .tagName = "BOTH"}};
  CHECK(open().indexes.indexes[kPersonBorn].keyFields == std::vector<uint16_t>{kPersonBorn});
  CHECK(namedIndexesOf(open()) == own);
  // Naming the file gives the same indexes as finding it beside the table.
  CHECK(namedIndexesOf(open(folder / "T.MDX")) == own);

  // From here the file cannot be read. Opening the table with another index file must not suffer
  // from that, but choosing this one must fail, as the last check shows.
  writeFile(folder / "T.MDX", "stale and broken");
  writeFile(folder / "a.ndx", indexFileWith(512, {{12, "\x19"}, {23, "\1"}, {24, "NAME+AGE"}}));
  writeFile(folder / "a.ntx", indexFileWith(1024, {{12, "\x10"}, {14, "\x08"}, {22, "BORN"}, {280, "\1"}}));
  CHECK(namedIndexesOf(open(folder / "a.ndx")) ==
        std::vector<IndexDescription>{
            {.keyFields = {kPersonName, kPersonAge}, .defaultFile = false, .fileName = "a.ndx"}});
  CHECK(namedIndexesOf(open(folder / "a.ntx")) ==
        std::vector<IndexDescription>{
            {.keyFields = {kPersonBorn}, .defaultFile = false, .fileName = "a.ntx", .ascending = false}});
  OpenedDataFile opened;
  CHECK(xbaseFailureText(driver->OpenDataAndIndexFileIfRecognized(path, folder / "T.MDX", opened)) ==
        "28813 The chosen index of the table \"t.dbf\" cannot be used.");
}

TEST_CASE_FIXTURE(XBasePeopleTest, "Records come in the order of the chosen index, with nulls first") {
  // The ages are 30 for a and c, -2.5 for b, none for d and 0 for e, which gives d, b, e, a, c.
  // Backwards the null comes last, but a and c keep their order in the file. Names are compared
  // whole, so both records of "Anna" come before "Anna Maria Jones".
  const std::pair<IndexDescription, std::string> cases[] = {
      {{.keyFields = {kPersonAge}}, "dbeac"},
      {{.keyFields = {kPersonAge}, .ascending = false}, "acebd"},  // "a" stands before "c" in the file.
      {{.keyFields = {kPersonName}}, "cedab"},
      {{.keyFields = {kPersonBorn, kPersonAge}}, "becad"},
      {{.keyFields = {kPersonNote}}, "abcde"},  // Memos have no order.
      {{.expression = "UPPER(NAME)"}, "28813 The chosen index of the table \"t.dbf\" cannot be used."},
  };
  OpenedXBaseTable opened = open();
  for (const auto& [index, notes] : cases) {
    opened.indexes = {.indexes = {index}, .chosen = {0}};
    CHECK(notesOfPeople(opened.read()) == notes);
  }
}

TEST_CASE_FIXTURE(XBasePeopleTest, "A look-up finds the records of a key, or of its beginning") {
  const struct {
    std::vector<uint16_t> keyFields;
    std::vector<std::string> key;
    bool partial;
    std::string notes;
  } cases[] = {
      {{kPersonName}, {"Anna"}, false, "ce"},
      {{kPersonName}, {"Anna  "}, false, "ce"},
      {{kPersonName}, {"anna"}, false, ""},
      {{kPersonName}, {"Anna Maria"}, false, ""},
      {{kPersonName}, {"Anna Maria Smith"}, false, "a"},
      {{kPersonName}, {"An"}, true, "ceda"},
      {{kPersonName}, {"Anna Maria"}, true, "da"},
      {{kPersonName}, {"Zed"}, true, ""},
      {{kPersonAge}, {ageBytes(30)}, false, "ac"},
      {{kPersonAge}, {ageBytes(-0.0)}, false, "e"},
      {{kPersonAge}, {ageBytes(99)}, false, ""},  // That row is deleted.
      {{kPersonAge}, {""}, false, ""},            // Null does not match null.
      {{kPersonName, kPersonAge}, {"Anna", ageBytes(30)}, false, "c"},
      {{kPersonName, kPersonAge}, {"Anna"}, false, "ec"},
      {{kPersonAge, kPersonName}, {ageBytes(30), "Anna M"}, true, "a"},
  };
  OpenedXBaseTable opened = open();
  for (const auto& c : cases) {
    // The place of the case in the list, which is printed when a check fails.
    CAPTURE(&c - cases);
    opened.indexes = {.indexes = {{.keyFields = c.keyFields}}, .chosen = {0}};
    CHECK(notesOfPeople(opened.lookUp(c.key, c.partial)) == c.notes);
  }
}

TEST_CASE_FIXTURE(XBaseTest, "A look-up among numbers that lie close together finds only equal ones") {
  // 1 and 2.5 lie between ages that exist, -2 and 4 beyond them, and all four must find nothing. 2
  // occurs twice and gives its records in the order of the file. Minus zero has other bytes than
  // zero but must find it.
  const std::pair<double, std::string> cases[] = {{-2, ""},  {-1, "c"}, {-0.0, "e"}, {1, ""},
                                                  {2, "ad"}, {2.5, ""}, {3, "f"},    {4, ""}};
  // With a fraction among them, they can no longer be counted.
  for (const char* lastRow : {"NULL|g", "0.5|g"}) {
    CAPTURE(lastRow);
    // The last row decides whether all ages are whole numbers. Both tables must answer alike, so
    // g, with no age or with 0.5, is never among the results.
    writeXBaseTable(path, {"AGE N(5,1); NOTE C(1)", {"2|a", "NULL|b", "-1|c", "2|d", "0|e", "3|f", lastRow}});
    OpenedXBaseTable opened = open();
    opened.indexes = {.indexes = {{.keyFields = {0}}}, .chosen = {0}};
    for (const auto& [age, notes] : cases) CHECK(notesOfPeople(opened.lookUp({ageBytes(age)})) == notes);
    CHECK(opened.lookUp({""}) == "");
  }
}

TEST_CASE_FIXTURE(XBasePeopleTest, "Ranges leave out records, except those on texts") {
  using End = std::vector<uint8_t>;
  // All ranges on the age share these settings; only the pairs and the sense differ. With positive
  // false, the records outside the pairs are wanted.
  auto ages = [](std::vector<RangeDescription::Pair> pairs, bool positive = true) {
    return RangeDescription{"AGE", FieldType::Number, 8, positive, PatternKind::None, std::move(pairs)};
  };
  const End zero = ageBytes<End>(0), thirty = ageBytes<End>(30);
  const struct {
    RangeDescription range;
    std::string notes;
  } cases[] = {
      {ages({{zero, thirty}}), "ace"},
      {ages({{.lower = zero, .lowerInclusive = false}}), "ac"},
      {ages({{.upper = thirty, .upperInclusive = false}}), "be"},
      {ages({{thirty, thirty}}, /*positive=*/false), "be"},
      {ages({{}, {thirty, thirty}}), "acd"},  // A pair without ends tests for null.
      {ages({{}}, /*positive=*/false), "abce"},
      {{.fieldName = "NAME", .pairs = {{.lower = {'B', 0}}}}, "abcde"},
  };
  OpenedXBaseTable opened = open();
  for (const auto& c : cases) {
    CAPTURE(&c - cases);
    CHECK(notesOfPeople(opened.read({c.range})) == c.notes);
    // Of the five records that are not deleted, those not returned must have been counted as
    // skipped.
    CHECK(opened.skipped == 5 - c.notes.size());
  }

  const RangeDescription upToThirty = ages({{zero, thirty}}), &ofNames = cases[6].range;
  // The range on names takes nothing away, so the result is that of the ages alone.
  CHECK(notesOfPeople(opened.read({upToThirty, ofNames})) == "ace");
  CHECK_FALSE(opened.limitsRanges);  // The report selects by the names itself.
  // The index of a column has the number of the column. Records now come by age, e with 0 before a
  // and c with 30, and the range still holds.
  opened.indexes.chosen = {kPersonAge};
  CHECK(notesOfPeople(opened.read({upToThirty})) == "eac");
  CHECK(opened.limitsRanges);
}
