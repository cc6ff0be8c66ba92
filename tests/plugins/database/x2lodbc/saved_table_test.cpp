/*
 * Puts rows of all kinds of fields into a SavedTable and compares what comes back, as one text for
 * each record. The rows are read while others are still being added, and again from a table that
 * is opened from its files alone. Further tests bring in days that the format can't write, damage
 * the files byte by byte, and ask for paths by names that must be refused.
 */
#include "plugins/database/x2lodbc/saved_table.h"

#include <doctest/doctest.h>

#include "database/drivers/description_api.h"
#include "database/drivers/kept_types_api.h"
#include "framework/base/date.h"
#include "plugins/database/common/cells/field_values.h"
#include "support/folder.h"

using namespace vr;
using namespace vr::info;

namespace {

const std::vector<SavedField> kFields = {
    {"id", FieldType::Int32s, 4},     {"price", FieldType::Currency, 8},
    {"paid", FieldType::Boolean, 2},  {"day", FieldType::Date, 4},
    {"at", FieldType::Time, 4},       {"moment", FieldType::DateTime, 8},
    {"name", FieldType::String, 401}, {"story", FieldType::PersistentMemo, 4},
    {"picture", FieldType::Blob, 4}};

using Row = std::vector<Cell>;

// This is longer than the 254 characters that a text column of dBASE takes, yet it fits the 401
// bytes of the field.
const std::string kLong(390, 'x');
// The byte 0x1A ends a memo in dBASE III files, and the zero would end a C string, hence the
// length of 3.
const std::string kBlob("\x1A\0\x1A", 3);

std::vector<Row> sampleRows() {
  const int32_t day = QMDateToDayNumber(2001, 3, 5);
  const Row nulls(kFields.size());
  // The price is 29 with two decimals, so 0.29, and the times are in microseconds, so
  // 3,600,000,000 is one o'clock. The blank behind "Dürr" must survive, although dBASE fills its
  // texts up with blanks.
  Row first = {Cell::decimal(-7),   Cell::decimal(29, 2),      Cell::boolean(true),
               Cell::date(day),     Cell::time(3'600'000'000), Cell::timestamp(day, 1'000'000),
               Cell::text("Dürr "), Cell::text("Łuk"),         Cell::blob(kBlob)};
  Row second = first;
  second[6] = Cell::text(kLong);
  second[7] = Cell::text(kLong);
  Row third = nulls;
  // An empty text is not a null and must come back as one.
  third[6] = Cell::text("");
  Row fourth = first;
  fourth[6] = Cell::text("\x1A   Łuk");
  return {first, nulls, second, third, fourth};
}

// The fields of a record as texts, with "-" for a null.
std::string recordText(SavedTable& table, uint32_t number) {
  // The additional element keeps both vectors from being empty when a damaged table gives a length
  // or a count of 0.
  std::vector<std::byte> record(table.recordLength() + 1);
  std::vector<DriverFlag> nulls(table.fields().size() + 1);
  if (!table.read(number, record.data(), nulls.data())) return "none";
  std::string text;
  for (size_t i = 0; i < table.fields().size(); ++i) {
    const SavedField& field = table.fields()[i];
    text += '|';
    if (nulls[i]) {
      text += '-';
    } else if (cells::fieldWriter(field.type, field.length)) {
      cells::CellTextRoom room;
      const char* slot = reinterpret_cast<const char*>(record.data()) + field.offset;
      text += cells::textOf(cells::fieldValue(field.type, slot, field.length), room);
    } else {
      // The memo belongs to the caller, so it is freed once its text is copied. The bytes of a
      // blob are no text, and a word stands for them.
      char* memo = table.newMemo(&record[field.offset]);
      text += field.type == FieldType::Blob ? "blob" : memo;
      freeDriverText(&memo);
    }
  }
  return text;
}

struct Expected {
  uint32_t number;
  std::string text;
};
const std::string kSame = "|-7|0.29|true|2001-03-05|01:00:00|2001-03-05 00:00:01|";
// Each text starts with the row number that the table puts before its own fields. The texts are
// built from kSame and kLong, so they must stay below them: constants of one file are initialised
// from top to bottom.
const Expected kExpected[] = {{1, "|1" + kSame + "Dürr |Łuk|blob"},
                              {2, "|2|-|-|-|-|-|-|-|-|-"},
                              {3, "|3" + kSame + kLong + "|" + kLong + "|blob"},
                              {4, "|4|-|-|-|-|-|-||-|-"},
                              {5, "|5" + kSame + "\x1A   Łuk|Łuk|blob"},
                              {6, "none"}};

}  // namespace

TEST_CASE("Rows come back as they were, while they are added and when the table is opened again") {
  const TestFolder folder;
  const std::string path = folder / "rows.dbf";
  {
    SavedTable table(path, kFields);
    CHECK(recordText(table, 1) == "none");
    for (const Row& row : sampleRows()) {
      table.append(row.data());
      CHECK(recordText(table, table.count()) == kExpected[table.count() - 1].text);
      // Going back to the first row after each new one shows that reading doesn't disturb the
      // place where rows are added.
      CHECK(recordText(table, 1) == kExpected[0].text);
      // The remaining rows are added and read after this, so the table must go on by itself.
      if (table.count() == 2) table.disconnect();
    }
  }
  // Without fields the table must take their types and lengths from its files.
  SavedTable table(path);
  CHECK(table.count() == 5);
  for (const Expected& expected : kExpected) CHECK(recordText(table, expected.number) == expected.text);

  table.restart({kFields[0]});
  CHECK(table.count() == 0);
  // Four bytes of the row number and four of the id.
  CHECK(table.recordLength() == 8);
}

TEST_CASE("A day for which the table has no digits is refused, not changed") {
  const TestFolder folder;
  SavedTable table(folder / "rows.dbf", {{"day", FieldType::Date, 4}});
  const auto append = [&](int year) {
    const Cell day = Cell::date(QMDateToDayNumber(year, 3, 15));
    table.append(&day);
  };
  // The format writes a day as eight digits, four of them for the year, so 44 becomes 0044, while
  // -44 and 10000 have no such form.
  append(44);
  append(9999);
  CHECK(recordText(table, 1) == "|1|0044-03-15");
  for (const int year : {-44, 10000}) {
    CAPTURE(year);
    table.clear();
    append(44);
    CHECK_NOTHROW(table.refuseMisfit(1));
    append(year);
    CHECK_THROWS_AS(table.refuseMisfit(1), Failure);
    // A misfit doesn't stop the rows behind it, and only its own row is marked.
    append(45);
    std::vector<std::byte> record(table.recordLength());
    for (const auto& [number, flag] : {std::pair(1, 0), {2, int(info_lib_entry::kMisfit)}, {3, 0}}) {
      // The first flag belongs to the row number, the second to the day.
      DriverFlag nulls[2] = {};
      CHECK(table.read(uint32_t(number), record.data(), nulls));
      CHECK(nulls[1] == flag);
    }
  }
}

TEST_CASE("A damaged table gives wrong rows or an error, and no more") {
  const TestFolder folder;
  const std::string path = folder / "rows.dbf";
  {
    SavedTable table(path, kFields);
    for (const Row& row : sampleRows()) table.append(row.data());
  }
  const std::string whole = readFile(path), memos = readFile(folder / "rows.dbt");
  const auto readAll = [&] {
    // An exception is a good end here. What the test looks for is a crash or a read outside of
    // memory.
    try {
      SavedTable table(path);
      // A damaged count may be huge, so nine rows are enough.
      for (uint32_t i = 1; i <= std::min<uint32_t>(table.count(), 9); ++i) recordText(table, i);
    } catch (const std::exception&) {
    }
  };
  for (size_t at = 0; at < std::min<size_t>(whole.size(), 1500); ++at) {
    std::string damaged = whole;
    // Odd places have all their bits turned over, even ones only two, which leaves values that
    // look more likely.
    damaged[at] ^= char(at % 2 ? 0xFF : 0x11);
    writeFile(path, damaged);
    readAll();
    if (at % 50 != 0) continue;
    writeFile(path, whole.substr(0, at));
    readAll();
  }
  // The table must be whole again, so that only the memos are damaged from here on.
  writeFile(path, whole);
  for (size_t at = 0; at < memos.size(); at += 101) {
    writeFile(folder / "rows.dbt", memos.substr(0, at));
    readAll();
  }
}

TEST_CASE("The name of a set never leads out of its folder") {
  for (const char* name : {"", ".", "..", "../etc", "/etc", "nothing-of-this-name"})
    CHECK_THROWS_AS(SavedTable::pathOf(name), Failure);
}
