#include "engine/totals/value_grid_fill.h"

#include <map>

#include "charts/data/analysis_object.h"
#include "charts/data/cross_tab_value_grid.h"
#include "charts/data/detail_value_grid.h"
#include "charts/data/group_value_grid.h"
#include "charts/data/olap_value_grid.h"
#include "charts/values/analysis_grid.h"
#include "engine/totals/group_key.h"
#include "engine/totals/totaller.h"
#include "report/sources/data_source_base.h"
#include "report/sources/record_reader.h"

namespace vr {
namespace {

class SubtotalFill {
 public:
  SubtotalFill(DSTotallerBase& totaller, const RDStandardValueGridDefinition& definition,
               DSAnalysisGrid& grid)
      : totaller_(totaller), definition_(definition), grid_(grid) {}

  // Adds each group with its summaries, which make the series.
  ErrorCode AddGroups(const DSSubtotalHandle& parent) {
    return forEachChild(parent, [&](SubtotalHandle& child, const std::string& name) {
      return FillFromSubtotal(*child, name, definition_, grid_);
    });
  }

  // Adds each group with the groups within it, which make the series.
  ErrorCode AddDividedGroups(const DSSubtotalHandle& parent) {
    if (auto e = listSeries(parent)) return e;
    const RDFieldDefinition& value = *definition_.GetSummaryField(0);
    return forEachChild(parent, [&](SubtotalHandle& child, const std::string& name) -> ErrorCode {
      const size_t group = grid_.AddGroup(name);
      return forEachChild(*child, [&](SubtotalHandle& part, const std::string&) -> ErrorCode {
        const DSSummaryArray* summaries;
        const void* bytes;
        if (auto e = part->GetSummaries(summaries)) return e;
        if (auto e = summaries->GetResultBytes(value, bytes)) return e;
        GroupKey key;
        if (auto e = part->GetKey(key)) return e;
        grid_.AddTyped(group, series_.at(seriesKeyOf(*part, key)), bytes, value.GetValueType());
        return 0;
      });
    });
  }

 private:
  // Groups within different ones are the same series if they have the same value, whatever they are called:
  // two that look alike are two, and "Oslo" and "OSLO" may be one.
  struct SeriesKey {
    OwnedGroupKey group;
    bool isOthers;
  };
  struct SeriesOrder {
    const DSGroupSubtotalInfo* level = nullptr;
    bool operator()(const SeriesKey& a, const SeriesKey& b) const {
      if (a.isOthers || b.isOthers) return !a.isOthers;
      return compareGroups(*level, a.group.Get(), b.group.Get()) < 0;
    }
  };
  using SeriesPlaces = std::map<SeriesKey, size_t, SeriesOrder>;
  static SeriesKey seriesKeyOf(const DSSubtotalHandle& group, const GroupKey& key) {
    return {OwnedGroupKey(key), group.GetMergeKind() == MergeKind::Others};
  }

  // Passes over others that no page shows. The visitor may take the handle.
  template <class Visit>
  ErrorCode forEachChild(const DSSubtotalHandle& parent, Visit&& visit) {
    const uint32_t count = std::min(parent.GetChildCount(), kMostGridGroups);
    const DSGroupSubtotalInfo* info =
        count ? &totaller_.GetInfo().GetGroupInfo(uint16_t(parent.GetLevel() + 1)) : nullptr;
    SubtotalHandle child;
    GroupKey key;
    std::string name;
    for (uint32_t i = 0; i < count; ++i) {
      if (auto e = parent.GetChild(i, child)) return e;
      if (auto e = child->GetKey(key)) return e;
      if (info->IsDiscarded(key.first.data())) continue;
      if (auto e = totaller_.GetGroupName(name, *child)) return e;
      if (auto e = visit(child, name)) return e;
    }
    return 0;
  }

