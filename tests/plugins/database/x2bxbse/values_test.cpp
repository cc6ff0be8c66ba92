/*
 * Writes small xBase tables into a test folder, opens them through the driver and compares the
 * records it gives with expected text. In that text bars part the values, a line feed ends a
 * record, and a failure appears as its code and message. Odd files are made by patching bytes of a
 * table just written, at offsets that hold for its layout, and the table is then opened again so
 * that the driver meets the new bytes. Where a file changes during a read, the change is made in
 * onBegin or onRecord, which run between two calls of the driver.
 */
#include <filesystem>
#include <thread>

#include "plugins/database/x2bxbse/xbase_fixture.h"

using namespace vr;

namespace {

// In a table of one column of dBASE III, the first value lies here.
constexpr size_t kOnlyColumnValueAt = 32 + 32 + 1 + 1;
// The header's byte that names the language driver, and with it the code page of the texts.
constexpr size_t kLanguageByteAt = 29;

}  // namespace

TEST_CASE_FIXTURE(XBaseTest, "Every type of every dialect gives the values that another reader gives") {
  const std::string longMemo = std::string(2000, 'm') + "\r\nEnde é";
  const XBaseTable tables[] = {
      {.columns = "NAME C(12); N N(10,2); F F(12,4); D D; L L; M M",
       .rows = {"Zoë Müller|0.29|-1234.5678|2024-02-29|true|Grüße", "gone|1|1|2000-01-01|true|gone",
                "  indented|-0.01|0|1899-12-30|false|" + longMemo, "NULL|NULL|NULL|NULL|NULL|NULL"},
       .deletedRows = {1}},
      {.columns = "NAME C(8); BIG N(15,0); M M; G G; P P",
       .rows = {"Ørsted|123456789012345|" + longMemo + "|001AFF|89504E47", "x|0|short|NULL|00"},
       .dialect = "fp",
       .codePage = "cp865"},
      {.columns = "I I; Y Y; B B; T T; M M; G G; NAME C(10)",
       .rows = {"-2147483646|-12.3456|0.1|2024-02-29 23:59:59|Привет|00|мир", "7|0.29|1e-07|NULL|NULL|NULL|"},
       .dialect = "vfp",
       .codePage = "cp1251"},
      {.columns = "NAME C(10); M M", .rows = {"表ソ|日本語"}, .codePage = "cp932"},
      {.columns = "UNIT C(4)", .rows = {"µg/ß"}, .codePage = "cp437"},
      {.columns = "ID N(3,0)"},
  };
  for (const XBaseTable& table : tables) {
    CAPTURE(table.columns);
    // The first table and the last leave code page and dialect at their defaults and so share one
    // file name. The first has been closed by then, as its handle ends with its turn of the loop.
    const std::string file = folder / (table.codePage + table.dialect + ".dbf");
    writeXBaseTable(file, table);
    OpenedXBaseTable opened(*driver, file);
    CHECK(opened.read() == xbaseRowsOf(file));
    uint32_t count = 0;
    CHECK(driver->NRecurringRecordsToRead(opened.handle, count) == 0);
    // Deleted rows are neither given nor counted: the first table has four rows, one of them
    // deleted, and the count is 3.
    CHECK(count == table.rows.size() - table.deletedRows.size());
  }
}

TEST_CASE_FIXTURE(XBaseTest, "Columns are described by their types, and timestamps by the user's option") {
  writeXBaseTable(path, {"C C(10); N N(8,2); I I; Y Y; M M; G G; BYTES M binary; T T", {}, "vfp"});
  using enum FieldType;
  const std::pair<int16_t, FieldType> timestamps[] = {{0, String}, {1, Date}, {2, DateTime}};
  for (const auto& [option, timestamp] : timestamps) {
    GetDatabaseOptions().ConvertDateTimeOption = option;
    // The opened table is a temporary that closes its file at the end of this statement. The
    // copied description outlives it.
    const TableDescription table = open().table;
    std::vector<FieldType> types;
    for (const FieldDescription& field : table.fields) types.push_back(field.type);
    CHECK(types == std::vector{String, Number, Int32s, Currency, PersistentMemo, Blob, Blob, timestamp});
    CHECK(table.name == "t");
    // Ten characters may take three bytes each in UTF-8, and one more byte ends the text: 3 * 10 +
    // 1 = 31.
    CHECK(table.fields[0].length == 31);
  }
}

