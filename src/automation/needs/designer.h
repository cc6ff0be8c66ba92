// What the engine's end asks of the designer.
#pragma once

namespace vr {

// Forgets the explorer's tree of data sources. The next use of the explorer begins anew.
void ReleaseDataExplorerSession();

}  // namespace vr
