// Tables as the engine makes and reads them, with keys that are no index of theirs.
#include <doctest/doctest.h>

#include "platform/base/text.h"
#include "platform/ole/byte_reader.h"
#include "plugins/database/x2ixbse/open_table.h"
#include "support/folder.h"
#include "support/xbase_tables.h"

using namespace vr;
using namespace vr::xbase;

namespace {

// A record of 20 bytes: an id, a place, a name and the number of a memo.
constexpr DictRecordField kId{"ID", 5, 0, 0, 8, 'N', 4}, kPlace{"PLACE", 3, 1, 4, 8, 'N', 2},
    kName{"NAME", 11, 2, 6, 11, 'C', 10}, kNotes{"NOTES", 11, 3, 16, 10, 'M', 4};
// The order is that of the bytes in the record: the parts start at 0, 4, 6 and 16, and their last
// numbers 4, 2, 10 and 4 add up to the 20 bytes. rowOf reads them one after another, so a change
// here needs one there.
constexpr const DictRecordField* kFields[] = {&kId, &kPlace, &kName, &kNotes};
constexpr size_t kRecordSize = 20;

// The last number is where a part starts in the key, so the place lies at 4, behind the four bytes
// of the id. The names differ in case from those of the columns and must be found all the same.
constexpr DictKeyPart kIdPart{"id", 5, 8, 0}, kPlacePart{"Place", 3, 8, 4}, kNamePart{"Name", 11, 11, 0};
constexpr const DictKeyPart *kByPlace[] = {&kIdPart, &kPlacePart}, *kByName[] = {&kNamePart};

// The bytes must lie as kByPlace describes them: the id first, then the place.
std::string placeKey(uint32_t id, uint16_t place) {
  std::string key;
  appendNumber(key, id);
  appendNumber(key, place);
  return key;
}
std::string nameKey(std::string name) {
  // This fills the name up with zeros, so "Abel" becomes four letters and six zeros, as a record
  // holds it.
  name.resize(kName.size);
  return name;
}

// "id place name notes", or "none".
std::string rowOf(OpenTable& table, OpenTable::Request request) {
  // The request is a copy, so the callers can leave out the fields, which are the same for all of
  // them.
  request.fields = kFields;
  std::string record(kRecordSize, '\0');
  if (!table.read(request, record.data())) return "none";
  ByteReader bytes(record);
  std::string text = std::to_string(bytes.number<uint32_t>()) + ' ';
  text += std::to_string(bytes.number<uint16_t>()) + ' ';
  // Taken as a C string, the name ends at its first zero, and the zeros that fill it up stay out
  // of the text.
  text += bytes.take(kName.size).data();
  // An empty memo adds nothing, which is why such rows end in a blank, as in "1 0 Abel ".
  return text + ' ' + table.readMemo(bytes.number<uint32_t>());
}

void make(const std::string& path) {
  // PLACE takes eight digits here but only two bytes in the record, so the table can hold numbers
  // that the record can't.
  const NewColumn columns[] = {{"ID", 'N', 8}, {"PLACE", 'N', 8}, {"NAME", 'C', 11}, {"NOTES", 'M', 10}};
  TableWriter::create(path, columns, {.hasMemos = true});
}

}  // namespace