TEST_CASE_FIXTURE(XBaseTest, "The bits of Visual FoxPro make values null") {
  // The third row has an empty text in a column that may be null. It must come back empty, not as
  // NULL, since blanks alone do not make a value null.
  writeXBaseTable(path, {"I I null; C C(3) null; N N(3,0)", {"NULL|a|1", "0|NULL|2", "5||3"}, "vfp"});
  CHECK(open().read() == "NULL|a|1\n0|NULL|2\n5||3\n");
}

TEST_CASE_FIXTURE(XBaseTest, "What other programs write into numbers and dates is read, or named as wrong") {
  const std::string misfit = "28813 The value \"";
  // dBASE fills a column with asterisks when a number is too wide for it, so they read as null, as
  // zero bytes do. A failure stands in place of the record, hence no line feed after its text. The
  // date 20230229 has the right form, but 2023 is no leap year.
  const struct {
    std::string column;
    std::vector<std::pair<std::string, std::string>> values;
  } columns[] = {
      {"N N(8,2)",
       {{"    1,50", "1.5\n"},
        {"********", "NULL\n"},
        {std::string(8, '\0'), "NULL\n"},
        {"     -.5", "-0.5\n"},
        {" 1.5E+03", "1500\n"},
        {"  twelve", misfit + "twelve\" does not fit the type of the column \"N\"."}}},
      {"D D",
       {{"00000000", "NULL\n"},
        {"20230229", misfit + "20230229\" does not fit the type of the column \"D\"."}}},
      {"L L", {{"y", "true\n"}, {"N", "false\n"}, {"?", "NULL\n"}}},
  };
  for (const auto& [column, values] : columns) {
    writeXBaseTable(path, {column, {"NULL"}});
    for (const auto& [bytes, records] : values) {
      // The bytes are as long as the column is wide, 8 for N(8,2) and D and 1 for L. They
      // therefore cover the value patched in before them and leave the rest of the file alone.
      patch(path, kOnlyColumnValueAt, bytes);
      CHECK(open().read() == records);
    }
  }
}

TEST_CASE_FIXTURE(XBaseTest, "Without a code page in the header, the DOS options choose one") {
  writeXBaseTable(path, {.columns = "C C(1); M M", .rows = {"ä|ä"}, .codePage = "cp437"});
  // The header still names cp437 here, so the option must make no difference.
  GetDatabaseOptions().DOSString = false;
  CHECK(open().read() == "ä|ä\n");
  patch(path, kLanguageByteAt, {"", 1});
  // The letter ä is the byte 84 in hexadecimal, which Windows code page 1252 shows as „. DOSString
  // decides for the text column and DOSMemo for the memo, so only the first value changes here,
  // and only the second once both options are turned round.
  CHECK(open().read() == "„|ä\n");
  GetDatabaseOptions().DOSString = true;
  GetDatabaseOptions().DOSMemo = false;
  CHECK(open().read() == "ä|„\n");

  // A report that knows a column by its name under one option finds it under the other, too.
  patch(path, 32, "\x8E");
  // The patched byte is the first of the column's name, right behind the 32 bytes of the header.
  // 8E in hexadecimal is Ä in the DOS code page and Ž in the Windows one, so names follow
  // DOSString as text values do.
  const TableDescription stored = open().table;
  CHECK(stored.fields[0].name == "Ä");
  GetDatabaseOptions().DOSString = false;
  OpenedXBaseTable opened = open();
  CHECK(opened.table.fields[0].name == "Ž");
  // The stored description says Ä while the file, under the option now in force, says Ž. The read
  // has to match the two all the same.
  opened.table = stored;
  CHECK(opened.read() == "„|„\n");
}

TEST_CASE_FIXTURE(XBaseTest, "Memos of dBASE IV have a length, and their file may be named in capitals") {
  writeXBaseTable(path, {"M M", {"one", "two"}});
  // A first byte of 8B marks a table of dBASE IV with memos.
  patch(path, 0, "\x8B");
  std::string memos(2 * 1024, '\0');
  // The bytes 00 04 are 1024 in little-endian order, the length of a block, so the memos start at
  // 1024 and 2048. The length in a memo counts its own 8 bytes of header: 0B is 8 + 3 for the
  // first text, and 0C is 8 + 4 for "last". The byte 1A, which ends a memo of dBASE III, is thus
  // ordinary text here.
  memos.replace(20, 2, bytesOfHex("00 04"));
  memos.replace(1024, 11,
                bytesOfHex("FF FF 08 00 0B 00 00 00") +
                    "a\x1A"
                    "b");
  std::filesystem::remove(folder / "t.dbt");
  writeFile(folder / "T.DBT", memos + bytesOfHex("FF FF 08 00 0C 00 00 00") + "last");
  CHECK(open().read() ==
        "a\x1A"
        "b\nlast\n");

  // This length reaches far beyond the end of the file. The first memo is whole, so its record
  // still comes before the failure.
  writeFile(folder / "T.DBT", memos + bytesOfHex("FF FF 08 00 FF FF FF 7F"));
  CHECK(open().read() ==
        "a\x1A"
        "b\n28805 The file \"T.DBT\" is damaged.");
  std::filesystem::remove(folder / "T.DBT");
  CHECK(open().read() == "28803 The memo file of the table \"t.dbf\" is missing.");
}

