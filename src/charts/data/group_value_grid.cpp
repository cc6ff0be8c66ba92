/*
 * Keeps a chart's conditions in step with the report's groups from level_ inwards, and its
 * summaries in step with the innermost of them. A changed level or a hint from a followed group
 * leads to FollowGroups, which rebuilds the conditions first and then asks the field manager for
 * matching summaries of the new innermost group. sources_ must stay parallel to conditions_, and a
 * source that is not null has this grid as a dependent. The stored forms hold just the number of
 * conditions, so loading sets storedConditions_ and ResolveAfterLoad takes the options from the
 * report's groups.
 */
#include "charts/data/group_value_grid.h"

#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_descriptions.h"
#include "report/fields/field_manager.h"
#include "report/hints.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

constexpr uint16_t kGroupGridTag = 287, kGroupGridEnd = 288;

}  // namespace

RDGroupValueGridDefinition::RDGroupValueGridDefinition(RDReportDefinition& report)
    : RDStandardValueGridDefinition(report) {}

RDGroupValueGridDefinition::~RDGroupValueGridDefinition() {
  // In a destructor the virtual call still reaches this class's version, which takes the grid off
  // the groups it follows.
  DeleteAllConditionOptions();
}

// ---- Conditions

void RDGroupValueGridDefinition::follow(RDGroupAreaPair* group, RDGroupAreaPair* before) {
  // The old group goes first: if both are the same one, a removal afterwards would undo the
  // addition.
  if (before) before->RemoveDependent(this);
  if (group) group->AddDependent(this);
}

void RDGroupValueGridDefinition::AddConditionOptions(const RDGroupOptions& options) {
  conditions_.push_back(std::make_unique<RDGroupOptions>(options));
  sources_.push_back(options.GetLinkedOwner());
  follow(sources_.back(), nullptr);
}

void RDGroupValueGridDefinition::ReplaceConditionOptions(size_t i, const RDGroupOptions& options) {
  if (i >= conditions_.size()) return;
  conditions_[i] = std::make_unique<RDGroupOptions>(options);
  follow(options.GetLinkedOwner(), std::exchange(sources_[i], options.GetLinkedOwner()));
}

void RDGroupValueGridDefinition::DeleteConditionOptions(size_t i) {
  if (i >= conditions_.size()) return;
  follow(nullptr, sources_[i]);
  conditions_.erase(conditions_.begin() + ptrdiff_t(i));
  sources_.erase(sources_.begin() + ptrdiff_t(i));
}

void RDGroupValueGridDefinition::DeleteAllConditionOptions() {
  while (!conditions_.empty()) DeleteConditionOptions(conditions_.size() - 1);
}

// ---- Following the groups of the report

void RDGroupValueGridDefinition::SetPlacement(const RDAreaPair* pair) {
  const uint16_t before = level_;
  RDStandardValueGridDefinition::SetPlacement(pair);
  if (!pair) {
    DeleteAllConditionOptions();
    ClearSummaryFields();
  } else if (level_ != before) {
    FollowGroups();
  }
}

void RDGroupValueGridDefinition::OnDependencyChanged(QMObject*, int32_t hint, intptr_t) {
  if (hint != HintDeleted && hint != HintGroupNumberChanged && hint != HintGroupConditionChanged) return;
  if (const RDReportDocument* document = report_.GetDocument(); document && !document->IsClosing())
    return FollowGroups();
  // With no document, or one that is closing, no group is looked up any more and the grid lets go
  // of everything.
  ClearSummaryFields();
  DeleteAllConditionOptions();
}

void RDGroupValueGridDefinition::FollowGroups() {
  // The present number of conditions is the most that can come back, so it may shrink here but not
  // grow: if two become one for want of groups, one remains after moving back.
  rebuildConditions(conditions_.size());
  retargetSummaries();
}