TEST_CASE("Rows are found by keys that each search brings") {
  const TestFolder folder;
  // It has one more column than the record, a deleted row, and an index file that is none.
  writeXBaseTable(folder / "t.dbf", {.columns = "ID N(8,0); PLACE N(8,0); NAME C(11); NOTES M; MORE C(3)",
                                     .rows = {"2|1|Dürr|first|x", "1|0|Abel||x", "2|0|Gone||x",
                                              "2|NULL|Abel|last|x", "3|7|Cruz||x"},
                                     .deletedRows = {2}});
  writeFile(folder / "t.mdx", "no index");
  const std::string memos = folder / "t.dbt";
  OpenTable table(folder / "t.dbf", memos.c_str());

  using enum XbaseSearch;
  // The requests only point to these texts, so they must outlive the reads. The key (2, 2) is in
  // no row and lies between (2, 1) and (3, 7); "Abe" is only the start of a name, and "Z" lies
  // behind all of them.
  const std::string keys[] = {placeKey(2, 0),     placeKey(2, 2), nameKey("Abel"),
                              nameKey("D\xFCrr"), nameKey("Abe"), nameKey("Z")};
  // The reads share one table and its position, so their order matters. By id and place the rows
  // are (1, 0), (2, 0), (2, 1) and (3, 7). The third read stops at (2, 0), so the next ones in the
  // tag give (2, 1), (3, 7) and then none, twice.
  const struct {
    OpenTable::Request request;
    const char* row;
  } reads[] = {
      {{.search = NextInFile, .first = true}, "2 1 Dürr first"},
      {{.search = NextInFile}, "1 0 Abel "},
      {{.search = NextInFile}, "2 0 Abel last"},  // A blank number is 0.
      {{.search = NextInTag, .keyParts = kByPlace}, "2 1 Dürr first"},
      {{.search = NextInTag, .keyParts = kByPlace}, "3 7 Cruz "},
      {{.search = NextInTag, .keyParts = kByPlace}, "none"},
      {{.search = NextInTag, .keyParts = kByPlace}, "none"},
      {{.search = NextInTag, .first = true, .keyParts = kByPlace}, "1 0 Abel "},
      {{.search = Equal, .key = keys[0].data(), .keyParts = kByPlace}, "2 0 Abel last"},
      {{.search = Equal, .key = keys[1].data(), .keyParts = kByPlace}, "none"},
      {{.search = EqualOrGreater, .key = keys[1].data(), .keyParts = kByPlace}, "3 7 Cruz "},
      {{.search = Equal, .key = keys[2].data(), .keyParts = kByName}, "1 0 Abel "},
      {{.search = NextInTag, .keyParts = kByName},
       "2 0 Abel last"},  // Equal keys keep the order of the file.
      {{.search = Equal, .key = keys[3].data(), .keyParts = kByName}, "2 1 Dürr first"},
      {{.search = Equal, .key = keys[4].data(), .keyParts = kByName}, "none"},
      {{.search = EqualOrGreater, .key = keys[5].data(), .keyParts = kByName}, "none"},
  };
  // The table gives its texts in the code page, while the expected ones are UTF-8.
  for (const auto& [request, row] : reads) CHECK(fromCodePage(rowOf(table, request)) == row);
}

TEST_CASE("A text ends at its zero, whatever the row has behind it") {
  const TestFolder folder;
  const std::string path = folder / "t.dbf", memos = folder / "t.dbt";
  writeXBaseTable(path, {"ID N(8,0); PLACE N(8,0); NAME C(11); NOTES M", {"1|1|Abel.Cruz|"}});
  std::string data = readFile(path);
  // The dot is replaced in the file itself, which keeps its length, so the column holds "Abel", a
  // zero and "Cruz".
  data[data.find("Abel.") + 4] = '\0';
  writeFile(path, data);
  OpenTable table(path, memos.c_str());
  const std::string key = nameKey("Abel");
  std::string record(kRecordSize, '\0');
  REQUIRE(
      table.read({.search = XbaseSearch::Equal, .key = key.data(), .keyParts = kByName, .fields = kFields},
                 record.data()));
  // This compares all ten bytes, so a rest of "Cruz" behind the zero would show.
  CHECK(record.substr(kName.offset, kName.size) == key);
}

