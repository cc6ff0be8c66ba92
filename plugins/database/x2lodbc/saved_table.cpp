/*
 * Keeps rows in an xBase file and hands them back as records of a fixed length. The same fields
 * have two layouts, one in a record and one in a row of the file, and both are settled when a
 * table is made or opened. Appending fills a cell's slot in the record first and then the text of
 * its column; reading goes the way back. Writer, reader and memo reader are opened when they are
 * first needed, and the reader is replaced once it knows fewer rows than were appended.
 * Disconnecting flushes the writer and closes all three.
 */
#include "plugins/database/x2lodbc/saved_table.h"

#include <algorithm>

#include "database/drivers/kept_types_api.h"
#include "framework/base/text.h"
#include "platform/base/text.h"
#include "plugins/database/common/cells/field_values.h"

namespace vr::info {
namespace {

using xbase::kMemoNumberWidth;
using xbase::memoNumber;

constexpr uint16_t kOwnTable = 'V' | 'R' << 8;
constexpr char kMemoFollows = 0x1A;
constexpr uint16_t kMostTextWidth = 254;
// The low byte of the note is the type and the upper half the length, so this is the first bit
// that is free between them.
constexpr uint32_t kIsWhole = 1 << 8;  // in a column's note

// What the slot of a memo holds: its first block, and this for a blob.
using MemoReference = uint32_t;
// The top bit tells the two kinds of memo apart, so block numbers must stay below it. Block 5 of a
// blob becomes 0x80000005, and newMemo() takes the bit off again.
constexpr MemoReference kIsBlob = 1u << 31;

MemoReference referenceTo(uint32_t block, FieldType type) {
  return type == FieldType::Blob ? block | kIsBlob : block;
}

struct ColumnForm {
  FieldType type;
  char letter;
  uint16_t width;        // 0: that of the text
  uint8_t decimals = 0;  // Other programs take a number without any for an integer.
};
// Times and date-times are written as texts, because the format has no types for them. Fields of types that
// are missing here are refused.
constexpr ColumnForm kColumnForms[] = {
    {FieldType::Int8s, 'N', 11},
    {FieldType::Int8u, 'N', 11},
    {FieldType::Int16s, 'N', 11},
    {FieldType::Int16u, 'N', 11},
    {FieldType::Int32s, 'N', 11},
    {FieldType::Int32u, 'N', 11},
    {FieldType::Number, 'N', 25, 2},
    {FieldType::Currency, 'N', 25, 2},
    {FieldType::Boolean, 'L', 1},
    {FieldType::Date, 'D', 8},
    {FieldType::Time, 'C', 8},
    {FieldType::DateTime, 'C', 19},
    {FieldType::String, 'C', 0},
    {FieldType::PersistentMemo, 'M', kMemoNumberWidth},
    {FieldType::Blob, 'M', kMemoNumberWidth},
};

// Both layouts ask for the form of each field behind the first, so a type without one is refused
// before a file is made.
const ColumnForm& formOf(const SavedField& field) {
  const auto* form = std::ranges::find(kColumnForms, field.type, &ColumnForm::type);
  if (form == std::end(kColumnForms)) throw Failure(DriverCode::Failed, textId::sqlBadField, {field.name});
  return *form;
}

bool isMemo(FieldType type) {
  return type == FieldType::PersistentMemo || type == FieldType::Blob;
}

// What a field takes of a record, and its column of a row.
uint16_t lengthOf(const SavedField& field) {
  return isMemo(field.type) ? sizeof(MemoReference) : field.length;
}
// The mark of UTF-8 takes three bytes, so a text of length 20 gets 23 and still fits when it needs
// the mark. One of length 300 gets only 254, and what is longer goes to the memo file.
uint16_t widthOf(const SavedField& field) {
  if (const uint16_t width = formOf(field).width) return width;
  const size_t textWidth = std::min<size_t>(field.length + kByteOrderMark.size(), kMostTextWidth);
  // A column of texts has room at least for the number of a memo and the byte before it.
  return uint16_t(std::max<size_t>(textWidth, kMemoNumberWidth + 1));
}

// The first field is the record's number, which stands in no row.
bool haveRoom(std::span<const SavedField> fields) {
  // A row begins with the byte that marks it as deleted. The sums are of size_t so that they
  // cannot wrap before they are compared.
  size_t record = fields[0].length, row = 1;
  for (const SavedField& field : fields.subspan(1)) {
    record += lengthOf(field);
    row += widthOf(field);
  }
  // Offsets and lengths are kept in 16 bits, in the record as well as in the row.
  return std::max(record, row) <= UINT16_MAX;
}

// A query may have more texts than a record has room for. The longest become memos, from the last one.
void makeRoom(std::vector<SavedField>& fields) {
  // Fields that are no texts count as 0, so they are not chosen.
  const auto textLength = [](const SavedField& field) {
    return field.type == FieldType::String ? field.length : 0;
  };
  // Each pass turns one text into a memo, so the loop ends. If no text is left and there is still
  // no room, layOutFields() throws.
  while (!haveRoom(fields)) {
    // max_element keeps the first of equals, and on the way back from the end that is the last
    // field. Of two texts of length 300, the later one goes first.
    const auto longest = std::max_element(
        fields.rbegin(), fields.rend(),
        [&](const SavedField& one, const SavedField& other) { return textLength(one) < textLength(other); });
    if (!textLength(*longest)) return;
    longest->type = FieldType::PersistentMemo;
  }
}

std::string encodedText(std::string_view text) {
  std::string bytes = toCodePage(text);
  // The code page is taken only if the text comes back from it unchanged. Otherwise the text stays
  // UTF-8, and the mark tells decodedText() so.
  if (fromCodePage(bytes) != text) bytes = std::string(kByteOrderMark) + std::string(text);
  // A row is filled up with blanks. Without the 0 behind it, a blank that belongs to the text
  // would be cut off as filling.
  if (text.ends_with(' ')) bytes += '\0';
  return bytes;
}

std::string decodedText(std::string_view bytes) {
  const size_t end = bytes.find('\0');
  // Without a 0, the filling ends the text. Where there is nothing but blanks, npos + 1 wraps to 0
  // and the text is empty.
  bytes = bytes.substr(0, end != bytes.npos ? end : bytes.find_last_not_of(' ') + 1);
  if (dropBeginning(bytes, kByteOrderMark)) return repairText(bytes);
  return fromCodePage(bytes);
}

}  // namespace

// A memo needs no writer, because its slot holds only a reference.
bool canHold(FieldType type, uint16_t length) {
  return isMemo(type) || cells::fieldWriter(type, length);
}

// The folder must be there already, directly in the one for temporary files; the table itself need
// not be. A name with a slash, or one of dots that means a folder itself, is refused.
std::string SavedTable::pathOf(std::string_view name) {
  const std::string text(name);
  const std::string folder = temporaryFolder() + "/" + text;
  if (text.empty() || text.find('/') != text.npos || text == "." || text == ".." || !fileStatus(folder) ||
      !fileStatus(folder)->isFolder)
    throw Failure(DriverCode::FileNotFound, textId::xbaseCannotOpen, {text});
  return folder + "/" + text + ".dbf";
}

SavedTable::SavedTable(std::string path, std::vector<SavedField> fields) : path_(std::move(path)) {
  restart(std::move(fields));
}

// The files are closed first, because they are about to be replaced. Room must be made before the
// layout, since a text that becomes a memo changes its length and its width. The layout in turn
// comes before the columns, which take their widths from it.
void SavedTable::restart(std::vector<SavedField> fields) {
  disconnect();
  fields_ = {{kNumberField, FieldType::Int32u, sizeof(uint32_t)}};
  std::ranges::move(fields, std::back_inserter(fields_));
  makeRoom(fields_);
  places_.clear();
  layOutFields();
  count_ = 0;
  isOwn_ = true;
  std::vector<xbase::NewColumn> columns;
  for (size_t i = 1; i < fields_.size(); ++i) {
    const SavedField& field = fields_[i];
    // The type must fit into a byte, as the constructor that opens a table reads no more of it. A
    // text of length 20 has 20 << 16 in its note, plus its type.
    columns.push_back({toCodePage(field.name), formOf(field).letter, places_[i].width, formOf(field).decimals,
                       uint32_t(field.type) | (field.isWhole ? kIsWhole : 0) | uint32_t(field.length) << 16});
  }
  xbase::TableWriter::create(path_, columns, {.note = kOwnTable});
}

// In a table of the library the notes give back the fields as they were. Elsewhere the type comes
// from the column, and the length has to be worked out.
SavedTable::SavedTable(std::string path) : path_(std::move(path)) {
  xbase::Table& table = reader();
  count_ = table.rowCount();
  const auto& columns = table.columns();
  const xbase::SourceFile file(path_);
  isOwn_ = table.note() == kOwnTable;
  fields_.push_back({kNumberField, FieldType::Int32u, sizeof(uint32_t)});
  for (size_t i = 0; i < columns.size(); ++i) {
    SavedField& field = fields_.emplace_back(SavedField{columns[i].name, columns[i].type});
    if (isOwn_) {
      field.type = FieldType(uint8_t(columns[i].note));
      field.length = uint16_t(columns[i].note >> 16);
      field.isWhole = columns[i].note & kIsWhole;
      // The note and the column must agree on whether there is a memo, or a block number would be
      // read as a value.
      if (columns[i].isInMemoFile() != isMemo(field.type)) file.failAsDamaged();
    } else {
      // A byte of a code page can become several in UTF-8, so a text gets room for the longest
      // case, up to INT16_MAX.
      field.length =
          field.type == FieldType::String
              ? uint16_t(std::min<size_t>(columns[i].width * xbase::kMostBytesPerCodePageByte + 1, INT16_MAX))
              : std::max<uint16_t>(FixedSizeOf(field.type), sizeof(MemoReference));
    }
    if (!canHold(field.type, field.length)) file.failAsDamaged();
  }
  // The columns are given by the file, so no text is made a memo here. A table that is too wide is
  // refused.
  layOutFields();
}

SavedTable::~SavedTable() {
  try {
    disconnect();
  } catch (...) {
    // Whoever needs the rows has read them, or disconnects first and hears of it.
  }
}

// In a record the values lie one behind the other. In a row they do too, but without the record's number, and
// behind the byte that marks a deleted row.
void SavedTable::layOutFields() {
  // This check comes first because the sums below are of 16 bits.
  if (!haveRoom(fields_)) throw Failure(DriverCode::NotSupported, textId::sqlBadRequest, {kNumberField});
  uint16_t record = 0, row = 1;
  for (SavedField& field : fields_) {
    // A memo gets the length of its reference here, whatever it had before.
    field.length = lengthOf(field);
    field.offset = record;
    // The record's number gets a place too, so that places and fields share their positions, but
    // it takes nothing of the row. With a text of length 20 and a date behind it, the text stands
    // at 1 with width 23, the date at 24, and the row has 32 bytes.
    places_.push_back({row, widthOf(field)});
    record += field.length;
    if (&field != fields_.data()) row += places_.back().width;
  }
  recordLength_ = record;
  rowLength_ = row;
  lastRecord_.resize(recordLength_);
  lastNulls_.resize(fields_.size());
  misfits_.assign(fields_.size(), {});
}

// ---- Appending

xbase::TableWriter& SavedTable::writer() {
  return writer_ ? *writer_ : writer_.emplace(path_);
}

// Answers the first block of the memo, which is what rows and records keep.
uint32_t SavedTable::writeMemo(std::string_view bytes) {
  // The reader knows only the memos of before. It opens the file again when it is needed.
  memoReader_.reset();
  return writer().addMemo(bytes);
}

// Makes the text that stands in the column. One that cannot stand there goes to the memo file, and
// the column gets the memo's number.
std::string SavedTable::columnText(const Cell& cell, size_t field) {
  cells::CellTextRoom room;
  std::string text(cells::textOf(cell, room));
  switch (fields_[field].type) {
    case FieldType::Boolean: return cell.integer ? "T" : "F";
    case FieldType::Date:  // "2001-03-05" without its separators. A sign remains, for which there is no room.
      // Counting from the end works for years of any length. "2001-03-05" loses the character at
      // 7, then the one at 4, and "20010305" remains.
      text.erase(text.size() - 3, 1);
      text.erase(text.size() - 5, 1);
      return text;
    case FieldType::String: break;
    default: return text;
  }
  const std::string encoded = encodedText(text);
  // It must fit, decode to the same text, and not begin with a byte that savedText() takes for a
  // null or a memo. An empty text leaves the column blank.
  const bool comesBack = encoded.size() <= places_[field].width && decodedText(encoded) == text &&
                         (encoded.empty() || (encoded[0] != kMemoFollows && encoded[0] != '\0'));
  // The memo gets the text as it is, not encoded, because savedText() gives it back without
  // decoding.
  return comesBack ? encoded : kMemoFollows + memoNumber(writeMemo(text));
}

// A report that does not use the column never asks for the message.
void SavedTable::noteMisfit(size_t position, const Cell& cell) {
  const SavedField& field = fields_[position];
  // Only the first misfit of a field is kept. append() counts the row after this, so the number is
  // count_ + 1.
  if (misfits_[position].record) return;
  try {
    cells::failOnMisfit(field.name, cell, field.type, field.length);
  } catch (const Failure&) {
    misfits_[position] = {count_ + 1, std::current_exception()};
  }
}

void SavedTable::refuseMisfit(size_t field) const {
  if (misfits_[field].record) std::rethrow_exception(misfits_[field].failure);
}

// The record that is built here stays in memory, where read() finds it as long as the writer is
// open.
void SavedTable::append(const Cell* row) {
  row_.assign(rowLength_, ' ');
  // Nulls and short texts leave part of a slot untouched, where bytes of the row before would
  // remain.
  std::ranges::fill(lastRecord_, std::byte());
  const uint32_t number = count_ + 1;
  std::memcpy(lastRecord_.data(), &number, sizeof number);
  for (size_t i = 1; i < fields_.size(); ++i) {
    const SavedField& field = fields_[i];
    const Cell& cell = *row++;
    char* slot = reinterpret_cast<char*>(lastRecord_.data()) + field.offset;
    cells::Written written = cells::Written::Null;
    std::string text;
    if (cell.kind != CellKind::Null && isMemo(field.type)) {
      cells::CellTextRoom room;
      const uint32_t block = writeMemo(cells::textOf(cell, room));
      const MemoReference reference = referenceTo(block, field.type);
      std::memcpy(slot, &reference, sizeof reference);
      text = memoNumber(block);
      written = cells::Written::Value;
    } else if (cell.kind != CellKind::Null) {
      const auto writer = field.isNarrowed ? cells::wholeFieldWriter : cells::fieldWriter;
      written = writer(field.type, field.length)(cell, slot, field.length);
      // The text is made from the slot and not from the cell, so that a value that was cut is the
      // same in the file and in the record.
      if (written == cells::Written::Value)
        text = columnText(cells::fieldValue(field.type, slot, field.length), i);
    }
    // A value can fit the record and still be too wide for its column. It then counts as a misfit
    // too.
    if (written == cells::Written::Misfit || text.size() > places_[i].width) {
      noteMisfit(i, cell);
      written = cells::Written::Misfit;
      text.clear();
    }
    lastNulls_[i] = written == cells::Written::Misfit ? info_lib_entry::kMisfit
                                                      : DriverFlag(written == cells::Written::Null);
    // Blanks would be read back as an empty text, so a null needs its own byte. A misfit is
    // written as a null as well.
    if (lastNulls_[i] && field.type == FieldType::String) text = std::string(1, '\0');
    std::ranges::copy(text, row_.begin() + places_[i].offset);
  }
  writer().addRow(row_);
  ++count_;
}

void SavedTable::disconnect() {
  reader_.reset();
  memoReader_.reset();
  if (writer_) writer_->flush();
  writer_.reset();
}

// ---- Reading

xbase::Table& SavedTable::reader() {
  // Rows appended since the reader was opened are unknown to it. They are flushed first, so that
  // the new reader finds them in the file.
  if (reader_ && reader_->rowCount() >= count_) return *reader_;
  if (writer_) writer_->flush();
  reader_ = xbase::Table::open(xbase::SourceFile(path_));
  if (!reader_) xbase::SourceFile(path_).failAsDamaged();
  return *reader_;
}

std::string SavedTable::readBlocks(uint32_t block) {
  if (!memoReader_) {
    auto file = xbase::SourceFile::beside(path_, ".dbt");
    if (!file) throw Failure(DriverCode::FileNotFound, textId::xbaseNoMemoFile, {path_});
    memoReader_.emplace(std::move(*file), isOwn_ ? xbase::MemoFormat::DBase3 : reader().memoFormat());
  }
  return memoReader_->read(block);
}

// The flag of the slot must be 0, since the slot of a null is all zeros and refers to no memo.
// Texts of other programs' tables are in a code page and are decoded.
char* SavedTable::newMemo(const std::byte* slot) {
  const auto reference = valueAs<MemoReference>(slot);
  const std::string memo = readBlocks(reference & ~kIsBlob);
  if (reference & kIsBlob) return newDriverMemo(memo, FieldType::Blob);
  return newDriverMemo(isOwn_ ? memo : fromCodePage(memo), FieldType::PersistentMemo);
}

// Nothing is a null.
std::optional<std::string> SavedTable::savedText(std::string_view bytes) {
  if (bytes[0] == '\0') return {};
  if (bytes[0] != kMemoFollows) return decodedText(bytes);
  // The view has no 0 at its end, which strtoul needs, so the digits are copied.
  return readBlocks(uint32_t(std::strtoul(std::string(bytes.substr(1)).c_str(), nullptr, 10)));
}

// read() must have called reader() before, because reader_ is used here as it is. The record's
// number has no column, so the columns are one position behind the fields.
void SavedTable::readField(size_t position, const char* row, std::byte* record, DriverFlag& isNull) {
  const SavedField& field = fields_[position];
  const xbase::Column& column = reader_->columns()[position - 1];
  const std::string_view bytes(row + column.offset, column.width);
  char* slot = reinterpret_cast<char*>(record) + field.offset;
  // Set first, so that every early return below leaves a null.
  isNull = 1;
  if (isMemo(field.type)) {
    const Cell block = column.read(bytes);
    if (block.kind != CellKind::Decimal) return;
    const MemoReference reference = referenceTo(uint32_t(block.integer), field.type);
    std::memcpy(slot, &reference, sizeof reference);
    isNull = 0;
    return;
  }
  std::optional<std::string> text;
  const bool isOwnText = isOwn_ && field.type == FieldType::String;
  if (isOwnText) text = savedText(bytes);
  const Cell cell = !isOwnText ? reader_->cell(row, column) : text ? Cell::text(*text) : Cell();
  if (cell.kind == CellKind::Null) return;
  const cells::Written written = cells::fieldWriter(field.type, field.length)(cell, slot, field.length);
  // A misfit ends the reading with a failure, while append() only takes note of it.
  if (written == cells::Written::Misfit) cells::failOnMisfit(field.name, cell);
  isNull = written == cells::Written::Null;
}

// The record needs recordLength() bytes, and there must be a flag for each field. Numbers begin
// with 1.
bool SavedTable::read(uint32_t number, std::byte* record, DriverFlag* nulls) {
  if (number == 0 || number > count_) return false;
  // This spares a flush and a new reader for each row when rows are appended and read in turn.
  if (writer_ && number == count_) {
    std::ranges::copy(lastRecord_, record);
    std::ranges::copy(lastNulls_, nulls);
    return true;
  }
  const char* const row = reader().row(number - 1);
  std::fill_n(record, recordLength_, std::byte());
  std::memcpy(record, &number, sizeof number);
  nulls[0] = 0;
  for (size_t i = 1; i < fields_.size(); ++i) {
    readField(i, row, record, nulls[i]);
    // What did not fit lies there as a null. Whoever uses the field comes no further than to the first one.
    if (nulls[i] && misfits_[i].record && number >= misfits_[i].record) nulls[i] = info_lib_entry::kMisfit;
  }
  return true;
}

}  // namespace vr::info
