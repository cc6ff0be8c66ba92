// The rows of a query, kept as an xBase table that any program can read.
//
// It is one of dBASE III, though a memo with the byte 1A is written as in dBASE IV.
//
// The files lie in the private folder of their query, whose name they have: "~vrA1b2C3/~vrA1b2C3.dbf" in the
// folder for temporary files. Beside the table lie an index file without an index, and when there is a need a
// memo file.
//
//   header   its note is "VR" when the library has written the table
//   columns  the low half of a column's note is then the field's type, with 256 where it holds whole numbers,
//            and the other half its length in a record
//
// In such a table, texts are of code page 1252 or begin with the mark of UTF-8. A text whose first byte is 0
// is null; behind a blank at the end of a text stands a 0. One that would not come back as it was, such as a
// long one, lies in the memo file: its column has the byte 1A, then the number of the memo.
#pragma once

#include <exception>

#include "database/drivers/info_lib_api.h"
#include "plugins/database/common/xbase/table.h"
#include "plugins/database/common/xbase/table_writer.h"

namespace vr::info {

using cells::Cell;
using cells::CellKind;
using cells::Failure;

struct SavedField {
  std::string name;
  FieldType type = FieldType::String;
  uint16_t length = 0, offset = 0;  // In a record.
  bool isWhole = false;             // The column holds nothing but whole numbers.
  bool isNarrowed = false;          // A text that is too long does not fit. Elsewhere it is cut.
  bool isUnseen = false;            // Only values could tell the type, and there are none.
};

bool canHold(FieldType, uint16_t length);  // Whether a table can have such a field.

// Every call throws Failure, or CFileException.
class SavedTable {
 public:
  // The first field is the record's number, and stands in no column.
  static constexpr char kNumberField[] = "Record";

  static std::string pathOf(std::string_view name);  // Refuses a name that leads out of the folder.

  // Makes an empty table in the place of what is there.
  SavedTable(std::string path, std::vector<SavedField> fields);
  explicit SavedTable(std::string path);  // Opens one that is there.
  ~SavedTable();

  const std::vector<SavedField>& fields() const { return fields_; }
  uint16_t recordLength() const { return recordLength_; }
  uint32_t count() const { return count_; }

  // Makes the table anew, with these fields behind the first.
  void restart(std::vector<SavedField> fields);
  void clear() { restart({fields_.begin() + 1, fields_.end()}); }
  // The row has a cell for each field but the first. A value that does not fit is lost, and its flag in the
  // record tells it (kept_types_api.h).
  void append(const Cell* row);
  // Answers false behind the last record.
  bool read(uint32_t number, std::byte* record, DriverFlag* nulls);
  void refuseMisfit(size_t field) const;  // Throws what is wrong with the field's first one.
  char* newMemo(const std::byte* slot);   // What a slot of a record refers to, as newDriverMemo makes it.

  // Closes the files, with all rows in them. Reading or appending opens them again.
  void disconnect();

 private:
  struct ColumnPlace {
    uint16_t offset = 0, width = 0;
  };
  struct Misfit {
    uint32_t record = 0;  // the first that has one; 0 when there is none
    std::exception_ptr failure;
  };

  void layOutFields();
  xbase::TableWriter& writer();
  uint32_t writeMemo(std::string_view bytes);
  std::string readBlocks(uint32_t firstBlock);
  std::string columnText(const Cell&, size_t field);
  xbase::Table& reader();
  void readField(size_t field, const char* row, std::byte* record, DriverFlag& isNull);
  void noteMisfit(size_t field, const Cell&);
  std::optional<std::string> savedText(std::string_view bytes);

  const std::string path_;
  std::vector<SavedField> fields_;
  std::vector<ColumnPlace> places_;
  std::vector<Misfit> misfits_;
  uint16_t recordLength_ = 0, rowLength_ = 1;
  uint32_t count_ = 0;
  bool isOwn_ = true;  // The library has written it.

  // The writer, which exists while rows are appended.
  std::optional<xbase::TableWriter> writer_;
  std::string row_;
  // The last record that was appended, which is what is mostly read next.
  std::vector<std::byte> lastRecord_;
  std::vector<DriverFlag> lastNulls_;

  std::unique_ptr<xbase::Table> reader_;
  std::optional<xbase::MemoFile> memoReader_;
};

}  // namespace vr::info