TEST_CASE("Memos are read in the form of dBASE III and in that of dBASE IV") {
  const TestFolder folder;
  const std::string path = folder / "t.dbf", memos = folder / "t.dbt";
  writeXBaseTable(path, {"ID N(8,0); PLACE N(8,0); NAME C(11); NOTES M", {"1|1|Abel|old"}});
  OpenTable old(path, memos.c_str());
  CHECK(rowOf(old, {.first = true}) == "1 1 Abel old");

  // Blocks of 64 bytes.
  std::string blocks(64, '\0');
  // The header of a dBASE IV memo file keeps the length of its blocks here.
  blocks[20] = 64;
  // The memo starts at byte 64, which is block 1. Its length 0x0B counts the eight bytes before
  // the text too: 8 + 3 = 11. The string needs its own length because of the zeros in it.
  blocks += std::string("\xFF\xFF\x08\0\x0B\0\0\0new", 11);
  writeFile(memos, blocks);
  // The first byte of a table tells its form, and 0x8B stands for dBASE IV with memos. The row and
  // its memo number stay as they were.
  writeFile(path, readFile(path).replace(0, 1, "\x8B"));
  OpenTable newer(path, memos.c_str());
  CHECK(rowOf(newer, {.first = true}) == "1 1 Abel new");
}

TEST_CASE("Other programs read the rows that are added, and so does the table itself") {
  const TestFolder folder;
  const std::string path = folder / "t.dbf", memos = folder / "t.dbt";
  make(path);
  CHECK(xbaseRowsOf(path).empty());
  for (const auto& [id, name, notes] : {std::tuple{4000000, "M\xFCller", "two\nlines"}, {7, "Abel", ""}}) {
    // The table is opened anew for each round, so the second one adds to rows that are already in
    // the file.
    OpenTable table(path, memos.c_str());
    table.putNumber(0, id);
    table.putText(2, name);
    table.putMemo(3, notes);
    table.addRow();
    const std::string key = placeKey(uint32_t(id), 0);
    // The row must be found before anything is flushed. PLACE was not put, so it is blank and
    // reads as 0.
    CHECK(rowOf(table, {.search = XbaseSearch::Equal, .key = key.data(), .keyParts = kByPlace}) ==
          std::to_string(id) + " 0 " + name + " " + notes);
    // Nothing was put since the last row, so this one must be blank and not repeat the values
    // before it.
    table.addRow();
    table.flush();
  }
  CHECK(xbaseRowsOf(path) ==
        "4000000|NULL|Müller|two\nlines\nNULL|NULL||NULL\n7|NULL|Abel|NULL\nNULL|NULL||NULL\n");
}

TEST_CASE("What does not fit a table or a record is refused") {
  const TestFolder folder;
  const std::string path = folder / "t.dbf", memos = folder / "t.dbt";
  make(path);
  OpenTable table(path, memos.c_str());
  // The number has ten digits and the column eight, the text has twelve characters and its column
  // eleven, and the columns end at 3.
  CHECK_THROWS_AS(table.putNumber(0, 4294967295.0), Failure);
  CHECK_THROWS_AS(table.putText(2, "twelve chars"), Failure);
  CHECK_THROWS_AS(table.putText(4, ""), Failure);
  CHECK_THROWS_AS(table.readMemo(9), Failure);
  // This fits the eight digits of the column, so the row is added, but not the two bytes of the
  // record, which end at 65535. Only reading it fails.
  table.putNumber(1, 65536);
  table.addRow();
  CHECK_THROWS_AS(rowOf(table, {.first = true}), Failure);
  // The second attempt must fail like the first, so a failed search by keys may leave nothing
  // behind that passes for an answer.
  for (int attempt = 0; attempt < 2; ++attempt)
    CHECK_THROWS_AS(rowOf(table, {.search = XbaseSearch::NextInTag, .first = true, .keyParts = kByPlace}),
                    Failure);

  CHECK_THROWS_AS(OpenTable(path, (folder / "none.dbt").c_str()), Failure);
  CHECK_THROWS_AS(OpenTable(folder / "none.dbf", nullptr), Failure);
  writeFile(path, "no table");
  CHECK_THROWS_AS(OpenTable(path, nullptr), Failure);
  // A table without the other columns of the record can be opened, and is refused only when a row
  // is read.
  writeXBaseTable(path, {"ID N(8,0)", {"1"}});
  OpenTable narrow(path, nullptr);
  CHECK_THROWS_AS(rowOf(narrow, {.first = true}), Failure);
}
