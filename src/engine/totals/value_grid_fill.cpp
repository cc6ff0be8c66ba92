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

// Leaves out the group of all others where it is discarded, as pages do, but not what a top N leaves over.
// The visitor may take the handle.
template <class Visit>
ErrorCode forEachGroupBelow(const DSTotallerBase& totaller, const DSSubtotalHandle& parent, Visit&& visit) {
  const uint32_t count = std::min(parent.GetChildCount(), kMostGridGroups);
  const DSGroupSubtotalInfo* info =
      count ? &totaller.GetInfo().GetGroupInfo(uint16_t(parent.GetLevel() + 1)) : nullptr;
  SubtotalHandle child;
  GroupKey key;
  for (uint32_t i = 0; i < count; ++i) {
    if (auto e = parent.GetChild(i, child)) return e;
    if (auto e = child->GetKey(key)) return e;
    if (child->GetMergeKind() == MergeKind::None && info->IsDiscarded(key.first.data())) continue;
    if (auto e = visit(child)) return e;
  }
  return 0;
}

// Groups within different ones are the same series if they have the same value, whatever they are called: two
// that look alike are two, and "Oslo" and "OSLO" may be one. In original order a value may come again within
// one group; each time is another series, since only sums and counts could be added up.
class SeriesList {
 public:
  explicit SeriesList(DSTotallerBase& totaller) : totaller_(totaller) {}

  std::vector<std::string> names;

  // A group may lack some of the series that others have. So the order of their level decides, unless the
  // groups stand in the order in which they came, or in that of their totals.
  ErrorCode List(const DSSubtotalHandle& parent) {
    const DSTotallerInfo& info = totaller_.GetInfo();
    const auto level = uint16_t(parent.GetLevel() + 2);  // of the series, which lie within the groups shown
    if (level > info.GetGroupCount()) return 0;
    const DSGroupSubtotalInfo& order = info.GetGroupInfo(level);
    places_ = Places(Order{&order});
    std::vector<std::pair<Places::iterator, std::string>> all;  // as they came, with their first names
    auto collect = [&](SubtotalHandle& child) {
      return forEachKey(*child, [&](SubtotalHandle& part, const Key& key) -> ErrorCode {
        const auto [place, isNew] = places_.try_emplace(key);
        if (!isNew) return 0;
        std::string name;
        if (auto e = totaller_.GetGroupName(name, *part)) return e;
        all.emplace_back(place, std::move(name));
        return 0;
      });
    };
    if (auto e = forEachGroupBelow(totaller_, parent, collect)) return e;

    const bool keepsOrder = order.IsOriginalOrder() || !order.GetSortKeys().empty();
    std::ranges::stable_sort(all, [&](const auto& a, const auto& b) {
      const Key &one = a.first->first, &other = b.first->first;
      return keepsOrder ? one.isOthers < other.isOthers : Order{&order}(one, other);
    });
    for (auto& [place, name] : all) {
      place->second = names.size();
      names.push_back(std::move(name));
    }
    return 0;
  }

  // Visits the groups within one of those shown, each with the place of its series.
  template <class Visit>
  ErrorCode ForEachPart(const DSSubtotalHandle& group, Visit&& visit) const {
    return forEachKey(group,
                      [&](SubtotalHandle& part, const Key& key) { return visit(part, places_.at(key)); });
  }

 private:
  struct Key {
    OwnedGroupKey group{GroupKey{}};
    bool isOthers = false;
    uint32_t time = 0;  // how often the value has come before within the same group
  };
  struct Order {
    const DSGroupSubtotalInfo* level = nullptr;
    bool operator()(const Key& a, const Key& b) const {
      if (a.isOthers || b.isOthers) return !a.isOthers;
      const int order = compareGroups(*level, a.group.Get(), b.group.Get());
      return order ? order < 0 : a.time < b.time;
    }
  };
  using Places = std::map<Key, size_t, Order>;

  template <class Visit>
  ErrorCode forEachKey(const DSSubtotalHandle& group, Visit&& visit) const {
    const Order order = places_.key_comp();
    std::map<Key, uint32_t, Order> times(order);
    return forEachGroupBelow(totaller_, group, [&](SubtotalHandle& part) -> ErrorCode {
      GroupKey borrowed;
      if (auto e = part->GetKey(borrowed)) return e;
      Key key{OwnedGroupKey(borrowed), part->GetMergeKind() == MergeKind::Others};
      if (order.level->IsOriginalOrder()) key.time = times[key]++;
      return visit(part, key);
    });
  }

  DSTotallerBase& totaller_;
  Places places_;
};

// Adds each group with its summaries, which make the series.
ErrorCode addGroups(DSTotallerBase& totaller, const DSSubtotalHandle& parent,
                    const RDStandardValueGridDefinition& definition, DSAnalysisGrid& grid) {
  return forEachGroupBelow(totaller, parent, [&](SubtotalHandle& child) -> ErrorCode {
    std::string name;
    if (auto e = totaller.GetGroupName(name, *child)) return e;
    return FillFromSubtotal(*child, name, definition, grid);
  });
}

// Adds each group with the groups within it, which make the series.
ErrorCode addDividedGroups(DSTotallerBase& totaller, const DSSubtotalHandle& parent,
                           const RDStandardValueGridDefinition& definition, DSAnalysisGrid& grid) {
  SeriesList series(totaller);
  if (auto e = series.List(parent)) return e;
  for (const std::string& name : series.names) grid.AddSeries(name);
  const RDFieldDefinition& value = *definition.GetSummaryField(0);
  return forEachGroupBelow(totaller, parent, [&](SubtotalHandle& child) -> ErrorCode {
    std::string name;
    if (auto e = totaller.GetGroupName(name, *child)) return e;
    const size_t group = grid.AddGroup(name);
    return series.ForEachPart(*child, [&](SubtotalHandle& part, size_t place) -> ErrorCode {
      const DSSummaryArray* summaries;
      const void* bytes;
      if (auto e = part->GetSummaries(summaries)) return e;
      if (auto e = summaries->GetResultBytes(value, bytes)) return e;
      grid.AddTyped(group, place, bytes, value.GetValueType());
      return 0;
    });
  });
}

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
  return (levels == 1 ? addGroups : addDividedGroups)(totaller, parent, definition, grid);
}

ErrorCode FindGroupOfSeries(DSTotallerBase& totaller, const DSSubtotalHandle& parent,
                            const DSSubtotalHandle& group, size_t series, SubtotalHandle& found) {
  found = nullptr;
  SeriesList all(totaller);
  if (auto e = all.List(parent)) return e;
  return all.ForEachPart(group, [&](SubtotalHandle& part, size_t place) -> ErrorCode {
    if (place == series) found = std::move(part);
    return 0;
  });
}

}  // namespace vr
