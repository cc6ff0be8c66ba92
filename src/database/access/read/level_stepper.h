// Joins tables by nested loops. The tables stand on levels: level 1 drives the read, and every deeper level
// is read afresh for each record of the levels above it. A record whose look-ups find nothing is still
// delivered, with the deeper tables empty.
//
// Tables that share a deeper level are combined by their lookup type. With the matches A1 A2 A3 and B1 B2:
//
//   parallel   A1 B1, A2 B2, A3 -     a table with exactly one match keeps it beside all rows of the others
//   product    A1 B1, A1 B2, A2 B1, A2 B2, A3 B1, A3 B2
//   series     A1 -, A2 -, A3 -, - B1, - B2
//
// Where a level mixes them, its products are together like one parallel table of all their combinations.
#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "database/access/link_record.h"
#include "errors.h"

namespace vr {

// Where a table stands in a join. What lies deeper is looked up for each record of the levels above.
inline constexpr int16_t kUnjoinedLevel = 0, kDrivingLevel = 1;

// One table of a join, as far as stepping needs it.
class DBJoinNode {
 public:
  int16_t level = kUnjoinedLevel;
  DBLookupType lookupType = DBLookupType::Parallel;

  // Moves to the table's next record, or with `first` to its first one for the current record of its parent.
  // Where there is none, `got` stays false and the values stay as they are.
  virtual ErrorCode ReadRecord(bool first, bool& got) = 0;
  // Makes all fields null, also as the keys of deeper tables.
  virtual void Clear() = 0;
  virtual ErrorCode KeepForLater() { return 0; }  // as DBDataFile has it

 protected:
  ~DBJoinNode() = default;
};

class DBLevelStepper {
 public:
  DBLevelStepper() = default;
  // The nodes of one level are combined in the order in which they are given. They outlive the stepper.
  explicit DBLevelStepper(std::span<DBJoinNode* const> nodes);

  bool HasLevels() const { return !levels_.empty(); }

  // Moves the nodes to the next combined record; `got` is false at the end of the data. A failure ends the
  // read: every later call answers it again, so that it cannot be taken for the end of the data.
  ErrorCode ReadNext(bool& got);
  ErrorCode KeepForLater();

 private:
  struct Member {
    DBJoinNode* node;
    bool hasRecord = false;
    uint32_t matches = 0;  // since the parent's record changed

    bool is(DBLookupType type) const { return node->lookupType == type; }
    ErrorCode advance();
  };
  struct Level {
    std::vector<Member> members;
    bool hasRecord = false;
    size_t position = 0;      // Members in series before it are used up.
    bool groupBegun = false;  // The members that are not in series are read as one group, and only once.

    ErrorCode advanceDriving();
    ErrorCode advanceLookups();
    ErrorCode advanceSeveral();
    ErrorCode beginGroup(bool& got);
    ErrorCode advanceParallel(bool& got);
    ErrorCode advanceProduct(bool& got);
    bool moveOn();
    void clear();
  };

  ErrorCode step(bool& got);

  std::vector<Level> levels_;  // The driving level comes first; levels without a node are left out.
  bool ended_ = false;
  ErrorCode failure_ = 0;
};

}  // namespace vr
