/*
 * Sorts the records of one group, or of the whole report, into the groups of the next level, and
 * later finds the group that holds a given record. In the first pass each record goes to the
 * single group of a merged level, to the last group if records arrive in order, or to one looked
 * up by its key. Settle then brings the looked-up groups into the list that FindPosition searches.
 * Groups live in the arena of their level, so a level that hands its groups over can reuse that
 * memory for the next one.
 */
#include "engine/totals/subgroup_node.h"

#include "engine/totals/cross_tab_totaller.h"

namespace vr {
namespace {

// What a record says of its group's place in a hierarchy. Numeric ids are compared as numbers.
struct RecordId {
  // After Read, bytes may point to the number in this same object, so a RecordId must stay where
  // it was read: a copy would still point into the old one.
  RecordValue value;
  double number = 0;
  std::string_view bytes;  // empty for null

  ErrorCode Read(const RecordField& field, DSRecordStore& record) {
    if (auto e = field.Read(record, value); e || !value.bytes) return e;
    const bool isNumber = IsNumericType(field.GetType());
    if (isNumber) number = DSDataValue::ToDouble(field.GetType(), value.bytes);
    bytes = isNumber ? bytesOfValue(FieldType::Number, &number) : bytesOfValue(field.GetType(), value.bytes);
    return 0;
  }
  // Null comes last.
  int Compare(const RecordField& field, const TotallerLevel& level, const ArenaValue& other) const {
    // Also settles the case of two nulls, which are both empty.
    if (bytes == other.bytes()) return 0;
    if (bytes.empty() || !other.data()) return bytes.empty() ? 1 : -1;
    const FieldType type = IsNumericType(field.GetType()) ? FieldType::Number : field.GetType();
    return ValueOrder::Exact(type, level.info.GetTotallerInfo().GetStringCompare())(bytes.data(),
                                                                                    other.data());
  }
};

ErrorCode writeGroupNumber(const FieldPlace& place, uint32_t number, DSRecordStore& record) {
  RecordBytes& bytes = place.inFormulaRecord ? record.formulas : record.record;
  // Beyond the place's own test, all 4 bytes of the number must lie within the record, or the copy
  // would write past its end.
  if (!place.fits(bytes.size()) || place.offset + sizeof number > bytes.size())
    return QMSetError(error::notSupported);
  std::memcpy(&bytes[place.offset], &number, sizeof number);
  place.setPresent(bytes.data(), true);
  return 0;
}

}  // namespace

// ---- The first pass

ErrorCode DSSubgroupNode::AddRecord(DSRecordStore& record) {
  // A merged level reads no key, since all its records belong together.
  if (level_.merged) return addToMergedLevel(record);
  GroupKeyFields::Values values;
  if (auto e = level_.keyFields.Read(record, values)) return e;
  return level_.arrivesInOrder ? addInOrder(values.key, record) : addByValue(values.key, record);
}

ErrorCode DSSubgroupNode::addToMergedLevel(DSRecordStore& record) {
  // The one group is made with the first record, so an owner without records has none. Each record
  // gets group number 0.
  if (groups_.empty()) {
    groups_.append(level_.arena, level_.arena.Make<DSMergedGroupSubtotaller>(*this, MergeKind::Others));
    groups_[0]->StartAt(owner_.GetFirstReadingPosition());
    level_.totaller.CountGroup(level_.info.GetLevel());
  }
  if (level_.numberPlace)
    if (auto e = writeGroupNumber(*level_.numberPlace, 0, record)) return e;
  return groups_[0]->AddRecord(record);
}

bool DSSubgroupNode::continuesLastGroup(const GroupKey& key) const {
  return !groups_.empty() &&
         continuesGroup(*level_.group, groups_.back()->GetKey(), lastBoolean_.data(), key);
}

// Only the last group can take the record; a key that returns after another one begins a new
// group.
ErrorCode DSSubgroupNode::addInOrder(const GroupKey& key, DSRecordStore& record) {
  if (!continuesLastGroup(key)) {
    DSGroupSubtotaller* last = groups_.empty() ? nullptr : groups_.back();
    // Groups follow each other without gaps: if the last one starts at 12 and has 5 records, the
    // new one starts at 17. This and EndOpenGroups must come before forgetEndedGroup, which gives
    // up the memory of the last group.
    const uint32_t start =
        last ? last->GetFirstReadingPosition() + last->GetRecordCount() : owner_.GetFirstReadingPosition();
    if (last && level_.endsOnClose) last->EndOpenGroups();
    if (level_.handsOver) forgetEndedGroup();
    DSGroupSubtotaller* group = createGroup(key);
    group->StartAt(start);
    groups_.append(level_.arena, group);
  } else {
    groups_.back()->NoteSpelling(key);
  }
  // Renewed with each record, as the next one is compared with its predecessor and not just with
  // the group's key. It lies in the arena, so it must be set after that has been reused.
  if (level_.keyFields.IsBoolean()) lastBoolean_ = {level_.arena, key.first};
  if (level_.numberPlace)
    if (auto e = writeGroupNumber(*level_.numberPlace, groups_.size() - 1, record)) return e;
  return addTo(*groups_.back(), record);
}

void DSSubgroupNode::forgetEndedGroup() {
  // The list goes first because its storage lies in the arena that is reused next. The levels
  // further in follow, since their groups belong to the one that has ended.
  groups_ = {};
  for (const TotallerLevel* level = &level_; level; level = level->next) {
    level->arena.Reuse();
    if (level->crossTabs) level->crossTabs->Clear();
  }
}

ErrorCode DSSubgroupNode::addByValue(const GroupKey& key, DSRecordStore& record) {
  DSGroupSubtotaller* group;
  auto create = [&](DSGroupSubtotaller*& made) -> ErrorCode {
    made = createGroup(key);
    // With keepsArrival a group remembers the number of records counted when it was made; Settle
    // sorts by it.
    if (level_.keepsArrival) made->StartAt(level_.totaller.GetRecordCount());
    return 0;
  };
  // An exact match of the bytes is tried first. FindOrCreate may also find a group whose key is
  // spelled differently, hence the note of the spelling after it.
  if ((group = finder_.FindByBytes(key))) return addTo(*group, record);
  if (auto e = finder_.FindOrCreate(key, group, create)) return e;
  group->NoteSpelling(key);
  return addTo(*group, record);
}

DSGroupSubtotaller* DSSubgroupNode::createGroup(const GroupKey& key) {
  level_.totaller.CountGroup(level_.info.GetLevel());
  return level_.arena.Make<DSGroupSubtotaller>(*this, key);
}

ErrorCode DSSubgroupNode::addTo(DSGroupSubtotaller& group, DSRecordStore& record) {
  if (level_.arrangesHierarchy)
    if (auto e = placeInHierarchy(group, record)) return e;
  return group.AddRecord(record);
}

// A group's records may tell of different parents, and come in another order each time. The lowest ids count.
ErrorCode DSSubgroupNode::placeInHierarchy(DSGroupSubtotaller& group, DSRecordStore& record) {
  // Keeps the lowest pair of instance and parent, so the outcome does not depend on the order of
  // records. Of (7, 3), (5, 9) and (5, 2) it ends with (5, 2). Both ids are replaced together and
  // so stem from one record.
  RecordId instance, parent;
  if (auto e = instance.Read(level_.instanceId, record)) return e;
  if (auto e = parent.Read(level_.parentId, record)) return e;
  const bool isNew = !group.hierarchy;
  if (isNew) group.hierarchy = level_.arena.Make<HierarchyRecord>();
  HierarchyRecord& known = *group.hierarchy;
  int order = isNew ? -1 : instance.Compare(level_.instanceId, level_, known.instanceId);
  if (!order) order = parent.Compare(level_.parentId, level_, known.parentId);
  if (order >= 0) return 0;
  known.instanceId.release(level_.arena);
  known.parentId.release(level_.arena);
  known.instanceId = {level_.arena, instance.bytes};
  known.parentId = {level_.arena, parent.bytes};
  return 0;
}

const DSSubgroupNode::Groups& DSSubgroupNode::Settle() {
  finder_.MoveGroupsTo(groups_);
  if (level_.keepsArrival) std::ranges::sort(groups_, {}, &DSSubtotaller::GetFirstReadingPosition);
  return groups_;
}

// ---- Finding

std::optional<uint32_t> DSSubgroupNode::FindPosition(uint32_t index, IndexKind kind) const {
  auto holds = [&](uint32_t position) {
    return position < groups_.size() && groups_[position]->Holds(index, kind);
  };
  // Tries the group found last before searching. This position changes even though the method is
  // const, so calls on one node from several threads would disturb each other.
  if (holds(searchPosition_)) return searchPosition_;
  if (holds(searchPosition_ + 1)) return ++searchPosition_;  // records are mostly read one after the other

  uint32_t position = 0;
  // Halving the list works only if the groups are ordered by the index in question; otherwise each
  // group is asked in turn. With groups that start at 0, 4 and 9, index 6 has its upper bound at 2
  // and so leads to group 1.
  if (kind == IndexKind::Sorted || inReadingOrder_) {
    auto first = kind == IndexKind::Sorted ? &DSSubtotaller::GetFirstSortedIndex
                                           : &DSSubtotaller::GetFirstReadingPosition;
    // Before the first group this wraps round to a position that no group has.
    position = uint32_t(std::ranges::upper_bound(groups_, index, {}, first) - groups_.begin()) - 1;
  } else {
    while (position < groups_.size() && !holds(position)) ++position;
  }
  // The search gives only the last group that starts early enough, which may end before the index.
  // On a miss the remembered position stays as it was.
  if (!holds(position)) return {};
  return searchPosition_ = position;
}

}  // namespace vr
