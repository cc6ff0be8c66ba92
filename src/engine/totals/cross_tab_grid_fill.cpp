// A chart or a map of a cross-tab shows one of its summaries by the outermost groups of one side. A second
// condition divides these by the groups within them, or by the outermost ones of the other side.
#include <map>

#include "charts/data/cross_tab_value_grid.h"
#include "charts/data/detail_value_grid.h"
#include "charts/values/analysis_grid.h"
#include "engine/grids/object/cross_tab_object.h"
#include "engine/totals/cross_tab_totaller.h"
#include "engine/totals/detail_grid_totaller.h"
#include "engine/totals/group_name.h"
#include "engine/totals/value_grid_fill.h"
#include "engine/value_grids/cross_tab_grid.h"
#include "report/definition/report_definition.h"
#include "report/sources/data_source_base.h"
#include "report/sources/record_reader.h"

namespace vr {
namespace {

constexpr uint16_t kOutermost = 1;  // the level of a side's outermost groups; its grand total has 0

class CrossTabFill {
 public:
  CrossTabFill(DSValueGrid& values, const RDCrossTabValueGridDefinition& definition, DSAnalysisGrid& grid)
      : values_(values),
        crossTab_(definition.GetCrossTabObject()->GetDefinition()),
        summary_(*crossTab_.GetSummaryField(definition.GetSummaryIndex())),
        grid_(grid) {}

  // One series with the totals of the groups.
  ErrorCode AddTotals(Axis side) {
    // false: with the operation, not the field's name alone.
    grid_.AddSeries(summary_.GetShortNameFor(false));
    const DSGridNode* total = grandTotal(other(side));
    return forEachNode(side, kOutermost, [&](const DSGridNode& node) -> ErrorCode {
      size_t group = 0;
      if (auto e = addGroup(node, group); e || !total) return e;
      return addCell(node, *total, group, 0);
    });
  }

  ErrorCode AddByOtherSide(Axis side) {
    std::vector<const DSGridNode*> series;
    const Axis otherSide = other(side);
    if (auto e = forEachNode(otherSide, kOutermost, [&](const DSGridNode& node) -> ErrorCode {
          std::string name;
          if (auto e = nameOf(node, name)) return e;
          series.push_back(&node);
          grid_.AddSeries(name);
          return 0;
        }))
      return e;
    return forEachNode(side, kOutermost, [&](const DSGridNode& node) -> ErrorCode {
      size_t group = 0;
      if (auto e = addGroup(node, group)) return e;
      for (size_t i = 0; i < series.size(); ++i)
        if (auto e = addCell(node, *series[i], group, i)) return e;
      return 0;
    });
  }

  // Groups within different ones are the same series if their values are.
  ErrorCode AddByInnerGroups(Axis side) {
    if (auto e = addInnerSeries(side)) return e;
    const DSGridNode* total = grandTotal(other(side));
    std::vector<const DSGridNode*> members;  // They come before the group that they are in.
    return forEachNode(side, {}, [&](const DSGridNode& node) -> ErrorCode {
      if (node.GetLevel() == kOutermost + 1) members.push_back(&node);
      if (node.GetLevel() != kOutermost) return 0;
      size_t group = 0;
      if (auto e = addGroup(node, group)) return e;
      // What a top N leaves over is one row without groups in it. It is a series by itself.
      if (node.isOthers && total)
        return addCell(node, *total, group, grid_.FindOrAddSeries(grid_.GetGroupName(group)));
      for (const DSGridNode* member : std::exchange(members, {})) {
        if (auto e = total ? addCell(*member, *total, group, series_.at(member)) : ErrorCode()) return e;
      }
      return 0;
    });
  }

 private:
  // A group within one of those shown.
  struct Part {
    const DSGridNode* node;
    uint32_t time;  // how often its value has come before within the same group
    std::string name;
  };

