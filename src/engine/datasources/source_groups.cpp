// What every data source answers about its groups, once it can find them.
#include "engine/totals/subtotal_handle.h"
#include "engine/totals/value_grid_fill.h"
#include "report/sources/data_source_base.h"

namespace vr {
namespace {

// An empty handle gives an empty place, so callers can fill their answer even after a search that
// found nothing. The number is the last entry of the path: 2, 0, 3 gives 3, and a path without
// entries gives 0.
GroupPlace placeOf(const SubtotalHandle& group) {
  if (!group) return {};
  const GroupPath& path = group->path;
  return {group->GetFirstSortedIndex(), group->GetRecordCount(), path.count ? path.entry[path.count - 1] : 0,
          group->GetHierarchyDepth()};
}

// `found` is what the search for the group has answered.
ErrorCode drillInto(ErrorCode found, const SubtotalHandle& group, DSDataSourceBase::DrillDown& drillDown,
                    GroupPath* path) {
  drillDown = nullptr;
  // A search that ends without error but with an empty handle counts as success here, and
  // `drillDown` stays null. Callers must test it.
  const ErrorCode failure = found || !group ? found : group->MakeDrillDownParameters(drillDown);
  if (failure) return QMSetError(error::groupNotFound, failure);
  if (group && path) *path = group->path;
  return 0;
}

}  // namespace

// A drill-down into a group that gathers several counts these from 0. In the whole report they come behind
// those that stand before them, whose number the drill-down's own path has.
GroupPath DSDataSourceBase::MakePathAbsolute(GroupPath path) const {
  const GroupPath& base = parameters_->GetGroupPath();
  // Only the levels that the base path has are shifted. With base 2, 1 the path 0, 3, 5 becomes 2,
  // 4, 5.
  for (uint16_t i = 0; i < base.count; ++i) path.entry[i] += base.entry[i];
  return path;
}

GroupPath DSDataSourceBase::MakePathRelative(GroupPath path) const {
  const GroupPath& base = parameters_->GetGroupPath();
  // Undoes MakePathAbsolute: with base 2, 1 the path 2, 4, 5 becomes 0, 3, 5 again.
  for (uint16_t i = 0; i < base.count; ++i) path.entry[i] -= base.entry[i];
  return path;
}

// The answer of a source that can't find groups by record. The functions below that start from a
// record pass through here, so they fail as well.
ErrorCode DSDataSourceBase::GetGroupOfRecord(uint16_t, uint32_t, SubtotalHandle&) {
  return QMSetError(error::notSupported);
}

ErrorCode DSDataSourceBase::GetGroupByPath(const GroupPath&, SubtotalHandle&) {
  return QMSetError(error::notSupported);
}

ErrorCode DSDataSourceBase::LocateGroupOfRecord(uint16_t level, uint32_t record, GroupPlace& place) {
  SubtotalHandle group;
  const ErrorCode failure = GetGroupOfRecord(level, record, group);
  // Filled before the failure is returned, so that no place from an earlier call remains in it.
  place = placeOf(group);
  return failure;
}

ErrorCode DSDataSourceBase::QueryGroupByPath(const GroupPath& path, GroupPlace& place) {
  SubtotalHandle group;
  const ErrorCode failure = GetGroupByPath(path, group);
  place = placeOf(group);
  return failure;
}

// ---- Drilling down

ErrorCode DSDataSourceBase::AskGroupNode(uint16_t level, uint32_t record, DrillDown& drillDown,
                                         GroupPath* path) {
  SubtotalHandle group;
  return drillInto(GetGroupOfRecord(level, record, group), group, drillDown, path);
}

ErrorCode DSDataSourceBase::AskGroupNodeByPath(const GroupPath& path, DrillDown& drillDown) {
  SubtotalHandle group;
  return drillInto(GetGroupByPath(path, group), group, drillDown, nullptr);
}

ErrorCode DSDataSourceBase::FindRecordForValues(uint16_t level, uint32_t record, uint32_t child,
                                                std::optional<size_t> series, DrillDown& drillDown,
                                                GroupPath* path) {
  drillDown = nullptr;
  SubtotalHandle parent, group, part;
  ErrorCode found = GetGroupOfRecord(level, record, parent);
  // A child number past the end leaves `group` empty: with 3 children, 3 is the first such number.
  if (!found && parent && child < parent->GetChildCount()) found = parent->GetChild(child, group);
  // Tested here because drillInto would take the empty handle for success. Past this line without
  // an error, `parent` and `group` are both set, which the dereferences below need.
  if (!found && !group) return QMSetError(error::groupNotFound);
  if (!found && series) found = FindGroupOfSeries(*GetTotaller(), *parent, *group, *series, part);
  return drillInto(found, series ? part : group, drillDown, path);
}

}  // namespace vr
