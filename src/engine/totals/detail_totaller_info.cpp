// What the totaller of a chart or a map totals: the object's summaries on the innermost of its levels, and on
// others what orders the groups there, or is the whole of a percentage. Also called DSDetailTotallerInfo.
#include "charts/data/detail_value_grid.h"
#include "engine/totals/totaller_info.h"
#include "report/definition/report_definition.h"

namespace vr {
namespace {

RDSummaryFieldDefinition* asSummary(RDFieldDefinition* field) {
  return dynamic_cast<RDSummaryFieldDefinition*>(field);
}

// What a percentage is taken of, or the summary itself.
RDSummaryFieldDefinition* partOf(RDSummaryFieldDefinition* summary) {
  return summary && summary->IsPercentage() ? asSummary(summary->GetSummarizedField()) : summary;
}

}  // namespace

ErrorCode DSTotallerInfo::CreateForDetails(Ref<DSTotallerInfo>& made,
                                           const RDDetailValueGridDefinition& definition) {
  made = nullptr;
  return guarded([&] {
    auto info = Ref<DSTotallerInfo>::adopt(
        new DSTotallerInfo(definition.GetReportDefinition().GetStringCompare(), 0));
    info->build(definition);
    made = std::move(info);
  });
}

void DSTotallerInfo::build(const RDDetailValueGridDefinition& definition) {
  // Only the first two conditions make levels of groups.
  const size_t levels =
      std::min(definition.GetConditionCount(), RDDetailValueGridDefinition::kSortedConditions);
  levelCount_ = uint16_t(levels + 1);
  for (uint16_t level = 1; level <= levels; ++level) {
    groups_.push_back(
        std::make_unique<DSGroupSubtotalInfo>(*this, level, *definition.GetConditionOptions(level - 1u)));
    summarySort_ |= groups_.back()->ArrangesHierarchy();
  }

  auto add = [&](size_t level, RDSummaryFieldDefinition* field) {
    DSSummaryInfoList& list = *subtotalInfo(uint16_t(level)).summaries_;
    if (!field || list.Find(field)) return;
    DSSummaryInfo& summary = list.Add(*field, text_);
    const auto shown = definition.FindSummaryField(*field);
    summary.firstRecordOnly = shown && !definition.IsSummarized(*shown);
    if (summary.IsPercentage()) summary.SetFeed(SummaryFeed::None);
  };
  for (size_t i = 0; i < definition.GetSummaryCount(); ++i) {
    RDSummaryFieldDefinition* summary = definition.GetSummaryField(i);
    add(levels, summary);
    if (!summary->IsPercentage()) continue;
    add(levels, partOf(summary));
    add(std::clamp<size_t>(size_t(std::max<int16_t>(summary->GetPercentageBaseGroup(), 0)), 0, levels),
        asSummary(summary->GetSecondarySummarizedField()));
  }
  for (size_t level = 1; level <= levels; ++level)
    for (const auto& key : definition.GetSortFields(level - 1)) {
      RDSummaryFieldDefinition* ranking = partOf(asSummary(key->GetField()));
      add(level, ranking);
      DSGroupSubtotalInfo& group = *groups_[level - 1];
      if (const auto index = group.summaries_->Find(ranking))
        group.sortKeys_.push_back({*index, key->GetDirection() == vrDescendingOrder});
      summarySort_ = true;
    }
  for (uint16_t level = 0; level <= levels; ++level) listSummaries(subtotalInfo(level));
}

}  // namespace vr