  // Series are told apart by the values of their groups, not by their names: two groups that look alike are
  // two series, and "Oslo" and "OSLO" may be one. In original order a value may come again within one group;
  // each time is another series, since only sums and counts could be added up.
  class SeriesOrder {
   public:
    SeriesOrder(const RDGroupOptions& options, const RDReportDefinition& report)
        : condition_(uint16_t(options.GetCondition())), text_(report.GetStringCompare()) {}
    bool operator()(const DSGridNode* a, const DSGridNode* b) const { return compareNodes(*a, *b) < 0; }
    bool operator()(const Part* a, const Part* b) const {
      const int order = compareNodes(*a->node, *b->node);
      return order ? order < 0 : a->time < b->time;
    }

   private:
    int compareNodes(const DSGridNode& a, const DSGridNode& b) const {
      if (a.isOthers || b.isOthers) return a.isOthers - b.isOthers;
      const int first = compare(a.values[0].get(), b.values[0].get());
      return first ? first : compare(a.values[1].get(), b.values[1].get());
    }
    int compare(const DSDataValue* a, const DSDataValue* b) const {
      const DSDataValue* known = a ? a : b;
      if (!known || !known->GetField()) return 0;
      const void *one = nullptr, *other = nullptr;
      if ((a && a->GetValuePtr(one)) || (b && b->GetValuePtr(other))) return 0;
      const FieldType type = known->GetField()->GetValueType();
      return ValueOrder{type, IsMomentType(type) ? condition_ : uint16_t(0), false, text_}(one, other);
    }
    uint16_t condition_;
    StringCompare text_;
  };

  // Each group holds only some of the series, so their order is made here: texts by their bytes, other values
  // by themselves. Where the cross-tab ranks its groups or keeps an order of its own, the first of each
  // counts.
  ErrorCode addInnerSeries(Axis side) {
    const RDGroupOptions* options = crossTab_.GetGroupOptions(side, kOutermost);
    if (!options) return 0;
    const SeriesOrder seriesOrder(*options, *crossTab_.GetGridObject().GetReportDefinition());
    std::vector<Part> parts;
    std::map<const DSGridNode*, uint32_t, SeriesOrder> times(seriesOrder);
    if (auto e = forEachNode(side, kOutermost + 1, [&](const DSGridNode& node) {
          if (!parts.empty() && parts.back().node->GetParent() != node.GetParent()) times.clear();
          return nameOf(node, parts.emplace_back(Part{&node, times[&node]++, {}}).name);
        }))
      return e;
    const VRSortDirection order = options->GetSortDirection();
    if ((order == vrAscendingOrder || order == vrDescendingOrder) && !options->GetTopOrBottomN()) {
      const RDFieldDefinition* field = options->GetConditionField();
      const bool isText = !field || IsStringOrMemoType(field->GetValueType());
      auto isBefore = [&](const Part& a, const Part& b) {
        if (isText) return a.name < b.name;
        const DSDataValue *one = a.node->values[0].get(), *other = b.node->values[0].get();
        return other && (!one || one->IsLessValue(*other));
      };
      std::ranges::stable_sort(parts, [&](const Part& a, const Part& b) {
        return order == vrAscendingOrder ? isBefore(a, b) : isBefore(b, a);
      });
    }
    std::map<const Part*, size_t, SeriesOrder> places(seriesOrder);
    for (const Part& part : parts) {
      const auto [place, isNew] = places.try_emplace(&part);
      if (isNew) place->second = grid_.AddSeries(part.name);
      series_[part.node] = place->second;
    }
    return 0;
  }

  template <class Visit>
  ErrorCode forEachNode(Axis side, std::optional<uint16_t> level, Visit&& visit) {
    for (uint32_t i = 0; i < values_.GetCount(side); ++i)
      if (const DSGridNode& node = values_.GetNode(side, i); !level || node.GetLevel() == *level)
        if (auto e = visit(node)) return e;
    return 0;
  }

  const DSGridNode* grandTotal(Axis side) const {
    const uint32_t count = values_.GetCount(side);
    return count ? &values_.GetNode(side, count - 1) : nullptr;
  }