TEST_CASE_FIXTURE(XBaseTest, "Tables whose names differ in letter case only have memos of their own") {
  writeXBaseTable(path, {"M M", {"of t.dbf"}});
  writeXBaseTable(folder / "other.dbf", {"M M", {"of t.DBF"}});
  std::filesystem::rename(folder / "other.dbf", folder / "t.DBF");
  std::filesystem::rename(folder / "other.dbt", folder / "t.DBT");
  // Each table has to find the memo file whose extension is written like its own. A search that
  // ignored letter case could give either text for both.
  CHECK(open().read() == "of t.dbf\n");
  CHECK(OpenedXBaseTable(*driver, folder / "t.DBF").read() == "of t.DBF\n");
}

TEST_CASE_FIXTURE(XBaseTest, "Lines that an editor of memos has broken end as others do, in any code page") {
  // In cp437 and cp850 the ì of "così" is itself the byte 8D. The bytes 8D 8D 0A must therefore
  // give the letter and one line end, neither losing the letter nor doubling the break.
  const struct {
    const char *codePage, *memo, *lineEnd, *shown;
  } cases[] = {
      {"cp437", "così#fan tutte", "\x8D\n", "così\r\nfan tutte"},
      {"cp850", "così#fan tutte", "\x8D\n", "così\r\nfan tutte"},
      {"cp1252", "così#fan tutte", "\x8D\n", "così\r\nfan tutte"},
      // Where a line feed ends each line alone, the same byte before it is a letter.
      {"cp866", "ПЛАН#НОВ#", "\n", "ПЛАН\nНОВ\n"},
  };
  for (const auto& [codePage, memo, lineEnd, shown] : cases) {
    CAPTURE(std::string(codePage));
    writeXBaseTable(path, {.columns = "M M", .rows = {memo}, .codePage = codePage});
    std::string memos = readFile(folder / "t.dbt");
    // The marks are replaced in the finished memo file because a line end is given as raw bytes,
    // not as text to be encoded. No replacement contains a mark, so the search comes to an end.
    for (size_t at; (at = memos.find('#')) != memos.npos;) memos.replace(at, 1, lineEnd);
    writeFile(folder / "t.dbt", memos);
    CHECK(open().read().starts_with(shown));
  }
}

TEST_CASE_FIXTURE(XBaseTest, "Fields are found by name and read as the report has stored them") {
  writeXBaseTable(path, {"ID N(5,0); NAME C(8); NOTE M; DAY D", {"12|Zoë|text|2024-02-29", "13|Al|x|NULL"}});
  OpenedXBaseTable opened = open();
  // Indexes refer to fields by their position in the description, so those of the file would point
  // to the wrong ones in the list below.
  opened.indexes = {};
  // Order, letter case and types differ from those of the file, and two columns are asked for
  // twice. Each value takes the type of its field: the date gets midnight as its time, and the
  // memo becomes a text.
  opened.table.fields = {{"day", FieldType::DateTime, 8}, {"Note", FieldType::String, 20},
                         {"name", FieldType::String, 5},  {"name", FieldType::PersistentMemo, 4},
                         {"id", FieldType::Int32s, 4},    {"id", FieldType::String, 9}};
  CHECK(opened.read() == "2024-02-29 00:00:00|text|Zoë|Zoë|12|12\nNULL|x|Al|Al|13|13\n");

  opened.table.fields = {{"PRICE", FieldType::Number, 8}};
  CHECK(opened.read() == "28813 The table \"t.dbf\" has no column \"PRICE\".");
  // A Number is a double in the record and needs 8 bytes, so a field of 4 is refused.
  opened.table.fields = {{"ID", FieldType::Number, 4}};
  CHECK(opened.read().starts_with("28813 The field \"ID\" cannot be read"));
}

