#include "engine/totals/subgroup_node.h"

#include "engine/totals/cross_tab_totaller.h"

namespace vr {
namespace {

ErrorCode readHierarchyId(const RecordField& field, DSRecordStore& record, DSTotallerArena& arena,
                          ArenaValue& id) {
  RecordValue value;
  if (auto e = field.Read(record, value); e || !value.bytes) return e;
  const double number = DSDataValue::ToDouble(field.GetType(), value.bytes);
  id = {arena, IsNumericType(field.GetType()) ? bytesOfValue(FieldType::Number, &number)
                                              : bytesOfValue(field.GetType(), value.bytes)};
  return 0;
}

ErrorCode writeGroupNumber(const FieldPlace& place, uint32_t number, DSRecordStore& record) {
  RecordBytes& bytes = place.inFormulaRecord ? record.formulas : record.record;
  if (!place.fits(bytes.size()) || place.offset + sizeof number > bytes.size())
    return QMSetError(error::notSupported);
  std::memcpy(&bytes[place.offset], &number, sizeof number);
  place.setPresent(bytes.data(), true);
  return 0;
}

}  // namespace

// ---- The first pass

ErrorCode DSSubgroupNode::AddRecord(DSRecordStore& record) {
  if (level_.merged) return addToMergedLevel(record);
  GroupKeyFields::Values values;
  if (auto e = level_.keyFields.Read(record, values)) return e;
  return level_.arrivesInOrder ? addInOrder(values.key, record) : addByValue(values.key, record);
}

ErrorCode DSSubgroupNode::addToMergedLevel(DSRecordStore& record) {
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

ErrorCode DSSubgroupNode::addInOrder(const GroupKey& key, DSRecordStore& record) {
  if (!continuesLastGroup(key)) {
    DSGroupSubtotaller *last = groups_.empty() ? nullptr : groups_.back(), *group;
    const uint32_t start =
        last ? last->GetFirstReadingPosition() + last->GetRecordCount() : owner_.GetFirstReadingPosition();
    if (last && level_.endsOnClose) last->EndOpenGroups();
    if (level_.handsOver) forgetEndedGroup();
    if (auto e = createGroup(key, record, group)) return e;
    group->StartAt(start);
    groups_.append(level_.arena, group);
  } else {
    groups_.back()->NoteSpelling(key);
  }
  if (level_.keyFields.IsBoolean()) lastBoolean_ = {level_.arena, key.first};
  if (level_.numberPlace)
    if (auto e = writeGroupNumber(*level_.numberPlace, groups_.size() - 1, record)) return e;
  return groups_.back()->AddRecord(record);
}

void DSSubgroupNode::forgetEndedGroup() {
  groups_ = {};
  for (const TotallerLevel* level = &level_; level; level = level->next) {
    level->arena.Reuse();
    if (level->crossTabs) level->crossTabs->Clear();
  }
}

ErrorCode DSSubgroupNode::addByValue(const GroupKey& key, DSRecordStore& record) {
  DSGroupSubtotaller* group;
  auto create = [&](DSGroupSubtotaller*& made) -> ErrorCode {
    if (auto e = createGroup(key, record, made)) return e;
    if (level_.keepsArrival) made->StartAt(level_.totaller.GetRecordCount());
    return 0;
  };
  if ((group = finder_.FindByBytes(key))) return group->AddRecord(record);
  if (auto e = finder_.FindOrCreate(key, group, create)) return e;
  group->NoteSpelling(key);
  return group->AddRecord(record);
}

ErrorCode DSSubgroupNode::createGroup(const GroupKey& key, DSRecordStore& record,
                                      DSGroupSubtotaller*& group) {
  DSTotallerArena& arena = level_.arena;
  group = arena.Make<DSGroupSubtotaller>(*this, key);
  if (level_.group->ArrangesHierarchy()) {
    group->hierarchy = arena.Make<HierarchyRecord>();
    if (auto e = readHierarchyId(level_.instanceId, record, arena, group->hierarchy->instanceId)) return e;
    if (auto e = readHierarchyId(level_.parentId, record, arena, group->hierarchy->parentId)) return e;
  }
  level_.totaller.CountGroup(level_.info.GetLevel());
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
  if (holds(searchPosition_)) return searchPosition_;
  if (holds(searchPosition_ + 1)) return ++searchPosition_;  // records are mostly read one after the other

  uint32_t position = 0;
  if (kind == IndexKind::Sorted || inReadingOrder_) {
    auto first = kind == IndexKind::Sorted ? &DSSubtotaller::GetFirstSortedIndex
                                           : &DSSubtotaller::GetFirstReadingPosition;
    // Before the first group this wraps round to a position that no group has.
    position = uint32_t(std::ranges::upper_bound(groups_, index, {}, first) - groups_.begin()) - 1;
  } else {
    while (position < groups_.size() && !holds(position)) ++position;
  }
  if (!holds(position)) return {};
  return searchPosition_ = position;
}

}  // namespace vr
