/*
 * Opens an xBase table, works out its columns from the header, and then serves rows and memos on
 * demand. Rows pass through one buffer, held_, which holdRows fills with a run of neighbouring
 * rows; firstHeld_ and heldCount_ say which. The checks made while opening are what the later
 * arithmetic on offsets and row lengths relies on. The memo file is looked for and opened only
 * when it is needed, and moves from givenMemos_ to memos_ at the first memo read.
 */
#include "plugins/database/common/xbase/table.h"

#include <algorithm>
#include <utility>

namespace vr::xbase {
namespace {

constexpr uint8_t kCanBeNull = 2, kIsBinary = 4;
constexpr char kNullFlagsLetter = '0';
constexpr uint32_t kDosCodePage = 437, kWindowsCodePage = 1252;

constexpr size_t kBytesReadAhead = 128 << 10, kMostBytesHeld = 16 << 20;

struct TableVersion {
  uint8_t byte;
  MemoFormat memos;
  bool hasColumnFlags = false;
};
constexpr TableVersion kTableVersions[] = {
    {0x03, MemoFormat::DBase3},
    {0x83, MemoFormat::DBase3},
    {0x43, MemoFormat::DBase4},
    {0x63, MemoFormat::DBase4},
    {0x7B, MemoFormat::DBase4},
    {0x8B, MemoFormat::DBase4},
    {0xCB, MemoFormat::DBase4},
    {0xF5, MemoFormat::FoxPro},
    {0xFB, MemoFormat::FoxPro},
    {.byte = 0x30, .memos = MemoFormat::FoxPro, .hasColumnFlags = true},
    {.byte = 0x31, .memos = MemoFormat::FoxPro, .hasColumnFlags = true},
    {.byte = 0x32, .memos = MemoFormat::FoxPro, .hasColumnFlags = true},
};

const TableVersion* findTableVersion(uint8_t byte) {
  const auto* found = std::ranges::find(kTableVersions, byte, &TableVersion::byte);
  return found == std::end(kTableVersions) ? nullptr : found;
}

// The option for DOS counts only when the header's language byte names no code page.
uint32_t codePageOfTable(std::string_view header, bool dos) {
  return codePageOfLanguage(uint8_t(header[kLanguageAt])).value_or(dos ? kDosCodePage : kWindowsCodePage);
}

// The 32 bytes of each column; none when the header does not end as it should.
std::vector<std::string_view> columnEntries(std::string_view header) {
  std::vector<std::string_view> entries;
  for (size_t at = kTableHeadSize; at < header.size(); at += kColumnSize) {
    if (header[at] == kEndOfColumns) return entries;
    // The last piece may be shorter than an entry, but then the loop ends without having met the
    // mark and everything is dropped. So callers get whole entries only. They are views into the
    // header, which must outlive them.
    entries.push_back(header.substr(at, kColumnSize));
  }
  return {};
}

// Some programs make a text wider than 255 bytes by taking its decimals for the high byte of the width.
uint16_t widthOfColumn(std::string_view entry, bool hasWideTexts) {
  // The low byte comes first: a width byte of 44 with decimals of 1 makes 1 * 256 + 44 = 300.
  const bool isWide = hasWideTexts && entry[kLetterAt] == 'C';
  return isWide ? littleEndianAt<uint16_t>(entry, kWidthAt) : uint8_t(entry[kWidthAt]);
}

size_t lengthOfRow(const std::vector<std::string_view>& entries, bool hasWideTexts) {
  // The 1 is the deletion mark in front of the columns, which is also why offsets begin at 1 in
  // readColumns.
  size_t length = 1;
  for (std::string_view entry : entries) length += widthOfColumn(entry, hasWideTexts);
  return length;
}

}  // namespace

std::unique_ptr<Table> Table::open(SourceFile file, TextOptions options, std::optional<SourceFile> memos) {
  const std::string head = file.readUpTo(0, kTableHeadSize);
  // Null means that this is not a table of a known kind, while damage and encryption throw. Hence
  // the columns are read before either of these is tested.
  if (head.size() < kTableHeadSize || !findTableVersion(uint8_t(head[0]))) return nullptr;
  const std::string header = file.readUpTo(0, littleEndianAt<uint16_t>(head, kFirstRowAt));
  std::unique_ptr<Table> table(new Table(std::move(file), head, options));
  if (!table->readColumns(header, options)) return nullptr;

  if (head[kEncryptedAt] == 1) throw Failure(DriverCode::Failed, textId::xbaseEncrypted, {table->path()});
  // The product needs 64 bits: 100000 rows of 50000 bytes are 5000000000 bytes, more than 32 bits
  // can hold.
  if (table->file_.size() < table->firstRowOffset_ + uint64_t(table->rowCount_) * table->rowLength_)
    table->file_.failAsDamaged();
  table->givenMemos_ = std::move(memos);
  return table;
}

Table::Table(SourceFile file, std::string_view header, TextOptions options)
    : file_(std::move(file)),
      version_(uint8_t(header[0])),
      rowCount_(littleEndianAt<uint32_t>(header, kRowCountAt)),
      firstRowOffset_(littleEndianAt<uint16_t>(header, kFirstRowAt)),
      rowLength_(littleEndianAt<uint16_t>(header, kRowLengthAt)),
      note_(littleEndianAt<uint16_t>(header, kTableNoteAt)),
      strings_(codePageOfTable(header, options.dosStrings)),
      memoTexts_(codePageOfTable(header, options.dosMemos)) {}

bool Table::readColumns(std::string_view header, TextOptions options) {
  const std::vector<std::string_view> entries = columnEntries(header);
  // The length of a row in the header tells whether this table has such wide texts.
  const bool hasWideTexts = lengthOfRow(entries, /*hasWideTexts=*/true) == rowLength_;
  // A row may be longer than its columns, but not shorter. As there is at least one column,
  // rowLength_ cannot be 0 from here on, and holdRows may divide by it. The 16 bits of offset are
  // enough too, since the sum stays within rowLength_.
  if (entries.empty() || lengthOfRow(entries, hasWideTexts) > rowLength_) return false;

  // If the language byte names a code page, both decoders use the same one, and otherName is
  // cleared below as equal.
  const TextDecoder otherStrings(codePageOfTable(header, !options.dosStrings));
  const bool hasFlags = findTableVersion(version_)->hasColumnFlags;
  std::vector<std::pair<size_t, size_t>> nullBits;  // The position of a column, and its bit.
  size_t bitCount = 0;
  Column nullFlags;
  uint16_t offset = 1;
  for (std::string_view entry : entries) {
    const char letter = entry[kLetterAt];
    const uint8_t flags = hasFlags ? uint8_t(entry[kColumnFlagsAt]) : 0;
    const std::string_view name = cells::withoutBlanks(textAt(entry, 0, kColumnNameSize));
    Column column{.name = std::string(strings_.decode(name, text_)),
                  .otherName = std::string(otherStrings.decode(name, text_)),
                  .offset = offset,
                  .width = widthOfColumn(entry, hasWideTexts),
                  .decimals = letter == 'C' ? uint8_t(0) : uint8_t(entry[kDecimalsAt]),
                  .note = littleEndianAt<uint32_t>(entry, kColumnNoteAt)};
    // Columns of a type that cannot be read still take their place in the row, so the offset moves
    // on for them as well.
    offset += column.width;
    if (column.otherName == column.name) column.otherName.clear();
    // A second "A" that follows one readable column becomes "A_2". If that is taken too, the name
    // grows again until it is unique.
    while (std::ranges::count(columns_, column.name, &Column::name))
      column.name += '_' + std::to_string(columns_.size() + 1);
    if (letter == kNullFlagsLetter) nullFlags = column;
    // A column of varying length has one more bit, which says whether the value fills it.
    if (letter == 'V' || letter == 'Q') ++bitCount;

    const bool isReadable = setColumnType(column, letter);
    if (isReadable && column.isInMemoFile() && (flags & kIsBinary)) column.type = FieldType::Blob;
    // A column's null bit comes after its bit for varying length. If a nullable C is followed by a
    // nullable V, the C has bit 0 for null, and the V has bit 1 for its length and bit 2 for null.
    // Unreadable columns use up their bits too, or those of later columns would shift.
    if (isReadable && (flags & kCanBeNull)) nullBits.emplace_back(columns_.size(), bitCount);
    if (flags & kCanBeNull) ++bitCount;
    if (isReadable) columns_.push_back(std::move(column));
  }

  // This waits for the end of the loop because the column of flags may stand after those it
  // describes. Bit 10 lies in its second byte, with the mask 4. The bits only grow, so the first
  // one beyond the column's width ends the work.
  for (const auto& [position, bit] : nullBits) {
    if (bit / 8 >= nullFlags.width) break;
    columns_[position].nullOffset = uint16_t(nullFlags.offset + bit / 8);
    columns_[position].nullMask = uint8_t(1 << bit % 8);
  }
  return true;
}

const Column* Table::findColumn(std::string_view name) const {
  name = cells::withoutBlanks(name);
  if (const Column* found = findByName(columns_, name)) return found;
  const auto other = std::ranges::find(columns_, name, &Column::otherName);
  // Most columns may have an empty otherName, so an empty name would find one of them by mistake.
  return other == columns_.end() || name.empty() ? nullptr : &*other;
}

MemoFormat Table::memoFormat() const {
  return findTableVersion(version_)->memos;
}

uint32_t Table::countLiveRows() {
  if (!liveRows_) {
    uint32_t count = 0;
    // Going through the rows in order lets hold read ahead. The count is kept, so later calls do
    // not read the table again.
    for (uint32_t number = 0; number < rowCount_; ++number) count += isLive(row(number));
    liveRows_ = count;
  }
  return *liveRows_;
}

void Table::keepRows() {
  // A table without rows fails the first test, as it must: holdRows needs first to be below
  // rowCount_, or its clamp would have an upper bound below 1.
  if (heldCount_ < rowCount_ && uint64_t(rowCount_) * rowLength_ <= kMostBytesHeld)
    holdRows(0, kMostBytesHeld);
}

void Table::keepAll() {
  keepRows();
  // Memos are held only when all the rows are. Their file is in givenMemos_ until the first memo
  // is read, and in memos_ after that.
  if (heldCount_ < rowCount_) return;
  if (givenMemos_) givenMemos_->keep(kMostBytesHeld);
  if (memos_) memos_->keep(kMostBytesHeld);
}

// Reading ahead pays only while the rows are asked for in their order.
void Table::hold(uint32_t number) {
  // With rows of 100 bytes, a jump to row 50 reads that row alone. Asking for row 51 then reads 2
  // rows, for row 53 reads 4, and so on up to 128 KiB at a time.
  const bool goesOn = number == 0 || number == firstHeld_ + heldCount_;
  const size_t twiceAsMany = 2 * size_t(heldCount_) * rowLength_;
  holdRows(number, goesOn ? std::min(twiceAsMany, kBytesReadAhead) : 0);
}

void Table::holdRows(uint32_t first, size_t mostBytes) {
  const auto count = uint32_t(std::clamp<size_t>(mostBytes / rowLength_, 1, rowCount_ - first));
  const size_t bytes = size_t(count) * rowLength_;
  // If the read throws, the buffer may be partly overwritten, so no row may count as held until it
  // has succeeded. Pointers into held_ from before this call are of no use afterwards.
  heldCount_ = 0;
  if (held_.size() < bytes) held_.resize(bytes);
  file_.read(firstRowOffset_ + uint64_t(first) * rowLength_, held_.data(), bytes);
  firstHeld_ = first;
  heldCount_ = count;
}

Cell Table::memoCell(const Cell& raw, const Column& column) {
  if (raw.kind == CellKind::Null) return raw;
  // The cell holds the number of the memo's first block. A fraction, a negative number or one
  // beyond 32 bits cannot be one.
  if (raw.kind != CellKind::Decimal || raw.scale != 0 || !std::in_range<uint32_t>(raw.integer))
    file_.failAsDamaged();
  memo_ = memoFile().read(uint32_t(raw.integer));
  return column.type == FieldType::Blob ? Cell::blob(memo_) : Cell::text(memoTexts_.decode(memo_, text_));
}

void Table::expectMemos() {
  // A search that finds nothing is not remembered, so the next call looks again. Only memoFile
  // takes a missing file for a failure.
  if (memos_ || givenMemos_) return;
  givenMemos_ = SourceFile::beside(path(), memoFormat() == MemoFormat::FoxPro ? ".fpt" : ".dbt");
}

MemoFile& Table::memoFile() {
  if (memos_) return *memos_;
  expectMemos();
  if (!givenMemos_) throw Failure(DriverCode::FileNotFound, textId::xbaseNoMemoFile, {path()});
  // The exchange empties givenMemos_, so that the file has a single owner.
  return memos_.emplace(*std::exchange(givenMemos_, std::nullopt), memoFormat());
}

}  // namespace vr::xbase
