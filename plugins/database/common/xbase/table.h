// A table of dBASE III, dBASE IV or FoxPro.
//
//   header    32 bytes   0: version, 1: date (year since 1900, month, day), 4: rows (4 bytes), 8: where
//                        the first row begins (2), 10: the bytes of a row (2), 15: 1 when it is encrypted,
//                        16: the writer's note (2; see table_writer.h), 29: language (see code_page.h)
//   columns   32 bytes   0: name (11 bytes), 11: letter (see column.h), 16: width, 17: decimals, 18: flags,
//             each       20: the writer's note (4); the byte 0D follows the last one
//   rows                 a "*" when the row is deleted, else a blank; then the values
//
// Numbers are little-endian. Only Visual FoxPro has the flags: 2 says that a column can be null, 4 that it is
// binary. Its hidden column of letter "0" has a bit for each column that can be null, lowest first.
#pragma once
#include <vector>

#include "platform/system/names.h"
#include "plugins/database/common/xbase/code_page.h"
#include "plugins/database/common/xbase/column.h"
#include "plugins/database/common/xbase/memo_file.h"
#include "plugins/database/common/xbase/table_header.h"

namespace vr::xbase {

// How a table stores its texts. Where its header names no code page, the options choose 437 instead of 1252.
struct TextOptions {
  bool dosStrings = true, dosMemos = true;
};

class Table {
 public:
  // Answers null for a file that is no such table. A table that lacks some of its rows is damaged. Without
  // `memos`, the memo file is sought beside the table when memos are expected, or the first one is read.
  static std::unique_ptr<Table> open(SourceFile, TextOptions = {}, std::optional<SourceFile> memos = {});

  const std::string& path() const { return file_.path(); }
  // Columns of types that cannot be read are left out. Some programs fill the names with blanks, which don't
  // count. Those that cut names to ten letters can give two columns the same one; the later of them gets "_"
  // and its number behind it.
  const std::vector<Column>& columns() const { return columns_; }
  // By the name that a report has stored, perhaps under other options. Null when there is none.
  const Column* findColumn(std::string_view name) const;
  const TextDecoder& decoder() const { return strings_; }

  uint16_t note() const { return note_; }  // Of the program that has written it; see table_writer.h.
  MemoFormat memoFormat() const;

  uint32_t rowCount() const { return rowCount_; }  // Deleted rows count.
  uint32_t countLiveRows();

  // The bytes of a row below rowCount. They stay until the next call.
  const char* row(uint32_t number) {
    // For a row before the held ones the difference wraps around, and is too large as well.
    if (number - firstHeld_ >= heldCount_) hold(number);
    return held_.data() + size_t(number - firstHeld_) * rowLength_;
  }
  // The head may count more rows than were written. Where these end, the file has a mark instead of a row.
  static bool isLive(const char* row) { return *row != '*' && *row != kEndOfRows; }
  // Opens the memo file, if there is one. Whoever replaces the table's files later does not change its memos.
  void expectMemos();
  // Keeps all rows in memory if they are few enough. They may be asked for in any order, and long after
  // another program has written the file anew.
  void keepRows();
  // The same with the memos that are expected. A subreport, which is read to its end for each record, spares
  // itself that.
  void keepAll();

  // A value of a row. A text is UTF-8; it and the bytes of a memo stay until the next call.
  Cell cell(const char* row, const Column& column) {
    Cell cell = rawCell(row, column);  // It is changed in its place, as to copy a new cell is slow.
    if (column.isInMemoFile())
      cell = memoCell(cell, column);
    else if (cell.kind == CellKind::Text)
      cell.bytes = strings_.decode(cell.bytes, text_);
    return cell;
  }
  // Does not read the memo file.
  static bool isNull(const char* row, const Column& column) {
    return rawCell(row, column).kind == CellKind::Null;
  }

 private:
  Table(SourceFile, std::string_view header, TextOptions);
  bool readColumns(std::string_view header, TextOptions);
  void hold(uint32_t number);
  void holdRows(uint32_t first, size_t mostBytes);
  static Cell rawCell(const char* row, const Column& column) {
    return row[column.nullOffset] & column.nullMask ? Cell()
                                                    : column.read({row + column.offset, column.width});
  }
  Cell memoCell(const Cell& raw, const Column&);
  MemoFile& memoFile();

  SourceFile file_;
  const uint8_t version_;
  const uint32_t rowCount_;
  const uint16_t firstRowOffset_, rowLength_, note_;
  const TextDecoder strings_, memoTexts_;
  std::vector<Column> columns_;
  std::optional<SourceFile> givenMemos_;
  std::optional<MemoFile> memos_;
  std::optional<uint32_t> liveRows_;

  std::vector<char> held_;  // Rows that follow each other.
  uint32_t firstHeld_ = 0, heldCount_ = 0;
  std::string memo_, text_;
};

// The element of that name. Where none has it exactly, letter case does not count. Null when there is none.
template <class Named>
const Named* findByName(const std::vector<Named>& list, std::string_view name) {
  const Named* found = nullptr;
  for (const Named& element : list) {
    if (element.name == name) return &element;
    if (!found && equalNames(element.name, name)) found = &element;
  }
  return found;
}

}  // namespace vr::xbase