  ErrorCode nameOf(const DSGridNode& node, std::string& name) const {
    const RDGroupOptions* options = crossTab_.GetGroupOptions(node.GetAxis(), node.GetLevel() - 1u);
    return options ? GetGroupNameText(*options, node.values, node.isOthers, name)
                   : QMSetError(error::notSupported);
  }

  ErrorCode addGroup(const DSGridNode& node, size_t& group) {
    std::string name;
    if (auto e = nameOf(node, name)) return e;
    group = grid_.AddGroup(name);
    return 0;
  }

  // Where the two have no data in common, there is no value.
  ErrorCode addCell(const DSGridNode& node, const DSGridNode& across, size_t group, size_t series) {
    const bool isRow = node.GetAxis() == Axis::Rows;
    const DSGridCell* cell = (isRow ? node : across).FindCell((isRow ? across : node).GetIndex());
    const void* bytes = nullptr;
    if (auto e = cell ? cell->GetValue(summary_, bytes) : ErrorCode()) return e;
    grid_.AddTyped(group, series, bytes, summary_.GetValueType());
    return 0;
  }

  DSValueGrid& values_;
  const RDCrossTabDefinition& crossTab_;
  const RDFieldDefinition& summary_;
  DSAnalysisGrid& grid_;
  std::map<const DSGridNode*, size_t> series_;  // of the groups within those shown
};

// Totals the cross-tab of the whole report from its records. Each group has a cross-tab of its own there,
// which says nothing of the others.
ErrorCode totalAllTogether(DSRecordReader& reader, const RDCrossTabValueGridDefinition& definition,
                           Ref<DSValueGrid>& values) {
  values = nullptr;
  if (reader.HasNoRecords()) return 0;
  DSDataSourceBase& shown = *reader.GetDataSource();  // A drill-down numbers its records by itself.
  DSDataSourceBase& source = *shown.GetSelf();        // the one that has the records
  const uint16_t level = definition.GetPlacementLevel();
  SubtotalHandle all;
  if (auto e = shown.GetGroupOfRecord(level, level ? reader.GetRecordNumber() : 0, all); e || !all) return e;

  // A cross-tab's totaller belongs to one of the report. This one has nothing else to total.
  Ref<DSTotallerInfo> nothingElse;
  const RDDetailValueGridDefinition noData(definition.GetReportDefinition());
  if (auto e = DSTotallerInfo::CreateForDetails(nothingElse, noData)) return e;
  DSDetailValueGridTotaller owner(*nothingElse, source);
  if (auto e = owner.Init()) return e;
  const DSCrossTabTotallerInfo info(*nothingElse, level, *definition.GetCrossTabObject());
  if (info.IsEmpty()) return 0;
  const CrossTabPlan plan(owner, info);
  DSCrossTabTotaller totaller(plan);
  if (auto e =
          ReadKeptRecords(source, *all, [&](DSRecordStore& record) { return totaller.AddRecord(record); }))
    return e;
  if (auto e = totaller.Finish()) return e;
  values = totaller.GetGrid();
  return 0;
}

}  // namespace

ErrorCode FillValueGridFromCrossTab(DSRecordReader& reader, const RDCrossTabValueGridDefinition& definition,
                                    DSAnalysisGrid& grid) {
  RDCrossTabObject* crossTab = definition.GetCrossTabObject();
  if (!crossTab) return QMSetError(error::notSupported);
  Ref<DSValueGrid> values;
  if (auto e = definition.ShowsSeveralCrossTabs() ? totalAllTogether(reader, definition, values)
                                                  : GetCrossTabGrid(reader, *crossTab, values);
      e || !values)
    return e;

  CrossTabFill fill(*values, definition, grid);
  const GridLayout layout = definition.GetLayoutMode();
  const bool byRows = layout == GridLayout::Rows || layout == GridLayout::RowsByColumns;
  const Axis side = byRows ? Axis::Rows : Axis::Columns;
  if (!definition.IsSubdivided()) return fill.AddTotals(side);
  return layout == GridLayout::Rows || layout == GridLayout::Columns ? fill.AddByInnerGroups(side)
                                                                     : fill.AddByOtherSide(side);
}

}  // namespace vr
