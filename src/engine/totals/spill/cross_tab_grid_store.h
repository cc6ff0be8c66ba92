// The grids of cross-tabs in temporary storage: 16 bytes of each stay in memory. One that is read back can be
// kept by whoever asked for it.
#pragma once
#include <unordered_map>

#include "engine/totals/spill/stored_grid.h"
#include "engine/totals/spill/stored_totals.h"
#include "engine/totals/subtotal_handle.h"
#include "framework/base/pool.h"

namespace vr {

class DSTotallerInfo;

class CrossTabGridStore : public StoredGrids, public Pooled<CrossTabGridStore> {
 public:
  CrossTabGridStore(const DSTotallerInfo&, SpillFile&);

  ErrorCode AddGrids(const DSSubtotalHandle&);  // those of its cross-tabs
  // Null if there is none for the group.
  ErrorCode GetGrid(uint32_t firstSortedIndex, const DSCrossTabTotallerInfo&, Ref<DSCrossTabGrid>&);
  void Trim();  // No more grids follow.
  void FreeBuffers();

 private:
  struct LastRead {
    uint32_t firstSortedIndex = 0;
    Ref<DSCrossTabGrid> grid;
  };

  uint32_t endOf(const SpilledGrid&) const;

  const DSTotallerInfo& info_;
  std::unordered_map<const DSCrossTabTotallerInfo*, LastRead>
      lastRead_;  // A page asks for the same ones again.
};

}  // namespace vr
