/*
 * Creates an empty table with its companion files, and later appends rows and memos to such a
 * table. The whole header is worked out from the column list and written at once. A writer opened
 * afterwards takes the row count, the start of the rows and the row length from that header, so it
 * needs no column list. Adding rows raises the count in memory only; flush brings the end mark,
 * the count and the version byte into the file, so it has to follow the last added row.
 */
#include "plugins/database/common/xbase/table_writer.h"

#include <algorithm>

#include "framework/base/date.h"
#include "framework/base/path.h"
#include "platform/ole/byte_reader.h"
#include "plugins/database/common/xbase/index_file.h"
#include "plugins/database/common/xbase/table_header.h"

namespace vr::xbase {
namespace {

// Two versions of tables, and the language byte of code page 1252.
constexpr char kWithoutMemos = 0x03, kWithMemos = char(0x83), kWesternLanguage = 0x03;
constexpr size_t kFirstYear = 1900;

// Stores the low byte first: 321 becomes 65, 1. Higher bits are dropped, so a number of 32 bits
// takes two calls.
void putWord(std::string& header, size_t at, size_t number) {
  header[at] = char(number);
  header[at + 1] = char(number >> 8);
}

std::string headerOf(const std::string& path, std::span<const NewColumn> columns, TableWriter::Form form) {
  // The 1 is the byte for the deletion mark. Columns of widths 10 and 8 give rows of 19 bytes;
  // their descriptions end at 96, and the first row begins at 97, behind the end byte.
  size_t rowLength = 1;
  for (const NewColumn& column : columns) rowLength += column.width;
  const size_t columnsEnd = kTableHeadSize + kColumnSize * columns.size();
  if (columns.empty() || std::max(rowLength, columnsEnd + 1) > UINT16_MAX)
    throw Failure(DriverCode::NotSupported, textId::sqlBadRequest, {path});

  const CalendarDate today = QMGetLocalDate();
  std::string header(columnsEnd, '\0');
  header[0] = form.hasMemos ? kWithMemos : kWithoutMemos;
  header[kDateAt] = char(today.year - kFirstYear);
  header[kDateAt + 1] = char(today.month);
  header[kDateAt + 2] = char(today.day);
  putWord(header, kFirstRowAt, columnsEnd + 1);
  putWord(header, kRowLengthAt, rowLength);
  putWord(header, kTableNoteAt, form.note);
  header[kLanguageAt] = kWesternLanguage;
  for (size_t at = kTableHeadSize; const NewColumn& column : columns) {
    // Copies ten bytes at most, so the eleventh keeps the zero of the fill and ends the name.
    column.name.copy(&header[at], kColumnNameSize - 1);
    header[at + kLetterAt] = column.letter;
    header[at + kWidthAt] = char(column.width);
    header[at + kDecimalsAt] = char(column.decimals);
    putWord(header, at + kColumnNoteAt, column.note);
    putWord(header, at + kColumnNoteAt + 2, column.note >> 16);
    at += kColumnSize;
  }
  return header + kEndOfColumns;
}

std::string besidePath(const std::string& path, std::string_view extension) {
  PathParts parts = QMSplitPath(path);
  parts.extension = extension;
  return QMMakePath(parts);
}

}  // namespace

// The number stands at the right, behind blanks. The largest block, 4294967295, has just ten
// digits, so the count of blanks cannot fall below zero.
std::string memoNumber(uint32_t block) {
  const std::string digits = std::to_string(block);
  return std::string(kMemoNumberWidth - digits.size(), ' ') + digits;
}

void TableWriter::create(const std::string& path, std::span<const NewColumn> columns, Form form) {
  const std::string header = headerOf(path, columns, form), memoPath = besidePath(path, ".dbt");
  // Otherwise the memos of a replaced table would stay beside a new one that has none.
  if (fileExists(memoPath)) removeFile(memoPath);
  CFile(path, CFile::modeCreate | CFile::modeWrite | CFile::shareDenyNone)
      .Write(header.data(), header.size());
  createIndexFile(besidePath(path, ".mdx"));
  if (form.hasMemos) MemoWriter{memoPath};
}

TableWriter::TableWriter(std::string path)
    : path_(std::move(path)), rows_(path_, CFile::modeReadWrite | CFile::shareDenyNone) {
  const std::string head = SourceFile(path_).read(0, kTableHeadSize);
  if (head[0] != kWithoutMemos && head[0] != kWithMemos)
    throw Failure(DriverCode::NotSupported, textId::xbaseCannotOpen, {path_});
  rowCount_ = littleEndianAt<uint32_t>(head, kRowCountAt);
  firstRow_ = littleEndianAt<uint16_t>(head, kFirstRowAt);
  rowLength_ = littleEndianAt<uint16_t>(head, kRowLengthAt);
}

uint32_t TableWriter::addMemo(std::string_view bytes) {
  if (!memos_) memos_.emplace(besidePath(path_, ".dbt"));
  return memos_->add(bytes);
}

// Takes rowLength bytes whatever the size of the view, so the row must have at least that many.
// The offset is computed in 64 bits, as the product can exceed 32.
void TableWriter::addRow(std::string_view row) {
  rows_.Seek(int64_t(firstRow_ + uint64_t(rowCount_) * rowLength_), CFile::begin);
  rows_.Write(row.data(), rowLength_);
  ++rowCount_;
}

// The mark stands where the next row will go, so a later addRow overwrites it and needs another
// flush.
void TableWriter::flush() {
  rows_.Seek(int64_t(firstRow_ + uint64_t(rowCount_) * rowLength_), CFile::begin);
  rows_.Write(&kEndOfRows, 1);
  rows_.Seek(kRowCountAt, CFile::begin);
  rows_.Write(&rowCount_, sizeof rowCount_);
  // Without a memo from this writer, the version byte stays as create has set it.
  if (!memos_) return;
  rows_.Seek(0, CFile::begin);
  rows_.Write(&kWithMemos, 1);
  memos_->flush();
}

}  // namespace vr::xbase
