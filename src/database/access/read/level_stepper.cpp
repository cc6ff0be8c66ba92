/*
 * Steps join nodes through their combined records, one record for each call of ReadNext. The
 * constructor sorts the nodes into levels, and step decides which level advances and which ones
 * restart. The state between calls lies in the hasRecord flags: a level or member without a record
 * starts with its first match at the next advance, one with a record goes on. A level of one table
 * reads it directly, while advanceSeveral combines the members of a fuller level.
 */
#include "database/access/read/level_stepper.h"

#include <algorithm>
#include <map>

namespace vr {

DBLevelStepper::DBLevelStepper(std::span<DBJoinNode* const> nodes) {
  // The map sorts the levels by number and closes gaps: nodes on the levels 1, 4 and 4 give two
  // entries in levels_.
  std::map<int16_t, Level> byNumber;
  for (DBJoinNode* node : nodes)
    if (node->level > kUnjoinedLevel) byNumber[node->level].members.push_back({node});
  for (auto& [number, level] : byNumber) levels_.push_back(std::move(level));
}

ErrorCode DBLevelStepper::ReadNext(bool& got) {
  got = false;
  // After the end the nodes are not asked again. The test for levels also protects step, which
  // subtracts 1 from their count.
  if (!failure_ && !ended_ && HasLevels()) failure_ = step(got);
  return failure_;
}

ErrorCode DBLevelStepper::KeepForLater() {
  for (const Level& level : levels_)
    for (const Member& member : level.members)
      if (auto e = member.node->KeepForLater()) return e;
  return 0;
}

// The deepest level that has another record advances, and the levels below it begin again.
ErrorCode DBLevelStepper::step(bool& got) {
  size_t at = levels_.size() - 1;
  for (; at > 0; at--) {
    // A level without a record has nothing to continue. On the first call this holds for all of
    // them, so the loop runs down to the driving level.
    if (!levels_[at].hasRecord) continue;
    if (auto e = levels_[at].advanceLookups()) return e;
    if (levels_[at].hasRecord) break;
  }
  if (at == 0) {
    if (auto e = levels_[0].advanceDriving()) return e;
    ended_ = !levels_[0].hasRecord;
    if (ended_) return 0;
  }
  // The levels below have no record at this point, so their look-ups start with the first match
  // for the new record above.
  for (at++; at < levels_.size(); at++)
    if (auto e = levels_[at].advanceLookups()) return e;
  got = true;
  return 0;
}

ErrorCode DBLevelStepper::Member::advance() {
  const bool first = !hasRecord;
  // Reset before the read, since ReadRecord leaves the flag alone when it finds nothing.
  hasRecord = false;
  if (auto e = node->ReadRecord(first, hasRecord)) return e;
  matches += hasRecord;
  return 0;
}

// Several tables drive the read when they are parts of one query.
ErrorCode DBLevelStepper::Level::advanceDriving() {
  for (Member& member : members) {
    const bool first = !member.hasRecord;
    member.hasRecord = false;
    if (auto e = member.node->ReadRecord(first, member.hasRecord)) return e;
    hasRecord = member.hasRecord;
    if (!hasRecord) {
      clear();
      break;
    }
  }
  return 0;
}

ErrorCode DBLevelStepper::Level::advanceLookups() {
  if (members.size() == 1) {
    if (auto e = members[0].advance()) return e;
    hasRecord = members[0].hasRecord;
  } else if (auto e = advanceSeveral()) {
    return e;
  }
  // ReadRecord keeps the old values when there is no match, so they are cleared here; otherwise
  // deeper tables would be looked up with stale keys.
  if (!hasRecord) clear();
  return 0;
}

ErrorCode DBLevelStepper::Level::advanceSeveral() {
  if (!hasRecord) {
    position = 0;
    groupBegun = false;
    for (Member& member : members) member.matches = 0;
  }
  bool got = false;
  do {
    Member& current = members[position];
    if (current.is(DBLookupType::Series)) {
      if (auto e = current.advance()) return e;
      got = current.hasRecord;
      if (!got) current.node->Clear();
    } else if (!groupBegun) {
      groupBegun = true;
      if (auto e = beginGroup(got)) return e;
    } else {
      // Both run for the same row, so the parallel tables and the next combination of the products
      // advance side by side.
      if (auto e = advanceParallel(got)) return e;
      if (auto e = advanceProduct(got)) return e;
      if (!got) clear();
    }
  } while (!got && moveOn());
  hasRecord = got;
  return 0;
}

ErrorCode DBLevelStepper::Level::beginGroup(bool& got) {
  for (Member& member : std::span(members).subspan(position)) {
    if (member.is(DBLookupType::Series)) continue;
    if (auto e = member.advance()) return e;
    // One member with a match is enough for a row.
    got |= member.hasRecord;
  }
  return 0;
}

ErrorCode DBLevelStepper::Level::advanceParallel(bool& got) {
  for (Member& member : std::span(members).subspan(position)) {
    if (!member.is(DBLookupType::Parallel) || !member.hasRecord) continue;
    if (auto e = member.advance()) return e;
    got |= member.hasRecord;
    // With A1 A2 A3 and B1 B2, B is emptied for the third row. A table with one match keeps its
    // values, and is not read again, as hasRecord is false.
    if (!member.hasRecord && member.matches > 1) member.node->Clear();
  }
  return 0;
}

// Counts like an odometer: the last member that has another match takes it, and those after it begin again.
// Once all combinations were read, only a single one stays beside the rows of the others.
ErrorCode DBLevelStepper::Level::advanceProduct(bool& got) {
  for (size_t turning = members.size(); turning-- > position;) {
    Member& member = members[turning];
    if (!member.is(DBLookupType::Product) || !member.hasRecord) continue;
    if (auto e = member.advance()) return e;
    if (!member.hasRecord) continue;
    // The later products have just run out or had no match, so advance reads their first record
    // again: after A1 B2 comes A2 B1.
    for (Member& later : std::span(members).subspan(turning + 1)) {
      if (!later.is(DBLookupType::Product)) continue;
      if (auto e = later.advance()) return e;
    }
    got = true;
    return 0;
  }
  const bool wereSeveral = std::ranges::any_of(
      members, [](const Member& member) { return member.is(DBLookupType::Product) && member.matches > 1; });
  for (Member& member : members)
    if (wereSeveral && member.is(DBLookupType::Product)) member.node->Clear();
  return 0;
}

// Moves the position to the next member that has not had its turn. Answers false when there is none.
bool DBLevelStepper::Level::moveOn() {
  // Until the group has begun, any next member will do; afterwards only those in series, because
  // beginGroup has read the others. For product, series, product the positions are 0 and 1, and 2
  // is skipped.
  const auto next = std::find_if(members.begin() + position + 1, members.end(), [this](const Member& member) {
    return member.is(DBLookupType::Series) || !groupBegun;
  });
  if (next == members.end()) return false;
  position = next - members.begin();
  return true;
}

void DBLevelStepper::Level::clear() {
  // Only the values of the nodes are emptied; the flags and counts of the members stay.
  for (Member& member : members) member.node->Clear();
}

}  // namespace vr
