// Which database query of a data source manager serves which depth, and what restricts the query of a
// drill-down to its group.
#include "framework/base/date.h"
#include "report/bands/areas.h"
#include "report/definition/formatted_report.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"
#include "report/selection/range_tree.h"
#include "report/sources/data_source_base.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/grouping_levels.h"

namespace vr {
namespace {

// A group on a date-time has the conditions 0 to 7 for the periods of a date, and 8 to 11 for those of a
// time.
constexpr int32_t kDatePeriods = 8, kTimePeriods = 4;

const LevelRange* rangeFor(const LevelRanges& ranges, uint16_t depth) {
  auto found = std::ranges::find_if(ranges, [&](LevelRange range) { return range.last > depth; });
  return found == ranges.end() ? nullptr : &*found;
}

ErrorCode compileSelections(RDReportDefinition& report) {
  for (RDFormulaFieldDefinition* formula :
       {report.GetRecordSelectionFormula(), report.GetGroupSelectionFormula(),
        report.GetSupplementarySelectionFormula()})
    if (formula && formula->IsUsed() && !formula->IsCompiled())
      if (auto e = formula->Compile()) return e;
  return 0;
}

// Widens a value to its period: from the period's first moment up to the first of the next.
void widenToPeriod(int32_t condition, FieldValue& low, FieldValue& high) {
  int32_t first, last;
  auto set = [&](auto from, auto to) {
    low.bytes = ValueBytes::Of(from);
    high.bytes = ValueBytes::Of(to);
    high.inclusive = false;
  };
  if (condition < 0) return;
  if (low.type == FieldType::Date && condition < kDatePeriods) {
    QMGetDatePeriod(valueAs<int32_t>(low.bytes.data()), DatePeriod(condition), first, last);
    set(first, last + 1);
  } else if (low.type == FieldType::Time && condition < kTimePeriods) {
    QMGetTimePeriod(valueAs<int32_t>(low.bytes.data()), TimePeriod(condition), first, last);
    set(first, std::min(last + 1, kSecondsPerDay - 1));
    high.inclusive = last + 1 == kSecondsPerDay;  // no time follows
  } else if (low.type == FieldType::DateTime && condition < kDatePeriods) {
    QMGetDatePeriod(valueAs<DateTime>(low.bytes.data()).day, DatePeriod(condition), first, last);
    set(DateTime{first, 0}, DateTime{last + 1, 0});
  } else if (low.type == FieldType::DateTime && condition < kDatePeriods + kTimePeriods) {
    const auto [day, seconds] = valueAs<DateTime>(low.bytes.data());
    QMGetTimePeriod(seconds, TimePeriod(condition - kDatePeriods), first, last);
    set(DateTime{day, first}, QMNormalizeDateTime({day, last + 1}));
  }
}

bool isAskedOfServer(const RDFieldDefinition* field) {
  return field && (field->IsDatabaseField() || field->IsSQLExpressionField());
}

SelectionRangeSet rangeOfGroup(const DSDrillDownParameters& group, const RDGroupAreaPair* pair) {
  RDFieldDefinition* field = group.GetConditionField();
  if (!isAskedOfServer(field)) return SelectionRangeSet(field);
  if (group.GetConditionValue().IsNull()) return SelectionRangeSet(field, RangeKind::IsNull);
  FieldValue low = MakeFieldValue(*field, group.GetConditionValue(), /*inclusive=*/true), high = low;
  if (pair) widenToPeriod(pair->GetGroupOptions().GetCondition(), low, high);
  SelectionRangeSet range(field, RangeKind::Between);
  range.values = {std::move(low), std::move(high)};
  return range;
}

ErrorCode askGroup(DSDataSourceBase& source, const GroupPath& path,
                   std::unique_ptr<DSDrillDownParameters>& group) {
  if (auto e = source.AskGroupNodeByPath(path, group)) return e;
  return group ? 0 : QMSetError(error::notSupported);
}

// Whether a condition may take the values of two groups for one.
bool mayGroupsLookEqual(FieldType type) {
  return IsStringOrMemoType(type) || type == FieldType::Number || type == FieldType::Currency;
}

// Adds the condition for the records of the path's last group. Where a report shows only its first groups,
// the group behind them may gather all others. Their condition excludes the values of the groups before it.
// It has the records without a value too, unless one of these groups is theirs.
ErrorCode addGroupOfPath(ServerSelectionRangeTree& ranges, DSDataSourceBase& source, GroupPath path,
                         const RDGroupAreaPair* pair) {
  std::unique_ptr<DSDrillDownParameters> group;
  if (auto e = askGroup(source, path, group)) return e;
  RDFieldDefinition* const field = group->GetConditionField();
  DrilledGroups groups{.field = field, .areLeftOut = group->severalValues != 0};
  if (field && pair)
    groups.order = {field->GetValueType(), uint16_t(pair->GetGroupOptions().GetCondition()),
                    /*descending=*/false, field->GetReportDefinition()->GetStringCompare()};
  if (!groups.areLeftOut) {
    groups.values.push_back(group->GetConditionValue());
    ranges.AddRange({rangeOfGroup(*group, pair)});
    if (isAskedOfServer(field) && pair) ranges.AddGroups(std::move(groups));
    return 0;
  }
  SelectionRangeSet others(field, RangeKind::NotInIntervals);
  bool takesNull = true;
  for (uint32_t count = path.entry[path.count - 1], index = 0; index < count; ++index) {
    path.entry[path.count - 1] = index;
    if (auto e = askGroup(source, path, group)) return e;
    groups.values.push_back(group->GetConditionValue());
    SelectionRangeSet kept = rangeOfGroup(*group, pair);
    takesNull &= kept.kind != RangeKind::IsNull;
    std::ranges::move(kept.values, std::back_inserter(others.values));
  }
  if (isAskedOfServer(field) && pair) ranges.AddGroups(std::move(groups));
  if (others.values.empty() || mayGroupsLookEqual(field->GetValueType())) {
    if (!takesNull) ranges.AddRange({SelectionRangeSet(field, RangeKind::IsNotNull)});
    return 0;
  }
  std::vector<SelectionRangeSet> alternatives{std::move(others)};
  if (takesNull) alternatives.emplace_back(field, RangeKind::IsNull);
  ranges.AddRange(std::move(alternatives));
  return 0;
}

}  // namespace

uint16_t DSDataSourceManager::detailLevel() const {
  return definition().GetNumberOfGroups() + 1;
}

const LevelRange* DSDataSourceManager::findRange(uint16_t depth) const {
  return rangeFor(ranges_, depth);
}

Ref<DSDataSourceNodeList> DSDataSourceManager::listOfRange(LevelRange range) {
  auto place =
      std::ranges::find_if(lists_, [&](auto& list) { return list->GetGroupRange().last >= range.last; });
  if (place != lists_.end() && (*place)->GetGroupRange() == range) return *place;
  return *lists_.insert(place, makeRef<DSDataSourceNodeList>(range, definition(),
                                                             /*otherLists=*/place != lists_.begin()));
}

ErrorCode DSDataSourceManager::listOfDepth(uint16_t depth, Ref<DSDataSourceNodeList>& list) {
  const LevelRange* range = findRange(depth);
  if (!range) return QMSetError(error::notSupported);
  list = listOfRange(*range);
  return 0;
}

ErrorCode DSDataSourceManager::resetLevelRanges(Ref<DSDataSourceNodeList>& list) {
  ApplyLevelRanges({{0, detailLevel()}});
  list = listOfRange(ranges_.front());
  RDFormattedReport* report;  // The caller needs the list's own: this makes it, and the analysis.
  return list->GetFormattedReport(report);
}

ErrorCode DSDataSourceManager::checkFormulas() {
  document_.UsePrintDate();  // Formulas have it as a constant.
  if (auto e = definition().CheckSQLExpressions()) return e;
  if (auto e = definition().CompileSelectionFormulas()) return e;
  for (int32_t i = 0; i < document_.GetSubreportCount(); ++i)
    if (RDReportDefinition* subreport = document_.GetSubreport(i)->GetReportDefinition())
      if (auto e = compileSelections(*subreport)) return e;
  return 0;
}

// Only ranges that reach the details have `withSummaries`.
static bool holdsDetails(const DSDataSourceNodeList& list) {
  return std::ranges::any_of(list.GetDataSources(), [](const DSDataSourceBase* source) {
    return source->HasSavedData() && source->GetFormattedReport().GetRange().withSummaries;
  });
}

ErrorCode DSDataSourceManager::RebuildLevelRanges() {
  if (!document_.GetReportDefinition()) return QMSetError(error::notSupported);
  if (!rangesStale_) return 0;
  if (auto e = checkFormulas()) {
    // The records that are there can still be saved, and belong to the groups as they are now.
    if (ranges_.size() == 1 && lists_.size() == 1 && holdsDetails(*lists_.front()))
      ApplyLevelRanges({{0, detailLevel()}});
    return QMSetError(error::reportCheckFailed, e);
  }
  GroupLevelUsage usage(definition());
  // All records serve any report. So those that are there stay, also where the server could group now.
  const bool hasDetails = std::ranges::any_of(entries_, [](const Entry& entry) {
    const DSDataSourceBase& source = *entry.source;
    return !source.GetDepth() && source.HasSavedData() &&
           source.GetFormattedReport().GetRange().withSummaries;
  });
  const LevelPass pass =
      serverGroupingUnavailable_ || hasDetails ? LevelPass::QueriesWithoutServerGrouping : LevelPass::Queries;
  LevelRanges toRead = ComputeLevelRanges(usage, pass);
  // Groups that are there stay too, though they lack fields for which a client's handler may ask. So do those
  // of an older file, whose "Others" shows other values than that of all records.
  usage.ordersOthers = !hasOlderOthers_ || hasReadDatabase_;
  const bool takesFewer = std::exchange(usage.hasHandlers, false) || !usage.ordersOthers;
  LevelRanges kept = takesFewer ? ComputeLevelRanges(usage, pass) : toRead;
  ApplyLevelRanges(HoldsServerGroups() ? kept : std::move(toRead));
  keptRanges_ = std::move(kept);
  secondPassRanges_ = ComputeLevelRanges(usage, LevelPass::Formatting);
  rangesStale_ = false;
  return 0;
}

void DSDataSourceManager::ApplyLevelRanges(LevelRanges ranges) {
  const auto [before, now] = std::ranges::mismatch(ranges_, ranges);  // `before` is the first that changes
  // What a server has grouped serves again when the report wants the same groups and no other level. When a
  // group has been deleted, the details may have the level that the innermost group had: the records are no
  // details.
  if (!ranges.empty() && (before == ranges_.begin() || ranges.front().last == detailLevel()) &&
      HoldsServerGroups())
    if (auto former = setGroupsAside()) {
      former_ = std::move(former);
      requireDatabaseCheck();
    }
  if (ranges_.size() == 1 && ranges.size() == 1 && lists_.size() == 1) {
    lists_.front()->SetGroupRange(ranges.front());
    DropSourcesFromLevel(ranges.front().last + 1);  // they drilled into groups that are gone
  } else if (before != ranges_.end()) {
    DropSourcesFromLevel(GetRangeStart(*before));
  }
  keptRanges_ = ranges_ = std::move(ranges);
  std::erase_if(lists_, [&](auto& list) { return std::ranges::count(ranges_, list->GetGroupRange()) == 0; });
}

uint16_t DSDataSourceManager::GetRangeStart(LevelRange range) const {
  auto found = std::ranges::find(ranges_, range);
  return found == ranges_.end() || found == ranges_.begin() ? 0 : (found - 1)->last + 1;
}

uint16_t DSDataSourceManager::GetServerGroupingLevel(const DSDataSourceBase& source) const {
  const LevelRange* range = rangeFor(secondPassRanges_, source.GetDepth());
  return range ? range->last : detailLevel();
}

ErrorCode DSDataSourceManager::BuildDrillDownRanges(ServerSelectionRangeTree& ranges,
                                                    DSDataSourceBase& source) {
  const DSDataNode* node = FindNodeOf(source);
  if (!node) return QMSetError(error::notSupported);
  const GroupPath path = source.GetParameters().GetGroupPath();
  for (uint16_t level = 1; level <= path.count; ++level) {
    // Asks a data source above the group. In those below, the group stands alone, and nothing tells any more
    // which groups stood before one that has gathered the others.
    const DSDataNode* above = node;
    while (above && above->GetLevel() >= level) above = above->GetParent();
    if (!above) return QMSetError(error::notSupported);
    if (auto e = addGroupOfPath(ranges, above->GetDataSource(), path.first(level),
                                definition().GetGroupAreaPair(level - 1)))
      return e;
  }
  return 0;
}

}  // namespace vr