TEST_CASE_FIXTURE(XBaseTest, "A text that has outgrown its field is no shorter one") {
  // "Zoë" takes 4 bytes in UTF-8, two of them for ë, while a field of length 4 keeps 3 besides the
  // byte that ends the text.
  const std::string refusal =
      "28813 The column \"NAME\" has a text of 4 bytes, and the report keeps only 3. Verify the database";
  writeXBaseTable(path, {"NAME C(8)", {"Al", "Zoë"}});
  OpenedXBaseTable opened = open();
  for (const bool inOrder : {false, true}) {
    opened.table.fields = {{.name = "NAME", .type = FieldType::String, .length = 4, .keyLength = 4}};
    opened.indexes.chosen = {};
    // In the order of an index the failure comes before any record. In the order of the file, "Al"
    // has been given by then.
    if (inOrder) opened.indexes.chosen = {0};
    CHECK(opened.read().starts_with((inOrder ? "" : "Al\n") + refusal));
  }
  writeXBaseTable(path, {"NAME M", {"Al", "Zoë"}});
  OpenedXBaseTable memos = open();
  memos.table.fields = {{"NAME", FieldType::String, 4}};
  CHECK(memos.read().starts_with("Al\n" + refusal));
}

TEST_CASE_FIXTURE(XBaseTest, "Two columns of one name keep their own values") {
  // The second column's description follows the header and the first description, 32 bytes each,
  // and begins with the name.
  constexpr size_t kSecondNameAt = 32 + 32;
  writeXBaseTable(path, {"A N(1,0); B N(1,0)", {"1|2"}});
  patch(path, kSecondNameAt, "A");
  OpenedXBaseTable opened = open();
  CHECK(opened.table.fields.at(1).name == "A_2");
  CHECK(opened.read() == "1|2\n");
}

TEST_CASE_FIXTURE(XBaseTest,
                  "Blanks that fill a column's name are no part of it, though a report may keep them") {
  writeXBaseTable(path, {"ID N(1,0)", {"7"}});
  patch(path, 32, "ID       ");
  OpenedXBaseTable opened = open();
  CHECK(opened.table.fields.at(0).name == "ID");
  opened.table.fields[0].name = "ID       ";
  CHECK(opened.read() == "7\n");
}

TEST_CASE_FIXTURE(XBaseTest, "A memo's reference differs from row to row, and outlasts its row") {
  writeXBaseTable(path, {"M M", {"one", "two"}});
  OpenedXBaseTable opened = open();
  // The driver is called directly here, so the field must be placed in the record by hand, which
  // placeFields does for read().
  opened.table.fields[0].inRecord = true;
  REQUIRE(driver->InitDataFileForReading(opened.handle, opened.table, nullptr, {}) == 0);
  std::array<std::byte, 8> slots[2] = {};
  for (auto& slot : slots) {
    DriverFlag isNull = 0;
    bool got = false;
    REQUIRE(driver->ReadNextRecurringRecord(opened.handle, {slot.data(), &isNull}, got, opened.skipped) == 0);
  }
  CHECK(slots[0] != slots[1]);
  std::string text;
  // The second row has been read by now, and the reference copied from the first must still lead
  // to the first memo.
  CHECK(driver->FetchPersistentMemoField(opened.handle, slots[0].data(), FieldType::PersistentMemo, text) ==
        0);
  CHECK(text == "one");
}

TEST_CASE_FIXTURE(XBaseTest, "A read keeps its memo file, and finds what others add to it meanwhile") {
  constexpr size_t kBlock = 512, kRowLength = 1 + 10;
  writeXBaseTable(path, {"M M", {"one", "two"}});
  OpenedXBaseTable opened = open();
  opened.onBegin = [&] {
    std::string memos = readFile(folder / "t.dbt");
    // The new memo starts at a whole block beyond the old end. A file of 1536 bytes, for example,
    // would have 3 blocks, so the memo would get block 4 at byte 2048, with zeros in the gap.
    const size_t block = memos.size() / kBlock + 1;
    memos.resize(block * kBlock);
    writeFile(folder / "t.dbt", memos + "two, and more\x1A\x1A");
    // A row is its deletion mark and ten digits of a block number, so the second reference lies 11
    // bytes behind the first, at 77.
    patch(path, kOnlyColumnValueAt + kRowLength, formatPadded(int(block), /*zeros=*/false, 10));
    // Then somebody puts new files into the place of both.
    writeFile(folder / "new", std::string(memos.size() + kBlock, 'x'));
    // Renaming puts another file under the name but leaves one that is already open as it was. The
    // newcomer is long enough to hold the new block, so opening it by name would give a text of x
    // instead of a failure.
    std::filesystem::rename(folder / "new", folder / "t.dbt");
  };
  CHECK(opened.read() == "one\ntwo, and more\n");
}

