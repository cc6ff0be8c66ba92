// Reads the records of one open table into its part of the read's record. Everything that a record needs is
// worked out when the reader is made.
#pragma once
#include <vector>

#include "database/access/read/level_stepper.h"
#include "database/access/read/lookup_key.h"
#include "database/access/read/read_buffers.h"

namespace vr {

// Some slots of a record, and the flags in which a driver tells which of them are null.
class DBSlotRun {
 public:
  DBSlotRun() = default;
  DBSlotRun(std::byte* record, std::vector<DBSlot>);

  DriverFlag* Nulls() { return nulls_.data(); }
  void NoteValues();  // Moves the flags into the record's bit map, and zeroes the null fields.
  void Clear();

 private:
  void clearSlot(const DBSlot&);

  std::byte* record_ = nullptr;
  std::vector<DBSlot> slots_;
  // One flag for each slot, and a spare one, so that a driver gets an address even without slots.
  std::vector<DriverFlag> nulls_ = {0};
};

class DBTableReader final : public DBJoinNode {
 public:
  // The table is laid out and open. It and the buffers outlive the reader.
  DBTableReader(DBReadTable&, DBReadBuffers&);
  DBTableReader(const DBTableReader&) = delete;

  // Each record that the driver reads or skips is added to the counter.
  void CountInto(uint32_t& counter) { counter_ = &counter; }
  // The table's read also fills the computed fields of its query.
  void TakeComputedFields(DBServerFile&, DBReadBuffers&);
  // From now on the table is looked up with the keys of its parent. Fields whose values cannot be compared
  // answer error::fieldsNotLinked.
  ErrorCode LookUpFrom(const DBTableReader& parent);

  ErrorCode ReadRecord(bool first, bool& got) override;
  void Clear() override;
  ErrorCode KeepForLater() override { return file_.KeepForLater(); }

 private:
  ErrorCode readNext(bool& got);
  void noteRecord();

  const DBReadTable& table_;
  DBDataFile& file_;
  DBSlotRun fields_, computed_;
  bool empty_ = true;            // Nothing has been read since Clear, which then has nothing to do.
  uint32_t* counter_ = nullptr;  // See CountInto.

  // The values with which deeper tables are looked up. The driver writes flags of its own, so that those of
  // the current record stay until there is another.
  std::vector<std::byte> keyArea_;
  std::vector<DriverFlag> keyNulls_, driverKeyNulls_;
  RecordBuffers buffers_;

  DBLookupKey key_;
};

// What the driver of a looked-up table is told about its keys. Nothing when they would be longer than 65,535
// bytes.
std::optional<LookupOptions> DBLookupOptionsOf(const DBReadTable&);

}  // namespace vr
