// The data sources that an outside component reaches for dictionaries. Without the component there are none.
#pragma once
#include "designer/database/explorer/session.h"

namespace vr {

bool IsBridgeInstalled();
// Connects to the source, and lists its catalogs. The node stays connected until it goes.
ErrorCode OpenBridgeSource(ExplorerNode&, const DataExplorerTask&, ExplorerAction);
// Lists what a catalog holds.
ErrorCode OpenBridgeCatalog(ExplorerNode&, const DataExplorerTask&, ExplorerAction);

}  // namespace vr
