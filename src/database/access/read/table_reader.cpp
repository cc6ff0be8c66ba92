#include "database/access/read/table_reader.h"

#include <algorithm>

namespace vr {
namespace {

DBValueShape keyShapeOf(const FieldDescription& field) {
  return {field.type, field.keyLength};
}

// The part of a key for an index on an expression stays as its from-field has it.
DBValueShape keyPartShape(const DBReadTable& table, size_t part) {
  const DBReadLink& link = table.link;
  if (part < link.toFields.size()) return keyShapeOf(table.description.fields[link.toFields[part]]);
  return keyShapeOf(table.parent->description.fields[link.fromFields[part]]);
}

}  // namespace

std::optional<LookupOptions> DBLookupOptionsOf(const DBReadTable& table) {
  size_t length = 0;
  for (size_t part = 0; part < table.link.fromFields.size(); part++)
    length += keyPartShape(table, part).length;
  if (length > UINT16_MAX) return {};
  return LookupOptions{uint16_t(length), table.link.partialMatch};
}

DBSlotRun::DBSlotRun(std::byte* record, std::vector<DBSlot> slots)
    : record_(record), slots_(std::move(slots)), nulls_(slots_.size() + 1) {}

void DBSlotRun::NoteValues() {
  DriverFlag* isNull = nulls_.data();
  for (const DBSlot& slot : slots_) {
    if (*isNull) {
      *isNull = 0;  // A driver finds all flags at 0, and need only set those of nulls.
      clearSlot(slot);
    } else if (std::byte& bits = record_[slot.number / 8];
               (bits & DBPresenceBit(slot.number)) == std::byte()) {
      // The bit is mostly there from the last record. To set it anyway makes each field wait for the one
      // before.
      bits |= DBPresenceBit(slot.number);
    }
    isNull++;
  }
}

void DBSlotRun::Clear() {
  for (const DBSlot& slot : slots_) clearSlot(slot);
}

void DBSlotRun::clearSlot(const DBSlot& slot) {
  record_[slot.number / 8] &= ~DBPresenceBit(slot.number);
  char* value = reinterpret_cast<char*>(record_ + slot.offset);
  std::memset(value, 0, slot.holdsText ? strnlen(value, slot.length) : slot.length);
}

DBTableReader::DBTableReader(DBReadTable& table, DBReadBuffers& buffers)
    : table_(table), file_(*table.file), fields_(buffers.RecordOf(table).data(), DBSlotsOf(table)) {
  level = table.level;
  lookupType = table.link.lookupType;
  const size_t keyCount = std::ranges::count_if(table.description.fields, &FieldDescription::inKeys);
  keyArea_.resize((keyCount ? table.description.keyAreaLength : 0) + 1);
  keyNulls_.assign(keyCount, 1);
  driverKeyNulls_.assign(keyCount + 1, 0);
  buffers_ = {buffers.RecordOf(table).data() + table.dataStart, fields_.Nulls(), keyArea_.data(),
              driverKeyNulls_.data()};
}

void DBTableReader::TakeComputedFields(DBServerFile& file, DBReadBuffers& buffers) {
  if (buffers.computed.empty()) return;
  computed_ = DBSlotRun(buffers.recurring.data(), buffers.computed);
  file.DeliverComputed(buffers.recurring.data() + buffers.computed[0].offset, computed_.Nulls());
}

ErrorCode DBTableReader::LookUpFrom(const DBTableReader& parent) {
  const std::vector<FieldDescription>& parentFields = parent.table_.description.fields;
  const DBReadLink& link = table_.link;
  for (size_t part = 0; part < link.fromFields.size(); part++) {
    const uint16_t number = link.fromFields[part];
    const FieldDescription& from = parentFields[number];
    const size_t flag =
        std::ranges::count_if(parentFields.begin(), parentFields.begin() + number, &FieldDescription::inKeys);
    if (!key_.AddPart(&parent.keyArea_[from.keyOffset], parent.keyNulls_[flag], keyShapeOf(from),
                      keyPartShape(table_, part)))
      return QMSetError(error::fieldsNotLinked, 0, table_.record->name);
  }
  return 0;
}

ErrorCode DBTableReader::ReadRecord(bool first, bool& got) {
  if (!key_.HasParts()) {
    if (auto e = readNext(got)) return e;
  } else if (!first || key_.Build()) {  // Where no record can match the key, the driver is not asked.
    if (auto e = file_.LookUp(key_.ForDriver(first), buffers_, got)) return e;
  }
  if (got) noteRecord();
  return 0;
}

void DBTableReader::Clear() {
  if (std::exchange(empty_, true)) return;
  fields_.Clear();
  computed_.Clear();
  std::ranges::fill(keyNulls_, 1);
}

ErrorCode DBTableReader::readNext(bool& got) {
  if (!table_.IsRecurring()) return file_.ReadFlat(buffers_, got);
  uint32_t skipped = 0;
  if (auto e = file_.ReadNext(buffers_, got, skipped)) return e;
  if (got && counter_) *counter_ += skipped + 1;
  // An inner table of a cross product begins again for the next outer record.
  return !got && level > kDrivingLevel ? file_.Rewind() : 0;
}

void DBTableReader::noteRecord() {
  empty_ = false;
  fields_.NoteValues();
  computed_.NoteValues();
  for (size_t i = 0; i < keyNulls_.size(); i++) keyNulls_[i] = std::exchange(driverKeyNulls_[i], 0);
}

}  // namespace vr