  // A group may lack some of the series that others have. So the order of their level decides, unless the
  // groups stand in the order in which they came, or in that of their totals.
  ErrorCode listSeries(const DSSubtotalHandle& parent) {
    const DSTotallerInfo& info = totaller_.GetInfo();
    const auto level = uint16_t(parent.GetLevel() + 2);
    if (level > info.GetGroupCount()) return 0;
    const DSGroupSubtotalInfo& order = info.GetGroupInfo(level);
    series_ = SeriesPlaces(SeriesOrder{&order});
    std::vector<std::pair<SeriesPlaces::iterator, std::string>> all;  // as they came, with their first names
    auto collect = [&](SubtotalHandle& child, const std::string&) {
      return forEachChild(*child, [&](SubtotalHandle& part, const std::string& name) -> ErrorCode {
        GroupKey key;
        if (auto e = part->GetKey(key)) return e;
        const auto [place, isNew] = series_.try_emplace(seriesKeyOf(*part, key));
        if (isNew) all.emplace_back(place, name);
        return 0;
      });
    };
    if (auto e = forEachChild(parent, collect)) return e;

    const bool keepsOrder = order.IsOriginalOrder() || !order.GetSortKeys().empty();
    std::ranges::stable_sort(all, [&](const auto& a, const auto& b) {
      const SeriesKey &one = a.first->first, &other = b.first->first;
      return keepsOrder ? one.isOthers < other.isOthers : SeriesOrder{&order}(one, other);
    });
    for (const auto& [place, name] : all) place->second = grid_.AddSeries(name);
    return 0;
  }

  DSTotallerBase& totaller_;
  const RDStandardValueGridDefinition& definition_;
  DSAnalysisGrid& grid_;
  SeriesPlaces series_;
};

ErrorCode fillOfKind(DSRecordReader& reader, const RDValueGridDefinitionBase& definition,
                     DSAnalysisGrid& grid) {
  if (definition.GetKind() == ValueGridKind::CrossTab)
    return FillValueGridFromCrossTab(reader, static_cast<const RDCrossTabValueGridDefinition&>(definition),
                                     grid);
  if (definition.GetKind() == ValueGridKind::Olap)
    return FillValueGridFromOlapGrid(reader, static_cast<const RDOlapValueGridDefinition&>(definition), grid);
  DSDataSourceBase* source = reader.GetDataSource();
  if (!source || reader.HasNoRecords()) return 0;
  const uint16_t level = definition.GetPlacementLevel();
  SubtotalHandle group;
  if (auto e = source->GetGroupOfRecord(level, level ? reader.GetRecordNumber() : 0, group); e || !group)
    return e;
  switch (definition.GetKind()) {
    case ValueGridKind::Group: {
      const auto& ofGroups = static_cast<const RDGroupValueGridDefinition&>(definition);
      return FillFromSubtotals(*source->GetTotaller(), *group, ofGroups.GetConditionCount(), ofGroups, grid);
    }
    case ValueGridKind::Detail:
      return FillFromDetails(reader, *group, static_cast<const RDDetailValueGridDefinition&>(definition),
                             grid);
    default: return QMSetError(error::notSupported);
  }
}

}  // namespace

ErrorCode FillValueGrid(DSRecordReader& reader, DSAnalysisGrid& grid) {
  const RDValueGridDefinitionBase* definition = grid.GetObject().GetValueGridDefinition();
  if (!definition || !definition->IsComplete()) return 0;
  const ErrorCode failure = guarded([&] { return fillOfKind(reader, *definition, grid); });
  return withCause(error::valueGridNotFilled, failure);
}

ErrorCode FillFromSubtotal(const DSSubtotalHandle& subtotal, std::string_view name,
                           const RDStandardValueGridDefinition& definition, DSAnalysisGrid& grid) {
  const DSSummaryArray* summaries;
  if (auto e = subtotal.GetSummaries(summaries)) return e;
  const size_t group = grid.AddGroup(name);
  for (size_t i = 0; i < definition.GetSummaryCount(); ++i) {
    const RDSummaryFieldDefinition& field = *definition.GetSummaryField(i);
    const void* bytes;
    if (auto e = summaries->GetResultBytes(field, bytes)) return e;
    if (i == grid.GetSeriesCount()) grid.AddSeries(field.GetShortNameFor(!definition.IsSummarized(i)));
    grid.AddTyped(group, i, bytes, field.GetValueType());
  }
  return 0;
}

ErrorCode FillFromSubtotals(DSTotallerBase& totaller, const DSSubtotalHandle& parent, size_t levels,
                            const RDStandardValueGridDefinition& definition, DSAnalysisGrid& grid) {
  if (!levels || !definition.GetSummaryCount()) return 0;
  SubtotalFill fill(totaller, definition, grid);
  return levels == 1 ? fill.AddGroups(parent) : fill.AddDividedGroups(parent);
}

}  // namespace vr