void RDGroupValueGridDefinition::rebuildConditions(size_t wanted) {
  DeleteAllConditionOptions();
  wanted = std::min(wanted, size_t(report_.GetNumberOfGroups()));
  // With level_ 1 and two conditions this takes the groups of index 1 and 2. An index without a
  // group is passed over.
  for (size_t i = 0; i < wanted; ++i)
    if (const RDGroupAreaPair* group = report_.GetGroupAreaPair(uint16_t(level_ + i)))
      AddConditionOptions(group->GetGroupOptions());
}

// All summaries move to the innermost of the groups that are shown.
void RDGroupValueGridDefinition::retargetSummaries() {
  // Until ResolveAfterLoad has made the conditions, the stored summaries stay.
  if (storedConditions_ || summaries_.empty()) return;
  // The references keep the fields in the report while the summaries that used them go.
  std::vector<Summary> before = std::exchange(summaries_, {});
  RDGroupAreaPair* innermost =
      conditions_.empty() ? nullptr : report_.GetGroupAreaPair(uint16_t(level_ + conditions_.size() - 1));
  // With no group to summarize for, the summaries are dropped, as summaries_ is already empty.
  if (!innermost) return;
  for (Summary& shown : before)
    if (RDSummaryFieldDefinition* moved = shown.field ? moveTo(innermost, shown) : nullptr) {
      AddSummaryField(*moved);
      // The new entry does not know the first level of the whole, so it is handed on; moveTo may
      // just have noted it.
      summaries_.back().wholeLevel = shown.wholeLevel;
    }
}

// Answers null if the summary's field has gone.
RDSummaryFieldDefinition* RDGroupValueGridDefinition::moveTo(RDGroupAreaPair* innermost,
                                                             Summary& shown) const {
  SummaryOperands operands = shown.field->GetOperands();
  const bool isPercentage = shown.field->IsPercentage();
  int16_t wholeLevel = shown.field->GetPercentageBaseGroup();
  if (const auto* part = dynamic_cast<const RDSummaryFieldDefinition*>(operands.field);
      isPercentage && part) {
    // A percentage has another summary as its field, so the operands to use for the new group are
    // those of that inner summary. The level of the whole is noted on the first move and not
    // overwritten later.
    operands = part->GetOperands();
    if (shown.wholeLevel < 0) shown.wholeLevel = wholeLevel;
  }
  operands.hierarchical = vrHierarchicalSummaryNone;
  if (!operands.field) return nullptr;
  RDFieldManager& fields = report_.GetFieldManager();
  RDSummaryFieldDefinition *summary = nullptr, *whole = nullptr;
  if (fields.GetGroupSummaryField(innermost, operands, summary)) return nullptr;
  if (!isPercentage) return summary;

  // The whole must lie outside the innermost group, but its first level is not forgotten. If that
  // is 2 and the innermost group has number 2, the whole moves to level 1; on a later move to
  // group number 4, max(1, 2) brings level 2 back.
  wholeLevel = std::min(std::max(wholeLevel, shown.wholeLevel), int16_t(innermost->GetGroupNumber() - 1));
  // Holds the part while the whole is fetched, since no percentage uses it yet.
  const FieldReference kept(nullptr, summary);
  RDAreaPair* wholePair = report_.GetAreaPairForLevel(uint16_t(std::max<int16_t>(wholeLevel, 0)));
  if (!wholePair || fields.GetGroupSummaryField(wholePair, operands, whole)) return nullptr;
  if (fields.GetGroupSummaryField(innermost, {summary, vrSTDPercentage, whole}, summary)) return nullptr;
  return summary;
}

std::vector<int16_t> RDGroupValueGridDefinition::GetPercentageLevels() const {
  std::vector<int16_t> levels;
  for (const Summary& summary : summaries_) levels.push_back(summary.wholeLevel);
  return levels;
}

