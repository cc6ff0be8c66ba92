/*
 * Delivers rows of a table into the caller's record and key areas, in the order of the file, in
 * the order of a key, or as the matches of a look-up. The constructor binds the wanted fields to
 * columns and picks the fields of the key; the sorted order is built by order() when first needed,
 * and readNext and seek share it. Both ways end in deliver, which fills the two areas from one
 * row. Memos are not copied there: their slots get a number from which newMemo later finds row and
 * column. readMatch walks through the range that the last seek has left.
 */
#include "plugins/database/common/xbase/cursor.h"

#include <algorithm>
#include <limits>

#include "platform/base/text.h"

namespace vr::xbase {
namespace {

// A key length of 0 means that the field is as long in keys as in records.
uint16_t lengthInKeys(const FieldDescription& field) {
  return field.keyLength ? field.keyLength : field.length;
}

[[noreturn]] void failOnIndex(const Table& table) {
  throw Failure(DriverCode::Failed, textId::xbaseUnusableIndex, {table.path()});
}

}  // namespace

Cursor::Cursor(Table& table, const TableDescription& description, const TableIndexes& indexes,
               RowFilter filter)
    : table_(table), filter_(std::move(filter)) {
  // A field may be in both areas. It then gets a reader for each, with its own offset and length,
  // and a memo also takes two places in memos_.
  for (const FieldDescription& field : description.fields) {
    if (field.inRecord) recordFields_.push_back(fieldAt(field, field.recordOffset, field.length));
    if (field.inKeys) keyFields_.push_back(fieldAt(field, field.keyOffset, lengthInKeys(field)));
  }
  // Each memo of each row has a reference of its own.
  if (uint64_t(table.rowCount()) * memos_.size() >= std::numeric_limits<MemoReference>::max())
    throw Failure(DriverCode::Failed, textId::sqlBadField, {memos_.back().column().name});
  chooseKey(description, indexes);
}

Cursor::Field Cursor::fieldAt(const FieldDescription& description, uint16_t offset, uint16_t length) {
  // The memo number is taken before the reader is added to memos_, so it is the index that the
  // reader gets there.
  Field field{FieldReader(table_, description.name, description.type, length), offset,
              uint32_t(memos_.size())};
  if (field.reader.isMemo()) memos_.push_back(field.reader);
  // The column is asked here and not the reader, because a memo column may also fill a text field,
  // for which isMemo() is false.
  if (field.reader.column().isInMemoFile()) table_.expectMemos();
  return field;
}

// Memos have no order, so the key ends before the first of them.
void Cursor::chooseKey(const TableDescription& description, const TableIndexes& indexes) {
  for (const uint16_t chosen : indexes.chosen) {
    if (chosen >= indexes.indexes.size() || indexes.indexes[chosen].keyFields.empty()) failOnIndex(table_);
    // Several indexes are chosen only for look-ups, which need no direction.
    if (orderFields_.empty()) descending_ = !indexes.indexes[chosen].ascending;
    for (const uint16_t position : indexes.indexes[chosen].keyFields) {
      if (position >= description.fields.size()) failOnIndex(table_);
      const FieldDescription& field = description.fields[position];
      FieldReader reader(table_, field.name, field.type, lengthInKeys(field));
      // This ends the key for all chosen indexes. If the very first field is a memo, orderFields_
      // stays empty and rows come in the order of the file.
      if (reader.isMemo()) return;
      orderFields_.push_back(reader);
    }
  }
}

KeyOrder& Cursor::order() {
  if (!order_) {
    table_.keepRows();
    order_.emplace(table_, orderFields_, filter_);
  }
  return *order_;
}

bool Cursor::readNext(Area record, Area keys, uint32_t& skipped) {
  skipped = 0;
  if (!orderFields_.empty()) {
    // This call builds the order if need be, so the lines below can use order_ directly. `skipped`
    // stays 0 on this path, as the filter was applied when the order was built.
    if (next_ == order().size()) return false;
    if (descending_ && next_ == 0) rowsDescending_ = order_->rowsDescending();
    const uint32_t position = next_++;
    deliver(descending_ ? rowsDescending_[position] : order_->rowAt(position), record, keys);
    return true;
  }
  if (next_ > 0) table_.keepRows();  // Who wants only the first record waits for no others.
  while (next_ < table_.rowCount()) {
    const char* row = table_.row(next_);
    const uint32_t number = next_++;
    // Rows that are not live are passed over without being counted; `skipped` is only for live
    // rows outside the ranges.
    if (!Table::isLive(row)) continue;
    if (!filter_.hasRanges() || filter_.isInRanges(row)) {
      deliver(number, record, keys);
      return true;
    }
    ++skipped;
  }
  // Here `skipped` still tells how many rows outside the ranges followed the last record.
  return false;
}

// An order that may throw at a text which is too long is made at once.
void Cursor::expectLookUps() {
  if (std::ranges::any_of(orderFields_, &FieldReader::isOutgrown)) order();
}

void Cursor::seek(const std::byte* key, const DriverFlag* partNulls, size_t partCount, bool partial) {
  // The old matches go first, so that readMatch finds nothing if this look-up throws.
  matches_ = {};
  if (partCount == 0 || partCount > orderFields_.size()) failOnIndex(table_);
  matches_ = order().find(reinterpret_cast<const char*>(key), partNulls, partCount, partial);
}

bool Cursor::readMatch(Area record, Area keys) {
  if (matches_.first == matches_.end) return false;
  // There are matches only after a seek, which has made order_. They come in ascending order,
  // whatever the direction of the index.
  deliver(order_->rowAt(matches_.first++), record, keys);
  return true;
}

void Cursor::deliver(uint32_t rowNumber, Area record, Area keys) {
  const char* row = table_.row(rowNumber);
  fill(recordFields_, rowNumber, row, record);
  fill(keyFields_, rowNumber, row, keys);
}

void Cursor::fill(const std::vector<Field>& fields, uint32_t rowNumber, const char* row, Area area) const {
  // Flags follow one another in the order of the fields, while values lie at their offsets.
  DriverFlag* isNull = area.nulls;
  for (const Field& field : fields) {
    char* slot = reinterpret_cast<char*>(area.values) + field.offset;
    if (!field.reader.isMemo()) {
      *isNull++ = !field.reader.write(row, slot);
      continue;
    }
    const bool hasMemo = !Table::isNull(row, field.reader.column());
    // From 1, through the memos of all rows; newMemo finds row and column by it. 0 is no memo.
    const MemoReference reference =
        hasMemo ? MemoReference(1 + rowNumber * memos_.size() + field.memoNumber) : 0;
    std::memcpy(slot, &reference, sizeof reference);
    *isNull++ = !hasMemo;
  }
}

char* Cursor::newMemo(const std::byte* slot) {
  const auto reference = valueAs<MemoReference>(slot);
  if (reference == 0) return nullptr;
  // The last memo of the last row has exactly this product as its number. Without memos the
  // product is 0, so any reference fails here before the division by their count.
  if (reference > uint64_t(table_.rowCount()) * memos_.size())
    throw Failure(DriverCode::Failed, textId::sqlBadRequest, {table_.path()});
  // With two memos in each row, memo 1 of row 3 has the reference 1 + 3 * 2 + 1 = 8. Back from
  // there, 7 % 2 = 1 is the memo and 7 / 2 = 3 the row.
  const FieldReader& field = memos_[(reference - 1) % memos_.size()];
  const Cell cell = table_.cell(table_.row(uint32_t((reference - 1) / memos_.size())), field.column());
  if (cell.kind == CellKind::Bytes && IsMemoType(field.type()) && !isValidText(cell.bytes))
    cells::failOnMisfit(field.column().name, cell);
  cells::CellTextRoom room;
  return newDriverMemo(cells::textOf(cell, room), field.type());
}

}  // namespace vr::xbase
