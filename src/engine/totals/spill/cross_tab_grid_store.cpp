/*
 * Packs the cross-tab grids of finished groups one after the other into shared bytes and unpacks
 * them on request. Each level has its own index, whose entries give the group's first sorted
 * index, the cross-tab's place in the report and the offset of the packed grid. No length is
 * stored, so `endOf` derives it from the offsets of all levels. Groups must be added in sorted
 * order, because `GetGrid` searches a level by first sorted index.
 */
#include "engine/totals/spill/cross_tab_grid_store.h"

#include "engine/totals/cross_tab_info.h"
#include "report/bands/bands.h"
#include "report/definition/report_definition.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

uint16_t placeInReport(const DSCrossTabTotallerInfo& info) {
  RDReportObject& crossTab = info.GetCrossTab();
  return uint16_t(indexIn(crossTab.GetReportDefinition()->GetCrossTabs(), &crossTab));
}

}  // namespace

CrossTabGridStore::CrossTabGridStore(const DSTotallerInfo& info, SpillFile& file)
    : StoredGrids(file), info_(info) {
  // Level 0, the whole report, has an index too, hence one more than there are groups.
  levels.resize(info.GetGroupCount() + 1u);
  version = kGridVersion;
}

ErrorCode CrossTabGridStore::AddGrids(const DSSubtotalHandle& group) {
  const uint16_t level = group.GetLevel();
  for (const auto& crossTab : info_.GetSubtotalInfo(level).GetCrossTabs()) {
    Ref<DSCrossTabGrid> grid;
    if (auto e = group.GetCrossTab(*crossTab, grid)) return e;
    if (!grid) continue;
    const uint16_t place = placeInReport(*crossTab);
    const uint32_t offset = bytes.GetLength();
    std::string packed;
    if (auto e = packGrid(*grid, place, packed)) return e;
    if (auto e = bytes.Append(packed)) return e;
    if (auto e =
            levels[level].Append({level, place, group.GetFirstSortedIndex(), offset, group.GetRecordCount()}))
      return e;
  }
  return 0;
}

// A grid ends where the next one begins, which may be that of another level.
uint32_t CrossTabGridStore::endOf(const SpilledGrid& grid) const {
  // With grids at 0 and 800 on one level and at 500 on another, the grid at 0 ends at 500. The
  // last grid ends with the bytes.
  uint32_t end = bytes.GetLength();
  for (const auto& level : levels) {
    const uint32_t next =
        firstFailing(0, level.size(), [&](uint32_t i) { return level[i].offset <= grid.offset; });
    if (next < level.size()) end = std::min(end, level[next].offset);
  }
  return end;
}

ErrorCode CrossTabGridStore::GetGrid(uint32_t firstSortedIndex, const DSCrossTabTotallerInfo& crossTab,
                                     Ref<DSCrossTabGrid>& grid) {
  grid = nullptr;
  LastRead& last = lastRead_[&crossTab];
  if (last.grid && last.firstSortedIndex == firstSortedIndex) {
    grid = last.grid;
    return 0;
  }
  const auto& level = levels[crossTab.GetLevel()];
  const uint16_t place = placeInReport(crossTab);
  // Several cross-tabs of one group share its first sorted index, so the search finds the first of
  // them and the loop goes on to the right place.
  uint32_t i =
      firstFailing(0, level.size(), [&](uint32_t i) { return level[i].firstSortedIndex < firstSortedIndex; });
  while (i < level.size() && level[i].firstSortedIndex == firstSortedIndex && level[i].crossTab != place) ++i;
  if (i == level.size() || level[i].firstSortedIndex != firstSortedIndex) return 0;
  std::string_view packed;
  ErrorCode failure = bytes.Read(level[i].offset, endOf(level[i]) - level[i].offset, packed);
  if (!failure) failure = unpackGrid(packed, version, crossTab, grid);
  if (failure) return QMSetError(error::storedGridNotRead, failure);
  // Kept only after success, so a failed read is tried again next time.
  last = {firstSortedIndex, grid};
  return 0;
}

void CrossTabGridStore::Trim() {
  for (auto& level : levels) level.Trim();
  bytes.Trim();
}

void CrossTabGridStore::FreeBuffers() {
  bytes.FreeBuffer();
  lastRead_.clear();
}

}  // namespace vr
