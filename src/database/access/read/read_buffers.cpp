/*
 * Lays out the two records of a read: which fields they hold, how many bytes each one gets and
 * where it lies. DBLayoutReadBuffers works on fresh descriptions of the plan's tables. It marks
 * the used fields and the link keys, counts fields for the bit maps and shortens long texts, and
 * only then places values. Two RecordExtent objects carry the running position from table to
 * table. DBSlotsOf turns the offsets left in the plan into places within a record, so it needs a
 * finished layout.
 */
#include "database/access/read/read_buffers.h"

#include <algorithm>

#include "database/drivers/key_room_api.h"

namespace vr {
namespace {

constexpr size_t kMostRecordBytes = UINT16_MAX;  // Offsets have 16 bits.

// How far a record has been laid out.
struct RecordExtent {
  size_t fieldCount = 0;  // of the whole record; it is known before any value is placed behind the bit map
  size_t nextField = 0, valueBytes = 0;  // what has been placed so far
  // With 10 fields the bit map takes 10 / 8 + 1 = 2 bytes, so the first value lies at offset 2. A
  // field counted later could lengthen the bit map and shift values whose offsets are already
  // stored.
  size_t end() const { return fieldCount / 8 + 1 + valueBytes; }
};

ErrorCode markUsedFields(const DBOpenedDatabase& database, DBReadPlan& plan) {
  std::vector<DBTableColumn> used;
  if (auto e = DBCollectUsedFields(database, used)) return e;
  // The plan must already hold the table of every used field, since DBFindReadTable answers null
  // for others. Duplicates among the used fields do no harm, because marking only sets a flag.
  for (const DBTableColumn field : used)
    DBFindReadTable(plan, *field.table)->description.fields[field.number].inRecord = true;
  // This adds fields of tables that are in the plan, but no further tables.
  if (database.readsAllFields)
    for (const auto& table : plan.tables)
      for (FieldDescription& field : table->description.fields) field.inRecord = true;
  return 0;
}

bool allFieldsOf(const DBReadTable& table, const std::vector<uint16_t>& numbers) {
  return std::ranges::all_of(numbers,
                             [&](uint16_t number) { return number < table.description.fields.size(); });
}

ErrorCode checkReadLink(const DBReadTable& table) {
  const DBReadLink& link = table.link;
  const auto& indexes = table.indexes.indexes;
  // This comes first because std::ranges::max below must not be given an empty range.
  if (link.indexes.empty()) return QMSetError(error::linkIndexMissing);
  // From here on these numbers serve as subscripts, here and in giveKeyRoom, so they are checked
  // before any use.
  if (!allFieldsOf(*table.parent, link.fromFields) || !allFieldsOf(table, link.toFields) ||
      std::ranges::max(link.indexes) >= indexes.size())
    return QMSetError(error::dictionaryIntegrityError);
  // An index without key fields has an expression as its key. There is then nothing to pair with
  // the parent's fields, and the counts may differ.
  const bool keyIsExpression = table.IsLookedUp() && indexes[link.indexes[0]].keyFields.empty();
  if (!keyIsExpression && link.toFields.size() != link.fromFields.size())
    return QMSetError(error::sqlLinkFieldCount);
  return 0;
}

void giveKeyRoom(DBReadTable& table, uint16_t number) {
  // The length is derived from the stored record, not from the description. A field that serves
  // several links is therefore enlarged once, however often this runs.
  table.description.fields[number].keyLength =
      DBRoomForKey(table.record->fields[number], table.record->isServerTable);
}

// A query compares the fields of its own links, so only look-ups need keys.
ErrorCode markLinkKeys(DBReadPlan& plan) {
  for (const auto& table : plan.tables) {
    if (!table->parent) continue;
    if (auto e = checkReadLink(*table)) return e;
    table->indexes.chosen = table->link.indexes;
    if (!table->IsLookedUp()) continue;
    for (const uint16_t number : table->link.toFields) giveKeyRoom(*table, number);
    // Only the parent's fields are marked for the key area, where DBPlaceKeyFields gives them
    // offsets. The table's own fields above just get their key length.
    for (const uint16_t number : table->link.fromFields) {
      giveKeyRoom(*table->parent, number);
      table->parent->description.fields[number].inKeys = true;
    }
  }
  return 0;
}

void shareTextRoom(const DBReadPlan& plan, bool recurring, size_t otherBytes) {
  std::vector<uint16_t*> texts;
  for (const auto& table : plan.tables)
    for (FieldDescription& field : table->description.fields) {
      // The flat and the recurring record each have their own room, so a call counts the fields of
      // one of them only.
      if (!field.inRecord || table->IsRecurring() != recurring) continue;
      // The 1 is the spare byte behind each value.
      otherBytes += 1 + (field.type == FieldType::String ? 0 : field.length);
      if (field.type == FieldType::String) texts.push_back(&field.length);
    }
  // The subtraction stops at 0 when the other bytes alone exceed the limit. Each text then keeps
  // at most kLeastTextRoom bytes.
  DBShareTextRoom(std::move(texts), kMostTableBytes - std::min(otherBytes, kMostTableBytes));
}

ErrorCode placeTableFields(DBReadTable& table, RecordExtent& record) {
  TableDescription& description = table.description;
  // Both starts are taken before the table's own values are added. The offsets below count from
  // dataStart: fields of 4 and 10 bytes get 0 and 5, and the table's part is 16 bytes long. A
  // number cut to 16 bits here does no harm, as DBLayoutReadBuffers refuses a record that long.
  table.firstField = uint16_t(record.nextField);
  table.dataStart = uint16_t(record.end());
  size_t length = 0;
  for (FieldDescription& field : description.fields) {
    if (!field.inRecord) continue;
    if (!DBSlotFitsType(field.type, field.length)) return QMSetError(error::fileIntegrityError);
    field.recordOffset = uint16_t(length);
    length += field.length + 1;
    description.recordFieldCount++;
  }
  description.recordLength = uint16_t(length);
  record.nextField += description.recordFieldCount;
  record.valueBytes += length;
  return 0;
}

ErrorCode DBPlaceKeyFields(TableDescription& description) {
  size_t length = 0, count = 0;
  for (FieldDescription& field : description.fields) {
    if (!field.inKeys) continue;
    if (!DBSlotFitsType(field.type, field.keyLength)) return QMSetError(error::fileIntegrityError);
    field.keyOffset = uint16_t(length);
    // The shared texts may be shorter than their keys by now, so the slot is sized for the longer
    // of the two lengths, plus a spare byte.
    length += std::max(field.keyLength, field.length) + 1;
    count++;
  }
  if (length > kMostRecordBytes) return QMSetError(error::notSupported);
  if (count == 0) return 0;  // Both numbers stay as DBMakeDataFileInfo has set them.
  description.keyAreaLength = uint16_t(length);
  description.keyFieldCount = uint16_t(count);
  return 0;
}

ErrorCode placeComputedFields(const std::vector<SQLQueryField>& wanted, RecordExtent& record,
                              std::vector<DBSlot>& slots) {
  for (const SQLQueryField& field : wanted) {
    if (!DBIsComputedField(field)) continue;
    if (!DBSlotFitsType(field.type, field.length)) return QMSetError(error::fileIntegrityError);
    // Number and offset are read before valueBytes grows, so they are those of this field. Unlike
    // a table's values, these get no spare byte.
    slots.push_back({uint16_t(record.nextField++), uint16_t(record.end()), field.length,
                     field.type == FieldType::String});
    record.valueBytes += field.length;
  }
  return 0;
}

}  // namespace

// The shortest text takes its part first. What it leaves is shared by the longer ones.
void DBShareTextRoom(std::vector<uint16_t*> lengths, size_t room) {
  // Going from short to long lets unused shares pass on. With 57,000 bytes for texts of 100,
  // 30,000 and 50,000, the first keeps its 100 out of a share of 19,000. The other two then get
  // 56,900 / 2 = 28,450 each.
  std::ranges::stable_sort(lengths, {}, [](const uint16_t* length) { return *length; });
  size_t left = lengths.size();
  for (uint16_t* length : lengths) {
    *length = uint16_t(std::min<size_t>(*length, std::max(room / left--, kLeastTextRoom)));
    // The least room may exceed what is left, so this stops at 0 instead of wrapping around.
    room -= std::min<size_t>(room, *length);
  }
}

uint16_t DBRoomForKey(const FieldDescription& field, bool onServer) {
  const bool mayHaveGrown = onServer && field.type == FieldType::String;
  const size_t known = field.keyLength ? field.keyLength : field.length;  // Some drivers give none for keys.
  return uint16_t(std::min<size_t>(known + (mayHaveGrown ? kRoomForGrownKey : 0), UINT16_MAX));
}

bool DBSlotFitsType(FieldType type, uint16_t length) {
  // A length of 0 fails for every type, even one whose fixed size is 0.
  return length >= std::max<uint16_t>(FixedSizeOf(type), 1);
}

ErrorCode DBLayoutReadBuffers(const DBOpenedDatabase& database, DBReadPlan& plan, DBReadBuffers& buffers) {
  for (const auto& table : plan.tables) {
    table->description = DBMakeDataFileInfo(*table->record);
    table->indexes = DBMakeIndexInfo(*table->record);
  }
  if (auto e = markUsedFields(database, plan)) return e;
  if (auto e = markLinkKeys(plan)) return e;

  const std::vector<SQLQueryField>& wanted = database.serverRequest.wantedFields;
  RecordExtent flat, recurring;
  recurring.fieldCount = std::ranges::count_if(wanted, DBIsComputedField);
  for (const auto& table : plan.tables)
    (table->IsRecurring() ? recurring : flat).fieldCount +=
        std::ranges::count_if(table->description.fields, &FieldDescription::inRecord);

  size_t computedBytes = 0;
  for (const SQLQueryField& field : wanted) computedBytes += DBIsComputedField(field) ? field.length : 0;
  // No value has been placed yet, so end() is the size of the bit map alone. The computed fields
  // are added for the recurring record because their lengths are never shortened.
  shareTextRoom(plan, /*recurring=*/false, flat.end());
  shareTextRoom(plan, /*recurring=*/true, recurring.end() + computedBytes);

  // Values are placed in the order of the report's tables. That of the plan follows the uses of fields, which
  // may come and go between laying out and reading.
  buffers = {};
  for (const auto& record : database.Connection().Tables()) {
    DBReadTable* table = DBFindReadTable(plan, *record);
    if (!table) continue;
    if (auto e = placeTableFields(*table, table->IsRecurring() ? recurring : flat)) return e;
    if (auto e = DBPlaceKeyFields(table->description)) return e;
  }
  if (auto e = placeComputedFields(wanted, recurring, buffers.computed)) return e;
  if (std::max(flat.end(), recurring.end()) > kMostRecordBytes) return QMSetError(error::fieldNotInRecord);
  // The vectors were emptied above, so resizing fills them with zeros, and at first no field has a
  // value.
  buffers.flat.resize(flat.end());
  buffers.recurring.resize(recurring.end());
  return 0;
}

// The number of slots made so far is also the field's number within its table, which matches the
// order in which placeTableFields placed them.
std::vector<DBSlot> DBSlotsOf(const DBReadTable& table) {
  std::vector<DBSlot> slots;
  for (const FieldDescription& field : table.description.fields)
    if (field.inRecord)
      slots.push_back({uint16_t(table.firstField + slots.size()),
                       uint16_t(table.dataStart + field.recordOffset), field.length,
                       field.type == FieldType::String});
  return slots;
}

}  // namespace vr
