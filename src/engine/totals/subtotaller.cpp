/*
 * Collects the totals of the report and its groups in one tree, passing each record from a
 * subtotal down through its node to the groups within. A group's summaries are merged into those
 * of outer levels before they are finished, as it closes or in later walks over the whole tree.
 * SortAndCut and ArrangeHierarchy change which groups stand where, so NumberAgain must follow them
 * to set new sorted indexes; it finishes summaries without merging them outward, which RollUpAll
 * has to do beforehand. Adding a record returns its error, while failures in the finishing steps
 * are thrown.
 */
#include "engine/totals/subtotaller.h"

#include "engine/totals/cross_tab_totaller.h"
#include "engine/totals/subgroup_node.h"

namespace vr {

// Only a level with another below it gets a node, so a null node_ marks the innermost level
// throughout. The node, like the summaries, takes its memory from the level's arena.
DSSubtotaller::DSSubtotaller(const TotallerLevel& level) : level_(level) {
  summaries_.Init(level.info.GetSummaries(), level.arena);
  if (level.next) node_ = level.arena.Make<DSSubgroupNode>(*level.next, *this);
  if (level.crossTabs) crossTabs_ = level.crossTabs->AddGroup();
}

std::span<const std::unique_ptr<DSCrossTabTotaller>> DSSubtotaller::GetCrossTabs() const {
  if (!level_.crossTabs) return {};
  return level_.crossTabs->OfGroup(crossTabs_);
}

DSSubtotaller* DSSubtotaller::GetParent() const {
  const DSSubgroupNode* node = GetParentNode();
  return node ? &node->GetOwner() : nullptr;
}

// ---- The records

bool DSSubtotaller::Holds(uint32_t index, IndexKind kind) const {
  // Sorted indexes of a group are one unbroken run, so a single test will do. By reading position
  // a merged group may lie in several ranges, and each is tried.
  if (kind == IndexKind::Sorted)
    return index >= firstSortedIndex_ && index - firstSortedIndex_ < recordCount_;
  return std::ranges::any_of(GetRanges(), [&](RecordRange range) {
    return index >= range.start && index - range.start < range.count;
  });
}

std::optional<uint32_t> DSSubtotaller::ReadingPositionOf(uint32_t sortedIndex) const {
  // Walks the ranges as if they were joined. If the group starts at 10 and has ranges of 3 from 4
  // and 5 from 20, index 14 has offset 4; the first range takes off 3, and offset 1 in the second
  // gives 21.
  uint32_t offset = sortedIndex - firstSortedIndex_;
  for (RecordRange range : GetRanges()) {
    if (offset < range.count) return range.start + offset;
    offset -= range.count;
  }
  return {};
}

// ---- The first pass

ErrorCode DSSubtotaller::AddRecord(DSRecordStore& record) {
  // Noted before the count rises, because both the feeders and the supplied results depend on it.
  const bool first = !recordCount_;
  for (const SummaryFeeder& feeder : level_.feeders)
    if (auto e = feeder.Feed(summaries_, record, first, level_.arena)) return e;
  if (first && level_.supplied) takeSuppliedResults();
  // Both counts go up together while records are added. They part later, when records are cut off
  // or groups are joined.
  asRead_.count = ++recordCount_;
  if (node_)
    if (auto e = node_->AddRecord(record)) return e;
  for (const auto& crossTab : GetCrossTabs())
    if (auto e = crossTab->AddRecord(record)) return e;
  return 0;
}

void DSSubtotaller::takeSuppliedResults() {
  // Only summaries whose field has a supplied result are set; the others keep what the feeders
  // gave them. Without a list of descriptions nothing is set.
  const DSSummaryInfoList* known = level_.supplied->GetInfos();
  for (uint16_t i = 0; known && i < summaries_.GetSize(); ++i)
    if (auto index = known->Find(summaries_.GetSummaryField(i)))
      summaries_.SetResult(i, level_.supplied->GetResult(*index).data(), level_.arena);
}

void DSSubtotaller::rollUp() {
  const uint16_t consumer = level_.info.GetConsumerLevel();
  // Merges straight into each outer subtotal, from the parent out to the consumer level and no
  // further. A group at level 3 with consumer level 1 goes into levels 2 and 1, but not into the
  // report.
  for (DSSubtotaller* outer = GetParent(); outer && outer->GetLevel() >= consumer; outer = outer->GetParent())
    outer->summaries_.MergeFromSubtotal(summaries_, outer->level_.info.GetMergedFrom(GetLevel()),
                                        outer->level_.arena);
}

// What fails while groups end is thrown, and caught where the totaller is called.
void DSSubtotaller::endGroup(bool withRollUp) {
  if (level_.info.KeepsSummaries()) {
    // Merging comes before Finish, so outer levels receive the running values. Groups already
    // merged by RollUpAll must come here with false, or they would be counted twice.
    if (withRollUp) rollUp();
    summaries_.Finish(level_.arena);
  }
  // Without a record there is nothing for the cross-tabs to finish.
  if (!recordCount_) return;
  for (const auto& crossTab : GetCrossTabs()) QMThrowError(crossTab->Finish());
}

void DSSubtotaller::EndOpenGroups() {
  // The last group is ended first, so that its values have reached this subtotal before this one
  // finishes. The totaller is told last, once the totals are complete.
  if (node_ && !node_->GetGroups().empty()) node_->GetGroups().back()->EndOpenGroups();
  endGroup(true);
  level_.totaller.OnEnded(*this);
}

// ---- Finishing

void DSSubtotaller::NumberFirst(uint32_t& counter, bool endGroups) {
  // Gives reading position and sorted index the same start. Only the innermost groups raise the
  // counter, so records are not counted again at outer levels: groups of 3 and 2 records start at
  // 0 and 3, and the counter ends at 5. Ending comes after the groups below, as their values must
  // be merged in first.
  StartAt(counter);
  if (node_)
    for (DSGroupSubtotaller* group : node_->Settle()) group->NumberFirst(counter, endGroups);
  else
    counter += recordCount_;
  if (endGroups) endGroup(true);
}

// Merges outward without finishing, inner groups first. NumberAgain finishes later.
void DSSubtotaller::RollUpAll() {
  if (node_)
    for (DSGroupSubtotaller* group : node_->GetGroups()) group->RollUpAll();
  rollUp();
}

uint32_t DSSubtotaller::SortAndCut() {
  if (!node_) return 0;
  // The node cuts its own groups first, so only those that remain are searched further. If groups
  // with 2 records go here and 1 more record goes deeper down, a count of 10 becomes 7, and the
  // caller takes the same 3 off its own.
  uint32_t removed = node_->SortAndCut();
  for (DSGroupSubtotaller* group : node_->GetGroups()) removed += group->SortAndCut();
  recordCount_ -= removed;
  return removed;
}

void DSSubtotaller::ArrangeHierarchy() {
  if (!node_) return;
  for (DSGroupSubtotaller* group : node_->GetGroups()) group->ArrangeHierarchy();
  node_->ArrangeHierarchy();
}

// Sets only the sorted index; asRead_ keeps the place where the records were read. If groups of 3
// and 2 records change places, they now start at 0 for the second and 2 for the first, while their
// reading positions stay 3 and 0. A subtotal may end before its groups here because nothing is
// merged outward any more.
void DSSubtotaller::NumberAgain(uint32_t& counter) {
  firstSortedIndex_ = counter;
  level_.totaller.CountGroup(GetLevel());
  endGroup(false);
  if (node_)
    for (DSGroupSubtotaller* group : node_->GetGroups()) group->NumberAgain(counter);
  else
    counter += recordCount_;
}

void DSSubtotaller::ComputePercentages(std::vector<const DSSummaryArray*>& byLevel) {
  // byLevel is a stack from the outermost subtotal down to this one. Each call takes off what it
  // put on, so sibling groups see the same outer levels.
  byLevel.push_back(&summaries_);
  for (uint16_t index : level_.info.GetPercentages()) {
    const DSSummaryInfo& info = level_.info.GetSummaries()[index];
    // The search runs from the outermost level inward, so the first level that has the total's
    // field supplies the divisor.
    for (const DSSummaryArray* outer : byLevel) {
      const auto total = outer->GetInfos()->Find(info.GetSecondField());
      if (!total || !info.GetSummaryField()) continue;
      QMThrowError(summaries_.ComputePercentage(*info.GetSummaryField(), outer->GetResultBytesAt(*total)));
      break;  // A chart's percentage may be of itself, as it is on an outer level.
    }
  }
  if (node_)
    for (DSGroupSubtotaller* group : node_->GetGroups()) group->ComputePercentages(byLevel);
  byLevel.pop_back();
}

// ---- Groups

DSGroupSubtotaller::DSGroupSubtotaller(DSSubgroupNode& parent, const GroupKey& key)
    : DSSubtotaller(parent.level()),
      parent_(&parent),
      first_(level_.arena, key.first),
      second_(level_.arena, key.second) {}

int DSGroupSubtotaller::Compare(const GroupKey& key) const {
  return compareGroups(*level_.group, GetKey(), key);
}

// Meant for a key that counts as equal to the group's own. Strings and booleans are compared byte
// by byte, so "abc" in a group kept as "ABC" sets the flag; other types never do. Once set, it
// stays.
void DSGroupSubtotaller::NoteSpelling(const GroupKey& key) {
  const DSGroupSubtotalInfo& group = *level_.group;
  const auto differs = [](FieldType type, const auto& its, const ArenaValue& own) {
    return (type == FieldType::String || type == FieldType::Boolean) && its != own.bytes();
  };
  hasSeveralSpellings_ |= differs(group.GetOrder().type, key.first, first_) ||
                          differs(group.GetSecondOrder().type, key.second, second_);
}

void DSGroupSubtotaller::noteSpellingsOf(const DSGroupSubtotaller& other) {
  // Comparing keys is not enough: two groups may both be kept as "ABC" while the other has also
  // met "abc", so its flag is taken over too.
  NoteSpelling(other.GetKey());
  hasSeveralSpellings_ |= other.hasSeveralSpellings_;
}

void DSGroupSubtotaller::MergeHierarchyChild(const DSGroupSubtotaller& child) {
  // Merges only the summaries listed as hierarchical. The record count and ranges stay those of
  // the group itself.
  summaries_.Merge(child.summaries_, level_.info.GetHierarchical(), level_.arena);
}

// ---- Merged groups

std::span<const RecordRange> DSMergedGroupSubtotaller::GetRanges() const {
  // Without absorbed groups the records came through AddRecord and form the one range in asRead_.
  return ranges_.empty() ? DSGroupSubtotaller::GetRanges() : std::span(ranges_.begin(), ranges_.size());
}

// The group must be of the same level, since cross-tabs are paired by index and both must have a
// node or both none. Its ranges are added one at a time because it may itself be merged.
void DSMergedGroupSubtotaller::Absorb(DSGroupSubtotaller& group) {
  summaries_.Merge(group.GetSummaries(), level_.arena);
  noteSpellingsOf(group);
  for (size_t i = 0; i < GetCrossTabs().size(); ++i)
    QMThrowError(GetCrossTabs()[i]->Absorb(*group.GetCrossTabs()[i]));
  for (RecordRange range : group.GetRanges()) addRange(range);
  // The lowest range must stand in asRead_, whose start is given out as the first reading
  // position. This replaces what was there, so a subtotal that absorbs groups should not also be
  // fed records.
  asRead_ = ranges_[0];
  recordCount_ += group.GetRecordCount();
  if (node_) node_->Absorb(*group.GetChildNode());
}

void DSMergedGroupSubtotaller::addRange(RecordRange added) {
  // Finds the first range that starts after the new one, which is also the place to insert it.
  const auto next =
      size_t(std::ranges::upper_bound(ranges_, added.start, {}, &RecordRange::start) - ranges_.begin());
  // The later neighbour is joined first, so that a range filling a gap closes it fully. With 3
  // from 0 and 2 from 5, adding 2 from 3 first grows to 4 from 3, then joins the earlier range as
  // 7 from 0.
  if (next < ranges_.size() && ranges_[next].start == added.start + added.count) {
    added.count += ranges_[next].count;
    ranges_.erase(next);
  }
  if (next && ranges_[next - 1].start + ranges_[next - 1].count == added.start)
    ranges_[next - 1].count += added.count;
  else
    ranges_.insert(level_.arena, next, added);
}

}  // namespace vr
