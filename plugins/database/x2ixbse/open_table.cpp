#include "plugins/database/x2ixbse/open_table.h"

#include <algorithm>

#include "plugins/database/common/cells/field_values.h"

namespace vr::xbase {
namespace {

// Dictionaries have some thousands. A forged one cannot fill the memory.
constexpr size_t kMostRowsInOrder = 1 << 20;

bool isText(const DictRecordField& field) {
  return field.type == 'C';
}

// The value of a field as bytes that compare as the values do.
void appendKeyPart(std::string& key, const DictRecordField& field, const char* value) {
  if (isText(field)) {
    key.append(value, strnlen(value, field.size));
    key += '\0';
  } else {
    key.append(std::make_reverse_iterator(value + field.size), std::make_reverse_iterator(value));
  }
}

}  // namespace

OpenTable::OpenTable(std::string path, const char* memoPath)
    : path_(std::move(path)), memoPath_(memoPath ? memoPath : "") {
  table();
  if (memoPath) SourceFile{memoPath_};
}

Table& OpenTable::table() {
  const bool lacksRows = table_ && writer_ && writer_->rowCount() > table_->rowCount();
  if (table_ && !lacksRows) return *table_;
  flush();
  table_ = Table::open(SourceFile(path_));
  if (!table_) SourceFile(path_).failAsDamaged();
  return *table_;
}

// ---- Reading

void OpenTable::readField(const char* row, const DictRecordField& field, char* to) {
  const auto& columns = table().columns();
  if (field.number >= columns.size()) SourceFile(path_).failAsDamaged();
  const Column& column = columns[field.number];
  const Cell cell = column.read({row + column.offset, column.width});
  std::fill_n(to, field.size, '\0');
  if (isText(field)) {
    cells::CellTextRoom room;
    std::string_view text = cell.kind == CellKind::Null ? "" : cells::textOf(cell, room);
    text = text.substr(0, text.find('\0'));  // What a damaged row has behind it belongs to no value.
    const size_t most = field.size == 1 ? 1 : field.size - 1u;  // A single character has no zero behind it.
    text.copy(to, most);
    return;
  }
  // Some programs write these numbers with a sign, others without: whatever fits into the bits is taken.
  const auto number = cell.kind == CellKind::Null ? 0 : cells::integerOf(cell);
  const int bits = field.kind == uint16_t(DictValueKind::Word) ? 16 : 32;
  if (!number || *number < -(int64_t(1) << (bits - 1)) || *number >= int64_t(1) << bits)
    cells::failOnMisfit(column.name, cell);
  std::memcpy(to, &*number, size_t(bits / 8));
}

std::optional<uint32_t> OpenTable::findInFile(bool first) {
  uint32_t number = first || !current_ ? 0 : *current_ + 1;
  while (number < table().rowCount() && !Table::isLive(table().row(number))) ++number;
  if (number >= table().rowCount()) return {};
  return number;
}

OpenTable::Order& OpenTable::orderOf(std::span<const DictRecordField* const> keyFields) {
  std::vector<uint16_t> numbers;
  for (const DictRecordField* field : keyFields) numbers.push_back(field->number);
  if (const auto known = orders_.find(numbers); known != orders_.end()) return known->second;

  Order order;
  table().keepRows();
  std::string value;
  for (uint32_t number = 0; number < table().rowCount(); ++number) {
    const char* const row = table().row(number);
    if (!Table::isLive(row)) continue;
    if (order.rows.size() == kMostRowsInOrder) SourceFile(path_).failAsDamaged();
    std::string key;
    for (const DictRecordField* field : keyFields) {
      value.assign(field->size, '\0');
      readField(row, *field, value.data());
      appendKeyPart(key, *field, value.data());
    }
    order.rows.emplace_back(std::move(key), number);
  }
  std::ranges::sort(order.rows);
  return orders_.emplace(std::move(numbers), std::move(order)).first->second;
}

std::optional<uint32_t> OpenTable::find(const Request& request) {
  if (request.search == XbaseSearch::NextInFile) return findInFile(request.first);

  std::vector<const DictRecordField*> keyFields;
  std::string key;
  for (const DictKeyPart* part : request.keyParts) {
    const auto field = std::ranges::find_if(
        request.fields, [&](const DictRecordField* one) { return equalNames(one->name, part->name); });
    if (field == request.fields.end()) throw Failure(DriverCode::Failed, textId::sqlBadRequest, {path_});
    keyFields.push_back(*field);
    if (request.key) appendKeyPart(key, **field, request.key + part->offset);
  }

  Order& order = orderOf(keyFields);
  size_t place = 0;
  if (request.search != XbaseSearch::NextInTag) {
    const auto found =
        std::ranges::lower_bound(order.rows, key, {}, &std::pair<std::string, uint32_t>::first);
    place = size_t(found - order.rows.begin());
    if (request.search == XbaseSearch::Equal && found != order.rows.end() && found->first != key) return {};
  } else if (!request.first && current_) {
    // Usually the row before was read in the same order.
    place = order.place;
    if (place >= order.rows.size() || order.rows[place].second != *current_)
      place = size_t(std::ranges::find(order.rows, *current_, &std::pair<std::string, uint32_t>::second) -
                     order.rows.begin());
    ++place;
  }
  if (place >= order.rows.size()) return {};
  order.place = place;
  return order.rows[place].second;
}

bool OpenTable::read(const Request& request, char* record) {
  const auto found = find(request);
  if (!found) return false;
  const char* const row = table().row(*found);
  for (const DictRecordField* field : request.fields) readField(row, *field, record + field->offset);
  current_ = found;
  return true;
}

std::string& OpenTable::readMemo(uint32_t block) {
  memo_.clear();
  if (block == 0) return memo_;
  if (!memos_) memos_.emplace(SourceFile(memoPath_), table().memoFormat());
  memo_ = memos_->read(block);
  return memo_;
}

// ---- Adding rows

TableWriter& OpenTable::writer() {
  return writer_ ? *writer_ : writer_.emplace(path_);
}

const Column& OpenTable::columnToPut(int32_t position) const {
  const auto& columns = table_->columns();
  if (position < 0 || size_t(position) >= columns.size())
    throw Failure(DriverCode::Failed, textId::sqlBadRequest, {path_});
  return columns[size_t(position)];
}

void OpenTable::putText(int32_t position, std::string_view text) {
  const Column& column = columnToPut(position);
  if (text.size() > column.width) cells::failOnMisfit(column.name, Cell::text(text));
  nextRow_.resize(writer().rowLength(), ' ');
  std::fill_n(&nextRow_[column.offset], column.width, ' ');
  text.copy(&nextRow_[column.offset], column.width);
}

void OpenTable::putMemo(int32_t position, std::string_view text) {
  // The reader knows the size that the file had when it was opened, and would not find the new memo.
  memos_.reset();
  putText(position, text.empty() ? "" : memoNumber(writer().addMemo(text)));
}

void OpenTable::putNumber(int32_t position, double number) {
  cells::CellTextRoom room;
  std::string digits(cells::textOf(Cell::fromReal(number), room));
  const size_t width = columnToPut(position).width;
  if (digits.size() < width) digits.insert(0, width - digits.size(), ' ');
  putText(position, digits);
}

void OpenTable::addRow() {
  nextRow_.resize(writer().rowLength(), ' ');
  writer().addRow(nextRow_);
  nextRow_.clear();
  orders_.clear();
}

void OpenTable::flush() {
  if (writer_) writer_->flush();
}

}  // namespace vr::xbase