// A viewer may want the later pages long after the first.
TEST_CASE_FIXTURE(XBaseTest, "A read goes on with its own rows when another table is copied over the file") {
  writeXBaseTable(path, {"C C(5)", {"a", "b", "c", "d"}});
  // Rows of both tables take 6 bytes, 1 + 5 and 1 + 3 + 2, so their length does not tell them
  // apart. The other table has one more column description before its rows and one more row.
  writeXBaseTable(folder / "other.dbf", {"X C(3); C C(2)", {"x|1", "x|2", "x|3", "x|4", "x|5"}});
  OpenedXBaseTable opened = open();
  opened.onRecord = [&](size_t count) {
    if (count == 2) writeFile(path, readFile(folder / "other.dbf"));
  };
  CHECK(opened.read() == "a\nb\nc\nd\n");
}

TEST_CASE_FIXTURE(XBaseTest, "Rows are looked up as they were when the read rested") {
  writeXBaseTable(path, {"K C(1); C C(5)", {"1|a", "2|b"}});
  writeXBaseTable(folder / "other.dbf", {"X C(3); K C(1); C C(2)", {"x|2|1", "x|1|2"}});
  OpenedXBaseTable opened = open();
  opened.indexes.chosen = {0};
  opened.onBegin = [&] {
    // The read must be told that it rests before the file changes, as the lookup afterwards has to
    // work on the old rows. The other table has rows of the same length, with the key in another
    // place.
    CHECK(driver->KeepForLater(opened.handle) == 0);
    writeFile(path, readFile(folder / "other.dbf"));
  };
  CHECK(opened.lookUp({"2"}) == "2|b\n");
}

TEST_CASE_FIXTURE(XBaseTest,
                  "The rows of a read that rests keep their memos when others are copied over the files") {
  writeXBaseTable(path, {"M M", {"a", "b", "c", "d"}});
  writeXBaseTable(folder / "other.dbf", {"M M", {"w", "x", "y", "z"}});
  OpenedXBaseTable opened = open();
  opened.onRecord = [&](size_t count) {
    if (count != 2) return;
    // Both tables have the same layout, so a read that went back to the files would give y and z
    // without any failure.
    CHECK(driver->KeepForLater(opened.handle) == 0);
    for (const char* extension : {".dbf", ".dbt"})
      writeFile(folder / ("t" + std::string(extension)),
                readFile(folder / ("other" + std::string(extension))));
  };
  CHECK(opened.read() == "a\nb\nc\nd\n");
}

TEST_CASE_FIXTURE(XBaseTest,
                  "A file that is missing, foreign or cut short never looks like the end of the data") {
  OpenedDataFile opened;
  CHECK(xbaseFailureText(driver->OpenDataFileIfRecognized(path, {}, opened)) ==
        "28803 The file \"t.dbf\" cannot be opened.");
  CHECK_FALSE(std::filesystem::exists(path));

  // The last of these begins with 3, the first byte of a dBASE III table, so that byte alone must
  // not be enough. Being foreign is no error: the table opens without one and the handle stays 0.
  for (const std::string& foreign :
       {std::string(), "SQLite format 3" + std::string(200, '\0'), std::string(200, 3)}) {
    writeFile(path, foreign);
    CHECK(open().handle == 0);
  }

  writeXBaseTable(path, {"C C(5)", {"a", "b", "c"}});
  OpenedXBaseTable whileOpen = open();
  // Rows take 6 bytes and start at 65, so the second lies from 71 to 76. The file now ends at 73,
  // in the middle of it.
  std::filesystem::resize_file(path, kOnlyColumnValueAt + 7);
  CHECK(whileOpen.read() == "a\n28805 The file \"t.dbf\" is damaged.");
  CHECK(driver->OpenDataFileIfRecognized(path, {}, opened) == error::fileIntegrityError);
}

TEST_CASE_FIXTURE(XBaseTest, "Four threads read one table at once") {
  XBaseTable table{"ID N(6,0); NAME C(100); M M"};
  for (int id = 0; id < 3000; ++id) table.rows.push_back(std::to_string(id) + "|é|" + std::to_string(-id));
  writeXBaseTable(path, table);
  std::vector<std::unique_ptr<OpenedXBaseTable>> tables;
  std::string records[4];
  {
    // Leaving this block joins the threads, so the records are complete before they are compared.
    // The tables are opened before the first thread starts, because the vector may move its
    // elements while it grows.
    std::vector<std::jthread> threads;
    for (size_t i = 0; i < std::size(records); ++i)
      tables.push_back(std::make_unique<OpenedXBaseTable>(*driver, path));
    for (size_t i = 0; i < std::size(records); ++i)
      threads.emplace_back([&, i] { records[i] = tables[i]->read(); });
  }
  const std::string expected = xbaseRowsOf(path);
  for (const std::string& read : records) CHECK(read == expected);
}