void RDGroupValueGridDefinition::SetPercentageLevels(const std::vector<int16_t>& levels) {
  for (size_t i = 0; i < std::min(levels.size(), summaries_.size()); ++i)
    summaries_[i].wholeLevel = levels[i];
}

// ---- Stored forms

ErrorCode RDGroupValueGridDefinition::ResolveAfterLoad() {
  // Once the count is zero, retargetSummaries is no longer held back and a second call does
  // nothing.
  const size_t stored = std::exchange(storedConditions_, 0);
  if (stored) rebuildConditions(stored);
  return 0;
}

ErrorCode RDGroupValueGridDefinition::SaveTSLV(QMTSLVStream& stream) {
  if (auto e = stream.BeginRecord(kGroupGridTag, kRecordVersion, 4)) return e;
  if (auto e = stream.WriteWord(level_)) return e;
  if (auto e = stream.WriteDWord(uint32_t(summaries_.size()))) return e;
  for (const Summary& summary : summaries_)
    if (auto e = summary.field.Save(stream)) return e;
  if (auto e = stream.WriteDWord(uint32_t(conditions_.size()))) return e;
  if (auto e = stream.EndRecord()) return e;
  return writeEndMark(stream, kGroupGridEnd);
}

ErrorCode RDGroupValueGridDefinition::LoadTSLVBody(QMTSLVStream& stream) {
  uint32_t count;
  if (auto e = stream.ReadWord(level_)) return e;
  if (auto e = stream.ReadDWord(count)) return e;
  for (; count; --count) {
    FieldReferenceTo<RDSummaryFieldDefinition> field;
    if (auto e = field.Load(stream)) return e;
    // A reference that finds no field is passed over, so fewer summaries may come back than were
    // counted.
    if (field) AddSummaryField(*field);
  }
  if (auto e = stream.ReadDWord(storedConditions_)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  return readEndMark(stream, kGroupGridEnd);
}

ErrorCode RDGroupValueGridDefinition::StoreToArchive(QMArchive& archive) {
  // LoadFromArchive reads the numbers in this order. Unlike in the record, the number of
  // conditions comes before that of the summaries.
  for (size_t number : {size_t(level_), conditions_.size(), summaries_.size()})
    if (auto e = archive.WriteWord(uint16_t(number))) return e;
  for (const Summary& summary : summaries_) {
    if (!summary.field) return QMSetError(error::notSupported);
    if (auto e = summary.field->WriteEmbeddedDescription(archive)) return e;
  }
  return 0;
}

// The summaries are made for the innermost of the groups that are shown.
ErrorCode RDGroupValueGridDefinition::LoadFromArchive(QMArchive& archive) {
  uint16_t conditions, count;
  for (uint16_t* number : {&level_, &conditions, &count})
    if (auto e = archive.ReadWord(*number)) return e;
  storedConditions_ = conditions;
  const size_t kept = size_t(level_) + conditions;
  const size_t innermost = std::min(kept, size_t(report_.GetNumberOfGroups()));
  RDAreaPair* pair = report_.GetAreaPairForLevel(uint16_t(innermost));
  if (!pair) return QMSetError(error::notSupported);
  // With level_ 1, two conditions and a report of two groups, kept is 3 but innermost is 2. The
  // summaries are then made for level 2, and Outside tells ReadSummaryOfPair that this is not the
  // stored level.
  const PercentageBase base = innermost == kept ? PercentageBase::AsKept : PercentageBase::Outside;
  for (; count; --count) {
    RDFieldDefinition* field = nullptr;
    if (auto e = ReadSummaryOfPair(report_.GetFieldManager(), archive, *pair, base, field)) return e;
    auto* summary = dynamic_cast<RDSummaryFieldDefinition*>(field);
    if (!summary) return QMSetError(error::unsupportedVersion);
    AddSummaryField(*summary);
  }
  // An archive is resolved at once, so the report's groups must be there before the grid is
  // loaded.
  return ResolveAfterLoad();
}

}  // namespace vr
