// Handles of subtotals in memory.
#include "engine/totals/cross_tab_totaller.h"
#include "engine/totals/subgroup_node.h"

namespace vr {
namespace {

// The level decides the type: only the report has level 0, and every other subtotal is a
// DSGroupSubtotaller. The result is null for the report.
const DSGroupSubtotaller* asGroup(const DSSubtotaller& subtotal) {
  return subtotal.GetLevel() ? static_cast<const DSGroupSubtotaller*>(&subtotal) : nullptr;
}

// Returns a reference, so the empty record must outlive the call and is static. It gives depth 0
// and no children to the report and to groups outside a hierarchy.
const HierarchyRecord& hierarchyOf(const DSSubtotaller& subtotal) {
  static const HierarchyRecord kNone{};
  const DSGroupSubtotaller* group = asGroup(subtotal);
  return group && group->hierarchy ? *group->hierarchy : kNone;
}

}  // namespace

// The handle refers to the subtotal without owning it, so the arena that holds the subtotal must
// outlast the handle.
TreeSubtotalHandle::TreeSubtotalHandle(DSTotallerBase& totaller, const DSSubtotaller& subtotal,
                                       const GroupPath& path)
    : DSSubtotalHandle(totaller, subtotal.level().info, path), subtotal_(subtotal) {}

MergeKind TreeSubtotalHandle::GetMergeKind() const {
  return subtotal_.GetMergeKind();
}
uint16_t TreeSubtotalHandle::GetHierarchyDepth() const {
  return hierarchyOf(subtotal_).depth;
}
uint32_t TreeSubtotalHandle::GetHierarchyChildCount() const {
  return hierarchyOf(subtotal_).childCount;
}

uint32_t TreeSubtotalHandle::firstSortedIndex() const {
  return subtotal_.GetFirstSortedIndex();
}
uint32_t TreeSubtotalHandle::GetRecordCount() const {
  return subtotal_.GetRecordCount();
}
uint32_t TreeSubtotalHandle::GetRangeCount() const {
  return uint32_t(subtotal_.GetRanges().size());
}
// An index past the last range gives an empty range at 0 instead of reading beyond the span.
RecordRange TreeSubtotalHandle::GetRange(uint32_t index) const {
  return index < GetRangeCount() ? subtotal_.GetRanges()[index] : RecordRange{};
}

// A totaller that does not know where its records lie keeps the key of the first one.
bool TreeSubtotalHandle::IsNamedByFirstRecord() const {
  // Only a group with a value of its own can take its spelling from a record, so Others is ruled
  // out along with the report.
  const DSGroupSubtotaller* group = asGroup(subtotal_);
  return group && totaller_.IsPlainTotaller() && group->HasSeveralSpellings() &&
         group->GetMergeKind() == MergeKind::None;
}

// Only for groups: asGroup gives null for the report. The stored key is the answer unless the
// first record decides the spelling; then that record's key is read once and kept in readKey_,
// whose bytes the returned key points to. If the read fails, `key` still holds the stored one.
ErrorCode TreeSubtotalHandle::getKey(GroupKey& key) const {
  key = asGroup(subtotal_)->GetKey();
  if (!IsNamedByFirstRecord()) return 0;
  const TotallerLevel& level = subtotal_.level();
  if (!readKey_)
    if (auto e = totaller_.ReadGroupKey(GetLevel(), level.keyFields, GetFirstReadingPosition(), readKey_))
      return e;
  key = readKey_->Get();
  return 0;
}

ErrorCode TreeSubtotalHandle::GetSummaries(const DSSummaryArray*& summaries) const {
  summaries = &subtotal_.GetSummaries();
  return 0;
}

ErrorCode TreeSubtotalHandle::GetCrossTab(const DSCrossTabTotallerInfo& info,
                                          Ref<DSCrossTabGrid>& grid) const {
  grid = nullptr;
  // Cross-tabs are matched by the address of their description, not by content. The grid stays
  // null, with success, if none at this level has that description.
  for (const auto& crossTab : subtotal_.GetCrossTabs())
    if (&crossTab->GetInfo() == &info) grid = crossTab->GetGrid();
  return 0;
}

// ---- Other groups

uint32_t TreeSubtotalHandle::GetChildCount() const {
  // The innermost level has no node, and so no children.
  const DSSubgroupNode* node = subtotal_.GetChildNode();
  return node ? node->GetGroups().size() : 0;
}

// The index must be below GetChildCount(), which also guarantees that the node exists. GetChild
// checks this.
SubtotalHandle TreeSubtotalHandle::child(uint32_t index) const {
  return std::make_unique<TreeSubtotalHandle>(totaller_, *subtotal_.GetChildNode()->GetGroups()[index],
                                              pathOf(GetLevel() + 1, index));
}

std::optional<uint32_t> TreeSubtotalHandle::childHolding(uint32_t sortedIndex) const {
  const DSSubgroupNode* node = subtotal_.GetChildNode();
  return node ? node->FindPosition(sortedIndex, IndexKind::Sorted) : std::nullopt;
}

// A subtotal does not store its position, so its parent's node is searched for the group that
// holds its first sorted index. The report has no parent node and thus no siblings.
SubtotalHandle TreeSubtotalHandle::sibling(int step) const {
  const DSSubgroupNode* node = subtotal_.GetParentNode();
  const std::optional<uint32_t> own =
      node ? node->FindPosition(subtotal_.GetFirstSortedIndex(), IndexKind::Sorted) : std::nullopt;
  if (!own) return nullptr;
  // The same wrapping makes a step back work: 3 + 4294967295 is 2.
  const uint32_t position = *own + uint32_t(step);  // Below 0 it wraps round, and is too high.
  if (position >= node->GetGroups().size()) return nullptr;
  return std::make_unique<TreeSubtotalHandle>(totaller_, *node->GetGroups()[position],
                                              pathOf(GetLevel(), position));
}

// Must not be called for the report, which has no parent. The path loses its last step, so a group
// at level 3 passes on the first two.
SubtotalHandle TreeSubtotalHandle::parent() const {
  return std::make_unique<TreeSubtotalHandle>(totaller_, *subtotal_.GetParent(),
                                              path.first(uint16_t(GetLevel() - 1)));
}

}  // namespace vr
