/*
 * Works out from a report's definition what each level totals, where each summary gets its values
 * and how the groups are ordered. Create runs build, which first makes the groups, then deals the
 * summaries out to the levels, then goes from the innermost level outwards to choose feeds and
 * fill the index lists, and last takes over the sorts by totals. The level objects refer back to
 * their DSTotallerInfo for what all levels share. Spilling can be set after build, so what depends
 * on it is worked out at each call and not stored.
 */
#include "engine/totals/totaller_info.h"

#include "engine/grids/object/cross_tab_object.h"
#include "engine/totals/cross_tab_info.h"
#include "report/bands/areas.h"
#include "report/definition/formatted_report.h"
#include "report/definition/sort_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/used_fields.h"
#include "report/objects/group_naming.h"
#include "report/objects/report_object.h"

namespace vr {

// ---- One level

DSSubtotalInfo::DSSubtotalInfo(const DSTotallerInfo& totaller, uint16_t level)
    : totaller_(totaller), level_(level), consumerLevel_(level) {}
// Defined here since the header only declares DSCrossTabTotallerInfo, and the list of owned
// cross-tabs needs the complete type to delete them.
DSSubtotalInfo::~DSSubtotalInfo() = default;

// The cast relies on the caller having asked IsCrossTabObject. An empty description is dropped, so
// a later search for that cross-tab finds null.
ErrorCode DSSubtotalInfo::describeCrossTab(RDReportObject& crossTab) {
  if (auto e = static_cast<RDCrossTabObject&>(crossTab).GetDefinition().CheckGroupFields()) return e;
  auto info = std::make_unique<DSCrossTabTotallerInfo>(totaller_, level_, crossTab);
  if (!info->IsEmpty()) crossTabs_.push_back(std::move(info));
  return 0;
}

// With a first totalled level of 2, levels 0 and 1 answer false. chooseFeed makes the same
// comparison and gives their summaries no feed, so the two must change together.
bool DSSubtotalInfo::KeepsSummaries() const {
  return level_ >= totaller_.GetFirstTotalledLevel();
}

bool DSSubtotalInfo::EndsGroupsOnClose() const {
  return totaller_.EndsGroupsOnClose();
}

DSGroupSubtotalInfo::DSGroupSubtotalInfo(const DSTotallerInfo& totaller, uint16_t level,
                                         const RDGroupOptions& options)
    : DSSubtotalInfo(totaller, level),
      options_(options, CountedAs::Hold),
      orderFormula_(nullptr, options.GetSpecifiedOrderFormula(), CountedAs::Hold),
      nameFormula_(nullptr, NamingFormulaOf(options), CountedAs::Hold) {
  // The second field is often null, and its order then has the type Unknown. Both orders share the
  // condition and the direction of the level.
  auto orderOf = [&](const RDFieldDefinition* field) {
    return ValueOrder{field ? field->GetValueType() : FieldType::Unknown, uint16_t(options.GetCondition()),
                      options.GetSortDirection() == vrDescendingOrder, totaller.GetStringCompare()};
  };
  order_ = orderOf(GetGroupField());
  secondOrder_ = orderOf(GetSecondField());
}

RDFieldDefinition* DSGroupSubtotalInfo::GetGroupField() const {
  return options_.GetSortDirection() == vrSpecifiedOrder ? GetOrderFormula() : options_.GetConditionField();
}

RDFieldDefinition* DSGroupSubtotalInfo::GetSecondField() const {
  return options_.IsSpecifiedOrderWithOthersGrouped() ? options_.GetConditionField() : nullptr;
}

RDFormulaFieldDefinition* DSGroupSubtotalInfo::GetNameFormula() const {
  return nameFormula_.get();
}

bool DSGroupSubtotalInfo::IsDiscarded(const void* value) const {
  return HasDiscardedGroup() && (!value || DSDataValue::ToDouble(order_.type, value) == kDiscardedKey);
}

// Asks GetSpill and not EndsGroupsOnClose, so it also holds where groups are sorted by their
// totals later.
bool DSGroupSubtotalInfo::GroupsArriveInOrder() const {
  return IsOriginalOrder() || GetTotallerInfo().GetSpill();
}

// A level marked hierarchical that lacks one of the fields, or has the same one twice, answers
// false and so does not count as a summary sort. CanSpill still refuses it, since that looks at
// the mark alone.
bool DSGroupSubtotalInfo::ArrangesHierarchy() const {
  const RDFieldDefinition *instance = options_.GetInstanceIdField(), *parent = options_.GetParentIdField();
  return IsHierarchical() && instance && parent && instance != parent;
}

// ---- All levels

ErrorCode DSTotallerInfo::Create(Ref<DSTotallerInfo>& made, const RDFormattedReport& report, bool preTotalled,
                                 bool rollUp, uint16_t firstTotalledLevel) {
  // Set again only once build has succeeded, so a failure leaves the caller with null and not with
  // a half-built object.
  made = nullptr;
  return guarded([&]() -> ErrorCode {
    auto info = Ref<DSTotallerInfo>::adopt(
        new DSTotallerInfo(report.GetDefinition().GetStringCompare(), firstTotalledLevel));
    if (auto e = info->build(report, preTotalled, rollUp)) return e;
    made = std::move(info);
    return 0;
  });
}

const DSSubtotalInfo& DSTotallerInfo::GetSubtotalInfo(uint16_t level) const {
  if (level) return GetGroupInfo(level);
  return report_;
}

// Casting const away is sound because the method itself is not const, and neither the report nor
// the groups are const objects.
DSSubtotalInfo& DSTotallerInfo::subtotalInfo(uint16_t level) {
  return const_cast<DSSubtotalInfo&>(GetSubtotalInfo(level));
}

bool DSTotallerInfo::HasPercentages() const {
  return !report_.GetPercentages().empty() ||
         std::ranges::any_of(groups_, [](auto& group) { return !group->GetPercentages().empty(); });
}

// False until SetSpill(true) has been called, since EndsGroupsOnClose includes that setting.
bool DSTotallerInfo::CanSpill() const {
  return EndsGroupsOnClose() && std::ranges::none_of(groups_, [](auto& group) {
           return group->GetOptions().GetTopOrBottomN() || group->IsOriginalOrder() ||
                  group->IsHierarchical();
         });
}

ErrorCode DSTotallerInfo::build(const RDFormattedReport& report, bool preTotalled, bool rollUp) {
  levelCount_ = report.GetNumberOfLevels();
  for (const RDGroupAreaPair* pair : report.GetGroupPairs()) {
    // The count is read before the group is added, so the first pair becomes level 1 and the
    // second level 2.
    groups_.push_back(
        std::make_unique<DSGroupSubtotalInfo>(*this, GetGroupCount() + 1, pair->GetGroupOptions()));
    summarySort_ |= groups_.back()->ArrangesHierarchy();
  }
  // Nothing in a file tells with which summaries its totals were made, so these must follow from the report.
  // Runs of other levels may have summaries of their own.
  const auto isWanted = [&](const RDSummaryFieldDefinition& summary) {
    return summary.GetUsesOfReport() > 0 || report.GetUsedFields()->HasExtraSummary(summary);
  };
  for (RDFieldDefinition* field : report.GetDefinition().GetFieldManager().GetFields(FieldKind::Summary)) {
    auto& summary = static_cast<RDSummaryFieldDefinition&>(*field);
    // Kept signed until its range is tested: as uint16_t, -1 would turn into 65535.
    const int16_t level = summary.GetGroupNumber();
    if (summary.GetLocationKind() == SummaryLocation::AreaPair && isWanted(summary) && level >= 0 &&
        level <= GetGroupCount())
      subtotalInfo(uint16_t(level)).summaries_->Add(summary, text_);
  }
  // From the innermost level outwards, so that the source of a summary is settled before it.
  for (auto level = uint16_t(GetGroupCount() + 1); level--;) {
    // With two groups the loop comes here for levels 2, 1 and 0.
    DSSubtotalInfo& info = subtotalInfo(level);
    for (uint16_t i = 0; i < info.summaries_->size(); ++i)
      if (auto e = chooseFeed((*info.summaries_)[i], level, report, preTotalled, rollUp)) return e;
    listSummaries(info);
    if (auto e = describeGrids(info, report.GetAreaPairForLevel(level))) return e;
  }
  // Needs the summaries to be dealt out already, since a sort key is an index into its group's
  // list.
  takeSummarySorts(report);
  return 0;
}

// Takes the nearest deeper level that has a fitting summary. If levels 0, 1 and 2 hold sums that
// can be merged, 0 draws on 1 and 1 on 2, while 2 finds no source and stays with the records.
ErrorCode DSTotallerInfo::chooseFeed(DSSummaryInfo& summary, uint16_t level, const RDFormattedReport& report,
                                     bool preTotalled, bool rollUp) {
  if (level < firstTotalledLevel_ || summary.IsPercentage()) {
    summary.SetFeed(SummaryFeed::None);
    return 0;
  }
  // Leaves before preTotalled is looked at, so that flag has no effect without roll-up.
  if (!rollUp) return 0;
  for (uint16_t deeper = level + 1; deeper <= GetGroupCount(); ++deeper) {
    const DSSummaryInfoList& others = GetSubtotalInfo(deeper).GetSummaries();
    for (uint16_t i = 0; i < others.size(); ++i)
      if (summary.CanBeMergedFrom(others[i])) {
        summary.SetSource(others[i], deeper, i);
        return 0;
      }
  }
  if (!preTotalled) return 0;
  // In a report without groups, level 0 is the innermost and takes the totalled records itself.
  if (level == GetGroupCount())
    summary.SetFeed(SummaryFeed::TotalledRecords);
  else if (report.GetUsedFields()->Contains(summary.GetSummaryField()))
    return QMSetError(error::notSupported);
  else
    summary.SetFeed(SummaryFeed::None);  // Only areas within the groups name it, and these are hidden.
  return 0;
}

void DSTotallerInfo::listSummaries(DSSubtotalInfo& info) {
  // One entry for each level, even if it stays empty, because GetMergedFrom indexes without a
  // check.
  info.mergedFrom_.resize(GetGroupCount() + 1u);
  for (uint16_t i = 0; i < info.summaries_->size(); ++i) {
    const DSSummaryInfo& summary = info.GetSummaries()[i];
    if (summary.IsPercentage()) info.percentages_.push_back(i);
    if (summary.IsHierarchical()) info.hierarchical_.push_back(i);
    if (summary.GetFeed() == SummaryFeed::Merged) {
      info.mergedFrom_[summary.GetSourceLevel()].push_back(i);
      // Outer levels come later in build and overwrite this. If levels 1 and 0 both merge from 2,
      // level 2 ends up with 0.
      subtotalInfo(summary.GetSourceLevel()).consumerLevel_ = info.level_;
    } else if (summary.GetFeed() != SummaryFeed::None) {
      info.recordFed_.push_back(i);
    }
  }
}

ErrorCode DSTotallerInfo::describeGrids(DSSubtotalInfo& info, const RDAreaPair* pair) {
  if (!pair) return 0;
  for (bool header : {true, false})
    for (auto& section : pair->GetArea(header).GetSections())
      for (auto& object : section->GetObjects())
        if (object->IsCrossTabObject())
          if (auto e = info.describeCrossTab(*object)) return e;
  return 0;
}

const DSCrossTabTotallerInfo* DSTotallerInfo::FindCrossTabTotallerInfo(const RDReportObject& crossTab) const {
  // Compares addresses, so an equal copy of the cross-tab object is not found.
  for (uint16_t level = 0; level <= GetGroupCount(); ++level)
    for (const auto& info : GetSubtotalInfo(level).GetCrossTabs())
      if (&info->GetCrossTab() == &crossTab) return info.get();
  return nullptr;
}

// A percentage orders groups as the summary does of which it is one.
void DSTotallerInfo::takeSummarySorts(const RDFormattedReport& report) {
  for (const RDSortField* sort : report.GetGroupSortFields()) {
    // Set before the field is examined: even a sort that yields no key below rules out ending
    // groups early.
    summarySort_ = true;
    auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(sort->GetField());
    // A field that is no summary gets 0, which the next test skips together with summaries of the
    // whole report.
    const int32_t level = summary ? summary->GetGroupNumber() : 0;
    if (level < 1 || level > GetGroupCount()) continue;
    DSGroupSubtotalInfo& group = *groups_[size_t(level) - 1];
    if (auto index =
            group.GetSummaries().Find(summary->IsPercentage() ? summary->GetSummarizedField() : summary))
      group.sortKeys_.push_back({*index, sort->GetDirection() == vrDescendingOrder});
  }
}

}  // namespace vr
