// The two records of a read. The flat one holds the fields of tables that have a single record; the recurring
// one those of all other tables, and behind them the server's summaries and SQL expressions.
//
//   bit map   n / 8 + 1 bytes for n fields; bit i is 1 << i % 8 of byte i / 8, and set when field i has a value
//   values    table by table, in the order of each table's fields; a spare byte follows each of a table's
//             values
//
// A field without a value holds zeros, and so does the rest of a text's slot. All lengths and offsets are in
// bytes.
#pragma once
#include <cstddef>
#include <span>
#include <vector>

#include "database/access/read/read_plan.h"

namespace vr {

struct DBFieldPosition {
  uint16_t number = 0;  // of its bit
  uint16_t offset = 0;  // from the beginning of the record
  bool flat = false;    // It lies in the flat record.

  // Whether the field is not null in this record.
  bool HasValueIn(std::span<const std::byte> record) const {
    return std::to_integer<int>(record[number / 8]) >> number % 8 & 1;
  }
  bool operator==(const DBFieldPosition&) const = default;
};

// Whether a slot of the type only refers to its text or bytes.
inline bool DBIsFetchedByReference(FieldType type) {
  return IsMemoType(type) || IsBinaryType(type);
}

// The field's bit within its byte of the bit map.
inline std::byte DBPresenceBit(uint16_t number) {
  return std::byte(1 << number % 8);
}

// The place of a value in a record.
struct DBSlot {
  uint16_t number = 0, offset = 0, length = 0;
  bool holdsText = false;
};

struct DBReadBuffers {
  std::vector<std::byte> flat, recurring;
  // The summaries and SQL expressions among the wanted fields, in their order. They follow each other without
  // a gap.
  std::vector<DBSlot> computed;

  std::vector<std::byte>& RecordOf(const DBReadTable& table) {
    return table.IsRecurring() ? recurring : flat;
  }
};

// Describes the plan's tables, marks the used fields and the link keys, gives them their places and makes the
// records. Some sixty long texts have as much room as their columns allow; where there are more, they share
// it, and have at least 255 bytes each. A record of more than 65,535 bytes answers error::fieldNotInRecord; a
// field that is too short for its type, error::fileIntegrityError; a link that lacks its index,
// error::linkIndexMissing; one with another number of fields than its indexes, error::sqlLinkFieldCount.
ErrorCode DBLayoutReadBuffers(const DBOpenedDatabase&, DBReadPlan&, DBReadBuffers&);

inline constexpr size_t kMostTableBytes = 57'000;  // The rest of a record is for the report's special fields.
inline constexpr size_t kLeastTextRoom = 256;      // for 255 letters of one byte
// Shortens the texts of a record that has not room for all. A character may need four bytes, but hardly any
// text is full of such: the longest share what the others leave, and a longer value is cut.
void DBShareTextRoom(std::vector<uint16_t*> lengths, size_t room);

// The slots of the table's marked fields, in their order.
std::vector<DBSlot> DBSlotsOf(const DBReadTable&);

// The bytes for a key of the field.
uint16_t DBRoomForKey(const FieldDescription&, bool onServer);

// Whether a driver can put a value of the type into so many bytes. A stored length may be too short.
bool DBSlotFitsType(FieldType, uint16_t length);

}  // namespace vr
